#pragma once

#include "Framework/Dialogs/ProgressInterface.h"
#include "MIDI/Files/MidiFileReader.h"
#include "MIDI/Midi.h"
#include "MIDI/Transcription/MidiToScoreConverter.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <functional>
#include <stdexcept>

namespace vx {

/// A MIDI file, and the score that is made of it. Its layout needs fonts.
struct Transcribed
{
    /// The change is what the user has done to the file before.
    explicit Transcribed(
        const MidiBytes& bytes, const MidiConversionOptions& options = {},
        const std::function<void(CMidi&)>& change = [](CMidi&) {})
    {
        CProgressInterface progress;
        CEditTransaction building(score, nullptr);
        if (!CMidiFileReader().ReadBytes(file.GetMidi(), bytes))
            throw std::runtime_error("The file was not read.");
        change(file.GetMidi());
        if (!MidiToScoreConverter(file.GetMidi(), options).ConvertMidiToScoreJob(score.GetScore(), building, progress))
            throw std::runtime_error("The file did not become a score.");
        score.GetMidi().AttachScore(&score.GetScore());
    }

    CSystemManager& Manager() { return score.GetScore().GetParts().front()->GetSystemManager(); }

    CScoreDocument file;
    CScoreDocument score;
};

} // namespace vx

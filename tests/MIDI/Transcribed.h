#pragma once

#include "Framework/Dialogs/ProgressInterface.h"
#include "MIDI/Files/MidiFileReader.h"
#include "MIDI/Midi.h"
#include "MIDI/Transcription/MidiToScoreConverter.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <stdexcept>

namespace vx {

/// A MIDI file, and the score that is made of it. Its layout needs fonts.
struct Transcribed
{
    explicit Transcribed(const MidiBytes& bytes, const MidiConversionOptions& options = {})
    {
        CProgressInterface progress;
        CEditTransaction building(score, nullptr);
        if (!CMidiFileReader().ReadBytes(file.GetMidi(), bytes) ||
            !MidiToScoreConverter(file.GetMidi(), options).ConvertMidiToScoreJob(score.GetScore(), building, progress))
            throw std::runtime_error("The file did not become a score.");
        score.GetMidi().AttachScore(&score.GetScore());
    }

    CSystemManager& Manager() { return score.GetScore().GetParts().front()->GetSystemManager(); }

    CScoreDocument file;
    CScoreDocument score;
};

} // namespace vx

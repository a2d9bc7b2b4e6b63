#include "MIDI/Transcription/MidiToScoreConverter.h"

#include "Framework/Dialogs/ProgressRange.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Transcription/TrackConverter.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

constexpr TextId Converting = 259;

// Layout units
constexpr int32_t IndentOfFirstLine = 6705;
constexpr int32_t IndentOfOtherLines = 2133;
constexpr int32_t LeftOfNames = -1524;
constexpr int32_t PaddingOfLines = 304;

int32_t QuartersPerMinute(const CMidiTempo& tempo)
{
    constexpr double MicrosecondsInMinute = 60e6;
    const double quarters = MicrosecondsInMinute / std::max(tempo.GetMicroseconds(), 1);
    return static_cast<int32_t>(std::lround(std::clamp<double>(quarters, 1, UINT16_MAX)));
}

void ConvertBars(const CMidiPart& source, CSystemManager& manager, CEditTransaction& transaction)
{
    const CSystemManager::UpdatePause pause(manager);
    for (const auto& system : source.GetSystems()) {
        const int index = system->GetIndex();
        CSystem& bar =
            index == 0 ? *manager.GetFirstSystem() : *manager.InsertSystemWithUndo(transaction, index, false);
        bar.SetParam(CSystem::LeftIndent, index == 0 ? IndentOfFirstLine : IndentOfOtherLines);
        bar.SetParam(CSystem::LabelPosition, LeftOfNames);
        bar.SetParam(CSystem::LineSpacing, PaddingOfLines);
        bar.SetTimeSignatureWithUndo(transaction, system->GetMetre().numerator, system->GetMetre().denominator);
    }
    manager.GetLastSystem()->GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
}

/// The marks are not shown. Call it when the notes have their places: a mark has its time by those.
void ConvertTempos(const CMidiTrack& conductor, const CSystemManager& manager, CEditTransaction& transaction)
{
    for (const auto& bar : manager.GetSystems()) {
        const CMidiMeasure* source = conductor.GetMeasure(bar->GetIndex());
        CMeasure* measure =
            bar->GetFirstVisibleMeasure() != nullptr ? bar->GetFirstVisibleMeasure() : bar->GetMeasure(0);
        const CMidiTrackEvent* event = nullptr;
        while (source != nullptr &&
               (event = source->FindNextEventOfKind(event, status::Meta, meta::Tempo)) != nullptr) {
            const int32_t time = source->GetSystem().TicksToScoreLength(event->GetTimeOffset());
            CTempoMarkChunk::Insert(transaction, *measure, measure->TimeToSymbolPosition(time))
                ->SetTempoData(duration::Quarter, 0, QuartersPerMinute(static_cast<const CMidiTempo&>(*event)), false);
        }
    }
}

bool ConvertPartToScore(CMidiPart& source, CPart& part, const MidiConversionOptions& options,
                        CEditTransaction& transaction, CProgressInterface& progress)
{
    CSystemManager& manager = part.GetSystemManager();
    ConvertBars(source, manager, transaction);
    const ProgressRange range(progress, std::max(source.GetTrackCount(true), 1));
    for (int index = 0; index < source.GetTrackCount(true); ++index) {
        CStaff& staff =
            index == 0 ? *manager.GetStaff(0) : *manager.InsertStaffWithUndo(transaction, CStaff::Normal, index);
        if (!ConvertTrackToStaff(*source.GetTrack(index + 1), staff, options.highestVoice, transaction, progress))
            return false;
        progress.AdvanceProgress(1);
    }

    if (manager.GetStaffCount() > 1)
        part.GetScore()->GetDocument().SetPageInt(setting::PartNames, setting::NamesOnly);
    LayOutNewMusic(transaction, part, {}, options.barsPerLine);
    const CSystemManager::UpdatePause pause(manager);
    ConvertTempos(*source.GetMidi().GetFirstTrack(), manager, transaction);
    for (int index = 0; index < source.GetTrackCount(); ++index)
        ConvertRawEvents(*source.GetTrack(index), *manager.GetStaff(std::max(index - 1, 0)), transaction);
    part.Relayout();
    return true;
}

} // namespace

bool MidiConversionOptions::IsTripletGrid(int32_t grid)
{
    return grid == EighthTriplet || grid == SixteenthTriplet || grid == ThirtySecondTriplet;
}

int32_t MidiConversionOptions::GridIndexToTicks(const CMidi& midi, int32_t grid)
{
    constexpr int32_t Values[] = {duration::HundredTwentyEighth,
                                  duration::Whole,
                                  duration::Half,
                                  duration::Quarter,
                                  duration::Eighth,
                                  duration::Eighth,
                                  duration::Sixteenth,
                                  duration::Sixteenth,
                                  duration::ThirtySecond,
                                  duration::ThirtySecond};
    const int32_t value = Values[grid >= Finest && grid <= ThirtySecondTriplet ? grid : Finest];
    return std::max(IsTripletGrid(grid) ? midi.NoteValueTicks(value, 0, 2, 3) : midi.NoteValueTicks(value), 1);
}

MidiToScoreConverter::MidiToScoreConverter(CMidi& midi, const MidiConversionOptions& options)
    : midi(midi), options(options)
{
    const int32_t startGrid = MidiConversionOptions::GridIndexToTicks(midi, options.startGrid);
    const int32_t secondGrid = MidiConversionOptions::GridIndexToTicks(midi, options.secondGrid);
    MidiQuantizer quantizer;
    quantizer.mode = static_cast<MidiQuantizer::Mode>(options.rounding);
    quantizer.chordGrid = std::min(startGrid, secondGrid);
    quantizer.tolerance = std::max(quantizer.chordGrid / 3, 1);
    quantizer.interpretTuplets = options.interpretTuplets;
    quantizer.keepsShortNotes = true; // Drums are often played much shorter than any grid.

    // The tracks come first: the notes of one channel must not cut those of another short.
    midi.StopForEdit();
    midi.SplitTracks(options.byChannel);
    // A part's first track gets no staff, yet files of formats 1 and 2 may have notes there as well.
    for (const auto& part : midi.GetParts()) {
        if (part->GetFirstTrack().FindNextEvent(nullptr, status::NoteOn) != nullptr)
            part->SplitSpecialTrack(true);
    }
    if (options.method == MidiConversionOptions::QuantizeDurations)
        quantizer.QuantizeDurations(midi, startGrid, secondGrid);
    else
        quantizer.QuantizeEnds(midi, startGrid, secondGrid);
    if (options.highestVoice == 0)
        quantizer.SmoothChords(midi, true);
}

bool MidiToScoreConverter::Run(CScoreDocument& document) const
{
    CEditTransaction building(document, nullptr);
    // The document hears of the end of the edit on this thread, not on that of the job.
    const EditLevel level(building, undo::InsertPart);
    CProgressInterface job([&](CProgressInterface& progress) {
        progress.SetProgressTextById(Converting);
        return ConvertMidiToScoreJob(document.GetScore(), building, progress);
    });
    return job.RunProgressJob();
}

bool MidiToScoreConverter::ConvertMidiToScoreJob(CScore& score, CEditTransaction& transaction,
                                                 CProgressInterface& progress) const
{
    const EditLevel level(transaction, undo::InsertPart);
    const ProgressRange range(progress, std::max(midi.GetPartCount(), 1));
    const CMidiTempo* tempo = midi.FindTempoAt(1);
    const CMidiTempo usual(CMidiObject::NoId);
    score.SetDefaultTempo({duration::Quarter, 0, QuartersPerMinute(tempo != nullptr ? *tempo : usual)});
    for (const auto& source : midi.GetParts()) {
        CPart& part = *score.InsertPartWithUndo(transaction, score.GetParts().size());
        if (!ConvertPartToScore(*source, part, options, transaction, progress))
            return false;
        progress.AdvanceProgress(1);
    }
    return !score.GetParts().empty();
}

} // namespace vx

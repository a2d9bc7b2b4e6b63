// How long a large MIDI file takes to open, and a large score to be turned into events, walked and written.

#include "../Score/ComposedFile.h"
#include "MIDI/Files/MidiFileReader.h"
#include "MIDI/Files/MidiFileWriter.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiComposer.h"
#include "MIDI/MidiIterators.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Transcribed.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <benchmark/benchmark.h>

#include <malloc.h>
#include <memory>
#include <random>

using namespace vx;

namespace {

// Adds the blocks in use on the heap to those that malloc maps separately. Large blocks are of the
// second kind and would be missing from the first number alone.
double MegabytesInUse()
{
    const struct mallinfo2 heap = mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd) / 1e6;
}

/// Note ends and the pieces of tied notes count too.
double CountEvents(const CMidi& midi)
{
    size_t count = 0;
    for (CMidiTrack* track : midi.CollectTracks())
        count += track->CollectEvents().size();
    return static_cast<double>(count);
}

/// Files of some 500,000 events, spread in different ways.
void OpenFile(benchmark::State& state)
{
    const auto argument = [&](size_t index) { return static_cast<int>(state.range(index)); };
    const MidiBytes file = MidiComposer::Band(argument(0), argument(1), argument(2));
    for (auto _ : state) {
        const double megabytesBefore = MegabytesInUse();
        // Held by a pointer so that it can be destroyed at a chosen moment, inside the pause
        // below.
        auto document = std::make_unique<CScoreDocument>();
        if (!CMidiFileReader().ReadBytes(document->GetMidi(), file))
            qFatal("The file could not be read.");

        state.PauseTiming();
        // Taken before the events are counted, so that memory used for counting can't enter the
        // number. The counters are set anew in each round; the last one is shown.
        state.counters["MB"] = MegabytesInUse() - megabytesBefore;
        state.counters["events"] = CountEvents(document->GetMidi());
        // Must come before the timing resumes, or the destruction would count as opening.
        document.reset();
        state.ResumeTiming();
    }
}
// The rows differ in shape: many tracks, very many bars with few notes, and few tracks with
// crowded bars.
BENCHMARK(OpenFile)
    ->ArgNames({"tracks", "bars", "notes"})
    ->Args({16, 1000, 17})
    ->Args({16, 8000, 2})
    ->Args({2, 4000, 85})
    ->Unit(benchmark::kMillisecond);

/// A score of 30 staves and 100 bars with its model. The first 49 bars are played twice, with two endings.
class Orchestra
{
public:
    Orchestra()
    {
        // Composed at the first use and kept, while each orchestra loads a document of its own
        // from it.
        static const ComposedFile file({QStringLiteral("--staves=30"), QStringLiteral("--bars=100")});
        file.Load(document);
        // Comes before the score is attached, so the model meets the score with its endings in
        // place.
        AddEndings();
        midi.AttachScore(&document.GetScore());
    }

    CScoreDocument document;
    // Refers into the document, so it must stay declared after it.
    CMidi& midi = document.GetMidi();

private:
    // Puts the first ending at index 49 and the second at index 50, through the barlines of the
    // first part's bars. The edit level has to be open while the barlines change.
    void AddEndings()
    {
        CEditTransaction& transaction = document.GetTransaction();
        const EditLevel level(transaction, undo::Properties);
        CSystemManager& bars = document.GetScore().GetParts().front()->GetSystemManager();
        bars.GetSystem(49)->GetStartBarline()->SetEndingNumbersWithUndo(transaction, 1);
        CSystem& second = *bars.GetSystem(50);
        second.GetStartBarline()->SetEndingNumbersWithUndo(transaction, 2);
        second.GetStartBarline()->SetEndingClosedWithUndo(transaction, true);
        second.GetEndBarline()->SetEndingClosedWithUndo(transaction, true);
    }
};

// Times a complete new rendering of the model; the events are counted once, after the loop.
void Rerender(benchmark::State& state)
{
    Orchestra orchestra;
    for (auto _ : state)
        orchestra.midi.RerenderAll();
    state.counters["events"] = CountEvents(orchestra.midi);
}
BENCHMARK(Rerender)->Unit(benchmark::kMillisecond);

void WalkAllEvents(benchmark::State& state)
{
    const Orchestra orchestra;
    int steps = 0;
    for (auto _ : state) {
        // Each round starts with a new iterator, since the last one has run to its end.
        CMidiFlatIterator iterator(true, orchestra.midi, true);
        // The counter is declared outside the loops so that the number of steps in the last round
        // can be reported.
        for (steps = 0; iterator.Next(); ++steps)
            benchmark::DoNotOptimize(iterator.GetCurrentTime());
    }
    state.counters["events"] = steps;
}
BENCHMARK(WalkAllEvents)->Unit(benchmark::kMillisecond);

// Writes to memory, so no disk is involved. The size goes into the report, where a change in the
// output would show beside the time.
void WriteScore(benchmark::State& state, MidiFileOptions options)
{
    Orchestra orchestra;
    size_t size = 0;
    for (auto _ : state)
        size = CMidiFileWriter(orchestra.midi).WriteBytes(options).size();
    state.counters["bytes"] = static_cast<double>(size);
}
BENCHMARK_CAPTURE(WriteScore, Played, MidiFileOptions{1, false})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteScore, Notated, MidiFileOptions{1, true})->Unit(benchmark::kMillisecond);
// The 0 matches format 0 of MIDI files, which has a single track; the others use 1.
BENCHMARK_CAPTURE(WriteScore, OneTrack, MidiFileOptions{0, false})->Unit(benchmark::kMillisecond);

/// What a click on the ruler asks for: the first event from any time on.
void Position(benchmark::State& state)
{
    const Orchestra orchestra;
    CMidiFlatIterator iterator(true, orchestra.midi, true);
    // The fixed seed gives the same sequence of times in each run, which keeps the results
    // comparable.
    std::mt19937 random(1);
    // The distribution includes both ends: an end time of 1000 gives times from 0 to 999. The
    // music must not be empty, as the upper end would then lie below the lower one.
    std::uniform_int_distribution<int32_t> anyTime(0, orchestra.midi.GetEndTime() - 1);
    for (auto _ : state) {
        // One iterator serves all rounds, so the time is that of the seek and the next event,
        // without the iterator's construction.
        iterator.SeekScoreTime(ValueMode::Current, anyTime(random));
        benchmark::DoNotOptimize(iterator.Next());
    }
}
BENCHMARK(Position)->Unit(benchmark::kMillisecond);

/// Sixteen tracks of ten minutes are to take less than ten seconds.
void ConvertToScore(benchmark::State& state)
{
    const MidiBytes file = MidiComposer::Band(17, 320, 8);
    // The temporary lives until the end of the statement, so the conversion and its clearing away
    // both count.
    for (auto _ : state)
        benchmark::DoNotOptimize(&Transcribed(file).Manager());
}
BENCHMARK(ConvertToScore)->Unit(benchmark::kMillisecond);

} // namespace

// How long large edits take, and their undo, in a score of 20 staves and 160 bars.

#include "ComposedFile.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

using Edit = void (*)(CEditTransaction& transaction, CSystemManager& bars);

// Clears bars 50 to 99 in every staff, which makes 50 × 20 = 1,000 measures.
void EmptyFiftyBars(CEditTransaction& transaction, CSystemManager& bars)
{
    // The pause ends when this function returns. That is still inside the caller's edit level and
    // its timing, so work that waits for the end of the pause is counted as well.
    const CSystemManager::UpdatePause pause(bars);
    for (int bar = 50; bar < 100; ++bar) {
        for (const auto& measure : bars.GetSystem(bar)->GetMeasures())
            measure->ClearWithUndo(transaction, false);
    }
}

// A bar from the middle: 80 come before it and 79 after.
void DeleteBar(CEditTransaction& transaction, CSystemManager& bars) { bars.GetSystem(80)->DeleteWithUndo(transaction); }

// Again from the middle, with 9 staves above and 10 below.
void DeleteStaff(CEditTransaction& transaction, CSystemManager& bars) { bars.GetStaff(9)->DeleteWithUndo(transaction); }

/// Some 50,000 changes in one step, half of which merge with an earlier one.
void ChangeAllNotesTwice(CEditTransaction& transaction, CSystemManager& bars)
{
    const CSystemManager::UpdatePause pause(bars);
    // The list is gathered once and serves both rounds. That works because the rounds only set a
    // parameter and remove no object.
    ScoreObjectList objects;
    bars.CollectInto(objects);
    // The two values differ, so the second round has something to change in every note. It meets
    // notes already changed in the same step, and these are the changes that merge.
    for (const int32_t velocity : {90, 100}) {
        for (CScoreObject* object : objects) {
            if (object->tag == tags::Note)
                static_cast<CNoteChunk*>(object)->SetParamWithUndo(transaction, CNoteChunk::VelocityParam, velocity);
        }
    }
}

// Chooses which half of a pass runs on the clock.
enum Measured
{
    TheEdit,
    ItsUndo
};

// Both halves run in every pass, whichever is measured, so the next one starts from the original
// score.
void Undo(benchmark::State& state, Edit edit, Measured measured)
{
    CScoreDocument document;
    ComposedFile({}).Load(document);
    // The level closes when the lambda returns. The undo that follows therefore finds one complete
    // step, however many changes the edit made.
    const auto change = [&] {
        const EditLevel level(document.GetTransaction(), undo::Properties);
        edit(document.GetTransaction(), document.GetScore().GetParts().front()->GetSystemManager());
    };
    const auto unmeasured = [&](const auto& work) {
        state.PauseTiming();
        work();
        state.ResumeTiming();
    };
    const auto undo = [&] { document.GetHistory().Undo(); };
    for (auto _ : state) {
        if (measured == TheEdit) {
            change();
            unmeasured(undo);
        }
        else {
            unmeasured(change);
            undo();
        }
    }
    // Failures are added up by the history and looked at once, after the loop, which keeps the
    // check out of the figures.
    if (document.GetHistory().GetFailureCount() != 0)
        state.SkipWithError("an undo failed");
}
// The second argument is only the label in the report. The last two are handed to the function
// after the state.
BENCHMARK_CAPTURE(Undo, EmptyFiftyBars, EmptyFiftyBars, TheEdit)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Undo, EmptyFiftyBarsUndone, EmptyFiftyBars, ItsUndo)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Undo, DeleteBar, DeleteBar, TheEdit)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Undo, DeleteBarUndone, DeleteBar, ItsUndo)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Undo, DeleteStaff, DeleteStaff, TheEdit)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Undo, DeleteStaffUndone, DeleteStaff, ItsUndo)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Undo, ChangeAllNotes, ChangeAllNotesTwice, TheEdit)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Undo, ChangeAllNotesUndone, ChangeAllNotesTwice, ItsUndo)->Unit(benchmark::kMillisecond);

} // namespace

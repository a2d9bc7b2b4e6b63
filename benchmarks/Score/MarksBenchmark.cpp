// How long one edit takes in a score full of slurs, ties and tuplets, until all of them are laid out again.

#include "ComposedFile.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <benchmark/benchmark.h>

#include <string>

using namespace vx;

namespace {

// The event must have a stem, as front() of an empty collection is undefined.
CStemChunk& FirstStem(const CVerticalEventChunk& event) { return *event.CollectStems().front(); }

/// The composed score has its slurs already.
void AddTieAndTuplet(CEditTransaction& transaction, CMeasure& measure)
{
    // The bar needs at least four events, since indices 0 to 3 are used below.
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    // One unit before the first event and one after the third, so that all three lie inside the
    // tuplet. The tie then leads from the third event out to the fourth.
    CreateTuplet(transaction, {&measure, events[0]->GetPosition() - 1}, {&measure, events[2]->GetPosition() + 1});
    FirstStem(*events[2]).GetNote(0)->TieToNext(transaction, *FirstStem(*events[3]).GetNote(0), false);
}

void EditAmongMarks(benchmark::State& state)
{
    CScoreDocument document;
    ComposedFile({QStringLiteral("--staves=2"), QStringLiteral("--bars=100")}).Load(document);
    CEditTransaction& transaction = document.GetTransaction();
    CPart& part = *document.GetScore().GetParts().front();
    int marks = 0;
    // Two staves of 100 bars get 200 tuplets and 200 ties. The marks of a staff are counted after
    // its own have been added.
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (CMeasure* measure : staff->GetMeasures())
            AddTieAndTuplet(transaction, *measure);
        // A comparison that holds adds 1, so spanners of other kinds add nothing.
        for (const auto& spanner : staff->GetSpanners())
            marks += spanner->tag == tags::Slur || spanner->tag == tags::Tie || spanner->tag == tags::Tuplet;
    }
    state.SetLabel(std::to_string(marks) + " marks");

    // Passing null asks for the first event of the bar, which must not be empty.
    CStemChunk& stem = FirstStem(*part.GetSystemManager().GetStaff(0)->GetMeasure(50)->GetNextVerticalEvent(nullptr));
    int steps = 1;
    for (auto _ : state) {
        const EditLevel level(transaction, undo::Properties);
        // The sign flips before each use: -1, +1, -1 and so on. The stem is back at its old pitch
        // after every second round and does not wander off the staff.
        stem.TransposeWithUndo(transaction, steps = -steps);
        part.Relayout();
    }
}
BENCHMARK(EditAmongMarks)->Unit(benchmark::kMillisecond);

} // namespace

// How long small edits take in a large score that is full of spanners.

#include "ComposedFile.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <benchmark/benchmark.h>

#include <functional>

using namespace vx;

namespace {

/// The orchestra of 20 staves and 160 bars with 500 more hairpins and 100 octave lines, laid out in pages.
class MarkedOrchestra
{
public:
    // The 600 lines are spread by arithmetic alone, so each run works on the same score. They are
    // added after the file is loaded, because their bars have to exist first.
    MarkedOrchestra()
    {
        ComposedFile({}).Load(document);
        for (int line = 0; line < 600; ++line) {
            const int staff = line % 20;
            const int bar = line / 20 * 5;
            const bool isOctave = line % 6 == 0;
            CLongChunkData::CreateWithUndo(edit, isOctave ? tags::OctaveLine : tags::Hairpin,
                                           isOctave ? int32_t{CAll8ChunkData::OctaveUp} : CHairpinChunkData::Crescendo,
                                           {&Measure(staff, bar), 100}, {&Measure(staff, bar + 2), MeasureWidth / 2});
        }
        // Lays out the new lines before any clock runs, so that the first timed layout does not
        // have to take them all in.
        document.GetScore().RelayoutParts();
    }

    // Looks up the bar first and the staff within it, though the arguments come the other way
    // round. Nothing is checked on the way, so both must exist, counted from 0.
    CMeasure& Measure(int staff, int bar)
    {
        return *document.GetScore().GetParts().front()->GetSystemManager().GetSystem(bar)->GetMeasure(staff);
    }

    /// Times the edit as one step, and the new pagination after it.
    void Time(benchmark::State& state, const std::function<void()>& change)
    {
        for (auto _ : state) {
            {
                // The inner block closes the level before the layout and the undo, so that both
                // meet a finished step.
                const EditLevel level(edit, undo::Properties);
                change();
            }
            document.GetScore().RelayoutParts();

            // Taking the edit back untimed gives each pass the same score to work on. Otherwise
            // the notes would pile up and later passes would measure something else.
            state.PauseTiming();
            document.GetHistory().Undo();
            state.ResumeTiming();
        }
    }

    // Must stay above the transaction reference, which is initialised from it in order of
    // declaration.
    CScoreDocument document;
    CEditTransaction& edit = document.GetTransaction();
};

void TypeNote(benchmark::State& state)
{
    MarkedOrchestra orchestra;
    CEditTransaction& edit = orchestra.edit;
    // This reference is used in every pass, so neither the edit nor its undo may replace the bar
    // object.
    CMeasure& measure = orchestra.Measure(10, 6);
    orchestra.Time(state, [&] {
        // Each call needs what the one before returned: the event carries the stem, and the stem
        // the note. Voices and spacing follow once the note is in.
        CVerticalEventChunk& event = InsertVerticalEvent(edit, measure, MeasureWidth / 3);
        InsertNote(edit, *GetOrInsertStem(edit, event, 0, duration::Quarter), NotePositionAt(3));
        measure.UpdateVoices(edit);
        measure.GetSystem().Respace(edit);
    });
}
BENCHMARK(TypeNote)->Unit(benchmark::kMillisecond);

void DragMarkerToNextBar(benchmark::State& state)
{
    MarkedOrchestra orchestra;
    const CStaff& staff = orchestra.Measure(10, 0).GetStaff();
    // Found once, outside the timing. The same marker is moved in each pass and put back by the
    // undo.
    CLongChunkEnd& end = *staff.GetSpanners().back()->GetEndMarker();
    orchestra.Time(state, [&] {
        end.MoveToPosition(orchestra.edit, MeasureWidth * 3 / 2, *staff.GetMeasures().front(),
                           *staff.GetMeasures().back());
    });
}
BENCHMARK(DragMarkerToNextBar)->Unit(benchmark::kMillisecond);

} // namespace

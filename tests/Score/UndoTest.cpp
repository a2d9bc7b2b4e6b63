// What makes undo hard: several edits in one step, and links between what goes and what stays.

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/ScoreFiles.h"
#include "Score/UndoFixture.h"
#include "Score/WithFonts.h"

namespace vx {

namespace {

// WithFonts comes first among the bases, so the application and the resources exist before the
// document of UndoFixture is built, and go after it.
class UndoOfElements : public WithFonts, public UndoFixture
{
protected:
    // The inherited SetUp is not called, for a listing must be loaded into the empty score.
    void SetUp() override { LoadListing("elements.txt"); }

    // Searches anew at each call, in the second staff. A bar without such a mark gives null, which
    // must not be dereferenced: so a caller names the bar where the mark stands at that moment.
    CMeasureChunk& Dynamic(int bar = 0) { return *Measure(1, bar).FindChunkByTag(tags::Dynamic); }
};

TEST_F(UndoOfElements, IsExactAfterSeveralEditsInOneStep)
{
    // Each row begins with the listing as it was loaded, since CheckEach leaves the score
    // unchanged. So rows may be added or reordered freely.
    CheckEach({
        {"to the next bar, higher, and a bar further",
         [&] {
             // This reference may be kept over both moves, because no undo comes between them. The
             // check runs again after a redo, and therefore searches in bar 2.
             CMeasureChunk& mark = Dynamic();
             mark.ChangeMeasure(edit, Measure(1, 1));
             mark.SetPitchWithUndo(edit, HeightAt(20));
             mark.ChangeMeasure(edit, Measure(1, 2));
             mark.SetPitchWithUndo(edit, HeightAt(22));
         },
         [&] { EXPECT_EQ(Dynamic(2).GetPitch(), HeightAt(22)); }},
        {"moved, and then into a new bar",
         [&] {
             CMeasureChunk& mark = Dynamic();
             mark.SetPositionWithUndo(edit, 100);
             // The step now holds a move within bar 0, a new bar, and a move into it. An undo has
             // to bring the mark back to bar 0 and to its first position, although the bar that
             // held it goes.
             mark.MoveToMeasure(edit, *Manager().InsertSystemWithUndo(edit, 1, false)->GetMeasure(1), 200);
         }},
        {"the first bar deleted twice",
         [&] {
             Bar(0).DeleteWithUndo(edit);
             // Bar(0) is looked up again here, so this deletes what was the second bar before the
             // step.
             Bar(0).DeleteWithUndo(edit);
         }},
        {"the last bar deleted, where an octave line begins that ends before it",
         [&] {
             // The line runs backwards: it begins in bar 3, the last one, and ends in bar 0. The
             // deletion then takes its beginning, while the bar of its end stays.
             CLongChunkData::CreateWithUndo(edit, tags::OctaveLine, 1, {&Measure(1, 3), 0}, {&Measure(1, 0), 0});
             Bar(3).DeleteWithUndo(edit);
         }},
        {"two marks moved in turns to one position",
         [&] {
             CMeasureChunk& text = *Measure(1, 0).FindChunkByTag(tags::Text);
             // The mark goes to 100 and then to 200, with the text's move to 200 in between. The
             // two changes of the mark are thus not neighbours in the step, and the order of two
             // elements at one position has to come back too.
             Dynamic().SetPositionWithUndo(edit, 100);
             text.SetPositionWithUndo(edit, 200);
             Dynamic().SetPositionWithUndo(edit, 200);
         }},
        {"moved and deleted while updates pause",
         [&] {
             // The pause lasts to the end of this function, so both edits are made under it.
             const CSystemManager::UpdatePause pause(Manager());
             Measure(1, 0).FindLastChunkByTag(tags::VerticalEvent)->SetPositionWithUndo(edit, 10);
             Measure(1, 0).FindLastChunkByTag(tags::Breath)->DeleteWithUndo(edit);
         }},
    });
}

TEST_F(UndoOfElements, KeepsOneAtomForEachValueOfADrag)
{
    // The step is closed by hand, so that it is complete when the history is read below.
    edit.BeginOperation(undo::EditShape);
    for (int32_t step = 1; step <= 10; ++step) {
        Dynamic().SetPositionWithUndo(edit, step * 100);
        Dynamic().SetPitchWithUndo(edit, HeightAt(step));
    }
    edit.EndOperation();
    // Twenty calls leave two atoms, one for the position and one for the pitch: later values of
    // the same kind join the first one.
    EXPECT_EQ(history.GetCurrent()->GetCount(), 2U);
}

TEST_F(UndoOfElements, ForgetsTheOldestStepsWhenItNeedsTooMuchMemory)
{
    const auto change = [&](int32_t position) {
        // Ends with the function, so each call of change makes a step of its own.
        const EditLevel step(edit, undo::EditShape);
        Dynamic().SetPositionWithUndo(edit, position);
    };
    change(1);
    // Room for three such steps and a half, for the allocator may give some of them a little more than others.
    history.SetMemoryLimit(history.GetCurrent()->GetMemory() * 7 / 2);
    change(2);
    // The mark is set at position 2. The steps to 1 and 2 will be forgotten, yet undoing the other
    // three must still lead to a state that counts as saved.
    history.MarkSaved();
    for (int32_t position = 3; position <= 5; ++position)
        change(position);
    // Five steps were made, and the limit of three and a half leaves those to 3, 4 and 5.
    EXPECT_EQ(history.UndoCount(), 3U);
    while (history.Undo())
        ;
    EXPECT_EQ(Dynamic().GetPosition(), 2);
    EXPECT_TRUE(history.IsAsSaved());

    // No step fits into this limit. The one just made is kept all the same, and nothing before it.
    history.SetMemoryLimit(0);
    change(6);
    EXPECT_FALSE(history.IsAsSaved());
    EXPECT_TRUE(history.Undo()) << "the latest step always stays";
    EXPECT_FALSE(history.Undo());
}

TEST_F(UndoOfElements, LeadsBackToTheStateThatWasSaved)
{
    const auto change = [&](int32_t position) {
        const EditLevel step(edit, undo::EditShape);
        Dynamic().SetPositionWithUndo(edit, position);
    };
    EXPECT_TRUE(history.IsAsSaved());
    change(100);
    EXPECT_FALSE(history.IsAsSaved());
    change(200);
    // The mark belongs to the state with 200: an undo to 100 leaves it, and a redo comes back to
    // it.
    history.MarkSaved();
    history.Undo();
    EXPECT_FALSE(history.IsAsSaved());
    history.Redo();
    EXPECT_TRUE(history.IsAsSaved());
    history.Undo();
    change(300); // as many steps, but others
    EXPECT_FALSE(history.IsAsSaved());
}

TEST_F(UndoOfElements, CountsAStepWhoseObjectIsGone)
{
    Dynamic().SetHiddenWithUndo(edit, true);
    // Detaching leaves nothing in the history, so the step above now refers to an element that
    // can't be found. Its undo still counts as a step taken, and the failure is counted apart.
    Dynamic().DetachFromMeasure();
    EXPECT_TRUE(history.Undo());
    EXPECT_EQ(history.GetFailureCount(), 1U);
}

class UndoOfLinks : public UndoFixture
{
protected:
    void SetUp() override { LoadListing("links.txt"); }

    // An index past the end throws and so fails the test, should the listing have fewer events
    // than a row expects.
    CVerticalEventChunk& Event(int staff, int bar, size_t index)
    {
        return *Measure(staff, bar).CollectVerticalEvents().at(index);
    }
    // Looks at the first voice chunk of the event. The count is that of the whole beam, with its
    // stems in other bars; an event without a beam counts as 0.
    size_t CountBeamed(int bar, size_t index)
    {
        const CBeamChunkData* beam = Event(0, bar, index).GetVoiceChunk(0)->GetBeam();
        return beam == nullptr ? 0 : beam->GetStems().size();
    }
};

TEST_F(UndoOfLinks, JoinsWhatADeletionParted)
{
    // The upper chord must keep its arpeggio, but without a lower end.
    const auto lineIsCut = [&] { EXPECT_EQ(Event(0, 0, 0).GetArpeggio()->GetLower(), nullptr); };
    // Three of the four beamed notes are in bar 0 and one is in bar 1. Without one note, or
    // without bar 1, three stay joined. Without bar 0 a single note is left, now in bar 0, and one
    // note has no beam. Likewise, once the upper staff is gone, Staff 0 is the former lower one,
    // where no end of the slur may remain.
    CheckEach({
        {"upper chord of an arpeggio", [&] { Event(0, 0, 0).DeleteWithUndo(edit); }},
        {"lower chord of an arpeggio", [&] { Event(1, 0, 0).DeleteWithUndo(edit); }, lineIsCut},
        {"lower staff", [&] { Staff(1).DeleteWithUndo(edit); }, lineIsCut},
        {"upper staff, whose slur ends below", [&] { Staff(0).DeleteWithUndo(edit); },
         [&] { EXPECT_EQ(Measure(0, 0).FindChunkByTag(EndMarkerTag(tags::Slur)), nullptr); }},
        {"one of four beamed notes", [&] { Event(0, 0, 1).DeleteWithUndo(edit); },
         [&] { EXPECT_EQ(CountBeamed(0, 0), 3U); }},
        {"a bar with one of them", [&] { Bar(1).DeleteWithUndo(edit); }, [&] { EXPECT_EQ(CountBeamed(0, 0), 3U); }},
        {"a bar with three of them", [&] { Bar(0).DeleteWithUndo(edit); }, [&] { EXPECT_EQ(CountBeamed(0, 0), 0U); }},
    });
}

TEST_F(UndoOfLinks, AScoreCanBeSavedAfterLinkedNotesWereRemovedWithoutUndo)
{
    Event(0, 1, 0).DetachFromMeasure(); // both ties
    Event(0, 0, 1).DetachFromMeasure(); // the glissando
    Event(1, 0, 1).DetachFromMeasure(); // the tremolo
    // The score is stored and loaded again, which shows that no spanner was written with an end
    // that is gone.
    const LoadedScore loaded = LoadScore(Store());
    ASSERT_EQ(loaded.result, ScoreLoadResult::Loaded);
    std::vector<RecordTag> left;
    for (const auto& staff : loaded.document->GetScore().GetParts().front()->GetSystemManager().GetStaves()) {
        for (const auto& spanner : staff->GetSpanners())
            left.push_back(spanner->tag);
    }
    // Ties, glissando and tremolo went with their notes. The order counts too: by staff, then as
    // each staff lists its spanners.
    EXPECT_EQ(left, (std::vector{tags::Beam, tags::Slur, tags::Tuplet}));
}

/// An undo of so much works out what follows from the notes in several steps.
class UndoOfMuch : public UndoFixture
{
protected:
    // The constructor runs before SetUp, which builds the bars.
    UndoOfMuch() { barCount = 300; }

    // Walks over the bars while change runs, so change may alter what is in a measure but must not
    // add or remove bars.
    template <class Change>
    void ForEachMeasure(const Change& change)
    {
        for (const auto& bar : Manager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures())
                change(*measure);
        }
    }
};

TEST_F(UndoOfMuch, LeavesNothingStale)
{
    CheckEach({{"everything is cut", [&] {
                    ForEachMeasure([](CMeasure& measure) { measure.SelectMeasure(); });
                    Part().DeleteSelection(edit);
                }}});
    // The second edit starts from the bars that the first has emptied, unlike the rows of
    // CheckEach.
    CheckInTurn(
        {{"no notes are left", [&] { ForEachMeasure([&](auto& measure) { measure.ClearWithUndo(edit, false); }); }},
         {"half of the empty bars go", [&] {
              // Bars 100 to 249 are collected first, 150 of 300, and deleted in one call. Deleting
              // them within the loop would shift the indices of those behind.
              std::vector<CSystem*> bars;
              for (int bar = 100; bar < 250; ++bar)
                  bars.push_back(&Bar(bar));
              CSystem::DeleteWithUndo(edit, bars);
          }}});
}

} // namespace

} // namespace vx

// Edits of a score, undone and redone: each time the score must be stored with the same bytes as before.

#include "MIDI/MidiInstrumentList.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/SystemLine.h"
#include "Score/UndoFixture.h"
#include "Score/WithFonts.h"

#include <algorithm>

using namespace vx;

namespace {

// The score, its transaction, the history and the checks that run an edit come from the base
// classes, so that a test only names the edit and what must hold after it.
class EditsTest : public WithFonts, public UndoFixture
{};

TEST_F(EditsTest, AreUndoneAndRedoneToTheLastByte)
{
    CheckInTurn({
        {"insert a bar", [&] { Manager().InsertSystemWithUndo(edit, 3, true); }},
        {"delete a bar that begins a metre", [&] { Bar(4).DeleteWithUndo(edit); }},
        {"delete a bar that begins clefs and keys", [&] { Bar(2).DeleteWithUndo(edit); }},
        {"delete the first bar", [&] { Bar(0).DeleteWithUndo(edit); }},
        {"delete the last bar", [&] { Bar(Manager().GetSystemCount() - 1).DeleteWithUndo(edit); }},
        {"insert a staff", [&] { Part().InsertStaffWithUndo(edit, 1, CStaff::Normal, Manager().GetStaff(0)); }},
        {"insert an ossia", [&] { Part().InsertStaffWithUndo(edit, 0, CStaff::OssiaAbove, Manager().GetStaff(0)); }},
        {"change a clef", [&] { Measure(2, 0).GetStartClef()->ChangeKindWithUndo(edit, CClefChunk::Alto); }},
        {"delete a clef", [&] { Measure(2, 0).GetStartClef()->DeleteWithUndo(edit); }},
        {"delete a key", [&] { Measure(1, 0).GetKeySignature()->DeleteWithUndo(edit); }},
        {"delete a metre", [&] { Bar(0).GetTimeSignature()->DeleteWithUndo(edit); }},
        {"move an element", [&] { Measure(1, 2).GetChunks().back()->MoveToMeasure(edit, Measure(1, 0), 16384); }},
        {"delete a hairpin", [&] { Staff(1).GetSpanners().back()->DeleteWithUndo(edit); }},
        {"empty a measure", [&] { Measure(1, 2).ClearWithUndo(edit, true); }},
        {"make a multi-rest", [&] { Bar(1).SetMultiRestWithUndo(edit, 7); }},
        {"delete a staff and its ossia", [&] { Staff(1).DeleteWithUndo(edit); }},
        {"delete a part", [&] { score.DeletePartWithUndo(Part(), edit); }},
        {"take over another score's instruments and styles",
         [&] {
             // The other score gets one instrument and one style before the merge. Both merges
             // return, for the entries of the other score, their indices in this one, so that the
             // last index must lead to the last instrument here and to the style called Verse.
             CScoreDocument other;
             other.GetScore().instrumentTable.FindOrAdd({});
             other.GetScore().textStyles.styles.emplace_back().name = "Verse";
             const std::vector<int> instruments = score.MergeInstrumentTableWithUndo(edit, other.GetScore());
             const std::vector<int> styles = score.MergeTextStylesWithUndo(edit, other.GetScore());
             EXPECT_EQ(instruments.back(), score.instrumentTable.GetCount() - 1);
             EXPECT_EQ(score.textStyles.GetStyle(styles.back()).name, "Verse");
         }},
        {"change the tempo",
         [&] {
             score.SetDefaultTempoWithUndo(edit, {duration::Half, 1, 66});
         }},
    });

    // The building of the score is in the history as well, so that undoing down to the bottom
    // leaves no part.
    while (history.Undo()) {
    }
    EXPECT_TRUE(score.GetParts().empty());
}

TEST_F(EditsTest, WhatWasInForceGoesOnAfterADeletedBar)
{
    edit.BeginOperation(0);
    Bar(2).DeleteWithUndo(edit);
    edit.EndOperation();
    // The bar behind the deleted one has moved up to index 2. It must have the clef, the key and
    // the metre there, as no sign before it is sure to say the same.
    EXPECT_EQ(Measure(0, 2).GetStartClef()->GetKind(), CClefChunk::Alto);
    EXPECT_EQ(Measure(0, 2).GetKeySignature()->GetCount(), 3);
    EXPECT_EQ(Bar(2).GetTimeSignature()->GetWrittenNumerator(), 4);
    // Neighbouring bars share one barline object. After the cut both sides of the gap must point
    // to the same one.
    EXPECT_EQ(Bar(1).GetEndBarline(), Bar(2).GetStartBarline());
}

TEST_F(EditsTest, AMetreThatHoldsAgainAfterACutIsNotWritten)
{
    // The metres are 6/8 in bar 0, 3/4 from bar 1 and 6/8 again from bar 3. Without the bars 1 and
    // 2 the second 6/8 follows the first and needs no sign; without bar 2 alone, bar 1 still
    // begins 3/4.
    Bar(0).SetTimeSignatureWithUndo(edit, 6, 8);
    Bar(1).SetTimeSignatureWithUndo(edit, 3, 4);
    Bar(3).SetTimeSignatureWithUndo(edit, 6, 8);
    const auto cut = [&](std::initializer_list<int> bars, bool writesMetre) {
        return EditCase{"a cut",
                        [this, bars = std::vector<int>(bars)] {
                            std::vector<CSystem*> going;
                            // Indices shift with each deletion, so the bars are looked up before
                            // the first one goes.
                            for (const int bar : bars)
                                going.push_back(&Bar(bar));
                            CSystem::DeleteWithUndo(edit, going);
                        },
                        [this, writesMetre] {
                            EXPECT_EQ(Bar(1).BeginsTimeSignature(), writesMetre);
                            EXPECT_EQ(Bar(2).GetTimeSignature()->GetWrittenDenominator(), 8);
                        }};
    };
    CheckEach({cut({1, 2}, false), cut({2}, true)});
}

TEST_F(EditsTest, BarsThatGoTogetherLeaveWhatTheyWouldLeaveOneAfterTheOther)
{
    using Barline = CBarlineChunk;
    const int barCount = Manager().GetSystemCount();
    // Repeats, a page break, an octave line and a tempo are spread over the bars, so that
    // different cuts have different things to hand on to the neighbours.
    Bar(0).GetEndBarline()->SetParam(Barline::KindParam, Barline::StartRepeat);
    Bar(1).GetEndBarline()->SetParam(Barline::KindParam, Barline::DoubleStartRepeat);
    Bar(3).GetEndBarline()->SetParam(Barline::KindParam, Barline::EndRepeat);
    Bar(4).GetEndBarline()->SetParam(Barline::LayoutBreakParam, Barline::BreakPage);
    CLongChunkData::CreateWithUndo(edit, tags::OctaveLine, 1, {&Measure(1, 1), 0}, {&Measure(1, 4), 0});
    AddChunk<CTempoSymbolChunk>(Measure(0, 1), 1000, CTempoSymbolChunk::Andante).SetTempoValue(48);
    const int32_t lastId = document.lastObjectId;
    const auto deleteBars = [&](int which, bool together) {
        // New objects take their numbers from this counter. Both ways of deleting have to start at
        // the same number, or the stored bytes could differ for that reason alone.
        document.lastObjectId = lastId;
        std::vector<CSystem*> bars;
        for (int i = 0; i < barCount; ++i) {
            if ((which >> i & 1) != 0)
                bars.push_back(&Bar(i));
        }
        // The level makes one step of however many bars are deleted, so that a single Undo brings
        // them back.
        const EditLevel level(edit, undo::DeleteSelection);
        if (together)
            CSystem::DeleteWithUndo(edit, bars);
        for (CSystem* bar : together ? std::vector<CSystem*>() : bars)
            bar->DeleteWithUndo(edit);
    };
    const Bytes before = Store();
    // Each bit stands for a bar: 5 is binary 101 and deletes the bars 0 and 2. The loop runs
    // through all choices but the empty one, and its last value deletes the whole score.
    for (int which = 1; which < 1 << barCount; ++which) {
        SCOPED_TRACE(which);
        deleteBars(which, false);
        const Bytes wanted = Store();
        ASSERT_TRUE(history.Undo());
        deleteBars(which, true);
        ASSERT_TRUE(IsStoredAs(wanted));
        ASSERT_TRUE(history.Undo());
        ASSERT_TRUE(IsStoredAs(before));
    }
}

TEST_F(EditsTest, WhatConcernsAllWhoPlayStaysWhenItsStaffGoes)
{
    AddChunk<CTempoSymbolChunk>(Measure(0, 2), 1000, CTempoSymbolChunk::Andante).SetTempoValue(48);
    // The tempo is put on staff 0, and afterwards the lowest staff must have it exactly once in
    // the same bar.
    const auto isBelow = [&] {
        const auto& signs = Measure(Manager().GetStaffCount() - 1, 2).GetChunks();
        EXPECT_EQ(
            std::count_if(signs.begin(), signs.end(), [](const auto& one) { return one->tag == tags::TempoSymbol; }),
            1);
    };
    const auto clearLine = [&](bool toEnd) {
        // The staff is cleared in a line of the layout, which has to be up to date before the line
        // of bar 2 can be found.
        score.UpdateLayout();
        Part().FindSystemLineOfBar(Bar(2))->ClearStaffWithUndo(edit, 0, toEnd);
    };
    CheckEach({
        {"deleted", [&] { Staff(0).DeleteWithUndo(edit); }, isBelow},
        {"hidden in the whole part", [&] { Staff(0).ClearWithUndo(edit); }, isBelow},
        {"hidden in a line", [&] { clearLine(false); }, isBelow},
        {"hidden from a line on", [&] { clearLine(true); }, isBelow},
    });
}

TEST_F(EditsTest, InstrumentsComeAndGoWithTheirStaves)
{
    // Among the instruments counted next is one of staff 1, as the deletion shows. When the staff
    // comes back for the second time it has one for each voice, hence count - 1 + VoiceCount.
    Staff(1).GetVoiceInstrument(2).SetVolume(90);
    const CMidiInstrumentList& instruments = document.GetInstrumentList();
    const size_t count = instruments.GetInstruments().size();
    edit.BeginOperation(0);
    Staff(1).DeleteWithUndo(edit);
    edit.EndOperation();
    EXPECT_EQ(instruments.GetInstruments().size(), count - 1);
    history.Undo();
    EXPECT_EQ(Staff(1).GetVoiceInstrument(2).GetVolume(), 90);
    history.Redo();
    history.Undo();
    EXPECT_EQ(instruments.GetInstruments().size(), count + CStaff::VoiceCount - 1); // a file has all voices
}

TEST_F(EditsTest, AStepIsNamedByItsOutermostLevelAndMergesADrag)
{
    CSystem& bar = Bar(1);
    const size_t before = history.UndoCount();
    edit.BeginOperation(undo::ShowOrHideMeasure);
    edit.BeginOperation(undo::ShowOrHideElement);
    // Three widths in one step leave a single change in it, and undoing this leads back to the
    // width before the first of them, not to 100 or 90.
    for (int32_t width : {100, 90, 80})
        bar.ResizeWithUndo(edit, width);
    edit.EndOperation();
    edit.EndOperation();
    EXPECT_EQ(history.UndoCount(), before + 1);
    EXPECT_EQ(history.GetNames(false).front(), undo::ShowOrHideMeasure);
    EXPECT_EQ(history.GetCurrent()->GetCount(), 1u);
    history.Undo();
    EXPECT_EQ(bar.GetNominalWidth(), CSystem::DefaultWidth);

    // Another step takes the place of those that were undone.
    edit.BeginOperation(undo::InsertBar);
    bar.ResizeWithUndo(edit, 5);
    edit.EndOperation();
    EXPECT_FALSE(history.CanRedo());
}

TEST_F(EditsTest, CancellingTakesBackAllLevels)
{
    const Bytes before = Store();
    const size_t steps = history.UndoCount();
    edit.BeginOperation(0);
    edit.BeginOperation(0);
    Bar(1).DeleteWithUndo(edit);
    Staff(1).DeleteWithUndo(edit);
    // One call closes both levels. No EndOperation follows, and none of the two deletions reaches
    // the history.
    edit.CancelOperation();
    EXPECT_EQ(Store(), before);
    EXPECT_EQ(history.UndoCount(), steps);
    EXPECT_FALSE(edit.IsStepOpen());
}

TEST_F(EditsTest, WithoutAStepChangesAreMadeButNotKept)
{
    const size_t steps = history.UndoCount();
    Bar(1).ResizeWithUndo(edit, 77);
    EXPECT_EQ(Bar(1).GetNominalWidth(), 77);
    EXPECT_EQ(history.UndoCount(), steps);
}

} // namespace

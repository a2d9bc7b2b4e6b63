// Edits of whole measures, bars, staves and parts.

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/LayoutFixture.h"
#include "Score/PlayOrder.h"
#include "Score/StaffBracketing.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <random>

namespace vx {
namespace {

using namespace bracketing;
// MeasureWidth spans a measure whatever its metre: in 2/4, Compose puts the four notes at 1, 3, 5
// and 7 times this value, the middles of four equal quarters of the measure.
constexpr int32_t Eighth = MeasureWidth / 8;

// Builds the scores that the tests here start from and reads back what they check. Setup goes
// through building, the edits under test through edit. The cases given to CheckEach count from the
// score as it was set up, not from the case before: "join" expects the 4 + 4 notes of two uncut
// bars although "cut" stands above it.
class StructureEditsTest : public LayoutFixture
{
protected:
    /// Three staves in 2/4, each on a step of its own. Every measure has four eighths: the first two are beamed, and a
    /// slur leads from the last one into the next bar.
    void Compose(int barCount)
    {
        // The staff index doubles as the step of its notes, so a test can tell from the notes
        // which staff they came from after staves have moved.
        BuildPart(3, barCount);
        Bar(0).SetTimeSignatureWithUndo(building, 2, 4);
        for (int staff = 0; staff < 3; ++staff) {
            for (CMeasure* measure : Staff(staff).GetMeasures()) {
                CBeamChunkData& beam = CreateBeam(building, Staff(staff));
                for (int i = 0; i < 4; ++i) {
                    CVerticalEventChunk& event = AddNote(*measure, (2 * i + 1) * Eighth, duration::Eighth, staff);
                    if (i < 2)
                        beam.AssociateWithUndo(building, *event.GetVoiceChunk(0));
                }
                // The slur starts one unit before the last note of the previous bar and ends one
                // unit behind the first note of this one, so it covers exactly those two. The
                // first bar has no predecessor, hence a staff gets barCount - 1 slurs.
                if (CMeasure* before = measure->GetPrevSystemMeasure())
                    CLongChunkData::CreateWithUndo(building, tags::Slur, 0, {before, 7 * Eighth - 1},
                                                   {measure, Eighth + 1});
            }
        }
    }

    // The tests index and compare the result as a list from left to right, so it keeps the order
    // in which the measure hands out its events.
    std::vector<int32_t> Positions(int staff, int bar)
    {
        std::vector<int32_t> positions;
        for (const CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents())
            positions.push_back(event->GetPosition());
        return positions;
    }
    // Looks the stem up anew at the time of the call. The index counts the events of the measure,
    // and at() throws if an edit has left fewer of them or an event without a stem.
    CStemChunk& Stem(int staff, int bar, size_t index)
    {
        return *Measure(staff, bar).CollectVerticalEvents().at(index)->CollectStems().at(0);
    }
    // Tells which staff of Compose the notes came from: 0, 1 or 2 after its three staves were
    // written. It looks at the first event only.
    int StepOfNotes(int staff, int bar) { return Stem(staff, bar, 0).GetTopNotePosition() - NotePositionAt(0); }
    int Key(int staff, int bar) { return Measure(staff, bar).GetKeySignature()->GetKeyValue(); }
    int Clef(int staff, int bar, int32_t position = 0) { return Measure(staff, bar).GetClefAt(position)->GetKind(); }

    // Counts the slurs of a staff and makes sure that they still hold on to two notes, the first
    // of them in this staff. A failing ASSERT_EQ leaves only this helper, so the count is not
    // compared then.
    void ExpectSlursOverTwoNotes(int staff, size_t count)
    {
        size_t found = 0;
        for (const auto& spanner : Staff(staff).GetSpanners()) {
            if (spanner->tag != tags::Slur)
                continue;
            ++found;
            ASSERT_EQ(spanner->GetCovered().size(), 2U);
            EXPECT_EQ(&spanner->GetCovered().front()->GetMeasure()->GetStaff(), &Staff(staff));
        }
        EXPECT_EQ(found, count);
    }
};

TEST_F(StructureEditsTest, BarsAreCutAndJoined)
{
    Compose(4);
    // The double barline marks the end of bar 1, so the cases can tell which of two barlines
    // outlives a cut or a join.
    Bar(1).GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Double);
    const int32_t half = CSystem::DefaultWidth / 2;
    CheckEach({
        {"cut", [&] { Bar(1).SplitWithUndo(edit, half); },
         [&] {
             // The left half held the notes at 1 and 3 eighths, which spread to 2 and 6 as the
             // half becomes a full measure. Those at 5 and 7 lie 1 and 3 behind the cut and land
             // on the same places in the new bar.
             EXPECT_EQ(Positions(2, 1), (std::vector<int32_t>{2 * Eighth, 6 * Eighth}));
             EXPECT_EQ(Positions(2, 2), Positions(2, 1));
             EXPECT_EQ(Bar(2).GetNominalWidth(), half);
             // The new bar lies to the right of the cut and so takes over the old end barline.
             EXPECT_EQ(Bar(2).GetEndBarline()->GetKind(), CBarlineChunk::Double);
             EXPECT_TRUE(Measure(2, 2).IsVisible());
             ExpectSlursOverTwoNotes(2, 3);
         }},
        {"a long rest stays in the wider half",
         [&] {
             // Cut at half - 1, the left part is narrower than the right one by two units, so the
             // count of 7 has to go to bar 2 as a whole and leave 0 behind.
             Bar(1).SetMultiRestWithUndo(edit, 7);
             Bar(1).SplitWithUndo(edit, half - 1);
         },
         [&] { EXPECT_TRUE(Bar(1).GetMultiRestCount() == 0 && Bar(2).GetMultiRestCount() == 7); }},
        {"join", [&] { Bar(1).GetEndBarline()->RemoveAndMergeBars(edit, false); },
         [&] {
             ASSERT_EQ(Positions(0, 1).size(), 8U);
             // Index 4 is the first note of the former bar 2. Its position is halved to Eighth / 2
             // and moved behind the first half of the joined measure.
             EXPECT_EQ(Positions(0, 1)[4], MeasureWidth / 2 + Eighth / 2);
             EXPECT_EQ(Bar(1).GetNominalWidth(), 2 * CSystem::DefaultWidth);
             // The double barline between the two bars is the one that goes; the joined bar ends
             // with that of the former bar 2.
             EXPECT_EQ(Bar(1).GetEndBarline()->GetKind(), CBarlineChunk::Single);
             ExpectSlursOverTwoNotes(0, 3);
         }},
        {"expand a long rest",
         [&] {
             Bar(1).SetMultiRestWithUndo(edit, 3);
             Part().ExpandMultiRests(edit);
         },
         [&] {
             // One bar with a rest of 3 becomes the bars 1 to 3, so the bar behind it moves from
             // index 2 to index 4 and has the number 5.
             EXPECT_EQ(Bar(4).GetBarNumber(), 5);
             for (int bar = 1; bar <= 3; ++bar)
                 EXPECT_NE(Measure(1, bar).GetWholeMeasureRest(), nullptr);
         }},
    });
    // Both calls are refused: a cut at 0 would leave nothing on the left, and the last of the four
    // bars has no follower to be joined with.
    EXPECT_EQ(Bar(1).SplitWithUndo(building, 0), nullptr);
    EXPECT_FALSE(Bar(3).GetEndBarline()->RemoveAndMergeBars(building, false));
}

TEST_F(StructureEditsTest, AnUpbeatStaysShortBehindABarThatComesBeforeIt)
{
    BuildPart(1, 2);
    // The note lies at half of the measure and the cut comes at a quarter of the width, so the new
    // bar in front is empty and the quarter note goes to bar 2.
    AddNote(Measure(0, 1), MeasureWidth / 2, duration::Quarter);
    Bar(1).SetParam(CSystem::FollowMetre, 0);
    Bar(1).SplitWithUndo(edit, Bar(1).GetWidth() / 4);
    // The empty bar in front gets 1 for FollowMetre, while the 0 moves along with the note. Were
    // it the other way round, the upbeat would no longer be the short bar.
    EXPECT_EQ(std::pair(Bar(1).GetParam(CSystem::FollowMetre), Bar(2).GetParam(CSystem::FollowMetre)), std::pair(1, 0));
    EXPECT_EQ(Bar(2).GetContentLength(), QuarterNote);
}

TEST_F(StructureEditsTest, KeysAndClefsHoldForTheirRange)
{
    Compose(4);
    CheckEach({
        {"a key from here on", [&] { Measure(0, 1).SetKeySignatureWithUndo(edit, 2, false); },
         [&] { EXPECT_EQ(Key(0, 3), 2); }},
        {"a key for one bar", [&] { Measure(0, 1).SetKeySignatureWithUndo(edit, -3, true); },
         [&] { EXPECT_TRUE(Key(0, 1) == -3 && Key(0, 2) == 0); }},
        {"a clef inside a bar", [&] { Measure(0, 1).SetClefInRange(edit, CClefChunk::Bass, 2 * Eighth, 4 * Eighth); },
         [&] {
             // The end of the range is exclusive: bass holds at 3 eighths, and at exactly 4 the
             // former treble clef is back.
             EXPECT_TRUE(Clef(0, 1, 3 * Eighth) == CClefChunk::Bass && Clef(0, 1, 4 * Eighth) == CClefChunk::Treble);
         }},
        {"a clef to the end of a bar", [&] { Measure(0, 1).SetClefInRange(edit, CClefChunk::Bass, -1, -1); },
         [&] { EXPECT_TRUE(Clef(0, 1, MeasureWidth) == CClefChunk::Bass && Clef(0, 2) == CClefChunk::Treble); }},
        {"the repeat sign keeps the clef", [&] { Measure(0, 0).MakeRepeatLastWithUndo(edit); },
         [&] { EXPECT_TRUE(Positions(0, 0).empty() && Measure(0, 0).RepeatsLast() && Measure(0, 2).GetStartClef()); }},
        {"a staff that begins hidden",
         [&] {
             // The first measure is emptied and hidden, and clef and key are set only in the
             // second one. FixStartOfStaff has to move both to bar 0, which is why bar 1 must not
             // begin a key of its own afterwards.
             Measure(1, 0).ClearWithUndo(edit, true);
             CClefChunk::Insert(edit, Measure(1, 1), 0, CClefChunk::Alto);
             Measure(1, 1).SetKeySignatureWithUndo(edit, 4, false);
             Staff(1).FixStartOfStaff(edit);
         },
         [&] { EXPECT_TRUE(Clef(1, 0) == CClefChunk::Alto && Key(1, 0) == 4 && !Measure(1, 1).BeginsKeySignature()); }},
    });
}

TEST_F(StructureEditsTest, UnifyingDoesWhatIsAskedAndDropsWhatChangesNothing)
{
    Compose(4);
    // The setup mixes real changes with repeats of what is already in force: the key copied into
    // bar 3 and the treble clef in bar 1 change nothing, while the other signs do.
    Measure(0, 0).SetKeySignatureWithUndo(building, 1, false);
    Measure(0, 2).SetKeySignatureWithUndo(building, 2, false);
    Measure(0, 2).GetKeySignature()->CopyToMeasure(building, Measure(0, 3));
    Measure(1, 1).SetKeySignatureWithUndo(building, -4, false);
    CClefChunk::Insert(building, Measure(0, 1), 0, CClefChunk::Treble);
    CClefChunk::Insert(building, Measure(0, 2), 0, CClefChunk::Bass);
    Bar(2).SetTimeSignatureWithUndo(building, 6, 8);
    Measure(2, 1).SetParam(CMeasure::LineSpacing, 333);
    const auto unify = [&](UnifyOptions::Keys keys, bool others) {
        // The inner lambda runs after unify has returned, so it must capture keys and others by
        // value. Bar(1) is looked up only when the case runs.
        return [=] { Part().UnifyScore(edit, {keys, others, others, others ? &Bar(1) : nullptr}); };
    };
    CheckEach({
        {"nothing asked", unify(UnifyOptions::LeaveKeys, false),
         [&] {
             // Even with nothing asked, the pass removes the repeated key and clef. The values in
             // bar 3 stay as they were, since the signs in bar 2 still hold there.
             EXPECT_FALSE(Measure(0, 3).BeginsKeySignature());
             EXPECT_EQ(Measure(0, 1).FindClefAtStart(), nullptr);
             EXPECT_TRUE(Key(0, 3) == 2 && Clef(0, 3) == CClefChunk::Bass && Bar(2).BeginsTimeSignature());
         }},
        {"keys of the top staff", unify(UnifyOptions::KeysOfTopStaff, false),
         [&] { EXPECT_TRUE(Key(1, 1) == 1 && Key(2, 2) == 2); }},
        {"all as at the start", unify(UnifyOptions::KeysOfFirstMeasure, true),
         [&] {
             // In bar 3 the keys lie 1, -4 and 0 away from the first key of their staff, no two
             // alike, and the staves return to their first keys, 1 for staff 0 and 0 for staff 1.
             EXPECT_TRUE(Key(0, 3) == 1 && Key(1, 3) == 0 && Clef(0, 3) == CClefChunk::Treble);
             EXPECT_EQ(Measure(0, 3).GetMeasureLength(), WholeNote / 2);
             // Bar(1) is the model bar here, and its line spacing of 333 reaches the last bar.
             EXPECT_EQ(Measure(2, 3).GetParam(CMeasure::LineSpacing), 333);
         }},
    });
}

TEST_F(StructureEditsTest, EndingsGoWithTheNumberOfVerses)
{
    BuildPart(1, 4);
    Bar(1).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
    // The start barline of bar 3 is also the end barline of bar 2. It ends the repeat that begins
    // at bar 1, so bar 2 is the first ending and bar 3 the second.
    Bar(3).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    Bar(3).GetStartBarline()->SetEndingCloses(true);
    Bar(3).GetEndBarline()->SetEndingCloses(true);
    const struct
    {
        // Ending numbers are bit sets in which the lowest bit is the first verse: 0b111 stands for
        // verses 1 to 3 and 0b1000 for verse 4. These are the values before the edit; count is the
        // number of verses asked for.
        uint32_t first, second;
        int count;
        const char* played; ///< the bars in their order
    } cases[] = {
        {0b1, 0b10, 4, "012121213"},
        {0b1, 0, 4, "012121213"},
        {0b111, 0b1000, 2, "01213"},
        {0b11, 0b100, 3, "0121213"},
    };
    for (const auto& [first, second, count, played] : cases) {
        SCOPED_TRACE(played);
        // These values are set directly, before the level opens, so CancelOperation below has only
        // the work of RepeatSectionWithUndo to take back.
        Bar(2).GetStartBarline()->SetEndingNumbers(first);
        Bar(3).GetStartBarline()->SetEndingNumbers(second);
        // None of the cases asks for 8, so a count left over from here cannot pass for the right
        // one.
        Bar(1).GetStartBarline()->SetParam(CBarlineChunk::RepeatCountParam, 8);
        const EditLevel step(edit, undo::Properties);
        Bar(1).GetStartBarline()->RepeatSectionWithUndo(edit, count);
        PlayOrder order;
        Part().BuildPlayOrder(order);
        // One digit per bar is enough because the indices run from 0 to 3. With four verses the
        // order is 0, three times 1 2, and then 1 3, which gives "012121213".
        std::string bars;
        for (const PlayOrderEntry& entry : order.GetEntries())
            bars += std::to_string(entry.barIndex);
        EXPECT_EQ(bars, played);
        edit.CancelOperation();
    }
}

TEST_F(StructureEditsTest, ATieGoesOverAHiddenRestThatFillsItsVoiceAndNoOther)
{
    for (const bool isHidden : {true, false}) {
        // The score is written anew in both rounds because the rest inserted below is not taken
        // back.
        BuildPart(1, 2);
        CNoteBaseChunk& head = *AddNote(Measure(0, 0), MeasureWidth / 4, duration::Half).CollectNotes().front();
        auto& first = static_cast<CNoteChunk&>(head);
        AddNote(Measure(0, 1), MeasureWidth / 4, duration::Half);
        first.TieToNextWithUndo(building, false);
        Part().Relayout();
        // Makes sure that the tie had found its partner before the rest came in; otherwise the
        // round with the visible rest would pass without testing anything.
        ASSERT_NE(first.GetNextTiedNote(), nullptr);
        {
            const EditLevel step(edit, undo::Properties);
            // The rest stands right where the tied half note ends, between it and its partner in
            // the next bar. Hidden, it lets the tie through; visible, it cuts it.
            InsertRest(edit, InsertVerticalEvent(edit, Measure(0, 0), MeasureWidth / 2), 0, duration::Half)
                ->HideWithUndo(edit, isHidden);
            Part().Relayout();
        }
        EXPECT_EQ(first.GetNextTiedNote() != nullptr, isHidden);
    }
}

TEST_F(StructureEditsTest, UnifiedKeysFollowMostStavesAndKeepTheDistanceOfTransposingOnes)
{
    // Rows are staves, columns are bars. Staff 2 is 2 above the others throughout, as a
    // transposing staff is. Staff 3 differs in bar 2 with -1 and staff 4 in bar 1 with 3, and both
    // are outvoted.
    const std::vector<std::vector<int>> keys = {{3, 0, 0, 3}, {3, 0, 0, 3}, {5, 2, 2, 5}, {3, 0, -1, 3}, {3, 3, 0, 3}};
    BuildPart(int(keys.size()), int(keys.front().size()));
    for (int staff = 0; staff < int(keys.size()); ++staff) {
        for (int bar = 0; bar < int(keys.front().size()); ++bar)
            Measure(staff, bar).SetKeySignatureWithUndo(building, keys[staff][bar], false);
    }
    Part().UnifyScore(edit, {UnifyOptions::KeysOfFirstMeasure, false, false, nullptr});
    for (int staff = 0; staff < int(keys.size()); ++staff) {
        // The distance in the first bar has to hold in the others too. For staff 2 it is 5 - 3 =
        // 2, so 3, 0, 0, 3 in the top staff becomes 5, 2, 2, 5, and its keys stay as they were.
        const int distance = keys[staff][0] - keys[0][0];
        for (int bar = 0; bar < int(keys.front().size()); ++bar)
            EXPECT_EQ(Key(staff, bar), keys[0][bar] + distance) << staff << ", " << bar;
    }
}

TEST_F(StructureEditsTest, StavesChangePlacesAndKeepTheirGroups)
{
    Compose(3);
    // Staves 0 and 1 share a brace and a barline group, and staff 2 stands outside. The later
    // cases check that the starts and ends flags move to the right staff when one is added or
    // removed.
    Staff(0).SetBracketing(Brace.member | Brace.starts | Barlines.member | Barlines.starts);
    Staff(1).SetBracketing(Brace.member | Brace.ends | Barlines.member | Barlines.ends);
    const auto flags = [&](int staff) { return Staff(staff).GetBracketing(); };
    CheckEach({
        {"a cycle of three",
         [&] {
             // An entry gives the new place of the staff with that index. With {1, 2, 0}, staff 0
             // goes to 1, staff 1 to 2 and staff 2 to 0, so the steps read 2, 0, 1 from the top.
             CSystem::ReorderStavesWithUndo(edit, {&Bar(0), &Bar(1), &Bar(2)}, {1, 2, 0});
         },
         [&] {
             EXPECT_TRUE(StepOfNotes(0, 1) == 2 && StepOfNotes(1, 1) == 0 && StepOfNotes(2, 1) == 1);
             ExpectSlursOverTwoNotes(0, 2);
             EXPECT_EQ(Stem(0, 2, 0).GetBeam()->GetStaff(), &Staff(0));
         }},
        {"slurs that would cross staves go",
         [&] {
             // Only the last bar is reordered. The slurs from bar 1 to bar 2 would then join
             // different staves in the lower two, so of their two slurs the one between bars 0 and
             // 1 is left, while staff 0 keeps both.
             CSystem::ReorderStavesWithUndo(edit, {&Bar(2)}, {0, 2, 1});
         },
         [&] {
             ExpectSlursOverTwoNotes(0, 2);
             ExpectSlursOverTwoNotes(1, 1);
         }},
        {"an ossia follows its staff",
         [&] {
             AddNote(*Staff(0).GetOrCreateOssia(edit, CStaff::OssiaAbove, 0, Staff(0))->GetMeasure(1), 5,
                     duration::Half, 9, edit);
             // The order has three entries because it lists normal staves only. In bar 1 the music
             // of the top staff goes to the bottom one, and its ossia needs a staff there: index
             // 3, behind the old ossia and two normal staves.
             CSystem::ReorderStavesWithUndo(edit, {&Bar(1)}, {2, 1, 0});
         },
         [&] {
             ASSERT_EQ(Staff(3).GetKind(), CStaff::OssiaAbove);
             EXPECT_EQ(StepOfNotes(3, 1), 9);
             EXPECT_EQ(Measure(3, 0).GetParam(CMeasure::LineSpacing), 456);
         }},
        {"a staff joins the group above", [&] { Part().InsertStaffWithUndo(edit, 2, CStaff::Normal, &Staff(1)); },
         [&] {
             // The staff inserted below the end of the group takes over the ends flags, so staff 1
             // is left as a plain member and the former staff 2, now 3, stays outside.
             EXPECT_EQ(flags(1), Brace.member | Barlines.member);
             EXPECT_TRUE(Staff(0).IsInGrandStaffWith(Staff(2)) && !Staff(3).IsInGrandStaffWith(Staff(2)));
         }},
        {"an ossia does not", [&] { Part().InsertStaffWithUndo(edit, 2, CStaff::OssiaBelow, &Staff(1)); },
         [&] { EXPECT_TRUE(flags(2) == Barlines.all && (flags(1) & Brace.ends)); }},
        {"no brace is left at the lower staff", [&] { Staff(0).DeleteWithUndo(edit); },
         [&] { EXPECT_EQ(flags(0), Barlines.all); }},
        {"nor at the upper one", [&] { Staff(1).DeleteWithUndo(edit); }, [&] { EXPECT_EQ(flags(0), Barlines.all); }},
        {"the last staff stays",
         [&] {
             // Ends only because DeleteWithUndo returns false for the last staff instead of
             // removing it.
             while (Staff(0).DeleteWithUndo(edit)) {
             }
         },
         [&] { EXPECT_EQ(Manager().GetStaffCount(), 1); }},
    });
}

TEST_F(StructureEditsTest, PassesReachWhatTheyAreFor)
{
    Compose(3);
    // The kind equals the staff index, so a pass meant for kind 2 must change the volume in staff
    // 2 and leave that in staff 1 alone.
    for (const int32_t kind : {1, 2})
        CSimpleMeasureChunk::InsertWithUndo(building, Measure(kind, 1), tags::Dynamic, kind, 9);
    CKeySignatureChunk::Insert(building, Measure(1, 2))->ChangeWithUndo(building, 2, CKeySignatureChunk::Sharps, true);
    // Only for staves 1 and 2: staff 0 gets no dynamic in bar 1, and the result of the search is
    // used unchecked.
    const auto volume = [&](int staff) {
        return static_cast<CDynaSymbolChunk*>(Measure(staff, 1).FindChunkByTag(tags::Dynamic))->GetVolume();
    };
    // Leaves a bar whose length comes from a single quarter in staff 0. Staff 1 has a whole rest
    // and staff 2 is empty, so the cases can remove the quarter and see whether the length stays.
    const auto makeBarOfOneQuarter = [&] {
        Bar(1).SetParamWithUndo(edit, CSystem::FollowMetre, 0);
        for (const int staff : {0, 1, 2})
            Measure(staff, 1).ClearWithUndo(edit, false);
        AddNote(Measure(0, 1), 5, duration::Quarter, 0, edit);
        Measure(1, 1).InsertWholeRest(edit);
    };
    // Wraps a change so that it runs with the given events of staff 0, bar 1 selected. The stems
    // are looked up when the case runs, and the selection is cleared afterwards so that it does
    // not reach into the next case.
    const auto withSelection = [&](std::vector<size_t> stems, std::function<void()> change) {
        // Captures by value because the returned function outlives the parameters stems and
        // change.
        return [=] {
            for (const size_t index : stems)
                Stem(0, 1, index).Select();
            change();
            Part().DeselectAll();
        };
    };
    // Rebeam works both ways: stems 1 to 3 get a common beam, which leaves stem 0 without one,
    // whereas 0 and 1, already beamed together, lose theirs. The voice pass on stems 2 and 3
    // merges two of the four events, so three positions and two voices remain.
    CheckEach({
        {"one kind of dynamic", [&] { ScorePass(edit, score).ApplyDynamicSymbolProperties(3, 2); },
         [&] { EXPECT_TRUE(volume(2) == 3 && volume(1) != 3); }},
        {"beam the selection", withSelection({1, 2, 3}, [&] { ScorePass(edit, Part()).Rebeam(); }),
         [&] { EXPECT_TRUE(!Stem(0, 1, 0).HasBeam() && Stem(0, 1, 3).GetBeam()->GetStems().size() == 3); }},
        {"or unbeam it", withSelection({0, 1}, [&] { ScorePass(edit, Part()).Rebeam(); }),
         [&] { EXPECT_FALSE(Stem(0, 1, 0).HasBeam()); }},
        {"two events become one", withSelection({2, 3}, [&] { ScorePass(edit, Part()).ApplyVoicePass(); }),
         [&] { EXPECT_TRUE(Positions(0, 1).size() == 3 && Measure(0, 1).CountUsedVoices() == 2); }},
        {"tuplets by pattern",
         [&] {
             Bar(0).SetTimeSignatureWithUndo(edit, 5, 8); // otherwise the bars would be full without a tuplet
             ScorePass(edit, Staff(1)).ApplyTupletPattern("E0E0", 2, 3, "2", ScorePass::BeamedAs::NotBeamed);
         },
         [&] {
             EXPECT_TRUE(Stem(1, 2, 1).GetTuplet(0) == nullptr && Stem(0, 2, 3).GetTuplet(0) == nullptr);
             // Two notes in the time of three stretch an eighth, QuarterNote / 2, by 3 / 2 to
             // QuarterNote * 3 / 4.
             EXPECT_EQ(Stem(1, 2, 3).GetLength(true), QuarterNote * 3 / 4);
         }},
        {"velocities come closer",
         [&] {
             // One note that is far softer gives SmoothVelocities something to even out; it
             // returns true and the 5 has risen to 25.
             Stem(0, 0, 0).GetVerticalEvent()->SetVelocity(edit, 5);
             EXPECT_TRUE(ScorePass(edit, Bar(0)).SmoothVelocities(0.5));
         },
         [&] { EXPECT_EQ(Stem(0, 0, 0).GetVerticalEvent()->AveragePlayedVelocity(), 25); }},
        {"delete selected notes", withSelection({0, 3}, [&] { Part().DeleteSelection(edit); }),
         [&] { EXPECT_TRUE(Positions(0, 1).size() == 2 && Manager().GetSystemCount() == 3); }},
        {"delete a selected key",
         [&] {
             // With only a sign selected, no bar may go: the three bars stay although the key is
             // removed.
             Measure(1, 2).GetKeySignature()->Select();
             Part().DeleteSelection(edit);
         },
         [&] { EXPECT_TRUE(!Measure(1, 2).BeginsKeySignature() && Manager().GetSystemCount() == 3); }},
        {"an emptied bar goes",
         [&] {
             // Here whole measures are selected in all staves, so the bar itself goes and not just
             // its notes.
             for (const auto& measure : Bar(1).GetMeasures())
                 measure->SelectMeasure();
             Part().DeleteSelection(edit);
         },
         [&] { EXPECT_EQ(Manager().GetSystemCount(), 2); }},
        {"also one that had nothing but an ossia with a tempo",
         [&] {
             for (const auto& measure : Bar(1).GetMeasures())
                 measure->ClearWithUndo(edit, false);
             // The new staff is shown in bar 1 only, where it holds nothing but the tempo mark. It
             // is kept as a reference because an ossia above staff 0 shifts the indices of the
             // staves below it.
             CStaff& staff = *Staff(0).GetOrCreateOssia(edit, CStaff::OssiaAbove, 0, Staff(0));
             staff.SetAllMeasuresVisibleWithUndo(edit, false);
             CMeasure& ossia = *staff.GetMeasure(1);
             ossia.SetVisibleWithUndo(edit, true);
             CTempoMarkChunk::Insert(edit, ossia, 100);
             ossia.SelectMeasure();
             Part().DeleteSelection(edit);
         },
         [&] { EXPECT_EQ(Manager().GetSystemCount(), 2); }},
        {"a short bar stays short for those who rest in it",
         [&] {
             makeBarOfOneQuarter();
             Measure(2, 1).InsertWholeRest(edit);
             ASSERT_EQ(Bar(1).GetContentLength(), QuarterNote);
             // Deletes the quarter that gave the bar its length. Staves 1 and 2 still rest there,
             // so the bar remains and must not grow to the full metre.
             Measure(0, 1).SelectMeasure();
             Part().DeleteSelection(edit);
         },
         [&] { EXPECT_EQ(Bar(1).GetContentLength(), QuarterNote); }},
        {"also when the whole staff goes",
         [&] {
             makeBarOfOneQuarter();
             ASSERT_TRUE(Staff(0).DeleteWithUndo(edit));
         },
         [&] { EXPECT_EQ(Bar(1).GetContentLength(), QuarterNote); }},
        {"a clef behind the last note goes with all music",
         [&] {
             // One unit before the end of the last bar, behind the last note at 7 eighths. If the
             // clef were carried back into the bar that remains, its end clef would differ from
             // its start clef.
             CClefChunk::Insert(edit, Measure(1, 2), MeasureWidth - 1, CClefChunk::Tenor);
             for (const auto& bar : Manager().GetSystems()) {
                 for (const auto& measure : bar->GetMeasures())
                     measure->SelectMeasure();
             }
             Part().DeleteSelection(edit);
         },
         [&] {
             EXPECT_EQ(Manager().GetSystemCount(), 1);
             EXPECT_EQ(Measure(1, 0).GetEndClef(), Measure(1, 0).GetStartClef());
         }},
        {"even when a staff that is hidden there has a rest",
         [&] {
             Measure(1, 1).ClearWithUndo(edit, true);
             // Unlike the rests in a visible staff, which keep a bar alive, this one sits in a
             // hidden measure and must not stop the bar from being removed.
             Measure(1, 1).InsertWholeRest(edit);
             Measure(0, 1).SelectMeasure();
             Measure(2, 1).SelectMeasure();
             Part().DeleteSelection(edit);
         },
         [&] { EXPECT_EQ(Manager().GetSystemCount(), 2); }},
        {"markers move in to the notes",
         [&] {
             // With bar 0 emptied, the hairpin starts where there are no notes. FixEdgeSpanners
             // moves its start marker to one unit before the first note of bar 1, that is to
             // Eighth - 1.
             Measure(0, 0).DeleteChunksByTag(edit, tags::VerticalEvent);
             CLongChunkData::CreateWithUndo(edit, tags::Hairpin, 1, {&Measure(0, 0), 50}, {&Measure(0, 2), 50});
             Staff(0).FixEdgeSpanners(edit);
         },
         [&] { EXPECT_EQ(Measure(0, 1).FindChunkByTag(StartMarkerTag(tags::Hairpin))->GetPosition(), Eighth - 1); }},
    });
}

// Random edits. A long run: RANDOM_RUNS=1000 in the environment.

class RandomStructureEdits : public StructureEditsTest
{
protected:
    // Makes at least editCount random edits and checks the score after each one. Then it undoes,
    // redoes and undoes them all, again checking after each step, and compares the stored bytes at
    // both ends.
    void Run(unsigned seed, int editCount)
    {
        random.seed(seed);
        const std::vector<EditCase> edits = ListEdits();
        const Bytes start = Store();
        // Only the steps added from here on are replayed; whatever the history held before is left
        // alone.
        const size_t stepsBefore = history.UndoCount();
        std::string story;
        for (int done = 0; done < editCount;) {
            const EditLevel level(edit, undo::Properties);
            // One to five edits share a level and so become one step of the history. The last
            // group is not cut short: if it begins at 39 of 40 with five edits, 44 are made.
            for (int count = 1 + Below(5); count > 0; --count, ++done) {
                const EditCase& chosen = edits[Below(edits.size())];
                story += std::string(chosen.name) + "; ";
                chosen.change();
                ASSERT_EQ(FindDisagreement(), "") << story;
            }
        }
        const Bytes end = Store();
        const size_t steps = history.UndoCount() - stepsBefore;
        // The second undo shows that redo has recorded what undo needs. As the last pass is an
        // undo, the next seed starts from the same score.
        for (const bool undoes : {true, false, true}) {
            for (size_t i = 0; i < steps; ++i) {
                undoes ? history.Undo() : history.Redo();
                ASSERT_EQ(FindDisagreement(), "") << (undoes ? "undo " : "redo ") << i;
            }
            ASSERT_EQ(history.GetFailureCount(), 0U);
            ASSERT_TRUE(Store() == (undoes ? start : end)) << (undoes ? "undo of " : "redo of ") << story;
        }
    }

    // Fills copy with a part of two bars that the paste edits take their music from. The part is
    // then removed from the score, so this must come before the Compose that writes the score
    // under test.
    void MakeCopy()
    {
        Compose(2);
        Measure(1, 1).SetKeySignatureWithUndo(building, 3, false);
        copy.SetScore(CScore::CloneForDocument(score, copy, nullptr));
        score.RemovePartAt(0);
    }

private:
    // Names the first thing in which the score contradicts itself, or returns an empty string. It
    // walks the bars first and the staves after them, because the check of a staff relies on the
    // bars and their measures.
    std::string FindDisagreement()
    {
        // Null at first, so a metre in force in the first bar has to begin there.
        const CTimeSignatureChunk* metre = nullptr;
        for (int i = 0; i < Manager().GetSystemCount(); ++i) {
            const CSystem& bar = Bar(i);
            if (bar.GetIndex() != i || static_cast<int>(bar.GetMeasures().size()) != Manager().GetStaffCount())
                return "the bar's index or its number of measures";
            // Neighbouring bars must share one barline object, and that object must know the bars
            // on both of its sides.
            if (bar.GetStartBarline()->GetFollowingBar() != &bar || bar.GetEndBarline()->GetPrecedingBar() != &bar ||
                (i > 0 && Bar(i - 1).GetEndBarline() != bar.GetStartBarline()))
                return "barlines";
            // Compares objects and not values: a bar that begins no metre must point to the very
            // signature of the bar before, and an equal one from elsewhere counts as an error.
            if (!bar.BeginsTimeSignature() && bar.GetTimeSignature().get() != metre)
                return "the metre in force";
            metre = bar.GetTimeSignature().get();
        }
        for (int i = 0; i < Manager().GetStaffCount(); ++i) {
            if (const std::string found = FindDisagreement(Staff(i), i); !found.empty())
                return found;
        }
        return "";
    }

    std::string FindDisagreement(const CStaff& staff, int index)
    {
        // Both follow the staff from left to right and hold the sign that should be in force. As
        // they begin with null, a clef or key in force in the first bar must also begin there.
        const CMeasureChunk* clef = nullptr;
        const CKeySignatureChunk* key = nullptr;
        for (int bar = 0; bar < Manager().GetSystemCount(); ++bar) {
            const CMeasure& measure = Measure(index, bar);
            // Staff and bar both list the measure, and the measure refers back to both. An edit
            // that updates only some of these links is caught here.
            if (staff.GetMeasure(bar) != &measure || &measure.GetStaff() != &staff || &measure.GetSystem() != &Bar(bar))
                return "the measures of a staff";
            if (measure.FindClefAtStart() == nullptr && measure.GetStartClef() != clef)
                return "the clef at the start";
            // The last clef in the bar is the one that goes on. One in the middle of bar 2 must be
            // the end clef of bar 2 and the start clef of bar 3.
            if (const CMeasureChunk* last = measure.FindLastChunkByTag(tags::Clef))
                clef = last;
            if (measure.GetEndClef() != clef)
                return "the clef at the end";
            if (!measure.BeginsKeySignature() && measure.GetKeySignature().get() != key)
                return "the key in force";
            key = measure.GetKeySignature().get();
        }
        for (const auto& spanner : staff.GetSpanners()) {
            // For a spanner without a start marker, being complete is enough; otherwise the marker
            // must lie in the staff that lists the spanner.
            if (!spanner->IsComplete() ||
                (spanner->GetStartMarker() && spanner->GetStartMarker()->GetStaff() != &staff))
                return "the ends of a spanner";
        }
        return "";
    }

    // Gives 0 to count - 1. A count of 0 would divide by zero, so the callers rely on there being
    // a bar, a staff and a line to choose from.
    int Below(size_t count) { return static_cast<int>(random() % count); }
    bool Coin() { return Below(2) == 0; }
    CSystem& AnyBar() { return Bar(Below(Manager().GetSystemCount())); }
    CStaff& AnyStaff() { return Staff(Below(Manager().GetStaffCount())); }
    CStaff& AnyNormalStaff() { return *Manager().GetNormalStaff(Below(Manager().GetNormalStaffCount())); }
    CMeasure& AnyMeasure() { return *AnyBar().GetMeasure(Below(Manager().GetStaffCount())); }
    // Lays the part out first, since earlier edits may have changed which lines there are and
    // which bars belong to them.
    SystemLine& AnyLine()
    {
        Part().Relayout();
        return Line(Below(Part().CollectLines().size()));
    }

    void Reorder()
    {
        // A permutation of the normal staves; ossias are not listed, as they go along with their
        // staff.
        std::vector<int> order(Manager().GetNormalStaffCount());
        std::iota(order.begin(), order.end(), 0);
        std::shuffle(order.begin(), order.end(), random);
        AnyLine().ReorderStavesWithUndo(edit, order, false);
    }

    void PasteBars()
    {
        PasteContext context;
        context.options = {true, Coin(), Coin()};
        // Content is replaced only if no bars are inserted. The target index in the next line may
        // be one past the last bar, which pastes at the end.
        context.options.replaceContent = !context.options.insertBars && Coin();
        copy.GetScore().GetParts().front()->PasteInto(edit, Part(), Below(Manager().GetSystemCount() + 1), context);
    }

    void PasteAtPosition()
    {
        PasteContext context;
        const CStaff& source = *copy.GetScore().GetParts().front()->GetSystemManager().GetStaff(1);
        CMeasure& target = AnyMeasure();
        const int32_t offset = Below(MeasureWidth);
        // The bars of the source keep their distance: with an offset of 3 eighths, a note at 1
        // eighth in its second bar goes to 3 + 8 + 1 = 12 eighths from the start of the target
        // measure.
        for (CMeasure* measure : source.GetMeasures())
            measure->PasteInto(edit, target, offset + measure->GetIndex() * MeasureWidth, context);
        // Comes after the measures because spanners need the pasted notes, and takes the same
        // context as they did.
        source.PasteSpannersInto(edit, target.GetStaff(), context);
    }

    void InsertStaff()
    {
        // Together with "delete staff", which needs more than three staves, this keeps the score
        // from growing without end or losing its staves over a long run.
        if (Manager().GetStaffCount() > 4)
            return;
        SystemLine& line = AnyLine();
        const bool below = Coin();
        const CStaff::Kind kind = Coin() ? CStaff::Normal : below ? CStaff::OssiaBelow : CStaff::OssiaAbove;
        // A line may have no visible staff to put the new one beside, as other edits hide
        // measures.
        if (const StaffLine* beside = line.FirstVisibleStaff())
            line.InsertStaffWithUndo(edit, *beside, below, kind, 0);
    }

    // The names go into the story of a failing run. The lambdas draw their random values when they
    // run and not when the list is made, so one list serves the whole run and depends on the seed
    // alone.
    std::vector<EditCase> ListEdits()
    {
        // Captured by value below, because it is a local that is gone by the time the edits run.
        const auto anyClef = [this] { return Coin() ? CClefChunk::Bass : CClefChunk::Treble; };
        return {
            {"split", [this] { AnyBar().SplitWithUndo(edit, Below(CSystem::DefaultWidth)); }},
            {"join", [this] { AnyBar().GetEndBarline()->RemoveAndMergeBars(edit, Below(4) == 0); }},
            {"insert bar", [this] { Manager().InsertSystemWithUndo(edit, AnyBar().GetIndex(), Coin()); }},
            {"delete bar", [this] { AnyBar().DeleteWithUndo(edit); }},
            {"multi-rest", [this] { AnyBar().SetMultiRestWithUndo(edit, Below(4)); }},
            {"expand rests", [this] { Part().ExpandMultiRests(edit); }},
            {"metre", [this] { AnyBar().SetTimeSignatureWithUndo(edit, 2 + Below(3), 4); }},
            {"respace",
             [this] {
                 Part().Relayout(); // It looks at the line.
                 AnyBar().Respace(edit);
             }},
            {"scale", [this] { AnyBar().ScaleWithUndo(edit, 80 + Below(40)); }},
            {"key", [this] { AnyMeasure().SetKeySignatureWithUndo(edit, Below(5) - 2, Coin()); }},
            {"clef",
             [this, anyClef] {
                 // The start is at most 2 eighths and the end is 5 or, with -1, the end of the
                 // bar, so the range is not reversed.
                 AnyMeasure().SetClefInRange(edit, anyClef(), Below(3) * Eighth, Coin() ? -1 : 5 * Eighth);
             }},
            {"repeat last", [this] { AnyMeasure().MakeRepeatLastWithUndo(edit); }},
            {"hide", [this] { AnyMeasure().ClearAndHideWithUndo(edit); }},
            {"delete range",
             [this] { AnyMeasure().DeleteChunksInRange(edit, 0, Below(MeasureWidth), MeasureWidth, Coin()); }},
            {"delete voice", [this] { AnyMeasure().DeleteVoiceWithUndo(edit, 0); }},
            {"hand over",
             [this] {
                 // The last bar has no follower to hand its signatures to.
                 if (CSystem& bar = AnyBar(); bar.GetNextSystem() != nullptr)
                     bar.HandOverSignatures(edit, *bar.GetNextSystem());
             }},
            {"reorder", [this] { Reorder(); }},
            {"merge lines", [this] { AnyLine().MergeWithNextWithUndo(edit); }},
            {"clear in line", [this] { AnyLine().LastStaff()->DeleteStaffWithUndo(edit); }},
            {"insert staff", [this] { InsertStaff(); }},
            {"delete staff",
             [this] {
                 if (Manager().GetStaffCount() > 3)
                     AnyStaff().DeleteWithUndo(edit);
             }},
            {"drop ossias", [this] { Part().RemoveEmptyOssiaStaves(edit); }},
            {"fix start", [this] { AnyStaff().FixStartOfStaff(edit); }},
            {"fix edges", [this] { AnyNormalStaff().FixEdgeSpanners(edit); }},
            {"unify",
             [this] {
                 // The cast needs 0, 1 and 2 to be values of Keys; an option added there is drawn
                 // only if the 3 is raised as well.
                 Part().UnifyScore(
                     edit, {UnifyOptions::Keys(Below(3)), Below(4) == 0, Below(4) == 0, Coin() ? &AnyBar() : nullptr});
             }},
            {"bars per line", [this] { Part().SetBarsPerLine(edit, AnyBar().GetIndex(), 30, 2 + Below(4)); }},
            {"paste bars", [this] { PasteBars(); }},
            {"paste notes", [this] { PasteAtPosition(); }},
        };
    }

    // Seeded at the start of Run. All choices are drawn from it in turn, so an edit that draws
    // more or fewer numbers changes what later edits of the same seed do.
    std::mt19937 random;
    CScoreDocument copy;
};

TEST_F(RandomStructureEdits, LeaveAScoreThatAgreesWithItselfAndAreUndone)
{
    const bool isLong = qEnvironmentVariableIsSet("RANDOM_RUNS");
    MakeCopy();
    Compose(isLong ? 60 : 12);
    // Gives 0 if the variable is not set, so a plain run takes the seeds 0 to 5. To repeat a
    // failure from it, set RANDOM_SEED alone: RANDOM_RUNS also changes the number of bars and
    // edits, and the same seed then leads elsewhere.
    const int first = qEnvironmentVariableIntValue("RANDOM_SEED");
    for (int seed = first; seed < first + (isLong ? qEnvironmentVariableIntValue("RANDOM_RUNS") : 6); ++seed) {
        SCOPED_TRACE("RANDOM_SEED=" + std::to_string(seed));
        // An ASSERT inside Run leaves only Run. This ends the test as well, so the next seed does
        // not start on a score that was left half undone.
        ASSERT_NO_FATAL_FAILURE(Run(seed, isLong ? 200 : 40));
    }
}

} // namespace
} // namespace vx

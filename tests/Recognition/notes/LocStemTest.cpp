/*
 * Tests stems and their heads on a drawn page with two staves, from single heads up to the search
 * over a whole page. The fixture draws the staves and sets up their geometry, and the tests then
 * build stems by hand or add ink and let FindStems work. Positions count upwards in steps of 10
 * pixels, with 136 on the top line of a staff. The tests of CandidateSelection at the end need no
 * page.
 */
#include "Recognition/DrawnPage.h"
#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/notes/CandidateSelection.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/notes/StemPasses.h"
#include "Recognition/staves/StaffZones.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

using testing::ElementsAre;

class Stems : public testing::Test
{
protected:
    Stems()
    {
        table.staves = {page.Staff(50, 950, 100), page.Staff(50, 950, 300)};
        set.SetUpStaffGeometry();
    }

    static CLocStem StemAt(int x)
    {
        CLocStem stem;
        stem.stemRect = {x, 100, x + 3, 170};
        return stem;
    }

    // The top is chosen so that the centre lies on the position: 136 gives 90 to 110, around the
    // line at 100. A head on the left overlaps the stem by two pixels. The bounds are renewed here
    // because they don't follow from adding a note.
    static void AddHead(CLocStem& stem, int position, bool left, int dots = 0)
    {
        CLocNote note;
        note.position = position, note.leftOfStem = left, note.dots = dots;
        note.headRect = {CPoint(stem.stemRect.left - (left ? 22 : 0), 90 + (136 - position) * 10), CSize(24, 20)};
        stem.notes.Add(note);
        stem.UpdateBoundRect();
    }

    // The order matters: the set is built from the page and the table, so both must be there
    // before it.
    DrawnPage page{1000, 600};
    StaffTable table;
    CLocMgrSet set{page.Runs(), table};
};

TEST_F(Stems, HaveHeadsAtPositionsOnAndBeyondTheStaff)
{
    // Heights between two positions go to the nearer one: 92 is 0.8 steps above the top line and
    // counts as 137.
    for (const auto& [y, position] : {std::pair(180, 128), {100, 136}, {92, 137}, {149, 131}, {202, 126}, {58, 140}})
        EXPECT_EQ(StaffPositionOf(set.StaffData(0).context, {200, y - 10, 224, y + 10}), position) << y;
}

TEST_F(Stems, TakeOrderDirectionAndDotsFromTheirHeads)
{
    CLocStem stem = StemAt(200);
    AddHead(stem, 129, true, 2);
    AddHead(stem, 131, true, 1);
    AddHead(stem, 131, false, 1);
    stem.UpdateDirection();
    stem.UpdateDots();
    const auto order = stem.OrderedNotes();
    // The highest head comes first, and of two at the same position the one right of the stem. The
    // numbers are indices into the notes, which stay in the order they were added.
    EXPECT_THAT(std::vector<int>(order.begin(), order.end()), ElementsAre(2, 1, 0));
    EXPECT_FALSE(stem.pointsDown);
    EXPECT_EQ(stem.dots, 1);
    EXPECT_EQ(stem.boundRect, CRect(178, 100, 224, 180));
    stem.RemoveNoteAt(0);
    EXPECT_FALSE(stem.HasPosition(129));
    EXPECT_THROW(stem.NoteAt(2), CLocExc);
}

/// As those of a whole note are that the edge of the paper cuts.
TEST_F(Stems, HaveNoMarksBeyondTheEdgeOfThePage)
{
    for (const CRect& edge : {CRect(300, 585, 326, 600), {990, 300, 1016, 320}, {300, -10, 326, 5}}) {
        CLocStem stem;
        stem.stemRect = stem.notesRect = edge;
        EXPECT_FALSE(FindMarks(stem, set.StaffData(1)));
    }
}

TEST_F(Stems, TakeAccidentalsOfAKeyOnlyWhereTheirOwnReachToThem)
{
    const struct
    {
        int keyRight, otherLeft; // in pixels before the heads; 0: the other head has no accidental
        bool isOfChord;
    } cases[] = {{10, 0, true}, {35, 0, false}, {35, 32, true}, {35, 20, false}};
    // The key's sign ends keyRight pixels before the heads. At 35 it is too far away by itself,
    // but a sign of the other head that begins at 32 leaves a gap of 3 and links it to the chord;
    // one that begins at 20 leaves 15 and does not.
    for (const auto& [keyRight, otherLeft, isOfChord] : cases) {
        CLocStem stem = StemAt(300);
        AddHead(stem, 130, false);
        AddHead(stem, 133, false);
        const auto place = [&](CLocNote& note, int left) {
            note.accidental = AccidentalCode::Flat;
            note.accRect = {CPoint(left, note.headRect.top - 20), CSize(18, 40)};
        };
        place(stem.notes[0], 300 - keyRight - 18);
        if (otherLeft > 0)
            place(stem.notes[1], 300 - otherLeft);
        EXPECT_EQ(ResolveKeySignatureAccidentals(stem, stem.notes[0].accRect, false), isOfChord) << keyRight;
        EXPECT_EQ(stem.notes[0].HasAccidental(), isOfChord);
        EXPECT_EQ(stem.notes[1].HasAccidental(), otherLeft > 0);
    }
}

TEST_F(Stems, StandInTheirTableFromRightToLeft)
{
    StaffLocData& staff = set.StaffData(0);
    for (const int x : {200, 400, 300}) {
        CLocStem stem = StemAt(x);
        AddHead(stem, 132, true);
        staff.InsertSharedStem(stem);
    }
    // The stem at 300 is second from the right, and its head is centred at 140. A point 28 pixels
    // before the head finds it, while one a step lower finds nothing.
    EXPECT_EQ(staff.FindNoteAtPosition({250, 140}), &staff.stems[1].notes[0]);
    EXPECT_EQ(staff.FindNoteAtPosition({250, 150}), nullptr);

    const CPoint farSign(205, 140);
    EXPECT_EQ(staff.FindNoteAtPosition(farSign), nullptr);
    CLocNote other = staff.stems[1].notes[0];
    // The new sign begins at 215, so the point at 205, which was too far from the head, is now
    // close to the signs of the chord.
    other.position = 134, other.accidental = AccidentalCode::Flat, other.accRect = {215, 100, 235, 140};
    staff.stems[1].notes.Add(other);
    EXPECT_EQ(staff.FindNoteAtPosition(farSign), &staff.stems[1].notes[0]) << "its sign stands left of another's";

    set.timeSignatures.AddCandidate(0, {290, 100, 320, 180}, 3, 4);
    set.timeSignatures.RemoveNotesUnderTimeSignatures();
    // The time signature covers the stem at 300, which goes with all its heads and leaves those at
    // 400 and 200.
    ASSERT_EQ(staff.StemCount(), 2);
    EXPECT_EQ(staff.stems[1].stemRect.left, 200);
    while (staff.StemCount() < StaffLocData::MostStems)
        staff.InsertStemAt(0, StemAt(900));
    EXPECT_THROW(staff.InsertStemAt(0, StemAt(900)), CLocExc_NoEmptyStem);
}

TEST_F(Stems, AreSearchedInZonesThatKeepClearOfTheNextStaff)
{
    const BarlineRow barlines{{46, 0, 58}, {500, 0, 504}, {946, 0, 950}};
    const std::optional<SearchZones> zones = BarZones(set.Image(), table, 0, barlines, 1);
    ASSERT_TRUE(zones);
    // The sides keep 4 pixels from the barlines at 504 and 946. The lower zone ends at 280, 20
    // pixels before the next staff.
    EXPECT_EQ(zones->above, CRect(508, 0, 942, 100));
    EXPECT_EQ(zones->staff, CRect(508, 60, 942, 220));
    EXPECT_EQ(zones->below, CRect(508, 180, 942, 280));
    // The third barline has none after it to close a bar.
    EXPECT_FALSE(BarZones(set.Image(), table, 0, barlines, 2));
}

/// The search goes from right to left, and the table of stems has an end.
TEST_F(Stems, OfTheFirstNoteAreFoundBesideTheLettersOfManyVerses)
{
    // Four verses of 80 strokes make 320 upright lines below the staff, all of them right of the
    // real stem and so met before it.
    for (int verse = 0; verse < 4; ++verse)
        for (int x = 100; x < 900; x += 10)
            page.Fill({x, 430 + 40 * verse, x + 2, 460 + 40 * verse});
    page.Fill({80, 310, 82, 390});
    page.Runs();
    FindStems(set, {BarlineRow(1), {{50, 300, 52, 380}, {950, 300, 952, 380}}});
    ASSERT_FALSE(set.StaffData(1).stems.empty());
    EXPECT_EQ(set.StaffData(1).stems.back().stemRect.left, 80);
}

TEST(CandidateSelection, TakesTheBestHeadsThatDoNotOverlap)
{
    const auto head = [](int score, int top) { return ScoredCandidate{score, {0, top, 24, top + 20}}; };
    // Heads 0 and 2 only touch at 20, so both can stay in place of the better one between them. In
    // the next case the outer two still add up to more than 850, but the middle one wins: the sum
    // alone does not decide.
    EXPECT_THAT(SelectCandidates({head(800, 0), head(850, 10), head(820, 20)}), ElementsAre(0, 2));
    EXPECT_THAT(SelectCandidates({head(700, 0), head(850, 10), head(720, 20)}), ElementsAre(1));
    EXPECT_THAT(SelectCandidates({}), ElementsAre());
}

TEST(CandidateSelection, PartsTwoHeadsAtTheGapBetweenThem)
{
    Profile columns;
    columns.counts.assign(42, 18);
    EXPECT_FALSE(FindProfileGap(columns, {0, 42}, 20, true));
    std::fill_n(columns.counts.begin() + 18, 6, 4);
    // The thin columns are 18 to 23, and the cut goes through their middle. The windows from 0 and
    // from 24 are equally dense, and the left one is taken.
    EXPECT_EQ(FindProfileGap(columns, {0, 42}, 20, true), 21);
    EXPECT_EQ(DensestWindow(columns, 18).first, 0);
}

} // namespace
} // namespace vx

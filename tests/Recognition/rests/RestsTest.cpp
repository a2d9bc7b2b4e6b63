/*
 * Draws rests, heads, ties and blocks pixel by pixel on a staff and checks which of them are taken
 * for rests, and of what kind. Most tests share a fixture that holds the page, the table of its
 * staves and the set of symbols found so far. A test draws its shapes, has the runs of the page
 * rebuilt, enters the symbols that count as known, and then calls a finder or the pair that erases
 * known symbols and resolves conflicts. The results are read back from the list of rests. Some
 * tests check the steps before that, such as merging entries, cutting out candidates and erasing
 * from a copy.
 */
#include "Recognition/PageNetworks.h"
#include "Recognition/ReadingOcr.h"
#include "Recognition/detection/CandidateSegmentation.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/SymbolConflicts.h"
#include "Recognition/localisation/SymbolErasure.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/notes/SmallNotes.h"
#include "Recognition/rests/MultiRestReader.h"
#include "Recognition/rests/RepeatedRests.h"
#include "Recognition/rests/RestBlocks.h"
#include "Recognition/rests/ShapeAnalyzer.h"
#include "Recognition/rests/SilentMeasures.h"
#include "Recognition/rests/UprightRests.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

using testing::ElementsAre;
namespace Code = trevakin::SymbolCode;

/// One staff whose lines lie at 100, 120 ... 180.
class LooseGlyphs : public testing::Test
{
protected:
    // The set was built on a blank page and an empty table, so its staff geometry has to be set up
    // once the staff is entered. Tests that change the table later must do the same again.
    LooseGlyphs()
    {
        table.staves = {page.Staff(50, 950, 100)};
        set.SetUpStaffGeometry();
    }

    /// Draws a slanted stroke from its top down to the foot, and knobs at its left, a space apart.
    void DrawRest(CPoint foot, int top, int firstKnob, int flags)
    {
        // The stroke leans to the right by one column in four rows: 40 rows above the foot it
        // stands 10 columns further right.
        const auto strokeAt = [&](int y) { return foot.x + (foot.y - y) / 4; };
        for (int y = top; y < foot.y; ++y)
            page.Fill({strokeAt(y), y, strokeAt(y) + 4, y + 1});
        for (int y = firstKnob; y < firstKnob + 20 * flags; y += 20) {
            // Three overlapping boxes make a round knob, 11 wide and 11 high, whose centre lies 10
            // columns left of the stroke. The thin bar below joins the two.
            for (const CSize& part : {CSize(11, 7), CSize(9, 9), CSize(7, 11)})
                page.Fill({CPoint(strokeAt(y) - 10 - part.cx / 2, y + 6 - part.cy / 2), part});
            page.Fill({strokeAt(y) - 10, y + 7, strokeAt(y), y + 10});
        }
    }

    /// Draws it, and enters it as found.
    void AddNote(CPoint middle, bool pointsDown)
    {
        // The stem is 3 wide and flush with the side of a head 26 wide: on the left where it
        // points down, on the right where it points up. Its ink is not drawn here, it is just
        // entered.
        const int x = middle.x + (pointsDown ? -13 : 10);
        page.Head(middle);
        CLocStem stem = CLocStem::At({x, middle.y - (pointsDown ? 0 : 60), x + 3, middle.y + (pointsDown ? 60 : 0)});
        stem.pointsDown = pointsDown;
        stem.AddNote(
            CLocNote::In({{middle.x - 13, middle.y - 9, middle.x + 13, middle.y + 10}, pointsDown, 130}, true));
        stem.UpdateBoundRect();
        set.StaffData(0).stems.push_back(stem);
    }

    /// The kinds of those that are found now, by their hundred columns.
    std::map<int, int> RestsByPlace()
    {
        // The networks live no longer than this call, so the pointer to them is taken back before
        // the return. Known symbols are erased first, so that the conflicts are judged on the ink
        // that is left.
        PageNetworks engine(page);
        set.engine = &engine;
        EraseLocatedSymbols(set);
        ResolveSymbolConflicts(set);
        set.engine = nullptr;
        // A column of 430 gives the key 4. Two rests within the same hundred columns would share a
        // key and the later would replace the earlier, so tests that use this keep their rests
        // apart.
        std::map<int, int> kinds;
        for (int i = 0; i < set.rests.GetCount(); ++i)
            kinds[set.rests.GetAt(i).rect.Center().x / 100] = set.rests.GetAt(i).value;
        return kinds;
    }

    // The order of the members matters: the set is constructed from the runs of the page and the
    // table, so both must exist before it.
    DrawnPage page{1003, 400};
    StaffTable table;
    CLocMgrSet set{page.Runs(), table};
};

TEST_F(LooseGlyphs, PiecesOfOneRestBecomeOne)
{
    // The first two are joined to a box from 200, 110 to 222, 170. The next two lie mostly within
    // it and change neither its box nor its kind, so even the right edge at 225 is not taken over.
    set.rests.AddRest(0, {200, 110, 220, 135}, RestKind::Quarter, Code::QuarterRestTop);
    set.rests.AddRest(0, {203, 138, 222, 170}, RestKind::Quarter, Code::QuarterRest);
    set.rests.AddRest(0, {205, 120, 225, 160}, RestKind::Quarter); // the same once more
    set.rests.AddRest(0, {203, 138, 222, 170}, RestKind::Eighth);  // its lower part
    set.rests.AddRest(0, {400, 121, 408, 131}, RestKind::Whole, Code::WholeRest);
    set.rests.AddRest(0, {408, 121, 428, 131}, RestKind::Whole, Code::WholeRest);
    set.rests.AddRest(0, {428, 121, 440, 131}, RestKind::Half, Code::HalfRest); // that one is whole by now
    set.rests.AddRest(0, {600, 130, 620, 165}, RestKind::Eighth);               // that of a sixteenth
    // The longer shape with more flags wins over the eighth entered before it, though that one
    // came first.
    set.rests.AddRest(0, {600, 110, 625, 168}, RestKind::Sixteenth);
    ASSERT_EQ(set.rests.GetCount(), 3);
    EXPECT_EQ(set.rests.GetAt(0).rect, CRect(200, 110, 222, 170));
    EXPECT_EQ(set.rests.GetAt(0).value, RestKind::Quarter);
    EXPECT_EQ(set.rests.GetAt(1).rect, CRect(400, 121, 428, 131));
    EXPECT_EQ(set.rests.GetAt(2).value, RestKind::Sixteenth);
}

TEST_F(LooseGlyphs, AreNoRestsWhereTheyAreLettersOfASyllable)
{
    // The letter stands below the last line at 180, inside the box of a word, and is refused. The
    // rest stands among the lines and is kept although a word was read over it too.
    const CRect letter(230, 205, 250, 240), rest(230, 120, 250, 155);
    ReadingOcr reader({{Word({195, 195, 252, 242}, "ing")}, {Word({225, 115, 252, 160}, "yes")}});
    set.textEngine = &reader;
    for (const CRect& glyph : {letter, rest})
        set.rests.AddRest(0, glyph, RestKind::Eighth);
    ASSERT_EQ(set.rests.GetCount(), 1);
    EXPECT_EQ(set.rests.GetAt(0).rect, rest) << "whatever was read in the staff";
}

TEST_F(LooseGlyphs, LikeTheRestsOfTheirPageAreRestsToo)
{
    const auto draw = [&](int x, int y, int step) { // a zigzag, as no test of shapes knows it
        // With a step of 12 the left edge runs from 12 at row 0 back to 1 at row 11, jumps to 5
        // and runs out to 16 at row 23. A step of 7 gives tighter turns within the same box.
        for (int row = 0; row < 50; ++row)
            page.Fill({CPoint(x + row / step % 2 * 5 + std::abs(row % (2 * step) - step), y + row), CSize(7, 1)});
        return CRect(x, y, x + 25, y + 50);
    };
    for (const int x : {100, 200, 300})
        set.rests.AddRest(0, draw(x, 113, 12), RestKind::Quarter);
    const CRect same = draw(500, 114, 12), other = draw(600, 113, 7), beforeClef = draw(700, 113, 12);
    set.clefs.Add(0, {735, 100, 780, 165}, ClefCode::Bass);
    page.Runs();
    std::vector<XYWHRect> glyphs;
    for (const CRect& glyph : {same, other, beforeClef})
        glyphs.push_back(RectToXYWH(glyph));
    // The three known rests serve as the pattern. Glyphs that match it move from the list to the
    // rests, here also the one that ends 10 columns before a clef; the zigzag with other turns
    // stays in the list.
    FindRepeatedRests(set, glyphs);
    ASSERT_EQ(set.rests.GetCount(), 5);
    EXPECT_TRUE(MostlyOverlaps(set.rests.GetAt(3).rect, same));
    EXPECT_TRUE(MostlyOverlaps(set.rests.GetAt(4).rect, beforeClef));
    EXPECT_EQ(glyphs.size(), 1u);
}

/// Two voices have no room for it.
TEST_F(LooseGlyphs, ARestThatIsPrintedOverAHollowHeadIsKnownByTheOthersOfItsPage)
{
    const auto addHalfNote = [&](CPoint middle) {
        AddNote(middle, true);
        page.Erase({middle.x - 7, middle.y - 5, middle.x + 7, middle.y + 5});
        set.StaffData(0).stems.back().notes[0].filled = false;
    };
    for (const int x : {500, 600, 700})
        addHalfNote({x, 150});
    for (const int x : {100, 200, 300, 500, 600})
        DrawRest({x, 165}, 111, 111, 2);
    page.Fill({690, 115, 700, 125}); // a staccato
    page.Runs();
    // At this point just the notes are entered. The three sample rests are added after the
    // erasure, so it does not take their ink away.
    EraseLocatedSymbols(set);
    for (const int x : {100, 200, 300})
        set.rests.AddRest(0, {x - 16, 111, x + 18, 165}, RestKind::Sixteenth);
    set.rests.AddRest(0, {588, 111, 618, 140}, RestKind::Eighth); // the upper part of one
    FindRestsOnHeads(set);
    // Three samples and the rests on the heads at 500 and 600. The eighth entered at 600 has
    // become a sixteenth, and the head at 700, with nothing but a staccato above it, has brought
    // no rest.
    ASSERT_EQ(set.rests.GetCount(), 5);
    for (const int rest : {3, 4})
        EXPECT_EQ(set.rests.GetAt(rest).value, RestKind::Sixteenth);
}

/// Such lines hide most of the other rests, too.
TEST_F(LooseGlyphs, TheRimOfAHollowHeadBetweenHeavyLinesIsNoRest)
{
    // Each line becomes 9 rows thick, from 4 above to 4 below, and the sum for five lines is 45.
    // The geometry is set up again because it was made for thin lines.
    for (int line = 100; line <= 180; line += 20)
        page.Fill({50, line - 4, 950, line + 5});
    table[0].lineSum = 45;
    set.SetUpStaffGeometry();
    for (const int x : {100, 200, 300})
        DrawRest({x, 136}, 114, 112, 1);
    AddNote({500, 150}, false);
    page.Erase({492, 145, 508, 156});
    // The box of the head begins at 487, so columns 484 to 486 of this ink stay outside it and may
    // survive when the head is erased.
    page.Fill({485, 143, 488, 158}), page.Fill({484, 149, 485, 158}); // more of the rim than its box holds
    set.StaffData(0).stems.back().notes[0].filled = false;
    page.Runs();
    EraseLocatedSymbols(set);
    for (const int x : {100, 200, 300})
        set.rests.AddRest(0, {x - 10, 114, x + 10, 136}, RestKind::Eighth);
    FindRestsOnHeads(set);
    EXPECT_EQ(set.rests.GetCount(), 3);
}

TEST_F(LooseGlyphs, TheDotOfARestMayStandFarBehindIt)
{
    // Each call uses a fresh stretch of the page, since ink and symbols of earlier calls remain.
    // The box of the rest ends at x + 18: a dot at 230 is 12 columns behind the first, one at 352
    // is 34 behind the next.
    const auto countDots = [&](int x, const std::vector<CPoint>& dots) {
        page.Fill({x, 112, x + 18, 166});
        for (const CPoint& dot : dots)
            for (const CSize& part : {CSize(9, 5), CSize(7, 7), CSize(5, 9)})
                page.Fill({CPoint(dot.x - part.cx / 2, dot.y - part.cy / 2), part});
        page.Runs();
        return set.rests.CountDots({0, {x, 112, x + 18, 166}, RestKind::Quarter});
    };
    EXPECT_EQ(countDots(100, {}), 0);
    EXPECT_EQ(countDots(200, {{230, 130}}), 1);
    EXPECT_EQ(countDots(300, {{352, 130}}), 1);
    set.barlines.AddSorted(0, {470 - 50, 0, 0, 0}, false, BarlineStyle::EndRepeat);
    // These two lie on either side of the middle line at 140, as the dots of a repeat do.
    EXPECT_EQ(countDots(400, {{457, 130}, {457, 150}}), 0) << "those of a repeat";
    CLocStem note = CLocStem::At({560, 80, 563, 130});
    note.marks = NoteMark::StaccatoBelow;
    note.markRects[MarkIndex(NoteMark::StaccatoBelow)] = {547, 145, 556, 154};
    set.StaffData(0).stems = {note};
    // The dot is 33 columns behind the rest, nearer than the one accepted above. What rules it out
    // is the mark that the next note already claims at that place.
    EXPECT_EQ(countDots(500, {{551, 149}}), 0) << "the staccato of the next note";
}

TEST_F(LooseGlyphs, AThickBlockKeepsItsLineWhereTheStaffWasTracedLoosely)
{
    // The first block is 19 rows high and hangs from the line at 120, the second is 17 high and
    // stands on the one at 140. With so little paper left in the space, an error of two rows could
    // make either seem to belong to the other line.
    page.Fill({200, 118, 228, 137});
    page.Fill({300, 124, 328, 141});
    PageNetworks engine(page);
    for (const int offset : {-2, 0, 2}) {
        // The page stays as it is and just the traced lines are shifted. A new set for each offset
        // keeps the rests of one round out of the next.
        StaffTable traced = table;
        for (int i = 0; i < 2; ++i)
            for (int& y : traced.staves[0].segments[i].lineY)
                y += offset;
        CLocMgrSet found(page.Runs(), traced);
        found.engine = &engine;
        found.SetUpStaffGeometry();
        EraseLocatedSymbols(found);
        ResolveSymbolConflicts(found);
        ASSERT_EQ(found.rests.GetCount(), 2) << offset;
        EXPECT_EQ(found.rests.GetAt(0).value, RestKind::Whole) << offset;
        EXPECT_EQ(found.rests.GetAt(1).value, RestKind::Half) << offset;
    }
}

TEST_F(LooseGlyphs, TheKnobsOfARestTellItsLengthWhereItStandsOnAHead)
{
    for (const int flags : {1, 2, 3}) {
        // The tops are 111, 91 and 71, so the lowest knob begins at row 111 in all three cases and
        // further ones are stacked above it. The head covers rows 141 to 159 and hides the foot.
        const int x = 200 * flags, top = 131 - 20 * flags; // a space of its stroke is hidden
        DrawRest({x, 145}, top, top, flags);
        AddNote({x, 150}, true);
    }
    EXPECT_THAT(RestsByPlace(), ElementsAre(std::pair(2, RestKind::Eighth), std::pair(4, RestKind::Sixteenth),
                                            std::pair(6, RestKind::ThirtySecond)));
    EXPECT_EQ(set.trills.GetCount(), 0);
}

TEST_F(LooseGlyphs, ARestBelowAHeadHasAHiddenKnobWhereItsStrokeRisesAboveTheOthers)
{
    for (const int hidden : {0, 1}) {
        // One knob is drawn in both cases. In the first the stroke starts 3 rows below the top of
        // that knob, in the second 6 rows above it, just under the head. That extra length tells
        // of a second knob, which makes it a sixteenth.
        const int x = 200 + 200 * hidden, knob = 123;
        DrawRest({x, 160}, hidden ? knob - 6 : knob + 3, knob, 1);
        AddNote({x + 10, hidden ? 108 : 110}, false);
    }
    EXPECT_THAT(RestsByPlace(), ElementsAre(std::pair(2, RestKind::Eighth), std::pair(4, RestKind::Sixteenth)));
}

TEST_F(LooseGlyphs, AQuarterRestIsKnownThoughItsFootPassesForASmallHead)
{
    // One pair for each row from 111 down: the first inked column and the one after the last,
    // counted from 200.
    const std::pair<int, int> columnsOfRows[] = {
        {7, 8},   {6, 9},   {7, 10},  {7, 11},  {8, 12},  {9, 13},  {10, 13}, {10, 14}, {11, 15}, {11, 16},
        {11, 17}, {11, 18}, {11, 18}, {11, 19}, {11, 20}, {10, 21}, {10, 21}, {9, 21},  {8, 21},  {7, 21},
        {5, 20},  {4, 19},  {3, 17},  {2, 16},  {2, 15},  {1, 14},  {2, 13},  {2, 13},  {3, 12},  {4, 12},
        {5, 12},  {5, 12},  {6, 12},  {7, 12},  {8, 12},  {9, 12},  {10, 13}, {10, 14}, {1, 15},  {0, 15},
        {0, 16},  {0, 17},  {0, 18},  {0, 19},  {1, 20},  {1, 20},  {1, 20},  {2, 6},   {2, 6},   {3, 6},
        {3, 6},   {4, 7},   {4, 7},   {5, 7},   {5, 7},   {6, 8},   {7, 9}};
    int y = 111;
    for (const auto& [left, right] : columnsOfRows)
        page.Fill({200 + left, y, 200 + right, y + 1}), ++y;
    PageNetworks engine(page);
    set.engine = &engine;
    // The box that is asked about is smaller than the drawing, which is 21 columns wide and 57
    // rows high: the last 11 rows, with the end of the foot, lie below it.
    EXPECT_TRUE(IsQuarterRest({200, 111, 216, 157}, set.StaffData(0)));
}

TEST_F(LooseGlyphs, AQuarterRestWhoseTopIsHiddenByAHeadIsNoEighth)
{
    const std::pair<int, int> columnsOfRows[] = {
        {12, 24}, {11, 24}, {11, 24}, {10, 24}, {8, 23}, {7, 22}, {6, 21}, {5, 20}, {4, 18},  {4, 17},  {4, 16},
        {4, 16},  {4, 15},  {5, 15},  {6, 14},  {7, 14}, {7, 14}, {8, 14}, {9, 14}, {10, 14}, {11, 15}, {12, 15},
        {13, 16}, {4, 17},  {3, 18},  {2, 18},  {2, 19}, {2, 20}, {2, 21}, {3, 22}, {3, 23},  {3, 23},  {3, 23},
        {4, 9},   {4, 8},   {5, 8},   {5, 8},   {6, 9},  {6, 9},  {7, 9},  {8, 9},  {8, 10},  {9, 11}};
    for (const CPoint& corner : {CPoint(200, 156), CPoint(300, 160)}) {
        int y = corner.y;
        for (const auto& [left, right] : columnsOfRows)
            page.Fill({corner.x + left, y, corner.x + right, y + 1}), ++y;
        // The head ends at the very row where the visible part of the rest begins. The two corners
        // differ in height, so the lines of the staff cut the two rests at different places.
        const CRect head(CPoint(corner.x + 1, corner.y - 19), CSize(26, 19));
        page.Head(head.Center());
        CLocStem& stem = set.StaffData(0).stems.emplace_back(
            CLocStem::At({head.right - 2, head.top - 50, head.right + 1, head.Center().y}));
        page.Fill(stem.stemRect);
        stem.AddNote(CLocNote::In({head, false, 133}, true));
        stem.UpdateBoundRect();
    }
    page.Runs();
    PageNetworks engine(page);
    set.engine = &engine;
    EraseLocatedSymbols(set);
    ResolveSymbolConflicts(set);
    ASSERT_EQ(set.rests.GetCount(), 2);
    for (const int rest : {0, 1})
        EXPECT_EQ(set.rests.GetAt(rest).value, RestKind::Quarter);
}

TEST(Rests, OfEighthsAreKnownAlsoWhereAPageHasMorePixels)
{
    DrawnPage page(1000, 600);
    StaffTable table;
    // The spaces are 50 rows here instead of 20. Knob, stroke and arc are larger to match, so
    // limits in fixed pixels would fail.
    table.staves = {page.Staff(50, 950, 100, 50)};
    const CPoint knob(215, 375);
    for (int row = -18; row <= 18; ++row) {
        // Half the width of a disc with radius 18: 18 at the middle row, 0 at the first and last.
        const int half = int(std::sqrt(18 * 18 - row * row));
        page.Fill({knob.x - half, knob.y + row, knob.x + half, knob.y + row + 1});
    }
    for (int row = 0; row < 90; ++row) { // the stroke, and the arc that leads to it
        const int x = 243 - row / 14;
        page.Fill({row > 28 && row < 36 ? x - 25 : x, 354 + row, x + 8, 355 + row});
    }
    CLocMgrSet set{page.Runs(), table};
    set.SetUpStaffGeometry();
    EXPECT_EQ(CShapeAnalyzer(set.StaffData(0).context, {197, 354, 246, 444}).ClassifyRest().kind, RestKind::Eighth);
}

TEST_F(LooseGlyphs, AFingerWithTheEdgeOfItsHeadIsNoQuarterRest)
{
    const std::vector<std::vector<Span>> two = {
        {{5, 12}},          {{3, 14}},          {{2, 15}},          {{1, 6}, {9, 16}},  {{1, 6}, {10, 17}},
        {{1, 7}, {10, 17}}, {{1, 7}, {10, 17}}, {{2, 7}, {10, 17}}, {{3, 6}, {10, 17}}, {{10, 17}},
        {{9, 16}},          {{9, 15}},          {{8, 14}},          {{7, 13}},          {{6, 12}},
        {{5, 11}},          {{5, 10}},          {{4, 9}, {15, 17}}, {{3, 8}, {15, 17}}, {{3, 17}},
        {{2, 17}},          {{1, 17}},          {{1, 16}},          {{1, 16}},          {{1, 6}, {8, 15}},
        {{1, 4}, {10, 14}}};
    for (int row = 0; row < int(two.size()); ++row)
        for (const Span& ink : two[row])
            page.Fill({200 + ink.first, 105 + row, 200 + ink.end, 106 + row});
    page.Head({210, 158});
    page.Runs();
    PageNetworks engine(page);
    set.engine = &engine;
    CLocStem note = CLocStem::At({198, 160, 201, 230});
    note.notes.Add({});
    note.notes[0].headRect = {197, 149, 223, 168};
    // The ink is the same in both rounds and just the entered note differs. The box reaches down
    // to 155 and so over the upper edge of the head, which begins at 149. The refused case comes
    // first, because the accepted one leaves a rest in the list.
    for (const bool hasHead : {true, false}) {
        set.StaffData(0).stems.assign(hasHead ? 1 : 0, note);
        set.rests.AddRest(0, {200, 105, 218, 155}, RestKind::Quarter, Code::QuarterRest);
        EXPECT_EQ(set.rests.GetCount(), hasHead ? 0 : 1);
    }
}

TEST_F(LooseGlyphs, ADotThatTouchesASlurIsNoRest)
{
    page.Fill({200, 144, 208, 152});
    // The slur is 3 rows thick and sinks by 5 rows over 17 columns, starting inside the dot, so
    // that both form one shape.
    for (int i = 0; i < 17; ++i)
        page.Fill({200 + i, 147 + 6 * i / 17, 201 + i, 150 + 6 * i / 17});
    PageNetworks engine(page);
    set.engine = &engine;
    EXPECT_FALSE(CShapeAnalyzer(set.StaffData(0).context, {200, 144, 217, 156}).RestByNetwork(set));
}

TEST_F(LooseGlyphs, ABlockIsTheRestOfTheLineThatItTouches)
{
    const struct
    {
        // Each of the short blocks is 12 rows high. One that begins at 120 or 160 hangs from that
        // line and is a whole rest; one that ends at 141 stands on the line at 140 and is a half.
        CRect block;
        int kind;
    } cases[] = {
        {{200, 120, 228, 132}, RestKind::Whole}, {{300, 129, 328, 141}, RestKind::Half},
        {{400, 160, 428, 172}, RestKind::Whole}, // moved down for a second voice
        {{500, 120, 560, 132}, RestKind::None},  // as long as a beam
        {{600, 60, 628, 72}, RestKind::None},    // without a line
    };
    for (const auto& [block, kind] : cases)
        page.Fill(block);
    page.Runs();
    for (const auto& [block, kind] : cases)
        EXPECT_EQ(CShapeAnalyzer(set.StaffData(0).context, block).ClassifyRest().kind, kind) << block.left;
}

TEST_F(LooseGlyphs, ATieThatHasJoinedALineIsNoBlock)
{
    for (int x = -14; x < 14; ++x) {
        // The bow is 12 rows deep in the middle and 5 at its left end. Its box of 28 by 12 equals
        // that of a true whole rest, so the rounded outline has to tell them apart.
        const int depth = 12 - 7 * x * x / 196;
        page.Fill({214 + x, 180, 215 + x, 180 + depth}); // it hangs below the staff
        page.Fill({414 + x, 100 - depth, 415 + x, 100});
    }
    page.Runs();
    for (const CRect& tie : {CRect(200, 180, 228, 192), CRect(400, 88, 428, 100)})
        EXPECT_EQ(CShapeAnalyzer(set.StaffData(0).context, tie).ClassifyRest().kind, RestKind::None) << tie.left;
}

TEST_F(LooseGlyphs, AThickBlockThatNearlyFillsTheSpaceIsTheRestOfTheLineThatItTouches)
{
    // With 17 rows in a space of 20 both blocks come close to both lines. The few rows of paper,
    // below the first and above the second, decide the kind.
    page.Fill({200, 120, 228, 137});
    page.Fill({300, 123, 328, 140});
    page.Runs();
    for (const auto& [x, kind] : {std::pair(200, RestKind::Whole), {300, RestKind::Half}}) // with both lines
        EXPECT_EQ(CShapeAnalyzer(set.StaffData(0).context, {x, 119, x + 28, 141}).ClassifyRest().kind, kind) << x;
}

TEST_F(LooseGlyphs, TheBarOfALongRestMayStandApartFromItsStrokes)
{
    // Two upright strokes 100 columns apart with a bar of 13 rows between them, and so many blank
    // columns at each end of the bar.
    const auto draw = [&](int x, int paper) {
        page.Fill({x, 120, x + 2, 160});
        page.Fill({x + 2 + paper, 134, x + 100 - paper, 147});
        page.Fill({x + 100, 120, x + 102, 160});
    };
    draw(100, 0), draw(300, 1), draw(500, 2), draw(700, 12);
    page.Erase({100, 145, 102, 148}); // holes, as worn ink has them
    page.Erase({140, 139, 144, 142});
    page.Runs();
    CMultiRestReader reader(set, 0);
    const auto isFound = [&](int x) {
        return reader.TryCandidate({{x - 20, 0, x + 120, 99}, {x - 20, 100, x + 120, 181}, {}});
    };
    EXPECT_TRUE(isFound(100) && isFound(300) && isFound(500));
    // The bar is that of the last success. The && runs from left to right, so this is the one at
    // 500, and its box takes in both strokes. It has to be checked before the next attempt.
    EXPECT_EQ(reader.bar, CRect(500, 120, 602, 160));
    EXPECT_FALSE(isFound(700));

    page.Fill({280, 138, 300, 142}); // Its line of the staff is thicker than the others.
    page.Runs();
    EXPECT_TRUE(isFound(300));
}

/// Quarter rests have their hook at the right, shorter ones at the left.
TEST_F(LooseGlyphs, BlocksAreARestOfSeveralBarsAndAHeadWithItsStemIsNone)
{
    // A block over two spaces counts four bars, one over a single space two, and a whole rest one,
    // which makes the 7 expected below. The speck adds nothing.
    page.Fill({300, 120, 312, 160});
    page.Fill({330, 120, 342, 140});
    page.Fill({360, 118, 388, 136}); // a whole rest in fat print
    page.Fill({392, 168, 394, 171}); // a speck
    page.Fill({488, 130, 490, 200});
    page.Head({500, 130});
    const CRunLengthImage& runs = page.Runs();
    const std::optional<RestBlocks> blocks = FindRestBlocks(runs, table[0], {250, 80, 400, 200});
    ASSERT_TRUE(blocks);
    EXPECT_EQ(blocks->bars, 7);
    EXPECT_FALSE(FindRestBlocks(runs, table[0], {450, 80, 600, 200}));
}

TEST_F(LooseGlyphs, AThinBlockIsAWholeRestWhereNothingElseStandsInTheMeasure)
{
    // Five barlines make four measures. The first holds a tall block and the second a thin one;
    // the third has a thin block beside a note, and the fourth an unread stroke, so neither of
    // these gets a rest.
    const BarlineTable barlines = {{{46, 0, 50}, {150, 0, 152}, {350, 0, 352}, {650, 0, 652}, {946, 0, 950}}};
    page.Fill({90, 120, 102, 140}); // that of a double whole rest
    for (const int x : {190, 490})
        page.Fill({x, 120, x + 24, 129});
    page.Fill({790, 120, 792, 175}); // a stroke that nobody has read
    page.Runs();
    CLocStem& stem = set.StaffData(0).stems.emplace_back(CLocStem::At({422, 100, 425, 150}));
    stem.AddStemlessNote(132, {400, 130, 424, 150});
    stem.UpdateBoundRect();
    FindRestsOfSilentMeasures(set, barlines);
    ASSERT_EQ(set.rests.GetCount(), 2);
    EXPECT_EQ(set.rests.GetAt(0).value, RestKind::Breve);
    EXPECT_EQ(set.rests.GetAt(0).rect, CRect(90, 120, 102, 140));
    EXPECT_EQ(set.rests.GetAt(1).value, RestKind::Whole);
    EXPECT_EQ(set.rests.GetAt(1).rect, CRect(190, 120, 214, 130));
}

TEST_F(LooseGlyphs, StrokesWithHooksAreTheRestsOfOldPrintWhereThereAreSeveral)
{
    // Draws a stroke with its hooks, placed relative to its top, and enters it as a stem, which is
    // how such a stroke would have been read before.
    const auto draw = [&](int x, int height, std::initializer_list<CRect> hooks) {
        const CRect stroke(x, 124, x + 3, 124 + height);
        page.Fill(stroke);
        for (const CRect& hook : hooks)
            page.Fill(hook.Moved({x, 124}));
        set.StaffData(0).stems.emplace_back().stemRect = stroke;
    };
    const CRect left(-22, 0, 0, 9), right(3, 0, 25, 9), lowerLeft(-22, 20, 0, 29), foot(-22, 35, 0, 44);
    draw(200, 44, {right});
    draw(300, 44, {left});
    draw(400, 56, {left, lowerLeft});
    draw(500, 44, {});
    draw(600, 44, {left, foot});
    page.Runs();
    FindUprightRests(set);
    // Three strokes have the form of a rest by now, those at 200, 300 and 400, and that is too few
    // to trust.
    EXPECT_EQ(set.rests.GetCount(), 0);

    draw(700, 44, {right});
    for (const int height : {44, 75}) { // The hook is taken for a head; the longer stroke is a stem.
        draw(800 + height, height, {right});
        set.StaffData(0).stems.back().notes.Add({});
    }
    page.Runs();
    FindUprightRests(set);
    // Eight strokes have been entered, and five rests are found below, yet seven are counted here:
    // being read as a rest does not by itself take a stroke out of this count.
    EXPECT_EQ(set.StaffData(0).StemCount(), 7);
    std::vector<std::pair<int, int>> found;
    for (int i = 0; i < set.rests.GetCount(); ++i)
        found.emplace_back(set.rests.GetAt(i).rect.left, set.rests.GetAt(i).value);
    // The left edge includes the hook: the strokes at 300 and 400 have theirs 22 columns to the
    // left, hence 278 and 378. The bare stroke, the one with a hook at its foot and the long one
    // at 875 are missing.
    EXPECT_THAT(found, ElementsAre(std::pair(200, int(RestKind::Quarter)), std::pair(278, int(RestKind::Eighth)),
                                   std::pair(378, int(RestKind::Sixteenth)), std::pair(700, int(RestKind::Quarter)),
                                   std::pair(844, int(RestKind::Quarter))));
}

TEST_F(LooseGlyphs, AreCutOutBetweenTheLinesAndBesideTheStaff)
{
    page.Fill({200, 124, 220, 136});
    page.Fill({400, 220, 424, 250});
    const auto centres = [&](bool alsoOnStaves) {
        std::vector<int> columns;
        for (const Rect16& rect : CollectCandidates(page.Runs(), table, alsoOnStaves))
            columns.push_back(rect.Center().x);
        return columns;
    };
    // The block between the lines at 120 and 140 appears just when shapes on the staves are asked
    // for; the one below the staff appears in both cases.
    EXPECT_THAT(centres(false), ElementsAre(412));
    EXPECT_THAT(centres(true), ElementsAre(210, 412));
}

TEST_F(LooseGlyphs, AreErasedFromACopyOnWhichTheLinesComeBack)
{
    page.Fill({195, 90, 230, 150});
    page.Fill({990, 380, 1003, 400});
    page.Fill({400, 50, 500, 95});
    CPageEraser& eraser = set.eraser;
    // The order matters: the copy is attached first, the lines are drawn after the erasures that
    // cut them, and the runs are rebuilt before they are read.
    eraser.Attach(page.Runs());
    eraser.EraseRect({197, 80, 240, 160});
    eraser.EraseRect({980, 370, 1100, 500});
    eraser.EraseBand(400, {50, 60}, 499, {85, 95});
    eraser.RestoreRect({200, 105, 203, 110});
    eraser.DrawStaffLines(table);
    eraser.RebuildRuns();

    const CRunLengthImage& erased = eraser.Runs();
    // Of the block, columns 195 and 196 were left out of the erased box and keep 16 rows each
    // between the two lines; the restored patch adds 3 by 5.
    EXPECT_EQ(erased.BlackCount(CRect(195, 102, 240, 118)), 2 * 16 + 3 * 5);
    EXPECT_EQ(erased.RowRunAt(210, 120).Length(), 900);
    EXPECT_EQ(erased.BlackCount(CRect(900, 300, 1003, 400)), 0);
    // The slanted band takes 10 rows out of each of the 100 columns of a block 45 high.
    EXPECT_EQ(erased.BlackCount(CRect(400, 50, 500, 95)), 100 * (45 - 10));
    EXPECT_FALSE(erased.IsBlack(450, 72));

    {
        // While this object lives, the set and the contexts of its staves show the erased copy.
        // The end of the block brings the page back, which the last check relies on.
        const CLocMgrSet::ShownPage shown(set, erased);
        EXPECT_FALSE(set.Image().IsBlack(210, 110) || set.StaffData(0).context.image->IsBlack(210, 110));
    }
    EXPECT_TRUE(set.Image().IsBlack(210, 110) && set.StaffData(0).context.image->IsBlack(210, 110));
}

TEST_F(LooseGlyphs, AWavyLineIsAnArpeggioAndAStraightOneIsNot)
{
    for (int y = 200; y < 320; ++y) {
        // The left edge swings between 0 and 10 columns with a period of 20 rows, which is also
        // the space of the staff passed below.
        const int swing = std::abs(y % 20 - 10);
        page.Fill({300 + swing, y, 307 + swing, y + 1});
    }
    page.Fill({405, 200, 412, 320});
    CRect wavy(298, 200, 320, 320), straight(398, 200, 420, 320);
    ASSERT_TRUE(DetectArpeggio(page.Runs(), wavy, 20));
    EXPECT_FALSE(DetectArpeggio(page.Runs(), straight, 20));

    set.arpeggios.Add({300, 200, 317, 260}, 0);
    set.arpeggios.Add({302, 270, 319, 320}, 0);
    set.arpeggios.Add({600, 200, 617, 260}, 0);
    // The second piece begins 10 rows below the first and is joined to it, so the box grows down
    // to 320 but keeps its right edge at 317. The one at 600 stays alone.
    EXPECT_THAT(set.arpeggios.Rects(), ElementsAre(CRect(300, 200, 317, 320), CRect(600, 200, 617, 260)));
}

} // namespace
} // namespace vx

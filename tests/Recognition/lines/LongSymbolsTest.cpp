// The rules of the finders, on drawn lines.

#include "Recognition/PageNetworks.h"
#include "Recognition/ReadingOcr.h"
#include "Recognition/beams/BeamStemRun.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/ThinStrokes.h"
#include "Recognition/lines/TupletNotes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/marks/StaccatoDots.h"
#include "Recognition/neural/Trevakin.h"

#include <gmock/gmock.h>

#include <cmath>

namespace vx {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Two staves, from row 200 to 280 and from 480 to 560.
class LongSymbols : public testing::Test
{
protected:
    // The staves must be drawn and their runs taken before the geometry can be set up, so the
    // order counts. A test that adds a staff repeats the last two steps.
    LongSymbols()
    {
        table.staves = {page.Staff(50, 1150, 200), page.Staff(50, 1150, 480)};
        set.engine = &networks;
        page.Runs();
        set.SetUpStaffGeometry();
    }

    /// Three pixels thick; it leaves its chord by the bulge, above 0 downwards.
    void Stroke(CPoint from, CPoint to, int bulge = 0)
    {
        // The last term is a parabola that is 0 at both ends and equals the bulge at t = 0.5. The
        // stroke has to run rightwards: equal x would divide by 0, and an end further left draws
        // nothing. Column to.x is inked too, so the ink reaches to.x + 1.
        for (int x = from.x; x <= to.x; ++x) {
            const double t = double(x - from.x) / (to.x - from.x);
            const int y = int(std::lround(from.y + t * (to.y - from.y) + 4 * bulge * t * (1 - t)));
            page.Fill({x, y - 1, x + 1, y + 2});
        }
    }

    // A tip on the left makes a crescendo, one on the right a decrescendo. Stroke only runs
    // rightwards, so the second kind is drawn from its mouth. The mouth is 24 pixels high, 12 to
    // each side of y.
    void Wedge(int tip, int mouth, int y)
    {
        for (const int opening : {-12, 12})
            tip < mouth ? Stroke({tip, y}, {mouth, y + opening}) : Stroke({mouth, y + opening}, {tip, y});
    }

    // The bottom of the rectangle is not used, and the tests pass 0 for it. Hooks are measured
    // from the top of the line, which is 3 thick: a hook of 40 sticks out by 37, and one of 0
    // draws nothing.
    void Bracket(const CRect& rect, int startHook, int endHook)
    {
        page.Fill({rect.left, rect.top, rect.right, rect.top + 3});
        page.Fill({rect.left, rect.top, rect.left + 3, rect.top + startHook});
        page.Fill({rect.right - 3, rect.top, rect.right, rect.top + endHook});
    }

    void WriteFour(CPoint corner) ///< the number of an ending, with its dot
    {
        const std::vector<std::string> four = {
            "........#.......", ".......###......", "......####......", ".....#####......", ".....#####......",
            "....#.####......", "...#..####......", "...#..####......", "..#...####......", ".#....####......",
            ".#########......", "###########.....", ".##########.....", "......####...###", "......####..####",
            "......####...###", ".......##.....#."};
        // Each # becomes a square of 2 x 2 pixels, so 17 rows of 16 columns make a figure 34 high
        // and 32 wide.
        for (int row = 0; row < int(four.size()); ++row)
            for (int column = 0; column < int(four[row].size()); ++column)
                if (four[row][column] == '#')
                    page.Fill({corner + CSize(2 * column, 2 * row), CSize(2, 2)});
    }

    // The reference leads into set and shows what the latest search left there. Tests that search
    // again after finding something call ClearAll in between.
    const CLongSymbolRecognizer& Find()
    {
        // The result is dropped because set was given the runs when it was built; the call is
        // there to bring in what the test has drawn since.
        page.Runs();
        set.longSymbols.FindOnPage();
        return set.longSymbols;
    }

    // The order of these members counts: set is built from the page and the table, so both have to
    // be declared before it.
    DrawnPage page{1200, 760};
    StaffTable table;
    trevakin::Trevakin networks;
    CLocMgrSet set{page.Runs(), table};
};

// The first argument of StaffForSymbol is the side of the notes on which the symbol stands, 1 for
// below and -1 for above. At row 430 the upper staff is 150 away and the lower one 50, only three
// times as near, so the notes above keep the symbol. At row 450 it is 170 against 30, and the
// lower staff takes it.
TEST_F(LongSymbols, InAGapBelongToTheStaffOfTheirNotesUnlessTheOtherIsFourTimesAsNear)
{
    const StaffGauge upper(set, 0), lower(set, 1);
    EXPECT_EQ(lower.StaffForSymbol(1, {600, 430}), 0) << "it hangs below its notes";
    EXPECT_EQ(lower.StaffForSymbol(1, {600, 450}), 1);
    EXPECT_EQ(upper.StaffForSymbol(-1, {600, 330}), 1);
    EXPECT_EQ(upper.StaffForSymbol(-1, {600, 310}), 0);
    EXPECT_EQ(lower.StaffForSymbol(-1, {600, 700}), 1) << "there is no other";
}

// The ink ends at column 434, ten short of the main note at 444. The end of the slur is
// nevertheless expected at that note, so it must come from the note and not from the last pixel.
TEST_F(LongSymbols, ASlurFromASmallNoteMayEndInTheMiddleOfItsCurve)
{
    set.graceNotes.AddGroup(0, {400, 180, 420, 250}, 0, false);
    CLocStem& stem = set.StaffData(0).stems.emplace_back();
    stem.notes.Add({});
    stem.notesRect = {444, 250, 470, 270}, stem.stemRect = {467, 190, 470, 260};
    Stroke({409, 264}, {434, 276}, 2);
    // An ASSERT leaves the test when it fails, so front() is not called on an empty list.
    ASSERT_EQ(Find().Arcs().size(), 1U);
    const CArcheInfo& slur = set.longSymbols.Arcs().front();
    EXPECT_TRUE(slur.convexDown);
    EXPECT_LT(slur.start.x, 420);
    EXPECT_GE(slur.end.x, 444);
}

// Seven notes have a digit above them, and two of the digits, at 400 and 800, have a spot of the
// same size. The slur passes through the first spot, being at row 150 near column 407, and stays
// far from the second. So only the note of the digit at 800, whose left edge is 795, gets a dot.
TEST_F(LongSymbols, ASlurThatRunsIntoAFingeringMakesNoDotOfIt)
{
    for (int x = 300; x <= 900; x += 100) { // Most digits are thin, so that a spot in one may be a dot.
        const CRect digit(x, 130, x + 14, 160);
        page.Fill({x + 6, digit.top, x + 9, digit.bottom});
        set.fingerings.Add(0, digit, 1);
        CLocStem& stem = set.StaffData(0).stems.emplace_back();
        stem.notes.Add({});
        stem.notesRect = {x - 5, 175, x + 19, 193};
    }
    Stroke({250, 170}, {560, 170}, -20);
    page.Fill({403, 148, 412, 156}); // where the slur meets the digit
    page.Fill({803, 148, 812, 156});
    ASSERT_EQ(Find().Arcs().size(), 1U);
    // This comes after Find, because the spot at 400 can only be explained by a slur that is
    // already known.
    FindDotsUnderFingerings(set);
    std::vector<int> dotted;
    for (const CLocStem& stem : set.StaffData(0).stems)
        if (stem.marks & NoteMark::StaccatoAbove)
            dotted.push_back(stem.notesRect.left);
    EXPECT_THAT(dotted, ElementsAre(795));
}

/// The stem of its main note hides all but its beginning.
TEST_F(LongSymbols, ASlurFromASmallNoteMayVanishBehindAStem)
{
    set.graceNotes.AddGroup(0, {400, 180, 420, 250}, 0, false);
    CLocStem& stem = set.StaffData(0).stems.emplace_back();
    stem.notes.Add({});
    stem.notesRect = {425, 250, 451, 270}, stem.stemRect = {425, 260, 428, 330};
    page.Fill(stem.stemRect);
    // Nine columns of ink are all there is, and they stop five columns before the stem at 425.
    Stroke({411, 264}, {419, 271});
    EXPECT_EQ(Find().Arcs().size(), 1U);
}

// The first trill is 60 below the upper staff and 110 above the lower one, yet it goes to the
// lower. The second is only 10 below the upper staff, which is near enough to cling to it.
TEST_F(LongSymbols, ATrillInAGapBelongsToTheStaffBelowItUnlessItClingsToTheUpperOne)
{
    EXPECT_EQ(StaffOfTrill(set, {600, 340, 640, 370})->staffIndex, 1);
    EXPECT_EQ(StaffOfTrill(set, {600, 290, 640, 320})->staffIndex, 0);
}

// The first hairpin is nearer to the lower staff, with its tip 60 above it and 140 below the upper
// one, but it stays with the upper. The mouth of the second comes within 13 pixels of the lower
// staff. The words at the foot must not turn the staves into those of singers, for whom other
// rules hold.
TEST_F(LongSymbols, BetweenInstrumentsAHairpinBelongsToTheUpperOneUnlessItClingsToTheLower)
{
    table[0].flags = StaffLink::Below;
    table[1].flags = StaffLink::Above;
    LineResult foot; // of the page, which nobody sings
    for (const char* word : {"Whoever", "likes", "this", "music", "may", "copy", "it"})
        foot.push_back(Word({100 + 90 * int(foot.size()), 745, 180 + 90 * int(foot.size()), 759}, word));
    // Only the address of the reader is handed to set, so the reader has to live as long as the
    // searches that use it.
    ReadingOcr reader({foot});
    set.textEngine = &reader;
    Wedge(100, 400, 420);
    Wedge(500, 800, 455);

    std::vector<int> staves;
    for (const CArcheInfo& arc : Find().Arcs())
        staves.push_back(arc.staff);
    EXPECT_THAT(staves, ElementsAre(0, 1));
}

// The flags join staves 0 and 1, while the third staff stays unlinked. The hairpin at row 615 is
// 35 above the third staff and 55 below the second, so distance alone would give the wrong answer.
TEST_F(LongSymbols, BetweenTwoSystemsOfPlayersAHairpinBelongsToTheUpperOne)
{
    table[0].flags = StaffLink::Below;
    table[1].flags = StaffLink::Above;
    table.staves.push_back(page.Staff(50, 1150, 650));
    // The constructor measured two staves only, so the runs and the geometry have to be made anew
    // for the third.
    page.Runs();
    set.SetUpStaffGeometry();
    Wedge(100, 400, 615);

    ASSERT_EQ(Find().Arcs().size(), 1U);
    EXPECT_EQ(set.longSymbols.Arcs()[0].staff, 1);
}

// Without link flags each staff is a player of its own. The first mark ends 10 above the high note
// of the lower staff and begins 55 below the upper staff, and still goes to the upper: the reach
// of a note does not count as nearness. The second is 25 above the lower staff itself and goes
// there.
TEST_F(LongSymbols, WhatSomebodyPlaysAloneIsPrintedBelowItHoweverHighTheNextLineBegins)
{
    CLocStem& high = set.StaffData(1).stems.emplace_back();
    high.notes.Add({});
    high.notesRect = high.boundRect = {400, 385, 426, 470};
    EXPECT_EQ(StaffOfDynamic(set, {390, 335, 430, 375})->staffIndex, 0);
    EXPECT_EQ(StaffOfDynamic(set, {690, 415, 730, 455})->staffIndex, 1);
}

// The mark is 65 below the upper staff and 95 above the lower, so distance speaks for the upper
// one throughout. Each expectation builds on the links and notes left by the steps before it, so
// their order must be kept.
TEST_F(LongSymbols, BetweenPlayersADynamicIsForTheOneWhoPlays)
{
    table[0].flags = StaffLink::Below;
    table[1].flags = StaffLink::Above;
    const CRect mark(390, 345, 430, 385);
    // The staves are 280 rows apart, so the same note is placed in either: rows 220 to 240 in
    // staff 0 and 500 to 520 in staff 1.
    const auto addNote = [&](int staff) {
        CLocStem& stem = set.StaffData(staff).stems.emplace_back();
        stem.notes.Add({});
        stem.notesRect = stem.boundRect = {400, 220 + 280 * staff, 426, 240 + 280 * staff};
    };
    addNote(1);
    EXPECT_EQ(StaffOfDynamic(set, mark)->staffIndex, 1) << "the other one has a rest";
    // This link leads downwards from the lower staff, so it does not join the two staves in
    // question, and the rest in the upper one still counts.
    table[1].marginShapeLinks = StaffLink::Below;
    EXPECT_EQ(StaffOfDynamic(set, mark)->staffIndex, 1) << "of a piano";
    EXPECT_EQ(StaffOfDirection(set, {390, 300, 430, 330})->staffIndex, 1) << "though the other one is nearer";
    // Now the two staves point at each other and are one instrument. A dynamic between them is for
    // both hands, so it no longer matters that the upper one is empty.
    table[0].marginShapeLinks = StaffLink::Below, table[1].marginShapeLinks = StaffLink::Above;
    EXPECT_EQ(StaffOfDynamic(set, mark)->staffIndex, 0) << "one hand of a piano rests";
    table[0].marginShapeLinks = table[1].marginShapeLinks = 0;
    addNote(0);
    EXPECT_EQ(StaffOfDynamic(set, mark)->staffIndex, 0);
}

// Both staves have a note, so the rule about the one who plays cannot decide. The mark is 55 below
// the upper staff and 115 above the lower, but the verse at rows 300 to 325 lies between it and
// the upper staff.
TEST_F(LongSymbols, WhatStandsBelowAVerseIsForTheStaffBelowIt)
{
    table[0].flags = StaffLink::Below;
    table[1].flags = StaffLink::Above;
    LineResult verse;
    for (const char* word : {"when", "the", "days", "were", "long", "then"})
        verse.push_back(Word({100 * int(verse.size()) + 100, 300, 100 * int(verse.size()) + 195, 325}, word));
    ReadingOcr reader({verse});
    set.textEngine = &reader;
    for (const int staff : {0, 1}) {
        CLocStem& stem = set.StaffData(staff).stems.emplace_back();
        stem.notes.Add({});
        stem.notesRect = stem.boundRect = {400, 220 + 280 * staff, 426, 240 + 280 * staff};
    }
    EXPECT_EQ(StaffOfDynamic(set, {390, 335, 430, 365})->staffIndex, 1) << "though the upper one is nearer";
}

// One syllable is little proof of a singer. It counts when there are other sung words on the page,
// here under the third staff, and when it is not a word that tells how to play. The hairpin is 80
// below the first staff and 100 above the second, so without a singer it falls to the first.
TEST_F(LongSymbols, AboveTheOnlySyllableOfASingerAHairpinIsForThatSinger)
{
    table.staves.push_back(page.Staff(50, 1150, 640));
    page.Runs();
    set.SetUpStaffGeometry();
    for (StaffRecord& staff : table.staves)
        staff.flags = StaffLink::Above | StaffLink::Below;
    for (const int staff : {0, 1}) {
        CLocStem& stem = set.StaffData(staff).stems.emplace_back();
        stem.notes.Add({});
        stem.notesRect = stem.boundRect = {400, 220 + 280 * staff, 426, 240 + 280 * staff};
    }
    // The same word is put under both upper staves, and the third line stays empty unless there is
    // a choir. The reader belongs to a single call, and each call sets the pointer again before it
    // asks for a staff.
    const auto staffOfHairpin = [&](const char* word, bool hasChoir) {
        std::vector<LineResult> lines = {{Word({400, 300, 440, 325}, word)}, {Word({400, 580, 440, 605}, word)}, {}};
        for (const char* other : {"old", "wo", "man", "old", "wo", "man"})
            if (const int x = 500 + 50 * int(lines[2].size()); hasChoir)
                lines[2].push_back(Word({x, 730, x + 45, 750}, other));
        ReadingOcr reader(lines);
        set.textEngine = &reader;
        return StaffOfDynamic(set, {390, 360, 600, 380})->staffIndex;
    };
    EXPECT_EQ(staffOfHairpin("ly!", true), 1);
    EXPECT_EQ(staffOfHairpin("ly!", false), 0) << "nobody else sings";
    EXPECT_EQ(staffOfHairpin("dolce", true), 0);
}

// The first text begins 5 below the verse and ends 60 above the lower staff; the verse wins. The
// second is 45 below the verse but only 20 above the lower staff, and goes there.
TEST_F(LongSymbols, ChorusCloseBelowTheWordsOfALineBelongsToThatLine)
{
    LineResult verse;
    for (const char* word : {"when", "the", "days", "were", "long", "then"})
        verse.push_back(Word({100 * int(verse.size()) + 100, 370, 100 * int(verse.size()) + 195, 395}, word));
    ReadingOcr reader({verse});
    set.textEngine = &reader;
    EXPECT_EQ(StaffOfText(set, {390, 400, 480, 420})->staffIndex, 0) << "though the lower staff is nearer";
    EXPECT_EQ(StaffOfText(set, {390, 440, 480, 460})->staffIndex, 1);
}

// Alone, the words are 50 above the lower staff and 120 below the upper. The dynamic of the upper
// staff ends 10 above them and has the same left edge, which draws them to its own staff.
TEST_F(LongSymbols, WordsUnderADynamicAreForTheSamePlayer)
{
    const CRect words(390, 400, 480, 430);
    EXPECT_EQ(StaffOfDirection(set, words)->staffIndex, 1) << "which is nearer";
    set.dynamics.p.Add(0, CRect(390, 355, 420, 390), 0);
    EXPECT_EQ(StaffOfDirection(set, words)->staffIndex, 0);
}

// Two equal pairs of notes have the same curve under them. The verse ends at column 695, so the
// first curve lies within the word from 300 to 395 and the second has no text around it. Only the
// words make the difference.
TEST_F(LongSymbols, TheTopOfALetterIsNoSlur)
{
    for (const int left : {300, 900})
        for (const int x : {left, left + 60}) {
            CLocStem& stem = set.StaffData(0).stems.emplace_back();
            stem.notes.Add({});
            stem.notesRect = stem.boundRect = {x, 260, x + 26, 280};
            stem.stemRect = {x + 23, 200, x + 26, 270};
        }
    LineResult verse;
    for (const char* word : {"when", "the", "days", "were", "long", "then"})
        verse.push_back(Word({100 * int(verse.size()) + 100, 285, 100 * int(verse.size()) + 195, 325}, word));
    ReadingOcr reader({verse});
    set.textEngine = &reader;
    Stroke({315, 300}, {373, 300}, 12);
    Stroke({915, 300}, {973, 300}, 12);
    ASSERT_EQ(Find().Arcs().size(), 1U);
    EXPECT_GT(set.longSymbols.Arcs()[0].start.x, 800) << "outside the verse";
}

// The three wedges are alike but for what stands in them: nothing in the first, a small note in
// the second and an ordinary head in the third. Both kinds of note have to spoil a hairpin.
TEST_F(LongSymbols, AHairpinHasNoNotesBetweenItsLines)
{
    Wedge(100, 400, 340);
    Wedge(500, 700, 340);
    Wedge(800, 1000, 340);
    set.graceNotes.AddGroup(0, {600, 330, 620, 400}, 0, false);
    CLocStem& stem = set.StaffData(0).stems.emplace_back();
    stem.notes.Add({});
    stem.notes[0].headRect = stem.notesRect = {930, 330, 956, 350};
    ASSERT_EQ(Find().Arcs().size(), 1U);
    EXPECT_LT(set.longSymbols.Arcs()[0].innerRect.right, 450);
}

// The curve hangs close under the slanted beam, so the two edges could pass for the lines of a
// wedge. How many arcs are found is left open; none of them may be a hairpin.
TEST_F(LongSymbols, ABeamMakesNoHairpinWithTheSlurUnderIt)
{
    // Twelve strokes, each shifted by one row, merge into a slab 14 pixels thick.
    for (int row = -6; row < 6; ++row)
        Stroke({362, 278 + row}, {539, 295 + row});
    Stroke({348, 281}, {577, 279}, 29);
    for (const CArcheInfo& arc : Find().Arcs())
        EXPECT_FALSE(arc.IsHairpin());
}

// No staves are linked here, so the distance decides: 60 against 140 for the first wedge, and the
// reverse for the second.
TEST_F(LongSymbols, HairpinsGoToTheNearerStaffAndAnAccentIsNone)
{
    Wedge(100, 400, 340);
    Wedge(750, 450, 420);
    // Its tip lies in the same row as that of the long hairpin at 100, which is why it is still
    // expected among the results.
    Wedge(800, 870, 340); // too short for a seed
    Wedge(980, 945, 365); // beside their row
    Wedge(100, 400, 250); // in the staff

    std::vector<std::tuple<int, int, CArcheInfo::Kind>> found; // its left end in fifties, its staff
    // The rounding leaves 25 pixels of play to either side: a left end from 775 to 824 gives 16,
    // where 800 was drawn. The accent would show up as 19.
    for (const CArcheInfo& arc : Find().Arcs())
        if (arc.IsHairpin())
            found.emplace_back((arc.apexRect.left + 25) / 50, arc.staff, arc.kind);
    using Hairpin = decltype(found)::value_type;
    EXPECT_THAT(found, testing::UnorderedElementsAre(Hairpin(2, 0, CArcheInfo::Crescendo),
                                                     Hairpin(9, 1, CArcheInfo::Decrescendo),
                                                     Hairpin(16, 0, CArcheInfo::Crescendo)));
}

TEST_F(LongSymbols, AnEndingNeedsALongHookAndAStaffBelowIt)
{
    Bracket({100, 120, 400, 0}, 40, 40);
    page.Erase({130, 118, 135, 125}); // breaks in worn print, in the line
    page.Erase({100, 142, 103, 145}); // and in its hook
    Bracket({410, 120, 700, 0}, 40, 0);
    Bracket({800, 120, 1100, 0}, 25, 0);
    Bracket({100, 330, 400, 0}, 0, 40); // in the region of the upper staff, and from the system before
    Bracket({100, 620, 400, 0}, 40, 40);
    Bracket({500, 340, 900, 0}, 50, 50); // a frame
    // This closes the bracket at the lower end of its hooks, 340 + 50 = 390, so it has four sides
    // and is no ending.
    page.Fill({500, 387, 900, 390});

    using Ending = std::tuple<int, int, int, bool, bool>;
    std::vector<Ending> found;
    for (const CEnding& each : Find().Endings())
        found.emplace_back(each.staff, each.rect.left, each.rect.right, each.hasStartHook, each.hasEndHook);
    EXPECT_THAT(found, ElementsAre(Ending(0, 100, 400, true, true), Ending(0, 410, 700, true, false),
                                   Ending(1, 100, 400, false, true)));
}

// Without hooks only the length can tell. The first line runs up to the end of the staff at 1150
// and begins 80 after its start; the second stops 250 short of the end and is not taken.
TEST_F(LongSymbols, ALineOverAWholeStaffIsThatOfAnEndingFromTheSystemBefore)
{
    Bracket({130, 120, 1150, 0}, 0, 0);
    Bracket({130, 400, 900, 0}, 0, 0);
    ASSERT_EQ(Find().Endings().size(), 1U);
    const CEnding& ending = set.longSymbols.Endings()[0];
    EXPECT_EQ(ending.staff, 0);
    EXPECT_FALSE(ending.hasStartHook || ending.hasEndHook);
}

// The hooks at 396 and 406 stand on either side of the barline at 400, closing one ending and
// opening the next, while the one at 700 does both. The hook at 250 has no barline and splits
// nothing. The last right edge is 1001 because Stroke also inks its last column.
TEST_F(LongSymbols, EndingsUnderOneLinePartAtABarlineAlsoWithoutTheirNumbers)
{
    Stroke({100, 118}, {1000, 126}); // a little askew, as on old pages
    // The whole-number division lets the hooks sink with the line, from row 119 at column 100 to
    // row 126 at column 997.
    for (const int hook : {100, 250, 396, 406, 700, 997})
        page.Fill({hook, 119 + hook / 125, hook + 3, 160 + hook / 125});
    for (const int barline : {400, 702}) // but none at 250
        set.barlines.AddSorted(0, {barline, 200, barline + 3, 280}, true, {});

    std::vector<std::pair<int, int>> found;
    for (const CEnding& each : Find().Endings())
        found.emplace_back(each.rect.left, each.rect.right);
    EXPECT_THAT(found, testing::UnorderedElementsAre(std::pair(100, 396), std::pair(406, 700), std::pair(700, 1001)));
}

// The numbers are kept as bits, the lowest for 1, so 1, 2 and 3 together give 0b111.
TEST_F(LongSymbols, NumbersOfAnEndingThatCountOnMayLean)
{
    const std::vector<std::string> numbers = {".........................##....................####........",
                                              "..###..................######.................######.......",
                                              "#####.................########...............#...####......",
                                              ".####.................#...####...................####......",
                                              ".####......................###...................####......",
                                              ".####......................###...................###.......",
                                              ".####......................###..................####.......",
                                              ".####......................##..................######......",
                                              ".####.....................##....................#####......",
                                              ".####.....................##......................####.....",
                                              ".####....................#.........................###.....",
                                              ".####...................#..........................###.....",
                                              ".####...................#.........#................##....#.",
                                              ".####.....###..........########..###........##.....##...###",
                                              ".####.....####........#########..###........####..##....###",
                                              ".#####....###........#########...###........######......###",
                                              ".####......#..............................................."};
    Bracket({100, 120, 400, 0}, 50, 50);
    for (int row = 0; row < int(numbers.size()); ++row)
        for (int column = 0; column < int(numbers[row].size()); ++column)
            if (numbers[row][column] == '#')
                page.Fill({CPoint(112 + 2 * column + (column > 45 ? 5 - row / 3 : 0), 128 + 2 * row), CSize(2, 2)});
    PageNetworks digits(page);
    set.engine = &digits;
    ASSERT_EQ(Find().Endings().size(), 1U);
    EXPECT_EQ(set.longSymbols.Endings()[0].numbers, 0b111);
}

// The hook at 408 stands 8 after the end of a complete ending and continues it; the one at 808 has
// the same number but no ending before it. The number 4 is the bit 1 << 3 = 8, and an ending
// without a number has 0.
TEST_F(LongSymbols, TheLastEndingMayHaveNoLineButAHookAndItsNumber)
{
    Bracket({100, 120, 400, 0}, 40, 40);
    for (const int hook : {408, 808}) { // the second one stands alone
        page.Fill({hook, 120, hook + 2, 160});
        WriteFour({hook + 12, 125});
    }
    PageNetworks digits(page);
    set.engine = &digits;
    std::vector<std::pair<int, int>> found;
    for (const CEnding& each : Find().Endings())
        found.emplace_back(each.rect.left, each.numbers);
    EXPECT_THAT(found, ElementsAre(std::pair(100, 0), std::pair(408, 8)));
}

// The line is open from 135 to 365, and both corners fall into boxes of words. While the verse is
// read, the corners and the number count as letters.
TEST_F(LongSymbols, ABracketThatIsOpenInTheMiddleIsNoLetterOfAVerse)
{
    page.Fill({100, 120, 135, 123});
    page.Fill({100, 120, 103, 160});
    page.Fill({365, 120, 400, 123});
    page.Fill({397, 120, 400, 160});
    WriteFour({112, 127});
    PageNetworks digits(page);
    set.engine = &digits;
    LineResult verse;
    for (const char* word : {"wh", "the", "days", "were", "long", "then", "when"})
        verse.push_back(Word({100 * int(verse.size()) + 95, 115, 100 * int(verse.size()) + 190, 160}, word));
    ReadingOcr reader({verse});
    set.textEngine = &reader;
    EXPECT_TRUE(Find().Endings().empty());
    // A search works without a text engine, as in the tests that never set one. Nothing was found
    // before, so there is nothing to clear.
    set.textEngine = nullptr;
    EXPECT_EQ(Find().Endings().size(), 1U);
}

TEST_F(LongSymbols, BetweenStavesThatShareTheirBarlinesStandsNoEnding)
{
    Bracket({100, 120, 400, 0}, 40, 40);
    Bracket({600, 400, 900, 0}, 0, 40); // a flat slur up to a broken barline
    ASSERT_EQ(Find().Endings().size(), 2U);
    // The shared barlines are told by linkFlags, not by the flags that the tests of players and
    // singers set.
    table.staves[0].linkFlags = StaffLink::Below, table.staves[1].linkFlags = StaffLink::Above;
    set.longSymbols.ClearAll();
    ASSERT_EQ(Find().Endings().size(), 1U);
    EXPECT_EQ(set.longSymbols.Endings()[0].staff, 0);
}

TEST_F(LongSymbols, TheBeamOfSmallNotesIsNoEnding)
{
    Bracket({100, 120, 400, 0}, 40, 40);
    // The pointer leads to the note kept in set, so the change of its beam below reaches the
    // second search. ClearAll on the long symbols leaves the small notes in place.
    auto* const note = set.graceNotes.AddGroup(0, {90, 121, 104, 170}, 0, true);
    ASSERT_EQ(Find().Endings().size(), 1U) << "a small note alone may stand under it";
    note->beam = 1;
    set.longSymbols.ClearAll();
    EXPECT_TRUE(Find().Endings().empty());
}

// The slanted stroke starts 20 below the line and nearly meets it at column 900, as the lower half
// of a decrescendo would.
TEST_F(LongSymbols, TheLineOfAnEndingIsNoneOfAHairpin)
{
    Bracket({410, 120, 900, 0}, 40, 0);
    Stroke({480, 140}, {900, 125});
    const std::vector<CArcheInfo>& arcs = Find().Arcs();
    EXPECT_EQ(std::count_if(arcs.begin(), arcs.end(), [](const CArcheInfo& arc) { return arc.IsHairpin(); }), 0);
}

// The first note begins 4 after the left edge of the first bracket, but 40 after that of the
// second. Only the second leaves the room that an ending has before its first note.
TEST_F(LongSymbols, ABracketThatBeginsWithANoteIsNoEnding)
{
    for (const auto& [left, firstNote] : {std::pair(100, 104), std::pair(600, 640)}) {
        Bracket({left, 120, left + 300, 0}, 40, 40);
        CLocStem& stem = set.StaffData(0).stems.emplace_back();
        stem.notes.Add({});
        stem.notesRect = {firstNote, 230, firstNote + 26, 250};
    }
    ASSERT_EQ(Find().Endings().size(), 1U);
    EXPECT_EQ(set.longSymbols.Endings()[0].rect.left, 600);
}

// The line at row 330 goes through the low head, and the left hook runs beside its stem. The same
// bracket at 600, with no note near, is still an ending.
TEST_F(LongSymbols, TheLedgerLineOfALowNoteIsNoEndingOfTheNextStaff)
{
    for (const int left : {100, 600})
        Bracket({left, 330, left + 300, 0}, 40, 40);
    CLocStem& low = set.StaffData(0).stems.emplace_back();
    low.notes.Add({});
    low.notesRect = {103, 322, 129, 341}, low.stemRect = {103, 336, 106, 390};
    ASSERT_EQ(Find().Endings().size(), 1U);
    EXPECT_EQ(set.longSymbols.Endings()[0].rect.left, 600);
}

// The gap from 560 to 590 is just wide enough for the 3 at 567 to 583. Without the reader the
// halves pass for two pedal lines, which shows that the number alone rules them out.
TEST_F(LongSymbols, TheHalvesOfATupletsBracketAreNoPedalLines)
{
    for (const int hook : {450, 697})
        page.Fill({hook, 605, hook + 3, 623});
    page.Fill({450, 620, 560, 623});
    page.Fill({590, 620, 700, 623});
    Find();
    EXPECT_EQ(set.longPedals.GetCount(), 2);
    // Pedal lines are kept apart from the other long symbols, so both stores are emptied and the
    // count below is that of the second search alone.
    set.longPedals.RemoveIf([](const CLocMgr::TLocMgrData&) { return true; });
    set.longSymbols.ClearAll();

    ReadingOcr reader({{Word({567, 612, 583, 632}, "3")}});
    set.textEngine = &reader;
    Find();
    EXPECT_EQ(set.longPedals.GetCount(), 0);
}

// The box of the clef ends at row 602 and overlaps the tops of the hooks of the first shape, from
// row 600. The second shape is the same but has no clef above it.
TEST_F(LongSymbols, TheFootOfAClefIsNoPedalLine)
{
    for (const int left : {200, 700}) {
        for (const int hook : {left, left + 87})
            page.Fill({hook, 600, hook + 3, 623});
        page.Fill({left, 620, left + 90, 623});
    }
    set.clefs.AddRect(1, {190, 480, 310, 602});
    Find();
    ASSERT_EQ(set.longPedals.GetCount(), 1);
    EXPECT_GE(set.longPedals.GetAt(0).rect.left, 690);
}

// A pedal line belongs to the staff above it. The first is 140 below the upper staff and 60 above
// the lower, and goes to the upper; the second is 175 below the last staff and still belongs to
// it.
TEST_F(LongSymbols, PedalLinesMayStandNearerToTheNextSystemOrFarBelowTheLast)
{
    for (const int y : {420, 735}) {
        for (const int hook : {450, 697})
            page.Fill({hook, y - 15, hook + 3, y + 3});
        page.Fill({450, y, 700, y + 3});
    }
    Find();
    std::vector<int> staves;
    for (int i = 0; i < set.longPedals.GetCount(); ++i)
        staves.push_back(set.longPedals.GetAt(i).staff);
    EXPECT_THAT(staves, testing::UnorderedElementsAre(0, 1));
}

// The three stems run from 404 to 559, with their middle near 481, while the heads reach 582 and
// have theirs at 493. The number at 474 fits the stems better. The span expected is that of the
// heads, up to 556 + 26 = 582.
TEST_F(LongSymbols, ANumberUnderTheMiddleOfTheStemsIsThatOfTheirTriplet)
{
    const auto addNote = [&](int x, bool isFilled) {
        CLocStem& stem = set.StaffData(0).stems.emplace_back(CLocStem::At({x, 230, x + 3, 300}));
        stem.notes.Add({});
        stem.notesRect = {x, 220, x + 26, 240};
        stem.pointsDown = stem.filledHeads = isFilled;
        stem.flags = 1;
    };
    set.rests.AddRest(0, {270, 210, 290, 265}, RestKind::Quarter);
    for (const int x : {404, 480, 556})
        addNote(x, true);
    set.barlines.AddSorted(0, {610, 200, 613, 281}, true, BarlineStyle::Single);
    addNote(652, false);
    const std::optional<Span> notes = TupletAround(StaffGauge(set, 0), 474, 3);
    ASSERT_TRUE(notes);
    EXPECT_EQ(std::pair(notes->first, notes->end), std::pair(404, 582)) << "and not the rest and the next bar";
}

// The last word covers 258 to 305, and with it the hook at 300. The other line, at 750, has the
// same shape but no word at its start.
TEST_F(LongSymbols, TheLineBehindAHeldSyllableIsNoPedalLine)
{
    for (const int left : {300, 750}) {
        page.Fill({left, 605, left + 3, 623}); // the last stroke of an m
        page.Fill({left, 620, left + 150, 623});
    }
    LineResult verse;
    for (const char* word : {"when", "the", "days", "were", "long", "then"})
        verse.push_back(Word({50 * int(verse.size()) + 8, 600, 50 * int(verse.size()) + 55, 624}, word));
    ReadingOcr reader({verse});
    set.textEngine = &reader;
    Find();
    ASSERT_EQ(set.longPedals.GetCount(), 1);
    EXPECT_EQ(set.longPedals.GetAt(0).rect.left, 750);
}

// One blank column, 501, parts the two arcs, whose ends are level. The finder has to stop there,
// yet go on through the staff lines and the barline at 420.
TEST_F(LongSymbols, AStrokeIsFollowedThroughLinesAndABarlineButNotIntoTheNextArc)
{
    Stroke({200, 250}, {500, 230}, -50);
    Stroke({502, 230}, {700, 230}, -25);
    page.Fill({420, 200, 426, 280});
    // FindThinStrokes is called directly here, without Find, so the runs have to be brought up to
    // date by hand.
    page.Runs();

    std::vector<std::pair<int, int>> ends; // in tens
    for (const ThinStroke& stroke : FindThinStrokes(StaffGauge(set, 0), {50, 100, 1150, 380}))
        ends.emplace_back((stroke.Chord().from.x + 5) / 10, (stroke.Chord().to.x + 5) / 10);
    EXPECT_THAT(ends, ElementsAre(std::pair(20, 50), std::pair(50, 70)));
}

// The staff lines are at rows 200, 220, 240, 260 and 280. The third arc has its top at 252 - 12 =
// 240, in a line, and the fourth its lowest point at 232 + 9 = 241; the others cross lines at a
// slant. The arcs are listed from left to right because the strokes are compared with them by
// index.
TEST_F(LongSymbols, AnArcIsWholeWhereItCrossesALineOrHasItsTopInOne)
{
    const struct
    {
        CPoint from, to;
        int bulge;
    } arcs[] = {{{200, 212}, {250, 246}, -11},
                {{300, 250}, {344, 224}, -8},
                {{400, 252}, {560, 252}, -12},
                {{700, 232}, {860, 232}, 9},
                {{900, 211}, {960, 252}, -12}};
    for (const auto& arc : arcs)
        Stroke(arc.from, arc.to, arc.bulge);
    page.Runs();

    const std::vector<ThinStroke> strokes = FindThinStrokes(StaffGauge(set, 0), {50, 100, 1150, 380});
    ASSERT_EQ(strokes.size(), std::size(arcs));
    for (size_t i = 0; i < strokes.size(); ++i) {
        EXPECT_NEAR(strokes[i].Chord().from.x, arcs[i].from.x, 4);
        EXPECT_NEAR(strokes[i].Chord().to.x, arcs[i].to.x, 4);
        EXPECT_NEAR(strokes[i].Bulge(), arcs[i].bulge, 3);
    }
}

// The first tie starts at column 213, row 273, inside the recorded dot of its note, and ends in
// the other in the same way, so both marks are only its ends. The second curve passes 6 below its
// dots, and the third begins and ends right beside dots that have ink of their own; those marks
// stay.
TEST_F(LongSymbols, TheEndsOfATieAreNoStaccatoDots)
{
    const auto addHead = [&](int x, const CRect& dot) {
        CLocStem stem = CLocStem::At({x + 23, 190, x + 26, 260});
        stem.valid = true, stem.filledHeads = true;
        stem.AddNote(CLocNote::In({{x, 250, x + 26, 270}, false, 129}, true));
        stem.UpdateBoundRect();
        stem.marks = NoteMark::StaccatoBelow;
        stem.markRects[MarkIndex(NoteMark::StaccatoBelow)] = dot;
        set.StaffData(0).InsertStem(stem);
    };
    for (const int x : {200, 400}) // beside the line
        addHead(x, {x + 10, 272, x + 18, 279});
    Stroke({213, 273}, {413, 273}, 16);
    for (const int x : {600, 800}) // under a slur
        addHead(x, {x + 10, 285, x + 18, 293});
    Stroke({613, 300}, {813, 300}, 16);
    for (const int x : {900, 1000}) { // where it begins and ends
        addHead(x, {x + 10, 287, x + 18, 295});
        page.Fill({x + 10, 287, x + 18, 295});
    }
    Stroke({919, 294}, {1009, 294}, 12);
    Find();
    // The map sorts by the left edge of the notes, so the comparison does not depend on the order
    // of the stems.
    std::map<int, bool> areDotted;
    for (const CLocStem& stem : set.StaffData(0).stems)
        areDotted[stem.notesRect.left] = stem.marks != 0;
    EXPECT_EQ(areDotted,
              (std::map<int, bool>{{200, false}, {400, false}, {600, true}, {800, true}, {900, true}, {1000, true}}));
}

// The tie rises from row 231 to 211 over 674 columns. That is so flat that each arm is hidden in
// the thick line at rows 217 to 223 for some sixty columns, and the pieces still have to make one
// arc.
TEST_F(LongSymbols, ATieAcrossAWideBarMayCrossALineOfTheStaff)
{
    for (const int x : {200, 900}) {
        CLocStem stem = CLocStem::At({x, 240, x + 3, 310});
        stem.valid = stem.pointsDown = stem.filledHeads = true;
        stem.AddNote(CLocNote::In({{x, 230, x + 26, 250}, true, 131}, true));
        stem.UpdateBoundRect();
        set.StaffData(0).InsertStem(stem);
    }
    for (int x = 50; x < 1150; ++x) // in fat print
        page.Fill({x, 217, x + 1, 224});
    Stroke({226, 231}, {900, 231}, -20);
    EXPECT_EQ(Find().Arcs().size(), 1U);
}

// Four heads of the same pitch invite ties between neighbours. The beams cover the lowest line,
// and the right one lies 3 rows higher than the left, which can mislead about where the line runs.
TEST_F(LongSymbols, ALineOfTheStaffThatIsExpectedElsewhereIsNoTie)
{
    for (const int x : {200, 400, 600, 800}) {
        CLocStem stem = CLocStem::At({x, 240, x + 3, 280});
        stem.valid = stem.pointsDown = stem.filledHeads = true;
        stem.AddNote(CLocNote::In({{x, 230, x + 26, 250}, true, 131}, true));
        stem.UpdateBoundRect();
        set.StaffData(0).InsertStem(stem);
    }
    page.Fill({60, 273, 620, 283}); // Beams lie on the lowest line.
    page.Fill({620, 270, 1140, 280});
    EXPECT_THAT(Find().Arcs(), IsEmpty());
}

// The heads touch at row 250. The upper tie curves upwards from 231 and the lower one downwards
// from 272, so one result of each direction proves that neither took the place of the other.
TEST_F(LongSymbols, EachHeadOfAChordHasATieOfItsOwn)
{
    for (const int x : {200, 900}) {
        CLocStem stem = CLocStem::At({x, 240, x + 3, 330});
        stem.valid = stem.pointsDown = stem.filledHeads = true;
        stem.AddNote(CLocNote::In({{x, 230, x + 26, 250}, true, 131}, true));
        stem.AddNote(CLocNote::In({{x, 250, x + 26, 270}, true, 129}, true));
        stem.UpdateBoundRect();
        set.StaffData(0).InsertStem(stem);
    }
    for (int x = 50; x < 1150; ++x) // in fat print
        page.Fill({x, 217, x + 1, 224});
    Stroke({226, 231}, {900, 231}, -20);
    Stroke({226, 272}, {900, 272}, 25);
    std::vector<bool> areBelow;
    for (const CArcheInfo& arc : Find().Arcs())
        areBelow.push_back(arc.convexDown);
    EXPECT_THAT(areBelow, testing::UnorderedElementsAre(false, true));
}

// The stems belong to staff 0, but their heads lie at rows 470 to 490, in staff 1. The thickened
// line at 500 runs just below both heads, where a tie could be.
TEST_F(LongSymbols, TheLinesOfTheOtherStaffAreNoTies)
{
    for (const int x : {200, 320}) { // the right hand reaches down to the staff of the left one
        CLocStem stem = CLocStem::At({x + 23, 260, x + 26, 500});
        stem.valid = stem.filledHeads = true;
        stem.AddNote(CLocNote::In({{x, 470, x + 26, 490}, true, 107}, true));
        stem.UpdateBoundRect();
        set.StaffData(0).InsertStem(stem);
    }
    for (int x = 50; x < 1150; ++x) // in fat print
        page.Fill({x, 498, x + 1, 502});
    EXPECT_THAT(Find().Arcs(), IsEmpty());
}

// The ink covers only columns 210 to 230 and ends in the top line at row 200. The slur is still
// expected to run from the middle of one head, 200 + 13 = 213, to that of the next, 240 + 13 =
// 253.
TEST_F(LongSymbols, OneArmTellsOfASlurWhoseTopLiesInALineOfTheStaff)
{
    for (const int x : {200, 240}) {
        const int top = x == 200 ? 220 : 210;
        CLocStem stem = CLocStem::At({x, top + 10, x + 3, top + 80});
        stem.valid = stem.pointsDown = stem.filledHeads = true;
        stem.AddNote(CLocNote::In({{x, top, x + 26, top + 20}, true, x == 200 ? 133 : 134}, true));
        stem.UpdateBoundRect();
        set.StaffData(0).InsertStem(stem);
    }
    Stroke({210, 213}, {230, 201}, -2);
    ASSERT_EQ(Find().Arcs().size(), 1U);
    const CArcheInfo& slur = set.longSymbols.Arcs().front();
    EXPECT_FALSE(slur.convexDown);
    EXPECT_NEAR(slur.start.x, 213, 5);
    EXPECT_NEAR(slur.end.x, 253, 5);
}

TEST_F(LongSymbols, TheSecondLineOfABeamJoinsOnlySomeOfItsStems)
{
    // An eighth, two sixteenths, and an eighth
    CLocBeamPage beam(BeamLine::FromPoints({300, 150}, {480, 150}, 10));
    // Each pair holds the number of beam lines to the left and to the right of a stem. The second
    // line exists only where one stem has 2 to its right and the next has 2 to its left, between
    // the stems at 360 and 420.
    const std::array<int, 2> lines[] = {{0, 1}, {1, 2}, {2, 1}, {1, 0}};
    for (int i = 0; i < 4; ++i) {
        CLocStem stem = CLocStem::At({300 + 60 * i, 150, 303 + 60 * i, 230});
        stem.ends[CLocStem::Upper] = {lines[i], 150, {}, 10};
        set.StaffData(0).InsertStem(stem);
        // The stems are inserted from left to right, so i is also the index of the stem in its
        // staff.
        beam.stems.Add({0, i, CLocStem::Upper});
    }

    EXPECT_EQ(BeamStemRun::AtLevel(set, beam, 0).at(0).Stems().size(), 4u);
    EXPECT_THAT(BeamStemRun::AtLevel(set, beam, -1), IsEmpty());
    EXPECT_THAT(BeamStemRun::AtLevel(set, beam, 2), IsEmpty());
    const std::vector<BeamStemRun> runs = BeamStemRun::AtLevel(set, beam, 1);
    ASSERT_EQ(runs.size(), 1u);
    EXPECT_EQ(runs[0].Stems().size(), 2u);
    const SlantedBand band = runs[0].Segment().value();
    // The band fills the space between the stems, from the right edge of one, 363, to the left
    // edge of the next, 420, and lies 10 below the first line at 150.
    EXPECT_EQ(std::tuple(band.x1, band.x2, band.y1), std::tuple(363, 420, 160));
}

} // namespace
} // namespace vx

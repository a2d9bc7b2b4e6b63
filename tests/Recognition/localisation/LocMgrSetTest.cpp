/*
 * Tests the set of located symbols of a page and the passes that settle what a piece of ink is:
 * mark, letter, note, trill, fingering or barline. A fixture draws three staves, and each test
 * adds ink, located symbols or words from a prepared reader, runs one or more passes and looks at
 * what is left in the set. The symbols, the words and the ink are independent inputs, so a test
 * supplies only those its passes need. Ink drawn late counts only after the runs of the page have
 * been taken again.
 */
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/PageNetworks.h"
#include "Recognition/localisation/SymbolConflicts.h"
#include "Recognition/localisation/SymbolErasure.h"
#include "Recognition/notes/StemPasses.h"

#include "Recognition/ReadingOcr.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/SignsInWords.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/marks/NotesInText.h"
#include "Recognition/marks/StaccatoDots.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <gmock/gmock.h>

#include <cmath>

namespace vx {
namespace {

using testing::ElementsAre;

/// A system of two staves, and a single staff below it.
class LocMgrSet : public testing::Test
{
protected:
    // The members are built in the order of their declaration, so the set starts with a blank page
    // and an empty table and sees both filled afterwards. The staves must be drawn, the runs
    // renewed and the table complete before the geometry is set up.
    LocMgrSet()
    {
        table.staves = {page.Staff(50, 950, 100), page.Staff(50, 950, 300), page.Staff(50, 950, 500)};
        // The two flags join staves 0 and 1 into one system and have to agree with each other.
        // Staff 2 has none and stands alone.
        table[0].flags = StaffLink::Below;
        table[1].flags = StaffLink::Above;
        page.Runs();
        set.SetUpStaffGeometry();
    }

    DrawnPage page{1000, 700};
    StaffTable table;
    CLocMgrSet set{page.Runs(), table};
};

TEST_F(LocMgrSet, KnowsTheStavesAtAPlace)
{
    // Staff 0 ends in row 180 and staff 1 begins in row 300. A height of 121 from row 180 reaches
    // row 300 and touches both; 119 rows from 181 end at 299 and touch neither.
    EXPECT_THAT(set.StavesOverlapping({400, 180, 3, 121}), ElementsAre(0, 1));
    EXPECT_THAT(set.StavesOverlapping({400, 181, 3, 119}), ElementsAre());
    // The middle between the two staves is (180 + 300) / 2 = 240. The first rectangle has its
    // centre at 239 and goes to the upper staff, the second at 240 and goes to the lower one.
    EXPECT_EQ(set.NearestStaff({0, 238, 10, 240})->staffIndex, 0);
    EXPECT_EQ(set.NearestStaff({0, 239, 10, 241})->staffIndex, 1);
    // Halfway between the bottom of staff 1 and the top of staff 2: (380 + 500) / 2. Below the
    // last staff the limit is the last row of the page, 699.
    EXPECT_EQ(set.StaffGapY(1, 400), 440);
    EXPECT_EQ(set.StaffGapY(2, 400), 699);
    EXPECT_EQ(set.StaffAt(3), nullptr);
    EXPECT_THROW(set.StaffData(-1), CLocExc);
}

TEST_F(LocMgrSet, KnowsTheBarsOfAStaffAlsoWhenItsBarlinesStandFromTheRight)
{
    for (const int x : {300, 600})
        set.barlines.AddSorted(0, {x, 100, x + 3, 180}, true, BarlineStyle::Single);
    // The first round reads the barlines as added, from left to right, the second after Sort has
    // put them from right to left. Bars must give the same ends both times, and the last bar
    // reaches to the end of the staff.
    for (const bool isWritten : {false, true}) {
        if (isWritten)
            set.barlines.Sort();
        std::vector<int> ends;
        for (const Span& bar : set.StaffData(0).Bars())
            ends.push_back(bar.end);
        EXPECT_THAT(ends, ElementsAre(300, 600, table[0].xEnd));
    }
}

TEST_F(LocMgrSet, StartsEachStaffWithSizesThatItLearnsBetter)
{
    StaveParams& staff = set.StaffData(0).context;
    EXPECT_EQ(staff.lineInk, 40);
    EXPECT_EQ(staff.filledHeadWidth.Mean(), 23);
    EXPECT_EQ(staff.beamThickness.Mean(), 9);
    // The first value is far from the 9 that the staff starts with and also has the larger second
    // argument, yet the mean may come no higher than 12 after both calls.
    staff.AddBeamThickness(40, 4);
    staff.AddBeamThickness(13, 1);
    EXPECT_EQ(staff.beamThickness.Mean(), 12);
    EXPECT_EQ(staff.MinBeamRun(), 6);
}

TEST_F(LocMgrSet, ForgetsTheThicknessOfWhatHasTurnedOutToBeNoBeam)
{
    StaveParams& staff = set.StaffData(1).context;
    staff.AddBeamThickness(4, 1);
    // The set holds no beam, so completing the list must throw away what was learnt from the 4 and
    // bring back the starting value of half a space.
    set.beams.Complete();
    EXPECT_EQ(staff.beamThickness.Mean(), staff.Space() / 2) << "Slurs would be taken for beams";
}

TEST_F(LocMgrSet, SortsSymbolsByStaffAndFromTheRight)
{
    // The value of each clef is its left edge, which lets the order be read from the values: staff
    // 0 from the right gives 300 and 100, then staff 1 gives 500.
    for (const auto& [staff, left] : {std::pair(1, 500), {0, 100}, {0, 300}})
        set.clefs.Add(staff, {left, 0, left + 10, 10}, left);
    set.clefs.Complete();
    EXPECT_THAT((std::vector{set.clefs.GetAt(0).value, set.clefs.GetAt(1).value, set.clefs.GetAt(2).value}),
                ElementsAre(300, 100, 500));
    EXPECT_THROW(set.clefs.GetAt(3), CLocExc);
    set.ResetPage();
    // Neither count can be negative, so a sum of 0 shows that both the clefs and the staves are
    // gone.
    EXPECT_EQ(set.clefs.GetCount() + set.StaffCount(), 0);
}

TEST_F(LocMgrSet, TellsCoveringFromTouching)
{
    set.trills.AddRect(0, {0, 0, 100, 10});
    // The new trill is 100 wide and shares 70 columns with the old one, which is enough to be
    // covered. Moved by one pixel it shares 69 and is added at the end of this test.
    EXPECT_FALSE(set.trills.AddIfNotCovered(0, {30, 0, 130, 10}));
    // The right edge is exclusive, so a rectangle that starts at 100 shares no pixel with one that
    // ends there. HasIntersecting does count such a touch, and it overwrites its argument with the
    // rectangle it has found.
    EXPECT_FALSE(set.trills.Overlaps({100, 0, 5, 5}));
    CRect touching(100, 0, 105, 5);
    EXPECT_TRUE(set.trills.HasIntersecting(touching));
    EXPECT_EQ(touching, CRect(0, 0, 100, 10));
    EXPECT_TRUE(set.trills.AddIfNotCovered(0, {31, 0, 131, 10}));
}

TEST_F(LocMgrSet, TakesTheLettersOfChordsAndTheNumbersOfMovementsForNoMarks)
{
    const CRect letter(200, 60, 220, 85);
    for (const auto& [text, stays] :
         {std::pair("A5", false), {"A", true}, {"I.", false}}) { // an accent alone is read as an A, too
        ReadingOcr reader({{Word({200, 60, 235, 85}, text)}});
        // The set keeps a plain pointer to a reader that lives for one round only. It has to be
        // set anew in each round before a pass asks for words.
        set.textEngine = &reader;
        CLocStem& stem = set.StaffData(0).stems.emplace_back();
        stem.marks = NoteMark::StrongAccentAbove;
        stem.markRects[MarkIndex(NoteMark::StrongAccentAbove)] = letter;
        DropMarksInText(set);
        EXPECT_EQ(stem.marks != 0, stays) << text;
    }
}

TEST_F(LocMgrSet, TakesTheLettersUnderAnAccordionsBassForNoMarks)
{
    const int y = set.StaffData(0).context.LinesAt(200).OuterBottom() + 10;
    const CRect letter(200, y, 220, y + 20);
    // A row of one kind may be something else that was read as letters.
    for (const auto& [other, stays] : {std::pair("7", false), {"M", true}, {"Ma", true}}) {
        // Four words stand in one row, the first of them on the mark. "M" beside "7" makes the row
        // one of letters for the bass and the mark goes; "M" with "M" or "Ma" counts as one kind
        // and the mark stays.
        ReadingOcr reader({{Word(letter, "M"), Word({300, y, 320, y + 20}, "M"), Word({400, y, 420, y + 20}, other),
                            Word({500, y, 520, y + 20}, other)}});
        set.textEngine = &reader;
        CLocStem& stem = set.StaffData(0).stems.emplace_back();
        stem.marks = NoteMark::StrongAccentBelow;
        stem.markRects[MarkIndex(NoteMark::StrongAccentBelow)] = letter;
        DropMarksInText(set);
        EXPECT_EQ(stem.marks != 0, stays) << other;
    }
}

TEST_F(LocMgrSet, TakesAnUpBowOfTheNextStaffForNoAccentBelow)
{
    for (const auto& [top, stays] :
         {std::pair(200, true), {250, false}}) { // close below the upper note, and above the lower one
        // The stem of the upper note ends at 190 and that of the lower one begins at 290. A mark
        // from 200 to 230 is 10 away from the upper and 60 from the lower; from 250 to 280 it is
        // the other way round. The reference stays valid because the second stem goes into the
        // list of another staff.
        CLocStem& upper = set.StaffData(0).stems.emplace_back();
        upper.notes.Add({});
        upper.notesRect = {400, 150, 426, 170}, upper.stemRect = {400, 160, 403, 190};
        upper.marks = NoteMark::StrongAccentBelow;
        upper.markRects[MarkIndex(NoteMark::StrongAccentBelow)] = {402, top, 424, top + 30};
        CLocStem& lower = set.StaffData(1).stems.emplace_back();
        lower.notes.Add({}), lower.notesRect = {400, 340, 426, 360}, lower.stemRect = {423, 290, 426, 350};
        DropAccentsOnBows(set);
        EXPECT_EQ(set.StaffData(0).stems.back().marks != 0, stays) << top;
    }
}

TEST_F(LocMgrSet, TellsStaccatoDotsFromSpecksAndFromTheTopOfADigit)
{
    constexpr CSize Dot(9, 9);
    // Gives each stem a dot beside its note, drawn at the full size of 9 by 9, and a mark of the
    // given size below. A tail lengthens the right two thirds of the mark downwards, 6 of 9
    // columns, as in a digit whose top was taken for a dot.
    const auto add = [&](int x, CSize size, int tail) {
        CLocStem& stem = set.StaffData(0).stems.emplace_back();
        stem.notes.Add({});
        CLocNote& note = stem.notes[0];
        note.dots = 1, note.dotsRect = {x + 40, 120, x + 40 + Dot.cx, 120 + Dot.cy};
        page.Fill(note.dotsRect);
        const CRect mark(x, 210, x + size.cx, 210 + size.cy);
        page.Fill(mark), page.Fill({mark.right - size.cx * 2 / 3, mark.top, mark.right, mark.bottom + tail});
        stem.marks = NoteMark::StaccatoBelow;
        stem.markRects[MarkIndex(NoteMark::StaccatoBelow)] = mark;
    };
    for (int x = 100; x < 600; x += 100)
        add(x, Dot, 0);
    // Smaller than the other dots in both directions, so it has to go as a speck. The next one has
    // the right size but its ink runs on 20 rows below the mark.
    add(600, {4, 5}, 0);
    add(700, Dot, 20);
    page.Runs();
    DropSpecksAmongDots(set);
    std::vector<bool> stay;
    for (const CLocStem& stem : set.StaffData(0).stems)
        stay.push_back(stem.marks != 0);
    EXPECT_THAT(stay, ElementsAre(true, true, true, true, true, false, false));
}

TEST_F(LocMgrSet, GivesTheDotBetweenTwoVoicesToTheUpperOneHoweverNearTheLowerHeadIs)
{
    const CRect dot(335, 117, 344, 125);
    const auto add = [&](CRect head, bool pointsDown) -> CLocStem& {
        CLocStem& stem = set.StaffData(0).stems.emplace_back();
        stem.notes.Add({});
        stem.notes[0].headRect = stem.notesRect = head;
        stem.pointsDown = pointsDown;
        return stem;
    };
    CLocNote& upper = add({300, 122, 324, 140}, false).notes[0];
    // Filled in before the second stem is added, because growing the list may move the stems and
    // leave this reference pointing nowhere.
    upper.dots = 1, upper.dotsRect = dot;
    // The dot ends 7 rows above this head, while it starts 11 columns to the right of the upper
    // one. Distance alone would therefore give it to the lower voice.
    CLocStem& lower = add({330, 132, 354, 151}, true);
    lower.marks = NoteMark::StaccatoAbove;
    lower.markRects[MarkIndex(NoteMark::StaccatoAbove)] = dot;
    PageNetworks engine(page);
    set.engine = &engine;
    EraseLocatedSymbols(set);
    ResolveSymbolConflicts(set);
    EXPECT_EQ(set.StaffData(0).stems[0].notes[0].dots, 1);
    EXPECT_EQ(set.StaffData(0).stems[1].marks, 0U);
}

TEST_F(LocMgrSet, LeavesEachMarkToOneOfTheTwoVoicesThatClaimIt)
{
    PageNetworks engine(page);
    set.engine = &engine;
    // Goes through the marks one bit at a time, so a kind added before AfterLast is tested without
    // a change here.
    for (std::uint32_t mark = 1; mark < NoteMark::AfterLast; mark <<= 1) {
        std::vector<CLocStem>& stems = set.StaffData(0).stems;
        stems.clear();
        // Places the mark beyond both heads, on the side its kind belongs to: row 60 is above the
        // staff and 230 below it. Both stems claim the very same rectangle.
        const int top = mark & NoteMark::AllBelow ? 230 : 60;
        for (const int y : {120, 150}) {
            CLocStem& stem = stems.emplace_back();
            stem.notes.Add({});
            stem.notes[0].headRect = stem.notesRect = stem.boundRect = {300, y, 324, y + 18};
            stem.marks = mark;
            stem.markRects[MarkIndex(mark)] = {302, top, 322, top + 14};
        }
        EraseLocatedSymbols(set);
        ResolveSymbolConflicts(set);
        // Which voice keeps the mark is left open. A sum of 2 would print it twice and 0 would
        // lose it.
        EXPECT_EQ((stems[0].marks != 0) + (stems[1].marks != 0), 1) << mark;
    }
}

TEST_F(LocMgrSet, FindsADotUnderAThinDigitThoughASlurTouchesAnotherOne)
{
    for (int x = 100; x < 700; x += 100) {
        const CRect digit(x, 40, x + 14, 70);
        // A stroke 3 wide in a box 14 wide makes the digit thin, so a dot that merges with its
        // foot stands out on both sides.
        page.Fill({x + 6, digit.top, x + 9, digit.bottom});
        set.fingerings.Add(0, digit, 1);
        CLocStem& stem = set.StaffData(0).stems.emplace_back();
        stem.notes.Add({});
        stem.notesRect = {x - 5, 80, x + 19, 98};
    }
    // Widens the foot of the first digit, rows 60 to 68 of a box that ends at 70. The next patch
    // lies at the head of the second digit, where a dot under it cannot be, and must give no mark.
    page.Fill({103, 60, 112, 69});
    page.Fill({203, 42, 212, 51});
    page.Runs();
    FindDotsUnderFingerings(set);
    std::vector<std::uint32_t> marks;
    for (const CLocStem& stem : set.StaffData(0).stems)
        marks.push_back(stem.marks);
    EXPECT_THAT(marks, ElementsAre(NoteMark::StaccatoAbove, 0, 0, 0, 0, 0));
}

TEST_F(LocMgrSet, GivesAStaffTheStemThatCrossesItHoweverCloseTheNextOneIs)
{
    // Reaches 80 rows above the first staff and about 70 below it, and ends 50 rows before the
    // second. It crosses only the first, which has to get it as exactly one stem.
    page.Fill({400, 20, 403, 250});
    page.Runs();
    FindStems(set, BarlineTable(3, BarlineRow(1)));
    EXPECT_EQ(set.StaffData(0).StemCount(), 1);
}

TEST_F(LocMgrSet, KeepsATrillThatWasReadAsLettersAndNoneWithinAWord)
{
    const CRect trill(200, 60, 230, 90), pieceOfWord(400, 60, 430, 90), amongChords(200, 260, 230, 290),
        underFingers(700, 60, 730, 90);
    // The inner lists are lines of text. The first trill is a whole word of its line and the
    // second the beginning of "for"; the third is read as a letter among chord names, and the
    // fourth only reaches 5 rows into the word above it.
    ReadingOcr reader({{Word(trill, "cp"), Word({395, 60, 450, 90}, "for"), Word({460, 60, 520, 90}, "flute")},
                       {Word({690, 25, 745, 65}, "(sss64")},
                       {Word(amongChords, "C"), Word({400, 260, 430, 290}, "G"), Word({600, 260, 630, 290}, "C")}});
    set.textEngine = &reader;
    for (const CRect& rect : {trill, pieceOfWord, amongChords, underFingers})
        set.trills.AddRect(0, rect);
    EraseLocatedSymbols(set);
    DropDynamicsInWords(set);
    ASSERT_EQ(set.trills.GetCount(), 3);
    EXPECT_FALSE(set.trills.Overlaps(RectToXYWH(pieceOfWord)));
    // Has to come after the trills are settled: the word read from the first one is removed
    // because that trill is still in the set.
    DropWordsOfSigns(set);
    EXPECT_TRUE(set.trash.IsCovered(RectToXYWH(trill), 1000)); // so "cp" comes into no score
}

TEST_F(LocMgrSet, TakesNotesThatWereFoundLateForNoWord)
{
    page.Head({413, 60});
    page.Head({613, 60});
    page.Fill({395, 50, 398, 70}); // a piece of something else
    page.Runs();
    ReadingOcr reader({{Word({395, 50, 426, 70}, "e"), Word({600, 50, 626, 70}, "a")}});
    set.textEngine = &reader;
    EraseLocatedSymbols(set);
    // Added only after the erasure, so the word on this head has to be found through the note
    // itself. The second head gets no stem, and its word "a" must therefore stay.
    CLocStem& whole = set.StaffData(0).stems.emplace_back();
    whole.stemless = true;
    whole.notes.Add({});
    whole.notes[0].headRect = whole.notesRect = {400, 50, 426, 70};
    DropWordsOfSigns(set);
    // Both sizes are asserted before the indexing below, which would otherwise read past the end
    // of an empty list.
    ASSERT_EQ(set.TextLines().size(), 1U);
    ASSERT_EQ(set.TextLines()[0].size(), 1U);
    EXPECT_STREQ(set.TextLines()[0][0].Recognized, "a");
}

TEST_F(LocMgrSet, TakesNoLetterOfAWordForADynamic)
{
    const struct
    {
        const char* text;
        int letter; ///< the place of the mark in it
        bool isMark;
    } cases[] = {
        {"te@po", 2, false}, {"Pjotrf", 5, true}, {"Eichendorf", 9, false}, {"pdolce", 0, true}, {"mpf", 1, true}};
    EraseLocatedSymbols(set);
    for (const auto& test : cases) {
        // Every letter is taken to be 20 wide, so the mark lies exactly on the letter with the
        // given index. In "Pjotrf" the f has index 5 and covers 500 to 520, the end of the word.
        const int width = 20, left = 400 + test.letter * width;
        ReadingOcr reader({{Word({400, 60, 400 + width * int(strlen(test.text)), 90}, test.text)}});
        set.textEngine = &reader;
        set.dynamics.p.Add(0, {left, 60, left + width, 90}, CDynamicSymbol::ReadByLetters);
        DropDynamicsInWords(set);
        EXPECT_EQ(set.dynamics.p.GetCount(), test.isMark) << test.text;
        // Emptied for the next round, or a mark that stayed would be counted again there.
        set.dynamics.p.RemoveAll();
    }
}

TEST_F(LocMgrSet, TakesTheNameOfAKeyForNoDynamic)
{
    const CRect letter(200, 60, 220, 85);
    EraseLocatedSymbols(set);
    // The letter is the same each time and only the word 10 pixels to its right decides: "sharp"
    // and "major" make it the name of a key, "dolce" leaves it a dynamic.
    for (const auto& [next, isMark] : {std::pair("sharp", false), {"major", false}, {"dolce", true}}) {
        ReadingOcr reader({{Word(letter, "F"), Word({230, 60, 300, 85}, next)}});
        set.textEngine = &reader;
        set.dynamics.p.AddRect(0, letter);
        DropDynamicsInWords(set);
        EXPECT_EQ(set.dynamics.p.GetCount(), isMark) << next;
        set.dynamics.p.RemoveAll();
    }
}

TEST_F(LocMgrSet, TakesNoChordAboveItsStaffForADynamic)
{
    const CRect chord(200, 60, 220, 85), below(200, 190, 220, 215);
    // The first line gives the page a row of chord names. Of the two single letters, the one at
    // row 60 stands above the first staff and is taken for another chord, while the one at row 190
    // stands below it and remains.
    ReadingOcr reader(
        {{Word({200, 360, 220, 385}, "F"), Word({300, 360, 340, 385}, "Dm"), Word({400, 360, 440, 385}, "C7")},
         {Word(chord, "F")},
         {Word(below, "F")}});
    set.textEngine = &reader;
    EraseLocatedSymbols(set);
    for (const CRect& rect : {chord, below})
        set.dynamics.p.AddRect(0, rect);
    DropDynamicsInWords(set);
    ASSERT_EQ(set.dynamics.p.GetCount(), 1);
    EXPECT_EQ(set.dynamics.p.GetAt(0).rect, below);
}

TEST_F(LocMgrSet, TellsAChordAloneInItsLineFromANoteWithItsMarks)
{
    // Without other chords in the line, a name has to prove itself. The two with a "%" after their
    // letter do so; "Gm7" and "AA" could also be a note read together with its marks.
    const std::pair<const char*, bool> cases[] = {{"B%m", true}, {"Gm7", false}, {"F%m7", true}, {"AA", false}};
    for (const auto& [text, isChord] : cases) {
        ReadingOcr reader({{Word({400, 60, 440, 90}, text)}});
        set.textEngine = &reader;
        EXPECT_EQ(LiesInWord(set, {402, 65, 420, 80}), isChord) << text;
    }
}

/// Its last letter looks like a segno.
TEST_F(LocMgrSet, KnowsTheRomanNumberOfATitle)
{
    // The place asked for is the right part of the second word. Only "IX" makes it part of a
    // number; a single "X" may be the sign itself, and "AX" is no Roman number.
    for (const auto& [text, isNumber] : {std::pair("IX", true), {"X", false}, {"AX", false}}) {
        ReadingOcr reader({{Word({200, 60, 380, 90}, "Quartetto"), Word({400, 60, 440, 90}, text)}});
        set.textEngine = &reader;
        EXPECT_EQ(LiesInWord(set, {415, 62, 440, 88}), isNumber) << text;
    }
}

TEST_F(LocMgrSet, TakesARoundGForNoLetterInACircle)
{
    constexpr int Radius = 24;
    const CPoint middle(300, 45);
    // Stopping at 340 degrees leaves a gap just above the right end, since rows grow downwards.
    // Together with the bar from the middle to the right this draws a G.
    for (int degrees = 0; degrees < 340; ++degrees) {
        const int x = middle.x + int(std::lround(Radius * std::cos(degrees * M_PI / 180))),
                  y = middle.y + int(std::lround(Radius * std::sin(degrees * M_PI / 180)));
        page.Fill({x - 1, y - 1, x + 2, y + 2});
    }
    page.Fill({middle.x, middle.y, middle.x + Radius, middle.y + 3});
    page.Runs();
    const CRect box(middle.x - Radius, middle.y - Radius, middle.x + Radius, middle.y + Radius);
    // The ink is the same both times and only the letter read changes. "G" in a line with "C" and
    // "Am" is a chord and stays visible; "O" is hidden as a circle.
    for (const auto& [text, isCircle] : {std::pair("G", false), {"O", true}}) {
        ReadingOcr reader({{Word(box, text), Word({500, 25, 530, 65}, "C"), Word({700, 25, 760, 65}, "Am")}});
        set.textEngine = &reader;
        HideNotesInText(set);
        EXPECT_EQ(set.trash.IsCovered(RectToXYWH(box), 500), isCircle) << text;
        set.trash.RemoveAll();
    }
}

/// Blurred print makes them thick, and the two that the head leaves free look like an equals sign between notes.
TEST_F(LocMgrSet, TakesLedgerLinesForNoEqualsSign)
{
    ReadingOcr reader({});
    set.textEngine = &reader;
    const auto addNote = [&](CPoint head) {
        page.Head(head);
        page.Fill({head.x - 13, head.y, head.x - 10, 275});
    };
    const auto addLedgerLine = [&](int y) { page.Fill({400, y - 3, 440, y + 4}); };
    // Each line is 7 rows thick, with 13 free rows between them, and a note with a downward stem
    // stands on either side. That is the shape of an equation between two notes.
    addLedgerLine(205), addLedgerLine(225);
    addNote({380, 215}), addNote({460, 215});
    // The order matters because ink is only added. The first round has no head between the two
    // notes and must hide something; the second adds a third line with a head on it and must hide
    // nothing.
    for (const bool isNote : {false, true}) {
        if (isNote)
            addLedgerLine(245), addNote({420, 245});
        page.Runs();
        HideNotesInText(set);
        EXPECT_EQ(set.trash.GetCount() == 0, isNote);
        set.trash.RemoveAll();
    }
}

/// It is printed between the staves, and its number is no note whose stem leads up to the upper one.
TEST_F(LocMgrSet, KeepsTheMusicAboveAMetronomeMarkWhoseNumberABarlineCrosses)
{
    ReadingOcr reader({});
    set.textEngine = &reader;
    page.Head({380, 250});
    page.Fill({390, 195, 393, 250});
    // The equals sign, two bars 25 wide and 3 high, between the note on the left and the number on
    // the right.
    page.Fill({410, 235, 435, 238}), page.Fill({410, 243, 435, 246});
    // The second stroke runs from the top of the upper staff to the bottom of the lower one and
    // through the number, so number and barline are one piece of ink.
    page.Fill({455, 225, 475, 255}), page.Fill({464, 100, 467, 380});
    page.Runs();
    HideNotesInText(set);
    // The first place is the head of the mark's note and has to be hidden. The second lies
    // straight above it inside the upper staff, where hiding would erase music.
    EXPECT_TRUE(set.trash.IsCovered({370, 240, 20, 20}, 500));
    EXPECT_FALSE(set.trash.IsCovered({370, 150, 20, 20}, 500));
}

TEST_F(LocMgrSet, TellsATrillFromTheFirstLettersOfAWord)
{
    // The trill covers the first 30 of the 40 columns of the word, so its place is the same in
    // every case and the text decides. Beginning with "tr" is not enough, as "troppo" shows.
    const std::pair<const char*, bool> cases[] = {{"tr", true},      {"trmnn", true},   {"tre", false},
                                                  {"troppo", false}, {"tratt.", false}, {"Trem.", false},
                                                  {"ge", false}};
    EraseLocatedSymbols(set);
    for (const auto& [text, isTrill] : cases) {
        ReadingOcr reader({{Word({400, 60, 440, 90}, text)}});
        set.textEngine = &reader;
        set.trills.AddRect(0, {400, 60, 430, 90});
        DropDynamicsInWords(set);
        EXPECT_EQ(set.trills.GetCount(), isTrill) << text;
        set.trills.RemoveAll();
    }
}

TEST_F(LocMgrSet, KeepsFingeringsWhereManyAreInUseOrAFewStandAtTheirNotes)
{
    struct Case
    {
        const char* fingers;
        bool areAtNotes;
        int kept;
    };
    // Away from the notes, nine digits are enough and eight are not. At the notes fewer will do,
    // but not two, and not a few that are nearly all the same. A 0 stays among four other fingers
    // and goes with only two.
    const Case cases[] = {
        {"111222333", false, 9}, {"11122233", false, 0}, {"1353", true, 4}, {"15", true, 0}, {"222", true, 0}, // "a 2"
        {"3331", true, 0},                         // triplets and a wedge
        {"13530", true, 5},      {"130", true, 0}, // an open string, a round scrap
    };
    for (const auto& [fingers, areAtNotes, kept] : cases) {
        set.fingerings.RemoveAll();
        int top = 0;
        for (const char finger : std::string_view(fingers))
            set.fingerings.Add(0, {CPoint(100, top += 100), CSize(18, 24)}, finger - '0');
        // The name is bound anew in the capture because C++17 does not let a lambda capture a
        // structured binding directly. The callback gives one answer for every digit.
        set.fingerings.DropOtherDigits([areAtNotes = areAtNotes](const CRect&) { return areAtNotes; });
        EXPECT_EQ(set.fingerings.GetCount(), kept) << fingers;
    }
}

TEST_F(LocMgrSet, MakesABarlineOfStrokesThroughEveryStaffOfASystem)
{
    // The only ink at these strokes: an unbroken line through both staves at 600. It lets the
    // short second stroke there count as whole, while the same stroke at 800 finds nothing beneath
    // it.
    page.Fill({600, 100, 603, 380});
    page.Runs();
    for (const XYWHRect& stroke : {XYWHRect{200, 100, 3, 81},
                                   {202, 300, 3, 81}, // whole
                                   {400, 100, 3, 81}, // one staff of two
                                   {500, 90, 3, 40},  // two rests on each
                                   {500, 150, 3, 40},
                                   {500, 290, 3, 40},
                                   {500, 350, 3, 40},
                                   {600, 100, 3, 81},
                                   {600, 300, 3, 60}, // the page shows the rest
                                   {800, 100, 3, 81},
                                   {800, 300, 3, 60}}) // it does not
        set.barlines.AddCandidate(stroke);
    set.barlines.Complete();
    ASSERT_EQ(set.barlines.SystemBarlines().size(), 2u);
    // The strokes at 200 and 202 become one barline that encloses both: 202 + 3 - 200 = 5 wide and
    // 300 + 81 - 100 = 281 high.
    EXPECT_EQ(set.barlines.SystemBarlines()[0].bounds, (XYWHRect{200, 100, 5, 281}));
    // The result is an area: 3 columns of the barline times 10 rows. The place lies between the
    // staves, so the barline counts there as well.
    EXPECT_EQ(set.barlines.MaxOverlap({590, 200, 20, 10}), 30);

    // The rectangle reaches over both barlines, but only the one at 200, which has no ink on the
    // page, is removed.
    set.barlines.RemoveBarlinesOn({{190, 90, 700, 200}});
    ASSERT_EQ(set.barlines.SystemBarlines().size(), 1u);
    EXPECT_EQ(set.barlines.SystemBarlines()[0].bounds.x, 600);
}

TEST_F(LocMgrSet, ADoubleBarlineBeforeTheNextKeyIsSeenTwiceAndStaysDouble)
{
    CScoreDocument document;
    CScoreBuilder builder(document.GetScore(), nullptr);
    builder.BeginPart();
    builder.BeginPage({}, {}, 300);
    // The systems have to exist before the barlines are emitted into them, and the page is ended
    // before the score is looked at.
    builder.BuildSystems(table);
    set.barlines.AddSorted(0, {840, 0, 0, 0}, false, BarlineStyle::Double);
    // A second sighting 50 pixels further right, this time as plain strokes through both staves of
    // the system. It must not replace the double barline at 840 as the end of the first line.
    for (const XYWHRect& stroke : {XYWHRect{890, 100, 3, 81}, {890, 300, 3, 81}})
        set.barlines.AddCandidate(stroke);
    set.barlines.Complete();
    set.barlines.EmitAll(builder, 0);
    builder.EndPage();

    const CSystemManager& part = document.GetScore().GetParts()[0]->GetSystemManager();
    ASSERT_EQ(part.GetSystemCount(), 2); // a line each
    EXPECT_EQ(part.GetSystem(0)->GetEndBarline()->GetKind(), CBarlineChunk::Double);
}

} // namespace
} // namespace vx

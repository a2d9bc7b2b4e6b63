/*
 * Checks how stems are found, cleaned of wrong heads, split between voices, matched with
 * neighbouring stems and shared between staves. A test draws ink on a page, puts stem records
 * beside it, calls one routine and compares the heads or strokes that are left. Records and ink
 * are separate: the fixture's helper draws the stroke of a stem but only records its heads, so a
 * test that depends on the ink of a head draws that itself. The routines read the page through the
 * set, so the runs are brought up to date after drawing and before the call.
 */
#include "Recognition/notes/StemConflicts.h"
#include "Recognition/PageNetworks.h"
#include "Recognition/ReadingOcr.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/SymbolErasure.h"
#include "Recognition/notes/FlagCounting.h"
#include "Recognition/notes/HeadPositions.h"
#include "Recognition/notes/HiddenVoices.h"
#include "Recognition/notes/LedgerLines.h"
#include "Recognition/notes/LooseTremolos.h"
#include "Recognition/notes/NoteSlots.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/notes/StemLocalisation.h"
#include "Recognition/notes/StemPasses.h"
#include "Recognition/notes/StemlessNoteCollector.h"

#include <gmock/gmock.h>

#include <sstream>

namespace vx {
namespace {

using testing::ElementsAre;

/// A staff from row 200 to row 280.
class DrawnStems : public testing::Test
{
protected:
    // The set has been built from the table while that was still empty, so the staves must be
    // entered here before SetUpStaffGeometry can work on them.
    DrawnStems()
    {
        table.staves = {page.Staff(50, 950, 200)};
        page.Runs();
        set.SetUpStaffGeometry();
    }

    /// Draws the stroke. A head is a word such as "L131": its side, in a small letter when it is hollow, and position.
    CLocStem Stem(int x, int top, int bottom, const std::string& heads = {})
    {
        // The stroke is three columns wide, and a right head therefore starts at x + 3, where a
        // left one ends at x.
        CLocStem stem = CLocStem::At({x, top, x + 3, bottom});
        page.Fill(stem.stemRect);
        page.Runs();
        std::istringstream words(heads);
        char side;
        // Reads a letter and then a number until the words run out. An empty string ends the loop
        // at once and gives a stem without heads.
        for (int position; words >> side >> position;) {
            const bool isRight = std::toupper(side) == 'R';
            // Position 136 is the top line at row 200, and each step down adds ten rows, half a
            // space. For 131 the box runs from 191 + 50 = 241 to 259, with its middle at row 250.
            // Most numbers in the tests below rest on this.
            const CRect head(CPoint(isRight ? x + 3 : x - 24, 191 + (136 - position) * 10), CSize(24, 18));
            stem.AddNote(CLocNote::In({head, isRight, position}, std::isupper(side)));
        }
        // Both depend on the heads, so they come after the last AddNote. A test that changes heads
        // or accidentals by hand later has to call the update itself where it matters.
        stem.UpdateBoundRect();
        stem.UpdateDirection();
        return stem;
    }

    static std::string Heads(const CLocStem& stem)
    {
        // Gives the direction and then the positions from the highest head to the lowest. The side
        // and the filling of a head are left out, so a comparison of these texts doesn't notice a
        // change in either.
        std::string text = stem.pointsDown ? "down" : "up";
        for (const int index : stem.OrderedNotes())
            text += " " + std::to_string(stem.notes[index].position);
        return text;
    }

    StaffLocData& Staff() { return set.StaffData(0); }

    DrawnPage page{1000, 500};
    StaffTable table;
    // Must stay below page and table, because members are initialised in the order of their
    // declaration and this one is built from both.
    CLocMgrSet set{page.Runs(), table};
};

// The heads at 138 and 134 have their middles at rows 180 and 220, so naturals of 60 rows share
// rows 190 to 210 and both stay. With 137 the second middle is at row 190, the naturals share 50
// of their 60 rows, and they can only be one sign seen twice.
TEST_F(DrawnStems, TwoVoicesKeepTheirNaturalsWhenThoseTouchEachOther)
{
    constexpr int Height = 60; // a fifth is 40 rows
    for (const auto& [position, isKept] : {std::pair(134, true), {137, false}}) {
        CLocStem upper = Stem(300, 130, 200, "L138"), lower = Stem(300, 230, 300, "L" + std::to_string(position));
        for (CLocStem* stem : {&upper, &lower}) {
            CLocNote& note = stem->notes[0];
            note.accidental = AccidentalCode::Natural;
            note.accRect = CRect(CPoint(245, note.headRect.Center().y - Height / 2), CSize(16, Height));
        }
        // The result is true when an accidental has been taken away, hence the negation.
        EXPECT_EQ(RemoveOverlappedAccidentals(lower, upper, Staff().context), !isKept) << position;
    }
}

// The gap of four rows at 208 has to be bridged, so that the stroke at 200 comes back as one piece
// from 170 to 250. The stem at 588 ends three columns before the box of the barline at 594 and
// must survive, while the stroke at 600 lies within that box and must not become a stem.
TEST_F(DrawnStems, AreFoundWhenBrokenOrCloseToABarline)
{
    Stem(200, 170, 250);
    page.Erase({200, 208, 203, 212});
    Stem(300, 130, 148);             // shorter than a space
    page.Fill({400, 170, 412, 250}); // too wide
    Stem(588, 170, 250);
    Stem(600, 200, 280);
    FindStems(set, {{{50, 200, 52, 280}, {594, 200, 606, 280}}}); // a thin barline is entered with a margin
    // ElementsAre also checks the order, and the stems are expected from right to left.
    EXPECT_THAT(Staff().stems, ElementsAre(testing::Field(&CLocStem::stemRect, CRect(588, 170, 591, 250)),
                                           testing::Field(&CLocStem::stemRect, CRect(200, 170, 203, 250))));
}

/// The upper and the lower edge of an open head look like two strokes, and so do ledger lines.
TEST_F(DrawnStems, HaveATremoloOnlyWithANextNoteOfTheirLength)
{
    const std::tuple<int, bool, size_t> cases[] = {{430, true, 1}, {430, false, 0}, {332, true, 0}}; // a second voice
    for (const auto& [x, isFilled, tremolos] : cases) {
        // The list is replaced in each round, but the ink of earlier rounds stays on the page.
        Staff().stems = {Stem(300, 210, 290, "R133"), Stem(x, 160, 240, "l131")};
        // Sets only the summary of the stem. The note itself was entered as hollow, by the small
        // letter.
        Staff().stems[1].filledHeads = isFilled;
        // The strokes leave a quarter of the distance free on both sides and so touch neither
        // stem. For x = 430 they run from 303 + 31 = 334 to 399.
        for (const int y : {235, 250})
            page.Fill({303 + (x - 303) / 4, y, x - (x - 303) / 4, y + 8});
        page.Runs();
        EXPECT_EQ(FindLooseTremolos(set.Image(), Staff()).size(), tremolos) << x << isFilled;
    }
}

// CheckStem removes unsuitable heads in place and returns true when the stem itself is to be
// dropped. These stems point up, with their heads on the left, and a head on the right needs a
// neighbour one step away: 131 beside 130 stays, but 135 is three steps from 132 and goes.
TEST_F(DrawnStems, KeepOnlyTheHeadsThatSuitThem)
{
    // Rows help to read the cases: 130 lies at row 260, the lower end of most of these strokes,
    // and 136 at row 200, which is the upper end of the stroke from 200 to 280. The stroke from
    // 228 is only 32 rows long, little more than a space and a half.
    const std::tuple<int, int, const char*, const char*> cases[] = {
        {180, 260, "L130", "up 130"},
        {180, 260, "L130 R131", "up 131 130"},          // a second
        {160, 260, "L130 L132 R135", "up 132 130"},     // on the wrong side without a neighbour
        {160, 260, "L130 l134", "up 134 130"},          // of two voices
        {160, 260, "l130 L132 l134", "up 134 132 130"}, // filled by the touch of its neighbour
        {200, 280, "L136", "gone"},                     // at the free end
        {228, 260, "L130", "gone"},                     // too short
    };
    for (const auto& [top, bottom, heads, left] : cases) {
        CLocStem stem = Stem(300, top, bottom, heads);
        EXPECT_EQ(CheckStem(stem, Staff()) ? "gone" : Heads(stem), left) << heads;
    }
}

// A full head with a small hole in its ink is still full when it stands alone, as 137 does, seven
// steps above the next. At 132 the hollow neighbour is two steps away, or 20 rows for boxes of 18,
// and then the hole is enough to make it count as hollow.
TEST_F(DrawnStems, HaveAFullHeadAmongHalfNotesWhereTheirInkLeavesNoDoubt)
{
    const std::tuple<const char*, bool, int> cases[] = {
        {"R137 r130 r126", true, 1},
        {"R132 r130 r126", false, 1},
        {"R132 r130 r126", true, 0}, // filled by the touch of its neighbour
    };
    for (const auto& [heads, isWorn, filled] : cases) {
        CLocStem stem = Stem(300, 185, 380, heads);
        const CRect& full = stem.notes[0].headRect;
        page.Fill(full);
        // Leaves a hole of two by two pixels in the middle of the filled box.
        if (isWorn)
            page.Erase({full.Center().x, full.Center().y, full.Center().x + 2, full.Center().y + 2});
        page.Runs();
        ASSERT_FALSE(CheckStem(stem, Staff()));
        // No head may be lost in any of the cases. Only the filling is in question.
        EXPECT_EQ(stem.notes.Count(), 3);
        EXPECT_EQ(stem.FilledNotes(), filled) << heads << isWorn;
        // The next case is drawn at the same x and must not find this ink.
        page.Erase(full);
    }
}

// The natural of the upper head fills columns 274 to 300, right up to the stem. The supposed head
// at 130 has its box in columns 276 to 300 and rows 251 to 269, wholly inside the sign, and so it
// has to go, while the head on the other side stays.
TEST_F(DrawnStems, HaveNoHeadInAnAccidentalThatTouchesThem)
{
    CLocStem stem = Stem(300, 235, 320, "R131 L130");
    CLocNote& upper = stem.notes[0];
    upper.accidental = AccidentalCode::Natural, upper.accRect = {274, 215, 300, 275};
    ASSERT_FALSE(CheckStem(stem, Staff()));
    EXPECT_EQ(Heads(stem), "down 131");
}

TEST_F(DrawnStems, AreNoStrokesOfLettersInTwoVerses)
{
    const auto verse = [](int top) {
        LineResult words;
        // Each word is 70 columns wide and they begin 80 apart. The sixth runs from 500 to 570 and
        // so covers the stem at 550.
        for (const char* word : {"the", "path", "was", "red", "with", "blood", "and"})
            words.push_back(Word({int(words.size()) * 80 + 100, top, int(words.size()) * 80 + 170, top + 30}, word));
        return words;
    };
    const auto isDropped = [&] {
        // The stroke runs from 306 to 370 with its head at row 360. A verse at 345 meets only its
        // lower part, but with another at 305 it passes through a word in both, as a tall letter
        // or a mark across the lines would.
        CLocStem stem = Stem(550, 306, 370, "L120");
        return CheckStem(stem, Staff());
    };
    ReadingOcr oneVerse({verse(345)}), twoVerses({verse(305), verse(345)});
    set.textEngine = &oneVerse;
    EXPECT_FALSE(isDropped()) << "A low note may touch a word";
    set.textEngine = &twoVerses;
    EXPECT_TRUE(isDropped());
}

// The stroke lies in the box of the first word both times, and only the text read there differs.
// The second word is a chord's name in both rounds, so the outcome hangs on whether the first one
// is a name, too.
TEST_F(DrawnStems, AreNoStrokesOfTheSharpInAChordsName)
{
    const auto isDropped = [&](const char* name) {
        ReadingOcr reader({{Word({270, 120, 340, 178}, name), Word({500, 120, 560, 165}, "Am7")}});
        set.textEngine = &reader;
        CLocStem stem = Stem(310, 122, 174, "l139");
        return CheckStem(stem, Staff());
    };
    EXPECT_TRUE(isDropped("C#m7"));
    EXPECT_FALSE(isDropped("8"));
}

// The candidate is the upper bowl, enclosed by the strokes at rows 150 and 168 and columns 300 and
// 327. The ink stays the same throughout. Without any text it counts as a whole note, and the
// words alone decide against it, even when the box of the name ends at 330, before the stroke at
// 336.
TEST_F(DrawnStems, NoWholeNoteIsABowlOfALetterInAChordsName)
{
    for (const int y : {150, 168, 187}) // of a B, whose strokes look like ledger lines
        page.Fill({300, y, 330, y + 3});
    for (const int x : {300, 327, 336}) // the last is the stroke of a flat
        page.Fill({x, 150, x + 3, 190});
    page.Runs();
    const auto countNotes = [&](std::vector<LineResult> lines) {
        ReadingOcr reader(std::move(lines));
        set.textEngine = &reader;
        StemlessNoteCollector notes(set);
        StemlessHeads heads;
        heads.Add({{300, 150, 330, 171}, 140});
        notes.AddHeads(0, heads);
        // Notes are counted only after Finish, which closes the collection begun by AddHeads.
        notes.Finish();
        const int count = Staff().StemCount();
        // Empties the staff for the next call, so the count has to be taken first.
        while (Staff().StemCount() > 0)
            Staff().RemoveStemAt(0);
        return count;
    };
    const SymbolResult chord = Word({500, 150, 560, 190}, "Am7"), other = Word({700, 150, 760, 190}, "Dm");
    EXPECT_EQ(countNotes({}), 1);
    EXPECT_EQ(countNotes({{Word({300, 150, 400, 190}, "B%m6"), chord, other}}), 0);
    EXPECT_EQ(countNotes({{Word({300, 150, 330, 190}, "B"), chord, other}}), 0);
}

// SettleHeadPositions has to correct the number of a head from the ink around it. On the staff, a
// middle at row 250 means 131, whatever was found. Above it the ledger lines count and not the
// rows: with lines at 177 and 152, a head on row 152 is at 140, though even steps of ten rows
// would make it 141.
TEST_F(DrawnStems, HaveTheirHeadsWhereTheInkIs)
{
    struct Case
    {
        // The row at which the head is drawn. The record gets the number in found, and position is
        // what must come out.
        int middle;
        std::vector<int> ledgerLines;
        int found, position, slur = 0; ///< which runs through the head
    };
    // Above the staff, old print sets the ledger lines farther apart than those of the staff.
    const Case cases[] = {{250, {}, 130, 131},         {250, {}, 131, 131},         {240, {}, 131, 132},
                          {177, {177}, 139, 138},      {138, {177, 152}, 142, 141}, {152, {177, 152}, 141, 140},
                          {180, {180}, 137, 138, 174}, {180, {180}, 137, 138, 186}};
    // Each case has its own 100 columns, so that its ledger lines and slurs don't reach into the
    // next.
    int x = 100;
    for (const auto& [middle, ledgerLines, found, position, slur] : cases) {
        page.Head({x, middle});
        // A band of eight rows, much wider than the head. Its middle lies six rows above or below
        // that of the head and must not pull the position to its side.
        if (slur != 0)
            page.Fill({x - 45, slur - 4, x + 45, slur + 4});
        for (const int y : ledgerLines)
            page.Fill({x - 20, y - 1, x + 20, y + 1});
        // The stroke ends at column x - 11, exactly where the box of the head begins.
        CLocStem stem = Stem(x - 14, middle, middle + 70);
        stem.AddNote(CLocNote::In({{x - 11, middle - 9, x + 12, middle + 9}, true, found}, true));
        SettleHeadPositions(stem, Staff().context);
        EXPECT_EQ(stem.notes[0].position, position) << middle << " from " << found;
        x += 100;
    }
}

// The box is the same in both cases, with its middle at row 185, halfway between 138 at row 180
// and 137 at row 190. It can't decide by itself, and only the ink of the head and of the ledger
// line tells the two apart.
TEST_F(DrawnStems, HaveHollowHeadsOnALedgerLineOnlyWhereThereIsOne)
{
    const std::tuple<int, std::vector<int>, int> cases[] = {{190, {}, 137}, {180, {180}, 138}};
    int x = 100;
    for (const auto& [middle, ledgerLines, position] : cases) {
        page.Head({x, middle});
        // Must come before the ledger lines are drawn, or it would wipe out the part that crosses
        // the hollow of the head.
        page.Erase({x - 7, middle - 5, x + 7, middle + 5});
        for (const int y : ledgerLines)
            page.Fill({x - 20, y - 1, x + 20, y + 1});
        CLocStem stem = Stem(x - 14, middle, middle + 70);
        stem.AddNote(CLocNote::In({{x - 11, 176, x + 12, 194}, true, 138}, false));
        SettleHeadPositions(stem, Staff().context);
        EXPECT_EQ(stem.notes[0].position, position) << middle;
        x += 100;
    }
}

/// Where a smear or a neighbour has cut off a part of their boxes.
TEST_F(DrawnStems, HaveTheirHeadsWhereTheInkIsThoughTheirBoxesHoldOnlyAPart)
{
    struct Case
    {
        const char* name;
        std::vector<int> heads, ledgerLines;
        CRect box; ///< from the right side of the stem, where the first head is drawn
        int found, position;
    };
    // The first box, rows 241 to 259, fits 131, but the head is drawn at row 240, which is 132. In
    // the second, the head lies on the third ledger line, and with lines at 138, 140 and 142 it
    // must be 142. In the third, the box reaches only to the middle of the upper head at row 230,
    // so 134 has to become 133.
    const Case cases[] = {{"lower edge", {240}, {}, {0, 241, 22, 259}, 131, 132},
                          {"left half", {127}, {177, 152, 127}, {0, 118, 15, 136}, 141, 142},
                          {"upper edge of two that touch", {230, 250}, {}, {0, 212, 22, 230}, 134, 133}};
    int x = 100;
    for (const auto& [name, heads, ledgerLines, box, found, position] : cases) {
        for (const int y : ledgerLines)
            page.Fill({x - 20, y - 1, x + 20, y + 1});
        for (const int y : heads)
            page.Head({x, y});
        // Joins the two heads of the last case into one blot. With a single head the first and the
        // last row are equal and nothing is filled.
        page.Fill({x - 8, heads.front(), x + 8, heads.back()});
        CLocStem stem = Stem(x - 14, heads.front(), heads.back() + 70);
        for (const int y : heads) {
            // Only the first head gets the faulty box and number. A second one is entered
            // correctly, so row 250 gives 132 - 1 = 131.
            CRect place = y == heads.front() ? box : CRect(0, y - 9, 22, y + 9);
            place.Offset(x - 11, 0);
            stem.AddNote(CLocNote::In({place, true, y == heads.front() ? found : 132 + (240 - y) / 10}, true));
        }
        SettleHeadPositions(stem, Staff().context);
        // Asks for the position anywhere in the stem, because the order of the notes is not the
        // point here.
        EXPECT_TRUE(stem.HasPosition(position)) << name;
        x += 100;
    }
}

// In a chord with a second, the lower note stands on the left of the stem and the upper one on the
// right. A left head that is higher than the right one, or level with it, therefore needs two
// stems. The upper voice takes the left heads and points up, the lower voice takes the right ones
// and points down.
TEST_F(DrawnStems, OfTwoVoicesInOneLineAreSplitBetweenTheirHeads)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"L133 R132", "up 133", "down 132"},
        {"L132 R132", "up 132", "down 132"},
        {"L135 L133 R132 R130", "up 135 133", "down 132 130"},
        {"l133 R132", "up 133", "down 132"},
    };
    for (const auto& [heads, upper, lower] : cases) {
        CLocStem stem = Stem(300, 150, 330, heads);
        ASSERT_TRUE(NeedsSplit(stem, Staff().context)) << heads;
        // SplitStem keeps the upper voice in its argument and returns the lower one, so the order
        // of the two matters to the caller.
        const CLocStem below = SplitStem(stem, Staff().context);
        EXPECT_EQ(Heads(stem), upper);
        EXPECT_EQ(Heads(below), lower);
        // The two strokes may meet but not overlap.
        EXPECT_LE(stem.stemRect.bottom, below.stemRect.top);
        // The first word of a case belongs to the upper voice, so its letter tells whether the
        // heads left in stem are full.
        EXPECT_EQ(stem.filledHeads, heads[0] == 'L');
    }
    // The ordinary second, with the upper note on the right, stays one chord.
    EXPECT_FALSE(NeedsSplit(Stem(300, 180, 260, "L130 R131"), Staff().context));
}

// Both heads hang on the right, at rows 200 and 320, so their sides don't give the voices away. A
// gap at 268 leaves a first piece of 68 rows, more than three spaces and enough for a stem of its
// own. A gap at 230 leaves only 30 rows, and the stroke stays whole.
TEST_F(DrawnStems, AreThoseOfTwoVoicesWhereOneHasEndedBeforeTheNextHead)
{
    for (const auto& [gap, isSplit] : {std::pair(268, true), {230, false}}) { // worn print breaks a stem anywhere
        // Draws the stroke in full again, which also closes the gap of the round before.
        CLocStem stem = Stem(300, 200, 400, "R136 R124");
        page.Erase({300, gap, 303, gap + 20});
        page.Runs();
        ASSERT_EQ(NeedsSplit(stem, Staff().context), isSplit) << gap;
        if (isSplit) {
            const CLocStem below = SplitStem(stem, Staff().context);
            EXPECT_EQ(Heads(stem) + ", " + Heads(below), "down 136, down 124");
        }
    }
}

// The dotted head lasts a beat and a half and is followed by the flagged note at 450, the plain
// one lasts a beat and is followed by the quarter at 400. Both voices then fill two beats. If the
// chord were dotted as a whole, the quarter would begin too early.
TEST_F(DrawnStems, OfADottedAndOfAPlainNoteAreTwoWhereTheVoicesEndTogetherOnlySo)
{
    const auto isDivided = [&](const char* heads, int lastStemLeft) {
        Staff().stems = {Stem(400, 190, 260, "L131"), Stem(300, 200, 330, heads)};
        if (lastStemLeft > 0) {
            // Goes to the front because the list runs from right to left here.
            Staff().stems.insert(Staff().stems.begin(), Stem(lastStemLeft, 190, 260, "L131"));
            Staff().stems[0].flags = 1;
        }
        // Taken only after the insertion, which may move the records.
        CLocStem& chord = Staff().stems.back();
        chord.notes[0].dots = 1;
        chord.notes[0].dotsRect = CRect(CPoint(335, chord.notes[0].headRect.Center().y - 3), CSize(7, 7));
        chord.UpdateDots();
        return IsDottedForOneVoice(chord, Staff());
    };
    EXPECT_TRUE(isDivided("R135 R129", 450));
    EXPECT_FALSE(isDivided("R135 R129", 0)) << "nothing begins where the dot would end";
    EXPECT_FALSE(isDivided("R135 R133", 450)) << "they may share a dot";
    // Puts ink just where a dot of the lower head, at row 270, would stand. A missing dot then
    // proves nothing, and the chord must not be divided.
    page.Fill({334, 265, 342, 272});
    EXPECT_FALSE(isDivided("R135 R129", 450)) << "something hides the dot, if there is one";
}

// The stem has one recorded head, at row 250, and a beam whose ink begins at row 170. A stroke
// from 155 stands out 15 rows above the beam, which one from 170 doesn't. Each call has columns of
// its own, so the ink of one doesn't disturb the next.
TEST_F(DrawnStems, TellOfAnotherVoiceByWhatSuitsNoChord)
{
    const auto hidesVoice = [&](int x, int top, int secondHead) {
        CLocStem stem = Stem(x, top, 252, "L131");
        stem.ends[CLocStem::Upper].beams = {0, 1};
        stem.ends[CLocStem::Upper].beamY = 170;
        page.Fill({x, 170, x + 60, 179});
        page.Head(stem.notes[0].headRect.Center());
        // Only ink, with no note in the record. Ten rows down, the two heads overlap by half,
        // which no chord on one side of a stem can have. Twenty rows down, they merely touch, as
        // the heads of a third do.
        if (secondHead != 0)
            page.Head(stem.notes[0].headRect.Center() + CPoint(0, secondHead));
        page.Runs();
        return HidesAnotherVoice(stem, Staff(), 1.1);
    };
    EXPECT_FALSE(hidesVoice(200, 170, 0));
    EXPECT_TRUE(hidesVoice(300, 155, 0)) << "its stem goes on beyond the beam";
    EXPECT_TRUE(hidesVoice(400, 170, 10)) << "a head lies half on its own";
    EXPECT_FALSE(hidesVoice(500, 170, 20)) << "a third";
}

// The heads lie at rows 170, 240 and 310. Below the first one the stroke is drawn anew, moved by
// step columns. Without a shift there is one straight stem and the different fillings alone don't
// divide it. A shift of two columns is enough to show a second stroke.
TEST_F(DrawnStems, OfAQuarterAndOfHalfNotesAnOctaveBelowAreTwoWhereTheLowerOneStandsAside)
{
    for (const int step : {0, 2}) {
        CLocStem stem = Stem(300, 100, 310, "L139 l132 l125");
        page.Erase({300, 175, 303, 310});
        page.Fill({300 + step, 175, 303 + step, 310});
        page.Runs();
        ASSERT_EQ(NeedsSplit(stem, Staff().context), step > 0) << "worn print may have hollowed two heads";
        if (step > 0) {
            const CLocStem below = SplitStem(stem, Staff().context);
            EXPECT_EQ(Heads(stem) + ", " + Heads(below), "up 139, up 132 125");
        }
    }
}

// Both voices point up here, so the lower stem runs over the same ink as the upper one. It mustn't
// be cut off at the upper head, or it could come out too short. The beam stays with the upper
// note, and each voice gets one of the two heads.
TEST_F(DrawnStems, OfAHalfNoteBelowABeamedNoteLiesOnThatOfTheOther)
{
    for (const char* const heads : {"L134 l129", "L135 l128"}) { // a sixth and an octave
        CLocStem stem = Stem(300, 130, 285, heads);
        stem.ends[CLocStem::Upper].beams = {0, 1};
        page.Erase({280, 262, 296, 274}); // within the half note
        page.Runs();
        ASSERT_TRUE(NeedsSplit(stem, Staff().context)) << heads;
        CLocStem below = SplitStem(stem, Staff().context);
        EXPECT_TRUE(stem.HasBeams() && !below.HasBeams());
        EXPECT_FALSE(IsTooShort(below, Staff().context));
        EXPECT_EQ(stem.notes.Count() + below.notes.Count(), 2);
        EXPECT_FALSE(below.pointsDown || below.filledHeads);
    }
}

// ResolveStemPair changes the heads of both stems in place. It returns nullptr when both are to
// stay, or else the address of the one that is no stem. Two stems 25 columns apart have the same
// heads between them: here the left heads of the one at 325 and the right heads of the one at 300
// share nearly all their columns.
TEST_F(DrawnStems, ThatHaveFoundEachOthersHeadsDivideThem)
{
    CLocStem up = Stem(325, 160, 255, "L133 L131"), down = Stem(300, 225, 320, "R133 R131");
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 133, down 131");

    // One stroke ends and the other begins at row 240, the middle of the head. Both keep it, and
    // the sharp that only one of them had seen is passed on to the other.
    up = Stem(525, 170, 240, "L132"), down = Stem(500, 240, 310, "R132");
    down.notes[0].accidental = AccidentalCode::Sharp;
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr) << "a unison is in both voices";
    EXPECT_EQ(up.notes[0].accidental, AccidentalCode::Sharp);

    // The full head suits the stem above it and not the hollow ones, so the lower stem has to give
    // it up although its stroke begins there.
    up = Stem(825, 110, 185, "L137"), down = Stem(800, 181, 300, "R137 r134 r132");
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 137, down 134 132") << "the quarter is not in the half notes' chord";

    up = Stem(225, 130, 255, "L133 L131"), down = Stem(200, 225, 320, "R133 R131");
    // Moves the upper part of the stroke five columns to the right, as in a leaning stem. The
    // record is widened to 232 so that it holds both parts.
    page.Erase({225, 130, 228, 219});
    page.Fill({230, 130, 232, 219});
    page.Runs();
    up.stemRect.right = 232;
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 133, down 131") << "one that leans goes on to its head";

    // The head at 133 is known only to the lower stem and must change over to the upper one, whose
    // record lacks it.
    up = Stem(425, 160, 255, "L131"), down = Stem(400, 225, 320, "R133 R131");
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 133, down 131") << "though one stem has seen only the other's";

    // The lower stem begins at row 250 and has no other head, so it can't give this one up. The
    // upper one reaches the same row, and both keep it.
    up = Stem(625, 130, 250, "L136 L134 L131"), down = Stem(600, 250, 320, "R131");
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 136 134 131, down 131") << "it goes on over paper to a head of both";

    up = Stem(825, 110, 250, "L138 L131"), down = Stem(800, 250, 320, "R131");
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 138 131, down 131") << "and so does that of an octave";

    // The upper stem ends at row 260, near 131 at row 250. The lower one starts at row 230, near
    // 134 at row 220. The head in the middle of the upper stroke therefore goes to the lower stem.
    up = Stem(225, 110, 260, "L138 L134 L131"), down = Stem(200, 230, 330, "R134 R131");
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 138 131, down 134") << "each has the head at which it begins";

    // The upper stem ends at row 200, on its first head. The other two lie at rows 220 and 250,
    // below that end, and can belong only to the lower stem.
    up = Stem(425, 100, 200, "L136 L134 L131"), down = Stem(400, 195, 320, "R136 R134 R131");
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 136, down 134 131") << "and none beyond its other end";

    // A stroke of 38 rows beside a full stem at the same head is no stem. Its own address is
    // returned, and the caller has to remove it.
    CLocStem stroke = Stem(700, 232, 270, "R132");
    up = Stem(725, 170, 240, "L132");
    EXPECT_EQ(ResolveStemPair(up, stroke, Staff().context), &stroke);

    // Heads of the stem at 500 fill columns 503 to 527, so a stroke at 514 cuts through them and
    // can't be a stem at their side. The true stem keeps all three heads.
    CLocStem flag = Stem(514, 150, 246, "L132");
    down = Stem(500, 200, 320, "R135 R132 R129");
    EXPECT_EQ(ResolveStemPair(flag, down, Staff().context), &flag) << "it goes through the middle of the first head";
    EXPECT_EQ(Heads(down), "down 135 132 129");
}

// The head at row 290 is 127 counted from the upper staff, one step below its last line at 280,
// and 147 counted from the lower one, eleven steps above its first line at 400. Only the lower
// staff has recorded it. The upper copy must stay and take the head over, with the number
// converted.
TEST(SharedStems, StayWithTheStaffAtTheirHeadsThoughOnlyTheOtherOneHasFoundThem)
{
    DrawnPage page(600, 600);
    StaffTable table;
    table.staves = {page.Staff(50, 550, 200), page.Staff(50, 550, 400)};
    const CRect stroke(300, 290, 303, 360), head(303, 281, 327, 299);
    page.Fill(stroke), page.Fill(head);
    CLocMgrSet set{page.Runs(), table};
    set.SetUpStaffGeometry();
    for (const int staff : {0, 1}) {
        CLocStem stem = CLocStem::At(stroke);
        stem.shared = true;
        if (staff == 1)
            stem.AddNote(CLocNote::In({head, true, 147}, true));
        stem.UpdateBoundRect();
        set.StaffData(staff).stems = {stem};
    }
    ResolveSharedStems(set);
    ASSERT_EQ(set.StaffData(0).StemCount(), 1);
    EXPECT_TRUE(set.StaffData(0).stems[0].HasPosition(127));
    EXPECT_EQ(set.StaffData(1).StemCount(), 0);
}

// Two heads at the same position stand side by side, and the accidental farther left belongs to
// the left head. They have been given crosswise, natural at 282 to the left head and sharp at 262
// to the right one, and have to be exchanged together with their boxes.
TEST_F(DrawnStems, OfAUnisonHaveTheirAccidentalsInTheOrderOfTheirHeads)
{
    Staff().stems = {Stem(327, 232, 300, "R132"), Stem(324, 160, 240, "L132")};
    const auto put = [](CLocNote& note, int accidental, int x) {
        note.accidental = accidental, note.accRect = {x, 215, x + 14, 265};
    };
    CLocNote &right = Staff().stems[0].notes[0], &left = Staff().stems[1].notes[0];
    put(left, AccidentalCode::Natural, 282), put(right, AccidentalCode::Sharp, 262);
    // The accidentals were entered after the stems had been built, so their outlines don't include
    // them yet.
    for (CLocStem& stem : Staff().stems)
        stem.UpdateBoundRect();
    // A second call must leave the order as it is and not exchange them back.
    for (int i = 0; i < 2; ++i) {
        EraseLocatedSymbols(set);
        EXPECT_EQ(left.accidental, AccidentalCode::Sharp);
        EXPECT_EQ(right.accidental, AccidentalCode::Natural);
        EXPECT_LT(left.accRect.left, right.accRect.left);
    }
}

// A head at 131 on the left of the lower stem is displaced by 132 on the right. That 132 has to
// stay in the chord for this to make sense, although the upper stem needs it as well, so both keep
// it. The last pair is the mirror image, with the displaced head on the upper stem.
TEST_F(DrawnStems, ShareTheHeadThatHasPushedItsNeighbourAside)
{
    CLocStem up = Stem(324, 160, 240, "L132"), down = Stem(300, 230, 310, "R132 L131");
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 132, down 132 131");

    up = Stem(524, 160, 240, "L132"), down = Stem(500, 230, 340, "R132 L131 R128");
    EXPECT_EQ(ResolveStemPair(up, down, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 132, down 132 131 128");

    up = Stem(724, 160, 250, "R132 L131"), down = Stem(700, 240, 320, "R131");
    // The pair is given in the other order here, and the result must not depend on that.
    EXPECT_EQ(ResolveStemPair(down, up, Staff().context), nullptr);
    EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 132 131, down 131");
}

// The heads of the upper stem lie at rows 210 and 230. A stroke to 239 passes the second one, and
// with clear paper between the heads it can be followed there. Ink that fills this space hides the
// stroke, and then the head goes to the lower stem alone, as it does when the stroke ends at row
// 212.
TEST_F(DrawnStems, ShareTheLastHeadToWhichTheStemOfAChordCanBeSeenToLead)
{
    const std::tuple<int, bool, const char*> cases[] = {
        {239, false, "up 135 133, down 133 129"},
        {239, true, "up 135, down 133 129"},  // worn print has joined the heads
        {212, false, "up 135, down 133 129"}, // it ends before
    };
    for (const auto& [bottom, isWorn, heads] : cases) {
        // The three cases share their columns, so the old strokes and the blot have to go first.
        page.Erase({290, 100, 340, 350});
        if (isWorn)
            page.Fill({310, 205, 330, 235});
        CLocStem up = Stem(324, 130, bottom, "L135 L133"), down = Stem(300, 230, 340, "R133 R129");
        EXPECT_EQ(ResolveStemPair(down, up, Staff().context), nullptr);
        EXPECT_EQ(Heads(up) + ", " + Heads(down), heads) << bottom << isWorn;
    }
}

// The sign fills rows 210 to 270, with its middle at row 240, the row of 132. The lower stem knows
// only the head at 131 and has given the sign to that. After the exchange it must belong to 132
// alone, and the shared head has none on either stem, whether it was read as the same sharp or as
// a flat.
TEST_F(DrawnStems, ShareAHeadWithoutTheAccidentalOfItsNeighbour)
{
    const std::pair<int, int> cases[] = {{AccidentalCode::Sharp, 260}, {AccidentalCode::Flat, 274}}; // a bracket's flat
    for (const auto& [seen, left] : cases) {
        CLocStem up = Stem(324, 130, 250, "L134 R132 L131"), down = Stem(300, 250, 340, "R131 R129");
        up.notes[1].accidental = AccidentalCode::Sharp, up.notes[1].accRect = {260, 210, 280, 270};
        down.notes[0].accidental = seen, down.notes[0].accRect = {left, 210, left + 20, 270};
        EXPECT_EQ(ResolveStemPair(down, up, Staff().context), nullptr);
        EXPECT_EQ(Heads(up) + ", " + Heads(down), "up 134 132 131, down 131 129");
        EXPECT_EQ(up.notes[1].accidental, AccidentalCode::Sharp);
        EXPECT_FALSE(up.notes[2].HasAccidental());
        EXPECT_FALSE(down.notes[0].HasAccidental());
    }
}

// The side stroke runs from 201 to 259, exactly from the upper edge of the highest head to the
// lower edge of the lowest. It has no length of its own beyond them and so is the edge of the
// heads.
TEST_F(DrawnStems, KeepAllHeadsOfAChordWhoseOtherSideIsAStroke)
{
    CLocStem stem = Stem(300, 205, 330, "R135 R133 R131"), side = Stem(324, 201, 259, "L135 L133 L131");
    EXPECT_EQ(ResolveStemPair(side, stem, Staff().context), &side);
    EXPECT_EQ(Heads(stem), "down 135 133 131");
}

// The stem ends at row 235, just below its head at row 230. The heads at rows 250 and 270 come
// from a stroke that is dropped, and they have to go with it.
TEST_F(DrawnStems, TakeNoHeadsBelowTheirEndFromAStrokeBesideThem)
{
    CLocStem stem = Stem(324, 130, 235, "L133"), ofNatural = Stem(300, 222, 275, "R133 R131 R129");
    EXPECT_EQ(ResolveStemPair(ofNatural, stem, Staff().context), &ofNatural);
    EXPECT_EQ(Heads(stem), "up 133");
}

// The side stroke goes on 36 rows below the heads, which would speak for a stem. But from row 262
// on it runs inside the box of the flag, and that explains its length.
TEST_F(DrawnStems, KeepAllHeadsOfAChordWhoseOtherSideGoesOnInTheFlag)
{
    CLocStem stem = Stem(300, 205, 330, "R135 R133 R131"), side = Stem(326, 201, 295, "L135 L133 L131");
    stem.flags = 1, stem.flagRect = {303, 262, 330, 330};
    EXPECT_EQ(ResolveStemPair(side, stem, Staff().context), &side);
    EXPECT_EQ(Heads(stem), "down 135 133 131");
}

// The stroke at 273 ends at column 276, where the box of the displaced head begins, so both
// records claim this head. The chord has to keep it, and the stroke is dropped.
TEST_F(DrawnStems, KeepADisplacedHeadAgainstTheStrokeOfItsAccidental)
{
    CLocStem chord = Stem(300, 145, 270, "R141 R137 L136"), natural = Stem(273, 186, 238, "R136");
    EXPECT_EQ(ResolveStemPair(chord, natural, Staff().context), &natural);
    EXPECT_EQ(Heads(chord), "down 141 137 136");
}

// The third head, at row 251, has ink but no record. The bar of four columns ties it to the other
// two, so that it can't be found as a separate blot.
TEST_F(DrawnStems, GetTheirMissedHeadAlsoWhereItTouchesTheOthers)
{
    Staff().stems = {Stem(300, 211, 360, "R135 R133")};
    for (const int row : {211, 231, 251})
        page.Head({315, row});
    page.Fill({320, 205, 324, 256}); // fat print
    PageNetworks engine(page);
    set.engine = &engine;
    LocaliseMissedHeads(set);
    EXPECT_EQ(Heads(Staff().stems[0]), "down 135 133 131");
}

// Only the outer two heads are recorded. Each is drawn as two bars of six and seven rows with four
// rows of paper between them, so the middle one has to be found from its place between two alike.
TEST_F(DrawnStems, GetTheirMissedHeadBetweenTwoOthersWhateverTheNetworksSeeInIt)
{
    Staff().stems = {Stem(300, 211, 360, "R135 R131")};
    for (const int row : {203, 223, 243}) { // so worn that only two strokes are left
        page.Fill({304, row, 326, row + 6});
        page.Fill({304, row + 10, 326, row + 17});
    }
    PageNetworks engine(page);
    set.engine = &engine;
    LocaliseMissedHeads(set);
    EXPECT_EQ(Heads(Staff().stems[0]), "down 135 133 131");
}

TEST_F(DrawnStems, HaveTheirHollowHeadAlsoUnderTheRestOfAnotherVoice)
{
    const auto drawHollowHead = [&](int x) {
        page.Head({x + 15, 211});
        page.Erase({x + 8, 206, x + 22, 216});
    };
    for (const int x : {300, 500, 700})
        drawHollowHead(x);
    page.Head({915, 211});
    // A slanting stroke through the second head, from column 520 at the top to about 505 at the
    // bottom.
    for (int y = 175; y < 235; ++y) // the stroke of the rest, and its knob, which makes the stem longer
        page.Fill({520 - (y - 175) / 4, y, 524 - (y - 175) / 4, y + 1});
    page.Fill({500, 180, 512, 192});
    // The second stroke is entered from row 180, where the knob touches it, though its head lies
    // at row 211.
    Staff().stems = {Stem(300, 211, 290, "R135"), Stem(500, 180, 290), Stem(900, 180, 290)};
    // Only the first stem has a recorded head, which is replaced here by a hollow one with a box
    // that fits the ink.
    Staff().stems[0].notes[0] = CLocNote::In({{303, 201, 329, 221}, true, 135}, false);
    PageNetworks engine(page);
    set.engine = &engine;
    LocaliseMissedHeads(set);
    EXPECT_EQ(Heads(Staff().stems[1]), "down 135");
    // Finding the head also shortens the stem, since nothing above the head belongs to it.
    EXPECT_NEAR(Staff().stems[1].stemRect.top, 211, 1);
}

/// Their heads stand on the outer sides, so that the stems come closer than elsewhere.
TEST_F(DrawnStems, HaveAShortBeamBetweenANoteBelowAndOneAboveIt)
{
    // The beam is only 31 columns wide. One stem meets it with its lower end and the other with
    // its upper end, 28 columns apart.
    page.Fill({300, 150, 331, 160});
    Staff().stems = {Stem(328, 60, 160), Stem(300, 150, 250)};
    // The ends have to be traced before Complete makes beams of them, and the beams are read only
    // after that.
    TraceAllEndStrokes(set);
    set.beams.Complete();
    ASSERT_EQ(set.beams.GetBeamCount(), 1);
    EXPECT_EQ(set.beams.Beams()[0].stems.Count(), 2);
}

// Beams refer to their stems by staff and index, so an insertion or a removal has to renumber
// them. The stem at 400 reaches from the upper beam to the lower one and is in both at first.
TEST_F(DrawnStems, StayWithTheirBeamsWhenOthersComeAndGo)
{
    page.Fill({300, 150, 403, 160});
    page.Fill({400, 340, 503, 350});
    Staff().stems = {Stem(500, 250, 350), Stem(400, 150, 350), Stem(300, 150, 250)};
    TraceAllEndStrokes(set);
    set.beams.Complete();
    // Turns the stored indices back into columns. A wrong index would show up as the column of
    // another stem.
    const auto joined = [&] {
        std::vector<std::vector<int>> columns;
        for (const CLocBeamPage& beam : set.beams.Beams()) {
            columns.emplace_back();
            for (const CLocBeamPage::Stem& stem : beam.stems)
                columns.back().push_back(set.StemRecordOf(stem.staff, stem.index).stemRect.left);
        }
        return columns;
    };
    ASSERT_THAT(joined(), ElementsAre(ElementsAre(300, 400), ElementsAre(400, 500)));

    set.InsertStemRecord(0, Stem(450, 200, 270));
    // With the stem at 450 in its place the list runs 500, 450, 400, 300, so the lower half of the
    // one at 400 goes in at index 3. This insertion doesn't tell the beams about it, hence the
    // call that follows.
    Staff().InsertStemAt(3, CLocStem::At({399, 250, 402, 350}));
    set.beams.RenumberAfterInsert(0, 3, true);
    EXPECT_THAT(joined(), ElementsAre(ElementsAre(300, 400), ElementsAre(399, 500)))
        << "the lower half takes the lower beam";
    // The box catches the stems at 500, 400 and 399. The lower beam has none left and disappears,
    // while the upper one keeps the stem at 300.
    set.RemoveStemsUnder(0, {390, 300, 600, 400});
    EXPECT_THAT(joined(), ElementsAre(ElementsAre(300)));
}

// AddRest consults the beams, so they must be complete before the first call. The three boxes are
// alike in size and only their places differ: the one above the beam and within its columns is
// refused, the ones below the heads or past the end of the beam are entered.
TEST_F(DrawnStems, HaveFingersAndNoRestsBeyondTheirBeam)
{
    page.Fill({300, 150, 403, 160});
    Staff().stems = {Stem(400, 150, 250, "L132"), Stem(300, 150, 250, "L132")};
    TraceAllEndStrokes(set);
    set.beams.Complete();
    const CRect finger(340, 110, 355, 140), belowHeads(340, 300, 355, 330), besideBeam(500, 110, 515, 140);
    for (const CRect& glyph : {finger, belowHeads, besideBeam})
        set.rests.AddRest(0, glyph, RestKind::Eighth);
    ASSERT_EQ(set.rests.GetCount(), 2);
    EXPECT_EQ(set.rests.GetAt(0).rect, belowHeads);
    EXPECT_EQ(set.rests.GetAt(1).rect, besideBeam);
}

// The same record is entered twice on one staff. Only one may be left, with each head once.
TEST_F(DrawnStems, AreOneWhereTwoPiecesHaveGrownToTheSameStroke)
{
    for (int piece = 0; piece < 2; ++piece)
        set.InsertStemRecord(0, Stem(300, 110, 265, "L130 L127 R131"));
    ResolveSharedStems(set);
    ASSERT_EQ(Staff().StemCount(), 1);
    EXPECT_EQ(Heads(Staff().stems[0]), "up 131 130 127");
}

/// A tie joins them to one stroke beside the heads. The stem is broken, so that only a short piece of it is left there.
TEST_F(DrawnStems, AreNoDotsOfAChord)
{
    // The stroke at 318 runs through the dots in columns 316 to 322 and has the same three hollow
    // heads as the chord. It's dropped, although the two have equally many heads.
    CLocStem chord = Stem(300, 205, 275, "l133 l131 l129"), dots = Stem(318, 224, 275, "l133 l131 l129");
    for (CLocNote& note : chord.notes)
        note.dots = 1, note.dotsRect = {CPoint(316, note.headRect.top + 5), CSize(7, 7)};
    chord.UpdateBoundRect();
    for (const CLocStem& stem : {chord, dots})
        set.InsertStemRecord(0, stem);
    ResolveSharedStems(set);
    ASSERT_EQ(Staff().StemCount(), 1);
    EXPECT_EQ(Staff().stems[0].stemRect.left, 300);
}

// The pieces at 300 overlap by three rows and one column, so both staves must end up with their
// union, from 90 to 370. The pieces at 600 and 610 overlap in rows, too, but eight columns lie
// between them, and each has to stay as it is.
TEST(StemsBetweenStaves, AreWholeWhereEachStaffHasFoundAPiece)
{
    DrawnPage page(1000, 600);
    StaffTable table;
    table.staves = {page.Staff(50, 950, 100), page.Staff(50, 950, 350)};
    CLocMgrSet set(page.Runs(), table);
    set.SetUpStaffGeometry();
    const CRect upper(300, 90, 302, 270), lower(301, 267, 303, 370), whole(300, 90, 303, 370);
    const CRect asideAbove(600, 90, 602, 270), asideBelow(610, 267, 612, 370);
    for (const CRect& stroke : {upper, asideAbove})
        set.InsertStemRecord(0, CLocStem::At(stroke));
    for (const CRect& stroke : {lower, asideBelow})
        set.InsertStemRecord(1, CLocStem::At(stroke));
    ShareStemsWithNeighbours(set);
    for (int staff = 0; staff < 2; ++staff) {
        std::vector<CRect> strokes;
        for (const CLocStem& stem : set.StaffData(staff).stems)
            strokes.push_back(stem.stemRect);
        // Exactly one, so the whole stroke must replace the piece and not stand beside it or
        // appear twice.
        EXPECT_EQ(std::count(strokes.begin(), strokes.end(), whole), 1) << staff;
        EXPECT_EQ(std::count(strokes.begin(), strokes.end(), staff == 0 ? asideAbove : asideBelow), 1) << staff;
    }
}

// The head at row 250 is 70 rows below the upper staff and 100 above the lower one, so the nearer
// staff would be the wrong one. The ledger lines from 250 to 330 fill the way to the lower staff,
// and there are none between the upper staff and the head.
TEST(StemsBetweenStaves, BelongToTheStaffAtWhichTheirLedgerLinesBegin)
{
    DrawnPage page(1000, 600);
    StaffTable table;
    table.staves = {page.Staff(50, 950, 100), page.Staff(50, 950, 350)};
    const CRect head(276, 241, 300, 259), stroke(300, 200, 303, 250);
    page.Head(head.Center());
    page.Fill(stroke);
    for (const int y : {250, 270, 290, 310, 330})
        page.Fill({268, y - 1, 308, y + 1});
    CLocMgrSet set(page.Runs(), table);
    set.SetUpStaffGeometry();
    for (int staff = 0; staff < 2; ++staff) {
        CLocStem stem = CLocStem::At(stroke);
        stem.AddNote(CLocNote::In({head, false, staff == 0 ? 121 : 146}, true));
        stem.valid = stem.shared = true;
        // The upper staff sees only the line through the head, the lower one all five. These
        // counts are set by hand and agree with the ink.
        stem.ledgerCount = staff == 0 ? 1 : 5;
        stem.ledgerRect = {268, 250, 308, staff == 0 ? 251 : 331};
        stem.UpdateBoundRect();
        stem.UpdateDirection();
        set.InsertStemRecord(staff, stem);
    }
    ResolveSharedStems(set);
    EXPECT_EQ(set.StaffData(0).StemCount(), 0);
    EXPECT_EQ(set.StaffData(1).StemCount(), 1);
}

/// The lower one may have found them by itself, too, and not only as the copy that the upper one has given it.
TEST(StemsBetweenStaves, StayOnTheLowerStaffWhereTheirHeadsAre)
{
    for (const size_t heads : {1, 2}) {
        DrawnPage page(1000, 600);
        StaffTable table;
        table.staves = {page.Staff(50, 950, 100), page.Staff(50, 950, 350)};
        const CRect stroke(300, 260, 303, heads == 1 ? 340 : 420), top(276, 331, 300, 349), bottom(276, 401, 300, 419);
        page.Head(top.Center());
        if (heads == 2)
            page.Head(bottom.Center());
        page.Fill(stroke);
        CLocMgrSet set(page.Runs(), table);
        set.SetUpStaffGeometry();
        const auto insert = [&](int staff, bool isShared) {
            CLocStem stem = CLocStem::At(stroke);
            stem.AddNote(CLocNote::In({top, false, staff == 0 ? 113 : 137}, true));
            if (heads == 2 && staff == 1)
                stem.AddNote(CLocNote::In({bottom, false, 130}, true));
            stem.valid = true;
            stem.shared = isShared;
            stem.UpdateBoundRect();
            stem.UpdateDirection();
            set.InsertStemRecord(staff, stem);
        };
        // With one head, the lower staff gets its own stem and the shared copy of the same stroke,
        // and they have to become one. With two heads, it has only its own, which knows one head
        // more than the stem of the upper staff and must keep both.
        insert(0, true);
        insert(1, false);
        if (heads == 1)
            insert(1, true);
        ResolveSharedStems(set);
        EXPECT_EQ(set.StaffData(0).StemCount(), 0) << heads;
        ASSERT_EQ(set.StaffData(1).StemCount(), 1) << heads;
        EXPECT_EQ(set.StaffData(1).stems[0].notes.Count(), int(heads));
    }
}

// The drawn lines are found at rows 176 and 153, 23 rows apart. Row 130 is the next one at the
// same distance and carries no ink. It gives the topmost position, 142, but isn't among the two
// that ledgerCount reports.
TEST_F(DrawnStems, HaveLedgerLinesThatMayLieFurtherApartThanThoseOfTheStaff)
{
    for (const int y : {177, 154})
        page.Fill({280, y - 1, 320, y + 1});
    // The comma makes sure that the runs are renewed before the search reads them.
    const LinesBeside lines =
        (page.Runs(), FindLinesBeside({282, 120, 318, 230}, Staff().context.LinesAt(300), Staff().context));
    EXPECT_THAT(std::vector(lines.rows.begin(), lines.rows.end()), ElementsAre(130, 153, 176, 200, 220));
    EXPECT_EQ(lines.topPosition, 142);
    EXPECT_EQ(lines.ledgerCount, 2);
    EXPECT_THAT(ScanLedgerLines(set.Image(), Staff(), {50, 950}, true), ElementsAre(testing::SizeIs(2)));
    EXPECT_THAT(ScanLedgerLines(set.Image(), Staff(), {50, 950}, false), testing::IsEmpty());
}

// Positions count from the ledger line that is there. At 300 the head lies a whole space above the
// only line, where even steps would give 140. But no second line is drawn, so it is 139, the space
// above the first. At 500 the line itself stands at row 170, and a head on it is still 138.
TEST_F(DrawnStems, HaveHeadsThatLieFurtherFromTheStaffThanItsSpacesSay)
{
    for (const auto& [x, ledgerLine, head, position] :
         {std::tuple(300, 180, 160, 139), {400, 180, 180, 138}, {500, 170, 170, 138}}) {
        page.Fill({x - 8, ledgerLine - 1, x + 32, ledgerLine + 1});
        CLocStem stem = Stem(x, head - 5, 250);
        MakeNoteSlots(stem, Staff().context);
        // Structured bindings can't be captured by name before C++20, so the row is passed on
        // under a name of its own.
        const auto slot = std::find_if(stem.noteSlots.begin(), stem.noteSlots.end(), [&, row = head](const auto& slot) {
            return slot.rightOfStem && std::abs(slot.rect.Center().y - row) <= 2;
        });
        ASSERT_NE(slot, stem.noteSlots.end()) << x;
        EXPECT_EQ(slot->position, position) << x;
    }
}

// The ledger line at row 180 is 138, and the head at row 170 lies above it, at 139. The tie starts
// one column after the line ends, at row 174, and would shift the count if it were taken for a
// ledger line.
TEST_F(DrawnStems, HaveNoLedgerLineWhereATieBeginsBesideThem)
{
    page.Head({288, 170});
    page.Fill({270, 179, 308, 181});
    page.Fill({309, 173, 340, 175});
    CLocStem stem = Stem(300, 110, 175);
    MakeNoteSlots(stem, Staff().context);
    const auto isOnHead = [](const NoteSlot& slot) {
        return !slot.rightOfStem && std::abs(slot.rect.Center().y - 170) <= 2 && slot.position == 139;
    };
    EXPECT_TRUE(std::any_of(stem.noteSlots.begin(), stem.noteSlots.end(), isOnHead));
}

// The band adjoins the right side of the stem from its upper end. With a space of 20 rows, 16 rows
// are near enough to one flag, 40 make two, and a bare stem has none.
TEST_F(DrawnStems, OfHymnalsHaveAFlagForEachSpaceOfDarkBand)
{
    for (const auto& [x, rows, flags] : {std::tuple(300, 0, 0), {400, 16, 1}, {500, 40, 2}}) {
        page.Fill({x + 3, 110, x + 14, 110 + rows});
        EXPECT_EQ(CountStemFlagBands(Stem(x, 110, 230).stemRect, true, Staff().context).count, flags) << rows;
    }
}

} // namespace
} // namespace vx

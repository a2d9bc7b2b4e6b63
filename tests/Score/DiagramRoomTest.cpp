// Recognised chord names get diagrams, and tablatures their rhythm, for which the printed page had no room.

#include "Score/Edits/DiagramRoom.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Layout/Endings.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffSign.h"
#include "Score/LayoutFixture.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/WithFonts.h"

namespace vx {

namespace {

/// A page of songs: two lines of a staff with chords close above it, a tempo above the first of them, and a copyright.
class RoomForDiagrams : public WithFonts, public LayoutFixture
{
protected:
    static constexpr int32_t Width = 60000;
    static constexpr int32_t Gap = 1500;

    // Each bar is half as wide as the page, so the four bars make two lines of two.
    void SetUp() override { BuildPart(1, 4, Width / 2); }

    // Builds the page as a scan would give it, with the space that was printed and no more. The
    // height decides how much is left between the second line and the foot.
    void PrintPage(int32_t height)
    {
        Part().pageSetup.AddRecognizedPage(Paper(Width, height - 2 * Margin));
        Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
        // The two staves of four spaces each, three gaps and a margin. The other three gaps and
        // the second margin are subtracted below: in all, six gaps stand above the first line,
        // below it and above the second.
        const int32_t used = 2 * 4 * StaffSpace + 3 * Gap + Margin;
        for (int bar = 0; bar < 4; ++bar) {
            Measure(0, bar).SetSpacingWithUndo(building, bar < 2 ? 4 * Gap : Gap, Gap, StaffSpace);
            symbols.push_back(&AddChunk<CGuitarChordChunk>(Measure(0, bar), 1000));
            symbols.back()->SetPitch(HeightAt(10));
        }
        for (const int bar : {2, 3})
            Measure(0, bar).SetParam(CMeasure::SpaceBelow, height - used - 3 * Gap - Margin);
        tempo = &AddText(Measure(0, 0), 16, "Langsam");
        // The distance is turned into steps, two to a staff space. It is negative because the text
        // stands below its staff.
        AddText(Measure(0, 2), -(height - used - 8 * Gap) * 2 / StaffSpace, "Copyright");
        Part().Relayout();
    }

    // The number of steps gives the height at the staff, and 0 is the index of the text style.
    CTextChunk& AddText(CMeasure& measure, int32_t steps, const char* words)
    {
        auto& text = AddChunk<CTextChunk>(measure, 1000);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(steps));
        return text;
    }

    // The display items must exist before one can be looked up, and the result is used without a
    // check, so the line has to be the one that shows the chunk. The item is returned as a copy
    // and keeps its values when the layout changes.
    static HitItem ItemOf(const CMeasureChunk& chunk, StaffLine& line)
    {
        line.EnsureDisplayItems();
        return *chunk.FindHandleItem(&line);
    }

    // One for each bar, in their order. Empty until PrintPage has run, as the tempo is null until
    // then; the document owns them.
    std::vector<CGuitarChordChunk*> symbols;
    CTextChunk* tempo = nullptr;
};

TEST_F(RoomForDiagrams, IsMadeOnThePageWhileItsFootStays)
{
    PrintPage(60000);
    // Two lines of two bars on one page. A vertical bar in this text marks a new page, as in the
    // next test.
    ASSERT_EQ(Breaks(), "2 2");
    ASSERT_EQ(FindFoot(*Part().FirstPage()).size(), 1u);
    // Measured before room is made, to be compared with its place afterwards.
    const int32_t foot = FindFoot(*Part().FirstPage()).front().box.top;
    MakeRoomForUnprinted(document);
    EXPECT_EQ(Breaks(), "2 2");
    StaffLine& first = *Line(0).FirstStaff();
    EXPECT_GT(ItemOf(*tempo, first).top, ItemOf(*symbols[0], first).bottom) << "the diagram lies on the tempo";
    StaffLine& second = *Line(1).FirstStaff();
    // Measured downwards on the page, from the end of the first staff to the top of the second.
    const int32_t between = Line(1).GetStaffLineY(second) - Line(0).GetStaffLineY(first) - first.GetHeight();
    // Heights at a staff are in another unit than places on the page: what Steps(2) is there is
    // one staff space here.
    EXPECT_GT(between, (ItemOf(*symbols[2], second).bottom - HeightAt(8)) * StaffSpace / Steps(2));
    EXPECT_NEAR(FindFoot(*Part().FirstPage()).front().box.top, foot, StaffSpace / 4);
}

// The same page with much less space below the second line. What the diagrams need cannot come
// from there, so that line moves to a second page.
TEST_F(RoomForDiagrams, IsTakenFromTheNextPageWhenThereIsNone)
{
    PrintPage(17000);
    ASSERT_EQ(Breaks(), "2 2");
    MakeRoomForUnprinted(document);
    EXPECT_EQ(Breaks(), "2 | 2");
}

TEST_F(RoomForDiagrams, IsMadeAroundATextWithoutHeight)
{
    PrintPage(60000);
    const int flat = document.GetScore().textStyles.AddRecognitionStyle(0, false);
    // The text is added with the ordinary style and then given one whose size is 0, close above
    // the tempo and the first chord.
    AddText(Measure(0, 0), 18, "").SetTextData(TextData("dolce", flat));
    MakeRoomForUnprinted(document);
    EXPECT_EQ(Breaks(), "2 2");
}

/// The user asks for diagrams where the page has printed names only, close under those of the authors.
TEST_F(RoomForDiagrams, IsMadeUnderTheAuthorsOfAScannedPage)
{
    // Set before the page is built, so that its first layout has the names alone. The diagrams are
    // switched on only after the author's place has been checked.
    document.SetPageInt(setting::ChordAppearance, setting::ChordNameOnly);
    PrintPage(60000);
    for (const int bar : {0, 1})
        Measure(0, bar).SetParam(CMeasure::SpaceAbove, 8 * Gap);
    CTextChunk& author = AddText(Measure(0, 0), 24, "James V. Monaco");
    for (CGuitarChordChunk* symbol : symbols)
        symbol->SetPitch(HeightAt(14));
    Part().Relayout();
    StaffLine& first = *Line(0).FirstStaff();
    // The test depends on this: the text must count as one of the page, although it is attached to
    // the first bar.
    ASSERT_TRUE(BelongsToPage(author));
    ASSERT_GT(ItemOf(author, first).bottom, StaffSign(*symbols[0]).GetExtent().top);
    document.SetPageInt(setting::ChordAppearance, setting::ChordNameAndFretboard);
    // The lines have to know the new appearance before they are collected and room is made in
    // them. The layout after that applies the new spacing.
    Part().Relayout();
    MakeRoomForDiagrams(building, Part().CollectLines());
    Part().Relayout();
    // The line is asked for again instead of using the one from before the layout.
    EXPECT_GT(ItemOf(author, *Line(0).FirstStaff()).bottom, StaffSign(*symbols[0]).GetExtent().top);
}

/// A chord that the user puts in, on paper with a title and a copyright.
TEST_F(RoomForDiagrams, IsMadeUnderTheTitleWhichStaysOnThePaper)
{
    constexpr int32_t Height = 30000;
    Part().pageSetup = LooseLeaves(Width, Height);
    for (int bar = 0; bar < 4; ++bar)
        Measure(0, bar).SetSpacingWithUndo(building, bar < 2 ? 6 * Gap : Gap, Gap, StaffSpace);
    CTextChunk& title = AddText(Measure(0, 0), 32, "Lieder op. 5");
    Part().Relayout();
    ASSERT_EQ(Breaks(), "2 2");
    // Gives an empty rectangle if the page has no head, so that the check below fails instead of
    // reading from an empty list.
    const auto findTitle = [&] {
        const std::vector<PlacedText> head = FindHead(*Part().FirstPage());
        return head.empty() ? CRect() : head.front().box;
    };
    const CRect before = findTitle();
    ASSERT_FALSE(before.IsEmpty());
    auto& symbol = AddChunk<CGuitarChordChunk>(Measure(0, 0), 1000);
    symbol.SetPitch(HeightAt(12));
    Part().Relayout();
    // Only the line with the new chord is given, as after an edit by the user.
    MakeRoomForDiagrams(building, {&Line(0)});
    Part().Relayout();
    // The title keeps its place on the paper, while the staff below it makes the room.
    EXPECT_NEAR(findTitle().top, before.top, StaffSpace / 4);
    StaffLine& first = *Line(0).FirstStaff();
    EXPECT_GT(ItemOf(title, first).bottom, StaffSign(symbol).GetExtent().top) << "the diagram lies on the title";
}

TEST_F(RoomForDiagrams, IsMadeUnderAFineToo)
{
    Part().pageSetup = LooseLeaves(Width, 90000);
    CJumpChunk& fine =
        Bar(0).GetEndBarline()->AddJump(std::make_unique<CJumpChunk>(document.NextObjectId(), CJumpChunk::Fine));
    // Late in the bar, and so near the barline that bears the sign.
    auto& symbol = AddChunk<CGuitarChordChunk>(Measure(0, 0), 31000);
    // The chord is put at step 11, so the sign starts once below and once above it. Both are set
    // again in each round, because making room may have moved them.
    for (const int32_t height : {HeightAt(9), HeightAt(12)}) {
        fine.SetPlace(height, 0);
        symbol.SetPitch(HeightAt(11));
        Paginate();
        MakeRoomForDiagrams(building, {&Line(0)});
        const Extent name = StaffSign(symbol).GetExtent();
        // Heights grow upwards here. The two must not overlap, but either may be the upper one.
        EXPECT_TRUE(fine.GetPitch() - SignOf(tags::Jump).below > name.top ||
                    fine.GetPitch() + SignOf(tags::Jump).above < name.bottom)
            << height;
    }
}

/// Bars 0 and 1 are the first line, bars 2 and 3 the second.
TEST_F(RoomForDiagrams, IsMadeOverEachBarOfAHairpin)
{
    Part().pageSetup = LooseLeaves(Width, 90000);
    struct Row
    {
        int from, to, bar;
    };
    // The hairpin lies within one bar, over two bars of a line, or across the break between the
    // lines. The chord stands in its first or its last bar, so that each part of a broken hairpin
    // is tried.
    for (const auto& [from, to, bar] : {Row{0, 0, 0}, {0, 1, 0}, {0, 1, 1}, {1, 2, 1}, {1, 2, 2}, {0, 3, 3}}) {
        // The chord is at step 12, so the hairpin starts just below it, just above it or a little
        // higher.
        for (const int step : {11, 13, 15}) {
            CLongChunkData& hairpin =
                *CLongChunkData::CreateWithUndo(building, tags::Hairpin, CHairpinChunkData::Crescendo,
                                                {&Measure(0, from), 1000}, {&Measure(0, to), 31000});
            hairpin.SetBasePitch(HeightAt(step));
            auto& symbol = AddChunk<CGuitarChordChunk>(Measure(0, bar), 16000);
            // Halfway between the positions of the hairpin's ends, so that the wedge passes the
            // chord even within a single bar.
            symbol.SetPitch(HeightAt(12));
            // The division by two below gives the line of a bar, 0 for bars 0 and 1 and 1 for bars
            // 2 and 3, only as long as the lines break like this.
            ASSERT_EQ(Paginate(), "2 2");
            MakeRoomForDiagrams(building, {&Line(bar / 2)});
            const Extent name = StaffSign(symbol).GetExtent();
            const Extent wedge = StaffSign(hairpin).GetExtent();
            EXPECT_TRUE(wedge.bottom > name.top || wedge.top < name.bottom)
                << "over bar " << bar << " of a hairpin from " << from << " to " << to << " at " << step;
            // Both are removed again, or the next round would also have to make way for them.
            symbol.DeleteWithUndo(building);
            hairpin.DeleteWithUndo(building);
        }
    }
}

TEST_F(RoomForDiagrams, IsMadeForTheBracketOfAnEndingUnderTheWordsAboveIt)
{
    Part().pageSetup = LooseLeaves(Width, 90000);
    // The ending covers just the second bar: it opens at the barline before it and closes at the
    // one after it.
    Bar(1).GetStartBarline()->SetEndingNumbers(1);
    Bar(1).GetEndBarline()->SetEndingCloses(true);
    // The cast holds for the kinds of signs that are used here, all of which have a position and a
    // height of their own.
    const auto add = [&](RecordTag tag, int bar, int step) -> CMeasureSimplePosChunk& {
        auto& sign = static_cast<CMeasureSimplePosChunk&>(*InsertChunk(building, Measure(0, bar), tag, 1000));
        sign.SetPitch(HeightAt(step));
        return sign;
    };
    for (const int32_t shown : {setting::ChordNameOnly, setting::ChordNameAndFretboard}) {
        document.SetPageInt(setting::ChordAppearance, shown);
        CMeasureSimplePosChunk& dynamic = add(tags::Dynamic, 1, 14);
        CMeasureSimplePosChunk& tempo = add(tags::TempoSymbol, 1, 29);
        // Stands in the bar before the ending and must keep its height, since the bracket does not
        // reach it.
        CMeasureSimplePosChunk& beside = add(tags::Dynamic, 0, 20);
        Paginate();
        // The foot of the bracket and its height give its upper edge. It is computed anew at each
        // call, as the signs below push it up.
        const auto findBracket = [&] { return FindFinalFootOfEndings(*Line(0).FirstStaff()) + HeightOfEnding; };
        // Before the chord is there, the bracket still fits under the tempo, so a later clash
        // would come from the chord.
        ASSERT_LT(findBracket(), StaffSign(tempo).GetExtent().bottom);
        CMeasureSimplePosChunk& symbol = add(tags::GuitarChord, 1, 12);
        // The second round starts from the result of the first and must not spoil it.
        for (int again = 0; again < 2; ++again) {
            Paginate();
            MakeRoomForDiagrams(building, {&Line(0)});
            EXPECT_LT(findBracket(), StaffSign(tempo).GetExtent().bottom) << shown;
            EXPECT_EQ(beside.GetPitch(), HeightAt(20)) << shown;
        }
        // The other appearance starts again with none of these signs.
        for (CMeasureSimplePosChunk* sign : {&dynamic, &tempo, &beside, &symbol})
            sign->DeleteWithUndo(building);
    }
}

/// A page that was printed without the rhythm of its tablatures: they stand close below what is above them.
class RoomForRhythm : public WithFonts, public LayoutFixture
{
protected:
    static constexpr int32_t Width = 30000;
    // The height of the rhythm as a distance on the page: Steps(2) make one staff space.
    static constexpr int32_t RoomOfRhythm = RhythmOfTablature * StaffSpace / Steps(2);

    // Each bar is as wide as the page and makes a line of its own, so the number of lines is also
    // that of the bars. The staff with the given index becomes the tablature.
    void PrintPage(int staves, int tablature, int lines = 1, int32_t betweenLines = 0)
    {
        BuildPart(staves, lines, Width);
        int32_t height = betweenLines * (lines - 1);
        for (int line = 0; line < lines; ++line) {
            for (int staff = 0; staff < staves; ++staff) {
                CMeasure& measure = Measure(staff, line);
                // Only the top staff of a later line gets the space between the lines. The other
                // staves are one staff space above and one below from their neighbours' lines.
                const int32_t above = line > 0 && staff == 0 ? betweenLines : 0;
                measure.SetSpacingWithUndo(building, StaffSpace + above, StaffSpace, StaffSpace);
                CVerticalEventChunk& event = AddNote(measure, 1000, duration::Quarter);
                // The tablature gets a second stem at the same event, so that its rhythm needs
                // room on both sides.
                if (staff == tablature)
                    InsertNote(building, *GetOrInsertStem(building, event, 1, duration::Quarter), NotePositionAt(0));
            }
        }
        // Comes before the heights are added up, because the tablature has six lines.
        Staff(tablature).ConvertToTablatureWithUndo(building, 6, {}, true);
        for (const auto& staff : Manager().GetStaves())
            height += lines * (staff->GetMeasures()[0]->GetLineCount() + 1) * StaffSpace;
        // With several lines the page is exactly full. A single line gets plenty of paper.
        Part().pageSetup.AddRecognizedPage(Paper(Width, lines > 1 ? height : 60000));
        Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
        Part().Relayout();
    }

    int32_t TopOf(size_t staff) { return Line(0).GetStaffLineY(*Line(0).GetStaffLines()[staff]); }
    // The distance between the lines of this staff and those of the one above. Staff 0 has none
    // above it and must not be asked for.
    int32_t RoomAbove(size_t staff)
    {
        return TopOf(staff) - TopOf(staff - 1) - Line(0).GetStaffLines()[staff - 1]->GetHeight();
    }
};

TEST_F(RoomForRhythm, IsMadeAboveAndBelowATablature)
{
    PrintPage(3, 1);
    // Makes sure that the printed page is too tight, or the test would pass without any change.
    ASSERT_LT(RoomAbove(1), RoomOfRhythm);
    ASSERT_LT(RoomAbove(2), RoomOfRhythm);
    MakeRoomForUnprinted(document);
    EXPECT_GT(RoomAbove(1), RoomOfRhythm);
    EXPECT_GT(RoomAbove(2), RoomOfRhythm);
}

/// Such a head is measured from there. From its own staff it would seem to lie far below, at this size of the staff.
TEST_F(RoomForRhythm, IsNotMadeForHeadsOnAnotherStaff)
{
    PrintPage(3, 2);
    // The staff above the tablature is made smaller, with 618 for its staff space.
    Measure(1, 0).SetSpacingWithUndo(building, StaffSpace, StaffSpace, 618);
    CVerticalEventChunk& event = AddNote(Measure(1, 0), 1000, duration::Quarter);
    // The head belongs to the stem in the middle staff, but its position is one on the top staff.
    InsertNote(building, *GetOrInsertStem(building, event, 0, duration::Quarter),
               PositionOnStaffAbove + ReferenceStep + 2);
    Part().Relayout();
    MakeRoomForUnprinted(document);
    EXPECT_GT(RoomAbove(2), RoomOfRhythm);
    // The upper limit is the point here: a head taken to hang far below its staff would push the
    // tablature much further down.
    EXPECT_LT(RoomAbove(2), 2 * RoomOfRhythm);
}

TEST_F(RoomForRhythm, IsTakenFromBetweenTheLinesOfAFullPage)
{
    PrintPage(2, 1, 2, 20 * StaffSpace);
    ASSERT_EQ(Breaks(), "1 1");
    MakeRoomForUnprinted(document);
    // The page had no height to spare. Both lines are still on it, so the room came from the space
    // between them.
    EXPECT_EQ(Breaks(), "1 1");
    EXPECT_GT(RoomAbove(1), RoomOfRhythm);
}

TEST_F(RoomForRhythm, IsMadeUnderATitle)
{
    PrintPage(1, 0);
    auto& title = AddChunk<CTextChunk>(Measure(0, 0), 1000);
    title.SetTextData(TextData("Title", 0));
    title.SetPitch(HeightAt(15));
    Part().Relayout();
    // A function and not a value, since making room may change the height of the title.
    const auto bottomOfTitle = [&] { return title.GetPitch() + ReachOfText(title).bottom; };
    // The upper edge that the rhythm will reach, measured from the top line of the tablature.
    const int32_t rhythm = ExtentOfLines(Measure(0, 0)).top + RhythmOfTablature;
    // At first the title reaches into the place of the rhythm.
    ASSERT_LT(bottomOfTitle(), rhythm);
    MakeRoomForUnprinted(document);
    EXPECT_GT(bottomOfTitle(), rhythm);
}

} // namespace

} // namespace vx

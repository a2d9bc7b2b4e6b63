/*
 * Reads chord diagrams from stored pages and from grids drawn in memory, and compares them as text
 * with one character for a string and, behind a blank, a barre as its fret and its first and last
 * string. The DiagramsPage tests run the whole recognition and look at the raw symbols or at the
 * finished score. The DrawnGrids tests draw first and then call Find, which adds a staff, builds a
 * CLocMgrSet from the page as it is then and runs FindChordDiagrams alone.
 */
#include "Recognition/marks/ChordDiagramFinder.h"

#include "Framework/GuiTest.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/RecognizedScore.h"
#include "Recognition/ocr/ChordSuffix.h"
#include "Score/Chords/GuchLibrary.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "WordListing.h"

#include <QFile>

namespace vx {
namespace {

using testing::ElementsAre;
using DiagramsPage = GuiTest;

/// As they were read, before the library has had a say.
std::vector<std::string> DiagramsOf(const CLocMgrSet& set)
{
    std::vector<std::string> diagrams;
    for (int i = 0; i < set.guitarChords.GetCount(); ++i)
        diagrams.push_back(DiagramText(set.guitarChords.ChordAt(i).diagram));
    return diagrams;
}

TEST_F(DiagramsPage, HasItsDotsMarksAndBarre)
{
    for (const char* name : {"diagrams", "diagrams.turn-fat"}) {
        std::vector<std::string> read;
        // The callback assigns instead of appending, so a further pass over the page replaces what
        // an earlier one has read.
        RunPage(TestPage(name), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
            read = DiagramsOf(recognizer.Symbols());
        });
        EXPECT_THAT(read, ElementsAre("x32010", "320003", "x02210", "133211 1:1-6", "xx0212", "022100")) << name;
    }
}

TEST_F(DiagramsPage, BecomesChordsLongRestsAndOnePedalLine)
{
    const RecognizedScore result({{{"", {TestPageFile("diagrams")}}}});
    const WordListing score = WordListing::Of(result.score);

    EXPECT_THAT(score.chords, ElementsAre("1.1 C", "1.2 G", "1.3 Am", "1.4 F", "1.5 D7", "1.6 E"));
    EXPECT_EQ(score.diagrams.at(3), "133211 1:1-6");
    EXPECT_FALSE(result.score.GetDocument().GetPageBool(setting::LongChordNames)) << "\"Am\" is printed above one";
    EXPECT_THAT(score.texts, testing::IsEmpty());
    EXPECT_THAT(score.expressions, ElementsAre("1.8 rest 2", "1.10 rest 7", "1.12 rest 16", "1.14 pedal", "1.15 pedal",
                                               "1.16 pedal", "1.17 pedal"));
    const auto& spanners = result.Part().GetStaff(0)->GetSpanners();
    const auto isPedal = [](const auto& line) { return line->tag == tags::PedalLine; };
    EXPECT_EQ(std::count_if(spanners.begin(), spanners.end(), isPedal), 1);
    // Long rests count with their full length: with 17 measures, the 16 before the last are 13
    // single bars and 2 + 7 + 16 = 25 bars of rest, so the last one has the number 39.
    EXPECT_EQ(result.Part().GetSystems().back()->GetBarNumber(), 39);
}

TEST_F(DiagramsPage, AChordThatTheUserSavedGivesItsNameAndItsDiagram)
{
    // One page prints the shape of this chord, the other one its name.
    CGuchLibrary library;
    library.Load();
    CGuitarChunkData name, own;
    ASSERT_TRUE(InterpretChordSuffix("Am", name));
    library.GetChord(library.FindChord(name), own);
    // The order matters: the library has filled in the diagram of Am, and now just the name is
    // replaced, so that the shape x02210 is saved as F/A.
    ASSERT_TRUE(InterpretChordSuffix("F/A", own));
    CGuchLibrary users;
    users.AddChord(own);
    ASSERT_TRUE(users.Save());

    // Without text recognition the printed "Am" can't name the chord, so the name has to come from
    // the shape. The second page needs the text again, as it prints the name.
    ProgramSettings().SetBool(app_setting::RecognizeText, false);
    const WordListing byShape = WordListing::Of(RecognizedScore({{{"", {TestPageFile("diagrams")}}}}).score);
    ProgramSettings().SetBool(app_setting::RecognizeText, true);
    const WordListing byName = WordListing::Of(RecognizedScore({{{"", {TestPageFile("words")}}}}).score);
    // The saved library is a file on disk and would change the chords of later tests.
    QFile::remove(users.GetPath().ToQString());

    EXPECT_EQ(byShape.chords.at(2), "1.3 F/A");
    EXPECT_EQ(byName.chords.at(9), "1.10 F/A");
    EXPECT_EQ(byName.diagrams.at(9), "x02210");
}

/// Grids of lines two pixels thick above a staff.
class DrawnGrids : public GuiTest
{
protected:
    static constexpr int Left = 300, Top = 250, Cell = 20;

    void Grid(int columns, int rows, int cell = Cell)
    {
        // There is one line more than there are cells, so five columns make six strings. The extra
        // two pixels close the corner at the far end.
        for (int i = 0; i <= columns; ++i)
            page.Fill({Left + i * cell, Top, Left + i * cell + 2, Top + rows * cell + 2});
        for (int i = 0; i <= rows; ++i)
            page.Fill({Left, Top + i * cell, Left + columns * cell + 2, Top + i * cell + 2});
    }
    void Dot(int string, int row)
    {
        // Strings count from 0 and rows from 1. Dot(1, 2) has its middle at 321, 281, on the
        // second string and halfway between the fret lines at 270 and 290. It relies on the
        // default cell size.
        const int x = Left + string * Cell + 1, y = Top + row * Cell - Cell / 2 + 1;
        page.Fill({x - 5, y - 5, x + 5, y + 5});
    }
    std::vector<std::string> Find(int strings = 6)
    {
        // The staff lies below the grids: one of four rows ends at 332, the staff begins at 380.
        // It is drawn anew by each call, also after the page has been wiped.
        const StaffTable table{{page.Staff(100, 2300, 380)}};
        CLocMgrSet set(page.Runs(), table);
        set.options.fretboardStrings = strings;
        set.SetUpStaffGeometry();
        FindChordDiagrams(set);
        return DiagramsOf(set);
    }

    DrawnPage page{2400, 600};
};

TEST_F(DrawnGrids, ABracketAboveIsABarreAndAMissingStringIsMadeUp)
{
    Grid(5, 4);
    Dot(1, 2), Dot(2, 4), Dot(5, 2);
    // Rubs out the fourth string between the frets but leaves the fret lines whole, since each
    // piece starts below one line and ends at the next.
    for (int row = 0; row < 4; ++row)
        page.Erase({Left + 3 * Cell, Top + row * Cell + 2, Left + 3 * Cell + 2, Top + (row + 1) * Cell});
    page.Fill({Left + Cell, Top - 20, Left + 5 * Cell + 2, Top - 17});
    for (const int x : {Left + Cell, Left + 5 * Cell})
        page.Fill({x, Top - 20, x + 2, Top - 8});

    // The dots give 2, 4 and 2 on strings 2, 3 and 6. The bracket spans strings 2 to 6, so the
    // erased string 4 and the undotted string 5 get the barre's fret 2, and the first string stays
    // open to question as "-".
    EXPECT_THAT(Find(), ElementsAre("-24222 2:2-6"));
}

TEST_F(DrawnGrids, StringsMayEndBetweenTwoFrets)
{
    constexpr int Rows = 5;
    Grid(5, Rows);
    // The last fret line is at 350, and the strings go on for 3 * 20 / 5 = 12 pixels, a bit more
    // than half a cell.
    for (int string = 0; string < 6; ++string)
        page.Fill({Left + string * Cell, Top, Left + string * Cell + 2, Top + Rows * Cell + 3 * Cell / 5});
    Dot(1, 3), Dot(2, 2), Dot(4, 1);
    EXPECT_THAT(Find(), ElementsAre("-32-1-"));
}

TEST_F(DrawnGrids, TheUserSaysHowManyStringsThereAre)
{
    Grid(3, 4);
    Dot(3, 3);
    EXPECT_THAT(Find(6), testing::IsEmpty());
    EXPECT_THAT(Find(4), ElementsAre("---3"));
}

TEST_F(DrawnGrids, BeamsAcrossStemsAreNone)
{
    for (int i = 0; i < 6; ++i)
        page.Fill({Left + i * Cell, Top, Left + i * Cell + 2, Top + 70});
    for (int i = 0; i < 4; ++i)
        page.Fill({Left, Top + i * 13, Left + 5 * Cell + 2, Top + i * 13 + 7});
    // Fills the space between the third and the fourth beam around the second stem, at rows 283 to
    // 289, so that a blot sits where a grid would have a dot.
    page.Fill({Left + Cell - 6, Top + 33, Left + Cell + 8, Top + 39});
    EXPECT_THAT(Find(), testing::IsEmpty());
}

TEST_F(DrawnGrids, TablesCrosswordsAndGraphPaperAreNone)
{
    const auto findIn = [&](int columns, int rows, int cell, bool hasBlocks) {
        page.Erase({0, 0, 2400, 600});
        Grid(columns, rows, cell);
        // Blackens a whole cell in every second column, moving down two rows each time and
        // starting over at the top: with five rows, columns 0, 2, 4 and 6 use rows 0, 2, 4 and 1.
        for (int i = 0; hasBlocks && i < columns; i += 2)
            page.Fill({{Left + i * cell, Top + i % rows * cell}, CSize(cell, cell)});
        return Find();
    };
    // This grid has the size that other tests accept, so just the lack of dots can rule it out.
    EXPECT_THAT(findIn(5, 4, Cell, false), testing::IsEmpty());
    EXPECT_THAT(findIn(15, 5, Cell, true), testing::IsEmpty());
    EXPECT_THAT(findIn(190, 11, 10, false), testing::IsEmpty());
    EXPECT_THAT(findIn(390, 22, 5, true), testing::IsEmpty());
}

} // namespace
} // namespace vx

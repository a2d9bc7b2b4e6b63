/*
 * Checks how PrintedChord turns separately recognized characters, their boxes and the ink beneath
 * them into the name of a chord, and when it leaves a "*" for doubt. Most tests build a
 * NameOnPage: they add characters from left to right, paint ink where shape matters, and then call
 * Read, which merges the characters into one word and has PrintedChord read it. Tests about
 * neighbours in a line fill the symbols and lines of a CCharRecognizer themselves and call
 * CompleteChordNames, which rewrites the words in those lines. Coordinates are pixels of the page,
 * and the right and bottom of a box are exclusive.
 */
#include "Recognition/ocr/PrintedChord.h"

#include "ImageEditor/Image.h"
#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/ChordCompletion.h"

#include <gtest/gtest.h>

#include <iterator>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vx {
namespace {

/// The name of a chord, character by character. Once anything is painted, all that aren't sure are held against their
/// ink: paint their strokes, for without any they are read as "+", and a filled box as "-".
class NameOnPage
{
public:
    // Characters must be added in reading order, since Read merges them in the order of the list.
    // The reference lets a test set Guess, the second choice, and is used at once, before another
    // Add grows the list.
    SymbolResult& Add(const CRect& box, const char* text, bool isSure = false)
    {
        SymbolResult& character =
            recognizer.results.symbols.emplace_back(SymbolResult{box, text, {}, SymbolGroup::Recognized});
        character.isSure = isSure;
        return character;
    }

    void Paint(const CRect& ink)
    {
        isPainted = true;
        for (int y = ink.top; y < ink.bottom; ++y)
            for (int x = ink.left; x < ink.right; ++x)
                page.SetPixel(x, y, true);
    }

    /// Each row stands for two.
    void Paint(CPoint corner, const std::vector<std::string_view>& rows)
    {
        // The corner is a copy that moves down two pixels a row, so 19 rows from y = 20 end at 58,
        // and the box added for the character has to match that. A "#" in column 2 of the first
        // row at (10, 20) paints {12, 20, 13, 22}; other characters leave paper.
        for (const std::string_view row : rows) {
            for (int x = 0; x < int(row.size()); ++x)
                if (row[size_t(x)] == '#')
                    Paint({corner.x + x, corner.y, corner.x + x + 1, corner.y + 2});
            corner.y += 2;
        }
    }

    /// With a "*" in it when it is in doubt, unless it stays as it was read.
    std::string Read()
    {
        // The page is handed over here and not while painting, so a test may call Add and Paint in
        // either order. Without paint the recognizer gets no page, and the name rests on letters
        // and boxes alone.
        if (isPainted)
            recognizer.SetReferenceImage(&page, 0, 0);
        // A copy, so that merging leaves the single characters in the recognizer as they were;
        // PrintedChord is given both the merged word and those. At least one character must have
        // been added, or there is no front.
        SymbolResult word = recognizer.results.symbols.front();
        for (size_t i = 1; i < recognizer.results.symbols.size(); ++i)
            word.Merge(recognizer.results.symbols[i]);
        return PrintedChord(word, recognizer).ReadWhole(1000).Recognized.ToStdString();
    }

private:
    // Declared before the recognizer, which is given its address, so that it is destroyed after
    // it.
    CImage page{240, 100};
    bool isPainted = false;
    CCharRecognizer recognizer;
};

TEST(PrintedChord, ASixAndAFlatAreToldApartByTheirPlace)
{
    const struct
    {
        const char *read, *guess;
        int bottom;
        const char* name;
    } cases[] = {
        {"b", "6", 40, "A6"},                                             // raised
        {"b", "6", 60, "A*"},                                             // either may stand there
        {"6", "b", 60, "A*"}, {"b", "b", 60, "Ab"}, {"h", "b", 60, "Ab"}, // nothing that names have looks like that
    };
    for (const auto& test : cases) {
        NameOnPage name;
        name.Add({0, 20, 30, 60}, "A");
        // The height stays 28 while the place changes: a bottom of 40 gives 12 to 40, which rises
        // 8 above the root's top at 20, and a bottom of 60 gives 32 to 60, level with the root's
        // foot.
        name.Add({32, test.bottom - 28, 48, test.bottom}, test.read).Guess = test.guess;
        EXPECT_EQ(name.Read(), test.name);
    }
}

/// In bold letters, the networks are sure that "/D" is one.
TEST(PrintedChord, AnMAsTallAsItsRootIsInDoubt)
{
    // The root is 30 tall. An m from 20 to 50 is just as tall and is doubted although it is marked
    // as sure; from 34 to 50 it is 16 tall, as a small letter should be, and stays.
    for (const auto& [top, wanted] : {std::pair(20, "A*"), std::pair(34, "Am")}) {
        NameOnPage name;
        name.Add({0, 20, 30, 50}, "A");
        name.Add({32, top, 73, 50}, "m", true);
        EXPECT_EQ(name.Read(), wanted);
    }
}

TEST(PrintedChord, WhatSoftPrintMakesOfItsFiguresIsKnownByItsSize)
{
    const struct
    {
        const char* read;
        int width;
        const char* name;
    } cases[] = {
        {"j", 14, "C7"}, {"7", 40, "C*"}, // the letters of "maj7"
    };
    // The root and the character behind it are both 30 tall, so the width decides: 14 is narrow
    // enough for a 7 even where a j was read, while 40 is wider than tall and too much for one
    // figure, even where a 7 was read.
    for (const auto& test : cases) {
        NameOnPage name;
        name.Add({0, 20, 30, 50}, "C");
        name.Add({32, 20, 32 + test.width, 50}, test.read);
        EXPECT_EQ(name.Read(), test.name);
    }
}

TEST(PrintedChord, ASpeckBehindItIsNoFullStop)
{
    // The dot stands on the foot of the root at 60, which is 40 tall. At 3 by 3 it is dropped,
    // though marked as sure; at 6 by 6 it is kept as part of the text.
    for (const auto& [size, wanted] : {std::pair(3, "A7"), std::pair(6, "A7.")}) {
        NameOnPage name;
        name.Add({0, 20, 30, 60}, "A", true);
        name.Add({32, 20, 54, 60}, "7", true);
        name.Add({56, 60 - size, 56 + size, 60}, ".", true);
        EXPECT_EQ(name.Read(), wanted);
    }
}

/// The figures of "7b9", which look like one where they touch, are taller.
TEST(PrintedChord, AnMIsNoTallerThanItsRoot)
{
    // From 20 to 60 the M is exactly as tall as the root and stays. From 12 to 60 it is 48 against
    // 40, which is enough for doubt.
    for (const auto& [top, wanted] : {std::pair(20, "AM"), std::pair(12, "A*")}) {
        NameOnPage name;
        name.Add({0, 20, 30, 60}, "A");
        name.Add({32, top, 92, 60}, "M");
        EXPECT_EQ(name.Read(), wanted);
    }
}

/// In soft print it looks like one, and with the number of a triplet behind it no reading is a name as a whole.
TEST(PrintedChord, NoNameBeginsWithARing)
{
    NameOnPage name;
    name.Paint({10, 20}, {
                             "...............######..............", ".........######################....",
                             "......############...###########...", "....#########............#######...",
                             "...########................#####...", "..########..................###....",
                             ".########..........................", "#########..........................",
                             "########..................######...", ".########................##########",
                             "..########.................########", "..#########................########",
                             "...########................########", "...#########...............########",
                             "....#########..............########", "......#########............########",
                             "........#############..###########.", "...........#####################...",
                             ".................#######...........",
                         });
    // The G is left unsure so that it is held against the ink above, while the two figures are
    // sure and need none. The 3 is the triplet's number: 30 tall against 38, and 8 pixels behind
    // the 7. It must be gone from the result.
    name.Add({10, 20, 45, 58}, "G");
    name.Add({48, 20, 70, 58}, "7", true);
    name.Add({78, 24, 99, 54}, "3", true);
    EXPECT_EQ(name.Read(), "G7");
}

TEST(PrintedChord, AHeavyRingHasASmallHole)
{
    NameOnPage name;
    name.Add({0, 20, 33, 59}, "C", true);
    name.Add({37, 12, 58, 34}, "o");
    // The ring is 21 by 22 pixels, but its hole is at most 8 wide and 10 high, because the stroke
    // is so thick. The C is sure and has no ink of its own here.
    name.Paint({37, 12},
               {"........######.......", ".....############....", "...################..", "..#######....#######.",
                ".######.......######.", ".######........######", ".######.......######.", "..######.....#######.",
                "...################..", ".....############....", "........######......."});
    EXPECT_EQ(name.Read(), "Co");
}

TEST(PrintedChord, ASevenThatTouchesItsRootIsNoSign)
{
    const std::string_view rows[] = {
        // Each stands for two.
        ".............###########................#################..",
        ".........########################....#####################.",
        ".......###########################.########################",
        "....#############....#####################################.",
        "...##########...........#########..#######...#...#########.",
        "..##########..............#######...###..........########..",
        ".##########.................####.................#######...",
        ".#########.......................................#######...",
        "##########......................................#######....",
        "##########.....................................########....",
        "##########....................................#######......",
        "##########....................................#######......",
        ".##########...................................#######......",
        ".##########.................................########.......",
        "..###########...............................#######........",
        "...###########...........#######............######.........",
        "....############################...........#######.........",
        ".......#######################.............######..........",
        ".........##################................#####...........",
        "................####.......................................",
    };
    constexpr int Top = 20, Left = 20;
    const int width = int(rows[0].size()), height = 2 * int(std::size(rows));
    CImage page(width + 2 * Left, height + 2 * Top);
    // Row y / 2 makes each row of the drawing two pixels high, so 20 rows give 40. The margin of
    // 20 keeps the ink off the edges of the page, and the boxes below include that offset.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            page.SetPixel(Left + x, Top + y, rows[y / 2][size_t(x)] == '#');

    const CRect both(Left, Top, Left + width, Top + height);
    const SymbolResult asOne{both, "C#", {}, SymbolGroup::Recognized};
    SymbolResult root = asOne, sign = asOne; // cut apart in the wrong place
    root.Recognized = "C";
    sign.Recognized = "%";
    // Both halves start with the whole box from 20 to 79 and are then cut at its centre, x = 49.
    // The ink of the 7 begins further right, so the left part of the "%" still holds the end of
    // the C.
    root.rect.right = sign.rect.left = both.Center().x;
    // The same ink has to give the same name whether it was read as one piece or as two, so the
    // name must come from the ink and not from where the cut fell. A single piece is already the
    // whole word and needs no merge.
    for (const SymbolList& read : {SymbolList{asOne}, SymbolList{root, sign}}) {
        CCharRecognizer recognizer;
        recognizer.SetReferenceImage(&page, 0, 0);
        recognizer.results.symbols = read;
        SymbolResult word = read.front();
        if (read.size() > 1)
            word.Merge(read.back());
        EXPECT_STREQ(PrintedChord(word, recognizer).ReadWhole(1000).Recognized, "C7") << read.size();
    }
}

/// It has been cut from its root in the wrong place, and then once more in its middle.
TEST(PrintedChord, TheHalvesOfASevenAreOne)
{
    NameOnPage name;
    name.Add({0, 20, 36, 60}, "F", true);
    name.Add({36, 20, 48, 60}, "1");
    name.Add({48, 20, 56, 45}, "'");
    name.Paint({36, 21, 56, 29});
    for (int y = 29; y < 60; ++y) {
        // The stroke moves one pixel left every three rows, from 49 at the top to 39 at the foot,
        // and is 8 wide. It crosses the cut at x = 48, so neither the "1" nor the "'" holds a
        // whole 7, and the two have to be joined before the ink makes sense.
        const int left = 49 - (y - 29) / 3;
        name.Paint({left, y, left + 8, y + 1});
    }
    EXPECT_EQ(name.Read(), "F7");
}

TEST(PrintedChord, AnMMayHaveLostItsLastArch)
{
    NameOnPage name;
    name.Add({0, 20, 33, 58}, "G", true);
    // The drawing has three stems, at x = 41, 52 and 62. The box of the n ends at 55, behind the
    // second, and the third lies in the box of the "7". Being sure does not protect the n here:
    // the two boxes together become one m.
    name.Add({40, 38, 55, 58}, "n", true);
    name.Add({55, 38, 65, 58}, "7");
    name.Paint({40, 38}, {"..................##.....", ".#...######....########..", "######...######......###.",
                          "####.......####......###.", ".###........###.......###", ".###........###.......###",
                          ".###........###.......###", ".###........###.......###", ".###........###.......###",
                          ".###........###.......###"});
    EXPECT_EQ(name.Read(), "Gm");
}

TEST(PrintedChord, AMinusIsLowAndWide)
{
    const struct
    {
        int width, height;
        const char* name;
    } cases[] = {
        {20, 6, "A-"},
        {20, 36, "A*"}, // the bar of a 7, where its stroke has come off: only that bar is read
        {4, 1, "A"},    // a speck
    };
    for (const auto& test : cases) {
        NameOnPage name;
        name.Add({0, 20, 30, 60}, "A", true);
        // Centres the bar on y = 40, the middle of the root from 20 to 60. A height of 6 gives 37
        // to 43, which is a minus; 36 gives 22 to 58, nearly the height of the root; 1 gives a
        // single row that is dropped.
        const int top = 40 - test.height / 2;
        name.Add({32, top, 32 + test.width, top + test.height}, "-");
        EXPECT_EQ(name.Read(), test.name);
    }
}

/// The left end of its bar has come off, and nobody has read that.
TEST(PrintedChord, ASevenMayHaveLostItsTip)
{
    NameOnPage name;
    name.Add({0, 21, 31, 55}, "C", true);
    // The box starts at 48, but the bar painted below reaches left to 40. Those 8 pixels lie
    // between the characters, where they belong to no box, so the 7 can be told from a 1 only by
    // looking beyond the box.
    name.Add({48, 20, 62, 55}, "1").Guess = "7";
    int y = 20;
    for (const int left : {44, 43, 42, 41, 41, 41, 41, 40})
        name.Paint({left, y, 61, y + 1}), ++y;
    // The end of the bar hangs down one row further. y is not advanced here, so the stroke begins
    // in this same row, 28, and runs from x = 56 down to 50 at the foot.
    name.Paint({40, y, 44, y + 1});
    for (; y < 55; ++y) {
        const int left = 56 - (y - 28) / 4;
        name.Paint({left, y, left + 6, y + 1});
    }
    EXPECT_EQ(name.Read(), "C7");
}

/// The networks see its shape, not its size.
TEST(PrintedChord, AnApostropheAsTallAsItsRootIsASoftSevenOrNine)
{
    const struct
    {
        const char* name;
        std::vector<std::string_view> rows;
    } cases[] = {
        {"C7",
         {
             "........############....", "..#####################.", "########################",
             "########################", "########################", "#######################.",
             ".#####.....############.", "...........###########..", "...........##########...",
             "..........##########....", "..........##########....", ".........##########.....",
             "........###########.....", "........##########......", ".......##########.......",
             ".......##########.......", "......##########........", "......#########.........",
             "......########..........",
         }},
        {"C7", // a narrow one
         {
             "#############....", "################.", "#################", "#################", "#################",
             "......##########.", "......#########..", ".....##########..", ".....#########...", "....##########...",
             "....#########....", "...#########.....", "..##########.....", ".#########.......", ".#########.......",
             "#########........", "########.........", "########.........", "..###............",
         }},
        {"C9",
         {
             "......##########.#.......", "..###################....", "######################...",
             "#######################..", "##########..############.", "#########....###########.",
             "#########.....###########", "#########.....###########", "###########.#############",
             "########################.", "########################.", "#######################..",
             "....###################..", ".........#############...", "........############.....",
             "......############.......", "....#############........", "...############..........",
             "....######...............",
         }},
    };
    // The 19 rows make 38 pixels, the exact height of the C, and the width comes from the first
    // row, so the box fits the ink. What is read is an apostrophe in all three cases, so the ink
    // has to decide; the 9 differs from both sevens by its closed hole.
    for (const auto& test : cases) {
        NameOnPage name;
        name.Add({0, 20, 36, 58}, "C", true);
        name.Add({40, 20, 40 + int(test.rows[0].size()), 58}, "'");
        name.Paint({40, 20}, test.rows);
        EXPECT_EQ(name.Read(), test.name);
    }
}

/// Cut apart, the stroke looks like an l or a 1: a 71 is in no name, so InterpretChordSuffix knows what is meant.
TEST(PrintedChord, AFigureAndTheStrokeBehindItMayLookLikeOneLetter)
{
    NameOnPage name;
    name.Add({0, 22, 37, 60}, "A", true);
    // One box holds both the 7 and the stroke. They do not touch, but no upright cut parts them:
    // the bar of the 7 reaches column 24, while the foot of the slanting stroke begins at column
    // 23.
    name.Add({40, 20, 81, 64}, "V");
    name.Add({84, 22, 112, 60}, "E", true);
    name.Paint({40, 20}, {
                             ".....################....................", "..######################.................",
                             "#########################.............#..", "########################..........#######",
                             "########################.........########", "####..........#########..........########",
                             "..............#########.........#########", "..............########.........##########",
                             ".............########..........#########.", "............#########.........#########..",
                             "............########.........#########...", "...........########..........########....",
                             "..........#########.........#########....", "..........########.........#########.....",
                             ".........########..........#########.....", "........#########.........#########......",
                             "........########.........#########.......", ".......########..........#########.......",
                             ".......########.........#########........", "........#####..........#########.........",
                             ".......................########..........", "........................######...........",
                         });
    EXPECT_EQ(name.Read(), "A71E");
}

TEST(PrintedChord, TheNumberOfATripletIsNoPartOfIt)
{
    NameOnPage name;
    // The 3 is sure, as tall as the 7 and closer to it (52 to 58) than the 7 is to the root (20 to
    // 32). It has to be dropped all the same.
    for (const auto& [left, text] : {std::pair(0, "G"), {32, "7"}, {58, "3"}})
        name.Add({left, 20, left + 20, 50}, text, true);
    EXPECT_EQ(name.Read(), "G7");
}

TEST(PrintedChord, TheBracketOfAnEndingIsNoPartOfIt)
{
    NameOnPage name;
    // The line passes 15 pixels above the letters, and the first hook stands 23 behind the 7,
    // which ends at 95. The letters are sure, so their boxes may stay without ink; what is painted
    // must simply not be taken for more of the name.
    name.Paint({0, 10, 120, 11});
    for (const int x : {118, 125}) // its hook, and that of the next one
        name.Paint({x, 10, x + 2, 50});
    name.Add({40, 25, 68, 60}, "C", true);
    name.Add({73, 25, 95, 60}, "7", true);
    EXPECT_EQ(name.Read(), "C7");
}

TEST(PrintedChord, ATempoCloseBehindItIsNoPartOfIt)
{
    CCharRecognizer recognizer;
    SymbolList line;
    // Words are 24 pixels wide per character, so "C9" ends at 48 and "Medium" starts only 14
    // behind it. The other chords make it a line of names with a tempo among them.
    for (const auto& [left, text] : {std::pair(0, "C9"), {62, "Medium"}, {200, "slow"}, {600, "F9"}, {900, "Bb"}})
        line.push_back(
            {{left, 20, left + 24 * int(std::string_view(text).size()), 50}, text, {}, SymbolGroup::Recognized});
    SymbolResult root{{0, 20, 24, 50}, "C", {}, SymbolGroup::Recognized};
    SymbolResult nine{{26, 20, 48, 50}, "9", {}, SymbolGroup::Recognized};
    root.isSure = nine.isSure = true;
    // Only the characters of the first name are given one by one; the rest of the line exists as
    // whole words. The count of five shows that no neighbour was merged into it or lost.
    recognizer.results.symbols = {root, nine};
    recognizer.results.lines = {line};
    CompleteChordNames(recognizer);
    ASSERT_EQ(recognizer.results.lines[0].size(), 5U);
    EXPECT_STREQ(recognizer.results.lines[0][0].Recognized, "C9");
}

/// Alone in its line, a C looks like a small letter.
TEST(PrintedChord, MayStandAloneWithLettersThatTouch)
{
    CCharRecognizer recognizer;
    const SymbolResult root{{0, 20, 28, 50}, "c", {}, SymbolGroup::Recognized},
        letters{{30, 20, 96, 58}, "My", {}, SymbolGroup::Recognized},
        seven{{98, 20, 116, 50}, "7", {}, SymbolGroup::Recognized};
    // The line holds the word with a "*" for the unreadable middle, and the characters supply what
    // stands there: "My", which reaches down to 58 like a j while the others end at 50. The root
    // keeps its small c in the result.
    recognizer.results.symbols = {root, letters, seven};
    recognizer.results.lines = {{{{0, 20, 116, 58}, "c*7", {}, SymbolGroup::Recognized}}};
    CompleteChordNames(recognizer);
    EXPECT_STREQ(recognizer.results.lines[0][0].Recognized, "cMaj7");
}

/// In soft print, the networks see one letter there, such as a "w", or several that were cut apart anywhere.
TEST(PrintedChord, TheLettersOfMajMayTouch)
{
    const CRect dot(96, 20, 103, 26), footOfJ(90, 59, 103, 69), footOfBracket(36, 59, 43, 69);
    const struct
    {
        CRect foot;
        std::vector<std::pair<int, const char*>> glyphs; ///< where they end
        const char* name;
    } cases[] = {
        {footOfJ, {{107, "w"}}, "Cmaj7"},
        {footOfJ, {{76, "m"}, {90, "!"}, {107, "i"}}, "Cmaj7"},
        {footOfBracket, {{107, "w"}}, "Cw7"},
    };
    for (const auto& test : cases) {
        NameOnPage name;
        // Six upright strokes, from 36 to 96 in steps of 12, are joined by a bar at the top into
        // one piece. With the dot above the last stroke and a foot below it, the ink ends in a j.
        // With the foot below the first stroke instead, the "w" must stay, so the dot alone proves
        // nothing.
        for (int stroke = 36; stroke < 107; stroke += 12)
            name.Paint({stroke, 31, stroke + 7, 59});
        for (const CRect& ink : {CRect(36, 31, 103, 35), dot, test.foot})
            name.Paint(ink);
        name.Add({0, 20, 34, 58}, "C", true);
        int left = 36;
        for (const auto& [end, text] : test.glyphs)
            name.Add({std::exchange(left, end), 20, end, 69}, text);
        name.Add({109, 20, 133, 58}, "7", true);
        EXPECT_EQ(name.Read(), test.name);
    }
}

TEST(PrintedChord, TheSerifsOfItsRootAreNoLetterBeforeIt)
{
    // The root's box begins at 21 and spans 20 to 60, and the marks lie in its two topmost and two
    // lowest rows. At 18 they end right at the box and are its serifs; at 8 they end at 11, ten
    // pixels away, and count as something lost in front of it.
    for (const auto& [left, lacksStart] : {std::pair(18, false), std::pair(8, true)}) {
        CImage page(100, 100);
        for (int x = left; x < left + 3; ++x)
            for (const int y : {20, 21, 58, 59})
                page.SetPixel(x, y, true);
        CCharRecognizer recognizer;
        recognizer.SetReferenceImage(&page, 0, 0);
        const SymbolResult root{{21, 20, 50, 60}, "D", {}, SymbolGroup::Recognized};
        recognizer.results.symbols = {root};
        EXPECT_EQ(PrintedChord(root, recognizer).LacksStart(0), lacksStart) << left;
    }
}

TEST(PrintedChord, ThatTouchesAnotherOneIsStillTwo)
{
    // Lays the characters out 24 pixels apart, 20 wide, and sees to it that a "*" alone is unsure.
    // The word starts empty and grows with each merge. The two names far behind it fill the line
    // and have to come through unchanged, so the result also shows how many names there are.
    const auto namesIn = [](const std::string& text) {
        CCharRecognizer recognizer;
        SymbolResult word{{0, 0, 1, 1}, "", {}, SymbolGroup::Recognized};
        for (const char character : text) {
            const int left = 24 * int(recognizer.results.symbols.size());
            SymbolResult letter{{left, 20, left + 20, 50}, CString(character, 1), {}, SymbolGroup::Recognized};
            letter.isSure = character != '*';
            recognizer.results.symbols.push_back(letter);
            word.Merge(letter);
        }
        const SymbolResult second{{1000, 20, 1040, 50}, "Am", {}, SymbolGroup::Recognized},
            third{{1200, 20, 1240, 50}, "E7", {}, SymbolGroup::Recognized};
        recognizer.results.lines = {{word, second, third}};
        CompleteChordNames(recognizer);
        std::string names;
        for (const SymbolResult& name : recognizer.results.lines[0])
            names += name.Recognized.ToStdString() + " ";
        return names;
    };
    EXPECT_EQ(namesIn("Dm7*5C#6"), "Dm7*5 C#6 Am E7 ") << "a worn name does not take the other one with it";
    // The F behind the slash is a bass note and must not be split off as a name of its own, unlike
    // the C above.
    EXPECT_EQ(namesIn("C#m/F"), "C#m/F Am E7 ");
}

TEST(PrintedChord, IsNoWordThatHasARingForAnO)
{
    CCharRecognizer recognizer;
    // Chord names write a ring with a stroke through it as m7b5, so an o taken for that ring
    // leaves these four characters inside a word. With "s" before and "ng" behind it, they have to
    // become one o again.
    const SymbolResult word{{0, 0, 80, 30}, "sm7b5ng", {}, SymbolGroup::Recognized};
    recognizer.results.lines = {{word}};
    CompleteChordNames(recognizer);
    EXPECT_STREQ(recognizer.results.lines[0][0].Recognized, "song");
}

} // namespace
} // namespace vx

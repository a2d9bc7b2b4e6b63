/*
 * Feeds hand-made glyph boxes to the line assembler and to the overlay of neural readings, and
 * compares the text that comes out. In the assembler's tests, glyphs go into the results of a
 * fresh CCharRecognizer, a page is handed over where pixels matter, and Run() makes lines of them,
 * which TextOf() flattens to one string. The overlay's tests need no recognizer, as
 * MergeNeuralSymbols() and RemoveStrayPunctuation() change a SymbolList in place. Positions are
 * pixels with y growing downwards, and many numbers in the tests rest on the letter sizes that
 * SetLine() uses.
 */
#include "Recognition/ocr/OcrLineAssembler.h"
#include "ImageEditor/Image.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/NeuralOverlay.h"

#include <gtest/gtest.h>

#include <cstring>

namespace vx {
namespace {

/// Sets a line as the classifier would read it: each character has the box of its letter in the print and the text in
/// the same place of the reading. A "*" there is a rejected glyph.
void SetLine(SymbolList& symbols, const std::string& print, const std::string& reading, CPoint start)
{
    // The pen starts at the left end of the base line. Both strings are walked with the same
    // index, byte by byte, so the reading must be as long as the print, and a letter with an
    // umlaut has to be a code of one byte there.
    CPoint pen = start;
    for (size_t i = 0; i < print.size(); ++i) {
        const auto is = [&](const char* set) { return std::strchr(set, print[i]) != nullptr; };
        // Small letters reach 20 pixels above the base line, while capitals, figures and whatever
        // is not listed reach 30. With the base line at 100, an "a" starts at 80 and a "B" at 70.
        const int top = is("aceomnrsuvwxzgpqy") ? -20 : is("-") ? -12 : is(".,_") ? -4 : -30;
        // Tails end 10 pixels below the base line and a comma 5, while raised signs end above it.
        // With the base line at 100, a "p" goes from 80 to 110, a hyphen from 88 to 92 and an
        // apostrophe from 70 to 81.
        const int bottom = is("gjpqy") ? 10 : is(",") ? 5 : is("-") ? -8 : is("'`") ? (is("`") ? -26 : -19) : 0;
        const int width = is("iljI") ? 8 : is(".,'`") ? 7 : 18;
        // A space leaves no glyph but still moves the pen by 20, so letters of a word stand 2
        // pixels apart and words 22. It also means that an index into the symbols does not count
        // spaces.
        if (print[i] != ' ')
            symbols.push_back({{pen.x, pen.y + top, pen.x + width, pen.y + bottom},
                               CString(reading[i], 1),
                               {},
                               reading[i] == '*' ? SymbolGroup::Rejected : SymbolGroup::Recognized});
        pen.x += width + 2;
    }
}

// Puts "|" behind the last word of a line and a space behind the others, so that a wrong break
// between lines shows as well as one between words. Results without lines give an empty string.
std::string TextOf(const OcrResults& results)
{
    std::string text;
    for (const LineResult& line : results.lines)
        for (const SymbolResult& word : line)
            text += word.Recognized.ToStdString() + (&word == &line.back() ? "|" : " ");
    return text;
}

TEST(OcrLineAssembler, CorrectsCharactersByTheirLineAndCutsWords)
{
    // The print decides on the boxes and the reading on the text. In the first case the "s" of
    // "sun" has the box of an "S", 30 pixels high where small letters have 20, and this brings the
    // capital back.
    const struct
    {
        // One reading is written as two literals, because the escape \x9F would otherwise take the
        // figures "11" behind it as more hexadecimal digits.
        const char *print, *reading, *words;
    } cases[] = {
        {"the Sun over Peru", "the sun over peru", "the Sun over Peru|"},
        {"Cmaj7 Am C", "cmaj7 Am c", "Cmaj7 Am C|"},
        {"hea - ven _ on", "hea - ven - on", "hea - ven _ on|"},
        {"sing, it's done.", "sing' it's done.", "sing, it's done.|"},
        {"the ` end", "the . end", "the end|"},
        {"Bar 20 II all l", "Bar 2o Il all l", "Bar 20 II all l|"},
        {"Al - len", "Al - len", "Al - len|"},
        {"bril - liant pal", "bri1 - liant pa1", "bril - liant pal|"},
        {"been.As we", "been.As we", "been. As we|"},
        {"sang, ,,du bist", "sang, ,,du bist", "sang, \"du bist|"},
        {"sang,,,du bist", "sang,,,du bist", "sang, \"du bist|"}, // the mark stands as close as the comma
        {"sa - lzt", "sa - Izt", "sa - lzt|"},
        {"all the birds", "aIl the birds", "all the birds|"},
        {"Op.9 of Corn", "op.9 of corn", "Op.9 of Corn|"},
        {"the wide ocean", "the *ide oc*an", "the @ide oc@an|"},
        {"he's ''No, no,'' one", "he's '*No, no,'' one", "he's \"No, no,\" one|"}, // straight quotation marks
        {"Muller early, 1st",
         "M\x9F"
         "11er ear1y, 1st",
         "Müller early, 1st|"}, // a one among letters is a stroke
        {"den Haus o Flub", "den H\x8Aus \x9A Flu\xA7", "den Häus ö Fluß|"},
        {"8-----stretto", "8-----stretto", "8----- stretto|"}, // the line of an octave
        {". - - .", ". - - .", ""},
    };
    // Lines stay in the results after Run(), so a shared recognizer would carry the text of one
    // case into the next.
    for (const auto& test : cases) {
        CCharRecognizer recognizer;
        SetLine(recognizer.results.symbols, test.print, test.reading, {50, 100});
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), test.words);
    }
}

/// In large print, its arch rises above the first stroke.
TEST(OcrLineAssembler, AnMWhoseFirstStrokeHasComeOffIsOneInTheNameOfAChord)
{
    // The "G" ends at 68. The stroke goes from 72 to 78 and the arch from 78 to 100, so their
    // boxes touch, and the arch starts at 80, 2 pixels higher than the stroke. Only as one letter
    // do they make the "m" of the chord.
    CImage page(200, 140);
    CCharRecognizer recognizer;
    recognizer.SetReferenceImage(&page, 0, 0);
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "G", "G", {50, 100});
    symbols.push_back({{72, 82, 78, 100}, "l", {}, SymbolGroup::Recognized});
    symbols.push_back({{78, 80, 100, 100}, "n", {}, SymbolGroup::Recognized});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "Gm|");
}

/// It stands right before the syllable of its note, and reaches higher than the letters.
TEST(OcrLineAssembler, TheDynamicOfASingerIsNoLetterOfHisWords)
{
    // The "f" ends 2 pixels before the "o" either way, so its height has to decide. From 70 it is
    // 30 pixels high, like other tall letters, and completes "for". From 52 it is 48 pixels high
    // and gets a line of its own behind that of the words.
    for (const bool isDynamic : {true, false}) {
        CCharRecognizer recognizer;
        SymbolList& symbols = recognizer.results.symbols;
        symbols.push_back({{50, isDynamic ? 52 : 70, 80, 100}, "f", {}, SymbolGroup::Recognized});
        SetLine(symbols, "or He had told", "or He had told", {82, 100});
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), isDynamic ? "or He had told|f|" : "for He had told|");
    }
}

TEST(OcrLineAssembler, SyllablesFarApartDoNotJoinTheWordsThatStandCloser)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    // "Men" ends at 108, "sch" at 358, "kann" at 443 and "sie" at 748, which makes gaps of 192, 7,
    // 257 and 252 pixels. The 7 before "kann" must still part two words, however small it is
    // beside the others.
    for (const auto& [word, left] : {std::pair("Men", 50), {"sch", 300}, {"kann", 365}, {"sie", 700}, {"se,", 1000}})
        SetLine(symbols, word, word, {left, 100});
    SetLine(symbols, "und", "und", {1051, 100}); // behind a comma, a narrow gap will do
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "Men sch kann sie se, und|");
}

TEST(OcrLineAssembler, SyllablesThatStandCloserThanOtherWordsAreOneWord)
{
    constexpr int Syllables = 7, Words = 60; // pixels between them
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    int x = 50;
    // The number is the gap behind its word: "the" ends at 108, so "hid" starts at 168, and "den"
    // follows 7 pixels behind "hid". The gap between "winds" and "have" is the same 7, so distance
    // alone cannot be what joins "hidden".
    for (const auto& [word, gap] :
         {std::pair("the", Words), {"hid", Syllables}, {"den", Words}, {"winds", Syllables}, {"have", 0}}) {
        SetLine(symbols, word, word, {x, 100});
        // Taken from the edge of the last glyph, since the pen inside SetLine() is already 2
        // pixels further and would widen the gap.
        x = symbols.back().rect.right + gap;
    }
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "the hidden winds have|") << "no word is made of the last two";
}

TEST(OcrLineAssembler, ReadsPunctuationThatIsHardlyMoreThanASpeck)
{
    CImage page(400, 100);
    CCharRecognizer recognizer;
    recognizer.SetReferenceImage(&page, 0, 0);
    SymbolList& symbols = recognizer.results.symbols;
    // The apostrophe is a rejected glyph here. The full stop that is expected behind "on" is
    // missing from both strings, because it will be on the page alone.
    SetLine(symbols, "'en on  ma", "*en on  ma", {50, 100});
    for (SymbolResult& symbol : symbols) {
        // Halving the four sides moves the base line from 100 to 50 and makes small letters 10
        // pixels high, so that a point has only a few pixels left.
        for (int32_t* side : {&symbol.rect.left, &symbol.rect.top, &symbol.rect.right, &symbol.rect.bottom})
            *side /= 2; // small print
        symbol.countBlack = 1;
    }
    // Spaces have no glyph, so index 4 is the "n" of "on". Its right edge is 157 / 2 = 78, which
    // puts the point at 81. The last "a" ends at 118, and the stroke begins at 121.
    const int pointLeft = symbols[4].rect.right + 3, strokeLeft = symbols.back().rect.right + 3;
    // The upper part of the "!" is a glyph that ends at 44. Its dot is none: it is painted in rows
    // 48 and 49 and has to be found on the page, or the stroke would stay an "l".
    symbols.push_back({{strokeLeft, 35, strokeLeft + 3, 44}, "l", {}, SymbolGroup::Recognized});
    symbols.back().countBlack = 1;
    // Paints both dots at once. The point gets 3 columns, and the dot below the stroke 2, as
    // std::min puts the third column onto the second.
    for (int x = 0; x < 3; ++x)
        for (int y = 48; y < 50; ++y) {
            page.SetPixel(pointLeft + x, y, true);
            page.SetPixel(strokeLeft + std::min(x, 1), y, true);
        }
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "'en on. ma!|");
}

/// A thin stroke between "ha" and "me", which begins 26 pixels behind it. Small letters reach from 80 to 100.
TEST(OcrLineAssembler, AHyphenOfOneRowIsNoSpeck)
{
    // The "a" ends at 88 and the "m" begins at 116. A stroke of 8 pixels in row 91, near the
    // middle of the small letters, is a hyphen, and the word it stands closer to gets it. A stroke
    // of 2 pixels is none, nor is one in row 82 or 99, close to their top or foot.
    const struct
    {
        int left, right, row;
        const char* text;
    } cases[] = {
        {98, 106, 91, "ha- me|"}, {108, 116, 91, "ha -me|"}, // touches the "m"
        {98, 100, 91, "ha me|"},  {98, 106, 82, "ha me|"},   {98, 106, 99, "ha me|"},
    };
    for (const auto& test : cases) {
        CImage page(200, 140);
        CCharRecognizer recognizer;
        recognizer.SetReferenceImage(&page, 0, 0);
        SetLine(recognizer.results.symbols, "ha", "ha", {50, 100});
        SetLine(recognizer.results.symbols, "me", "me", {116, 100});
        // Painted after the page was handed over by its address, so the test relies on the
        // assembler looking at the page itself and not at a copy made before.
        SetImageBits(page.GetImage(), test.left, test.row, test.right - test.left, 1, true);
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), test.text) << test.left << " " << test.row;
    }
}

/// Their last letters stand 5 pixels apart, and small ones are 20 pixels high.
TEST(OcrLineAssembler, TwoKnownWordsThatStandCloseAreTwoIfTheyAreNoThird)
{
    // The gap is the same 5 pixels in each case, where letters of one word stand 2 apart, so the
    // text has to decide: "out" and "standing" make a word and are joined, "kroch" and "auf" make
    // none and stay two. A hyphen before the first part does not prevent it, as "- nun" and "gen"
    // become "- nungen".
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"kroch", "auf", "kroch auf|"},
        {"out", "standing", "outstanding|"},
        {"al", "so", "also|"},
        {"s", "auf", "sauf|"},
        {"- ic", "frizzed", "- ic frizzed|"},
        {"- nun", "gen", "- nungen|"},
        {"im - mer", "wan -", "im - mer wan -|"},
        {"auf", "ge - sun - gen", "auf ge - sun - gen|"}};
    for (const auto& [first, second, words] : cases) {
        CCharRecognizer recognizer;
        SymbolList& symbols = recognizer.results.symbols;
        SetLine(symbols, first, first, {50, 100});
        SetLine(symbols, second, second, {symbols.back().rect.right + 5, 100});
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), words);
    }
}

/// Three strokes from 80 to 100 with a bar above or below the first two and above the last two. An "m" has them at
/// equal distances.
TEST(OcrLineAssembler, LettersThatTouchAreNoM)
{
    // Strokes at 50, 58 and 66 are 8 pixels apart, as in an "m". With 61 and 67 the distances are
    // 11 and 6, which leaves the first stroke to an "r" and the closer two to an "n". The last
    // case has the distances of the "m" again, so only the bar at the foot can tell that a "u" is
    // in it.
    const struct
    {
        int second, third;
        bool isClosedBelow;
        const char* text;
    } cases[] = {{58, 66, false, "eme|"}, {61, 67, false, "erne|"}, {58, 66, true, "eure|"}};
    for (const auto& test : cases) {
        CImage page(200, 140);
        CCharRecognizer recognizer;
        recognizer.SetReferenceImage(&page, 0, 0);
        for (const int x : {50, test.second, test.third})
            SetImageBits(page.GetImage(), x, 80, 2, 20, true);
        // The bar is 2 pixels high, in rows 98 and 99 at the foot or 80 and 81 at the top. Only
        // this one changes sides, while the next one stays at the top.
        SetImageBits(page.GetImage(), 50, test.isClosedBelow ? 98 : 80, test.second - 50, 2, true);
        SetImageBits(page.GetImage(), test.second, 80, test.third - test.second, 2, true);
        SymbolList& symbols = recognizer.results.symbols;
        SetLine(symbols, "e", "e", {28, 100});
        // The classifier says "m" in each case, and the box ends with the last stroke. The "e" on
        // either side keeps 4 pixels away from it, so that it takes no part in the cut.
        symbols.push_back({{50, 80, test.third + 2, 100}, "m", {}, SymbolGroup::Recognized});
        SetLine(symbols, "e", "e", {test.third + 6, 100});
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), test.text);
    }
}

/// Four stems, of which an arch may join the two in the middle
TEST(OcrLineAssembler, TwoLettersThatTouchAreRAndMWhereAnArchJoinsThem)
{
    // With the arch, the bar runs from 59 to 79 over the last three stems and leaves the first one
    // to an "r". Without it, the bar runs from 50 to 61 and joins just the first two, which are an
    // "n" already.
    for (const bool hasArch : {false, true}) {
        CImage page(200, 140);
        CCharRecognizer recognizer;
        recognizer.SetReferenceImage(&page, 0, 0);
        for (const int x : {50, 59, 68, 77})
            SetImageBits(page.GetImage(), x, 80, 2, 20, true);
        SetImageBits(page.GetImage(), hasArch ? 59 : 50, 80, hasArch ? 20 : 11, 2, true);
        SymbolList& symbols = recognizer.results.symbols;
        SetLine(symbols, "wa", "wa", {8, 100});
        // The boxes are the same in both cases and meet at 64, between the second stem and the
        // third. The classifier's cut is thus wrong for "rm", and only the bar on the page can
        // show it.
        symbols.push_back({{50, 80, 64, 100}, "n", {}, SymbolGroup::Recognized});
        symbols.push_back({{64, 80, 79, 100}, "n", {}, SymbolGroup::Recognized});
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), hasArch ? "warm|" : "wann|");
    }
}

TEST(OcrLineAssembler, TheFrenchOeIsOneLetterWhereItsPartsTouch)
{
    // SetLine() ends the "o" at 88 and begins the "e" at 90. A gap of 2 therefore leaves the box
    // as it was, and a gap of 0 widens the "o" until both boxes meet.
    for (const int gap : {0, 2}) {
        CCharRecognizer recognizer;
        SymbolList& symbols = recognizer.results.symbols;
        SetLine(symbols, "coeur", "coeur", {50, 100});
        symbols[1].rect.right = symbols[2].rect.left - gap;
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), gap == 0 ? "cœur|" : "coeur|");
    }
}

TEST(OcrLineAssembler, LettersThatArePrintedAsOneAreNoneThatNoWordHasThere)
{
    // The "Q" and the "e" behind it are replaced together, so the five glyphs of "sQeur" become
    // four letters. At the start of "Qeuf" the result is a capital. "Queue" is a word as it stands
    // and must keep its "Q".
    const std::pair<std::string, const char*> cases[] = {{"sQeur", "sœur|"}, {"Qeuf", "Œuf|"}, {"Queue", "Queue|"}};
    for (const auto& [reading, text] : cases) {
        CCharRecognizer recognizer;
        SetLine(recognizer.results.symbols, reading, reading, {50, 100});
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), text);
    }
    // On its own, "ßower" has to become "flower", with two letters for one glyph. Behind "Stra -"
    // it is a later syllable of a word, where an "ß" can stand, and nothing may change.
    for (const bool isSyllable : {false, true}) {
        CCharRecognizer recognizer;
        SymbolList& symbols = recognizer.results.symbols;
        SetLine(symbols, "Stra - bower", "Stra - Bower", {50, 100});
        // The four letters of "Stra" and the hyphen come first, so index 5 is the "B". Erasing
        // those five leaves the rest alone without moving it.
        symbols[5].Recognized = "ß";
        if (!isSyllable)
            symbols.erase(symbols.begin(), symbols.begin() + 5);
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), isSyllable ? "Stra - ßower|" : "flower|");
    }
}

TEST(OcrLineAssembler, ARaisedSmallAClosesAPhrase)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "hier", "hier", {50, 100});
    const int right = symbols.back().rect.right;
    // The "a" is 14 pixels high and ends at 84, which is 16 above the base line, where an ordinary
    // one would go from 80 to 100. The comma from 96 to 105 is where SetLine() would put it, and
    // must not be drawn into the quotation mark.
    symbols.push_back({{right + 2, 70, right + 18, 84}, "a", {}, SymbolGroup::Recognized});
    symbols.push_back({{right + 21, 96, right + 28, 105}, ",", {}, SymbolGroup::Recognized});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "hier\",|");
}

/// Two strokes of a quotation mark are read as anything, but they stand beside letters as no figure does.
TEST(OcrLineAssembler, CurvedStrokesAroundAPhraseAreQuotationMarks)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    const auto add = [&](CRect box, const char* text) {
        symbols.push_back({box, text, {}, text[0] == '*' ? SymbolGroup::Rejected : SymbolGroup::Recognized});
    };
    // The opening strokes go from 95 to 105 and hang below the base line, while the closing ones
    // further down stand from 70 to 80, level with the top of the capital. The last glyph is low
    // again, but it is a single one, and so a comma.
    add({40, 95, 45, 105}, "*");
    add({47, 95, 52, 105}, "'");
    SetLine(symbols, "Ruh", "Ruh", {55, 100});
    // Only the letters become sure. The opening strokes have the indices 0 and 1 and are skipped,
    // and the closing ones are added after this loop, so that their readings can still be
    // replaced.
    for (size_t i = 2; i < symbols.size(); ++i)
        symbols[i].isSure = true;
    const int right = symbols.back().rect.right;
    add({right + 2, 70, right + 8, 80}, "4");
    add({right + 10, 70, right + 16, 80}, "*");
    add({right + 18, 96, right + 23, 105}, "'");
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "\"Ruh\",|");
}

/// The "ü" and the "l" of "Müller", once read as one letter and once as three
TEST(OcrLineAssembler, TwoDotsCutAnUmlautOffTheLetterThatItTouches)
{
    CImage page(300, 140);
    const auto paint = [&](int x, int y, int width, int height) {
        SetImageBits(page.GetImage(), x, y, width, height, true);
    };
    // The two stems of the "ü", which get a dot each in rows 72 to 75 and are closed at the foot
    // by the bar in rows 97 to 99.
    for (const int x : {72, 84})
        paint(x, 80, 4, 20);
    for (const int x : {73, 83})
        paint(x, 72, 4, 4);
    paint(72, 97, 16, 3);
    // The "l" begins at 88, just where the right stem of the "ü" ends, so that no empty column
    // parts the two letters. It starts at 66, higher than the dots.
    paint(88, 66, 4, 34);
    for (const bool isReadAsTwo : {false, true}) {
        CCharRecognizer recognizer;
        recognizer.SetReferenceImage(&page, 0, 0);
        SymbolList& symbols = recognizer.results.symbols;
        SetLine(symbols, "e", "e", {50, 100});
        // The page is the same for both readings, and so is the text expected. The three glyphs
        // cut the "ü" between its stems at 80, while the single one spans everything from 72 to
        // 92.
        if (isReadAsTwo) {
            symbols.push_back({{72, 72, 80, 100}, "i", {}, SymbolGroup::Recognized});
            symbols.push_back({{80, 72, 88, 100}, "i", {}, SymbolGroup::Recognized});
            symbols.push_back({{88, 66, 92, 100}, "l", {}, SymbolGroup::Recognized});
        }
        else {
            symbols.push_back({{72, 66, 92, 100}, "d", {}, SymbolGroup::Recognized});
        }
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), "eül|");
    }
}

TEST(OcrLineAssembler, AnApostropheAboveAPointIsAnotherSign)
{
    // The apostrophe ends at 86 either way, and the point is only on the page, in rows 96 to 99.
    // With a height of 18 the stroke starts at 68, a little above the capitals' 70, and makes a
    // "!". With 6 it starts at 80, level with the small letters, and makes a ":".
    for (const int height : {18, 6}) {
        CImage page(200, 140);
        CCharRecognizer recognizer;
        recognizer.SetReferenceImage(&page, 0, 0);
        SymbolList& symbols = recognizer.results.symbols;
        SetLine(symbols, "man", "man", {50, 100});
        symbols.push_back({{112, 86 - height, 116, 86}, "'", {}, SymbolGroup::Recognized});
        SetImageBits(page.GetImage(), 112, 96, 4, 4, true);
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), height == 18 ? "man!|" : "man:|");
    }
}

TEST(OcrLineAssembler, TheBowOfAQuestionMarkMayHaveLostItsEnd)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "Wind", "wind", {50, 100});
    const int right = symbols.back().rect.right;
    // The piece is 2 pixels wide and 6 high, and ends one pixel before the "?", beside its upper
    // part. It has to vanish: kept, it would show as a sign between the word and the question
    // mark.
    symbols.push_back({{right + 2, 71, right + 4, 77}, "*", {}, SymbolGroup::Rejected});
    symbols.push_back({{right + 5, 70, right + 14, 100}, "?", {}, SymbolGroup::Recognized});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "Wind?|");
}

/// The first "a" has not yet lost the dots above it, which make it as tall as a capital.
TEST(OcrLineAssembler, ALetterIsMeasuredByThoseThatAreSure)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "so wahr man", "so wahr man", {50, 100});
    for (SymbolResult& symbol : symbols)
        symbol.isSure = true;
    // Index 3 is the "a" of "wahr". It is now 29 pixels high, one less than a capital, but the
    // sure letters around it show that small ones have 20 and tall ones 30. As it is not sure
    // itself, it must not count for that measure.
    symbols[3].rect.top = 71;
    symbols[3].isSure = false;
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "so wahr man|");
}

TEST(OcrLineAssembler, AnOIsNoCapitalD)
{
    // The "D" in "lDve" has the box of an "o", 20 pixels high, while that of "Dan" has the 30 of a
    // capital. The second one guards against a correction that would replace the letter wherever
    // it stands.
    CCharRecognizer recognizer;
    SetLine(recognizer.results.symbols, "love Dan", "lDve Dan", {50, 100});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "love Dan|");
}

TEST(OcrLineAssembler, ASmallGlyphThatHangsBelowTheLineIsAComma)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "on", "on", {50, 100});
    // The glyph is 9 pixels high and goes 4 below the base line, one row higher than a comma of
    // SetLine(). Nothing was read in it, so its place and size must suffice.
    symbols.push_back({{92, 95, 99, 104}, "*", {}, SymbolGroup::Rejected});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "on,|");
}

TEST(OcrLineAssembler, AWordWhoseLettersAllTouchIsLeftToAnotherReader)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "do", "do", {50, 100});
    // The glyph is 32 pixels wide, where a letter has 18. The comma starts 2 pixels behind it and
    // goes with it: it is missing from the line, and the box of the unread word reaches to 181 and
    // 105, which are the comma's right and lower edges.
    symbols.push_back({{140, 70, 172, 100}, "*", {}, SymbolGroup::Rejected});
    SetLine(symbols, ", long", ", long", {174, 100});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "do long|");
    // An assertion and no expectation, because the next line takes the first element.
    ASSERT_EQ(recognizer.results.unreadWords.size(), 1u);
    EXPECT_EQ(recognizer.results.unreadWords[0].rect, CRect(140, 70, 181, 105));
}

TEST(OcrLineAssembler, TallStrokesAndShortTailsBelongToTheirOwnLine)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    // The base lines are only 14 pixels apart, and the rows overlap: "ad" goes down to 86, and the
    // "l" of "lebt" starts at 70. The tail from 92 to 102 reaches just 2 pixels below its line,
    // but has to become the comma of the word right before it.
    SetLine(symbols, "ad", "ad", {50, 86});
    SetLine(symbols, "lebt", "lebt", {400, 100}); // only its first letter reaches up to the other line
    const int right = symbols.back().rect.right;
    symbols.push_back({{right + 2, 92, right + 9, 102}, "'", {}, SymbolGroup::Recognized});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "ad|lebt,|");
}

/// Without its sign, a chord would be another one, which is valid too.
TEST(OcrLineAssembler, AnUnreadSignOfAChordLeavesItsMarkBehindASmallNumber)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    // The figures are 16 pixels high and the "G" 30, on the same base line. The rejected glyph
    // goes from 66 to 106, beyond the "G" at both ends. The "$" keeps its place between root and
    // number, so that the chord is not taken for a plain "G7".
    for (int i = 0; i < 3; ++i)
        symbols.push_back({{50 + 12 * i, 84, 60 + 12 * i, 100}, "2", {}, SymbolGroup::Recognized});
    symbols.push_back({{150, 70, 168, 100}, "G", {}, SymbolGroup::Recognized});
    symbols.push_back({{170, 66, 186, 106}, "*", {}, SymbolGroup::Rejected});
    symbols.push_back({{188, 70, 206, 100}, "7", {}, SymbolGroup::Recognized});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "222 G$7|");
}

TEST(OcrLineAssembler, NoSignOfAChordGetsLostBetweenItsRootAndTheRest)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "G", "G", {50, 100});
    symbols.push_back({{72, 76, 84, 82}, "*", {}, SymbolGroup::Rejected}); // the bars of a sharp without its strokes
    // Both pieces have the columns 72 to 84, one in rows 76 to 82 and the other in rows 88 to 94.
    // Though one was rejected and the other read as a hyphen, they must become a single "#"
    // between the "G" and the "m".
    symbols.push_back({{72, 88, 84, 94}, "-", {}, SymbolGroup::Recognized});
    SetLine(symbols, "m", "m", {88, 100});
    SetLine(symbols, "F", "F", {300, 100});
    // Here nothing tells which sign it was, so a "@" has to hold its place behind the "F".
    symbols.push_back({{320, 66, 332, 78}, "*", {}, SymbolGroup::Rejected}); // raised
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "G#m F@|");
}

TEST(OcrLineAssembler, TakesTheGuessesOfTheNetworksBesideLetters)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "Allegro molto . 4 . x", "*8legro m*lto . 4 . *", {50, 100});
    // The "8" gets the guess "l" and becomes it, as letters stand beside it. The "4" is offered an
    // "A" but stands between two points and stays a figure, and the last glyph is dropped with the
    // points in spite of its "x".
    for (SymbolResult& symbol : symbols)
        symbol.Guess = symbol.Recognized == "8" ? "l" : symbol.Recognized == "4" ? "A" : "";
    symbols.front().Guess = "A";
    // The search starts behind the first glyph, which is rejected as well and has its guess
    // already. It finds the "*" of "m*lto".
    std::find_if(symbols.begin() + 1, symbols.end(), [](auto& symbol) { return symbol.IsRejected(); })->Guess = "o";
    symbols.back().Guess = "x";
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "Allegro molto 4|");
}

TEST(OcrLineAssembler, ARaisedNumberBelongsToTheChordBeforeItAndNotToOthersAsHigh)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "C", "C", {50, 100});
    // This "7" ends at 78, 22 pixels above the base line, and shares most of its rows with the one
    // of "Bm". Joined by height, the two would make a line of their own. They stand only 2 pixels
    // and 1 pixel behind their chords, and that has to count for more.
    symbols.push_back({{70, 58, 82, 78}, "7", {}, SymbolGroup::Recognized});
    SetLine(symbols, "Bm", "Bm", {300, 100});
    symbols.push_back({{339, 56, 351, 76}, "7", {}, SymbolGroup::Recognized});
    SetLine(symbols, "F", "F", {600, 100});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "C7 Bm7 F|");
}

TEST(OcrLineAssembler, ManyRaisedNumbersDoNotMakeTheCapitalsOfAChordLower)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "G", "G", {50, 100});
    symbols.push_back({{70, 70, 82, 82}, "2", {}, SymbolGroup::Recognized});
    // Six chords whose "7" starts at 62, 8 pixels above the top of the "G" at 70. If these figures
    // set the height of the tall letters, a "G" of 30 pixels would seem too low for a capital, and
    // the chord at the end must still be "Gm7".
    for (int x = 200; x < 800; x += 100) {
        SetLine(symbols, "G", "G", {x, 100});
        symbols.push_back({{x + 20, 62, x + 32, 84}, "7", {}, SymbolGroup::Recognized});
    }
    SetLine(symbols, "Gm", "Gm", {900, 100});
    symbols.push_back({{939, 58, 951, 80}, "7", {}, SymbolGroup::Recognized});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "G2 G7 G7 G7 G7 G7 G7 Gm7|");
}

TEST(OcrLineAssembler, ARaisedNumberDoesNotLeadFromAChordToTheHeadingAboveIt)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    SetLine(symbols, "G", "G", {50, 100});
    symbols.push_back({{69, 55, 75, 100}, "%", {}, SymbolGroup::Recognized}); // taller than the letters
    SetLine(symbols, "D", "D", {300, 100});
    symbols.push_back({{320, 55, 332, 79}, "7", {}, SymbolGroup::Recognized});
    // The heading has its base line at 50, but the tail of its "y" reaches down to 60, while the
    // "7" of the chord starts at 55. It also begins only 6 pixels to the right of that "7". The
    // "F" stands below the heading and must still be found as the next chord.
    SetLine(symbols, "Arr. by me", "Arr. by me", {338, 50});
    SetLine(symbols, "F", "F", {400, 100});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "Arr. by me|G% D7 F|");
}

TEST(OcrLineAssembler, APointAboveAnotherOrAboveACommaIsPartOfASign)
{
    for (const auto& [lower, text] : {std::pair(".", "one: two|"), {"'", "one; two|"}}) {
        CCharRecognizer recognizer;
        SymbolList& symbols = recognizer.results.symbols;
        SetLine(symbols, "one", "one", {50, 100});
        symbols.push_back({{111, 80, 115, 84}, ".", {}, SymbolGroup::Recognized});
        // Both signs share the columns 111 to 115. The lower one ends on the base line for a ":"
        // and 6 pixels below it for a ";". In the second case it was read as an apostrophe, so its
        // place has to overrule its text.
        symbols.push_back({{111, 96, 115, lower[0] == '.' ? 100 : 106}, lower, {}, SymbolGroup::Recognized});
        SetLine(symbols, "two", "two", {125, 100});
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), text);
    }
}

TEST(OcrLineAssembler, AFigureInsideAWordWasALigature)
{
    CCharRecognizer recognizer;
    SymbolList& symbols = recognizer.results.symbols;
    // The print has an "i" where the reading has a space, so a glyph with a blank text is made
    // there, which is taken out below.
    SetLine(symbols, "field C6", "6 eld C6", {50, 100});
    // The "6" behind the "C" gets the same alternative and must remain a figure, so it is the
    // letters beside the first "6" that have to decide for "fi".
    for (SymbolResult& symbol : symbols)
        if (symbol.Recognized == "6")
            symbol.Alternative = "fi";
    symbols.erase(symbols.begin() + 1);
    // The "i" was 8 pixels wide and stood 2 behind the "f". With these 10, the box goes from 50 to
    // 78 and covers both letters, as the print of a ligature does.
    symbols.front().rect.right += 10;
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(TextOf(recognizer.results), "field C6|");
}

/// The letter is 20 pixels wide, and as high.
TEST(OcrLineAssembler, WhatStandsAboveALetterIsReadWithIt)
{
    // The slope of the pieces tells the accent: going down to the right they make "ù", going down
    // to the left "é". Two dots over an "i" make "ï", but a single one is its own and changes
    // nothing. A dot over the right half of an "n" shows that it was an "r" and an "i".
    const struct
    {
        char letter;
        std::vector<CRect> marks; // with the letter's top at 40
        const char* text;
    } cases[] = {
        {'u', {}, "eue|"},
        {'u', {{14, 30, 18, 33}, {16, 33, 20, 36}}, "eùe|"},
        {'e', {{16, 30, 20, 33}, {14, 33, 18, 36}}, "eée|"},
        {'a', {{12, 31, 16, 35}, {22, 31, 26, 35}}, "eäe|"},
        {'i', {{16, 33, 18, 35}, {18, 31, 22, 33}, {22, 33, 24, 35}}, "eîe|"},
        {'i', {{12, 31, 16, 35}, {22, 31, 26, 35}}, "eïe|"},
        {'i', {{18, 31, 22, 35}}, "eie|"},
        {'n', {{24, 31, 28, 35}}, "erie|"},
        {'n', {{24, 32, 27, 35}}, "ene|"},                  // a speck
        {'n', {{20, 10, 24, 14}}, "ene|"},                  // the full stop of the verse above
        {'n', {{26, 30, 29, 34}, {29, 0, 32, 34}}, "ene|"}, // a part of its neighbour
    };
    for (const auto& test : cases) {
        CImage page(60, 80);
        for (const CRect& mark : test.marks)
            SetImageBits(page.GetImage(), mark.left, mark.top, mark.Width(), mark.Height(), true);
        CCharRecognizer recognizer;
        // The page begins at 100, so the letter in the middle, from 110 to 130, has the columns 10
        // to 30 in which the marks are given.
        recognizer.SetReferenceImage(&page, 100, 0);
        // Boxes of 20 pixels, 22 apart. The "e" on the right begins at column 32 of the page,
        // where the tall stroke of the last case ends, which is why its small piece is no dot of
        // the "n".
        for (int i = 0; i < 3; ++i)
            recognizer.results.symbols.push_back({{88 + 22 * i, 40, 108 + 22 * i, 60},
                                                  i == 1 ? CString(test.letter, 1) : CString("e"),
                                                  {},
                                                  SymbolGroup::Recognized});
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), test.text);
    }
}

TEST(OcrLineAssembler, ADotTellsTheIThatTouchesAnotherLetter)
{
    // The dot is counted from the left edge of the first letter, and each letter is 20 wide. At 2
    // it stands over the first stroke of the "u", which becomes an "i" and leaves its other stroke
    // to the "n", making an "m". At 8 it is over neither stroke. 35 is near the right edge of the
    // second letter, and 60 is past both.
    const struct
    {
        const char* read;
        int dot; ///< where it begins
        const char* text;
    } cases[] = {{"un", 2, "im|"}, {"un", 8, "un|"}, {"nu", 35, "mi|"}, {"hs", 13, "lis|"}, {"hs", 60, "hs|"}};
    for (const auto& test : cases) {
        CImage page(120, 80);
        SetImageBits(page.GetImage(), 10 + test.dot, 31, 4, 4, true);
        // Paints the stem of the "h" from row 28 to the foot. With a dot further right, the stem
        // is an "l" of its own and the rest of the letter an "i".
        if (test.read[0] == 'h')
            SetImageBits(page.GetImage(), 10, 28, 3, 32, true);
        CCharRecognizer recognizer;
        recognizer.SetReferenceImage(&page, 100, 0);
        for (int i = 0; test.read[i] != 0; ++i)
            recognizer.results.symbols.push_back({{110 + 20 * i, test.read[i] == 'h' ? 28 : 40, 130 + 20 * i, 60},
                                                  CString(test.read[i], 1),
                                                  {},
                                                  SymbolGroup::Recognized});
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), test.text);
    }
}

TEST(OcrLineAssembler, AStrokeAboveTheFullStopMakesAnExclamationMark)
{
    for (const int top : {42, 62}) { // as high as capitals, and a speck
        CImage page(80, 90);
        // The stroke ends at 64 and leaves two rows free above the full stop. It is on the page
        // only, not among the symbols. From 42 it is 22 pixels high, from 62 just 2.
        SetImageBits(page.GetImage(), 64, top, 4, 64 - top, true);
        CCharRecognizer recognizer;
        recognizer.SetReferenceImage(&page, 0, 0);
        SetLine(recognizer.results.symbols, "Mal", "Mal", {15, 70});
        recognizer.results.symbols.push_back({{64, 66, 68, 70}, ".", {}, SymbolGroup::Recognized});
        COcrLineAssembler(recognizer).Run();
        EXPECT_EQ(TextOf(recognizer.results), top == 42 ? "Mal!|" : "Mal.|");
    }
}

TEST(OcrLineAssembler, KeepsVersesApartAndMakesNoWordTwice)
{
    CCharRecognizer recognizer;
    // The lower verse is added first, so the order of the lines has to come from their places.
    // Tails of the upper verse end at 110, and tall letters of the lower one begin at 115, which
    // leaves only 5 rows between them.
    SetLine(recognizer.results.symbols, "the lower hill", "the lower hill", {40, 145});
    SetLine(recognizer.results.symbols, "a gypsy sang", "a gypsy sang", {50, 100});
    // The last "g" is now there twice with the same box and may show up once only.
    recognizer.results.symbols.push_back(recognizer.results.symbols.back());
    COcrLineAssembler(recognizer).Run();
    // The second run must put its line behind the two that the first one made, without making
    // those again.
    SetLine(recognizer.results.symbols, "The End", "The End", {10, 300});
    COcrLineAssembler(recognizer).Run();

    EXPECT_EQ(TextOf(recognizer.results), "a gypsy sang|the lower hill|The End|");
    ASSERT_EQ(recognizer.results.lineInfos.size(), 3u);
    const LineInfo& last = recognizer.results.lineInfos[2];
    EXPECT_EQ(last.nLine, recognizer.results.lines[2][0].Line);
    // The anchor is the upper left corner: the "T" begins at 10, and its top is 30 pixels above
    // the base line at 300.
    EXPECT_EQ(last.AnchorPoint, CPoint(10, 270));
    EXPECT_EQ(last.lineHeight, 30);
}

TEST(OcrLineAssembler, ALineIsAsHighAsItsOnlyCapital)
{
    CCharRecognizer recognizer;
    // Twelve letters of 20 pixels stand against a single one of 30, so neither the average nor the
    // most frequent height would give the result.
    SetLine(recognizer.results.symbols, "Poco meno mosso", "Poco meno mosso", {50, 100});
    COcrLineAssembler(recognizer).Run();
    EXPECT_EQ(recognizer.results.lineInfos.at(0).lineHeight, 30);
}

TEST(NeuralOverlay, CorrectsOnlyWhatTheNetworkIsSureOf)
{
    // SetLine() puts the two glyphs at 50 to 68 and 70 to 88, from row 80 to 100. The first box is
    // that of one glyph, the next spans the two, and the last is a place where the classifier has
    // found nothing.
    const XYWHRect first{50, 80, 18, 20}, both{50, 80, 38, 20}, beside{200, 80, 18, 20};
    const struct
    {
        const char* reading;
        XYWHRect box;
        char character;
        // It is the distance to the second guess that counts: 0.9 against 0.01 turns the "c" into
        // an "e", 0.9 against 0.05 leaves it, and 0.02 against 0.01 rejects it. What was read
        // matters as well, for an "m" at 0.99 replaces a rejected glyph but not a "c".
        float best, second;
        const char* merged;
        int marks = 0;
    } cases[] = {
        {"cn", first, 'e', 0.9F, 0.01F, "en"},
        {"cn", first, 'e', 0.9F, 0.05F, "cn"},
        {"cn", first, 'e', 0.02F, 0.01F, "*n"},
        {"cn", first, 'm', 0.99F, 0.001F, "cn"},
        {"cn", both, 'e', 0.005F, 0.001F, "cn"},
        {"*n", first, 'm', 0.99F, 0.001F, "mn"},
        {"*n", first, '_', 0.5F, 0.45F, "-n"},
        {"*n", first, '#', 1, 0, "*n"},
        {"sn", first, 'S', 1, 0, "sn"},
        {"\x9Fn", first, 'u', 1, 0, "\x9Fn"},
        {"Qn", first, 'g', 0.997F, 0.04F, "gn"},
        {"Yn", first, 'y', 0.997F, 0.04F, "yn"},
        {"rn", both, 'm', 0.95F, 0.04F, "m"},
        {"rn", beside, 'A', 0.95F, 0, "rn\x80", trevakin::RankedSymbol::TwoDots},
        {"rn", beside, 'A', 0.4F, 0, "rn"},
        {"rn", {200, 99, 1, 1}, '.', 1, 0, "rn"},
        {"rn", {55, 95, 4, 4}, '.', 1, 0, "rn"},
    };
    for (const auto& test : cases) {
        SymbolList symbols;
        SetLine(symbols, "nn", test.reading, {50, 100});
        const trevakin::ComplexSymbolData symbol{test.box,
                                                 {{trevakin::CodeOfCharacter(test.character), test.best, test.marks},
                                                  {trevakin::SymbolCode::None, test.second}}};
        MergeNeuralSymbols(symbols, {std::make_shared<trevakin::ComplexSymbolData>(symbol)});
        RemoveStrayPunctuation(symbols);
        std::string merged;
        for (const SymbolResult& result : symbols)
            merged += result.Recognized;
        // Many cases share the same reading, so a failure is named by the index of its case.
        EXPECT_EQ(merged, test.merged) << "case " << &test - cases;
    }
}

TEST(NeuralOverlay, ACommaBelowTheArmOfALetterIsNoPieceOfIt)
{
    SymbolList symbols;
    SetLine(symbols, "yy", "yy", {50, 100});
    symbols.push_back({{86, 97, 91, 106}, ",", {}, SymbolGroup::Recognized});
    // The first "y" ends at 68, so this comma lies wholly inside its box and is removed. The other
    // one, from 86 to 91, shares only 2 columns with the second "y", which ends at 88, and has to
    // remain as the last symbol.
    symbols.insert(symbols.begin() + 1, {{60, 97, 65, 106}, ",", {}, SymbolGroup::Recognized});
    RemoveStrayPunctuation(symbols);
    ASSERT_EQ(symbols.size(), 3u);
    EXPECT_STREQ(symbols.back().Recognized, ",");
}

TEST(NeuralOverlay, AFullStopBelowTheArmOfALetterStays)
{
    SymbolList symbols;
    SetLine(symbols, "y", "y", {50, 100});
    symbols[0].isSure = true;
    // The full stop shares one column with the "y", which ends at 68, and its rows lie above the
    // end of the tail at 110. Even beside a letter that is sure, this is not enough to remove it.
    symbols.push_back({{67, 96, 71, 100}, ".", {}, SymbolGroup::Recognized});
    RemoveStrayPunctuation(symbols);
    EXPECT_EQ(symbols.size(), 2u);
}

TEST(NeuralOverlay, LettersThatTouchReplaceWhatWasReadForThem)
{
    SymbolList symbols{{{50, 80, 75, 100}, "m", {}, SymbolGroup::Recognized}};
    const auto letter = [](const XYWHRect& box, char character) {
        return std::make_shared<trevakin::ComplexSymbolData>(
            trevakin::ComplexSymbolData{box, {{trevakin::CodeOfCharacter(character), 0.98F}}});
    };
    // The two boxes meet at 60 and cover exactly the 50 to 75 of the "m". It must go as a whole,
    // and the new letters take its place from left to right.
    MergeNeuralSymbols(symbols, {letter({50, 80, 10, 20}, 'r'), letter({60, 80, 15, 20}, 'n')});
    ASSERT_EQ(symbols.size(), 2u);
    EXPECT_EQ(symbols[0].Recognized + symbols[1].Recognized, "rn");
}

TEST(NeuralOverlay, TheFlatOfAChordIsNeitherCutUpNorJoinedToADotAboveIt)
{
    const auto sign = [](const XYWHRect& box, char character, float probability) {
        return std::make_shared<trevakin::ComplexSymbolData>(
            trevakin::ComplexSymbolData{box, {{trevakin::CodeOfCharacter(character), probability}}});
    };
    SymbolList symbols{{{36, 95, 54, 115}, "B", {}, SymbolGroup::Recognized},
                       {{56, 91, 65, 117}, "%", {}, SymbolGroup::Recognized},
                       {{59, 67, 63, 71}, ".", {}, SymbolGroup::Recognized},
                       {{68, 101, 77, 115}, "s", {}, SymbolGroup::Recognized}};
    // None of the three may be taken. The "i" spans the dot and the flat at only 0.25. The other
    // two have 0.96, but the "l" is just the left edge of the flat, and the "n" covers the rest of
    // it together with a part of the "s".
    MergeNeuralSymbols(symbols, {sign({56, 67, 9, 50}, 'i', 0.25F), sign({56, 90, 3, 27}, 'l', 0.96F),
                                 sign({59, 104, 13, 11}, 'n', 0.96F)});
    std::string merged;
    for (const SymbolResult& result : symbols)
        merged += result.Recognized;
    EXPECT_EQ(merged, "B%.s");
}

/// The picture of a glyph ends where its rows are nearly empty, and there a "p" would pass for a capital.
TEST(NeuralOverlay, AThinStemBelowTheLineIsAPartOfItsLetter)
{
    SymbolList symbols{{{50, 80, 77, 107}, "p", {}, SymbolGroup::Recognized}};
    // The network's box has the same upper left corner but is 35 pixels high and not 27. The glyph
    // must take over the lower end at 115, even though its text does not change.
    const trevakin::ComplexSymbolData letter{{50, 80, 27, 35}, {{trevakin::CodeOfCharacter('p'), 0.99F}}};
    MergeNeuralSymbols(symbols, {std::make_shared<trevakin::ComplexSymbolData>(letter)});
    ASSERT_EQ(symbols.size(), 1u);
    EXPECT_EQ(symbols[0].rect, CRect(50, 80, 77, 115));
}

TEST(NeuralOverlay, AFullStopAboveTheNextVerseIsNoDotOfIt)
{
    // The "i" of the network spans the point, the gap and the "l", which is 30 pixels high. With a
    // gap of 6 they become one glyph. With 14 the point stays a full stop, whatever the 0.99 says.
    for (const int gap : {6, 14}) {
        SymbolList symbols{{{50, 70, 56, 76}, ".", {}, SymbolGroup::Recognized},
                           {{50, 76 + gap, 56, 106 + gap}, "l", {}, SymbolGroup::Recognized}};
        const trevakin::ComplexSymbolData letter{{50, 70, 6, 36 + gap}, {{trevakin::CodeOfCharacter('i'), 0.99F}}};
        MergeNeuralSymbols(symbols, {std::make_shared<trevakin::ComplexSymbolData>(letter)});
        EXPECT_EQ(symbols.size(), gap == 6 ? 1u : 2u);
    }
}

TEST(NeuralOverlay, ALetterAboveTheNextVerseIsNoDotOfIt)
{
    // The "c" ends at 89 and the "J" begins at 103, 14 pixels lower. The network's "j" covers
    // both, from 70 to 132, and must not replace either of them.
    SymbolList symbols{{{50, 70, 66, 89}, "c", {}, SymbolGroup::Recognized},
                       {{54, 103, 68, 132}, "J", {}, SymbolGroup::Recognized}};
    const trevakin::ComplexSymbolData letter{{50, 70, 20, 62}, {{trevakin::CodeOfCharacter('j'), 0.99F}}};
    MergeNeuralSymbols(symbols, {std::make_shared<trevakin::ComplexSymbolData>(letter)});
    ASSERT_EQ(symbols.size(), 2u);
    EXPECT_EQ(symbols[1].Recognized, "J");
}

/// Of two verses that stand close, or of a chord whose letters touch and the number of a triplet
TEST(NeuralOverlay, WhatStandsAboveEachOtherIsNotOneLetter)
{
    // The boxes span glyphs that have empty rows between them: in the first case the comma of the
    // upper verse ends at 106 and the "l" of the lower one begins at 120. The gap may be small,
    // too, as the "p" ends at 100 and the "a" begins at 104.
    const struct
    {
        // The last value of a symbol is its group as a number, 1 for what was read and -1 for a
        // "*".
        SymbolList symbols;
        XYWHRect box;
        char character;
    } cases[] = {
        {{{{50, 70, 60, 100}, "l", {}, 1}, {{60, 120, 70, 150}, "l", {}, 1}, {{62, 97, 68, 106}, ",", {}, 1}},
         {60, 97, 10, 53},
         'i'},
        {{{{50, 80, 66, 100}, "n", {}, 1}, {{68, 112, 78, 116}, "*", {}, -1}, {{70, 96, 74, 100}, ".", {}, 1}},
         {68, 96, 10, 20},
         ':'},
        {{{{50, 70, 70, 100}, "p", {}, 1}, {{52, 104, 72, 124}, "a", {}, 1}}, {50, 70, 22, 54}, 'g'},
        {{{{50, 70, 115, 107}, "*", {}, -1}, {{88, 125, 108, 155}, "3", {}, 1}}, {50, 70, 65, 85}, 'g'},
    };
    for (const auto& test : cases) {
        // Works on a copy, because the merge changes its list and the symbols of the case are what
        // the result is compared with.
        SymbolList symbols = test.symbols;
        const trevakin::ComplexSymbolData letter{test.box, {{trevakin::CodeOfCharacter(test.character), 0.99F}}};
        MergeNeuralSymbols(symbols, {std::make_shared<trevakin::ComplexSymbolData>(letter)});
        ASSERT_EQ(symbols.size(), test.symbols.size()) << test.character;
        for (size_t i = 0; i < symbols.size(); ++i)
            EXPECT_EQ(symbols[i].Recognized, test.symbols[i].Recognized) << test.character;
    }
}

TEST(NeuralOverlay, ADashWithinALetterIsItsDot)
{
    // The first hyphen and the rejected glyph start at 74 like the "i" and have more than half of
    // their width within its columns, 62 to 68, so both are removed. The second hyphen begins at
    // 67, shares one column with the "i" and stays.
    SymbolList symbols{{{50, 80, 61, 93}, "e", {}, SymbolGroup::Recognized},
                       {{59, 74, 66, 77}, "-", {}, SymbolGroup::Recognized},
                       {{59, 74, 66, 85}, "*", {}, SymbolGroup::Rejected},
                       {{62, 74, 68, 93}, "i", {}, SymbolGroup::Recognized},
                       {{67, 85, 74, 88}, "-", {}, SymbolGroup::Recognized}};
    symbols[3].isSure = true;
    RemoveStrayPunctuation(symbols);
    ASSERT_EQ(symbols.size(), 3u);
    EXPECT_EQ(symbols[1].Recognized, "i");
}

TEST(NeuralOverlay, BothPartsOfASemicolonAreOneSign)
{
    SymbolList symbols{{{50, 80, 54, 84}, ".", {}, SymbolGroup::Recognized},
                       {{50, 94, 54, 104}, ",", {}, SymbolGroup::Recognized}};
    // The box is exactly that of the point and the comma together, from 80 to 104, with 10 empty
    // rows between them. Here the two have to be joined, and a probability of 0.7 is enough for
    // it.
    const trevakin::ComplexSymbolData sign{{50, 80, 4, 24}, {{trevakin::SymbolCode::Semicolon, 0.7F}}};
    MergeNeuralSymbols(symbols, {std::make_shared<trevakin::ComplexSymbolData>(sign)});
    ASSERT_EQ(symbols.size(), 1u);
    EXPECT_EQ(symbols[0].Recognized, ";");
}

} // namespace
} // namespace vx

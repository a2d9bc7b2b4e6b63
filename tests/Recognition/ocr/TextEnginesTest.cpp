/*
 * Checks how print on a page becomes symbols and lines and, in the end, the verses, chords, texts
 * and expressions of a score. The first tests call an engine directly on rectangles of a page
 * image. Later ones send whole pages through RecognizedScore and flatten the result with
 * WordListing, whose entries are compared as strings. Which engine reads is a program setting, so
 * a test chooses it before it creates an engine or a score, and the fixture puts it back to Own.
 * Tests that change another setting reset it themselves.
 */
#include "Framework/GuiTest.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/RecognizedScore.h"
#include "Recognition/ocr/ChordSuffix.h"
#include "Recognition/ocr/TesseractOcr.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/ProgramSettings.h"
#include "WordListing.h"

#include <QRegularExpression>

#include <map>
#include <string>

namespace vx {
namespace {

using testing::ElementsAre;

constexpr CRect Title{900, 60, 1600, 160}; // of the page "words"

class TextEngine : public GuiTest
{
protected:
    // The choice is stored in the program settings and would outlive the test. Resetting it in the
    // destructor also works when an ASSERT leaves the test early.
    ~TextEngine() override { Choose(TextEngineKind::Own); }
    static void Choose(TextEngineKind kind) { ProgramSettings().SetInt(app_setting::TextEngine, int(kind)); }

    // Has to be declared before "page", which is built from the address of this image's header:
    // members are initialised in the order of their declaration.
    const ToolkitImage words = TestPage("words");
    const OcrPageImages page{&words.Header()};
};

// Joins the symbols without separators, so the gaps between words do not show: the title comes out
// as "TheEveningRiver".
std::string TextOf(const SymbolList& results)
{
    std::string text;
    for (const SymbolResult& result : results)
        text += result.Recognized;
    return text;
}

TEST_F(TextEngine, ReadingsAddUpAndNumberTheirLinesOn)
{
    // Two readings are expected although this kind is chosen, so the test has to pass on a system
    // without that data as well.
    Choose(TextEngineKind::TesseractLegacy); // whose data Debian does not have
    const auto engine = CreateTextOcr(nullptr);
    engine->RecognizeBlock(page, Title);
    // This rectangle starts left of and above the page but ends at the same bottom as Title, 160.
    // It has to be cut to the page and give the same line again.
    engine->RecognizeBlock(page, {-50, -50, 2000, 160});

    // A second call adds to the results of the first instead of replacing them. The sizes are
    // asserted because the next line indexes both entries.
    ASSERT_EQ(engine->LineResults().size(), 2u);
    const LineResult &first = engine->LineResults()[0], &second = engine->LineResults()[1];
    EXPECT_EQ(TextOf(first), "TheEveningRiver");
    EXPECT_EQ(BoundsOfLine(second), BoundsOfLine(first));
    EXPECT_EQ(second[0].Line, 2);
    EXPECT_EQ(second[0].sLine, 102);
    EXPECT_EQ(engine->LineInfos().at(1).nLine, 2);
    // Any height from 42 to 58 will do, as engines may measure the same print a little
    // differently.
    EXPECT_NEAR(engine->LineInfos()[0].lineHeight, 50, 8);
    EXPECT_THAT(engine->Dump(), testing::HasSubstr("\tRecognized: Evening \tAlternative:  \tGroup: 1 \tLine: 2 "));
}

TEST_F(TextEngine, TesseractReadsNumbersOfSeveralDigits)
{
    const ToolkitImage rests = TestPage("diagrams");
    CTesseractOcr engine(TesseractDataPath(), nullptr, true);

    // The rectangle is 55 wide and 45 high and holds both digits. Reading just one of them would
    // give 3 or 5.
    EXPECT_EQ(engine.RecognizeNumber({&rests.Header()}, {70, 910, 125, 955}), 35);
    // Print that is no number gives -1, so a caller can tell it from a number that was read.
    EXPECT_EQ(engine.RecognizeNumber(page, Title), -1);
}

TEST_F(TextEngine, WithoutDataOrPageOrInkNothingIsRead)
{
    // Runs all three ways of reading on one engine. The end of the dump shows that none of them
    // left a line info, a line or a symbol behind; how the dump begins is left open.
    const auto expectNothing = [](CTextOcr& engine, const OcrPageImages& images, const CRect& rect) {
        engine.RecognizeBlock(images, rect);
        engine.RecognizeWord(images, rect);
        EXPECT_EQ(engine.RecognizeNumber(images, rect), -1);
        EXPECT_THAT(engine.Dump(), testing::EndsWith("Lines info[0]:\nLines results[0]:\nSymbols results[0]:\n\n"));
    };
    // The last kind, -5, belongs to no engine. Such a value in the settings still has to give an
    // object, since the result of CreateTextOcr is dereferenced unchecked.
    for (const TextEngineKind kind : {TextEngineKind::Own, TextEngineKind::Tesseract, TextEngineKind(-5)}) {
        Choose(kind);
        // No page image at all, with a rectangle that would otherwise be valid.
        expectNothing(*CreateTextOcr(nullptr), {}, Title);
        // In turn an empty rectangle, one with its corners swapped, one far to the right, and one
        // wholly at negative coordinates. Each gets a new engine, so nothing carries over from the
        // one before.
        for (const CRect& rect :
             {CRect(), CRect(1600, 160, 900, 60), CRect(3000, 0, 3200, 90), CRect(-90, -90, -20, -20)})
            expectNothing(*CreateTextOcr(nullptr), page, rect);
    }
    // A path without data must leave an engine that can be called and reads nothing.
    CTesseractOcr withoutData("/nowhere", nullptr, false);
    expectNothing(withoutData, page, Title);
    // Even None has to yield an engine object, one that finds nothing on a page that does have a
    // title.
    Choose(TextEngineKind::None);
    expectNothing(*CreateTextOcr(nullptr), page, Title);
}

TEST(OcrResults, AReadingLosesEmptySymbolsTheirWordsAndFragments)
{
    const auto at = [](int left, int right, const char* text, int line, int group = SymbolGroup::Recognized) {
        return SymbolResult{{left, 50 * line, right, 50 * line + 30}, text, "", group, line};
    };
    OcrResults reading;
    reading.symbols = {at(0, 20, "a", 3), at(0, 30, "M", 1, SymbolGroup::SecondReading), at(18, 32, "l", 1),
                       at(40, 60, "e", 1), at(9, 9, "x", 2)};
    reading.words = {at(0, 20, "a", 3), at(9, 9, "x", 2), at(0, 60, "Me", 1)};
    reading.CompleteLines();

    EXPECT_EQ(TextOf(reading.symbols), "Mea");
    ASSERT_EQ(reading.lines.size(), 2u);
    EXPECT_EQ(TextOf(reading.lines[0]), "Me");
    EXPECT_EQ(reading.MaxLineNumber(), 3);
}

TEST_F(TextEngine, TheBassesOfAChoirAlsoSingWhereTheOthersHoldANote)
{
    Choose(TextEngineKind::Own);
    const RecognizedScore page({{{"", {CRecogItem{TEST_DATA "/recognition/basses-sing-alone.tif"}}}}});
    const WordListing words = WordListing::Of(page.score);
    // Asserted, not just expected, because the third verse is indexed next.
    ASSERT_EQ(words.verses.size(), 3u);
    EXPECT_THAT(words.verses[2], testing::EndsWith("come a- way now | Sing a- long now | come a- way now"));
    // A syllable that found no note could have ended up among the texts.
    EXPECT_THAT(words.texts, testing::IsEmpty());
}

// The whole way, from the page to its score

const char* const Verses[] = {
    "1: Down the qui- et | val- ley road, | sil- ver wa- ters | wan- der | past the mill and | through the fields, | "
    "where the wil- lows | whis- per | songs of sum- mer | long a- go, | till the day is | done.",
    "1: Night will bring a | fine white moon, | shin- ing on the | mead- ow, | and my spi- rit | finds its rest, | "
    "far be- yond the | moun- tain; | morn- ing comes with | gold- en light, | call- ing me back | home.",
};

// Runs its tests once with each engine of the suite below, against the same printed words.
class WordsPage : public TextEngine, public testing::WithParamInterface<TextEngineKind>
{
protected:
    static WordListing Recognize(const char* name)
    {
        // The choice has to be made before the score is built, as that is when the page is read.
        Choose(GetParam());
        return WordListing::Of(RecognizedScore({{{"", {TestPageFile(name)}}}}).score);
    }

    /// Without punctuation; a note without a syllable has an empty one.
    static QStringList Syllables(const std::string& verse)
    {
        // Digits, colons, hyphens and letters with accents go as well, so "1: qui- et |" becomes
        // the entries "", "qui", "et", "|". Empty entries are kept on purpose: they stand for
        // notes without a syllable, and bar lines count as entries too.
        return QString::fromStdString(verse).remove(QRegularExpression(QStringLiteral("[^A-Za-z |]"))).split(u' ');
    }

    /// Of the syllables, those that are right and stand in their verse and bar.
    static int PercentRight(const WordListing& score)
    {
        int right = 0, all = 0;
        for (size_t verse = 0; verse < std::size(Verses); ++verse) {
            // Joins the cleaned entries again and cuts them at the bar lines, so that index "bar"
            // means the same bar in both lists.
            const QStringList printed = Syllables(Verses[verse]).join(u' ').split(u'|'),
                              read = Syllables(score.verses.at(verse)).join(u' ').split(u'|');
            // A bar missing from the reading gives an empty string from value(), so its syllables
            // count as wrong. Surplus syllables do not lower the figure; the test compares the
            // number of entries for that.
            for (int bar = 0; bar < printed.size(); ++bar)
                for (const QString& syllable : printed[bar].split(u' ', Qt::SkipEmptyParts))
                    ++all, right += read.value(bar).split(u' ').contains(syllable);
        }
        // Integer division rounds down: 71 right of 79 give 89, which misses a limit of 90.
        return 100 * right / all;
    }
};

TEST_P(WordsPage, EverythingStandsInItsPlaceAndOnlyOnce)
{
    const WordListing score = Recognize("words");

    // Has to stop the test on failure, because PercentRight asks for both verses with at().
    ASSERT_EQ(score.verses.size(), 2u);
    EXPECT_GE(PercentRight(score), 90) << score.AsText();
    // Equal numbers of entries mean that no note gained or lost a syllable, even where a word was
    // misread.
    for (size_t verse = 0; verse < 2; ++verse) { // one syllable on each note
        EXPECT_EQ(Syllables(score.verses[verse]).size(), Syllables(Verses[verse]).size());
        // A full stop on its own would have taken a note as if it were a syllable.
        EXPECT_THAT(score.verses[verse], testing::Not(testing::HasSubstr(" . ")));
    }
    // The number after the point is the bar: twelve chords stand over the twelve bars of the first
    // verse.
    EXPECT_THAT(score.chords, ElementsAre("1.1 C", "1.2 Am", "1.3 Dm7", "1.4 G7", "1.5 Em", "1.6 F", "1.7 Bb", "1.8 G",
                                          "1.9 CM7", "1.10 F/A", "1.11 Gsus4", "1.12 C"));
    EXPECT_THAT(score.texts, ElementsAre("1.2 The Evening River", "1.2 Grüße vom Fluß so schön"));
    EXPECT_THAT(score.expressions, ElementsAre("1.12 jump 11", "2.5 crescendo 1"));
}

TEST_P(WordsPage, MostIsReadThroughNoiseAndSkew)
{
    const WordListing score = Recognize("words.tilt-noise");

    ASSERT_EQ(score.verses.size(), 2u);
    // The limits are lower than for the straight page: 80 percent of the syllables and 10 of the
    // 12 chords.
    EXPECT_GE(PercentRight(score), 80) << score.AsText();
    EXPECT_GE(score.chords.size(), 10u) << score.AsText();
}

// Names the instances after their engines. Names must differ within a suite, so a third engine in
// the list needs a case of its own here.
INSTANTIATE_TEST_SUITE_P(Engines, WordsPage, testing::Values(TextEngineKind::Own, TextEngineKind::Tesseract),
                         [](const auto& test) { return test.param == TextEngineKind::Own ? "Own" : "Tesseract"; });

TEST_F(TextEngine, ASongIsReadAsItIsPrinted)
{
    Choose(TextEngineKind::Own);
    // The fixture resets just the engine, so this setting is put back by hand as soon as the page
    // is read.
    ProgramSettings().SetBool(app_setting::LyricsOutsideSystems, true);
    const WordListing score = WordListing::Of(RecognizedScore({{{"", {TestPageFile("songbook")}}}}).score);
    ProgramSettings().SetBool(app_setting::LyricsOutsideSystems, false);

    // A hyphen at the end of a bar, as in "fif- | ty", shows that the word goes on across the bar
    // line.
    EXPECT_THAT(score.verses,
                ElementsAre("1: Off to the fif- | ty of- fi- cers' | af- fairs, flow- | ers and fluf- fy | "
                            "white flocks on the | cliff, auld lang syne, | we'll be safe- ly | "
                            "back a- gain at | home."));
    // Two chords in one bar share its number and are listed from left to right.
    EXPECT_THAT(score.chords, ElementsAre("1.1 Bb", "1.1 Eb7", "1.2 F#m", "1.2 AbM7", "1.3 C#m7", "1.4 Eb/G", "1.5 F",
                                          "1.6 Db", "1.6 Bbm7", "1.7 G7(b9)", "1.8 C", "1.9 F"));
    EXPECT_THAT(score.texts,
                testing::UnorderedElementsAre("1.1 The Cliffs of Fluffy Fields", "1.4 Arr. J. Griffiths", "1.6 L.H."));
    EXPECT_THAT(score.expressions, testing::Contains(testing::HasSubstr(" con moto")));
}

/// There, strokes of "m" and "zz" have gaps or run together, letters touch, and low notes push the second line of the
/// verse down to the piano.
TEST_F(TextEngine, SmallPrintIsReadAsItIsPrinted)
{
    Choose(TextEngineKind::Own);
    const CRecogItem page{TEST_DATA "/recognition/small-words.tif"};
    const WordListing score = WordListing::Of(RecognizedScore({{{"", {page}}}}).score);

    // The verse mixes English and German, so words of one language must not be bent into the
    // other.
    EXPECT_THAT(score.verses, ElementsAre("1: 'Mid the air my | girls will sing, Al- | les schläft, so man- | "
                                          "chen Traum. Ac- quaint- | ance of the sea, | the day is done | "
                                          "my dear, and so | good night. . ."));
    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.1 Text: F. Hill", "1.1 Con grazia", "1.2 Small Print",
                                                           "1.5 Bearb.: Lefèvre", "2.1 pizz.", "2.2 m.d.", "2.3 V.S.",
                                                           "2.4 simile", "2.5 m.s.", "2.2 1st time"));
}

/// Each of them would be another valid chord if what touches or stands raised got lost.
TEST_F(TextEngine, ChordsWhoseLettersTouchKeepAllTheirSigns)
{
    Choose(TextEngineKind::Own);
    // A lost sign shows at once: "C#7(b9)" without its raised part would pass for "C#7", and
    // "F7/D" without its bass for "F7".
    const struct
    {
        const char* page;
        std::vector<std::string> printed;
    } cases[] = {
        {"touching-chords.tif",
         {"1.1 C7", "1.1 C", "1.2 Cm7", "1.2 F7", "1.3 C7", "1.3 G7", "1.4 Bb/D", "1.4 F#M7", "1.5 F#m7(b5)", "1.5 G7",
          "1.6 G/B", "1.6 C"}},
        {"touching-slashes.tif", // in bold letters, where "/D" looks like an "m"
         {"1.1 Db/G#", "1.1 Bb/F#", "1.2 Gb/B", "1.2 G#/B", "1.3 Ab/G#", "1.3 B7/B", "1.4 F/A", "1.4 G#7/F",
          "1.5 Fm7/G", "1.5 D#m7/Ab", "1.6 Cm/A#", "1.6 Em7/Db", "1.7 A7/D", "1.7 D7/D"}},
        {"touching-signs.tif", // which touch the letter before them, too
         {"1.1 Bm7/D", "1.1 Gbm7/D", "1.2 Cm/Ab", "1.2 Gm7/D", "1.3 Ebm/C", "1.3 Fm7/Gb", "1.4 A/A#", "1.4 Gbm/A#",
          "1.5 A#/G#", "1.5 Bbm/A#"}},
        {"touching-sharps.tif", // which were cut in the wrong places
         {"1.1 F7/D", "1.1 Gb7/D", "1.2 G#/G#", "1.2 A/Db", "1.3 Abm/D", "1.3 Ab/G#", "1.4 A#m/C#", "1.4 F7/G",
          "1.5 D#/Gb", "1.5 Bb7/Eb", "1.6 A#7/C", "1.6 G/C", "1.7 D#m/A", "1.7 D#/Gb"}},
        {"touching-letters.tif", // above the number of a triplet
         {"1.1 Daug7", "1.2 F#dim/G", "1.2 Gm"}},
        {"raised-figures.tif",
         {"1.1 F#m7", "1.1 C#7(b9)", "1.2 D#7(#9)", "1.2 Bb13", "1.3 Gbm9", "1.3 EM9", "1.4 G7(b5)", "1.4 F#7(#5)",
          "1.5 Ddim7", "1.5 Eb6/9", "1.6 Fsus2", "1.6 Bb7sus4", "1.7 Abm11", "1.7 A9"}},
    };
    for (const auto& test : cases) {
        const CRecogItem page{std::string(TEST_DATA "/recognition/") + test.page};
        const WordListing score = WordListing::Of(RecognizedScore({{{"", {page}}}}).score);
        // Compares the whole lists, so a chord that is missing, added or out of order fails as
        // well.
        EXPECT_EQ(score.chords, test.printed) << test.page;
    }
}

/// There, a 7 has come off its bar, a sharp touches its "m", and flats have lost their stems. What cannot be read
/// leaves a text, but no other chord.
TEST_F(TextEngine, ChordsOnWornPaperAreThoseThatWerePrinted)
{
    Choose(TextEngineKind::Own);
    const struct
    {
        const char* page;
        std::vector<std::string> printed;
        // The least number of chords that must be read: 26 of the 28 on the first page and 12 of
        // the 14 on the second.
        size_t fewest;
    } cases[] = {
        {"worn-chords.tif",
         {"1.1 Bb/D", "1.1 Eaug", "1.2 F7",  "1.2 Bbm7", "1.3 Gm",   "1.3 Cm",  "1.4 G/B",
          "1.4 B7",   "1.5 F#m",  "1.5 Eb9", "1.6 Bb7",  "1.6 Dm7",  "1.7 D7",  "1.7 F6",
          "1.8 F#M7", "1.8 Am",   "1.9 Db7", "1.9 Bb",   "1.10 C#m", "1.10 E",  "1.11 Eb",
          "1.11 Ab7", "1.12 Dm6", "1.12 G7", "1.13 Bm",  "1.13 A7",  "1.14 F#", "1.14 Bb6"},
         26},
        {"worn-flats.tif",
         {"1.1 Bm", "1.1 Ebm", "1.1 G#dim", "1.1 DbM7", "1.2 AbM7", "1.3 Db", "1.4 Bb/D", "1.4 F#m", "1.5 Csus4",
          "1.5 Bbm", "1.5 D", "1.5 Em7", "1.5 Cm", "1.5 Dsus4"},
         12},
    };
    for (const auto& test : cases) {
        const CRecogItem page{std::string(TEST_DATA "/recognition/") + test.page};
        const WordListing score = WordListing::Of(RecognizedScore({{{"", {page}}}}).score);
        // Each chord read needs a printed one of its own, bar included, so a chord listed twice
        // fails too. As an empty list would also pass, the next line asks for a minimum.
        EXPECT_THAT(score.chords, testing::IsSubsetOf(test.printed));
        EXPECT_GE(score.chords.size(), test.fewest);
    }
}

TEST_F(TextEngine, ARehearsalLetterAmongChordsIsNone)
{
    Choose(TextEngineKind::Own);
    const CRecogItem page{TEST_DATA "/recognition/boxed-letters-and-chords.tif"};
    const WordListing score = WordListing::Of(RecognizedScore({{{"", {page}}}}).score);

    // Two chords in each bar listed, and none in bar 5. A letter taken for a chord would add an
    // entry.
    EXPECT_THAT(score.chords,
                ElementsAre("1.1 DM7", "1.1 Dm7", "1.2 Ab", "1.2 Em7", "1.3 Am7", "1.3 Em", "1.4 F", "1.4 G", "1.6 GM7",
                            "1.6 B7", "1.7 F#m", "1.7 Bb", "1.8 Cm", "1.8 C#m", "1.9 E7", "1.9 D7"));
}

TEST_F(TextEngine, ChordsInHandwrittenLettersAreReadOnAPageThatLiesAskew)
{
    Choose(TextEngineKind::Own);
    const CRecogItem page{TEST_DATA "/recognition/handwritten-chords.tif"};
    const WordListing score = WordListing::Of(RecognizedScore({{{"", {page}}}}).score);

    // The framed "B" must not appear between "Am" and "E7(#11)"; it is expected among the texts
    // instead.
    EXPECT_THAT(score.chords,
                ElementsAre("1.1 F#M9", "1.1 Bb6", "1.2 Abaug", "1.2 C#9sus4", "1.3 Am", "1.4 E7(#11)", "1.4 D13"));
    EXPECT_THAT(score.texts, ElementsAre("1.3 B")) << "the letter in its frame";
}

TEST_F(TextEngine, ALetterInAFrameIsNoChord)
{
    Choose(TextEngineKind::Own);
    const CRecogItem page{TEST_DATA "/recognition/framed-letters.tif"};
    const WordListing score = WordListing::Of(RecognizedScore({{{"", {page}}}}).score);

    // Contains compares whole entries, so "1.9 Dm" does not count as "1.9 D". Bar 9 has both the
    // framed letter and a real chord, and they have to go to different lists.
    EXPECT_THAT(score.chords, testing::Not(testing::Contains("1.9 D")));
    EXPECT_THAT(score.chords, testing::Contains("1.9 Dm"));
    EXPECT_THAT(score.texts, ElementsAre("1.1 A", "1.5 B", "1.9 D"));
}

TEST_F(TextEngine, TheSharpOfAChordIsNoDynamic)
{
    Choose(TextEngineKind::Own);
    const CRecogItem page{TEST_DATA "/recognition/sharp-chords.tif"};
    const WordListing score = WordListing::Of(RecognizedScore({{{"", {page}}}}).score);

    // Just three chords with sharps are named; what else the page yields is left open.
    EXPECT_THAT(score.chords, testing::IsSupersetOf({"1.5 C#m", "1.13 F#m", "1.23 F#7"}));
    EXPECT_THAT(score.expressions, testing::Not(testing::Contains(testing::HasSubstr("dynamic"))));
}

TEST_F(TextEngine, ChordsAreReadBesideTheNumbersOfEndings)
{
    Choose(TextEngineKind::Own);
    const CRecogItem page{TEST_DATA "/recognition/chords-and-endings.tif"};
    const WordListing score = WordListing::Of(RecognizedScore({{{"", {page}}}}).score);

    EXPECT_THAT(score.chords, testing::ElementsAre("1.1 G", "1.5 Am", "1.9 Am", "1.13 G"));
    EXPECT_THAT(score.expressions, testing::SizeIs(3)); // no number of an ending is a forte
    // The same sheet in three renderings must give the same chords.
    for (const char* const name : {"lead-sheet", "lead-sheet.coarse", "lead-sheet.finest"})
        EXPECT_THAT(WordListing::Of(RecognizedScore({{{"", {TestPageFile(name)}}}}).score).chords,
                    testing::ElementsAre("1.1 G", "1.5 Am", "1.8 Am", "1.9 A", "1.10 Am", "1.11 G", "1.12 Bbm",
                                         "1.13 Bbm", "1.14 A", "1.15 A", "1.16 G"))
            << name;
}

/// What has become of the names on the page "chord-names", whose source has the same lists: each stands in a bar.
struct NamesOfChords
{
    std::string wrong; ///< such as "Bb7=B7"
    std::string lost;  ///< or left as texts

    static NamesOfChords On(const char* page)
    {
        // Maps a bar to what was read in it: "1.3 Db" is stored as "Db" under "1.3". Two chords in
        // one bar are run together, say "DbD", and so show up as wrong.
        std::map<std::string, std::string> found;
        for (const std::string& chord : WordListing::Of(RecognizedScore({{{"", {TestPageFile(page)}}}}).score).chords)
            found[chord.substr(0, chord.find(' '))] += chord.substr(chord.find(' ') + 1);
        NamesOfChords names;
        // Counts through 20 suffixes with 15 roots each, 300 bars in all. "Db7", third suffix and
        // third root, is expected in bar 2 * 15 + 3 = 33. Changing either list moves the names
        // behind it, so the source of the page has to change with it.
        int bar = 0;
        for (const std::string suffix : {"",     "m",    "7", "m7", "Maj7", "6",   "m6",  "9",    "m9",    "dim",
                                         "dim7", "m7b5", "+", "7+", "13",   "7b9", "7#5", "sus4", "7sus4", "/G"})
            for (const char* const root :
                 {"C", "C#", "Db", "D", "Eb", "E", "F", "F#", "Gb", "G", "G#", "Ab", "A", "Bb", "B"}) {
                // The index creates an empty entry for a bar without a chord, which is what marks
                // the name as lost below.
                const std::string name = root + suffix, &read = found["1." + std::to_string(++bar)];
                CGuitarChunkData chord;
                // The printed name is parsed and written out again before the comparison, since
                // the program may spell a chord differently from the page.
                EXPECT_TRUE(ReadChordName(name, chord)) << name;
                if (read.empty())
                    names.lost += name + " ";
                else if (read != chord.BuildChordName(false).ToStdString())
                    names.wrong += name + "=" + read + " ";
            }
        return names;
    }
};

/// A name that comes to be read may go from the lists of lost ones. None may become that of another chord.
TEST_F(TextEngine, ChordNamesOfAllKindsAreReadOrLostButNeverTakenForOthers)
{
    Choose(TextEngineKind::Own);
    const struct
    {
        // Lost names in the order of the bars, each followed by a space, the last one too.
        const char *page, *lost;
    } cases[] = {
        {"chord-names", ""},
        {"chord-names.coarse", "G#dim Bb7#5 Gsus4 G#7sus4 "},
        {"chord-names.fine", "D7sus4 E7sus4 F7sus4 B7sus4 "},
    };
    for (const auto& test : cases) {
        const NamesOfChords names = NamesOfChords::On(test.page);
        EXPECT_EQ(names.wrong, "") << test.page;
        EXPECT_EQ(names.lost, test.lost) << test.page;
    }
}

TEST_F(TextEngine, ChordsHaveDiagramsOnlyWhereSomeArePrinted)
{
    Choose(TextEngineKind::Own);
    const CRecogItem names{TEST_DATA "/recognition/chords-and-endings.tif"},
        diagrams{TEST_DATA "/recognition/marked-diagrams.tif"};
    // One page with bare names and one with diagrams, read under the same settings, so the
    // difference has to come from the pages.
    const RecognizedScore named({{{"", {names}}}}), drawn({{{"", {diagrams}}}});
    EXPECT_EQ(named.score.GetDocument().GetPageInt(setting::ChordAppearance), setting::ChordNameOnly);
    EXPECT_FALSE(named.score.GetDocument().GetPageBool(setting::LongChordNames)) << "Am";
    EXPECT_EQ(drawn.score.GetDocument().GetPageInt(setting::ChordAppearance), setting::ChordNameAndFretboard);
}

TEST_F(TextEngine, NoWordsAreReadWhenTheUserWantsNone)
{
    ProgramSettings().SetBool(app_setting::RecognizeText, false);
    const WordListing score = WordListing::Of(RecognizedScore({{{"", {TestPageFile("words")}}}}).score);
    // Reset before the check, as the fixture does not do it and later tests need their words.
    ProgramSettings().SetBool(app_setting::RecognizeText, true);

    EXPECT_TRUE(score.verses.empty() && score.chords.empty() && score.texts.empty()) << score.AsText();
}

} // namespace
} // namespace vx

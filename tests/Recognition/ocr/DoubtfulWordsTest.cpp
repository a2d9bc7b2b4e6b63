/*
 * Feeds hand-made words to the functions that decide whether a reading is doubtful and which of
 * two engines is to be believed. Word builds each reading from its text and a string of marks, one
 * for each letter, where "!" means sure; IsDoubtful and MayBeMisread judge one reading, while
 * ChooseReading, ChooseWholeWord and ChooseUnreadWord weigh it against the opinion of the other
 * engine. Their result is a list, since one word may turn into several, and where it is empty
 * nothing of the other engine was taken. The last test is about marks above letters and draws its
 * own small images.
 */
#include "Recognition/ocr/DoubtfulWords.h"

#include "ImageEditor/Image.h"
#include "Recognition/ocr/MarksAbove.h"

#include <gtest/gtest.h>

namespace vx {
namespace {

// Each word gets the same box, 100 pixels wide and 20 high, so a test in which the place matters
// has to change the box afterwards.
SymbolResult Word(const char* text, const char* sure)
{
    SymbolResult word;
    word.Recognized = text;
    word.SureLetters = sure;
    word.rect = {100, 0, 200, 20};
    return word;
}

TEST(DoubtfulWords, AreNoWordsThatAreKnownOrSureOrChords)
{
    EXPECT_FALSE(IsDoubtful({{0, 0, 50, 30}, "1st", {}, SymbolGroup::Recognized}));
    // Sure letters do not settle it: "Pelletier" passes with nine of them, but "lang.amer" and
    // "Tlndall" are doubtful although all of theirs are sure. Nor do unsure ones: "F#m7" passes as
    // a chord with two, and "D.C." as a known direction.
    const struct
    {
        const char *text, *sure;
        bool isDoubtful;
    } cases[] = {
        {"nouvement", " !!!!!!!!", true},
        {"mouvement", " !!!!!!!!", false},
        {"Pelletier", "!!!!!!!!!", false},
        {"gra_-ia", "!!!  !!", true},
        {"lang.amer", "!!!!!!!!!", true},
        {"Tlndall", "!!!!!!!", true},
        {"F#m7", "!  !", false},
        {"F#n", "!! ", true},
        {"x", " ", false},
        {"D.C.", "!!!!", false},
        {"D.C.", "! ! ", false},
    };
    for (const auto& test : cases)
        EXPECT_EQ(IsDoubtful(Word(test.text, test.sure)), test.isDoubtful) << test.text;
}

TEST(DoubtfulWords, SyllablesAreReadSoThatTheyMakeAWord)
{
    // The neighbours are joined to each reading. "zles" stays against a wholly sure "ales" because
    // "puz" and "zles" make a word, and "Wal" wins without one sure letter because "zer" follows.
    const struct
    {
        const char *own, *other, *sure, *before, *behind, *result;
    } cases[] = {
        {"Q", "ry", "", "car", "", "ry"},        {"zles", "ales", "!!!!", "puz", "", "zles"},
        {"Mül", "Mil", "!!!", "", "ler", "Mül"}, {"Wf", "Wal", "", "", "zer", "Wal"},
        {"R-", "se-", "", "mi", "", "se-"},      {"m", "ra", "!!", "se", "", "ra"}, // though "sem" is in a list
    };
    for (const auto& test : cases) {
        const LineResult chosen =
            ChooseReading(Word(test.own, ""), {Word(test.other, test.sure)}, {test.before, test.behind});
        EXPECT_STREQ(chosen.at(0).Recognized, test.result);
    }
}

TEST(DoubtfulWords, TakeTheOtherReadingWhenItIsSureOrInAList)
{
    // One mark serves here for a whole reading, whatever its length.
    constexpr const char *Sure = "!", *Unsure = "";
    // An unsure reading needs a list behind it, so "Tjndall" is refused and a sure "Tindall"
    // taken. The case of the letters follows our own reading: "so*g" and "Song" give "song".
    // Chords are stricter, as a sure reading may not drop a sign: "Am" is refused for "Am/6",
    // while "Cm7" may replace "Cm*" because it has something where the star stands.
    const struct
    {
        const char *own, *other, *sure, *result;
    } cases[] = {
        {"si@nile", "simile", Unsure, "simile"},
        {"mo.sso", "MOSSO", Unsure, "mosso"}, // alone, small letters look like capitals
        {"Inosso", "MOSSO", Unsure, "mosso"},
        {"stin,", "Still,", Sure, "Still,"}, // which has nothing but tall letters
        {"so*g", "Song", Sure, "song"},
        {"Tlndall", "Tindall", Sure, "Tindall"},
        {"Tlndall", "Tjndall", Unsure, "Tlndall"},
        {"Böhm", "Bohm", Sure, "Böhm"}, // our own engine knows more of accents
        {"pièces", "pieces", Sure, "pièces"},
        {"Fraulein", "Fräulein", Sure, "Fräulein"}, // unless only the other reading is a word
        {"Wüllner", "Wiillner", Sure, "Wüllner"},
        {"i9npre", "Eempre", Unsure, "sempre"}, // nearly a word that musicians use
        {"^res.", "cres.", Unsure, "cres."},
        {"^res", "cres", Unsure, "^res"},
        {"~(Mozro'", "-{MOLTO\"", Unsure, "(Molto"}, // dirt around a bracket
        {"ver*iebung", "Verschiebung", Sure, "Verschiebung"},
        {"*race", "rd", Sure, "*race"},
        {"AnllG", "Am/G", Sure, "Am/G"},
        {"F*ll", "Fm", Sure, "F*ll"}, // without its sharp it would be another chord
        {"(;#dim", "Gdim", Sure, "(;#dim"},
        {"B:@7", "Bo7", Sure, "B:@7"}, // a flat that has lost its stem
        {"Cm*", "Cm", Sure, "Cm*"},    // something stands there
        {"Cm*", "Cm7", Sure, "Cm7"},
        {"D%o*", "Db7", Sure, "D%o*"}, // a worn ring
        {"A'us4", "Asus", Sure, "A'us4"},
        {"Am/6", "Am", Sure, "Am/6"},
        {"Gmaj1*", "Gmaj7", Sure, "Gmaj1*"}, // a 13
        {"Gym", "Gm", Sure, "Gym"},
        {"B%maj$", "Bbmaj7", Sure, "B%maj$"}, // something round
        {"Bm@", "Bm?", Sure, "Bm@"},
        {"D*", "Db7", Sure, "D*"},
        {"Em7''*", "Em7", Sure, "Em7''*"},
        {"Tlndall", "", Sure, "Tlndall"},
    };
    for (const auto& test : cases) {
        // An empty text makes an empty list, as if the other engine had read nothing; the last
        // case then keeps its own reading.
        const SymbolList opinion(*test.other != 0 ? 1 : 0, Word(test.other, test.sure));
        const LineResult chosen = ChooseReading(Word(test.own, ""), opinion);
        ASSERT_EQ(chosen.size(), 1u) << test.own;
        EXPECT_STREQ(chosen[0].Recognized, test.result);
        EXPECT_EQ(chosen[0].rect, CRect(100, 0, 200, 20));
    }
}

TEST(DoubtfulWords, AreSureWhenBothEnginesReadTheSame)
{
    // The comma does not count as a difference. The marks go by bytes: "Schäffer," has nine
    // characters, but its "ä" takes two bytes in UTF-8, which makes ten marks.
    const auto chosen = [](const char* other) { return ChooseReading(Word("Schäffer,", ""), {Word(other, "")}).at(0); };
    EXPECT_STREQ(chosen("Schäffer").SureLetters, "!!!!!!!!!!") << "no dictionary is to make \"Schärfer\" of it";
    EXPECT_STREQ(chosen("Schaller").SureLetters, "");
}

TEST(DoubtfulWords, TheOtherEngineDecidesBetweenTwoChords)
{
    SymbolResult word = Word("F*", "! ");
    EXPECT_STREQ(ChooseReading(word, {Word("F9", "!!")}).at(0).Recognized, "F*") << "of which nothing else is known";
    // Once our own engine names its rivals, the other one may pick among them. "F9" is one of the
    // two and is taken; "F7" is not, and is refused however sure it is.
    word.Rivals = {"F#", "F9"};
    EXPECT_STREQ(ChooseReading(word, {Word("F9", "!!")}).at(0).Recognized, "F9");
    EXPECT_STREQ(ChooseReading(word, {Word("F7", "!!")}).at(0).Recognized, "F*");
}

TEST(DoubtfulWords, TellWhyTheOtherReadingIsRefused)
{
    std::string story;
    // The three calls share one string, to which each appends its reading, separated by a comma. A
    // reading that is taken appears without a reason.
    ChooseReading(Word("c*7", ""), {Word("CMaj7", "!")}, {}, &story);
    ChooseReading(Word("Tlndall", ""), {Word("Tjndall", "")}, {}, &story);
    ChooseReading(Word("Tlndall", ""), {Word("Tindall", "!")}, {}, &story);
    EXPECT_EQ(story, "\"CMaj7\" (refused: what stands behind the root may be a sign, and it has none), "
                     "\"Tjndall\" (refused: it is unsure, and in no list), \"Tindall\"");
}

TEST(DoubtfulWords, KeepTheCapitalsInsideNames)
{
    EXPECT_STREQ(ChooseReading(Word("Jean-*aul", ""), {Word("Jean-Paul", "!!!!!!!!!")}).at(0).Recognized, "Jean-Paul");
}

TEST(DoubtfulWords, AreAlsoShownWhenThereIsTimeAndTheListsAndTheLettersDisagree)
{
    EXPECT_TRUE(MayBeMisread(Word("Tolhver", "!!!!!!!")));
    EXPECT_TRUE(MayBeMisread(Word("tor", " !!"))) << "a word, but the print says \"for\"";
    EXPECT_FALSE(MayBeMisread(Word("ber", "!!!"))) << "a syllable";
    EXPECT_TRUE(MayBeMisread(Word("Dws", "!!!"))) << "no syllable";
    EXPECT_FALSE(MayBeMisread(Word("for", "!!!")));
    // The first letter of our own reading is the unsure one. It is where "tor" and "for" differ,
    // whereas "did" and "dib" differ in a letter that is sure.
    const auto chosen = [](const char* own, const char* other, const char* sure) {
        return ChooseReading(Word(own, " !!"), {Word(other, sure)})[0].Recognized.ToStdString();
    };
    EXPECT_EQ(chosen("tor", "for", "!!!"), "for");
    EXPECT_EQ(chosen("tor", "for", ""), "tor");
    EXPECT_EQ(chosen("did", "dib", "!!!"), "did") << "no word is given up for none";
}

TEST(DoubtfulWords, MayBePiecesOfOne)
{
    // The text of the whole is that of its pieces put together, "EtNas" for instance. An empty
    // result means that the pieces stay as they are.
    const auto wholeOf = [](std::vector<const char*> texts, const char* other) {
        LineResult pieces;
        SymbolResult whole = Word("", "");
        for (const char* const text : texts) {
            pieces.push_back(Word(text, ""));
            whole.Recognized += text;
        }
        const LineResult chosen = ChooseWholeWord(whole, pieces, {Word(other, "!")});
        return chosen.empty() ? std::string() : chosen[0].Recognized.ToStdString();
    };
    EXPECT_EQ(wholeOf({"Et", "Nas"}, "Etwas"), "Etwas");
    EXPECT_EQ(wholeOf({"be", "M'egter"}, "bewegter"), "bewegter");
    EXPECT_EQ(wholeOf({"sehr", "zart"}, "sehrzart"), "") << "two words, however close they stand";
    EXPECT_EQ(wholeOf({"gebun"}, "gebunden"), "gebunden") << "a barline has taken the rest";
}

TEST(DoubtfulWords, StandWhereNothingWasReadOnlyIfTheOtherReaderIsSure)
{
    const auto textOf = [](const LineResult& words) {
        return words.empty() ? std::string() : words[0].Recognized.ToStdString();
    };
    const SymbolResult unread = Word("*", "");
    EXPECT_EQ(textOf(ChooseUnreadWord(unread, {Word("ah,", "!!!")})), "ah,");
    EXPECT_EQ(textOf(ChooseUnreadWord(unread, {Word("hrz", "")})), "");
    EXPECT_EQ(textOf(ChooseUnreadWord(unread, {Word("Am", "!!")})), "") << "half of a chord";
    // The box shrinks to 30 by 20 pixels, which has no room for eleven letters, so even a wholly
    // sure reading is refused.
    SymbolResult narrow = unread;
    narrow.rect.right = narrow.rect.left + 30;
    EXPECT_EQ(textOf(ChooseUnreadWord(narrow, {Word("wonderfully", "!!!!!!!!!!!")})), "");
}

TEST(DoubtfulWords, MayBeSeveral)
{
    // The boxes run from 100 to 170 and from 180 to 200. Each word must keep its own, or both
    // would end up at the same note.
    SymbolList opinion{Word("nicht", "!!!!!"), Word("zu", "!!")};
    opinion[0].rect.right = 170;
    opinion[1].rect.left = 180;
    const LineResult chosen = ChooseReading(Word("nicht,-u", ""), opinion);
    ASSERT_EQ(chosen.size(), 2u);
    EXPECT_STREQ(chosen[1].Recognized, "zu");
    EXPECT_EQ(chosen[1].rect.left, 180);
}

TEST(DoubtfulWords, EndBeforeAFingerThatStandsCloseBehindThem)
{
    // The digit that both engines read becomes a word of its own, and the "g" behind it is
    // dropped. The two boxes share an edge, so they neither overlap nor leave a gap.
    const LineResult chosen = ChooseReading(Word("Icgwto4", ""), {Word("legato4g", "")});
    ASSERT_EQ(chosen.size(), 2u);
    EXPECT_STREQ(chosen[0].Recognized, "legato");
    EXPECT_STREQ(chosen[1].Recognized, "4");
    EXPECT_EQ(chosen[0].rect.right, chosen[1].rect.left);
}

TEST(MarksAbove, AccentsMayReachBeyondSlantedLettersButDotsBelongToTheNeighbour)
{
    // Each string is a row of pixels, and what it does not reach stays white. The letter box
    // covers columns 3 to 10 from row 6 down, so the mark is looked for in the rows above, and the
    // last string is the top of the letter.
    const auto markOf = [](std::initializer_list<const char*> rows) {
        CImage image(16, 16);
        int y = 0;
        for (const char* const row : rows) {
            for (int x = 0; row[x] != 0; ++x)
                image.SetPixel(x, y, row[x] == '#');
            ++y;
        }
        return FindMarkAbove(image, {3, 6, 11, 15}).kind;
    };
    // This stroke reaches column 12, beyond the box, and still counts as an accent. A block in
    // columns 10 to 12 is taken for the neighbour's dot, and the same block in columns 6 to 8 is a
    // dot of this letter.
    EXPECT_EQ(markOf({"", "          ###", "         ###", "        ##", "", "", "     ####"}), MarkAbove::Acute);
    EXPECT_EQ(markOf({"", "    ##", "     ##", "      ##", "", "", "     ####"}), MarkAbove::Grave);
    EXPECT_EQ(markOf({"", "          ###", "          ###", "          ###", "", "", "     ####"}), MarkAbove::None);
    EXPECT_EQ(markOf({"", "      ###", "      ###", "      ###", "", "", "     ####"}), MarkAbove::Dot);
    EXPECT_EQ(markOf({"", "", "      ##", "     ####", "    ##  ##", "", "     ####"}), MarkAbove::Circumflex);
    EXPECT_EQ(markOf({"", "    ##", "     ##", "", "", "      #", "     ####"}), MarkAbove::Grave)
        << "the peak of an A belongs to the letter";
}

} // namespace
} // namespace vx

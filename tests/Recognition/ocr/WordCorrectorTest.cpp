/*
 * Checks how misread words are mended with the help of word lists. The tests go from a small list
 * made for the purpose, through the search in lists and the helpers for words and marks, to the
 * built-in English and German dictionaries and the test for a foreign language. Corrections change
 * the string in place, so each case is copied into a CString first. In words and lists "|" divides
 * syllables, while signs such as "@" and "*" stand where a letter was not read.
 */
#include "Recognition/ocr/OcrWordCorrector.h"

#include "Recognition/ocr/OcrTexts.h"

#include <gmock/gmock.h>

namespace vx {
namespace {

// One word to a line, sorted without regard to capitals. "eity" is a rival of "city" that differs
// in a letter easily confused, and "Barth" has no form in small letters.
const OcrWordCorrector
    SmallDictionary(WordList("and\nball\nBarth\nbell\ncity\neity\nhel|lo\nist\nmod|ern\nMoon\nmoon\nschön\n"));

TEST(WordCorrector, FreeTextKeepsItsCapitals)
{
    // Corrections may change the length: "modem" becomes "modern" because "rn" looks like "m". Two
    // marks among the five characters of "h@l@o" are too many, but two among the six of "mo@e@n"
    // are not.
    const std::pair<const char*, const char*> cases[] = {
        {"Hcllo, (modem) 1234", "Hello, (modern) 1234"},
        {"h@llo H*LLO H@LLO", "hello HELLO HeLLO"},
        {"b@ll b$ll", "ball ball"},       // the first letter that makes a word
        {"mo*on m*o*on", "moon moon"},    // specks
        {"h@l@o", "h@l@o"},               // too many marks for its length
        {"mo@e@n sch@n", "modern sch@n"}, // half a character is no letter
        {"a* l", "a* l"},
        {"''bcll''", "\"bell\""},
        {"Bartn bartn", "Barth bartn"}, // no name is made of a word
        {"1st lst", "1st ist"},
    };
    for (const auto& [read, meant] : cases) {
        CString text = read;
        SmallDictionary.CorrectWord(text);
        EXPECT_STREQ(text, meant);
    }
}

TEST(WordCorrector, LyricsTakeTheDictionarysFormAndKeepTheirSyllables)
{
    // The dictionary may move a division, "mo|dem" to "mod|ern", but not change the number of
    // syllables, each of which belongs to a note. So "hcllo" stays, as "hel|lo" has two, and
    // "bc|ll" stays, as "bell" has one.
    const std::pair<const char*, const char*> cases[] = {
        {"Hcl|lo, mo|dem ", "Hel|lo, mod|ern "},
        {"hcllo bc|ll ", "hcllo bc|ll "},
        {"ci|ty ", "ci|ty "},
        {"m@on M@on ", "moon Moon "},
        {"and hcllo|", "and hcllo|"},
    };
    for (const auto& [read, meant] : cases) {
        CString verse = read;
        SmallDictionary.CorrectText(verse);
        EXPECT_STREQ(verse, meant);
    }
}

TEST(WordCorrector, LettersThatAreSureStayAndNoCapitalGetsIntoAWord)
{
    // "!" stands behind a letter that is sure.
    const std::pair<const char*, const char*> cases[] = {
        {"b!c!l!l!", "bcll"}, // no word, but printed so
        {"b!cl!l!", "bell"},  {"B!a!r!t!n", "Barth"}, {"s!c!h!ö!n! s!c!hö!n!", "schön schön"},
        {"b!e!I!l!", "bell"}, // a capital inside a small word is doubtful in any case
    };
    for (const auto& [read, meant] : cases) {
        CString text = read;
        // The cases use "!" to keep the mark visible. The marks have to be gone afterwards even if
        // no word was changed, as in "bcll".
        text.ReplaceChar('!', SureMark);
        SmallDictionary.CorrectWord(text);
        EXPECT_STREQ(text, meant);
    }
}

TEST(WordCorrector, ListsAreSearchedWhereTheyStand)
{
    const WordList list("A\na\nab\nAb|ba\nabbot\nabet\nB\nbet\nbö|se\n");
    using testing::ElementsAre;
    // Capitals and divisions do not matter for the search, and the entries come back as they are
    // written in the list.
    EXPECT_THAT(list.Find("a"), ElementsAre("A", "a"));
    EXPECT_THAT(list.Find("ABBA"), ElementsAre("Ab|ba"));
    // Each mark stands for exactly one letter: four letters fit "Ab|ba" and "abet", but neither
    // "ab" nor "abbot".
    EXPECT_THAT(list.Find("ab@*"), ElementsAre("Ab|ba", "abet"));
    EXPECT_THAT(list.Find("*et"), ElementsAre("bet"));
    EXPECT_THAT(list.Find("böse"), ElementsAre("bö|se"));
    // Beginnings and extensions of "abbot" do not count as found, an empty word finds nothing, and
    // "~" is no placeholder.
    for (const char* const missing : {"", "abb", "abbots", "c", "0", "b~t"}) {
        EXPECT_THAT(list.Find(missing), testing::IsEmpty()) << missing;
    }
}

TEST(WordCorrector, FindsEndsOfWordsAndVariantsOfMarks)
{
    // The result is an index. A bracket ends a word at its edge but belongs to it inside, so "a)b
    // c" ends at the space, 3. Without an end in the text the result is -1.
    EXPECT_EQ(FindWordEnd("word) next", 0), 4);
    EXPECT_EQ(FindWordEnd("a)b c", 0), 3);
    EXPECT_EQ(FindWordEnd("f(x", 0), -1);
    EXPECT_EQ(FindWordEnd("x (y", 2), 2);
    std::vector<std::string> variants;
    for (const ReadWord& variant : MakeMarkVariants(ReadWord::Of("a*b@c")))
        variants.push_back(variant.letters);
    // Each mark is either kept or dropped, which makes four variants of two marks, beginning with
    // the word as it was read.
    EXPECT_THAT(variants, testing::ElementsAre("a*b@c", "a*bc", "ab@c", "abc"));

    CString blanked = "a~b*@^*c$d", removed = blanked;
    // With true a whole run of marks becomes one space, so "*@^*" leaves a single one; with false
    // the marks vanish.
    ReplaceOcrMarks(blanked, true);
    ReplaceOcrMarks(removed, false);
    EXPECT_STREQ(blanked, "a b c d");
    EXPECT_STREQ(removed, "abcd");
}

TEST(WordCorrector, BothLanguagesAreBuiltInAndAMissingListChangesNothing)
{
    // "unchanged" is copied here, before "english" is corrected. "Nclmen" needs two letters turned
    // into one, "cl" into "a".
    CString english = "mcadow wh@sper Evcning", german = "Grüßc Schwest@r Nclmen", unchanged = english;
    OcrWordCorrector(BuiltInWordList("none")).CorrectWord(unchanged);
    EXPECT_EQ(unchanged, english);

    GetWordCorrector(0)->CorrectWord(english);
    GetWordCorrector(1)->CorrectWord(german);
    CString title = "Clair de Lune, molto rit.";
    GetWordCorrector(0)->CorrectWord(title);
    EXPECT_STREQ(title, "Clair de Lune, molto rit.") << "all musicians know these words";
    EXPECT_STREQ(english, "meadow whisper Evening");
    EXPECT_STREQ(german, "Grüße Schwester Namen");
    // An index without a dictionary gives a null pointer, which a caller has to expect.
    EXPECT_EQ(GetWordCorrector(2), nullptr);

    CString number = "II";
    GetWordCorrector(0)->CorrectWord(number);
    EXPECT_STREQ(number, "II") << "nearly any two letters are some abbreviation";
    EXPECT_TRUE(GetWordCorrector(0)->KnowsAsWritten("lean"));
    EXPECT_FALSE(GetWordCorrector(0)->KnowsAsWritten("ing")) << "there is only ING";
}

TEST(WordCorrector, KnowsATextInAnotherLanguage)
{
    const char* const english = "O hear the ev|ening bells, they ling|er by the riv|er while m@@ child|ren sleep";
    const char* const misread = "O hear the evcn|ing bclls, they ling|er by the rlv|er while the child|ren sleep";
    const char* const german = "Die Glo|cken klin|gen ü|ber den Fluss, und al|le Kin|der schla|fen in der Nacht";
    const char* const french = "Les clo|ches son|nent au bord de la ri|viè|re, et tous les en|fants dor|ment dé|jà";
    const OcrWordCorrector &ofEnglish = *GetWordCorrector(0), &ofGerman = *GetWordCorrector(1);

    // Three misread words of fourteen do not make English foreign. Two German words are too little
    // to go by, and an empty text is not foreign either.
    for (const char* text : {english, misread, "Glo|cken klin|gen", ""}) {
        EXPECT_FALSE(ofEnglish.IsForeign(text)) << text;
    }
    EXPECT_TRUE(ofEnglish.IsForeign(german));
    EXPECT_TRUE(ofEnglish.IsForeign(french));
    EXPECT_FALSE(ofGerman.IsForeign(german));
    EXPECT_TRUE(ofGerman.IsForeign(english));
    EXPECT_TRUE(ofGerman.IsForeign(french));
}

TEST(WordCorrector, NoCapitalStandsInsideAPlainWord)
{
    // "GmbH" has to be told from "motO", which ends in a capital as well. Names with a capital
    // after "Mac", "De", an apostrophe or a hyphen stay, and a lone letter or mere dots must pass
    // through unharmed.
    const std::pair<const char*, const char*> cases[] = {
        {"motO", "moto"},
        {"(taceT),", "(tacet),"},
        {"ausdrucksvOll", "ausdrucksvoll"},
        {"GrÖßl", "Größl"},
        {"MacDowell", "MacDowell"},
        {"DeWitt", "DeWitt"},
        {"O'Malley", "O'Malley"},
        {"Saint-Saëns", "Saint-Saëns"},
        {"ADAGIO", "ADAGIO"},
        {"GmbH", "GmbH"},
        {"A", "A"},
        {"...", "..."},
    };
    for (const auto& [read, printed] : cases) {
        CString word(read);
        ReadInnerCapitals(word);
        EXPECT_STREQ(word, printed);
    }
}

} // namespace
} // namespace vx

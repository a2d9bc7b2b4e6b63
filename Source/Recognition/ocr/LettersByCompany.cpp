#include "Recognition/ocr/LettersByCompany.h"

#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/MisreadLetters.h"
#include "Recognition/ocr/MusicTerms.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/WordList.h"

#include <algorithm>
#include <cctype>
#include <optional>
#include <vector>

namespace vx {

namespace {

constexpr int FewestLettersBehindOne = 3; // at the start of a word: "1st" and "1er" are numbers

bool IsLetter(char byte) { return std::isalpha(uint8_t(byte)) != 0; }

/// A stroke between two letters is one, too, and so is one behind the last small letter of a syllable.
void ReadOnesAmongLetters(CString& word)
{
    for (int i = 0; i < word.GetLength(); ++i) {
        const int end = i + word.MidFrom(i).LeadingRunIn("1!").GetLength();
        const bool isBehindLetter = i > 0 && IsLetterByte(word[i - 1]);
        const int lettersBehind = int(std::find_if_not(&word[end], &word[word.GetLength()], IsLetterByte) - &word[end]);
        const bool isBehindSmallLetter = isBehindLetter && IsSmallLetter(word[i - 1]) && // "c1" may be "C1"
                                         (i > 1 || word[0] != 'c');
        const bool endsSyllable = isBehindSmallLetter && word[i] == '1' && end == i + 1 &&
                                  std::isdigit(uint8_t(word[end])) == 0 && !IsChordName(word);
        if (end > i && (endsSyllable || lettersBehind >= (isBehindLetter ? 1 : FewestLettersBehindOne)))
            word = word.Left(i) + CString('l', end - i) + word.MidFrom(end);
    }
}

/// No capital "I" stands behind a small letter, as in "aIl", unless that is a part of a name, as in "McIntyre".
void ReadStrokesInside(CString& word)
{
    if (IsChordName(word) || word.Find("Mc") >= 0 || word.Find("Mac") >= 0)
        return;
    for (int i = 1; i < word.GetLength(); ++i)
        if (word[i] == 'I' && IsSmallLetter(word[i - 1]))
            word = word.Left(i) + "l" + word.MidFrom(i + 1);
}

/// Two bare strokes are an article where Italians or Frenchmen sing, and before the first word of a title; elsewhere
/// they are a number.
void ReadTwoStrokes(LineResult& words, size_t i, bool isSung)
{
    const std::string_view text(words[i].Recognized), core = WithoutPunctuation(text);
    if (core.size() != 2 || core.find_first_not_of("Il1") != core.npos || (core == "11" && !(isSung && i > 0)))
        return;
    const bool goesOn = core.data() + core.size() == text.data() + text.size() && i + 1 < words.size() &&
                        IsLetterByte(words[i + 1].Recognized[0]);
    const bool isArticle = isSung || (goesOn && (i == 0 || text.front() == '"'));
    const int start = int(core.data() - text.data());
    words[i].Recognized =
        words[i].Recognized.Left(start) + (isArticle ? "Il" : "II") + words[i].Recognized.MidFrom(start + 2);
}

/// "1st time" looks like the German "Ist".
void ReadFirst(LineResult& words, size_t i)
{
    static constexpr const char* Counted[] = {"time", "verse", "ending", "voice", "part", "Time", "Verse", "Ending"};
    CString& word = words[i].Recognized;
    if (i + 1 < words.size() && PriceOfReading(std::string_view(word), "1st") <= PriceOfLikelyMistake &&
        std::any_of(std::begin(Counted), std::end(Counted),
                    [&](const char* counted) { return words[i + 1].Recognized.Find(counted) == 0; }))
        word = "1st";
}

/// Nobody sings a number, but "1n" may be an "In".
void ReadSungOnes(CString& word)
{
    for (int i = word.GetLength() - 1; i-- > 0;)
        if (word[i] == '1' && IsLetterByte(word[i + 1])) {
            const bool isCapital = i == 0 && std::string_view("cfhmnrst").find(word[1]) != std::string_view::npos;
            word = word.Left(i) + (isCapital ? "I" : "l") + word.MidFrom(i + 1);
        }
}

/// Verses are counted in Arabic numbers, and each begins with a capital: "1. Der Sänger geht", or "2.I will build".
void ReadNumberOfVerse(LineResult& words)
{
    if (words.empty())
        return;
    CString& first = words[0].Recognized;
    const QString next =
        (first.GetLength() > 2 || words.size() < 2 ? first.MidFrom(2) : words[1].Recognized).ToQString();
    if (first.FindAnyOf(".") != 1 || next.isEmpty())
        return;
    if (first.FindAnyOf("Il") == 0 && next[0].isUpper())
        first = "1" + first.MidFrom(1);
    else if (std::isdigit(uint8_t(first[0])) != 0 && first.MidFrom(2) == "1")
        first = first.Left(2) + "I";
    else if (std::isdigit(uint8_t(first[0])) != 0 && first.MidFrom(2).FindAnyOf("0o") == 0)
        first = first.Left(2) + "O" + first.MidFrom(3);
}

/// No syllable is a mere consonant: where the letters of "Al" touch, they look like one.
void ReadTouchingAl(LineResult& words, size_t i)
{
    const auto isHyphen = [&](size_t other) { return other < words.size() && words[other].Recognized == "-"; };
    const int hyphen = words[i].Recognized.Find("-");
    const CString syllable = hyphen > 0 ? words[i].Recognized.Left(hyphen) : words[i].Recognized;
    if (isHyphen(i - 1) || (hyphen <= 0 && !isHyphen(i + 1)))
        return;
    const double most = syllable.FindAnyOf("aeiouyAEIOUY") >= 0 ? PriceOfBareStroke : PriceOfLikelyMistake;
    for (const char* const printed : {"Al", "al"})
        if (PriceOfReading(std::string_view(syllable), printed) <= most)
            words[i].Recognized = printed + words[i].Recognized.MidFrom(syllable.GetLength());
}

/// "A11" is the name of a chord only among others.
void ReadOnesAtEnd(CString& word)
{
    const std::string_view core = WithoutPunctuation(std::string_view(word));
    if (core.size() < 3 || core.substr(core.size() - 2) != "11" || !IsLetterByte(core[core.size() - 3]))
        return;
    const int end = int(core.data() + core.size() - std::string_view(word).data());
    const CString read = word.Left(end - 2) + "ll";
    if (IsKnownWord(read))
        word = read + word.MidFrom(end);
}

/// The other words of "sotto voce" and its like tell the one that was misread.
void ReadUsualDirections(LineResult& words)
{
    for (size_t first = 0; first < words.size(); ++first) {
        std::vector<CString> direction{words[first].Recognized};
        for (size_t next = first + 1; next < std::min(first + LongestUsualDirection, words.size()); ++next) {
            if (words[next].rect.left - words[next - 1].rect.right > words[next].rect.Height())
                break;
            direction.push_back(words[next].Recognized);
            std::optional<MeantWord> meant = FindMisreadWord(direction);
            for (size_t place = 0; place < direction.size() && !meant; ++place) // as the other engine has read it
                if (const CString& other = words[first + place].Alternative; !other.IsEmpty()) {
                    const CString own = std::exchange(direction[place], other);
                    meant = FindMisreadWord(direction);
                    direction[place] = own;
                }
            if (meant) {
                words[first + meant->place].Recognized = meant->text;
                words[first + meant->place].SureLetters = CString('!', meant->text.GetLength());
            }
        }
    }
}

/// Of "Molto moderato" in small capitals only the first letter is as tall as a capital.
void ReadSmallCapitals(LineResult& words)
{
    const auto hasSmallLetters = [](const CString& word) {
        const std::string_view text(word);
        return std::count_if(text.begin(), text.end(), IsSmallLetter) > 1;
    };
    for (size_t i = 1; i < words.size(); ++i)
        if (const CString term = std::string(WithoutPunctuation(std::string_view(words[i].Recognized)));
            IsMusicTerm(term) && !hasSmallLetters(term) && hasSmallLetters(words[i - 1].Recognized) &&
            words[i].rect.left - words[i - 1].rect.right <= words[i].rect.Height())
            words[i].Recognized.ToLower();
}

} // namespace

void ReadByCompany(CString& word, bool isInsideWord)
{
    if (word.GetLength() < 2)
        return;
    if (IsLetter(word[1]) && word.FindAnyOf(".,") == 0) // a speck or a part of the letter
        word = word.MidFrom(1);
    const bool isNumber = word.FindAnyOf("123456789") >= 0 && word.LeadingRunIn("0123456789oOlI().,-") == word;
    if (isNumber)
        word.ReplaceChar('o', '0');
    if (isNumber || word.FindAnyOf("234567890") >= 0) {
        if (word.FindAnyOf("p") != 1) // "Op.9"
            word.ReplaceChar('O', '0');
        word.ReplaceChar('l', '1');
        word.ReplaceChar('I', '1');
    }
    ReadOnesAmongLetters(word);
    ReadStrokesInside(word);
    const QString letters = word.ToQString();
    const bool hasSmallLetter = std::any_of(
        letters.begin(), letters.end(), [](QChar letter) { return letter.isLower() && letter != QLatin1Char('l'); });
    const bool isSyllable = CountCharacters(std::string(WithoutPunctuation(std::string_view(word))).c_str()) == 2 &&
                            QStringLiteral("AEOUÄÖÜ").contains(letters[0]); // as in "Al-len"
    if (isInsideWord) {
        if (word[0] == 'I')
            word = "l" + word.MidFrom(1);
        return;
    }
    if (!hasSmallLetter && word.Find("ll") < 0 && !isSyllable)
        word.ReplaceChar('l', 'I');
    // No word begins with a small "l" before a consonant: "Ich", "I'll", but "l'amour".
    const char second = word[1] == '\'' ? word[2] : word[1];
    if (word[0] == 'l' && std::string_view("bcdfgkmnpqrstvwx").find(second) != std::string_view::npos)
        word = "I" + word.MidFrom(1);
    if (word == "l'll")
        word = "I'll";
}

void ReadLoneStroke(LineResult& words, size_t i)
{
    const auto isHyphen = [&](size_t other) { return other < words.size() && words[other].Recognized == "-"; };
    if (words[i].Recognized == "l" || words[i].Recognized == "I")
        words[i].Recognized = isHyphen(i - 1) && isHyphen(i + 1) ? "l" : "I";
}

void ReadFlatsAsLetters(LineResult& words)
{
    for (SymbolResult& word : words)
        if (WithoutPunctuation(std::string_view(word.Recognized)).size() == 2 &&
            word.Recognized.FindAnyOf("AEOaeo") == 0)
            word.Recognized.ReplaceChar('%', 'h');
}

void ReadByCompany(LineResult& words, bool isSung)
{
    if (isSung)
        ReadNumberOfVerse(words);
    for (size_t i = 0; i < words.size(); ++i) {
        ReadTwoStrokes(words, i, isSung);
        ReadFirst(words, i);
        ReadOnesAtEnd(words[i].Recognized);
        if (isSung) {
            ReadSungOnes(words[i].Recognized);
            if (i > 0 && words[i].Recognized == "1") // behind the number of the verse
                words[i].Recognized = "I";
            ReadTouchingAl(words, i);
        }
    }
}

void ReadDirections(LineResult& words)
{
    ReadUsualDirections(words);
    ReadSmallCapitals(words);
    for (size_t i = 0; i < words.size(); ++i)
        if (CString& word = words[i].Recognized; word == "piu" || word == "Piu")
            word = word.Left(2) + "ù";
        else if (word == "I" && i + 1 < words.size() && words[i + 1].Recognized.Find("solo") == 0)
            word = "1"; // of the players, as in "a 2"; a Roman number has a point
        else if (LooksLikePiu(word) && i + 1 < words.size() && IsMusicTerm(words[i + 1].Recognized))
            word = "più";
}

} // namespace vx

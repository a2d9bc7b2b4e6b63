/*
 * Small helpers for recognised UTF-8 text: they replace marks and printed signs, strip punctuation
 * and verse numbers, estimate the height of a word and count characters or letters. They keep no
 * state, and they work on bytes, telling characters apart by the top two bits of each.
 */
#include "Recognition/ocr/OcrTexts.h"

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

// No replacement contains a sign that another entry looks for, so the order does not matter.
constexpr std::pair<const char*, const char*> PlainTypography[] = {
    {"—", "-"}, {"–", "-"}, {"’", "'"}, {"‘", "'"}, {"ﬁ", "fi"}, {"ﬂ", "fl"},
};

template <class Test>
int CountBytes(std::string_view text, Test test)
{
    return int(std::count_if(text.begin(), text.end(), test));
}

} // namespace

void ReplaceOcrMarks(CString& text, bool toBlank)
{
    text.ReplaceAll(CString(SureMark, 1), "");
    // All kinds of marks become "*" first, so that a mixed run such as "@^" shrinks like one of
    // equal marks. Four in a row become two with the next line and one with the line after it.
    for (const char mark : std::string_view(OcrMarks))
        text.ReplaceChar(mark, '*');
    text.ReplaceAll("***", "*");
    text.ReplaceAll("**", "*");
    text.ReplaceAll("*", toBlank ? " " : "");
}

void SimplifyTypography(CString& text)
{
    for (const auto& [printed, plain] : PlainTypography)
        text.ReplaceAll(printed, plain);
}

void JoinOe(CString& text)
{
    text.ReplaceAll("oeu", "œu");
    text.ReplaceAll("Oeu", "Œu");
    text.ReplaceAll("oeil", "œil");
    text.ReplaceAll("Oeil", "Œil");
}

std::string_view WithoutPunctuation(std::string_view word)
{
    constexpr std::string_view Punctuation = ".,;:!?-_'\"()";
    const size_t start = word.find_first_not_of(Punctuation);
    // For "(arco)," the start is 1 and the last letter is at 4, which gives 4 bytes. The result is
    // a view into the argument and must not outlive it.
    return start == word.npos ? std::string_view() : word.substr(start, word.find_last_not_of(Punctuation) + 1 - start);
}

double HeightInCapitals(std::string_view word)
{
    struct Letters
    {
        std::string_view letters;
        double above;
        double below;
    };
    constexpr Letters Kinds[] = {
        {"acemnorsuvwxz", 0.7, 0},
        {"gpqy", 0.7, 0.3},
        {"j", 1, 0.3},
        {"it0123456789ABCDEFGHIJKLMNOPRSTUVWXYZ", 1, 0}, // the tail of a Q is long in some faces
        {"bdfhkl", 1.05, 0},
        {".-", 0, 0},
    };
    double above = 0, below = 0;
    for (const char letter : word) {
        const Letters* const kind = std::find_if(std::begin(Kinds), std::end(Kinds), [&](const Letters& each) {
            return each.letters.find(letter) != std::string_view::npos;
        });
        if (kind == std::end(Kinds))
            return 0;
        // The highest and the lowest letter may be different ones: "Largo" takes 1 from its "L"
        // and 0.3 from its "g", which makes 1.3.
        above = std::max(above, kind->above);
        below = std::max(below, kind->below);
    }
    return above + below;
}

CString WithoutNumberOfVerse(const CString& word)
{
    constexpr size_t LongestNumber = 2; // digits
    const std::string_view text(word);
    size_t start = 0;
    // Each round takes one number with its point. "2.You" stops at the "Y" with start at 2, and
    // "1.3." is used up entirely. "100." stays because it has three digits, and "12" because no
    // point follows.
    for (size_t point = 0; (point = text.find_first_not_of("0123456789", start)) != text.npos; start = point + 1)
        if (text[point] != '.' || point == start || point - start > LongestNumber)
            break;
    return word.MidFrom(int(start));
}

int CountCharacters(const char* text)
{
    // Continuation bytes are left out, so "für" has 4 bytes but 3 characters.
    return CountBytes(text, [](char byte) { return (byte & 0xC0) != 0x80; });
}

int CountLetters(const char* text)
{
    return CountBytes(text, [](char byte) { return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z'); });
}

int CountLettersWithAccented(const char* text)
{
    // The first byte of any character outside ASCII counts, so a curly apostrophe is taken for a
    // letter too.
    return CountLetters(text) + CountBytes(text, [](char byte) { return (byte & 0xC0) == 0xC0; }); // that begin one
}

int CountLettersAndDigits(const char* text)
{
    return CountLetters(text) + CountBytes(text, [](char byte) { return byte >= '0' && byte <= '9'; });
}

} // namespace vx

#include "Recognition/ocr/OcrTexts.h"

#include <algorithm>

namespace vx {

namespace {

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
    return start == word.npos ? std::string_view() : word.substr(start, word.find_last_not_of(Punctuation) + 1 - start);
}

int CountCharacters(const char* text)
{
    return CountBytes(text, [](char byte) { return (byte & 0xC0) != 0x80; });
}

int CountLetters(const char* text)
{
    return CountBytes(text, [](char byte) { return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z'); });
}

int CountLettersAndDigits(const char* text)
{
    return CountLetters(text) + CountBytes(text, [](char byte) { return byte >= '0' && byte <= '9'; });
}

} // namespace vx

#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vx {

inline bool IsSmallLetter(char byte) { return byte >= 'a' && byte <= 'z'; }
inline bool IsCapitalLetter(char byte) { return byte >= 'A' && byte <= 'Z'; }
inline uint8_t AsSmallLetter(char byte) { return uint8_t(IsCapitalLetter(byte) ? byte - 'A' + 'a' : byte); }

/// Words that are searched where they stand, so that a long list costs nothing until it is asked. Only the letters of
/// ASCII have a case here, and all lengths count bytes.
class WordList
{
public:
    /// Each word ends its line, and may have "|" between its syllables. They are in the order that
    /// tools/dictionaries/sort-words gives them. The text has to outlive the list.
    explicit WordList(std::string_view text = {}) : text(text) {}

    /// All words with these letters, whatever their capitals, as they stand in the list. A mark of OcrTexts.h that
    /// stands for an unread letter fits any.
    std::vector<std::string_view> Find(std::string_view letters) const;

private:
    struct Lines
    {
        size_t begin, end; ///< in the text
    };

    uint8_t LetterAt(size_t line, size_t index) const; ///< 0 behind the last one
    size_t LineBehind(size_t line) const { return text.find('\n', line) + 1; }
    size_t FirstLineAbove(Lines lines, size_t index, uint8_t letter) const;
    void Collect(Lines lines, std::string_view letters, size_t index, std::vector<std::string_view>& found) const;

    std::string_view text;
};

/// A list that is built into the program: "en", "ger" or "music".
WordList BuiltInWordList(std::string_view name);

} // namespace vx

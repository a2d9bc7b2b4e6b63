#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

/// The texts of a MusicXML file, in which lines and blanks are as its program has left them.
namespace vx::musicxml {

inline bool IsBlank(char letter) { return letter == ' ' || letter == '\t' || letter == '\r' || letter == '\n'; }
inline bool IsBlank(std::string_view text)
{
    return std::all_of(text.begin(), text.end(), [](char letter) { return IsBlank(letter); });
}

/// What is longer than any text in music would only keep the program from drawing it.
inline std::string_view Limit(std::string_view text)
{
    constexpr size_t Longest = 5000; // bytes
    if (text.size() <= Longest)
        return text;
    size_t end = Longest;
    while (end > 0 && (static_cast<uint8_t>(text[end]) & 0xC0) == 0x80) // within a character
        --end;
    return text.substr(0, end);
}

/// A tab within the text is a blank: drawn, it would lead to the next stop for tabs.
inline std::string Trim(std::string_view text)
{
    while (!text.empty() && IsBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && IsBlank(text.back()))
        text.remove_suffix(1);
    std::string trimmed(text);
    std::replace(trimmed.begin(), trimmed.end(), '\t', ' ');
    return trimmed;
}

/// Returns its lines without the blanks around them; none that is empty.
inline std::vector<std::string> SplitLines(std::string_view text)
{
    std::vector<std::string> lines;
    text = Limit(text);
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of("\r\n"), text.size());
        if (const std::string_view line = text.substr(0, end); !IsBlank(line))
            lines.push_back(Trim(line));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

/// Names and titles are drawn in one line, wherever the file breaks them.
inline std::string OnOneLine(std::string_view text)
{
    std::string all;
    for (const std::string& line : SplitLines(text))
        all += (all.empty() ? "" : " ") + line;
    return all;
}

} // namespace vx::musicxml

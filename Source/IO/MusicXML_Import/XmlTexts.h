#pragma once

#include <algorithm>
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

inline std::string Trim(std::string_view text)
{
    while (!text.empty() && IsBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && IsBlank(text.back()))
        text.remove_suffix(1);
    return std::string(text);
}

/// Returns its lines without the blanks around them; none that is empty.
inline std::vector<std::string> SplitLines(std::string_view text)
{
    std::vector<std::string> lines;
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

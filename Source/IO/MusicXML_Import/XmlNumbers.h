#pragma once

#include <QByteArray>

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string_view>

/// Numbers in the texts of a file. Blanks before a number are skipped, and what follows it does not count.
namespace vx::musicxml {

/// Returns nothing for a text without a number. One that is too large for 32 bits is still too large afterwards.
inline std::optional<int64_t> ReadNumber(std::string_view text)
{
    constexpr int64_t Largest = int64_t{1} << 40;
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    const bool isNegative = text.substr(0, 1) == "-";
    text.remove_prefix(isNegative || text.substr(0, 1) == "+" ? 1 : 0);
    std::optional<int64_t> number;
    for (size_t i = 0; i < text.size() && text[i] >= '0' && text[i] <= '9'; ++i)
        number = std::min(number.value_or(0) * 10 + (text[i] - '0'), Largest);
    return number && isNegative ? -*number : number;
}

/// Returns 0 for a text that is no number.
inline double ReadDecimal(std::string_view text)
{
    return text.empty() ? 0 : QByteArray(text.data(), static_cast<int>(text.size())).toDouble();
}

/// A number outside the range counts as none.
inline std::optional<int> ReadNumber(std::string_view text, int least, int most)
{
    const std::optional<int64_t> number = ReadNumber(text);
    if (!number || *number < least || *number > most)
        return std::nullopt;
    return static_cast<int>(*number);
}

/// A number outside the range is brought into it.
inline std::optional<int> ReadLimitedNumber(std::string_view text, int least, int most)
{
    const std::optional<int64_t> number = ReadNumber(text);
    if (!number)
        return std::nullopt;
    return static_cast<int>(std::clamp<int64_t>(*number, least, most));
}

} // namespace vx::musicxml

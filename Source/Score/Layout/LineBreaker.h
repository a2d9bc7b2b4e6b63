#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace vx {

/// Breaks a row of bars into lines that are about equally full. Knows nothing of music; lengths are of any unit.
class LineBreaker
{
public:
    struct Bar
    {
        int64_t width;
        int64_t moreAtStart; ///< what it needs besides when it begins a line
        bool isBound;        ///< It stays in the line of the bar before it.
        bool opensLine;      ///< It never follows another one in its line.
    };

    explicit LineBreaker(std::vector<Bar> bars) : bars(std::move(bars)) {}

    /// Fills one line after the other with what fits. Returns the end of each.
    std::vector<size_t> Fill(int64_t width) const;

    /// Returns the ends of so many lines that differ little, none wider than that. There are fewer when there are no
    /// more bars, and more when they do not fit.
    std::vector<size_t> Share(size_t lineCount, int64_t mostWidth) const;

private:
    std::vector<size_t> FindMostEven(size_t first, size_t lineCount, int64_t mostWidth) const;

    std::vector<Bar> bars;
};

} // namespace vx

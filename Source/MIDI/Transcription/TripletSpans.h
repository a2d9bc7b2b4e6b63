#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace vx {

class CMidiMeasure;

/// Where a measure has triplets though its notes go onto a grid of halves. Somebody in the bar must play one whole, or
/// each dotted rhythm would pass for two thirds and a third. All times count from the start of the bar.
class TripletSpans
{
public:
    /// The finest triplets are those of the notes one step longer than the grid.
    TripletSpans(const CMidiMeasure& measure, int32_t grid);

    /// Returns the third that a note begins with or ends at; nothing for a time that belongs on the grid.
    std::optional<int32_t> FindThird(int32_t time) const;
    /// Returns the shortest length of a note that begins there: outside triplets that of the grid.
    int32_t FindUnit(int32_t time, int32_t grid) const;

private:
    struct Span
    {
        int32_t start;
        int32_t length;
        int32_t latitude; ///< So near to a third a note is meant to begin there. The grid is a third of a step away.

        int32_t GetThird(int number) const { return start + static_cast<int32_t>(int64_t{length} * number / 3); }
        int FindNearest(int32_t time) const; ///< 0 to 3
        bool Holds(int32_t time) const;
        bool Fits(const std::vector<int32_t>& starts) const;
        bool IsPlayedWhole(const std::vector<int32_t>& starts) const;
    };
    const Span* FindSpan(int32_t time) const;

    std::vector<Span> spans;
};

} // namespace vx

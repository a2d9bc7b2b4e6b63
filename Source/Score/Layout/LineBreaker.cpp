#include "Score/Layout/LineBreaker.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace vx {

std::vector<size_t> LineBreaker::Fill(int64_t width) const
{
    std::vector<size_t> ends;
    int64_t taken = 0;
    for (size_t start = 0, next = 0; start < bars.size(); start = next) {
        int64_t needed = 0;
        do
            needed += bars[next].width;
        while (++next < bars.size() && bars[next].isBound);
        if (taken != 0 && (taken + needed > width || bars[start].opensLine)) {
            ends.push_back(start);
            taken = 0;
        }
        taken += needed + (taken == 0 ? bars[start].moreAtStart : 0);
    }
    ends.push_back(bars.size());
    return ends;
}

std::vector<size_t> LineBreaker::Share(size_t lineCount, int64_t mostWidth) const
{
    // The narrowest lines that are no more hold about as much as each other.
    lineCount = std::max(lineCount, Fill(mostWidth).size());
    int64_t tooNarrow = 0;
    while (mostWidth - tooNarrow > 1) {
        const int64_t width = (tooNarrow + mostWidth) / 2;
        (Fill(width).size() <= lineCount ? mostWidth : tooNarrow) = width;
    }
    // What they have left has gathered in the last one. The lines before it take their part.
    constexpr size_t LinesToShare = 12; // for each line that is nearly empty or still missing
    std::vector<size_t> ends = Fill(mostWidth);
    const size_t missing = lineCount - ends.size();
    const size_t kept = ends.size() - std::min(ends.size(), LinesToShare * (missing + 1));
    const std::vector<size_t> last = FindMostEven(kept == 0 ? 0 : ends[kept - 1], lineCount - kept, mostWidth);
    if (!last.empty()) {
        ends.resize(kept);
        ends.insert(ends.end(), last.begin(), last.end());
    }
    return ends;
}

/// Returns nothing when the bars cannot be broken into so many lines. The sum of the squares is least when all lines
/// are equally wide.
std::vector<size_t> LineBreaker::FindMostEven(size_t first, size_t lineCount, int64_t mostWidth) const
{
    constexpr double Impossible = std::numeric_limits<double>::infinity();
    struct Way
    {
        double squares = Impossible;
        size_t lastStart = 0;
    };
    // The best way to each bar, by the number of lines before it
    std::vector<std::vector<Way>> ways(lineCount + 1, std::vector<Way>(bars.size() + 1));
    ways[0][first].squares = 0;
    for (size_t line = 0; line < lineCount; ++line) {
        for (size_t start = first; start < bars.size(); ++start) {
            const double before = ways[line][start].squares;
            auto width = static_cast<double>(bars[start].moreAtStart);
            for (size_t end = start; before < Impossible && end < bars.size();) {
                const bool isFirst = end == start;
                if (!isFirst && bars[end].opensLine)
                    break;
                do
                    width += static_cast<double>(bars[end].width);
                while (++end < bars.size() && bars[end].isBound);
                if (!isFirst && width > static_cast<double>(mostWidth))
                    break;
                Way& way = ways[line + 1][end];
                if (before + width * width <= way.squares) // the fuller lines first, where there is a choice
                    way = {before + width * width, start};
            }
        }
    }
    std::vector<size_t> ends;
    size_t end = bars.size();
    for (size_t line = lineCount; line > 0 && ways[line][end].squares < Impossible; --line)
        end = ways[line][ends.emplace_back(end)].lastStart;
    std::reverse(ends.begin(), ends.end());
    return ends;
}

} // namespace vx

#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <vector>

namespace vx {

class SystemLine;

/// How the lines of a part stood on its pages before an edit.
struct FormerPages
{
    /// Returns how many of these lines each page should have now. Where lines have come or gone, a page that begins
    /// with the same bar as before keeps their number.
    std::vector<size_t> FindIn(const std::vector<SystemLine*>& lines) const;
    /// Whether there was a line with the same bars, at the top of a page if this one is.
    bool HadLine(const SystemLine& line) const;
    static std::vector<int32_t> ListBarsOf(const SystemLine& line);

    std::vector<size_t> lineCounts;
    std::vector<int32_t> firstBars;                  ///< their ids
    std::set<std::vector<int32_t>> barsOfLines = {}; ///< as ListBarsOf returns them
};

} // namespace vx

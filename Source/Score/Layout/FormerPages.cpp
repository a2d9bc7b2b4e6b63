#include "Score/Layout/FormerPages.h"

#include "Score/Layout/SystemLine.h"
#include "Score/System.h"

#include <algorithm>
#include <numeric>

namespace vx {

std::vector<size_t> FormerPages::FindIn(const std::vector<SystemLine*>& lines) const
{
    if (lines.size() == std::accumulate(lineCounts.begin(), lineCounts.end(), size_t{0}))
        return lineCounts;
    std::vector<size_t> counts = {0};
    size_t page = 0; // of those before
    for (const SystemLine* line : lines) {
        const auto former = std::find(firstBars.begin(), firstBars.end(), line->FirstBar().GetId());
        const bool beginsPage = former != firstBars.end();
        if (counts.back() > 0 && (beginsPage || counts.back() >= lineCounts[page])) {
            counts.push_back(0);
            page = std::min(page + 1, lineCounts.size() - 1);
        }
        if (beginsPage)
            page = former - firstBars.begin();
        ++counts.back();
    }
    return counts;
}

} // namespace vx

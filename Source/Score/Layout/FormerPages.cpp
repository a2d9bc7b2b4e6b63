/*
 * Carries the division into pages over from before an edit, recognising pages by the id of their
 * first bar and lines by the ids of all their bars. It needs one count for each first bar, in the
 * same order.
 */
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
        // With counts {3, 3} and one line added to the first page, the fourth line exceeds 3 and
        // opens a page; the old first bar of page two then opens another: {3, 1, 3}.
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

bool FormerPages::HadLine(const SystemLine& line) const
{
    return barsOfLines.count(ListBarsOf(line)) != 0 &&
           (!line.IsFirstOnPage() ||
            std::find(firstBars.begin(), firstBars.end(), line.FirstBar().GetId()) != firstBars.end());
}

std::vector<int32_t> FormerPages::ListBarsOf(const SystemLine& line)
{
    std::vector<int32_t> ids;
    for (const CSystem* bar : line.GetBars())
        ids.push_back(bar->GetId());
    return ids;
}

} // namespace vx

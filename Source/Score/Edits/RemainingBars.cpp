/*
 * Takes the lines touched by a deletion and refills them with the bars that stay, widening the
 * range by one neighbouring line per round until RefillLines accepts it. The bars are collected
 * afresh each round, so the returned list matches the final range.
 */
#include "Score/Edits/RemainingBars.h"

#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/System.h"

#include <algorithm>
#include <iterator>

namespace vx {

std::vector<CSystem*> SpreadOverLines(CEditTransaction& transaction, const CSystem& firstChanged, int firstGoing,
                                      int lastGoing)
{
    constexpr double LeastShare = 0.6; // of a line
    const std::vector<SystemLine*> lines = firstChanged.GetPart().CollectLines();
    const auto findLine = [&](int bar) {
        return std::find_if(lines.begin(), lines.end(),
                            [&](const SystemLine* line) { return line->LastBar().GetIndex() >= bar; });
    };
    auto first = findLine(firstChanged.GetIndex());
    auto end = std::next(findLine(lastGoing));
    while (true) {
        std::vector<CSystem*> staying;
        for (auto line = first; line != end; ++line) {
            for (CSystem* bar : (*line)->GetBars()) {
                if (bar->GetIndex() < firstGoing || bar->GetIndex() > lastGoing)
                    staying.push_back(bar);
            }
        }
        if (staying.empty())
            return staying;
        // A forced break at either edge stops the range from growing across it. With no neighbour
        // left to take in, the least share falls to 0, as no further bars could fill the line.
        const bool hasNext = end != lines.end() && !(*end)->FirstBar().HasForcedBreak();
        const bool hasPrevious = first != lines.begin() && !(*first)->FirstBar().HasForcedBreak();
        const PageFormat& page = (*first)->GetPage().GetFormat();
        if (RefillLines(transaction, staying, page, hasNext || hasPrevious ? LeastShare : 0))
            return staying;
        hasNext ? ++end : --first;
    }
}

} // namespace vx

#pragma once

#include "Score/Chunks/Chunk.h"
#include "Score/Drawing/PrintedHeights.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreUnits.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <map>
#include <random>

namespace vx {

/// Where a place on a staff line is in the view's window. The x counts layout units from the left edge of the line.
inline QPoint PointOnLine(CVexmora4View& view, CScore& score, const StaffLine& line, int x, int height,
                          bool isPrintedHeight = false)
{
    ScoreDrawContext canvas(score.textStyles);
    canvas.SetScale(view.GetZoomFactor());
    canvas.ResetPageLayout(PageFlowMode(score.GetViewMode()));
    score.RegisterPages(canvas);
    line.MakeCurrent(canvas);
    const PrintedHeights heights(canvas, isPrintedHeight);
    return view.ToWindow({canvas.DeviceX(x), canvas.DeviceYOfFinePosition(height)}).ToQPoint();
}

/// The middle of what is drawn through the item.
inline QPoint PointOnItem(CVexmora4View& view, CScore& score, const HitItem& item)
{
    return PointOnLine(view, score, item.GetStaffLine(), (item.left + item.right) / 2,
                       item.top + (item.bottom - item.top) / 2, HasPrintedHeight(item.GetChunk()));
}

/// On or near something of the current line, or of one that the user scrolls to.
inline QPoint FindPointInScore(CVexmora4View& view, CScore& score, std::mt19937& random, bool mayScroll)
{
    const auto below = [&](size_t limit) { return int(random() % limit); };
    ScoreContext& context = *view.GetContext();
    if (mayScroll) {
        const auto lines = score.GetParts()[below(score.GetParts().size())]->CollectLines();
        context.GoToLine(*lines[below(lines.size())]);
    }
    const auto& staves = context.GetCurrentSystemLine().GetStaffLines();
    if (staves.empty())
        return {100, 100};
    StaffLine& line = *staves[below(staves.size())];
    line.EnsureDisplayItems();
    const auto& items = (below(6) == 0 ? line.GetBarlineItems() : line.GetDisplayItems()).GetItems();
    if (items.empty() || below(4) == 0) {
        const int x = below(line.GetWidth() + 1);
        return PointOnLine(view, score, line, x, HeightAt(below(20) - 6));
    }
    std::map<RecordTag, std::vector<const HitItem*>> kinds; // so that rare ones get their share
    for (const HitItem* item : items)
        kinds[item->GetChunk().tag].push_back(item);
    const auto& kind = std::next(kinds.begin(), below(kinds.size()))->second;
    return PointOnItem(view, score, *kind[below(kind.size())]);
}

} // namespace vx

#include "Score/Layout/StaffDistances.h"

#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

/// Returns how far apart the lines of two staves must lie, so that at no place the contents of the two meet.
int32_t FindRoomBetween(const StaffLine& upper, const StaffObstacles& underUpper, const StaffLine& lower,
                        const StaffObstacles& overLower, RoomOfStaves least)
{
    const auto asLength = [](const StaffLine& line, int32_t height) {
        return int64_t{height} * line.GetStaffSpace() / Steps(2);
    };
    int64_t room = 0;
    for (size_t bar = 0; bar < upper.GetMeasures().size(); ++bar) {
        const int32_t freeUnder = upper.GetHeightOfMissingLines(*upper.GetMeasures()[bar], true);
        const int32_t freeOver = lower.GetHeightOfMissingLines(*lower.GetMeasures()[bar], false);
        const int32_t used = least.usesMissingLines ? 1 : 0;
        room = std::max(room, asLength(upper, least.betweenLines - used * freeUnder) +
                                  asLength(lower, least.betweenLines - used * freeOver));
        const StaffObstacles::Profile down = underUpper.GetProfile(*upper.GetMeasures()[bar], true);
        const StaffObstacles::Profile up = overLower.GetProfile(*lower.GetMeasures()[bar], false);
        for (size_t i = 0, widest = down.size(); i < down.size(); ++i) {
            if (widest < i && down[i] <= down[widest] && up[i] <= up[widest])
                continue; // as nearly everywhere
            widest = i;
            room = std::max(room, asLength(upper, down[i] + least.betweenSigns - freeUnder) +
                                      asLength(lower, up[i] + least.betweenSigns - freeOver));
        }
    }
    return static_cast<int32_t>(std::min<int64_t>(room, INT16_MAX));
}

} // namespace

int64_t FindNewHeight(const SystemLine& line)
{
    int64_t height = 2 * line.FirstBar().GetParam(CSystem::LineSpacing);
    for (const auto& staffLine : line.GetStaffLines()) {
        const CMeasure& measure = staffLine->FirstMeasure();
        height +=
            staffLine->GetHeight() + measure.GetParam(CMeasure::SpaceAbove) + measure.GetParam(CMeasure::SpaceBelow);
    }
    return height;
}

void CloseUp(const SystemLine& line, const std::vector<StaffObstacles>& obstacles, RoomOfStaves least)
{
    const auto& staffLines = line.GetStaffLines();
    for (size_t i = 1; i < staffLines.size(); ++i) {
        const StaffLine& upper = *staffLines[i - 1];
        const StaffLine& lower = *staffLines[i];
        const int32_t below = upper.FirstMeasure().GetParam(CMeasure::SpaceBelow);
        const int32_t above = lower.FirstMeasure().GetParam(CMeasure::SpaceAbove);
        const int32_t needed =
            FindRoomBetween(upper, obstacles[upper.GetStaffIndex()], lower, obstacles[lower.GetStaffIndex()], least);
        if (needed >= below + above)
            continue;
        const auto newBelow = static_cast<int32_t>(int64_t{below} * needed / (below + above));
        for (CMeasure* measure : upper.GetMeasures())
            measure->SetParam(CMeasure::SpaceBelow, newBelow);
        for (CMeasure* measure : lower.GetMeasures())
            measure->SetParam(CMeasure::SpaceAbove, needed - newBelow);
    }
}

void ShrinkToPage(const SystemLine& line, int32_t room)
{
    constexpr double Smallest = 0.92;
    const int32_t around = 2 * line.FirstBar().GetParam(CSystem::LineSpacing); // This stays as it is.
    const double factor = static_cast<double>(room - around) / static_cast<double>(FindNewHeight(line) - around);
    if (factor >= 1 || factor < Smallest)
        return;
    const CSystemManager::UpdatePause pause(line.FirstBar().GetManager());
    for (const auto& staffLine : line.GetStaffLines()) {
        for (CMeasure* measure : staffLine->GetMeasures()) {
            for (const CMeasure::Param param : {CMeasure::LineSpacing, CMeasure::SpaceAbove, CMeasure::SpaceBelow})
                measure->SetParam(param, static_cast<int32_t>(measure->GetParam(param) * factor));
        }
    }
}

} // namespace vx

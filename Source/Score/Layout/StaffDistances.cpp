/*
 * Works out how close the staves of a line can stand, and changes their spaces accordingly.
 * FindObstacles gathers what sticks out of each staff; CloseUp and MoveApart hand this to
 * FindRoomBetween for each pair of neighbours, the first to reduce the spaces and the second to
 * widen them with undo. FindNewHeight adds up the height that results, and ShrinkToPage uses it to
 * scale a line that is slightly too high.
 */
#include "Score/Layout/StaffDistances.h"

#include "Score/Layout/BarContents.h"
#include "Score/Layout/BeamPlacement.h"
#include "Score/Layout/LyricRow.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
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
    // Each staff converts with its own staff space, as the two may differ in size: a height of
    // Steps(2) is one space of that staff.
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
        // A column can be skipped if neither side reaches further than at the last column
        // computed, since its sum cannot be larger. The index starts out of range, so the first
        // column is always computed. Both profiles must have the same number of columns.
        for (size_t i = 0, widest = down.size(); i < down.size(); ++i) {
            if (widest < i && down[i] <= down[widest] && up[i] <= up[widest])
                continue; // as nearly everywhere
            widest = i;
            room = std::max(room, asLength(upper, down[i] + least.betweenSigns - freeUnder) +
                                      asLength(lower, up[i] + least.betweenSigns - freeOver));
        }
    }
    // The result lies between 0 and INT16_MAX, however far the signs reach.
    return static_cast<int32_t>(std::min<int64_t>(room, INT16_MAX));
}

void AddSigns(StaffObstacles& obstacles, const CStaff& staff)
{
    static const std::vector<RecordTag> atNotes = {tags::Slur, tags::Tuplet, tags::Fermata};
    for (const CMeasure* measure : staff.GetMeasures()) {
        AddNotes(obstacles, *measure, {});
        ForEachAtStaff(*measure, atNotes,
                       [&](const AtStaff& sign) { obstacles.Add(*measure, sign.from, sign.to, sign.extent); });
    }
    AddBeams(obstacles, staff);
    for (const StaffSign& sign : CollectSigns(staff)) {
        for (const auto& [measure, from, to] : sign.GetStretches()) {
            // Tuplets have been added above already, together with the notes.
            if (sign.GetTag() != tags::Tuplet)
                obstacles.Add(*measure, from, to, sign.GetExtent());
        }
    }
}

void AddWords(StaffObstacles& obstacles, const StaffLine& line)
{
    const int verses = line.MaxLyricLineCount();
    const int32_t top = line.GetLyricPosition() + (verses == 0 ? 0 : RiseOfVerses(line, verses));
    if (verses > 0)
        ForEachStretchOfWords(line, [&](const CMeasure& measure, int32_t from, int32_t to) {
            obstacles.Add(measure, from, to, {top, top - HeightOfVerses(line, verses)});
        });
}

} // namespace

std::vector<StaffObstacles> FindObstacles(const CPart& part)
{
    // One entry for each staff, in the order of GetStaves. Everything below looks them up by
    // GetStaffIndex, so the two must agree.
    std::vector<StaffObstacles> obstacles;
    for (const auto& staff : part.GetSystemManager().GetStaves())
        AddSigns(obstacles.emplace_back(*staff), *staff);
    for (const SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines())
            AddWords(obstacles[staffLine->GetStaffIndex()], *staffLine);
    }
    return obstacles;
}

int32_t FindRoomAddedForWords(const StaffLine& line)
{
    // The part of the space below that is not in the measure's own parameter.
    return line.GetSpaceBelow() - line.FirstMeasure().GetParam(CMeasure::SpaceBelow);
}

int64_t FindNewHeight(const SystemLine& line)
{
    // The spaces are read from the parameters of the first measures, so values that CloseUp has
    // just set are counted.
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
        // Staves are only brought closer here. As needed is never negative, the sum of the spaces
        // is above zero from here on and can be divided by.
        if (needed >= below + above)
            continue;
        // Both spaces shrink in proportion: 300 below and 100 above with 200 needed become 150 and
        // 50. The lower staff gets the remainder, so rounding loses nothing.
        const auto newBelow = static_cast<int32_t>(int64_t{below} * needed / (below + above));
        for (CMeasure* measure : upper.GetMeasures())
            measure->SetParam(CMeasure::SpaceBelow, newBelow);
        for (CMeasure* measure : lower.GetMeasures())
            measure->SetParam(CMeasure::SpaceAbove, needed - newBelow);
    }
}

void MoveApart(CEditTransaction& transaction, const SystemLine& line, const std::vector<StaffObstacles>& obstacles)
{
    const auto widen = [&](const StaffLine& staffLine, CMeasure::Param side, int32_t length) {
        CMeasure& first = staffLine.FirstMeasure(); // The others are ready to begin the next line.
        first.SetParamWithUndo(transaction, side, first.GetParam(side) + length);
    };
    for (size_t i = 1; i < line.GetStaffLines().size(); ++i) {
        const StaffLine& upper = *line.GetStaffLines()[i - 1];
        const StaffLine& lower = *line.GetStaffLines()[i];
        const int32_t needed = FindRoomBetween(upper, obstacles[upper.GetStaffIndex()], lower,
                                               obstacles[lower.GetStaffIndex()], ChosenStaves);
        int32_t lacking = needed - upper.GetSpaceBelow() - lower.GetSpaceAbove();
        if (lacking > 0) {
            // The parameter lacks the room added for words, so this has to be made up as well.
            // With a parameter of 100, a space below of 140, 100 above and 300 needed, 60 + 40 =
            // 100 is shared out, and both become 150.
            lacking += FindRoomAddedForWords(upper);
            widen(upper, CMeasure::SpaceBelow, lacking / 2);
            // Takes the odd unit that the halving leaves over.
            widen(lower, CMeasure::SpaceAbove, lacking - lacking / 2);
        }
    }
}

void ShrinkToPage(const SystemLine& line, int32_t room)
{
    constexpr double Smallest = 0.92;
    const int32_t around = 2 * line.FirstBar().GetParam(CSystem::LineSpacing); // This stays as it is.
    // Only what lies between the outer margins is scaled. For a room of 1000, margins of 100 and a
    // height of 1060 the factor is 900 / 960, about 0.94. From 1 up the line fits already, and
    // below Smallest it is left as it is.
    const double factor = static_cast<double>(room - around) / static_cast<double>(FindNewHeight(line) - around);
    if (factor >= 1 || factor < Smallest)
        return;
    // Lives until the function returns, and so spans all the changes below.
    const CSystemManager::UpdatePause pause(line.FirstBar().GetManager());
    for (const auto& staffLine : line.GetStaffLines()) {
        for (CMeasure* measure : staffLine->GetMeasures()) {
            for (const CMeasure::Param param : {CMeasure::LineSpacing, CMeasure::SpaceAbove, CMeasure::SpaceBelow})
                measure->SetParam(param, static_cast<int32_t>(measure->GetParam(param) * factor));
        }
    }
}

} // namespace vx

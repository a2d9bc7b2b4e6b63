// Note positions and heights against the device pixels of the draw context.
#include "Score/Drawing/ScoreDrawContext.h"

#include "Score/Drawing/Ink.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/ScoreUnits.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

// Converts between places on a staff and y in device pixels. A position is a step with a flag for
// the current staff or the one above or below; a height is a position shifted up by eight bits,
// with a fraction of a step under it. FindStaffOfPosition turns the flag into a staff and a shift,
// and the ways to pixels build on that. The ways back find a step with NearestStep, and
// HeightNearPosition adds the fraction. The results hold only for the current page and line.
constexpr int TopLine = ReferenceStep + 8;

// The shift rounds down, so the fraction counts upwards even in a negative height: -1 is position
// -1 with fraction 255. HeightOfStep has to match these eight bits.
int PositionOf(int height) { return height >> 8; }
int FractionOf(int height) { return height & 0xFF; }

} // namespace

/// Of a staff. Its lines lie whole pixels apart, and so do the notes on them: see PrintedHeights.
double ScoreDrawContext::PixelsPerStep(const StaffLineRecord& staff) const
{
    return (printedHeights ? staff.exactLineSpacing : staff.lineSpacing) / 2;
}

/// The step of the staff that is nearest to y, of all that are a multiple of the stride away from its top line.
int ScoreDrawContext::NearestStep(const StaffLineRecord& staff, int y, int stride) const
{
    constexpr double LeastStep = 0.1; // on a staff without a size, too
    // With the staff at 100 and 4 pixels per step, y = 110 is 2.5 steps down. A stride of 1 makes
    // it 3, as halves round down the page; a stride of 2 makes it 2, the second line.
    const double steps = (y - staff.y) / std::max(PixelsPerStep(staff), LeastStep);
    return StepOf(staff.topPosition - stride * int(std::floor(steps / stride + 0.5)));
}

// Without a staff in the wanted direction the own one is returned with a shift, as if another
// stood that far away. Whoever counts from staff.y has to add the shift.
ScoreDrawContext::PlaceOnStaff ScoreDrawContext::FindStaffOfPosition(int position) const
{
    const StaffLineRecord& own = GetStaffRecord();
    const int flags = position & PositionFlags;
    if (!HasCurrentStaff() || (flags != PositionOnStaffAbove && flags != PositionOnStaffBelow))
        return {own, 0};
    const std::vector<StaffLineRecord>& lines = pages[size_t(currentPage)].staffLines;
    const auto isPassedOver = [&](const StaffLineRecord& line) {
        return line.partiallyVisible && !own.partiallyVisible; // notes of ordinary staves do not stand on ossias
    };
    size_t index = size_t(currentLine);
    // The walk must not leave the line of music: if the staff passed over is itself the first, no
    // staff is left and the own one is used with -spaceAbove.
    if (flags == PositionOnStaffAbove) {
        while (index > 0 && !lines[index].isFirst && isPassedOver(lines[index - 1]))
            --index;
        return index > 0 && !lines[index].isFirst ? PlaceOnStaff{lines[index - 1], 0}
                                                  : PlaceOnStaff{own, -own.spaceAbove};
    }
    while (!lines[index].isLast && index + 1 < lines.size() && isPassedOver(lines[index + 1]))
        ++index;
    return !lines[index].isLast && index + 1 < lines.size() ? PlaceOnStaff{lines[index + 1], 0}
                                                            : PlaceOnStaff{own, own.spaceBelow};
}

int ScoreDrawContext::DeviceYOfPosition(int position) const
{
    const PlaceOnStaff place = FindStaffOfPosition(position);
    const StaffLineRecord& staff = place.record;
    // The cast cuts towards the top line: 3 steps of 3.5 pixels come to 10 pixels, below it as
    // well as above it.
    return staff.y + place.shift + int((StepOf(staff.topPosition) - StepOf(position)) * PixelsPerStep(staff));
}

int ScoreDrawContext::DeviceYOfFinePosition(int height) const
{
    if (printedHeights)
        return int(DeviceYOfFinePositionExact(height));
    const int step = FindStaffOfPosition(PositionOf(height)).record.lineSpacing / 2;
    // A fraction of 255 makes a full step: with a line spacing of 8 it raises by 4 pixels, and 128
    // raises by 2.
    return DeviceYOfPosition(PositionOf(height)) - step * FractionOf(height) / 255;
}

double ScoreDrawContext::DeviceYOfFinePositionExact(int height) const
{
    const PlaceOnStaff place = FindStaffOfPosition(PositionOf(height));
    const StaffLineRecord& staff = place.record;
    const double step = staff.exactLineSpacing / 2;
    return staff.y + place.shift + (StepOf(staff.topPosition) - StepOf(PositionOf(height))) * step -
           std::trunc(step) * FractionOf(height) / 255;
}

double ScoreDrawContext::InkYOfPosition(int position) const
{
    const PlaceOnStaff place = FindStaffOfPosition(position);
    const StaffLineRecord& staff = place.record;
    return MiddleOfLine(staff.y + place.shift, ThinStroke()) +
           (StepOf(staff.topPosition) - StepOf(position)) * PixelsPerStep(staff);
}

double ScoreDrawContext::InkYOfHeight(int height) const
{
    const double step = PixelsPerStep(FindStaffOfPosition(PositionOf(height)).record);
    return InkYOfPosition(PositionOf(height)) - step * FractionOf(height) / HeightOfStep;
}

/// Only the staves right beside it in the same line of music are neighbours.
bool ScoreDrawContext::HasNeighbour(int flag) const
{
    // If there is no other staff, the own record comes back and fails the comparison of numbers.
    // With one ossia above, staff 5 has only staff 3 as its upper neighbour.
    const StaffLineRecord &own = GetStaffRecord(), &other = FindStaffOfPosition(flag).record;
    return flag == PositionOnStaffAbove ? !own.isFirst && other.staffNumber + 1 + own.ossiasAbove == own.staffNumber
                                        : !own.isLast && other.staffNumber == own.staffNumber + 1 + own.ossiasBelow;
}

int ScoreDrawContext::PositionOfDeviceY(int y, bool allowNeighbour, int preference) const
{
    const StaffLineRecord& own = GetStaffRecord();
    const int ownStep = NearestStep(own, y, 1);
    if (!allowNeighbour || !HasCurrentStaff())
        return ownStep | PositionOnOwnStaff;

    if (HasNeighbour(PositionOnStaffAbove)) {
        const int step = NearestStep(FindStaffOfPosition(PositionOnStaffAbove).record, y, 1);
        // Between two staves y stays with the own staff, on ledger lines, unless the preference
        // names the neighbour. Past the neighbour's bottom line it goes there without one.
        if ((preference == PositionOnStaffAbove && ownStep > TopLine) || step > ReferenceStep)
            return step | PositionOnStaffAbove;
    }
    if (HasNeighbour(PositionOnStaffBelow)) {
        const int step = NearestStep(FindStaffOfPosition(PositionOnStaffBelow).record, y, 1);
        if ((preference == PositionOnStaffBelow && ownStep < ReferenceStep) || step < TopLine)
            return step | PositionOnStaffBelow;
    }
    return ownStep | PositionOnOwnStaff;
}

int ScoreDrawContext::HeightOfDraggedHead(int y, int from, int otherHands) const
{
    const auto positionOn = [&](int flag) { return NearestStep(FindStaffOfPosition(flag).record, y, 1) | flag; };
    const auto distanceTo = [&](int flag) {
        const int step = StepOf(positionOn(flag));
        return std::max({step - TopLine, ReferenceStep - step, 0});
    };
    const int present = StaffFlagOf(PositionOf(from));
    const auto attracts = [&](int flag) {
        if (flag != PositionOnOwnStaff && (!HasCurrentStaff() || !HasNeighbour(flag)))
            return false;
        // The own staff, and one named in otherHands, attract before y reaches them, but only when
        // more than twice as near: distances of 2 and 6 steps move the head, 3 and 6 do not.
        if (flag == PositionOnOwnStaff || (flag & otherHands) != 0)
            return 2 * distanceTo(flag) < distanceTo(present);
        const int step = StepOf(positionOn(flag));
        return flag == PositionOnStaffAbove ? step > ReferenceStep : step < TopLine;
    };
    int nearest = present;
    for (const int flag : {PositionOnOwnStaff, PositionOnStaffAbove, PositionOnStaffBelow}) {
        // On equal distances the head stays where it is.
        if (attracts(flag) && distanceTo(flag) < distanceTo(nearest))
            nearest = flag;
    }
    return HeightNearPosition(positionOn(nearest), y);
}

int ScoreDrawContext::FinePositionOfDeviceY(int y, bool allowNeighbour, int preference) const
{
    return HeightNearPosition(PositionOfDeviceY(y, allowNeighbour, PositionOf(preference)), y);
}

int ScoreDrawContext::HeightNearPosition(int position, int y) const
{
    const int yOfPosition = DeviceYOfPosition(position);
    // At least one pixel, or a tiny staff would divide by zero below.
    const int step = std::max(1, DeviceYOfPosition(position - 1) - yOfPosition);
    // With position 10 at y = 110 and 4 pixels per step, y = 109 adds a quarter of a step. y = 112
    // takes off half a step, which reads as position 9 and a half.
    return position * HeightOfStep + (yOfPosition - y) * HeightOfStep / step;
}

HeightOnPage ScoreDrawContext::HeightOfDeviceY(int y, bool nearestStep) const
{
    const auto countFrom = [&](int staffFlag) {
        const PlaceOnStaff place = FindStaffOfPosition(staffFlag);
        // NearestStep counts from staff.y and knows no shift, so it is taken off y first.
        // HeightNearPosition gets the plain y, since DeviceYOfPosition adds the shift itself.
        const int position = NearestStep(place.record, y - place.shift, 1) | staffFlag;
        return nearestStep ? position * HeightOfStep : HeightNearPosition(position, y);
    };
    return {countFrom(PositionOnOwnStaff), countFrom(PositionOnStaffAbove), countFrom(PositionOnStaffBelow)};
}

int ScoreDrawContext::LinePositionOfDeviceY(int y) const
{
    return NearestStep(GetStaffRecord(), y, 2) | PositionOnOwnStaff;
}

int ScoreDrawContext::LyricLineY(int height, int line, int eighths) const
{
    const int pitch = CTextDataDrawer::GetLinePitch(textStyles->GetStyle(CETextStyleMgr::LyricStyle), scale);
    return int(DeviceYOfFinePositionExact(height) - eighths * pitch / 8 + line * pitch);
}

} // namespace vx

/*
 * Works out the rectangles in which the symbols of a staff, or of one of its measures, are looked
 * for. StaffZones passes the ends of the staff, and BarZones the columns between two barlines, to
 * ZonesBetween. That sizes the zones by the height of the staff and cuts them back where
 * NeighbourStaff finds another staff above or below.
 */
#include "Recognition/staves/StaffZones.h"

namespace vx {

namespace {

SearchZones ZonesBetween(const CRunLengthImage& image, const StaffTable& table, int index, int left, int right)
{
    // A staff may slope, so a row is averaged over both ends: 100 at the left and 110 at the right
    // give 105.
    const auto meanRow = [&](const StaffRecord& staff, int (StaffSegment::*row)() const) {
        return ((StaffLinesAt(staff, left).*row)() + (StaffLinesAt(staff, right).*row)()) / 2;
    };
    const StaffSegment atLeft = StaffLinesAt(table[index], left), atRight = StaffLinesAt(table[index], right);
    const int top = meanRow(table[index], &StaffSegment::OuterTop),
              bottom = meanRow(table[index], &StaffSegment::OuterBottom);
    const int height = bottom - top, half = height / 2;
    // The middle zone goes by the outermost rows instead of the mean, so that a sloping staff
    // stays inside it at both ends.
    SearchZones zones{{left, top - 2 * height, right, top},
                      {left, std::min(atLeft.OuterTop(), atRight.OuterTop()) - half, right,
                       std::max(atLeft.OuterBottom(), atRight.OuterBottom()) + half},
                      {left, bottom, right, bottom + 2 * height}};

    if (const StaffRecord* upper = NeighbourStaff(table, index, -1)) {
        const int edge = meanRow(*upper, &StaffSegment::Bottom);
        // Adding half gives back the staff's own highest row, so a quarter of the gap to the
        // neighbour stays free. With that row at 120, half 40 and edge 100, the top moves from 80
        // to 105.
        zones.staff.top = std::max(zones.staff.top, edge + (zones.staff.top + half - edge) / 4);
        zones.above.top = std::max(zones.above.top, edge + height / 4);
    }
    if (const StaffRecord* lower = NeighbourStaff(table, index, +1)) {
        const int edge = meanRow(*lower, &StaffSegment::Top);
        zones.staff.bottom = std::min(zones.staff.bottom, edge - (edge - zones.staff.bottom + half) / 4);
        zones.below.bottom = std::min(zones.below.bottom, edge - height / 4);
    }
    return {image.Clipped(zones.above), image.Clipped(zones.staff), image.Clipped(zones.below)};
}

} // namespace

bool StandBesideEachOther(const StaffRecord& a, const StaffRecord& b)
{
    return a.sideGroupFlags && b.sideGroupFlags && (b.xEnd <= a.xStart || b.xStart >= a.xEnd);
}

const StaffRecord* NeighbourStaff(const StaffTable& table, int staff, int direction)
{
    const StaffRecord& own = table[staff];
    // The direction has to be -1 or +1, as 0 would never leave the staff itself.
    for (int i = staff + direction; i >= 0 && i < table.Count(); i += direction) {
        const StaffRecord& other = table[i];
        if (!other.ossiaStaff && !StandBesideEachOther(own, other))
            return &other;
    }
    return nullptr;
}

SearchZones StaffZones(const CRunLengthImage& image, const StaffTable& table, int staff)
{
    return ZonesBetween(image, table, staff, table[staff].xStart, table[staff].xEnd);
}

std::optional<SearchZones> BarZones(const CRunLengthImage& image, const StaffTable& table, int staff,
                                    const BarlineRow& barlines, int barline, int leastLeft)
{
    const int u = image.Scale().unit, xEnd = table[staff].xEnd, count = int(barlines.size());
    if (barline >= count || xEnd - barlines[barline].x1 < table[staff].space)
        return std::nullopt;
    const int left = std::max(barlines[barline].x1, leastLeft) + u;
    const int right = (barline + 1 < count ? barlines[barline + 1].x0 : xEnd) - u;
    // Where leastLeft lies beyond the next barline, the zones get no width instead of a right edge
    // left of their left one.
    return ZonesBetween(image, table, staff, left, std::max(left, right));
}

} // namespace vx

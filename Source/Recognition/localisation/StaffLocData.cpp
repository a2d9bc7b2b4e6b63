#include "Recognition/localisation/StaffLocData.h"

namespace vx {

bool OverlapsStaff(const StaffLocData& staff, const XYWHRect& box)
{
    const StaffRecord& record = *staff.context.record;
    const StaffSegment lines = StaffLinesAt(record, box.CentreX());
    return RectIntersectionArea(box,
                                {record.xStart, lines.Top(), record.xEnd - record.xStart + 1, lines.Height() + 1}) > 0;
}

} // namespace vx

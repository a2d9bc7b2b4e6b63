#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/BarlineTable.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

/// A stretch of dark columns that a scan along a staff or a gap has found, with its neighbours in that scan.
struct ColumnRun
{
    static constexpr int Far = 2 * LargestPageSide;

    int x = 0;
    int width = 0;
    int previousEnd = -Far;
    int nextStart = Far;

    int End() const { return x + width; }
    bool IsLast() const { return nextStart == Far; }
};

/// Where a stroke may leave its staff and still be a barline.
struct OpenEnds
{
    bool above = false;
    bool below = false;
};

/// The widest stroke, in pixels, that may be a thick barline.
int WidestBarline(const StaffRecord& staff, int unit);
/// In fat print the lines of a repeat barline run into each other.
inline int WidestFusedBarline(const StaffRecord& staff) { return 5 * staff.space / 2; }
/// The least ink in a column of a barline: half the height of an ordinary staff.
int LeastBarlineInk(const StaffRecord& staff);

// Each answers the stroke in a run, whose kind is None when it is no barline.
BarlineEntry ClassifyStaffRunInSystem(const CRunLengthImage& image, const StaffRecord& staff, const ColumnRun& run,
                                      OpenEnds openEnds);
BarlineEntry ClassifyStaffRunAlone(const CRunLengthImage& image, const StaffRecord& staff, const ColumnRun& run);
BarlineEntry ClassifyGapRun(const CRunLengthImage& image, const StaffRecord& upper, const StaffRecord& lower,
                            const ColumnRun& run);

} // namespace vx

#pragma once

#include "Recognition/localisation/StaveParams.h"

namespace vx {

/// Tells whether a glyph between the second and the fourth line is a rising stroke with a dot on each side.
class CMeasureRepeatDetector
{
public:
    CMeasureRepeatDetector(const StaveParams& staff, const CRect& candidate)
        : image(*staff.image), lines(staff.LinesAt(candidate.left)), box(candidate)
    {}

    bool Detect();

    // After that has answered true
    const CRect& Box() const { return box; }
    bool IsDoubtful() const { return doubtful; }

private:
    struct Row;
    class Half;

    bool CheckFrame();
    int EdgeOfInk(int from, int direction, int tolerance) const;
    Row BlackRunsOfRow(int y) const;
    bool Rises() const;
    double ScoreRows() const;

    const CRunLengthImage& image;
    const StaffSegment lines;
    CRect box;
    bool doubtful = false;
};

} // namespace vx

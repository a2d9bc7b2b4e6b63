#pragma once

#include "Recognition/builder/RecogArc.h"
#include "Recognition/localisation/StaveParams.h"

namespace vx {

/// Tells whether a flat shape below a staff is a piece of a pedal line, and follows that line over its notches to the
/// hooks at its ends. One tracker serves for one shape.
class CPedalLineTracker
{
public:
    explicit CPedalLineTracker(const StaveParams& staff);

    bool Detect(const CRect& candidate); ///< whose bottom lies on the line

    CRect box; ///< of the whole line, with its hooks
    HooklessEnds open;
    std::vector<int> gaps; ///< the columns of the notches, where the pedal is changed

private:
    enum class End
    {
        Odd, ///< something else goes on there
        Plain,
        Hook,
        Notch,
    };
    /// What lies between two notches or ends.
    struct Segment
    {
        struct Side
        {
            CPoint last; ///< pixel of the line
            End end = End::Odd;
            int reach = 0; ///< the column where its hook ends, or where the line goes on behind its notch
        };
        const Side& Towards(int direction) const { return direction < 0 ? left : right; }
        double Coverage() const;

        Side left, right;
        double straightness = 0; ///< 1 from four spaces of a thin line on
        CRect box;               ///< with its hooks, and with the notches at its ends
    };

    bool BelowStaff(CPoint point) const;
    Segment MeasureSegment(CPoint near) const;
    Run RunBeside(int x, const Run& run) const; ///< the black one of that column that touches it, if any
    void ProbeEnd(Segment& segment, int direction) const;
    bool Extend(Segment segment, int direction); ///< false when there is no hook at that end

    const StaveParams& staff;
    const CRunLengthImage& image;
    const int tolerance; ///< the thickest line
};

} // namespace vx

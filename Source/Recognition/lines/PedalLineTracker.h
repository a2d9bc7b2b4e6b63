#pragma once

#include "Recognition/localisation/StaveParams.h"

namespace vx {

/// Tells whether a flat shape below a staff is a piece of a pedal line, and follows that line over its notches to the
/// hooks at its ends. One tracker serves for one shape.
class CPedalLineTracker
{
public:
    explicit CPedalLineTracker(const StaveParams& staff);

    bool Detect(const CRect& candidate); ///< whose bottom lies on the line

    CRect box;             ///< of the whole line, with its hooks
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
        End& EndAt(int direction) { return direction < 0 ? left : right; }
        double Coverage() const;

        CRect line; ///< without its hooks
        int row = 0;
        double straightness = 0; ///< 1 from four spaces of a thin line on
        CRect box;               ///< with them, and with the notches at its ends
        End left = End::Odd, right = End::Odd;
    };

    bool BelowStaff(CPoint point) const;
    Segment MeasureSegment(CPoint near) const;
    End ProbeEnd(Segment& segment, int direction) const;
    void Extend(Segment segment, int direction);

    const StaveParams& staff;
    const CRunLengthImage& image;
    const int tolerance; ///< the thickest line
};

} // namespace vx

#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/BarlineTable.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

// Tests that tell a barline from the stems, clefs and brackets that also make dark columns. They only look at
// profiles of small windows; those are cut to the page.

/// The column nearest to a start whose count reaches the threshold, not left of the least one; -1 when there is none.
int NearestColumnAtLeast(const Profile& columns, int start, int threshold, int least = 0);

/// The lines of a staff across a stroke: how dark the stroke and the staff beside it are.
class StrokeProbe
{
public:
    StrokeProbe(const CRunLengthImage& image, int left, int right) : image(image), left(left), right(right) {}

    /// The stroke's own columns, with so many more on each side.
    ProfileStats Columns(int top, int bottom, int margin = 0) const;
    /// Whether the stroke has ink in every row, within so many columns of it.
    bool RunsThrough(int top, int bottom, int margin) const;

    /// The ink in the emptiest column on each side of the stroke.
    struct Sides
    {
        int left = 0;
        int right = 0;

        int Difference() const { return std::abs(left - right); }
        int Larger() const { return std::max(left, right); }
    };
    Sides SideMinima(int top, int bottom, int width) const;

    /// Whether the sides differ by no more than the tolerance, and the stroke is darker than both by the contrast.
    bool StandsOut(int top, int bottom, int sideWidth, int tolerance, int contrast) const;
    /// Whether the stroke shows in the highest and in the lowest quarter of its rows.
    bool ShowsAtBothEnds(int top, int bottom) const;

private:
    const CRunLengthImage& image;
    const int left, right;
};

/// Whether the darkest stroke in a window has the same on both sides, as a barline has and a stem has not.
bool CheckGapRunSides(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& window, int meanSpace);

/// Whether a stroke between two staves is no line at all: the stems of two notes stand above each other, with paper
/// between them and heads on one side.
bool AreStemsInLine(const CRunLengthImage& image, const StaffRecord& upper, const StaffRecord& lower,
                    const BarlineEntry& stroke);

/// Whether a stroke from the top line to the bottom line ends there, and has nothing but the staff beside it.
bool CheckStrokeNeighbourhood(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& stroke, int reach);

/// A stroke seen row by row between the lines of its staff. Unlike a profile of columns, that bears a slant.
struct StrokeRows
{
    static StrokeRows Of(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& stroke);

    int width = 0;        ///< the median one
    int inkedPercent = 0; ///< of the rows
    int barePercent = 0;  ///< of the rows: nothing hangs on the stroke there
};

/// Whether a stroke is a bare line from the top of the staff to its bottom.
bool IsPlainLine(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& stroke);

/// Whether a stroke stops short of an outer line of the staff, or has a head or a beam on one side of an end.
bool IsStem(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& stroke);

/// Whether a stroke on a tablature is a chord on all strings. That is as tall as a barline, but its numbers leave gaps
/// between the strings, and do not have the same width everywhere.
bool IsChordOfNumbers(const CRunLengthImage& image, const StaffRecord& staff, const BarlineEntry& stroke);

// Whether a stroke stops at the edge of its staff, or else runs on as far as only a barline does.
bool CheckStrokeEndsAbove(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& stroke);
bool CheckStrokeEndsBelow(const CRunLengthImage& image, const StaffRecord& staff, const Rect16& stroke);

} // namespace vx

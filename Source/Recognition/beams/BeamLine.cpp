/*
 * Does the arithmetic of beams taken as straight thick lines, and decides from slope, position and
 * ink whether two pieces are one beam. The sign of the thickness tells on which edge the ends lie;
 * Normalize makes it positive and orders the ends from left to right, as TryMerge expects of both
 * pieces. JoinBeamHalves instead takes two traces that run away from the stem.
 */
#include "Recognition/beams/BeamLine.h"

#include <cmath>

namespace vx {

namespace {

constexpr double LargestSlopeDifference = 0.9; // of two pieces of one beam
constexpr int LeastConnectingInk = 650;        // per mille

int Rounded(double value) { return int(value + 0.5); }

bool HaveLikeSlopes(const BeamLine& a, const BeamLine& b)
{
    return std::abs(a.slope - b.slope) < LargestSlopeDifference;
}

// The ends of both must lie within reach of the other line, 7 rows for a thickness of 8, and the
// rows they span must not be apart. Thicknesses have to be positive here.
bool LieAlongEachOther(const BeamLine& a, const BeamLine& b)
{
    const int reach = int(0.75 * a.thickness + 1.5);
    const auto endsLieOn = [&](const BeamLine& ends, const BeamLine& line) {
        return LineDistance({ends.x1, ends.y1}, {line.x1, line.y1}, line.slope) <= reach &&
               LineDistance({ends.x2, ends.y2}, {line.x1, line.y1}, line.slope) <= reach;
    };
    const auto liesAbove = [](const BeamLine& upper, const BeamLine& lower) {
        return upper.thickness + std::max(upper.y1, upper.y2) < std::min(lower.y1, lower.y2);
    };
    return !liesAbove(a, b) && !liesAbove(b, a) && endsLieOn(a, b) && endsLieOn(b, a);
}

/// What lies between two pieces that do not overlap.
CRect GapBetween(const BeamLine& left, const BeamLine& right)
{
    CRect gap;
    gap.Union({left.x2, left.y2, left.x2 + 1, left.y2 + left.thickness},
              {right.x1 - 1, right.y1, right.x1, right.y1 + right.thickness});
    // IsSolid passes one or two columns without looking at the ink, so narrow gaps are widened to
    // five: a width of 2 grows by 1 and 2.
    if (gap.Width() <= 3)
        gap.Grow((5 - gap.Width()) / 2, 0, (6 - gap.Width()) / 2, 0);
    return gap;
}

} // namespace

int LineYAt(int x, CPoint through, double slope) { return through.y + Rounded((x - through.x) * slope); }

int LineDistance(CPoint point, CPoint through, double slope)
{
    return std::abs(LineYAt(point.x, through, slope) - point.y);
}

BeamLine BeamLine::FromPoints(CPoint first, CPoint second, int thickness)
{
    BeamLine line{true, first.x, first.y, second.x, second.y, thickness, 1};
    if (first.x < second.x)
        line.UpdateSlope();
    return line;
}

int BeamLine::YAt(int x) const { return LineYAt(x, {x1, y1}, slope); }

void BeamLine::UpdateSlope()
{
    if (x1 != x2)
        slope = double(y2 - y1) / (x2 - x1);
}

void BeamLine::SetRange(int left, int right)
{
    // The right end comes first, while x1 and y1 still hold the old left end that YAt starts from.
    // With slope 0.5 through (10, 20), a range of 20 to 40 gives rows 25 and 35.
    if (right != x2)
        y2 = YAt(right);
    y1 = YAt(left);
    x1 = left;
    x2 = right;
}

void BeamLine::Normalize()
{
    if (x2 < x1) {
        std::swap(x1, x2);
        std::swap(y1, y2);
    }
    // Ends on the lower edge move up by the thickness: row 50 with -8 becomes row 42 with 8.
    if (thickness < 0) {
        y1 = std::max(0, y1 + thickness);
        y2 = std::max(0, y2 + thickness);
        thickness = -thickness;
    }
}

void BeamLine::BlendWith(const BeamLine& other)
{
    // Lengths of 30 and 10 with slopes 0.2 and 0.4 give 0.25. A line of no length gets no share,
    // which also avoids 0 / 0.
    const double ownShare = Length() == 0 ? 0 : double(Length()) / (Length() + other.Length());
    slope = ownShare * slope + (1 - ownShare) * other.slope;
}

void BeamLine::RecountLines(const StaveParams& staff)
{
    if (!valid || lineCount < 2 || thickness == 0)
        return;
    const int usual = staff.beamThickness.Mean(), measured = lineCount * std::abs(thickness);
    if (std::abs(measured - lineCount * usual) <= usual / 2)
        return;
    // Two lines of 12 where 8 is usual measure 24 instead of 16, so they become three of 8. As at
    // least two were counted before, the divisor can't reach 0.
    lineCount += measured > lineCount * usual ? 1 : -1;
    thickness = (thickness < 0 ? -1 : 1) * RoundedMean(measured, lineCount);
}

bool BeamLine::IsSolid(const CRect& rect, const CRunLengthImage& image)
{
    return rect.Width() <= 2 || rect.Height() <= 2 ||
           image.BlackCount(rect) >= (rect.Width() * rect.Height() * 5 + 4) / 8;
}

bool BeamLine::IsConnected(const CRect& rect, const StaveParams& staff) const
{
    const int s = staff.Space(), y = YAt(rect.left);
    const bool isAbove = rect.top < y;
    if (x2 < rect.left || x1 >= rect.right || (isAbove ? y - rect.bottom : rect.top - y) > 2 * s)
        return false;
    const int end = std::min(isAbove ? y : rect.bottom, staff.image->Height() - 1);
    // Windows overlap by half a space. From a rectangle that ends at row 100 to a beam at row 130,
    // a space of 18 gives windows at 100 and 109; a gap too short for a window counts as
    // connected.
    for (XYWHRect window{rect.left, isAbove ? rect.bottom : y, s, s}; window.Bottom() < end;
         window.y += std::max(1, s / 2))
        if (staff.image->BlackPerMille(window) < LeastConnectingInk)
            return false;
    return true;
}

bool BeamLine::TryMerge(const BeamLine& other, int tolerance, const StaveParams& staff)
{
    const bool areApart = other.x2 + tolerance < x1 || x2 + tolerance < other.x1;
    const bool areAsThick = thickness >= other.thickness / 2 && other.thickness >= thickness / 2;
    if (areApart || !areAsThick || !HaveLikeSlopes(*this, other) || !LieAlongEachOther(*this, other))
        return false;
    if ((other.x2 < x1 && !IsSolid(GapBetween(other, *this), *staff.image)) ||
        (x2 < other.x1 && !IsSolid(GapBetween(*this, other), *staff.image)))
        return false;
    // Must come before the ends move, as it weighs the slopes by the present lengths.
    BlendWith(other);
    if (other.x1 < x1)
        x1 = other.x1, y1 = other.y1;
    if (other.x2 > x2)
        x2 = other.x2, y2 = other.y2;
    thickness = (thickness + other.thickness + 1) / 2;
    return true;
}

BeamLine JoinBeamHalves(const BeamLine& left, const BeamLine& right)
{
    if (!left.valid || !right.valid)
        return left.valid ? left : right;
    // Both traces start at the stem, so their second ends are the outer ones and become the ends
    // of the joined beam.
    const bool leadAway = left.x2 < left.x1 && right.x1 < right.x2;
    if (!leadAway || !HaveLikeSlopes(left, right) || (left.thickness < 0) != (right.thickness < 0))
        return {};
    BeamLine blended = left;
    blended.BlendWith(right);
    return {true,
            left.x2,
            left.y2,
            right.x2,
            right.y2,
            (left.thickness + right.thickness + 1) / 2,
            std::max(left.lineCount, right.lineCount),
            blended.slope};
}

} // namespace vx

#pragma once

#include "Recognition/localisation/StaveParams.h"

namespace vx {

/// A beam, or a piece of one, as a straight thick line in pixels of the page.
struct BeamLine
{
    static BeamLine FromPoints(CPoint first, CPoint second, int thickness);

    int Length() const { return std::abs(x2 - x1); }
    int YAt(int x) const;
    void UpdateSlope();
    void SetRange(int left, int right); ///< moves the ends along the line
    /// Puts the first end at the left, and both on the upper edge.
    void Normalize();
    /// Takes the mean of both slopes, by the lengths of the lines.
    void BlendWith(const BeamLine& other);
    /// Counts one line more or less when that brings their thickness nearer to the staff's.
    void RecountLines(const StaveParams& staff);

    /// Whether an unbroken band of ink, a space wide, leads from the rectangle to the beam.
    bool IsConnected(const CRect& rect, const StaveParams& staff) const;
    /// Takes in another normalised piece of the same beam, which may lie so many columns apart.
    bool TryMerge(const BeamLine& other, int tolerance, const StaveParams& staff);
    /// Whether a rectangle is black enough to be a part of a beam. A very thin one always is.
    static bool IsSolid(const CRect& rect, const CRunLengthImage& image);

    bool valid = false;
    int x1 = 0;
    int y1 = 0;
    int x2 = 0;
    int y2 = 0;
    int thickness = 0; ///< of one line; negative when the ends lie on its lower edge
    int lineCount = 0; ///< of lines that have run into each other
    double slope = 0;
};

int LineYAt(int x, CPoint through, double slope);
int LineDistance(CPoint point, CPoint through, double slope); ///< in rows

/// One beam of the traces to the left and to the right of a stem; not valid when they do not fit together.
BeamLine JoinBeamHalves(const BeamLine& left, const BeamLine& right);

// Tracing (BeamTracing.cpp)

/// Follows the outer edge of a beam from the end of a stem, in the direction of a column. The beam lies on the side of
/// the limit. A long one teaches the staff its thickness.
BeamLine TraceBeam(CPoint start, int towardX, int limitY, StaveParams& staff);

/// The black in each column of a band that begins at the origin, and drops by the slope.
const Profile& SlantedBandProfile(const CRunLengthImage& image, CPoint origin, CSize size, double slope,
                                  Profile& buffer);

/// Rows at the column where a search starts, from the outer edge of a beam line towards its inner one.
struct BeamRows
{
    int outer = 0;
    int inner = 0;
    int blackEnd = 0; ///< found: where the black ends beyond the outer edge
};

/// Looks for one more line of a beam between two columns, from the expected rows inwards, and moves the rows onto it.
/// It must go on along the slope for a part of the same distance beyond the second column.
bool FindSlantedBand(const CRunLengthImage& image, BeamRows& rows, int fromX, int toX, double slope);

} // namespace vx

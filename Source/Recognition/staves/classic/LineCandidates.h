#pragma once

#include "Recognition/page/RunLengthImage.h"

#include <optional>
#include <vector>

namespace vx {

/// The black run of a row that holds a pixel, joined with its neighbours across the holes of a poor print. It is empty
/// where the paper is white.
Run BridgedRunAt(const CRunLengthImage& image, int x, int y);

/// In 1024ths, positive where the line drops to the right.
int SlopeBetween(CPoint from, CPoint to);

/// A few dark rows in the middle of the page, which may be a staff line.
struct LineCandidate
{
    CPoint left;  ///< its first pixel
    CPoint right; ///< behind its last pixel
    Span span;    ///< the black of its best row, thought to lie in the middle of the page
    int bestRow = 0;
    int centreRow = 0; ///< the best row, or the one between the ends of a slanted line

    int Length() const { return right.x - left.x; }
    int Slope() const { return SlopeBetween(left, right); }
};

/// The long horizontal lines that cross the middle of a page, from the top down.
class LineCandidates
{
public:
    /// Candidates that are no farther apart than leastGap are never taken for two lines.
    LineCandidates(const CRunLengthImage& image, int leastGap);

    bool Find(); ///< False when there are none, or far too many for a page of music.

    const std::vector<LineCandidate>& Lines() const { return lines; }
    int FrequentGap() const { return frequentGap; } ///< between neighbouring lines; 0 when none is frequent
    int SmallestGap() const { return smallestGap; } ///< Lines that are closer than this are one line.

    /// The first line that begins in these rows, however short it is.
    std::optional<LineCandidate> FindBetween(int top, int bottom) const;

private:
    struct Band
    {
        std::optional<LineCandidate> line;
        int endRow = 0; ///< the first that is still to be looked at
    };

    void FindLineCandidates();
    Band ScanBand(int firstRow) const;
    void Widen(LineCandidate& line, int firstRow, int endRow) const;
    void TraceCandidateEnds();
    CPoint TraceEnd(CPoint end, int direction) const;
    int MeanLength() const;
    void KeepLongCandidates(int least);
    int EstimateLineGap() const;
    void MergeCandidates();
    void LineGapStatistics();

    int BlackInRow(int y, int left, int right) const { return image.BlackCount(Rect16(left, y, right, y + 1)); }

    const CRunLengthImage& image;
    const int dpi, unit, sixth;
    const int leastGap;
    const Span strip; ///< the columns in the middle of the page
    std::vector<LineCandidate> lines;
    int frequentGap = 0;
    int smallestGap = 0;
};

} // namespace vx

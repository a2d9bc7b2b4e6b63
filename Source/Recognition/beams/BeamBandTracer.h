#pragma once

#include "Recognition/notes/LocStem.h"
#include "Recognition/page/ColumnCounts.h"

#include <optional>

namespace vx {

/// The second way to a beam, for one whose edge is too ragged to follow: a dense band that leaves the end of a stem.
class BeamBandTracer
{
public:
    BeamBandTracer(const CRect& stem, const StaveParams& staff, int leastRun); ///< of a beam, in each column

    /// By CLocStem::End. Of two beams only the longer one is valid.
    std::array<BeamLine, 2> TraceBothEnds();

private:
    struct Band : SlantedBand
    {
        int Extent() const { return x2 - x1 + 1; }
        int YAt(int x) const;
        Band Between(int left, int right) const; ///< on the same line, not measured

        int density = -1; ///< per mille; -1 when it has not been measured, or leaves the page
    };

    /// Stops counting when the density cannot beat the given one any more.
    Band Measured(const SlantedBand& band, int toBeat = -1) const;
    BeamLine TraceEnd(CLocStem::End end);
    Band FindSeed(int thickness) const;
    Band FitSlope(const Band& seed) const;
    Band EndPiece(const Band& band, int direction) const;
    Band Extend(const Band& piece, int direction) const;
    Band TrimEnd(const Band& piece, const Band& last, int direction) const;
    Band WithoutLineAtEnds(const Band& band) const;
    bool CheckClearance(const Band& band) const;

    const CRunLengthImage& image;
    const StaveParams& staff;
    const CRect stem;
    const int space, leastRun;
    bool atTop = true;
    std::optional<ColumnCounts> nearEnd; ///< all that is tried at the present end of the stem
};

} // namespace vx

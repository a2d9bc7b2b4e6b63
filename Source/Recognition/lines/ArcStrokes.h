#pragma once

#include "Recognition/lines/ArcheInfo.h"
#include "Recognition/page/RunLengthImage.h"

namespace vx {

// What the finders of slurs and ties share. Where they take dy, it is the way that the arms go: 1 down, -1 up.

/// A stroke that is grown from column to column over the runs that touch it.
class GrowingStroke
{
public:
    GrowingStroke(const CRunLengthImage& image, int x, Interval run, int dx) : x(x), image(image), dx(dx), runs{run} {}

    /// False, and nothing changes, when nothing touches it in the next column. An empty clip is the whole page.
    bool Step(const XYWHRect& clip = {});
    void KeepOnlyOuterRun(int dy); ///< the lowest, or the highest

    Interval Rows() const { return {runs.front().first, runs.back().last}; }
    int Thickness() const { return runs.back().last - runs.front().first + 1; }
    bool Holds(int y) const;

    int x;

private:
    const CRunLengthImage& image;
    const int dx;
    std::vector<Interval> runs;
    std::vector<Interval> next;
};

/// The seed with the thickness that the stroke has at its two ends.
CRect ApexRect(const StaffGauge& staff, const CRect& seed, int dy);

/// Where an arc joins two heads at the same position, moves its ends out along the strokes that leave those heads.
void RefineEndsAtNoteheads(const StaffGauge& staff, const CRect& seed, CArcheInfo& arc);

bool IsTieBetweenNotes(const StaffGauge& staff, const CArcheInfo& arc); ///< heads at the same position are at its ends

} // namespace vx

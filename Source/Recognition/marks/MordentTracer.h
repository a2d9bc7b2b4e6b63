#pragma once

#include "Recognition/localisation/StaveParams.h"

#include <cstdint>
#include <vector>

namespace vx {

/// Looks for the zigzag of a mordent above and below one note.
class CMordentTracer
{
public:
    explicit CMordentTracer(const StaveParams& staff) : image(*staff.image), staff(staff) {}

    /// Above and below the box of stem and heads, then beyond the real end of the stem. The direction is -1 for a stem
    /// that points up, +1 for one that points down.
    bool SearchFromStem(const CRect& noteBox, const CRect& stemBox, int direction);
    bool SearchAround(const CRect& noteBox); ///< above, then below

    // What a search that returned true has found
    std::uint32_t Mark() const; ///< one NoteMark bit
    const CRect& Box() const { return box; }

private:
    bool FindInColumn(CPoint start, int step);
    bool IsMordentAt(int x, const Run& seed);
    bool TraceSide(int& edge, int step, Run run);
    bool IsStaffLine(int x, const Run& run) const;
    bool EraseMiddleStroke();
    double ZigzagScore() const;

    const CRunLengthImage& image;
    const StaveParams& staff;
    CRect box;
    bool foundAbove = false;
    bool hasMiddleStroke = false;
    std::vector<Run> runs;    ///< one for each column of the box
    std::vector<CRect> tried; ///< several seeds may lead to one shape
};

} // namespace vx

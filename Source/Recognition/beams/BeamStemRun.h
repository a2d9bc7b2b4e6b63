#pragma once

#include "Recognition/beams/LocMgrBeam.h"

#include <optional>
#include <vector>

namespace vx {

/// Stems that follow each other on a beam and are joined by one of its lines, such as two sixteenths among eighths. It
/// only looks at the beam and at its stems.
class BeamStemRun
{
public:
    /// From left to right. Level 0 is the whole beam; 1 stands for the second line, 2 for the third, and so on, at the
    /// stems below the beam, and the negative levels for the same at those above it.
    static std::vector<BeamStemRun> AtLevel(const CLocMgrSet& set, const CLocBeamPage& beam, int level);

    const std::vector<const CLocStem*>& Stems() const { return stems; }
    /// Its line from the first stem to the last, and a space beyond a stem where the line goes on. None when that is
    /// not wholly on the page.
    std::optional<SlantedBand> Segment() const;

private:
    BeamStemRun(const CLocMgrSet& set, const CLocBeamPage& beam, int line) : set(&set), beam(&beam), line(line) {}

    const StemEnd& EndOf(const CLocStem& stem) const;
    bool HasLine(const CLocStem& stem, StemEnd::Side side) const { return EndOf(stem).beams[side] > line; }

    const CLocMgrSet* set;
    const CLocBeamPage* beam;
    int line; ///< counted from 0 at the ends of the stems
    std::vector<const CLocStem*> stems;
};

} // namespace vx

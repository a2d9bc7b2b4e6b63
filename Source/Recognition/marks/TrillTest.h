#pragma once

#include "Recognition/page/RegionFill.h"

namespace vx {

class CLocMgrSet;
struct StaveParams;

/// Tells whether a glyph above a staff is the letters tr. One test serves the page that the set shows when it is made.
class TrillTest
{
public:
    explicit TrillTest(const CLocMgrSet& set);

    /// The box of both letters; empty for anything else.
    XYWHRect Run(const XYWHRect& candidate);

private:
    const StaveParams* StaffBelow(const XYWHRect& candidate) const;
    XYWHRect LetterIn(XYWHRect probe, int largest);
    XYWHRect FindR(const XYWHRect& t, int space);
    bool StandsWithinWord(const XYWHRect& box) const;
    bool HasWeightOfTrill(const XYWHRect& box) const;

    const CLocMgrSet& set;
    const trevakin::Image ink;
    RegionFill fill{ink};
};

} // namespace vx

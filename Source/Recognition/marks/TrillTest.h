#pragma once

#include "Recognition/page/RegionFill.h"

#include <memory>

namespace vx {

class CLocMgrSet;
struct StaveParams;

/// Tells whether a glyph above a staff is the letters tr. One test serves one page that the set shows.
class TrillTest
{
public:
    explicit TrillTest(const CLocMgrSet& set) : set(set) {}

    /// The box of both letters; empty for anything else.
    XYWHRect Run(const XYWHRect& candidate);

private:
    const StaveParams* StaffBelow(const XYWHRect& candidate) const;
    XYWHRect LetterIn(XYWHRect probe, int largest);
    XYWHRect FindR(const XYWHRect& t, int space);
    bool StandsWithinWord(const XYWHRect& box) const;
    bool HasWeightOfTrill(const XYWHRect& box) const;

    struct Ink
    {
        trevakin::Image image;
        RegionFill fill{image};
    };

    const CLocMgrSet& set;
    std::unique_ptr<Ink> ink; ///< of the whole page, from the first glyph on that stands where a trill may
};

} // namespace vx

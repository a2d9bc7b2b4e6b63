#pragma once

#include "Framework/Core/Geometry.h"

#include <algorithm>
#include <vector>

namespace vx {

class CLocMgrSet;

/// The glyphs into which the page that a set shows is cut (CollectCandidates). Whoever knows one takes it, and then
/// nobody else is asked about it.
class LooseGlyphs
{
public:
    struct Glyph
    {
        CRect rect;
        bool isTaken = false;
    };

    LooseGlyphs(const CLocMgrSet& set, bool alsoOnStaves);

    std::vector<Glyph> all;

    template <class Test>
    void TakeIf(Test isKnown)
    {
        for (Glyph& glyph : all)
            if (!glyph.isTaken && isKnown(glyph.rect))
                glyph.isTaken = true;
    }
    void RemoveTaken();

    /// Those behind it in the list with which it may be one glyph.
    std::vector<const Glyph*> PartnersOf(size_t index) const;

private:
    const int largestPair; // pixels
};

} // namespace vx

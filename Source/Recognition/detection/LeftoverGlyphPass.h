#pragma once

#include "Recognition/neural/SymbolData.h"
#include "Recognition/page/RegionFill.h"

namespace vx {

class CLocMgrSet;
struct StaffLocData;

/// The black of the staff lines in each column where nothing thick crosses them.
class StaffLineSlices
{
public:
    void Collect(const CLocMgrSet& set);

    /// Calls visit with each slice, a column wide, that overlaps the box.
    template <class Visit>
    void SlicesInRect(const XYWHRect& box, Visit visit) const
    {
        const auto isLeftOfIt = [](const XYWHRect& slice, int x) { return slice.x < x; };
        for (const std::vector<XYWHRect>& line : lines)
            for (auto slice = std::lower_bound(line.begin(), line.end(), box.x, isLeftOfIt);
                 slice != line.end() && slice->x < box.Right(); ++slice)
                if (VerticalOverlap(*slice, box) > 0)
                    visit(*slice);
    }

private:
    std::vector<std::vector<XYWHRect>> lines; ///< of all staves, each from left to right
};

/// Shows the network of musical symbols the glyphs that no other pass has explained, and keeps what it is sure of:
/// rests, the accidentals of notes, and pedal marks.
class LeftoverGlyphPass
{
public:
    /// The remainder is the ink of the erased page, on which the staff lines have not been drawn again.
    LeftoverGlyphPass(CLocMgrSet& set, trevakin::Image remainder) : set(set), ink(std::move(remainder)) {}

    void Run(const std::vector<XYWHRect>& candidates);

private:
    XYWHRect Refine(const XYWHRect& candidate);
    void StoreRest(const trevakin::SymbolData& glyph, const StaffLocData& staff);
    void StoreAccidental(const trevakin::SymbolData& glyph, StaffLocData& staff);
    void StorePedal(const trevakin::SymbolData& glyph, const StaffLocData& staff);

    CLocMgrSet& set;
    trevakin::Image ink;
    RegionFill fill{ink};
    StaffLineSlices slices;
};

} // namespace vx

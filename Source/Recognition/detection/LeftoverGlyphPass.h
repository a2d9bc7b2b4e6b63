#pragma once

#include "Recognition/neural/SymbolData.h"
#include "Recognition/page/PageEraser.h"
#include "Recognition/page/RegionFill.h"

namespace vx {

class CLocMgrSet;
struct StaffLocData;

/// The black of the staff lines in each column where nothing thick crosses them.
class StaffLineSlices
{
public:
    explicit StaffLineSlices(const CLocMgrSet& set);

    /// Calls visit with each slice, a column wide, that overlaps the box.
    template <class Visit>
    void SlicesInRect(const XYWHRect& box, Visit visit) const
    {
        const auto isLeftOfIt = [](const XYWHRect& slice, int x) { return slice.x < x; };
        for (const Line& line : lines)
            if (line.rows.first < box.Bottom() && line.rows.end > box.y)
                for (auto slice = std::lower_bound(line.slices.begin(), line.slices.end(), box.x, isLeftOfIt);
                     slice != line.slices.end() && slice->x < box.Right(); ++slice)
                    if (VerticalOverlap(*slice, box) > 0)
                        visit(*slice);
    }

private:
    struct Line
    {
        std::vector<XYWHRect> slices; ///< from left to right
        Span rows;                    ///< that they lie in
    };
    std::vector<Line> lines; ///< of all staves
};

/// Shows the network of musical symbols the glyphs that no other pass has explained, and keeps what it is sure of:
/// rests, the accidentals of notes, and pedal marks. What then stays on the page has not been read, nor has the note of
/// an accidental that stands alone.
class LeftoverGlyphPass
{
public:
    /// The remainder is the erased page on which the staff lines have not been drawn again. To prepare it takes a
    /// while, and needs nothing that later passes find.
    LeftoverGlyphPass(CLocMgrSet& set, CPageEraser remainder);

    /// Dynamics, trills and digits that touch notes, beams or staff lines are hard to read. Now they stand alone.
    void FindFreedSigns();
    void Run(const std::vector<XYWHRect>& candidates);

private:
    void EraseSlurs();
    std::vector<Rect16> FreeGlyphs();
    void AddFreedDigits(const std::vector<Rect16>& glyphs);
    XYWHRect Refine(const XYWHRect& candidate);
    void StoreRest(const trevakin::SymbolData& glyph, const StaffLocData& staff);
    void StoreAccidental(const trevakin::SymbolData& glyph, StaffLocData& staff);
    void StorePedal(const trevakin::SymbolData& glyph, const StaffLocData& staff);
    void StoreUnread(const trevakin::SymbolData& glyph);
    void FindUnreadRemains();
    bool IsLikeNote(const CRect& glyph, const StaffLocData& staff) const;
    bool IsRestOrAccidental(const CRect& rect, const StaffLocData& staff) const;
    bool IsStrayAccidental(const trevakin::SymbolData& glyph, const StaffLocData& staff) const;
    bool IsAmongMusic(const CRect& rect, const StaffLocData& staff) const;
    bool IsOfTremolo(const CRect& rect) const;

    CLocMgrSet& set;
    const StaffLineSlices slices;
    CPageEraser page; ///< without the staff lines, and then without slurs
    trevakin::Image ink;
    RegionFill fill{ink};
    std::vector<CRect> tremolos; ///< their strokes, which are read when the notes go into the score
};

} // namespace vx

#pragma once

#include "Recognition/localisation/LocMgr.h"
#include "Recognition/staves/BarlineTable.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

/// The barlines of a page: those of the barline search, and those that it missed and the search for stems came upon.
class CLocMgrBarline : public CLocMgr
{
public:
    /// The value is the BarlineStyle. A marker is a stroke on the page, which other passes must leave alone. Any other
    /// record splits a bar of its system, and has only its left set: the distance from the start of the staff.
    struct Record : TLocMgrData
    {
        using TLocMgrData::TLocMgrData;
        bool markerOnly = false;
    };

    /// A plain barline through a whole system, made of strokes without notes.
    struct TSystemBarline
    {
        XYWHRect bounds;
        int firstStaff = 0;
    };

    using CLocMgr::CLocMgr;

    /// Keeps the records staff by staff and from left to right, until they are sorted.
    void AddSorted(int staff, const CRect& rect, bool markerOnly, BarlineStyle style);
    const Record& BarlineAt(int index) const { return static_cast<Record&>(GetAt(index)); }
    /// Takes back what splits a bar within a symbol, such as the bars of a C clef. Only on a staff that stands alone:
    /// in a system the other staves have vouched for it.
    void RemoveBarlinesIn(int staff, const CRect& symbol);
    /// Whether the system of a staff ends like a piece or a section of one. What follows may have other signs.
    bool ClosesSection(int staff) const;
    std::vector<CRect> DotsBeforeRepeats(int staff) const; ///< where they are on that staff
    void AddCandidate(const XYWHRect& stroke) { candidates.push_back(stroke); }

    /// Makes a system barline wherever candidates run through every staff of a system.
    void Complete() override;
    const std::vector<TSystemBarline>& SystemBarlines() const { return systemBarlines; } ///< from the top down
    void RemoveBarlinesOn(const std::vector<Rect16>& symbols);                           ///< at most one for each

    void EmitAll(CScoreBuilder& builder, int cursor) override;
    void RemoveAll() override;
    void MarkOccupied(CPageEraser& eraser) const override;
    int MaxOverlap(const XYWHRect& box) const override;

private:
    void SplitUnclosedLines();
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;

    std::vector<XYWHRect> candidates;
    std::vector<TSystemBarline> systemBarlines;
};

} // namespace vx

#pragma once

#include "Recognition/notes/LocStem.h"

namespace vx {

class CLocMgrSet;

/// What has been located on one staff of a page. The page's CLocMgrSet owns it.
struct StaffLocData
{
    static constexpr int MostStems = 256;

    StaffLocData(CLocMgrSet& owner, int staffIndex) : owner(owner), staffIndex(staffIndex) {}

    // The table of stems. An index outside it throws CLocExc_BadNumStem.
    int StemCount() const { return int(stems.size()); }
    CLocStem& StemRecordAt(int index);
    void InsertStemAt(int index, const CLocStem& stem); ///< throws CLocExc_NoEmptyStem when the table is full
    int InsertStem(const CLocStem& stem);               ///< at its place, which it returns; -1 when the table is full
    /// Takes a copy of a neighbour's stem, and marks both as shared. Returns its index; -1 when the table is full.
    int InsertSharedStem(CLocStem& stem);
    void RemoveStemAt(int index);

    std::vector<CLocStem*> StemOrder(); ///< those of the table and the extra ones, from right to left
    /// The nearest head right of a point, within three spaces, that has its position; null when there is none.
    CLocNote* FindNoteAtPosition(CPoint point);

    // Where something lies against the lines at its middle column
    bool InStaffBand(const CRect& rect, int margin) const; ///< wholly, up to so many rows beyond the outer lines
    bool OverlapsStaff(const XYWHRect& box) const;         ///< also between the ends of the staff
    int DistanceToStaff(const XYWHRect& box) const;        ///< in rows; 0 when it overlaps
    std::vector<Span> Bars() const;                        ///< the columns from one barline to the next

    CLocMgrSet& owner;
    const int staffIndex;
    StaveParams context;
    std::vector<CLocStem> stems;          ///< from right to left
    std::vector<CLocStem> extraStems;     ///< kept outside the table, so that no beam refers to them
    std::vector<XYWHRect> candidateRects; ///< every upright stroke, from right to left
};

} // namespace vx

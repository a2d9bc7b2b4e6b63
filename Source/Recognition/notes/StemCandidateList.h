#pragma once

#include "Recognition/localisation/StaffLocData.h"
#include "Recognition/staves/StaffZones.h"

namespace vx {

class CLocMgr;

/// The thin upright strokes of one staff, from right to left.
class StemCandidateList
{
public:
    /// Strokes must be narrower than the widest stem that suits the staff's lines, plus the extra width.
    StemCandidateList(const StaffLocData& staff, int extraWidth);

    void Scan(const SearchZones& zones); ///< adds those of one measure
    void RemoveNested();
    const std::vector<CRect>& Entries() const { return entries; }

private:
    Run ColumnStretch(int x, int y, int gapBridge) const;
    void ScanRegion(const CRect& region, int rightLimit);
    void ScanColumn(int x, const CRect& region, int rightLimit);
    bool WidenStroke(CRect& stroke, int gapBridge) const;
    bool FitStrokeWidth(CRect& stroke, int rightLimit) const;
    bool IsColumnOfDots(const CRect& stroke) const;
    bool IsNearestStaff(const CRect& stroke) const;
    bool AvoidSymbols(CRect& stroke, const CLocMgr& symbols) const;
    void Add(const CRect& stroke);

    const StaffLocData& staff;
    const CRunLengthImage& image;
    const int space;
    const int edgeRise; ///< by which the ink of a column must exceed that of its neighbour
    const int maxWidth;
    Profile profile;
    std::vector<CRect> entries;
};

/// Makes stems of all narrow strokes, and of those wide ones in which the network sees a stem. Throws
/// CLocExc_NoEmptyStem when the table is full.
void FillStaffStems(StaffLocData& staff, const StemCandidateList& narrow, const StemCandidateList& wide);
/// Those of solid heads that have none on any staff, because only dashes of them are left.
std::vector<CRect> FindDashedStems(const StaffLocData& staff);
void AddDashedStems(StaffLocData& staff, const std::vector<CRect>& dashed);

} // namespace vx

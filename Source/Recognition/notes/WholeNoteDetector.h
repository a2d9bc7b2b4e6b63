#pragma once

#include "Recognition/notes/StemlessNoteCollector.h"

namespace vx {

struct WholeNoteHit
{
    XYWHRect box;
    int position = 0;
    int staff = 0;
};

/// Looks for whole notes at every height of the glyphs that the erased page still holds, and on all ledger lines.
class WholeNoteDetector
{
public:
    explicit WholeNoteDetector(const CLocMgrSet& set) : set(set) {}

    /// The image of the set shows the erased page. The other one has the ledger lines that went with the stems.
    std::vector<WholeNoteHit> Detect(const std::vector<XYWHRect>& candidates, const CRunLengthImage& withLedgerLines);

private:
    std::vector<XYWHRect> MergeRegions(const std::vector<XYWHRect>& candidates) const;
    bool BarlineBetween(const CRect& both) const;
    void TestRegionForWholeNotes(XYWHRect piece, const StaffLocData& staff);
    void TestWideRing(const XYWHRect& glyph, const StaffLocData& staff);
    void DetectInRegion(const XYWHRect& region);
    void DetectOnLedgerLines(const CRunLengthImage& withLedgerLines, const StaffLocData& staff);
    void TestLedgerPlace(const XYWHRect& place, const StaffLocData& staff, int step);
    void TestStep(XYWHRect box, const StaffLocData& staff, int step);

    const CLocMgrSet& set;
    std::vector<WholeNoteHit> hits;
};

/// Hands the hits over column by column.
void GroupWholeNotes(std::vector<WholeNoteHit> hits, StemlessNoteCollector& collector);

} // namespace vx

#pragma once

#include "Recognition/staves/BarlineTable.h"
#include "Recognition/staves/StaffZones.h"

namespace vx {

class CLocMgrSet;

/// Looks for the rest of several bars in the measures of one staff: a thick bar on the middle line between two upright
/// strokes, or a row of old rests, with its number above the staff.
class CMultiRestReader
{
public:
    CMultiRestReader(const CLocMgrSet& set, int staff);

    bool TryCandidate(const SearchZones& measure);

    // Of the one that was found last
    CRect bar;
    CRect numberBox;
    int count = 0; ///< of bars; 0 when the number could not be read

private:
    bool VerifyShape(const CRect& measure);
    double StrokeStretch(int lastColumn);
    void SkipHairline(int lastColumn);
    double MeasureBody(int lastColumn);
    double MeasureClosingStroke(int lastColumn);
    bool TryBlocks(const SearchZones& measure);
    int ReadNumber(const SearchZones& measure);

    int Middle() const { return (lines.lineY[1] + lines.lineY[3]) / 2; } ///< the bar itself hides the middle line
    Run RunAt(int x);
    bool IsEmptyAt(int x);
    bool StartsAtSecondLine(const Run& run) const;
    bool EndsAtFourthLine(const Run& run, int more = 0) const;

    const CLocMgrSet& set;
    const CRunLengthImage& image;
    const StaffRecord& staff;
    const int lineThickness;
    const int slack;          ///< rows by which a stroke may miss its line
    const int edges;          ///< columns of a stroke that are ragged, or aslant
    const int widestHairline; ///< columns of paper beside the bar
    const int widestHole;     ///< rows
    StaffSegment lines;
};

/// Leaves them in their manager. Their ink is marked as explained, so that no half rest and no fingering is made of it.
void FindMultiMeasureRests(CLocMgrSet& set, const BarlineTable& barlines);

} // namespace vx

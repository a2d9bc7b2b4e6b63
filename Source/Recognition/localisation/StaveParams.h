#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

/// An estimate that gets better with every measurement.
class RunningMean
{
public:
    RunningMean() = default;
    explicit RunningMean(int guess) : sum(guess), weight(1) {}

    int Mean() const { return RoundedMean(sum, weight); }
    bool IsMeasured() const { return weight > 1; } ///< it is more than the first guess
    void Add(int value, int times = 1) { sum += times * value, weight += times; }

private:
    int sum = 0;
    int weight = 0;
};

/// The widths that the heads of a staff will have, by its size.
struct NoteheadSizePair
{
    static NoteheadSizePair Of(const StaffRecord& staff);

    int filled = 0;
    int hollow = 0;
};

/// The geometry of one staff, and the sizes of heads and beams that are learned while its notes are found.
struct StaveParams
{
    /// Throws CLocExc_BadStaveParamsCut for a staff that has been measured at fewer than two columns. Neither the staff
    /// nor the page is owned.
    void Build(const StaffRecord& staff, const CRunLengthImage& page, NoteheadSizePair heads, int medianLineInk);
    bool IsBuilt() const { return record != nullptr; }

    int Space() const { return record->space; }
    int LineSum() const { return record->lineSum; }
    int LineCount() const { return record->LineCount(); }
    StaffSegment LinesAt(int x) const { return StaffLinesAt(*record, x); }
    CPoint StaffOrigin() const; ///< the start of the top line; throws like Build

    int LineWeight() const; ///< how much of the staff its lines cover, in per mille
    // Usual print lies between the two.
    bool HasHeavyLines() const { return LineWeight() > 230; }
    bool HasLightLines() const { return LineWeight() < 110; }

    void ResetBeamThickness(int thickness) { beamThickness = RunningMean(thickness); }
    void AddBeamThickness(int thickness, int lines); ///< the fewer lines a beam has, the more it counts
    int MinBeamRun() const;                          ///< the least black in a column of a beam

    /// Moves every side onto the page, right and bottom onto its last column and row at most.
    void ClampToPage(CRect& rect) const;

    const StaffRecord* record = nullptr;
    const CRunLengthImage* image = nullptr;
    int height = 0;       ///< from the top line to the bottom line; with their margins for three lines or fewer
    double slope = 0;     ///< rows for each column
    int lineInk = 0;      ///< the black pixels in a piece of one line that is a space long
    int thickestLine = 0; ///< its thickness
    int stemWidth = 0;
    bool isSpeckled = false; ///< the paper is: its smallest dots mean nothing
    RunningMean filledHeadWidth;
    RunningMean hollowHeadWidth;
    RunningMean beamThickness;
};

} // namespace vx

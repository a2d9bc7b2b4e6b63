#pragma once

#include "Recognition/staves/StaffMetrics.h"
#include "Recognition/staves/StaffTable.h"

#include <array>
#include <list>
#include <vector>

namespace vx {

constexpr int FullStaffLines = 5;
constexpr int MostLinesOfOneStaff = 6; ///< more are two staves

struct DetectedStaff;
class StaffTracer;

/// What may be one line of a staff: a chain of thin rectangles from left to right.
struct DetectedLine
{
    std::vector<CRect> segments;
    CRect bounds;
    int centre = 0;                 ///< its mean row
    DetectedStaff* owner = nullptr; ///< the staff that holds it

    void UpdateBounds(); ///< and the centre
    void CutBefore(int x);
    /// Makes the segments follow each other without overlaps and gaps.
    void ChainSegments();
    int RowAt(int x) const;
};

struct DetectedStaff
{
    CRect bounds;
    std::vector<DetectedLine*> lines; ///< from the top down
    int rank = 0;                     ///< how many staves lie wholly above it
    int group = 0;                    ///< staves of one width below each other are a group
    int flags = 0;                    ///< SideGroup bits

    int LineCount() const { return int(lines.size()); }
    bool Covers(int x, int y, int margin) const; ///< with so many rows above and below it
    void AddLine(DetectedLine& line);
    void ClipTo(const CRect& rect); ///< a line of which nothing is left leaves the staff

    // The distances of neighbouring lines; for staves of two lines or more
    int Gap(int above) const { return lines[above + 1]->centre - lines[above]->centre; }
    /// Where a line was not found, it runs beside its neighbours.
    int RowOfLine(int index, int x) const;
    int MeanGap() const;
    int SmallestGap() const;
    int AboveLargestGap() const;
    int LargestGap() const { return Gap(AboveLargestGap()); }
};

/// A few columns in which nothing but the five lines of a staff is printed: behind a barline, before a clef. They tell
/// where a staff is whose lines lie under beams elsewhere.
struct BareSpot
{
    int x = 0;
    std::array<int, FullStaffLines> rows{};
};

/// Finds staves of one to six lines, also side by side, from the bottom up: thin pieces of ink in narrow strips of the
/// page, lines of pieces, staves of lines. It lives for one page.
class CStaffDetector
{
public:
    CStaffDetector(const CRunLengthImage& image, const StaffMetrics& metrics) : image(image), metrics(metrics) {}

    bool Detect(); ///< false when the page has no staff of five lines or more
    void FillStaffTable(StaffTable& table) const;

private:
    // From the page to lines (StaffDetectorLines.cpp)
    CRect FindContentRect() const;
    void FindSegments();
    void FindSegmentsInStrip(const CRect& strip);
    void FindSegmentsInBand(const CRect& band);
    void SplitCandidate(const CRect& candidate);
    bool IsThinRun(const CRect& run);
    void CutIntoPieces(const CRect& run);
    void BuildLines();
    void DropShortLines();
    void CutOffNames();
    void GroupSegments(double meanThickness);

    // From lines to staves (StaffDetector.cpp)
    void BuildStaves();
    bool OfferLine(DetectedLine& line, DetectedStaff& staff);
    void JoinLines(DetectedLine& left, DetectedLine& right);
    void SplitStaves();
    bool FilterStaves();
    int ReferenceSpacing() const;
    void CompleteStaves();
    bool FillInnerGap(DetectedStaff& staff);
    bool ExtendStaff(DetectedStaff& staff);
    DetectedLine* FindFreeLine(const DetectedStaff& staff, int row, int farthest);
    void MergeStaves();
    void RepairStaves();
    bool LiesInStaff(const DetectedLine& line) const;
    void AddTracedStaff(std::vector<DetectedLine> traced);
    void FindStavesUnderBeams(const StaffTracer& tracer);
    bool IsContradicted(const DetectedStaff& staff, const std::vector<BareSpot>& spots) const;
    bool IsPartOfStaff(const DetectedStaff& staff) const;
    bool IsSmallExtraStaff(const std::vector<DetectedLine>& staff) const;
    int FindSpine() const;
    void GroupStaves();
    void MeasurePageSpacing();
    void DropSingleLineStaves();
    bool HasSymbolsAbove(const DetectedLine& line) const;
    void MarkEndsOfGroups();
    void TrimEnds(DetectedStaff& staff);
    StaffRecord FillStaffRecord(const DetectedStaff& staff) const;

    DetectedStaff& NewStaff();
    void TakeFreeLine(DetectedStaff& staff, DetectedLine& line);
    void Dissolve(DetectedStaff& staff); ///< frees its lines; RemoveEmptyStaves takes it off the list
    void RemoveEmptyStaves();

    /// The rectangle without what lies beyond the last row and column of the page.
    CRect Clamped(const CRect& rect) const;

    const CRunLengthImage& image;
    const StaffMetrics metrics;
    CRect content;
    std::vector<CRect> segments;
    std::vector<DetectedLine> lines; ///< one without segments is gone
    std::list<DetectedLine> tracedLines;
    std::list<DetectedStaff> staves;
    int pageSpacing = 0;
    int spine = 0; ///< of an open book

    Profile candidateRows, runColumns, pieceRows; ///< scratch
};

} // namespace vx

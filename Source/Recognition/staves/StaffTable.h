#pragma once

#include "Recognition/page/RectGeometry.h"

#include <array>
#include <vector>

namespace vx {

// The staves of a page, in its pixels: what staff finding leaves and every later pass reads.

constexpr int MostStavesOnPage = 36;
constexpr int MostStaffLines = 12;
constexpr int EvenStaffSegments = 9; // points at even distances, at which the lines of a staff are known
constexpr int MostStaffSegments = 2 * EvenStaffSegments - 1; // with those where they bend

/// Where the lines of a staff cross one column.
struct StaffSegment
{
    int x = 0;
    int lineCount = 0;
    std::array<int, MostStaffLines> lineY{}; ///< from the top line down
    int spacing = 0;                         ///< of the lines on the whole page

    int Top() const { return lineY[0]; }
    int Bottom() const { return lineY[std::max(lineCount, 1) - 1]; }
    int Height() const { return Bottom() - Top(); }

    /// Barlines and symbols reach this far beyond the outer lines: a spacing for three lines or fewer, else nothing.
    int Margin() const { return lineCount < 4 ? spacing : 0; }
    int OuterTop() const { return Top() - Margin(); }
    int OuterBottom() const { return Bottom() + Margin(); }
    int OuterHeight() const { return OuterBottom() - OuterTop(); }
};

/// The bits of the words in which a staff notes what joins it to its neighbours.
namespace StaffLink {
enum : int
{
    Line = 2, ///< a vertical line stands at that end of the staff
    Below = 4,
    Above = 8,
    Both = Below | Above,
    Vote = 0x10, ///< only the system's barlines can tell whether they run through its gaps
};
}

/// The bits that tell where a staff stands in a system that is split into parts side by side, as for a coda.
namespace SideGroup {
enum : int
{
    LeftPart = 0x01,
    FirstOfLeftPart = 0x02,
    LastOfLeftPart = 0x04,
    RightPart = 0x10,
    FirstOfRightPart = 0x20,
    LastOfRightPart = 0x40,
};
}

struct StaffRecord
{
    // StaffLink bits
    int flags = 0;            ///< at the left end: Below and Above say who is in the same system
    int linkFlags = 0;        ///< at the right end: Below and Above say where barlines run on
    int barlineLinks = 0;     ///< strokes cross the gap; Line: the barlines were taken from them
    int gapLineLinks = 0;     ///< by a bracket
    int marginShapeLinks = 0; ///< by a brace

    int lineSum = 0; ///< the black in a column through all lines; before the barline search, through one
    int space = 0;   ///< from one line to the next, at least 1
    int xStart = 0;
    int xEnd = 0;
    std::array<int, 2> rightEndRange{}; ///< the columns between its end and a black margin of the scan; 0 without one
    int sideGroupFlags = 0;             ///< SideGroup bits
    bool ossiaStaff = false;

    int segmentCount = 0;
    std::array<StaffSegment, MostStaffSegments> segments{}; ///< from the left end to the right one

    const StaffSegment& First() const { return segments[0]; }
    const StaffSegment& Last() const { return segments[std::max(segmentCount, 1) - 1]; }
    int LineCount() const { return First().lineCount; }

    void SetStart(int x) { xStart = segments[0].x = x; }
    void SetEnd(int x) { xEnd = segments[std::max(segmentCount, 1) - 1].x = x; }
};

/// The staves from first to end - 1.
struct StaffRange
{
    int first = 0;
    int end = 0;

    int Count() const { return end - first; }
    bool Contains(int staff) const { return first <= staff && staff < end; }
};

/// The staves in reading order: from the top down, and the whole left part of a split system before its right part. So
/// do the pages of an open book follow each other.
struct StaffTable
{
    std::vector<StaffRecord> staves; ///< at most as many as its Capacity
    int pageSkew = 0;                ///< the columns in which the lines drop by a pixel; negative: rise; 0: level
    int spine = 0;                   ///< where an open book lies there, the column between its pages; else 0
    bool overflowed = false;         ///< the page has more staves than the table takes

    int Count() const { return int(staves.size()); }
    StaffRecord& operator[](int index) { return staves[index]; }
    const StaffRecord& operator[](int index) const { return staves[index]; }

    std::vector<StaffRange> Systems() const;

    /// Whether a column is beside the staff, where another one may stand at the same height.
    bool IsBeside(const StaffRecord& staff, int x) const;

    // Of an open book
    int Capacity() const { return spine > 0 ? 2 * MostStavesOnPage : MostStavesOnPage; }
    StaffTable PageOfBook(bool right) const;                    ///< with the staves of that page only
    CRect PaperOf(const StaffRecord& staff, CRect image) const; ///< without the other page
};

/// The lines of a staff at a column; beyond its ends, those at the end.
StaffSegment StaffLinesAt(const StaffRecord& staff, int x);

// Outside the staff its lines are thought to go on. Steps count half spaces down from the top line: 0 is that line,
// 1 the space below it, -1 the space above it.
int StaffLineY(const StaffSegment& lines, int line);
int StaffStepY(const StaffSegment& lines, int step);
int NearestStaffStep(const StaffSegment& lines, int y);

} // namespace vx

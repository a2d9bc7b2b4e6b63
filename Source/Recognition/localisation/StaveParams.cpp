/*
 * Turns the measured lines of one staff into the pixel sizes by which its heads and beams are
 * judged. Build must run first: it keeps pointers to the staff and the page, which have to outlive
 * this object, and sets first guesses for the sizes. Thicknesses added later pull the beam guess
 * towards the real print, and MinBeamRun is worked out afresh at each call, so its limit moves
 * with them.
 */
#include "Recognition/localisation/StaveParams.h"

#include "Recognition/localisation/LocExc.h"

#include <algorithm>
#include <vector>

namespace vx {

NoteheadSizePair NoteheadSizePair::Of(const StaffRecord& staff)
{
    if (staff.LineCount() < 3)
        return {staff.space + (staff.space + 1) / 2, staff.space + (staff.space + 2) / 4};
    // Three lines with a height of 40 become 4 * 40 / 2 = 80, hence a space of 20 and widths of 23
    // and 25.
    const int height = 4 * staff.First().Height() / (staff.LineCount() - 1),
              space = (height + 2) / 4; // as of five lines
    return {space + (height + 16) / 32, space + (height + 8) / 16};
}

/// On a coarse page, some lines are printed twice as thick as others. Where a beam or a head lies on a line, it tells
/// nothing.
static int MeasureThickestLine(const StaffRecord& staff, const CRunLengthImage& page)
{
    std::vector<int> runs;
    int thickest = 0;
    for (int line = 0; line < staff.LineCount(); ++line) {
        runs.clear();
        for (int x = staff.xStart; x < staff.xEnd; x += staff.space) {
            const int row = StaffLinesAt(staff, x).lineY[line];
            // The first black run ends the search, even if it is too long to count.
            for (const int y : {row, row - 1, row + 1})
                if (const Run run = page.ColumnRunAt(x, y); run.black) {
                    // With a space of 20, runs of up to 6 count.
                    if (3 * run.Length() <= staff.space)
                        runs.push_back(run.Length());
                    break;
                }
        }
        const auto middle = runs.begin() + runs.size() / 2;
        std::nth_element(runs.begin(), middle, runs.end());
        // Without runs, middle is the end and must not be read.
        thickest = std::max(thickest, runs.empty() ? 0 : *middle);
    }
    return thickest;
}

void StaveParams::Build(const StaffRecord& staff, const CRunLengthImage& page, NoteheadSizePair heads,
                        int medianLineInk)
{
    // Thrown before the reset, so that a failed call keeps the old values.
    if (staff.segmentCount < 2)
        throw CLocExc_BadStaveParamsCut();
    *this = {};
    record = &staff;
    image = &page;
    height = std::max(1, staff.segments[staff.segmentCount / 2].OuterHeight());
    if (staff.xStart < staff.xEnd)
        slope = double(staff.Last().Top() - staff.First().Top()) / (staff.xEnd - staff.xStart);
    lineInk = medianLineInk;
    thickestLine = MeasureThickestLine(staff, page);
    filledHeadWidth = RunningMean(heads.filled);
    hollowHeadWidth = RunningMean(heads.hollow);

    // A beam is about half a space thick, and clearly thicker than a line.
    const int lines = staff.LineCount();
    const bool hasMargin = staff.First().Margin() > 0; // which is part of its height
    const int halfSpace = hasMargin ? (staff.space + 1) / 2 : (height + lines - 1) / (2 * lines - 2);
    const int thinnest = hasMargin ? 2 * staff.space / 5 : (height + lines) / (2 * lines);
    // Five lines with a height of 80 and a lineSum of 10 give (10 + 6 + 2) / 2 = 9.
    ResetBeamThickness((halfSpace + (3 * std::max(staff.lineSum, thinnest) + 2) / 5 + 2) / 2);
}

CPoint StaveParams::StaffOrigin() const
{
    if (!IsBuilt())
        throw CLocExc_BadStaveParamsCut();
    return {record->xStart, record->First().Top()};
}

int StaveParams::LineWeight() const { return PerMille(LineSum(), LineCount() * Space()); }

// A single line counts three times, a beam of four or more not at all.
void StaveParams::AddBeamThickness(int thickness, int lines) { beamThickness.Add(thickness, std::max(0, 4 - lines)); }

int StaveParams::MinBeamRun() const
{
    const int lines = LineCount();
    const int quarterSpace = lines < 4 ? (Space() + 2) / 4 : (height + 2 * lines - 2) / (4 * lines - 4);
    const int thickLine = std::max((LineSum() + lines - 1) / lines, 5 * thickestLine / 4); // where it is uneven
    // One more than the thickest line, so that a bare line is too thin to pass.
    return std::max({quarterSpace, (3 * LineSum() + 5) / 10, (beamThickness.Mean() + 1) / 2, thickLine + 1});
}

void StaveParams::ClampToPage(CRect& rect) const
{
    // std::clamp needs a page of at least one column and one row.
    const int lastColumn = image->Width() - 1, lastRow = image->Height() - 1;
    rect = {std::clamp(rect.left, 0, lastColumn), std::clamp(rect.top, 0, lastRow),
            std::clamp(rect.right, 0, lastColumn), std::clamp(rect.bottom, 0, lastRow)};
}

} // namespace vx

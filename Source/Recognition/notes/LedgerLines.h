#pragma once

#include "Recognition/localisation/StaffLocData.h"

namespace vx {

/// The lines that cross a narrow area: those of the staff, and beyond them ledger lines or where they would be.
struct LinesBeside
{
    FixedList<int, 32> rows; ///< from the top down
    int topPosition = 0;     ///< of the first row
    int ledgerCount = 0;     ///< those that are really there
    CRect extent;            ///< of those
};

/// The area is stretched to the staff. What lies in the rows of the beams counts as no ledger line.
LinesBeside FindLinesBeside(CRect area, const StaffSegment& lines, const StaveParams& staff,
                            const std::array<CRect, 2>& beams = {});

/// Whether each ledger line is printed that the staff would need for a head.
bool HasLedgerLinesTo(const CRect& head, const StaveParams& staff);

/// The ledger lines of one column of notes from the staff outwards, each a row high.
using LedgerStack = std::vector<XYWHRect>;

/// The stacks on one side of a staff between two columns, in an image that may differ from that of the staff's set.
std::vector<LedgerStack> ScanLedgerLines(const CRunLengthImage& image, const StaffLocData& staff, Span columns,
                                         bool above);

/// Calls visit with the step of every line of a stack and of the space beyond it, and with a box of one row there.
template <class Visit>
void ForEachLedgerPlace(const LedgerStack& stack, const StaveParams& staff, Visit visit)
{
    const StaffSegment lines = staff.LinesAt(stack.front().CentreX());
    const int direction = stack.front().y < lines.Top() ? -1 : 1;
    const int halfGap = (std::abs(stack.front().y - (direction < 0 ? lines.Top() : lines.Bottom())) + 1) / 2;
    int step = direction < 0 ? -2 : 2 * lines.lineCount;
    for (size_t i = 0; i < stack.size(); ++i, step += 2 * direction) {
        XYWHRect place = stack[i];
        visit(step, place);
        place.y = i + 1 < stack.size() ? (place.y + stack[i + 1].y) / 2 : place.y + direction * halfGap;
        visit(step + direction, place);
    }
}

} // namespace vx

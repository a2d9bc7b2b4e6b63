/*
 * Measures how far each sign of a staff stands from the outer line on its side, in layout units,
 * and puts it back at that distance after an edit. The constructor divides out the line spacing of
 * its moment, and Keep applies the spacing it finds later, matching signs by id.
 */
#include "Score/Edits/SignDistances.h"

#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"

namespace vx {

// Twice the line spacing halves the height that the same length gives. The division drops
// fractions.
static int32_t HeightOfUnits(const CMeasure& measure, int32_t length)
{
    return length * Steps(2) / measure.GetParam(CMeasure::LineSpacing);
}

SignDistances::SignDistances(const CStaff& staff)
{
    for (const StaffSign& sign : CollectSigns(staff)) {
        const CMeasure& measure = *sign.GetStretches().front().measure;
        const bool isBelow = sign.IsBelow();
        const int32_t height = sign.GetInnerEdge() - ExtentOfLines(measure).On(isBelow);
        // The sign is turned round below the staff, so positive means outside the lines on either
        // side.
        distances[sign.GetId()] = {(isBelow ? -height : height) * measure.GetParam(CMeasure::LineSpacing) / Steps(2),
                                   isBelow};
    }
}

void SignDistances::Keep(CEditTransaction& transaction, const CStaff& staff) const
{
    staff.GetPart().Relayout(); // Letters take other heights beside other lines.
    const LayoutValues before(staff.GetPart());
    for (StaffSign& sign : CollectSigns(staff)) {
        const auto found = distances.find(sign.GetId());
        if (found == distances.end() || found->second.fromLines <= 0)
            continue;
        const auto [fromLines, isBelow] = found->second;
        const CMeasure& measure = *sign.GetStretches().front().measure;
        const int32_t height = HeightOfUnits(measure, fromLines);
        const int32_t edge = ExtentOfLines(measure).On(isBelow) + (isBelow ? -height : height);
        // SetHeight takes the sign's own reference height, so its offset from the edge facing the
        // staff is added.
        sign.SetHeight(edge + sign.GetHeight() - sign.GetExtent().On(!isBelow));
    }
    before.MakeUndoable(transaction);
}

} // namespace vx

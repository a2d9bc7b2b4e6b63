/*
 * Copies the values that count for a whole line out of its first bar, so that they can be written
 * to another bar within a transaction. The constructor reads them once, and both writing methods
 * use these stored numbers, whatever the first bar says by then.
 */
#include "Score/Edits/LineSettings.h"

#include "Score/Staff.h"

namespace vx {

LineSettings::LineSettings(const CSystem& firstBar) : distance(firstBar.GetParam(CSystem::TopOffset))
{
    for (const CSystem::Param param : {CSystem::LeftIndent, CSystem::RightIndent, CSystem::LabelPosition})
        indents[param] = firstBar.GetParam(param);
    for (const auto& measure : firstBar.GetMeasures()) {
        for (const CMeasure::Param param : {CMeasure::SpaceAbove, CMeasure::SpaceBelow, CMeasure::BasePosition})
            staves[measure->GetStaff().GetId()][param] = measure->GetParam(param);
    }
}

void LineSettings::GiveTo(CEditTransaction& transaction, CSystem& firstBar) const
{
    firstBar.SetParamWithUndo(transaction, CSystem::TopOffset, distance);
    GiveIndentsTo(transaction, firstBar);
    for (const auto& measure : firstBar.GetMeasures()) {
        // Staves are matched by id, not by their place in the bar. One that the first bar did not
        // have keeps its own values.
        const auto staff = staves.find(measure->GetStaff().GetId());
        if (staff == staves.end())
            continue;
        for (const auto& [param, value] : staff->second)
            measure->SetParamWithUndo(transaction, param, value);
    }
}

void LineSettings::GiveIndentsTo(CEditTransaction& transaction, CSystem& bar) const
{
    for (const auto& [param, value] : indents)
        bar.SetParamWithUndo(transaction, param, value);
}

} // namespace vx

// The commands for whole staves. Their dialogs are followed by jobs that apply what the user has chosen.

#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Layout/ENFSpacingDlg.h"
#include "UI/Dialogs/Staves/DrumSetDlg.h"
#include "UI/Dialogs/Staves/StaffPropDlg.h"
#include "UI/ScoreView/Editing/ScoreJobs.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/ViewCommands.h"

namespace vx {

namespace {

/// The first of the current part, or null.
const CStaff* FindPercussionStaff(const ScoreContext& context)
{
    // The same function is registered together with the command for the percussion map, so null
    // has to keep meaning that the part has no such staff.
    for (const auto& staff : context.GetActivePart().GetSystemManager().GetStaves()) {
        if (staff->IsPercussion())
            return staff.get();
    }
    return nullptr;
}

void EditPercussionMap(ScoreContext& context)
{
    const CStaff* staff = FindPercussionStaff(context);
    if (staff == nullptr)
        return;
    // The dialog works on its own map, and nothing is applied unless that differs from the staff's
    // map at the end. An OK without changes therefore makes no edit.
    CDrumSetDlg dialog;
    dialog.map = staff->GetDrumSetMap();
    dialog.currentSet = staff->GetMeasure(0)->GetVisibleLineCount();
    if (dialog.RunModal() == answer::Ok && dialog.map != staff->GetDrumSetMap())
        ApplyPercussionMap(context, staff->GetDrumSetMap(), dialog.map);
}

/// Of the staff where the menu was opened.
ViewCommand PropertiesCommand(CommandId command, bool proposeTablature)
{
    return EditCommand(command, [=](ScoreContext& context) {
        // The mouse has moved on to the menu since the press, so the staff under the press is made
        // the current one again. There may be none at that point.
        context.TrackMouse(context.PositionAt(context.GetView().GetLastPress()));
        if (context.GetCurrentStaffLine() != nullptr)
            EditStaffProperties(context, context.GetCurrentStaffLine()->GetStaff(), proposeTablature);
    });
}

} // namespace

void EditStaffProperties(ScoreContext& context, CStaff& staff, bool proposeTablature)
{
    const SystemLine& line = context.GetCurrentSystemLine();
    // The dialog gets the staff's first bar on the current line, or null when that line doesn't
    // show the staff.
    CStaffPropDlg dialog(staff, line.HasStaff(staff) ? staff.GetMeasure(line.FirstBar().GetIndex()) : nullptr);
    if (proposeTablature)
        dialog.ProposeTablature(staff);
    const int reply = dialog.RunModal();
    // The spacing dialog is requested by a posted command instead of being opened inside this one;
    // changes made here aren't applied on that way. After OK, KeepInStep must agree before they
    // are.
    if (reply == CStaffPropDlg::OpenSpacing)
        GetAcceleratorManager().PostCommand(commands::StaffSpacing);
    else if (reply == answer::Ok && context.KeepInStep())
        ApplyStaffChanges(context, staff, dialog.GetChanges());
}

void RegisterStaffCommands()
{
    // Both property commands share one function and differ only in whether a tablature is
    // proposed.
    RegisterCommandTable<CVexmora4View>(
        CommandTarget::View,
        {
            PropertiesCommand(commands::StaffProperties, false),
            PropertiesCommand(commands::Tablature, true),
            EditCommand(commands::PercussionMap, &EditPercussionMap, &FindPercussionStaff),
            EditCommand(commands::StaffSpacing, [](ScoreContext& context) { CENFSpacingDlg(context).RunModal(); }),
        });
}

} // namespace vx

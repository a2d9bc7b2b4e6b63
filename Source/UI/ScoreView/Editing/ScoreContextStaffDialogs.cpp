// The dialogs for whole staves. Jobs apply what the user chooses in them.

#include "Framework/Commands/VXQtActionManager.h"
#include "Resources/Commands.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Staves/DrumSetDlg.h"
#include "UI/Dialogs/Staves/StaffPropDlg.h"
#include "UI/ScoreView/ScoreContext.h"

namespace vx {

// The first percussion staff in the order of the part wins; null means that the part has none.
const CStaff* ScoreContext::FindPercussionStaff() const
{
    for (const auto& staff : currentPart->GetSystemManager().GetStaves()) {
        if (staff->IsPercussion())
            return staff.get();
    }
    return nullptr;
}

void ScoreContext::EditPercussionMap()
{
    const CStaff* staff = FindPercussionStaff();
    if (staff == nullptr)
        return;
    CDrumSetDlg dialog;
    dialog.map = staff->GetDrumSetMap();
    // The dialog opens on the set that matches the number of lines visible in the first bar.
    dialog.currentSet = staff->GetMeasure(0)->GetVisibleLineCount();
    if (dialog.RunModal() == answer::Ok)
        ApplyPercussionMapJob(*staff, dialog.map);
}

void ScoreContext::EditStaffPropertiesAt(CPoint pixel, bool proposeTablature)
{
    // This makes the staff under the pixel the current one, so it must come before
    // currentStaffLine is read. Beside the staves that may be null.
    TrackMouse(PositionAt(pixel));
    if (currentStaffLine != nullptr)
        EditStaffProperties(currentStaffLine->GetStaff(), proposeTablature);
}

void ScoreContext::EditStaffProperties(CStaff& staff, bool proposeTablature)
{
    CSystem& firstBar = currentSystemLine->FirstBar();
    // A staff may be left out of the current line. Then the dialog gets no measure and has to do
    // with the staff alone.
    CStaffPropDlg dialog(staff, currentSystemLine->HasStaff(staff) ? staff.GetMeasure(firstBar.GetIndex()) : nullptr);
    if (proposeTablature)
        dialog.ProposeTablature();
    const int reply = dialog.RunModal();
    // The command is posted, not run, so that this dialog has gone before the next one opens.
    if (reply == CStaffPropDlg::OpenSpacing)
        GetAcceleratorManager().PostCommand(commands::StaffSpacing);
    else if (reply == answer::Ok && KeepInStep())
        ApplyStaffPropertiesJob(staff, dialog.GetChanges());
}

} // namespace vx

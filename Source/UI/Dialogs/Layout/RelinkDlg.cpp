/*
 * Lists the normal staves of the active part, checks those that the current line has, and gives
 * the music of the line to the staves that the user checks instead. ApplyChanges turns the checks
 * into staff numbers for ReorderStavesWithUndo, while m_bChangesPending keeps an untouched list
 * from making a step for undo. With the merge box checked, the navigation buttons join two lines
 * instead of moving to another.
 */
#include "UI/Dialogs/Layout/RelinkDlg.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Resources/ResourceTables.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/StaffNames.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/ScoreView/ScoreContext.h"
#include "forms/ui_CRelinkDlg.h"

#include <string>

namespace vx {

CRelinkDlg::CRelinkDlg(ScoreContext& context) : CEMFPrevNextDialog(context)
{
    SetForm<Ui::CRelinkDlg>(*this, [this](Ui::CRelinkDlg& made) {
        form = &made;
        form->listWidget->header()->setSectionResizeMode(QHeaderView::Stretch);
        AddNavigation(*form->prevNextLayout);
        connect(form->listWidget, &QTreeWidget::itemChanged, this, [this] { m_bChangesPending = true; });
        connect(form->btnApply, &QPushButton::clicked, this, &CRelinkDlg::ApplyChanges);
    });
}

void CRelinkDlg::OnCurrentChanged()
{
    const CSystemManager& manager = context.GetActivePart().GetSystemManager();
    form->listWidget->clear();
    for (int number = 0; number < manager.GetNormalStaffCount(); ++number) {
        CStaff& staff = *manager.GetNormalStaff(number);
        auto* row = new QTreeWidgetItem(form->listWidget,
                                        {GetNameForLists(staff).ToQString(), staff.GetShortName().ToQString()});
        row->setCheckState(0, context.GetCurrentSystemLine().HasStaff(staff) ? Qt::Checked : Qt::Unchecked);
    }
    // Has to come last, because filling the rows above raises itemChanged, which sets the flag.
    m_bChangesPending = false;
}

bool CRelinkDlg::ApplyChanges()
{
    constexpr TextId CheckMore = 78, UncheckSome = 79;
    constexpr int FollowingLinesToo = 1;
    std::vector<int> checked;
    for (int row = 0; row < form->listWidget->topLevelItemCount(); ++row) {
        // The row can serve as the staff number because OnCurrentChanged adds the rows in the
        // order of GetNormalStaff.
        if (form->listWidget->topLevelItem(row)->checkState(0) == Qt::Checked)
            checked.push_back(row);
    }
    SystemLine& line = context.GetCurrentSystemLine();
    // Each staff of the line needs exactly one place to go. With 3 staves in the line, 4 checks
    // give a surplus of 1 to uncheck, and 2 checks give -1, so one more is needed.
    if (const int surplus = int(checked.size()) - line.NormalStaffCount(); surplus != 0) {
        const CString count = std::to_string(std::abs(surplus));
        MessageBoxText(FormatStringById1(surplus < 0 ? CheckMore : UncheckSome, count), box::Warning);
        return false;
    }
    const CSystem& firstBar = line.FirstBar();
    const bool toEnd = form->comboBoxApply->currentIndex() == FollowingLinesToo;
    // The following lines may have other staves than this one, so they are worth an edit even if
    // the list is untouched.
    if (m_bChangesPending || toEnd) {
        const EditLevel step(context.GetTransaction(), undo::RelinkParts);
        KeepPageTexts(context.GetTransaction(), context.GetActivePart(),
                      [&] { line.ReorderStavesWithUndo(context.GetTransaction(), checked, toEnd); });
    }
    ShowEditedLine(firstBar);
    return true;
}

void CRelinkDlg::StepToLine(bool forward)
{
    constexpr TextId BarsDiffer = 61471;
    if (!form->checkBoxMerge->isChecked())
        return CEMFPrevNextDialog::StepToLine(forward);
    // The buttons also lead into other parts, but lines merge only within theirs.
    SystemLine* upper = forward ? &context.GetCurrentSystemLine() : context.GetCurrentSystemLine().PreviousLine();
    // Both directions come down to joining an upper line with its next one. Going back from a line
    // without a predecessor gives null here.
    if (upper == nullptr || !upper->CanMergeWithNext()) {
        MessageBoxById(BarsDiffer);
        return;
    }
    // The merged line still begins with this bar, so it can be shown by it afterwards.
    const CSystem& firstBar = upper->FirstBar();
    {
        const EditLevel step(context.GetTransaction(), undo::MergeBars);
        KeepPageTexts(context.GetTransaction(), context.GetActivePart(),
                      [&] { upper->MergeWithNextWithUndo(context.GetTransaction()); });
    }
    ShowEditedLine(firstBar);
}

void CRelinkDlg::OnOK()
{
    // With a wrong number of checks the dialog stays open for the user to correct them.
    if (ApplyChanges())
        CDialog::OnOK();
}

} // namespace vx

#pragma once

#include "UI/Dialogs/Layout/EMFPrevNextDialog.h"
#include "UI/Dialogs/Layout/StaffChoices.h"

class QTreeWidgetItem;

namespace Ui {
class CEMFSystemDlg;
}

namespace vx {

/// The System Manager. With the "active" system in control, the user says which staves and voices the current line,
/// or more, shows; with the "super" system, which staves the part has. In both he names them and chooses their sounds.
class CEMFSystemDlg : public CEMFPrevNextDialog
{
    VX_CLASS(CEMFSystemDlg, CEMFPrevNextDialog)

public:
    static constexpr int ApplyToNew = answer::Yes; ///< An answer: the choices are for a copy of the current part.

    CEMFSystemDlg(ScoreContext& context, bool superSystem);

    const StaffChoices& GetChoices() const { return choices; }

    void OnInitDialog() override;
    void OnOK() override;

private:
    class CellEditors;
    enum Column
    {
        NameColumn,
        AbbreviationColumn,
        FirstVoiceColumn
    };

    void ConnectControls();
    void ExplainOnce();
    CString ExplainInsertion() const;
    bool HasRoomForStaff() const;

    // What can be changed follows from the two lists together.
    bool IsSuper() const;
    bool CanEditVisibility() const { return !IsSuper() && choices.scope != StaffChoices::SuperSystem; }
    bool CanEditNames() const { return IsSuper() || choices.scope >= StaffChoices::WholePart; }
    bool CanEditCell(int row, int column) const;
    bool IsVoiceInUse(int row, int voice) const;
    void SetProgram(int row, int voice, int program);
    bool HasDrums(int row) const;

    void OnCurrentChanged() override;
    void ShowChoices();
    void ShowRows();
    void EnableButtons();
    int GetSelectedRow() const; ///< Among those of the current part, or -1.
    CStaff& GetStaff(int row) const;

    void OnRowChecked(QTreeWidgetItem& item);
    void SetName(int row, const CString& name);
    bool HasInstrumentOfOther(int row) const;
    void TakeEdit(); ///< After any change of the choices.

    bool ShowsAnyStaff(); ///< Tells the user when not.
    bool ConfirmLoss();
    bool ApplyChanges() override;
    void InsertStaff(bool below);
    void RemoveStaff();
    void OpenInstrumentTemplates();

    Ui::CEMFSystemDlg* form = nullptr;
    StaffChoices choices;
    int firstRow = 0; ///< The list also has the staves of the other parts, in grey.
};

} // namespace vx

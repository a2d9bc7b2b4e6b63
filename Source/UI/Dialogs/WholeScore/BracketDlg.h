#pragma once

#include "Framework/Controls/ListBox.h"
#include "Framework/Dialogs/Dialog.h"
#include "Score/StaffBracketing.h"

namespace Ui {
class CBracketDlg;
}

namespace vx {

/// Groups the staves of a part by brackets, braces and barlines. It changes the caller's list at every click; the
/// caller applies that after OK. On its buttons the square bracket is the "Brace", and the curly one the "Grand Staff".
class CBracketDlg : public CDialog
{
    VX_CLASS(CBracketDlg, CDialog)

public:
    explicit CBracketDlg(CStaffBracketing& list, CWnd* parentWindow = nullptr);

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;
    void OnDrawItem(uint32_t id, DrawItemRecord* row) override;

private:
    void Connect(Ui::CBracketDlg& made);
    void EditSelectedGroups(const BracketGroup& group, bool set);
    void OnClearSelectedParts();
    void OnBreakAllBarlinesByStaff();
    void ApplyOptions();
    void UpdateControls();

    CStaffBracketing& list;
    CListBox rows;
    Ui::CBracketDlg* form = nullptr;
};

} // namespace vx

/*
 * Shows a name and a text on its origin through plain members, which the caller sets before the
 * dialog runs. isNameEditable only disables the field; name is still exchanged.
 */
#include "UI/Dialogs/Structure/ScrStrucInfoDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "forms/ui_CScrStrucInfoDlg.h"

namespace vx {

CScrStrucInfoDlg::CScrStrucInfoDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CScrStrucInfoDlg>(*this,
                                  [this](Ui::CScrStrucInfoDlg& form) { form.lineEdit->setEnabled(isNameEditable); });
}

void CScrStrucInfoDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int NameEdit = 1152;
    constexpr int InfoLabel = 1153;
    DataExchangeText(exchange, NameEdit, name);
    DataExchangeText(exchange, InfoLabel, info);
}

} // namespace vx

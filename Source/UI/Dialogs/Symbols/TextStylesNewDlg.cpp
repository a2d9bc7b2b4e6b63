/*
 * Asks for a text style's name, carrying it between the `name` member and one edit field; judging
 * the name is left to the caller.
 */
#include "UI/Dialogs/Symbols/TextStylesNewDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "forms/ui_CTextStylesNewDlg.h"

namespace vx {

constexpr int NameEdit = 1152;

CTextStylesNewDlg::CTextStylesNewDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CTextStylesNewDlg>(*this);
}

void CTextStylesNewDlg::ExchangeData(DataExchangeContext& exchange) { DataExchangeText(exchange, NameEdit, name); }

} // namespace vx

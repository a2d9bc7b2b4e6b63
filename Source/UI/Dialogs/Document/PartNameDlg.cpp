/*
 * Lets the user type one text, which the data exchange carries between edit control 1152 and the
 * public name member, limited to 64 characters.
 */
#include "UI/Dialogs/Document/PartNameDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "forms/ui_CPartNameDlg.h"

namespace vx {

CPartNameDlg::CPartNameDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetHeightPolicy(Size::Fixed);
    SetForm<Ui::CPartNameDlg>(*this);
}

void CPartNameDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int Edit = 1152;
    constexpr int LongestName = 64;
    DataExchangeText(exchange, Edit, name);
    DataExchangeMaxChars(exchange, name, LongestName);
}

} // namespace vx

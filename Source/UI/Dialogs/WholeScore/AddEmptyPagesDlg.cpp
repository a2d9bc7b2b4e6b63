/*
 * Asks for a number of empty lines and of measures in each, 3 and 3 or 9 measures in all unless
 * changed; the caller reads the members and adds the lines.
 */
#include "UI/Dialogs/WholeScore/AddEmptyPagesDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "forms/ui_CAddEmptyPagesDlg.h"

namespace vx {

CAddEmptyPagesDlg::CAddEmptyPagesDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CAddEmptyPagesDlg>(*this);
}

void CAddEmptyPagesDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int SystemsSpin = 1168;
    constexpr int MeasuresSpin = 1170;
    DataExchangeInt(exchange, SystemsSpin, nSystems);
    DataExchangeInt(exchange, MeasuresSpin, nMeasuresPerSystem);
}

} // namespace vx

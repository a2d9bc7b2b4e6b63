/*
 * Loads the form and ties the angle and the choice to expand to their controls, which are
 * identified by the numbers in Control.
 */
#include "ImageEditor/Dialogs/RotateDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "forms/ui_CRotateDlg.h"

namespace vx {

namespace {

enum Control
{
    ExpandButton = 1056,
    AngleEdit = 1152
};

} // namespace

CRotateDlg::CRotateDlg(CWnd* parentWindow) : CDialog(parentWindow) { SetForm<Ui::CRotateDlg>(*this); }

void CRotateDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeCheck(exchange, ExpandButton, expand);
    DataExchangeDouble(exchange, AngleEdit, angle);
}

} // namespace vx

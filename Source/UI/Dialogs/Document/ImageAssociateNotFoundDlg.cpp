/*
 * Offers three ways to go on as radio buttons, which ExchangeData ties to choice. The button
 * radioButtonOpen is enabled only if the accelerator manager finds an action for
 * AssociateImageFiles when the form is set up.
 */
#include "UI/Dialogs/Document/ImageAssociateNotFoundDlg.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Resources/Commands.h"
#include "forms/ui_CImageAssociateNotFoundDlg.h"

namespace vx {

CImageAssociateNotFoundDlg::CImageAssociateNotFoundDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CImageAssociateNotFoundDlg>(*this, [](Ui::CImageAssociateNotFoundDlg& form) {
        form.radioButtonOpen->setEnabled(GetAcceleratorManager().FindAction(commands::AssociateImageFiles) != nullptr);
    });
}

void CImageAssociateNotFoundDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int ChoiceGroup = 1056;
    DataExchangeRadio(exchange, ChoiceGroup, choice);
}

} // namespace vx

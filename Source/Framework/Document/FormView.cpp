/*
 * Exchanges the form's data before the first update, and skips the base class's view activation
 * while a control inside the form has the focus.
 */
#include "Framework/Document/FormView.h"

#include <QApplication>

namespace vx {

void CFormView::OnFirstUpdate()
{
    ExchangeDialogData(false);
    CScrollView::OnFirstUpdate();
}

void CFormView::OnViewActivation(bool activate, CView* activated, CView* deactivated)
{
    const QWidget* focused = QApplication::focusWidget();
    if (!widget || !focused || focused == widget || !widget->isAncestorOf(focused))
        CScrollView::OnViewActivation(activate, activated, deactivated);
}

} // namespace vx

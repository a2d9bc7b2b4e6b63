/*
 * Makes a decimal spin box and passes value and range on to it with its signals blocked; without a
 * widget the value reads as 0.
 */
#include "Framework/Controls/DoubleSpinButtonCtrl.h"

#include "Framework/Controls/VXQtDecimalSpinBox.h"
#include "Framework/WinApi/ControlID.h"
#include "Framework/Windows/WidgetSignalBlocker.h"

namespace vx {

CDoubleSpinButtonCtrl::CDoubleSpinButtonCtrl() { typeTag = tag::DoubleSpinBox; }

bool CDoubleSpinButtonCtrl::CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id)
{
    return Create("", style, rect, parentWindow, id);
}

bool CDoubleSpinButtonCtrl::CreateQtWidget(QWidget* parentWidget, CreateRecord&)
{
    auto* box = new VXQtDecimalSpinBox(parentWidget);
    // Qt's own default ends at 99.99, which would shut out 100.
    box->setRange(0, 100);
    controlWidget = box;
    return true;
}

QDoubleSpinBox* CDoubleSpinButtonCtrl::GetSpinBox() const { return qobject_cast<QDoubleSpinBox*>(widget); }

double CDoubleSpinButtonCtrl::GetValue() const
{
    const QDoubleSpinBox* box = GetSpinBox();
    return box != nullptr ? box->value() : 0;
}

void CDoubleSpinButtonCtrl::SetValue(double value)
{
    if (QDoubleSpinBox* box = GetSpinBox()) {
        const WidgetSignalBlocker silent{box};
        // Qt limits the value to the range, so set the range first: 150 becomes 100 while the
        // range is 0 to 100.
        box->setValue(value);
    }
}

void CDoubleSpinButtonCtrl::SetRange(double lower, double upper)
{
    if (QDoubleSpinBox* box = GetSpinBox()) {
        const WidgetSignalBlocker silent{box};
        // A narrower range can move the value, silently too: 80 becomes 50 under 0 to 50.
        box->setRange(lower, upper);
    }
}

} // namespace vx

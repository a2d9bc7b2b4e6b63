/*
 * Gives access to a spin box by number while keeping a linked edit field in step with it. Reading
 * takes the linked field's text as the truth and copies it into the box. Writing goes to both. All
 * changes to the box's value pass through the free function SetValueSilently, so no signal tells
 * of them.
 */
#include "Framework/Controls/SpinButtonCtrl.h"

#include "Framework/Controls/VXQtSpinBox.h"
#include "Framework/WinApi/ControlID.h"
#include "Framework/Windows/WidgetSignalBlocker.h"

#include <algorithm>
#include <cstdlib>
#include <string>

namespace vx {

CSpinButtonCtrl::CSpinButtonCtrl() { typeTag = tag::SpinBox; }

bool CSpinButtonCtrl::CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id)
{
    return Create("", style, rect, parentWindow, id);
}

bool CSpinButtonCtrl::CreateQtWidget(QWidget* parentWidget, CreateRecord&)
{
    auto* box = new VXQtSpinBox(parentWidget);
    box->setRange(0, 100);
    controlWidget = box;
    return true;
}

QSpinBox* CSpinButtonCtrl::GetSpinBox() const { return qobject_cast<QSpinBox*>(widget); }

int CSpinButtonCtrl::GetPosition()
{
    QSpinBox* box = GetSpinBox();
    if (box == nullptr)
        return 0;
    // Without a linked field the box itself holds the number.
    if (!linkedControl)
        return box->value();
    const int written = std::atoi(linkedControl->GetText());
    // The box keeps the number within its range, but the answer is the one written: with 0 to 100
    // and "250", the box holds 100 and 250 is returned.
    SetValueSilently(*box, written);
    return written;
}

int CSpinButtonCtrl::SetPosition(int value)
{
    QSpinBox* box = GetSpinBox();
    if (box == nullptr)
        return 0;
    const int previous = box->value();
    SetValueSilently(*box, value);
    if (linkedControl)
        linkedControl->SetText(std::to_string(value).c_str());
    return previous;
}

void CSpinButtonCtrl::GetRange(int& lower, int& upper) const
{
    const QSpinBox* box = GetSpinBox();
    lower = box != nullptr ? box->minimum() : 0;
    upper = box != nullptr ? box->maximum() : 0;
}

void CSpinButtonCtrl::SetRange(int lower, int upper)
{
    QSpinBox* box = GetSpinBox();
    if (box == nullptr)
        return;
    // SetRange(100, 0) gives the range 0 to 100 with the arrows reversed.
    if (auto* reversible = qobject_cast<VXQtSpinBox*>(box))
        reversible->SetReversed(upper < lower);
    const WidgetSignalBlocker silent{box};
    box->setRange(std::min(lower, upper), std::max(lower, upper));
    // A narrower range may have changed the value while signals were blocked, so the hidden field
    // has to be written here.
    SetValueSilently(*box, box->value());
}

CWnd* CSpinButtonCtrl::SetLinkedControl(CWnd* control) { return std::exchange(linkedControl, control).Get(); }

void SetValueSilently(QSpinBox& box, int value)
{
    if (auto* withField = qobject_cast<VXQtSpinBox*>(&box))
        return withField->SetValueSilently(value);
    const WidgetSignalBlocker silent{&box};
    box.setValue(value);
}

} // namespace vx

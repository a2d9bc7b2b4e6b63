#pragma once

#include "Framework/Windows/Wnd.h"

class QSpinBox;

namespace vx {

/// Wraps a QSpinBox for code that knows only its id. With the form at hand call the widget itself. Changes made here
/// are not reported.
///
/// Other code may know the number as the text of an edit field: then that is the linked control, the field that every
/// VXQtSpinBox has for this, and both always say the same.
class CSpinButtonCtrl : public CWnd
{
    VX_CREATABLE_CLASS(CSpinButtonCtrl, CWnd)

public:
    CSpinButtonCtrl();

    QSpinBox* GetSpinBox() const; ///< Qt's own, to connect to; null without a widget

    int GetPosition();
    int SetPosition(int value); ///< answers the one before
    void GetRange(int& lower, int& upper) const;
    void SetRange(int lower, int upper); ///< an upper end below the lower one: the arrows work the other way round

    CWnd* SetLinkedControl(CWnd* control); ///< answers the one before; null: none
    CWnd* GetLinkedControl() const { return linkedControl.Get(); }

    bool CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id); ///< in code: from 0 to 100
    bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record) override;

private:
    WndPointer linkedControl;
};

/// Sets the number, and the text of the field that belongs to it, without a word to anybody.
void SetValueSilently(QSpinBox& box, int value);

} // namespace vx

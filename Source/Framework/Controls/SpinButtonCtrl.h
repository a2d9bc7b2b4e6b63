#pragma once

#include "Framework/Windows/Wnd.h"

class QSpinBox;

namespace vx {

/// A number with arrows. May drive the text of another control, and then takes its value from there. Changes made here
/// are not reported.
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

    bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record) override;

private:
    WndPointer linkedControl;
};

} // namespace vx

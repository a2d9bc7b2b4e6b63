#pragma once

#include "Framework/Windows/Wnd.h"

class QDoubleSpinBox;

namespace vx {

/// Wraps a QDoubleSpinBox for code that knows only its id. With the form at hand call the widget itself. Changes made
/// here are not reported.
class CDoubleSpinButtonCtrl : public CWnd
{
    VX_CREATABLE_CLASS(CDoubleSpinButtonCtrl, CWnd)

public:
    CDoubleSpinButtonCtrl();

    QDoubleSpinBox* GetSpinBox() const; ///< Qt's own, to connect to; null without a widget

    double GetValue() const;
    void SetValue(double value);
    void SetRange(double lower, double upper);

    bool CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id); ///< in code: from 0 to 100
    bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record) override;
};

} // namespace vx

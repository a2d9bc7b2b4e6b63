#pragma once

#include "Framework/Windows/Wnd.h"

class QAbstractButton;

namespace vx {

/// Wraps a QPushButton, QCheckBox, QRadioButton or QToolButton, or a group of radio buttons, for code that knows only
/// its id. With the form at hand call the widget itself. Changes made here are not reported.
class CButton : public CWnd
{
    VX_CREATABLE_CLASS(CButton, CWnd)

public:
    CButton();

    QAbstractButton* GetButton() const; ///< Qt's own, to connect to; null without a widget

    bool IsChecked() const;
    void SetChecked(bool checked); ///< a push button begins to stay down

    /// The same as a number; for the VXQtRadioButtonG of a group, which of its buttons is checked.
    int GetCheckState() const;
    void SetCheckState(int state);

    // Made in code: the low four bits of the style say what
    static constexpr uint32_t PushButton = 0;
    static constexpr uint32_t CheckBox = 3;
    static constexpr uint32_t GroupBox = 7;
    static constexpr uint32_t RadioButton = 9;
    static constexpr uint32_t RadioButtonGroup = 12;
    bool CreateControl(const char* title, uint32_t style, const CRect& rect, CWnd* parentWindow, int id);
    bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record) override;
};

/// Checks or unchecks without a word to anybody, neither from this button nor from others of its group that change.
void SetCheckedSilently(QAbstractButton& button, bool checked);

} // namespace vx

#pragma once

#include "Framework/Windows/Wnd.h"

class QLineEdit;

namespace vx {

/// Wraps a QLineEdit for code that knows only its id. With the form at hand call the widget itself. Changes made here
/// are not reported.
class CEdit : public CWnd
{
    VX_CREATABLE_CLASS(CEdit, CWnd)

public:
    CEdit();

    QLineEdit* GetLineEdit() const; ///< Qt's own, to connect to; null without a widget

    /// Selects from one character up to the other. (0, -1): everything; (-1, any): nothing.
    void SetSelection(int start, int end);
    void Undo();
    void ClearUndo(); ///< the text stays, but no earlier one can be brought back

    /// In code. The text stands left, centred or right, as CStatic has it.
    bool CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id);
    bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record) override;
};

} // namespace vx

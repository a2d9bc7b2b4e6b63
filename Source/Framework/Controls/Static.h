#pragma once

#include "Framework/Windows/Wnd.h"

class QLabel;

namespace vx {

/// A text or picture that the user only looks at.
class CStatic : public CWnd
{
    VX_CREATABLE_CLASS(CStatic, CWnd)

public:
    CStatic();

    QLabel* GetLabel() const; ///< null without a widget, and for plain frames

    // Made in code: the low four bits of the style say how
    static constexpr uint32_t Left = 0;
    static constexpr uint32_t Center = 1;
    static constexpr uint32_t Right = 2;
    static constexpr uint32_t BlackFrame = 7;
    bool CreateControl(const char* text, uint32_t style, const CRect& rect, CWnd* parentWindow, int id);
    bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record) override;
};

/// Where a text stands in a label or line edit with this style: left, centred or right.
Qt::Alignment TextAlignmentOfStyle(uint32_t style);

} // namespace vx

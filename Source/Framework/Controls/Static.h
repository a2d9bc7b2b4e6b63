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

    bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record) override;
};

} // namespace vx

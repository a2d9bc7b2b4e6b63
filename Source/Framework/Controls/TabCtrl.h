#pragma once

#include "Framework/Windows/Wnd.h"

namespace vx {

/// Gives a QTabWidget an id. All else is a matter of its form, and of the widget itself.
class CTabCtrl : public CWnd
{
    VX_CREATABLE_CLASS(CTabCtrl, CWnd)

public:
    CTabCtrl();
};

} // namespace vx

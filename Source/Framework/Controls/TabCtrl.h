#pragma once

#include "Framework/Windows/Wnd.h"

namespace vx {

/// Pages with tabs. What they show is a matter of their form, and of Qt's own widget.
class CTabCtrl : public CWnd
{
    VX_CREATABLE_CLASS(CTabCtrl, CWnd)

public:
    CTabCtrl();
};

} // namespace vx

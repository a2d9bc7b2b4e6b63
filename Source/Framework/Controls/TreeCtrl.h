#pragma once

#include "Framework/Windows/Wnd.h"

namespace vx {

/// Gives a QTreeWidget an id. Its items are filled in and read through the widget itself.
class CTreeCtrl : public CWnd
{
    VX_CREATABLE_CLASS(CTreeCtrl, CWnd)

public:
    CTreeCtrl();
};

} // namespace vx

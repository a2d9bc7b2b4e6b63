#pragma once

#include "Framework/Windows/Wnd.h"

namespace vx {

/// A tree of items, which are filled in and read through Qt's own widget.
class CTreeCtrl : public CWnd
{
    VX_CREATABLE_CLASS(CTreeCtrl, CWnd)

public:
    CTreeCtrl();
};

} // namespace vx

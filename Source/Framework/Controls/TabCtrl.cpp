/*
 * Sets the type tag that marks a CTabCtrl as a tab widget.
 */
#include "Framework/Controls/TabCtrl.h"

#include "Framework/WinApi/ControlID.h"

namespace vx {

CTabCtrl::CTabCtrl() { typeTag = tag::TabWidget; }

} // namespace vx

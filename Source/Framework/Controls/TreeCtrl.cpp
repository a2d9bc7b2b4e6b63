/*
 * Sets the type tag that marks a CTreeCtrl as a tree widget.
 */
#include "Framework/Controls/TreeCtrl.h"

#include "Framework/WinApi/ControlID.h"

namespace vx {

CTreeCtrl::CTreeCtrl() { typeTag = tag::TreeWidget; }

} // namespace vx

#include "Framework/Controls/TreeCtrl.h"

#include "Framework/WinApi/ControlID.h"

#include <QTreeWidget>

namespace vx {

CTreeCtrl::CTreeCtrl() { typeTag = tag::TreeWidget; }

QTreeWidget* CTreeCtrl::GetTreeWidget() const { return qobject_cast<QTreeWidget*>(widget); }

} // namespace vx

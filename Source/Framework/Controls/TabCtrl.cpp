#include "Framework/Controls/TabCtrl.h"

#include "Framework/WinApi/ControlID.h"

#include <QTabWidget>

namespace vx {

CTabCtrl::CTabCtrl() { typeTag = tag::TabWidget; }

QTabWidget* CTabCtrl::GetTabWidget() const { return qobject_cast<QTabWidget*>(widget); }

} // namespace vx

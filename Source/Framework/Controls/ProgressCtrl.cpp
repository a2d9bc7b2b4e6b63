/*
 * Passes a range and a position on to the attached QProgressBar; without one, or with a widget of
 * another type, the calls do nothing.
 */
#include "Framework/Controls/ProgressCtrl.h"

#include "Framework/WinApi/ControlID.h"

#include <QProgressBar>

namespace vx {

CProgressCtrl::CProgressCtrl() { typeTag = tag::ProgressBar; }

QProgressBar* CProgressCtrl::GetProgressBar() const { return qobject_cast<QProgressBar*>(widget); }

void CProgressCtrl::SetRange(int lower, int upper)
{
    if (QProgressBar* bar = GetProgressBar())
        bar->setRange(lower, upper);
}

void CProgressCtrl::SetPosition(int position)
{
    if (QProgressBar* bar = GetProgressBar())
        bar->setValue(position);
}

} // namespace vx

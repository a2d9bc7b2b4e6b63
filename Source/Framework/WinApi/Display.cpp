/*
 * Asks Qt for the free area of the first screen, a default CRect without screens, and beeps.
 */
#include "Framework/WinApi/Display.h"

#include <QApplication>
#include <QScreen>

namespace vx {

CRect GetAvailableScreenRect()
{
    const QList<QScreen*> screens = QGuiApplication::screens();
    return screens.isEmpty() ? CRect() : CRect::FromQRect(screens.first()->availableGeometry());
}

void PlayMessageBeep() { QApplication::beep(); }

} // namespace vx

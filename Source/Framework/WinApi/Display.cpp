#include "Framework/WinApi/Display.h"

#include <QApplication>
#include <QScreen>

namespace vx {

bool SystemParametersInfoA(uint32_t action, uint32_t /*parameter*/, CRect* area, uint32_t updateFlags)
{
    if (action != QueryWorkArea || area == nullptr || updateFlags != 0)
        return false;
    const QList<QScreen*> screens = QGuiApplication::screens();
    *area = screens.isEmpty() ? CRect() : CRect::FromQRect(screens.first()->availableGeometry());
    return true;
}

bool PlayMessageBeep()
{
    QApplication::beep();
    return true;
}

} // namespace vx

#include "Framework/Platform/CapsLock.h"

#include <QGuiApplication>

// These headers define macros that clash with Qt's names: include them last
#include <X11/XKBlib.h>
#include <memory>

namespace vx {

bool IsCapsLockOn()
{
    if (QGuiApplication::platformName() != QLatin1String("xcb"))
        return false;
    static const std::unique_ptr<Display, int (*)(Display*)> display(XOpenDisplay(nullptr), &XCloseDisplay);
    XkbStateRec state{};
    return display && XkbGetState(display.get(), XkbUseCoreKbd, &state) == 0 && (state.locked_mods & LockMask) != 0;
}

} // namespace vx

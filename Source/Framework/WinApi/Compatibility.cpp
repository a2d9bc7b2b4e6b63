/*
 * Answers Win32-style window questions from Qt's current state and moves windows through the CWnd
 * that belongs to a widget. Nothing is stored here, so an answer holds only for the moment of the
 * call.
 */
#include "Framework/WinApi/Compatibility.h"

#include "Framework/Windows/Wnd.h"

#include <QApplication>
#include <QWidget>

namespace vx {

/// For Qt a dialog that has ended stays active until the window system has chosen another window. It is deleted soon,
/// with whatever was made its child.
QWidget* GetActiveWindow()
{
    QWidget* window = QApplication::activeWindow();
    // A hidden window is left for the window around its parent widget, as often as needed; a
    // hidden one without a parent gives null.
    while (window != nullptr && !window->isVisible())
        window = window->parentWidget() != nullptr ? window->parentWidget()->window() : nullptr;
    return window;
}

QWidget* GetFocus() { return QApplication::focusWidget(); }
QWidget* GetLastActivePopup(QWidget* window) { return window == GetActiveWindow() ? window : nullptr; }

QWidget* GetTopWindow(const QObject* parent)
{
    return parent != nullptr ? parent->findChild<QWidget*>({}, Qt::FindDirectChildrenOnly) : nullptr;
}

bool IsChild(const QWidget* parent, const QWidget* child)
{
    return child != nullptr && child->parentWidget() == parent;
}
bool IsWindowEnabled(const QWidget* window) { return window != nullptr && window->isEnabled(); }

bool SetWindowPos(QWidget* window, QWidget* insertAfter, int x, int y, int width, int height, uint32_t flags)
{
    CWnd* moved = CWnd::FromWidget(window);
    const CWnd* above = CWnd::FromWidget(insertAfter);
    // A null insertAfter is allowed, but a given one without a CWnd ends the call before anything
    // moves.
    return moved != nullptr && (insertAfter == nullptr || above != nullptr) &&
           moved->SetWindowPos(above, x, y, width, height, flags);
}

bool SHGetPathFromIDListA(const char* item, char* path)
{
    constexpr uint PathSize = 260;
    // qstrncpy cuts a longer path to 259 bytes, so the closing zero still fits.
    return item != nullptr && path != nullptr && qstrncpy(path, item, PathSize) != nullptr;
}

} // namespace vx

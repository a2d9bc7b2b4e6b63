/*
 * Makes a window float without taking the focus, and moves it so that its frame fits the free area
 * of the screen under the wanted corner, or of its own screen when there is none.
 */
#include "UI/Console/ToolWindow.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

#include <algorithm>

namespace vx {

void MakeToolWindow(QWidget& window)
{
    window.setWindowFlag(Qt::Tool);
    window.setAttribute(Qt::WA_ShowWithoutActivating);
}

void MoveWithinScreen(QWidget& window, QPoint corner)
{
    const QScreen* screen = QGuiApplication::screenAt(corner);
    if (const QRect room = (screen != nullptr ? screen : window.screen())->availableGeometry(); !room.isEmpty()) {
        const QSize size = window.frameSize().expandedTo(window.size());
        // The outer max wins, so a window larger than the room still shows its top left corner.
        corner = {std::max(room.x(), std::min(corner.x(), room.x() + room.width() - size.width())),
                  std::max(room.y(), std::min(corner.y(), room.y() + room.height() - size.height()))};
    }
    window.move(corner);
}

} // namespace vx

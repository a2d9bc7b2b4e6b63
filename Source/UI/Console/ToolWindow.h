#pragma once

#include <QPoint>

class QWidget;

namespace vx {

/// It floats over the main window, and leaves the keys to the document when it appears.
void MakeToolWindow(QWidget& window);

/// Puts the frame's top left corner there, or as near as keeps the window on the screen. Its size stays.
void MoveWithinScreen(QWidget& window, QPoint corner);

} // namespace vx

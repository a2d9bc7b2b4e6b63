#pragma once

#include "Framework/Core/Geometry.h"

#include <cstdint>

class QObject;
class QWidget;

namespace vx {

// Functions of the Win32 interface that the program offers to outside code under their own names.

QWidget* GetActiveWindow();
QWidget* GetFocus();
QWidget* GetLastActivePopup(QWidget* window);              ///< the window itself while it is the active one, else null
QWidget* GetTopWindow(const QObject* parent);              ///< its first child widget
bool IsChild(const QWidget* parent, const QWidget* child); ///< directly below it
bool IsWindowEnabled(const QWidget* window);
/// See CWnd::SetWindowPos. False when one of the widgets belongs to no CWnd.
bool SetWindowPos(QWidget* window, QWidget* insertAfter, int x, int y, int width, int height, uint32_t flags);
bool SHGetPathFromIDListA(const char* item, char* path); ///< the item is a path; the result needs room for 260 bytes

} // namespace vx

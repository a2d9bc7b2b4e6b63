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

// This system has no message queues, window classes, accelerator tables or shell: nothing is done, and the answer is 0.

intptr_t DefFrameProcA(QWidget* frame, QWidget* client, uint32_t message, uintptr_t w, intptr_t l);
int GetClassNameA(QWidget* window, char* name, int size);
bool IsDialogMessageA(QWidget* dialog, void* message);
bool PostThreadMessageA(uint32_t thread, uint32_t message, uintptr_t w, intptr_t l);
int ScrollWindowEx(QWidget* window, int dx, int dy, const CRect* area, const CRect* clip, void* updateRegion,
                   CRect* updateArea, uint32_t flags);
int TranslateAcceleratorA(QWidget* window, void* table, void* message);
bool TranslateMDISysAccel(QWidget* client, void* message);
const char* SHBrowseForFolderA(void* request);
int SHCreateDirectory(QWidget* window, const char* path);

bool MapDialogRect(QWidget* dialog, CRect* rect); ///< dialogs are measured in pixels: the rectangle is right as it is

} // namespace vx

#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/WinApi/ControlID.h"

#include <QWidget>

#include <cstdint>
#include <optional>

namespace vx {

class CCursor;

// A widget is a control when it has a control id; views' scroll areas have one and count as windows all the same.

std::optional<ControlID> ReadControlId(const QWidget* widget); ///< empty when the widget is no control
void SetControlIdProperty(QWidget* widget, ControlID control);
bool IsWindowWidget(const QWidget* widget);

/// The first control below the parent with exactly this id and type. Dialogs that opened over it are not searched.
QWidget* FindChildByControlId(const QObject* parent, ControlID control);

/// The control that a dialog means by the id. When several have it, those that the user fills in come before those that
/// only show something.
QWidget* FindDialogControl(const QObject* dialog, int id);

// Style words: see style::. A window's follows from its state and cannot be set; a control keeps what it is given.

constexpr int StyleIndex = -16;
constexpr int IdIndex = -12;
uint32_t GetWindowLongValue(const QWidget* widget, int index);
uint32_t SetWindowLongA(QWidget* widget, int index, uint32_t value); ///< answers the value before

// Windows around a widget

enum class WindowRelation
{
    Next = 2,
    Previous = 3,
    FirstChild = 5,
};
QWidget* GetWindow(const QWidget* widget, WindowRelation relation); ///< null unless the widget is a window
QWidget* GetParentWindow(const QWidget* widget);                    ///< a control's parent; for windows the main window
QWidget* FindEnclosingMdiSubWindow(QWidget* widget);
bool BringWindowToTop(QWidget* widget);   ///< for a control: the document window that it is in
QWidget* SetFocusWindow(QWidget* widget); ///< answers who had the focus

CRect GetWindowScreenRect(const QWidget* widget); ///< with its frame
void SetWindowFrameRect(QWidget* widget, const CRect& rect);

// Mouse, keys, colours

constexpr uint16_t KeyDownBit = 0x8000;
/// KeyDownBit while Shift or Control is held; 1 while Caps Lock is on; 0 for all other keys.
uint16_t GetVirtualKeyState(uint32_t virtualKey);
CPoint GetCursorScreenPos();
CCursor* LoadCursorById(int32_t id); ///< null when there is none
uint32_t GetSystemColor(int index);  ///< 0x00BBGGRR

} // namespace vx

#pragma once

#include <cstdint>

namespace vx {

/// Style words of windows and controls, as GetStyle answers and the creation functions take them.
namespace style {

constexpr uint32_t AddDocumentTitle = 0x8000; ///< a frame that shows its document's title in its own
constexpr uint32_t DocumentTitleFirst = 0x4000;
constexpr uint32_t SnapToBars = 0x2000;
constexpr uint32_t MaximizeBox = 0x10000;
constexpr uint32_t MinimizeBox = 0x20000;
constexpr uint32_t SizeFrame = 0x840000;
constexpr uint32_t HorizontalScroll = 0x100000;
constexpr uint32_t VerticalScroll = 0x200000;
constexpr uint32_t Border = 0x800000;
constexpr uint32_t Caption = 0xC00000;
constexpr uint32_t Maximized = 0x1000000;
constexpr uint32_t Disabled = 0x8000000;
constexpr uint32_t Visible = 0x10000000;
constexpr uint32_t Minimized = 0x20000000;
constexpr uint32_t Child = 0x40000000;

} // namespace style

/// How CWnd::ShowWindow shows a window.
namespace show {

constexpr int AsAppropriate = -1; ///< only frames: see CFrameWnd::ShowAndActivate
constexpr int Hide = 0;
constexpr int Normal = 1;
constexpr int Minimized = 2;
constexpr int Maximized = 3;
constexpr int NoActivate = 4;
constexpr int Show = 5;
constexpr int Minimize = 6;
constexpr int MinimizedNoActivate = 7;
constexpr int Inactive = 8;
constexpr int Restore = 9;

} // namespace show

/// What CWnd::SetWindowPos leaves alone or does besides.
namespace place {

constexpr uint32_t KeepSize = 1;
constexpr uint32_t KeepPosition = 2;
constexpr uint32_t KeepOrder = 4;
constexpr uint32_t NoActivate = 0x10;
constexpr uint32_t FrameChanged = 0x20;
constexpr uint32_t Show = 0x40;
constexpr uint32_t Hide = 0x80;

} // namespace place

/// Keys and buttons held while the mouse does something.
namespace held {

constexpr uint32_t LeftButton = 0x1;
constexpr uint32_t RightButton = 0x2;
constexpr uint32_t Shift = 0x4;
constexpr uint32_t Control = 0x8;
constexpr uint32_t MiddleButton = 0x10;
constexpr uint32_t Meta = 0x4000;
constexpr uint32_t HorizontalWheel = 0x8000; ///< the wheel was turned sideways

} // namespace held

/// Parts of a window, as hit tests name them.
namespace hit {

constexpr int Nowhere = 0;
constexpr int Client = 1;
constexpr int BottomBorder = 15;
constexpr int Error = -2; ///< a place that takes no clicks, as behind a modal dialog

} // namespace hit
} // namespace vx

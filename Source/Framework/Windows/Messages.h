#pragma once

#include <cstdint>

/// Numbers of the window messages that the framework dispatches. From msg::User on they belong to the classes that
/// send them; those from msg::Registered on are given out while the program runs.
namespace vx::msg {

constexpr uint32_t Create = 1;
constexpr uint32_t Destroy = 2;
constexpr uint32_t Size = 5;
constexpr uint32_t Activate = 6;
constexpr uint32_t SetFocus = 7;
constexpr uint32_t KillFocus = 8;
constexpr uint32_t Enable = 10;
constexpr uint32_t Paint = 15;
constexpr uint32_t Close = 16;
constexpr uint32_t EraseBackground = 20;
constexpr uint32_t ShowWindow = 24;
constexpr uint32_t SettingChange = 26;
constexpr uint32_t CancelMode = 31;
constexpr uint32_t SetCursor = 32;
constexpr uint32_t MouseActivate = 33;
constexpr uint32_t DrawItem = 43;
constexpr uint32_t MeasureItem = 44;
constexpr uint32_t DeleteItem = 45;
constexpr uint32_t KeyToItem = 46;
constexpr uint32_t CharToItem = 47;
constexpr uint32_t SetFont = 48;
constexpr uint32_t CompareItem = 57;
constexpr uint32_t WindowPosChanging = 70;
constexpr uint32_t Notify = 78;
constexpr uint32_t Help = 83;
constexpr uint32_t DisplayChange = 126;
constexpr uint32_t NcCreate = 129;
constexpr uint32_t NcDestroy = 130;
constexpr uint32_t NcActivate = 134;
constexpr uint32_t KeyDown = 256;
constexpr uint32_t KeyUp = 257;
constexpr uint32_t Char = 258;
constexpr uint32_t InitDialog = 272;
constexpr uint32_t Command = 273;
constexpr uint32_t SystemCommand = 274;
constexpr uint32_t Timer = 275;
constexpr uint32_t HorizontalScroll = 276;
constexpr uint32_t VerticalScroll = 277;
constexpr uint32_t InitMenu = 278;
constexpr uint32_t EnterIdle = 289;
constexpr uint32_t MouseMove = 512;
constexpr uint32_t LeftButtonDown = 513;
constexpr uint32_t LeftButtonUp = 514;
constexpr uint32_t LeftButtonDoubleClick = 515;
constexpr uint32_t RightButtonDown = 516;
constexpr uint32_t RightButtonUp = 517;
constexpr uint32_t MiddleButtonDown = 519;
constexpr uint32_t MouseWheel = 522;
constexpr uint32_t ParentNotify = 528;
constexpr uint32_t MdiDestroy = 545;
constexpr uint32_t MdiActivate = 546;
constexpr uint32_t DropFiles = 563;
constexpr uint32_t MouseLeave = 675;
constexpr uint32_t IdleUpdate = 867;    ///< refresh what the user sees: titles, layout, command states
constexpr uint32_t InitialUpdate = 868; ///< to every view of a frame, before the frame is first shown
constexpr uint32_t CommandHelp = 869;
constexpr uint32_t HelpHitTest = 870;
constexpr uint32_t ActivateTopLevel = 878;
constexpr uint32_t User = 1024;
constexpr uint32_t Registered = 0xC000;

/// A message that a control sent to its parent comes back to it under its number plus this.
constexpr uint32_t Reflect = 0xBC00;

} // namespace vx::msg

/// What controls report to the message map of their window, see on::Control.
namespace vx::report {

constexpr uint16_t Clicked = 0;          ///< buttons, check boxes, radio buttons: on::Command takes it, too
constexpr uint16_t SelectionChanged = 1; ///< lists and combo boxes
constexpr uint16_t DoubleClicked = 2;    ///< a row of a list
constexpr uint16_t ComboTextChanged = 5; ///< typed into a combo box
constexpr uint16_t GotFocus = 0x100;
constexpr uint16_t LostFocus = 0x200;
constexpr uint16_t TextChanged = 0x300; ///< edit fields and spin boxes
constexpr uint16_t TextUpdated = 0x400; ///< the same change; it comes first

} // namespace vx::report

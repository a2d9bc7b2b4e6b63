#pragma once

#include <cstdint>

class QWidget;

namespace vx {

/// The style word of a message box: its buttons and its icon.
namespace box {

constexpr uint32_t Ok = 0;
constexpr uint32_t OkCancel = 1;
constexpr uint32_t AbortRetryIgnore = 2;
constexpr uint32_t YesNoCancel = 3;
constexpr uint32_t YesNo = 4;
constexpr uint32_t RetryCancel = 5;
constexpr uint32_t ButtonMask = 0xF;

constexpr uint32_t Error = 0x10;
constexpr uint32_t Question = 0x20;
constexpr uint32_t Warning = 0x30;
constexpr uint32_t Information = 0x40;
constexpr uint32_t IconMask = 0xF0;

constexpr uint32_t DefaultNo = 0x100; ///< What Enter presses. Otherwise it is the first button.

} // namespace box

/// The button that was pressed. Dialogs answer in the same way.
namespace answer {

constexpr int None = 0; ///< closed without a button
constexpr int Ok = 1;
constexpr int Cancel = 2;
constexpr int Abort = 3;
constexpr int Retry = 4;
constexpr int Ignore = 5;
constexpr int Yes = 6;
constexpr int No = 7;
constexpr int Close = 8;

} // namespace answer

/// Shows a message, waits for a button, and tells which.
int ShowMessageBox(QWidget* parent, const char* text, const char* caption, uint32_t style);

} // namespace vx

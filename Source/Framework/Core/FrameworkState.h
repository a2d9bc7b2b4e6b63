#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <thread>

namespace vx {

class CWinApp;
class CWnd;
class IPropertiesOwner;

/// The few things that every part of the framework reaches without being handed them. For the GUI thread only.
struct ModuleState
{
    CWnd* mainWindow = nullptr;           ///< set while the main frame exists
    CWinApp* application = nullptr;       ///< set while the application object exists
    IPropertiesOwner* settings = nullptr; ///< the application's; null until it has declared them
};

ModuleState& GetModuleState();
inline CWnd* GetMainWindow() { return GetModuleState().mainWindow; }
inline CWinApp* GetApplication() { return GetModuleState().application; }

/// Shows a message over the active window and answers the button that was pressed, as answer:: names it. The style is
/// made of box:: bits (WinApi/MessageBox.h); without an icon a question or notice gets the warning sign. Any thread
/// may ask.
int MessageBoxById(uint32_t textId, uint32_t style = 0);
int MessageBoxText(const char* text, uint32_t style = 0);

// Around a long operation; the application shows that it is busy
void BeginBusyState();
void EndBusyState();
struct BusyState
{
    BusyState() { BeginBusyState(); }
    ~BusyState() { EndBusyState(); }
    BusyState(const BusyState&) = delete;
    BusyState& operator=(const BusyState&) = delete;
};

// The main thread is the one that called RememberMainThread, once, at the start
std::thread::id RememberMainThread();
std::thread::id MainThreadId();
inline std::thread::id CurrentThreadId() { return std::this_thread::get_id(); }

} // namespace vx

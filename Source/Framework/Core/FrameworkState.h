#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <thread>

namespace vx {

class CWinApp;
class CWnd;

/// The few things that every part of the framework reaches without being handed them. For the GUI thread only.
struct ModuleState
{
    CWnd* mainWindow = nullptr;     ///< set while the main frame exists
    CWinApp* application = nullptr; ///< set while the application object exists
};

ModuleState& GetModuleState();
inline CWnd* GetMainWindow() { return GetModuleState().mainWindow; }
inline CWinApp* GetApplication() { return GetModuleState().application; }

/// Shows a message and answers the button that was pressed. The style says which buttons and which icon there are, in
/// the bits that CWinApp::ShowAppMessageBox reads; a help id of -1 is the text's own id.
int MessageBoxById(uint32_t textId, uint32_t style = 0, int32_t helpId = -1);
int MessageBoxText(const char* text, uint32_t style = 0, int32_t helpId = 0);

// Around a long operation; the application shows that it is busy
void BeginBusyState();
void EndBusyState();

// The main thread is the one that called RememberMainThread, once, at the start
std::thread::id RememberMainThread();
std::thread::id MainThreadId();
inline std::thread::id CurrentThreadId() { return std::this_thread::get_id(); }

} // namespace vx

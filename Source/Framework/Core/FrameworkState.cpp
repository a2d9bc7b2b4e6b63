/*
 * Holds the state shared across the framework and offers message boxes and busy marking on top of
 * it. Both go through the application object when there is one.
 */
#include "Framework/Core/FrameworkState.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/WinApi/MessageBox.h"

#include <atomic>

namespace vx {

namespace {

std::atomic<std::thread::id> mainThread; // Threads of Qt ask for it too.

} // namespace

ModuleState& GetModuleState()
{
    static ModuleState state;
    return state;
}

int MessageBoxById(uint32_t textId, uint32_t style) { return MessageBoxText(StringTableText(textId), style); }

int MessageBoxText(const char* text, uint32_t style)
{
    int pressed = answer::None;
    // The lambda writes to a local variable by reference, so it must have finished before this
    // function returns.
    RunOnGuiThreadSync([&] {
        CWinApp* application = GetApplication();
        pressed = application ? application->ShowAppMessageBox(text, style) : ShowMessageBox(nullptr, text, "", style);
    });
    return pressed;
}

void BeginBusyState()
{
    if (CWinApp* application = GetApplication())
        application->SetBusyState(+1);
}

void EndBusyState()
{
    if (CWinApp* application = GetApplication())
        application->SetBusyState(-1);
}

// Until this has run, MainThreadId gives the default id, which belongs to no running thread.
std::thread::id RememberMainThread() { return mainThread = CurrentThreadId(); }
std::thread::id MainThreadId() { return mainThread; }

} // namespace vx

/*
 * Runs Qt's event loop and the idle pass over the windows. The pass updates the main window first,
 * then the other frames, and carries out a show or hide that a frame has waiting.
 */
#include "Framework/Threads/WinThread.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Windows/WndPointer.h"

#include <QApplication>

#include <utility>
#include <vector>

namespace vx {

namespace {

void SendIdleUpdate(const WndPointer& window)
{
    window->HandleMessage(msg::IdleUpdate, true, 0);
    // The handler may have closed the window, which leaves the pointer null.
    if (window)
        window->SendMessageToDescendants(msg::IdleUpdate, true, 0, true);
}

} // namespace

int CWinThread::Run()
{
    QApplication::exec();
    return 1;
}

bool CWinThread::OnIdle(int count)
{
    if (count > 0)
        return false;
    CWnd* mainWindow = GetMainWindow();
    if (mainWindow && mainWindow->GetWidget())
        SendIdleUpdate(mainWindow);

    // Any of them may close others.
    const auto& frames = CFrameWnd::GetFrames();
    // Works on a copy, as closing a frame may change the list itself.
    for (const WndPointer& frame : std::vector<WndPointer>(frames.begin(), frames.end())) {
        if (!frame || frame.Get() == mainWindow || !frame->GetWidget())
            continue;
        // Taking the wish out makes it count once. Hiding comes before the update, showing after
        // it, so that a frame appears with its contents up to date.
        const int showCommand = std::exchange(static_cast<CFrameWnd*>(frame.Get())->showDelay, show::AsAppropriate);
        if (showCommand == show::Hide)
            frame->ShowWindow(show::Hide);
        if (frame->IsVisible() || showCommand != show::AsAppropriate)
            SendIdleUpdate(frame);
        if (frame && showCommand > show::Hide)
            frame->ShowWindow(showCommand);
    }
    return count < 0;
}

} // namespace vx

#pragma once

#include "Framework/Windows/CmdTarget.h"

namespace vx {

class CFrameWnd;
class CWnd;
struct MessageRecord;

/// The thread that runs the windows: its event loop and idle work. CWinApp is the only one.
class CWinThread : public CCmdTarget
{
    VX_CLASS(CWinThread, CCmdTarget)

public:
    virtual bool InitInstance() { return false; }
    virtual int Run(); ///< the event loop; answers 1 when it has ended
    virtual int ExitInstance() { return 0; }

    /// Lets every frame refresh its command states; frames that wait to be shown are shown. Called with count 0 before
    /// a menu or dialog relies on fresh states; higher counts ask whether there is more to do.
    virtual bool OnIdle(int count);

    // Messages without a window
    virtual bool FilterMessage(const MessageRecord& message);
    virtual bool IsIdleMessage(const MessageRecord&) { return false; }
    bool DispatchThreadMessage(const MessageRecord& message); ///< true when the message map has a handler

    /// The window that acts as main window now: the override, the main window, or the active window.
    virtual CWnd* ActiveMainWindow() const;

    CWnd* activeWindow = nullptr; ///< override for ActiveMainWindow; not owned
};

} // namespace vx

#pragma once

#include "Framework/Windows/CmdTarget.h"

namespace vx {

/// The thread that runs the windows: its event loop and its idle work. CWinApp is the only one.
class CWinThread : public CCmdTarget
{
    VX_CLASS(CWinThread, CCmdTarget)

public:
    virtual bool InitInstance() { return false; }
    virtual int Run(); ///< the event loop; answers 1 when it has ended
    virtual int ExitInstance() { return 0; }

    /// Lets every frame bring up to date what it shows, and shows the frames that wait for it. Called with 0 before
    /// something relies on it; does nothing for higher counts. Answers whether there is more to do.
    virtual bool OnIdle(int count);
};

} // namespace vx

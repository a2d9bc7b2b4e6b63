/*
 * Runs handlers so that what they throw ends here, as a log line, a message and a result of false.
 * RunAndLog catches and sorts the failures for both entry points, which differ in when the user is
 * told: at once, or by a task posted to the event loop. The static flags that limit the messages
 * have no lock, so all of this belongs on one thread.
 */
#include "Framework/Threads/Guard.h"

#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Platform/Log.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/MessageBox.h"
#include "Resources/ResourceTables.h"

#include <utility>

namespace vx {

namespace {

constexpr TextId CriticalError = 1176;

enum class Ending
{
    Returned,
    UserWasTold,
    Failed
};

Ending RunAndLog(const std::function<void()>& handler)
{
    CString reason("unknown");
    try {
        handler();
        return Ending::Returned;
    }
    catch (CException* exception) {
        // A CUserException ends with neither log line nor message; another CException falls
        // through to the log below with its own text.
        const bool wasTold = DynamicDowncast<CUserException>(exception) != nullptr;
        exception->ErrorText(reason);
        exception->Discard();
        if (wasTold)
            return Ending::UserWasTold;
    }
    catch (const std::exception& exception) {
        reason = exception.what();
    }
    catch (...) {
    }
    VX_LOG(Error) << "A handler failed: " << reason;
    return Ending::Failed;
}

/// Timers go on behind the message: one that fails each time must not pile up more of them.
void TellUser()
{
    static bool isShown = false;
    if (std::exchange(isShown, true))
        return;
    MessageBoxById(CriticalError, box::Error);
    isShown = false;
}

} // namespace

bool RunGuarded(const std::function<void()>& handler)
{
    const Ending ending = RunAndLog(handler);
    if (ending == Ending::Failed)
        TellUser();
    return ending == Ending::Returned;
}

bool RunGuardedPainting(const std::function<void()>& handler)
{
    static bool hasFailed = false;
    const Ending ending = RunAndLog(handler);
    // The flag is exchanged only after a real failure, so an ending of UserWasTold does not use up
    // the one message.
    if (ending == Ending::Failed && !std::exchange(hasFailed, true))
        PostTask(&TellUser);
    return ending == Ending::Returned;
}

} // namespace vx

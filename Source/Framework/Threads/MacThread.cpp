/*
 * Starts a worker thread once and joins it, or detaches it where it would wait for itself.
 */
#include "Framework/Threads/MacThread.h"

namespace vx {

CMacThread::~CMacThread() { Join(); }

bool CMacThread::Start()
{
    if (started)
        return false;
    thread = std::thread([this] { Run(); });
    // Set only now, so that a throwing std::thread leaves the object startable.
    started = true;
    return true;
}

void CMacThread::Join()
{
    if (!thread.joinable())
        return;
    if (thread.get_id() == std::this_thread::get_id())
        thread.detach();
    else
        thread.join();
}

} // namespace vx

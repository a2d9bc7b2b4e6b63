#pragma once

#include <thread>

namespace vx {

/// A worker thread: a subclass supplies its body. Destroying the object waits until the body has returned.
/// Subclasses that the body uses call Join in their own destructor, after telling the body to end: the base class
/// waits too late for their members.
class CMacThread
{
public:
    CMacThread() = default;
    virtual ~CMacThread();
    CMacThread(const CMacThread&) = delete;
    CMacThread& operator=(const CMacThread&) = delete;

    /// Runs the body on a new thread. An object starts once: false when it has been started before.
    /// Throws std::system_error when the system gives no thread.
    bool Start();

protected:
    /// The thread's body.
    virtual void Run() = 0;

    /// Waits for the body to return, if the thread has been started. Called on the thread itself it only lets it go.
    void Join();

private:
    std::thread thread;
    bool started = false;
};

} // namespace vx

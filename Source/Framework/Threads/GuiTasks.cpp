/*
 * Brings work from other threads to the GUI thread. PostTask queues a task and runs it guarded;
 * RunOnGuiThreadSync posts one too, then waits on a future for its end or its exception.
 */
#include "Framework/Threads/GuiTasks.h"

#include "Framework/Threads/Guard.h"

#include <QCoreApplication>
#include <QThread>

#include <future>
#include <memory>
#include <mutex>

namespace vx {

void PostTask(std::function<void()> task)
{
    // Both threads pass this lock, since the thread sanitiser does not see that Qt's event queue orders them
    static std::mutex handover;
    const std::lock_guard<std::mutex> lock(handover);
    QMetaObject::invokeMethod(
        QCoreApplication::instance(),
        [task = std::move(task)] {
            handover.lock();
            handover.unlock();
            RunGuarded(task);
        },
        Qt::QueuedConnection);
}

void RunOnGuiThreadSync(const std::function<void()>& task)
{
    // Waiting here would block the event loop that has to run the task.
    if (QThread::currentThread() == QCoreApplication::instance()->thread()) {
        task();
        return;
    }
    static std::mutex questions;
    const std::lock_guard<std::mutex> oneAtATime(questions);
    const auto done = std::make_shared<std::promise<void>>();
    std::future<void> result = done->get_future();
    // The task is held by reference, since the caller stays in get until it has run.
    PostTask([&task, done] {
        try {
            task();
            done->set_value();
        }
        catch (...) {
            // Caught here, the exception goes to the waiting caller and RunGuarded reports
            // nothing.
            done->set_exception(std::current_exception());
        }
    });
    result.get();
}

} // namespace vx

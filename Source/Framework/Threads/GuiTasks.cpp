#include "Framework/Threads/GuiTasks.h"

#include <QCoreApplication>
#include <QThread>

#include <exception>
#include <mutex>

namespace vx {

void PostTask(std::function<void()> task)
{
    QMetaObject::invokeMethod(QCoreApplication::instance(), std::move(task), Qt::QueuedConnection);
}

void RunOnGuiThreadSync(const std::function<void()>& task)
{
    QCoreApplication* application = QCoreApplication::instance();
    if (QThread::currentThread() == application->thread()) {
        task();
        return;
    }
    static std::mutex questions;
    const std::lock_guard<std::mutex> oneAtATime(questions);
    std::exception_ptr failure;
    const auto run = [&] {
        try {
            task();
        }
        catch (...) {
            failure = std::current_exception();
        }
    };
    QMetaObject::invokeMethod(application, run, Qt::BlockingQueuedConnection);
    if (failure)
        std::rethrow_exception(failure);
}

} // namespace vx

#include "Framework/Threads/SharedWork.h"

#include "Framework/Platform/MachineMemory.h"

#include <QScopeGuard>
#include <QTextCodec>
#include <QThreadPool>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <vector>

namespace vx {

namespace {

std::atomic<int> freeProcessors = QThread::idealThreadCount();
thread_local int unshared = 0;

bool TakeProcessor()
{
    if (freeProcessors.fetch_sub(1) > 0)
        return true;
    ++freeProcessors;
    return false;
}

/// One call of ShareWork. A helper that comes too late finds it closed, so that nobody has to wait for him.
class Task
{
public:
    Task(int count, const std::function<void(int)>& work) : count(count), work(work) {}

    void Help()
    {
        {
            const std::lock_guard guard(lock);
            if (isClosed)
                return;
            ++helpers;
        }
        TakeTurns();
        const std::lock_guard guard(lock);
        --helpers;
        isDone.notify_one();
    }

    bool HasTurns() const { return next < count; }

    void Finish()
    {
        TakeTurns();
        std::unique_lock guard(lock);
        isClosed = true;
        isDone.wait(guard, [this] { return helpers == 0; });
        if (failure != nullptr)
            std::rethrow_exception(failure);
    }

private:
    void TakeTurns()
    {
        try {
            for (int number; (number = next++) < count;)
                work(number);
        }
        catch (...) {
            const std::lock_guard guard(lock);
            failure = failure != nullptr ? failure : std::current_exception();
            next = count;
        }
    }

    const int count;
    const std::function<void(int)>& work; ///< Its owner waits for Finish.
    std::atomic<int> next = 0;
    std::mutex lock;
    std::condition_variable isDone;
    int helpers = 0;
    bool isClosed = false;
    std::exception_ptr failure;
};

/// The tasks that may still have turns. A helper who has come to the end of one looks here for the next, such as a part
/// of the same work that is shared in turn.
class OpenTasks
{
public:
    void Add(std::shared_ptr<Task> task)
    {
        const std::lock_guard guard(lock);
        tasks.push_back(std::move(task));
    }

    void Remove(const std::shared_ptr<Task>& task)
    {
        const std::lock_guard guard(lock);
        tasks.erase(std::find(tasks.begin(), tasks.end(), task));
    }

    std::shared_ptr<Task> FindOne() const
    {
        const std::lock_guard guard(lock);
        const auto found = std::find_if(tasks.begin(), tasks.end(), [](const auto& task) { return task->HasTurns(); });
        return found == tasks.end() ? nullptr : *found;
    }

private:
    mutable std::mutex lock;
    std::vector<std::shared_ptr<Task>> tasks;
};

/// A thread that only begins when the program ends still asks Qt for a codec, to give itself its name. So the pool must
/// end before the codecs, which it does when they were there first.
class HelperThreads : public QThreadPool
{
public:
    HelperThreads() { QTextCodec::codecForLocale(); }
};

} // namespace

ProcessorInUse::ProcessorInUse() { --freeProcessors; }
ProcessorInUse::~ProcessorInUse() { ++freeProcessors; }

UnsharedWork::UnsharedWork() { ++unshared; }
UnsharedWork::~UnsharedWork() { --unshared; }

bool IsWorkShared() { return unshared == 0; }

void ShareWork(int count, const std::function<void(int)>& work)
{
    static OpenTasks openTasks;
    static HelperThreads threads;
    const auto task = std::make_shared<Task>(count, work);
    const bool isShared = count > 1 && IsWorkShared();
    if (isShared)
        openTasks.Add(task);
    const auto close = qScopeGuard([&] {
        if (isShared)
            openTasks.Remove(task);
    });
    for (int helper = 1; helper < count && isShared && TakeProcessor(); ++helper) {
        // The thread sanitiser does not look into Qt's pool: by this counter it sees that a helper gets a whole task.
        static std::atomic<int> handedOver = 0;
        std::function<void()> help = [task] {
            handedOver.load();
            [[maybe_unused]] static thread_local const bool isPrepared = (PrepareHeapOfThread(), true);
            for (std::shared_ptr<Task> next = task; next != nullptr; next = openTasks.FindOne())
                next->Help();
            ++freeProcessors;
        };
        ++handedOver;
        threads.start(std::move(help));
    }
    task->Finish();
}

} // namespace vx

#pragma once

#include "Framework/Core/String.h"

#include <atomic>
#include <mutex>

namespace vx {

/// What a long job tells the user, and the user the job. Both sides may use it at the same time, on any thread.
class ProgressState
{
public:
    double GetPosition() const { return position.load(std::memory_order_relaxed); } ///< 0 to 1
    void SetPosition(double done) { position.store(done, std::memory_order_relaxed); }

    CString GetText() const
    {
        const std::lock_guard guard(lock);
        return text;
    }
    void SetText(const CString& newText)
    {
        const std::lock_guard guard(lock);
        text = newText;
    }

    bool IsCancelled() const { return cancelled.load(std::memory_order_relaxed); }
    void Cancel() { cancelled.store(true, std::memory_order_relaxed); }

private:
    std::atomic<double> position{0};
    std::atomic<bool> cancelled{false};
    mutable std::mutex lock;
    CString text;
};

} // namespace vx

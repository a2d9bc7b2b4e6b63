#pragma once

#include <functional>

namespace vx {

/// Runs the task on the GUI thread, from its event loop, after the events that already wait there. On any thread.
/// The task must not outlive what it uses: keep a QPointer or WndPointer in it and look before the use.
void PostTask(std::function<void()> task);

/// Runs the task on the GUI thread and returns when it has run; on the GUI thread itself it just calls it. What the
/// task throws is thrown here. When a task asks the user something, those of other threads wait until he has answered.
/// Throws also when the program ends before the task has run. The GUI thread must not be waiting for the caller.
void RunOnGuiThreadSync(const std::function<void()>& task);

} // namespace vx

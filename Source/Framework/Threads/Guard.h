#pragma once

#include <functional>

namespace vx {

/// Runs a handler that the event loop has called. Whatever it throws is logged and shown to the user, who can then
/// still save his work. Returns false when it threw. GUI thread only.
bool RunGuarded(const std::function<void()>& handler);

/// The same for painting. No message may open while a window paints, and closing it makes the window paint and fail
/// again: so the message comes later, and only for the first failure.
bool RunGuardedPainting(const std::function<void()>& handler);

} // namespace vx

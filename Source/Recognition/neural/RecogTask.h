#pragma once

namespace vx::trevakin {

/// A step of the engine's work on a page: made, run once, then asked for what it found.
class RecogTask
{
public:
    virtual ~RecogTask() = default;
    virtual void Run() = 0;
};

} // namespace vx::trevakin

#include "Framework/Core/FrameworkState.h"

namespace vx {

namespace {

std::thread::id mainThread;

} // namespace

ModuleState& GetModuleState()
{
    static ModuleState state;
    return state;
}

std::thread::id RememberMainThread() { return mainThread = CurrentThreadId(); }
std::thread::id MainThreadId() { return mainThread; }

} // namespace vx

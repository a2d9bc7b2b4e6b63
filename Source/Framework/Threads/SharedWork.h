#pragma once

#include <functional>

namespace vx {

/// Calls the work once with each number from 0 to count - 1 and returns when all is done. Other threads help while the
/// machine has processors that nobody uses, so the calls come in any order and side by side. When one throws, no new
/// ones begin, and the exception goes on from here.
void ShareWork(int count, const std::function<void(int)>& work);

/// For as long as it lives, its thread needs one of the processors that ShareWork looks for.
class ProcessorInUse
{
public:
    ProcessorInUse();
    ~ProcessorInUse();
    ProcessorInUse(const ProcessorInUse&) = delete;
    ProcessorInUse& operator=(const ProcessorInUse&) = delete;
};

/// For as long as it lives, its thread does all shared work alone and in order.
class UnsharedWork
{
public:
    UnsharedWork();
    ~UnsharedWork();
    UnsharedWork(const UnsharedWork&) = delete;
    UnsharedWork& operator=(const UnsharedWork&) = delete;
};

} // namespace vx

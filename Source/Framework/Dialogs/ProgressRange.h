#pragma once

#include "Framework/Dialogs/ProgressInterface.h"

namespace vx {

/// Divides the current step of a job into so many steps, for as long as it lives.
class ProgressRange
{
public:
    ProgressRange(CProgressInterface& progress, int steps) : progress(progress) { progress.PushProgressRange(steps); }
    ~ProgressRange() { progress.PopProgressRange(); }
    ProgressRange(const ProgressRange&) = delete;
    ProgressRange& operator=(const ProgressRange&) = delete;

private:
    CProgressInterface& progress;
};

} // namespace vx

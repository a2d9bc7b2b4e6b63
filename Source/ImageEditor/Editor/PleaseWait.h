#pragma once

#include "Framework/Core/FrameworkState.h"

namespace vx {

/// While it lives the program shows that it is busy, also in the status bar of the active window.
class PleaseWait
{
public:
    PleaseWait();
    ~PleaseWait();

private:
    const BusyState busy;
};

} // namespace vx

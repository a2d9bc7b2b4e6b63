#pragma once

#include <cstdint>

namespace vx {

class CWnd;

/// One run of a dialog's data exchange: CWnd::ExchangeData hands it to a function of DataExchange.h for each value.
struct DataExchangeContext
{
    CWnd& dialog;
    const bool save;         ///< true: from the controls to the members, with checks; false: back
    int32_t lastControl = 0; ///< id of the control exchanged last: the one that a failed check is about

    /// Refuses the last value: the user, who has been told why, comes back to its control. The exchange ends here.
    [[noreturn]] void Fail() const;
};

} // namespace vx

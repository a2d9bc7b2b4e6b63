#pragma once

#include "Framework/Dialogs/DataExchange.h"

namespace vx {

/// Like DataExchangeComboIndex, but a value that the list has no item for stays until the user chooses another.
inline void DataExchangeChoice(DataExchangeContext& exchange, int id, int32_t& index)
{
    int32_t shown = index;
    DataExchangeComboIndex(exchange, id, shown);
    if (shown >= 0)
        index = shown;
}

} // namespace vx

#pragma once

#include <cstddef>
#include <string_view>

namespace vx {

/// One table of trained values from data/, built into the program. Shared by all threads, never changed;
/// starts at a multiple of 16 bytes.
struct TrainedTable
{
    const void* values = nullptr;
    std::size_t size = 0; // in bytes
};

/// The table of this name; an empty one when there is none.
TrainedTable FindTrainedTable(std::string_view name);

} // namespace vx

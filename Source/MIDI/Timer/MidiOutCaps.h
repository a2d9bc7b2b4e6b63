#pragma once

#include <cstdint>
#include <string>

namespace vx {

/// Describes an output device.
struct tagMIDIOUTCAPSA
{
    static constexpr uint16_t SoftwareSynthesiser = 7;

    std::string name; ///< the same from one run to the next
    uint16_t technology = 0;
    uint32_t support = 0;
};

} // namespace vx

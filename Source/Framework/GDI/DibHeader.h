#pragma once

#include <cstdint>

namespace vx {

/// Head of a device-independent bitmap: 40 bytes, followed by its colours (4 bytes each) and its rows, the lowest row
/// first, each filled up to a multiple of 4 bytes.
struct DibHeader
{
    uint32_t headerSize = 40;
    int32_t width = 0;
    int32_t height = 0;
    uint16_t planes = 1;
    uint16_t bitCount = 0;
    uint32_t compression = 0;
    uint32_t imageSize = 0;
    int32_t xPixelsPerMeter = 0;
    int32_t yPixelsPerMeter = 0;
    uint32_t colorsUsed = 0;
    uint32_t colorsImportant = 0;
};
static_assert(sizeof(DibHeader) == 40);

} // namespace vx

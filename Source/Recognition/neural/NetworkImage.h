#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vx::trevakin {

/// The picture the networks look at: a byte per pixel, row by row, 255 is white paper. A colour image holds one whole
/// plane after the other.
struct Image
{
    int width = 0;
    int height = 0;
    int channels = 1;
    std::vector<std::uint8_t> pixels;

    std::size_t PlaneSize() const { return std::size_t(width) * height; }
    std::uint8_t* Row(int y, int channel = 0) { return pixels.data() + channel * PlaneSize() + std::size_t(y) * width; }
    const std::uint8_t* Row(int y, int channel = 0) const { return const_cast<Image*>(this)->Row(y, channel); }
};

} // namespace vx::trevakin

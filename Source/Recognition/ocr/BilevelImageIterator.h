#pragma once

#include "ImageEditor/Image.h"

namespace vx {

/// Walks along the rows of a bilevel image by byte and bit mask. The caller keeps it inside the image.
class CBilevelImageIterator
{
public:
    static constexpr int Ink = 0, Paper = 255; ///< the values of a set and of a clear bit

    explicit CBilevelImageIterator(CImage& image) : firstRow(image.RowPointer(0)), stride(image.RowStep()) {}

    void MoveTo(int x, int y)
    {
        byte = firstRow + y * stride + x / 8;
        mask = uint8_t(0x80 >> x % 8);
    }
    void NextX()
    {
        byte += mask == 1;
        mask = mask == 1 ? 0x80 : mask >> 1;
    }

    int Value() const { return *byte & mask ? Ink : Paper; }
    void SetValue(int value) { *byte = value < 127 ? *byte | mask : *byte & ~mask; }

private:
    uint8_t* const firstRow;
    const ptrdiff_t stride;
    uint8_t* byte = firstRow;
    uint8_t mask = 0x80;
};

} // namespace vx

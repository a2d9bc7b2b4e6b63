/*
 * Sets, fills, pastes and cuts out pixels of a bilevel image, whose leftmost pixel is the highest
 * bit of a byte.
 */
#include "ImageEditor/Image.h"

#include <algorithm>

namespace vx {

void CImage::SetPixel(int x, int y, int value)
{
    uint8_t& byte = ImageRow(image, y)[x / 8];
    // For x 10 this is 0x20 in byte 1.
    const uint8_t bit = uint8_t(0x80 >> x % 8);
    byte = value != 0 ? byte | bit : byte & ~bit;
}

int CImage::Fill(int value) { return SetImageBits(image, 0, 0, Width(), Height(), value != 0); }

void CImage::Paste(int left, int top, const CImage& source)
{
    // With left at -3, pasting starts at column 0 with column 3 of the source. Its clear pixels
    // overwrite too.
    const int right = std::min(Width(), left + source.Width()), bottom = std::min(Height(), top + source.Height());
    for (int y = std::max(top, 0); y < bottom; ++y)
        for (int x = std::max(left, 0); x < right; ++x)
            SetPixel(x, y, source.GetPixel(x - left, y - top));
}

CImage CImage::GetSubImage(const CRect& rect) const
{
    if (rect.IsNull())
        return CImage(CopySubImage(image, 0, 0, Width(), Height()));
    return CImage(CopySubImage(image, rect.left, rect.top, rect.Width(), rect.Height()));
}

} // namespace vx

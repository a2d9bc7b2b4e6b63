/*
 * Copies an 8-bit page into the engine's grey picture row by row, so that any gap between the
 * toolkit's rows is left behind.
 */
#include "Recognition/neural/PageImage.h"

#include "Recognition/neural/ImageOperations.h"

#include <algorithm>

namespace vx::trevakin {

Image ImageOfPage(const ToolkitImage& grey)
{
    if (ImageBitCount(grey) != 8)
        return {};
    Image image = CreateImage(ImageWidth(grey), ImageHeight(grey), ImageType::Grey);
    for (int y = 0; y < image.height; ++y)
        std::copy_n(ImageRow(grey, y), image.width, image.Row(y));
    return image;
}

} // namespace vx::trevakin

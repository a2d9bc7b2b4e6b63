#include "Recognition/ocr/VXPix.h"

#include "ImageEditor/ToolkitImage.h"
#include "Recognition/ocr/OcrPageImages.h"
#include "Recognition/page/RunLengthImage.h"

#include <leptonica/allheaders.h>

namespace vx {

void PixDeleter::operator()(Pix* pix) const { pixDestroy(&pix); }

VXPix CropWithMargin(const OcrPageImages& page, const XYWHRect& box, int frame)
{
    if (page.bitmap == nullptr)
        return nullptr;
    const PageBitmapInfo bitmap = PageBitmapInfo::OfDib(*page.bitmap);
    CRect shown = RectFromXYWH(box);
    shown.Shrink(frame, frame);
    if (shown.IsEmpty() || !shown.IntersectWith({0, 0, bitmap.width, bitmap.height}) || shown.IsEmpty())
        return nullptr;

    const bool isGrey = page.grey != nullptr && ImageType(*page.grey) == PixelType::Grey &&
                        ImageWidth(*page.grey) == bitmap.width && ImageHeight(*page.grey) == bitmap.height;
    VXPix crop(pixCreate(box.width, box.height, isGrey ? 8 : 1));
    if (crop == nullptr)
        return nullptr;
    pixSetResolution(crop.get(), page.resolution, page.resolution);
    pixSetBlackOrWhite(crop.get(), L_SET_WHITE);
    for (int y = shown.top; y < shown.bottom; ++y) {
        l_uint32* const row = pixGetData(crop.get()) + ptrdiff_t(y - box.y) * pixGetWpl(crop.get());
        const uint8_t* const source = isGrey ? ImageRow(*page.grey, y) : bitmap.Row(y);
        for (int x = shown.left; x < shown.right; ++x)
            if (isGrey)
                l_setDataByte(row, x - box.x, source[x]);
            else if ((source[x / 8] & (0x80 >> x % 8)) == 0)
                l_setDataBit(row, x - box.x);
    }
    return crop;
}

} // namespace vx

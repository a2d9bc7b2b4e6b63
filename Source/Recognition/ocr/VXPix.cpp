/*
 * Cuts parts of the page out as leptonica images and builds masks of ink that is not to be read as
 * text. The masks have the size of the page, so either can go to CropWithMargin for any box, which
 * then paints it white. A clear bit is ink in the page's bitmap, but a set bit is in a one-bit
 * leptonica image, so copying turns it round.
 */
#include "Recognition/ocr/VXPix.h"

#include "ImageEditor/Image.h"
#include "ImageEditor/ToolkitImage.h"
#include "Recognition/ocr/OcrPageImages.h"
#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"

#include <leptonica/allheaders.h>

#include <algorithm>

namespace vx {

namespace {

constexpr int Diagonally = 8; // how pixels are connected
constexpr int RimOfLine = 3;  // pixels, by which a barline may be uneven

// In spaces
constexpr int WidestWord = 8; // of letters that touch each other
constexpr double TallestExtender = 0.4;
constexpr int TallestLetter = 9;
constexpr double ThickestArc = 0.3; // its ink, spread over its width

void MarkStaffLines(Pix& seeds, const StaffRecord& staff)
{
    // Steps of one staff space let the marked block follow a staff that slopes. The space has to
    // be above zero for the loop to end.
    for (int x = staff.xStart; x <= staff.xEnd; x += staff.space) {
        const StaffSegment lines = StaffLinesAt(staff, x);
        pixRasterop(&seeds, x, lines.Top(), staff.space, lines.Height() + 1, PIX_SET, nullptr, 0, 0);
    }
}

bool IsTooLargeForText(Pix& glyph, int space)
{
    const int width = pixGetWidth(&glyph), height = pixGetHeight(&glyph);
    // With a space of 20 pixels, a glyph up to 8 high stays text however wide it is. Above that,
    // it is too large when wider than 160 or taller than 180, or when it is flat, over 40 wide and
    // has less than 6 pixels of ink per column on average, as a slur has.
    if (height <= TallestExtender * space)
        return false;
    int ink = 0;
    pixCountPixels(&glyph, &ink, nullptr);
    return width > WidestWord * space || height > TallestLetter * space ||
           (width > 2 * space && width > 2 * height && ink < ThickestArc * space * width);
}

void MarkLargeGlyphs(Pix& mask, Pix& ink, int space)
{
    Pixa* glyphs = nullptr;
    Boxa* boxes = pixConnComp(&ink, &glyphs, Diagonally);
    for (int i = 0; boxes != nullptr && i < boxaGetCount(boxes); ++i) {
        int x, y, width, height;
        boxaGetBoxGeometry(boxes, i, &x, &y, &width, &height);
        // Only the glyph's own pixels are painted, not its box, so letters below the arc of a slur
        // stay out of the mask.
        if (const VXPix glyph(pixaGetPix(glyphs, i, L_CLONE)); IsTooLargeForText(*glyph, space))
            pixRasterop(&mask, x, y, width, height, PIX_PAINT, glyph.get(), 0, 0);
    }
    boxaDestroy(&boxes);
    pixaDestroy(&glyphs);
}

/// In grey, the ink has one.
VXPix WithRim(const OcrPageImages& page, VXPix mask)
{
    return page.grey != nullptr ? VXPix(pixDilateBrick(nullptr, mask.get(), 3, 3)) : std::move(mask);
}

} // namespace

void PixDeleter::operator()(Pix* pix) const { pixDestroy(&pix); }

VXPix CropWithMargin(const OcrPageImages& page, const XYWHRect& box, int frame, Pix* hidden)
{
    if (page.bitmap == nullptr)
        return nullptr;
    const PageBitmapInfo bitmap = PageBitmapInfo::OfDib(*page.bitmap);
    CRect shown = RectFromXYWH(box);
    shown.Shrink(frame, frame);
    // A box at x = -5 that is 40 wide, with a frame of 10, shows columns 5 to 24 of the page.
    if (shown.IsEmpty() || !shown.IntersectWith({0, 0, bitmap.width, bitmap.height}) || shown.IsEmpty())
        return nullptr;

    // Grey pixels are read at the coordinates of the bitmap, so a grey image of another size is
    // passed over.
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
    // The mask begins at the corner of the page, which lies at (-box.x, -box.y) in the crop.
    if (hidden != nullptr)
        pixPaintThroughMask(crop.get(), hidden, -box.x, -box.y, isGrey ? 255 : 0);
    return crop;
}

VXPix WithBlankRows(Pix& image, int above, int below)
{
    return VXPix(pixAddBorderGeneral(&image, 0, 0, above, below, pixGetDepth(&image) == 1 ? 0 : 255));
}

VXPix MaskOfMusic(const OcrPageImages& page, const StaffTable& table)
{
    if (page.bitmap == nullptr || table.staves.empty())
        return nullptr;
    // With the bitmap alone, the ink gets one bit per pixel even if the page has grey, as the seed
    // fill and the search for glyphs need it.
    const VXPix ink = CropWithMargin({page.bitmap}, {0, 0, page.bitmap->width, page.bitmap->height}, 0);
    VXPix mask(ink != nullptr ? pixCreateTemplate(ink.get()) : nullptr);
    if (mask == nullptr)
        return nullptr;
    for (const StaffRecord& staff : table.staves)
        MarkStaffLines(*mask, staff);
    // The seeds spread through all ink that touches them and keep nothing but ink, so the white
    // between staff lines drops out. Once that is subtracted, only loose glyphs are left to be
    // judged by size.
    pixSeedfillBinary(mask.get(), mask.get(), ink.get(), Diagonally);
    pixSubtract(ink.get(), ink.get(), mask.get());
    MarkLargeGlyphs(*mask, *ink, table[0].space);
    return WithRim(page, std::move(mask));
}

VXPix MaskOfErased(const OcrPageImages& page, const CImage& remaining, const std::vector<CRect>& boxes)
{
    if (page.bitmap == nullptr || boxes.empty())
        return nullptr;
    const PageBitmapInfo bitmap = PageBitmapInfo::OfDib(*page.bitmap);
    VXPix mask(pixCreate(bitmap.width, bitmap.height, 1));
    for (CRect box : boxes) {
        box.Grow(RimOfLine, 0);
        // Both images are read at the same coordinates, so the box must lie inside the smaller
        // one.
        box.IntersectWith(
            {0, 0, std::min(bitmap.width, remaining.Width()), std::min(bitmap.height, remaining.Height())});
        for (int y = box.top; mask != nullptr && y < box.bottom; ++y)
            for (int x = box.left; x < box.right; ++x)
                if ((bitmap.Row(y)[x / 8] & (0x80 >> x % 8)) == 0 && remaining.GetPixel(x, y) == 0)
                    pixSetPixel(mask.get(), x, y, 1);
    }
    return mask != nullptr ? WithRim(page, std::move(mask)) : nullptr;
}

} // namespace vx

/*
 * Cuts, pastes, whitens, turns and paints the pixels of bilevel or 8-bit grey pages and hands them
 * to Qt. PreparePage comes first, since the other functions tell just these two depths apart.
 * Turning and painting work on a copy: RotateKeepingSize turns the whole page, PaintStroke lets Qt
 * draw on the stroke's area, and PasteImage puts the result back. Rectangles are clipped to the
 * page before rows are touched, so callers may pass places that reach beyond it.
 */
#include "ImageEditor/Editor/PagePixels.h"

#include "ImageEditor/BitRow.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageRotation.h"

#include <QPainter>

#include <algorithm>
#include <cstring>

namespace vx {

namespace {

constexpr uint8_t WhiteLevel = 255;
constexpr int MiddleLevel = 128;
constexpr int ToolkitUnitsPerDpi = 39;

void PasteBits(uint8_t* to, int toFirst, const uint8_t* from, int fromFirst, int count, bool isTransparent)
{
    // A byte of the destination at a time
    while (count > 0) {
        const int shift = toFirst % 8, bits = std::min(8 - shift, count);
        uint8_t source = 0;
        CopyBits(&source, from, fromFirst, bits);
        // The bits of this byte that the piece fills. With toFirst 10 and count 3, shift is 2 and
        // bits is 3: 0xE0 moved right by 2 gives 0x38, in byte 1.
        const int covered = (0xFF00 >> bits & 0xFF) >> shift;
        uint8_t& byte = to[toFirst / 8];
        // An opaque paste clears the covered bits first; a transparent one just adds the set bits
        // of the piece.
        byte = uint8_t((isTransparent ? byte : byte & ~covered) | source >> shift);
        toFirst += bits;
        fromFirst += bits;
        count -= bits;
    }
}

/// The pixels that a round pen touches on its way from one pixel to another.
CRect ReachOfPen(CPoint from, CPoint to, int width)
{
    CRect reach(from, to);
    reach.Normalize();
    // Growing also gives a single point, whose rectangle is empty, an area: 4 by 4 pixels at width
    // 1.
    reach.Grow(width / 2 + 2, width / 2 + 2);
    return reach;
}

} // namespace

bool PreparePage(ToolkitImage& image)
{
    if (image.IsEmpty())
        return false;
    // The toolkit counts 39 units for one dpi, so 300 dpi are 11700. A file's 11811 leaves a
    // remainder of 33 and is converted through dpi.
    if (const DibHeader& header = image.Header();
        header.xPixelsPerMeter % ToolkitUnitsPerDpi != 0) // from a BMP file or Qt
        SetImageResolutionFromFile(image, header.xPixelsPerMeter * MetersPerInch,
                                   header.yPixelsPerMeter * MetersPerInch);
    return IsBilevel(image) || ConvertToGrey(image) == ImageOk;
}

ToolkitImage CopyArea(const ToolkitImage& page, CRect area)
{
    area.IntersectWith(BoundsOf(page));
    return CopySubImage(page, area.left, area.top, area.Width(), area.Height());
}

bool MatchDepth(ToolkitImage& piece, const ToolkitImage& page)
{
    if (!IsBilevel(page))
        return ConvertToGrey(piece) == ImageOk;
    // A piece that is bilevel already stays unchanged, whatever the threshold.
    return ConvertToBilevel(piece, FindAutoThreshold(piece)) == ImageOk;
}

void PasteImage(ToolkitImage& page, const ToolkitImage& piece, CPoint place, bool isTransparent)
{
    CRect area = BoundsOf(piece).Moved(place);
    area.IntersectWith(BoundsOf(page));
    // The columns of the piece that are cut off at the left: 5 when place.x is -5.
    const int firstColumn = area.left - place.x;
    for (int y = area.top; y < area.bottom; ++y) {
        const uint8_t* from = ImageRow(piece, y - place.y);
        if (IsBilevel(page))
            PasteBits(ImageRow(page, y), area.left, from, firstColumn, area.Width(), isTransparent);
        else
            std::copy_n(from + firstColumn, area.Width(), ImageRow(page, y) + area.left);
    }
}

void WhitenArea(ToolkitImage& page, CRect area)
{
    area.IntersectWith(BoundsOf(page));
    if (IsBilevel(page))
        SetImageBits(page, area.left, area.top, area.Width(), area.Height(), false);
    else
        for (int y = area.top; y < area.bottom; ++y)
            std::fill_n(ImageRow(page, y) + area.left, area.Width(), WhiteLevel);
}

bool RotateKeepingSize(ToolkitImage& page, double degrees)
{
    ToolkitImage turned;
    // Turning a copy leaves the page as it was when a step fails.
    if (CopyImage(turned, page) != ImageOk || RotateImageInPlace(turned, degrees) != ImageOk)
        return false;
    WhitenArea(page, BoundsOf(page));
    // The copy may have outgrown the page: 140 columns on a page of 100 start at -20, and
    // PasteImage cuts off 20 at either side.
    PasteImage(page, turned,
               {(ImageWidth(page) - ImageWidth(turned)) / 2, (ImageHeight(page) - ImageHeight(turned)) / 2});
    CopyImageResolution(page, turned);
    return true;
}

// Strokes

CRect Stroke::GetBounds() const
{
    CRect bounds;
    for (const CPoint point : points)
        bounds.UnionWith(ReachOfPen(point, point, width));
    return bounds;
}

void Stroke::Draw(QPainter& painter, const CRect& needed) const
{
    painter.setPen(QPen(QColorFromColorRef(colour), width, Qt::SolidLine, Qt::RoundCap));
    // An odd width lies evenly around the middle of a pixel, an even one around its corner.
    const QPointF middle = width % 2 == 1 && width > 1 ? QPointF(0.5, 0.5) : QPointF();
    for (size_t i = 0; i < points.size(); ++i) {
        // The first point is paired with itself and drawn as a dot, so a stroke of one point shows
        // too.
        const CPoint from = points[i == 0 ? 0 : i - 1], to = points[i];
        if (!ReachOfPen(from, to, width).IntersectWith(needed))
            continue;
        if (from == to)
            painter.drawPoint(middle + to.ToQPoint());
        else
            painter.drawLine(middle + from.ToQPoint(), middle + to.ToQPoint());
    }
}

/// Qt paints on a grey copy of no more than the stroke covers.
bool PaintStroke(ToolkitImage& page, const Stroke& stroke)
{
    CRect area = stroke.GetBounds();
    area.IntersectWith(BoundsOf(page));
    ToolkitImage piece = CopyArea(page, area);
    if (piece.IsEmpty() || ConvertToGrey(piece) != ImageOk)
        return false;
    {
        // Qt draws straight into the piece's memory, where the bottom row comes first, and so sees
        // it upside down. The stroke is mirrored to match: in an area from 10 to 50, y 10 becomes
        // 39.
        QImage upsideDown(ImageBits(piece), area.Width(), area.Height(), int(piece.stride), QImage::Format_Grayscale8);
        // The painter and its picture must be gone before the conversion below, which replaces the
        // memory they use.
        QPainter painter(&upsideDown);
        Stroke mirrored = stroke;
        for (CPoint& point : mirrored.points)
            point = {point.x - area.left, area.bottom - 1 - point.y};
        mirrored.Draw(painter, BoundsOf(piece));
    }
    // Pixels of a bilevel page that the pen missed are 0 or 255 here, so the middle level gives
    // them back unchanged.
    if (IsBilevel(page) && ConvertToBilevel(piece, MiddleLevel) != ImageOk)
        return false;
    // Pasted opaquely, so that white ink can erase.
    PasteImage(page, piece, area.TopLeft());
    return true;
}

QImage ImageToQImage(const ToolkitImage& image)
{
    QImage picture(ImageWidth(image), ImageHeight(image),
                   IsBilevel(image) ? QImage::Format_Mono : QImage::Format_Grayscale8);
    if (picture.isNull())
        return {};
    if (IsBilevel(image))
        picture.setColorTable({QColor(Qt::white).rgb(), QColor(Qt::black).rgb()});
    picture.setDotsPerMeterX(qRound(GetImageResolutionX(image) / MetersPerInch));
    picture.setDotsPerMeterY(qRound(GetImageResolutionY(image) / MetersPerInch));
    // Qt pads its rows to 32 bits as a DIB does, so a whole stride fits into a scan line.
    for (int y = 0; y < picture.height(); ++y)
        std::memcpy(picture.scanLine(y), ImageRow(image, y), size_t(image.stride));
    return picture;
}

} // namespace vx

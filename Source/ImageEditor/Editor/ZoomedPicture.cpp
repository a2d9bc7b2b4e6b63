/*
 * Draws the visible part of an image at a zoom. Update works out the size and, below 100 %, a
 * reduced image; Draw cuts the needed part out of that or of the image itself and lets Qt enlarge
 * it. An empty reduced image tells Draw to take the original, so Update must run first.
 */
#include "ImageEditor/Editor/ZoomedPicture.h"

#include "ImageEditor/Editor/PagePixels.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageReduction.h"

#include <QPainter>

#include <algorithm>

namespace vx {

namespace {

/// In the format that Qt draws fastest.
QImage ToScreenPicture(ToolkitImage piece)
{
    if (ConvertToGrey(piece) != ImageOk)
        return {};
    QImage picture(ImageWidth(piece), ImageHeight(piece), QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y)
        std::transform(ImageRow(piece, y), ImageRow(piece, y) + picture.width(),
                       reinterpret_cast<QRgb*>(picture.scanLine(y)),
                       [](uint8_t grey) { return qRgb(grey, grey, grey); });
    return picture;
}

} // namespace

void ZoomedPicture::Update(const ToolkitImage& image, int zoomPercent)
{
    // Sizes round down, but a side that has pixels keeps at least one: 2 pixels at 25 % give 1.
    const auto zoomed = [&](int length) { return length == 0 ? 0 : std::max(length * zoomPercent / 100, 1); };
    size = {zoomed(ImageWidth(image)), zoomed(ImageHeight(image))};
    magnification = std::max(zoomPercent / 100, 1);
    reduced = {};
    if (zoomPercent < 100)
        ReduceToGrey(reduced, image, size.cx, size.cy);
}

void ZoomedPicture::Draw(QPainter& painter, const ToolkitImage& image, CPoint place, CRect needed) const
{
    needed.Offset(-place);
    if (!needed.IntersectWith({CPoint(), size}) || needed.IsEmpty())
        return;
    // Rounded outwards to whole source pixels: at 400 %, 5 to 10 becomes source pixels 1 to 3,
    // which are drawn from 4 to 12.
    const CRect source(needed.left / magnification, needed.top / magnification,
                       (needed.right + magnification - 1) / magnification,
                       (needed.bottom + magnification - 1) / magnification);
    const QImage picture = ToScreenPicture(CopyArea(reduced.IsEmpty() ? image : reduced, source));
    painter.drawImage(
        QRect(place.ToQPoint() + source.TopLeft().ToQPoint() * magnification, picture.size() * magnification), picture);
}

} // namespace vx

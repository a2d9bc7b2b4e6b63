#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/GDI/ColorRef.h"
#include "ImageEditor/ToolkitImage.h"

#include <QImage>

#include <vector>

class QPainter;

namespace vx {

// What the image editor does to the pixels of its pages. They are bilevel, with set bits for ink, or 8-bit grey.
// Whatever reaches beyond a page is cut off.

constexpr ColorRef BlackInk = 0;
constexpr ColorRef WhiteInk = 0xFFFFFF;

inline bool IsBilevel(const ToolkitImage& image) { return ImageBitCount(image) == 1; }
inline CRect BoundsOf(const ToolkitImage& image) { return {0, 0, ImageWidth(image), ImageHeight(image)}; }

/// Makes a page of any image: colours become grey, and its resolution is counted as the toolkit does.
bool PreparePage(ToolkitImage& image);

ToolkitImage CopyArea(const ToolkitImage& page, CRect area); ///< Empty when nothing of the page lies in it.
/// Makes the piece grey, or bilevel at its automatic threshold, as the page is.
bool MatchDepth(ToolkitImage& piece, const ToolkitImage& page);

/// The piece has the depth of the page. Where a transparent one is white, a bilevel page stays as it is.
void PasteImage(ToolkitImage& page, const ToolkitImage& piece, CPoint place, bool isTransparent = false);
void WhitenArea(ToolkitImage& page, CRect area);

/// Turns the page counter-clockwise around its middle. What leaves it is lost, and the corners become white.
bool RotateKeepingSize(ToolkitImage& page, double degrees);

/// A line through one or more pixels, drawn with a round pen.
struct Stroke
{
    std::vector<CPoint> points;
    int width = 1;
    ColorRef colour = BlackInk;

    CRect GetBounds() const;
    void Draw(QPainter& painter, const CRect& needed) const; ///< May leave out what lies outside the rectangle.
};
bool PaintStroke(ToolkitImage& page, const Stroke& stroke);

/// In Qt's format of the same depth; null for an empty image.
QImage ImageToQImage(const ToolkitImage& image);

} // namespace vx

#pragma once

#include "ImageEditor/ToolkitImage.h"

class QImage;

namespace vx {

// Images from the other forms that pictures come in. All answer an empty image when they can't make one.

/// A bitmap whose pixels start at an offset from its header, with every bound checked: bitmaps from files and from
/// other programs. What it calls black becomes ink: palettes become grey levels, 16-bit colours 24-bit ones.
ToolkitImage ImageFromDib(const uint8_t* dib, size_t size, size_t bitsOffset);

/// The same for a bitmap whose pixels follow its palette, as on the clipboard.
ToolkitImage ImageFromDibBlock(const uint8_t* dib, size_t size);

/// A copy of a bitmap of this program's own, such as CGear::GetDib gives, with its bits as they are.
ToolkitImage DibToImage(const DibHeader& dib);

ToolkitImage NewImageFromQImage(const QImage& image);

} // namespace vx

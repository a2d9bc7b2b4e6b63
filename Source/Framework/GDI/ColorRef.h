#pragma once

#include <QColor>

#include <cstdint>

namespace vx {

/// A colour as the program stores it: red in bits 0-7, green in 8-15, blue in 16-23, and 255 minus the alpha in
/// bits 24-31, so that 0x00BBGGRR is opaque.
using ColorRef = uint32_t;

inline QColor QColorFromColorRef(ColorRef color)
{
    return QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF, 255 - (color >> 24));
}

inline ColorRef ColorRefFromQColor(const QColor& color)
{
    return ColorRef(color.red()) | ColorRef(color.green()) << 8 | ColorRef(color.blue()) << 16 |
           ColorRef(255 - color.alpha()) << 24;
}

} // namespace vx

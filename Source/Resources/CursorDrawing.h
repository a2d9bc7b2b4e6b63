#pragma once

#include <QImage>

namespace vx {

/// The picture with a white edge one pixel wide, so that a cursor shows on dark ground too.
QImage WithHalo(const QImage& picture);

} // namespace vx

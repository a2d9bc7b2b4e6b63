#pragma once

#include "Resources/ResourceTables.h"

#include <QIcon>

class QPainter;

namespace vx {

/// The picture of an image id, sharp at any size; a null icon when there is none. Each is loaded once.
const QIcon& GetImageIcon(ImageId image);

void DrawImageStretched(QPainter& painter, const QRect& place, ImageId image);

} // namespace vx

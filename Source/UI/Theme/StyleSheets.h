#pragma once

#include "Resources/ResourceTables.h"

#include <QString>

/// Style sheets that make a widget of pictures. A state whose image is 0 gets no rule of its own.
namespace vx {

QString MakeToolButtonImageStyleSheet(ImageId normal, ImageId checked, ImageId hover, ImageId disabled);
QString MakeCheckBoxStyleSheet(ImageId unchecked, ImageId checked, ImageId hover, ImageId disabled);

/// A horizontal slider of nothing but its groove and its handle.
QString MakeSliderSkinStyleSheet(ImageId groove, ImageId handle, ImageId pressed, ImageId hover, ImageId disabled);
/// The pages lie on either side of the handle; one without an image is hidden.
QString MakeSliderBodyStyleSheet(ImageId groove, ImageId handle, ImageId addPage, ImageId subPage, bool horizontal);
QString MakeSliderStyleSheet(ImageId pressed, ImageId hover, ImageId disabled, bool horizontal); ///< Of the handle.

} // namespace vx

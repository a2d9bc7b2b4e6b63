#include "Framework/Controls/StaticColor.h"

#include "Framework/WinApi/ControlID.h"

namespace vx {

CStaticColor::CStaticColor() { typeTag = tag::StaticColor; }

void CStaticColor::SetColor(ColorRef color)
{
    if (!widget)
        return;
    QPalette palette = widget->palette();
    palette.setColor(QPalette::Window, QColorFromColorRef(color));
    widget->setAutoFillBackground(true);
    widget->setPalette(palette);
}

} // namespace vx

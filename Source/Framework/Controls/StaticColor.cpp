/*
 * Shows a colour by filling a frame's background with it; without such a frame SetColor does
 * nothing.
 */
#include "Framework/Controls/StaticColor.h"

#include "Framework/WinApi/ControlID.h"

namespace vx {

CStaticColor::CStaticColor() { typeTag = tag::StaticColor; }

void CStaticColor::SetColor(ColorRef color)
{
    if (auto* patch = qobject_cast<VXQtStaticColor*>(widget))
        patch->SetColor(color);
}

void VXQtStaticColor::SetColor(ColorRef color)
{
    QPalette shown = palette();
    shown.setColor(QPalette::Window, QColorFromColorRef(color));
    // Without this a child widget does not paint its palette's Window colour.
    setAutoFillBackground(true);
    setPalette(shown);
}

} // namespace vx

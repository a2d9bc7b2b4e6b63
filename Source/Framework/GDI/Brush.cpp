/*
 * Turns a stored colour into the solid Qt brush that CDC applies.
 */
#include "Framework/GDI/Brush.h"

namespace vx {

CBrush::CBrush(ColorRef color) { CreateSolid(color); }

bool CBrush::CreateSolid(ColorRef color)
{
    brush = QBrush(QColorFromColorRef(color));
    return MarkCreated();
}

} // namespace vx

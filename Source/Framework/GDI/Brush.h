#pragma once

#include "Framework/GDI/ColorRef.h"
#include "Framework/GDI/GdiObject.h"

#include <QBrush>

namespace vx {

/// What areas are filled with: one colour, or nothing until it is created.
class CBrush : public CGdiObject
{
    VX_CLASS(CBrush, CGdiObject)

public:
    CBrush() = default;
    explicit CBrush(ColorRef color);

    bool CreateSolid(ColorRef color);

    const QBrush& GetQBrush() const { return brush; }

private:
    QBrush brush;
};

} // namespace vx

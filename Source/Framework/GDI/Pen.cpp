/*
 * Keeps a style number beside a Qt pen; creation sets both from a description, and GetDescription
 * puts them together again.
 */
#include "Framework/GDI/Pen.h"

#include <algorithm>

namespace vx {

static constexpr double ThinnestLine = 0.9;

CPen::CPen(int style, int width, ColorRef color) { Create(style, width, color); }

bool CPen::Create(int newStyle, int width, ColorRef color)
{
    CreateFromDescription({newStyle, {width, 0}, color});
    return MarkCreated();
}

bool CPen::CreateFromDescription(const PenDescription& description)
{
    style = description.style;
    pen = QPen(QColorFromColorRef(description.color));
    // A width of 0 becomes 0.9 here, and the cut to int in GetDescription makes it 0 again.
    pen.setWidthF(std::max<double>(description.width.x, ThinnestLine));
    return true;
}

bool CPen::CreateStock(int id)
{
    if (id != StockNullPen)
        return false;
    // The QPen stays as it was.
    style = PenNull;
    return MarkCreated();
}

PenDescription CPen::GetDescription() const
{
    const int width = int(pen.widthF());
    return {style, {width, width}, ColorRefFromQColor(pen.color()) & 0xFFFFFF};
}

} // namespace vx

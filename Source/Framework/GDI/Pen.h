#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/GDI/ColorRef.h"
#include "Framework/GDI/GdiObject.h"

#include <QPen>

namespace vx {

enum PenStyle : int32_t
{
    PenSolid = 0,
    PenNull = 5, ///< rectangles are filled without an outline; lines are still drawn
};

struct PenDescription
{
    int32_t style = PenSolid;
    CPoint width; ///< x counts
    ColorRef color = 0;
};

/// What lines and outlines are drawn with: always an unbroken line, at least 0.9 pixels wide.
class CPen : public CGdiObject
{
    VX_CLASS(CPen, CGdiObject)

public:
    static constexpr int StockNullPen = 8;

    CPen() = default;
    CPen(int style, int width, ColorRef color);

    bool Create(int style, int width, ColorRef color);
    bool CreateFromDescription(const PenDescription& description);
    bool CreateStock(int id) override;

    PenDescription GetDescription() const;
    const QPen& GetQPen() const { return pen; }
    int GetStyle() const { return style; }

private:
    int32_t style = PenSolid;
    QPen pen;
};

} // namespace vx

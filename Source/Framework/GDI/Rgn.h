#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/GDI/GdiObject.h"

#include <vector>

namespace vx {

enum class RegionKind : int32_t
{
    Null = 1,
    Simple = 2,
    Complex = 3
};

/// An area of device pixels: one rectangle, or several. A null region stands for "everywhere" when it clips.
class CRgn : public CGdiObject
{
    VX_CLASS(CRgn, CGdiObject)

public:
    static constexpr int CombineModeOr = 2;

    bool SetRectangle(int x1, int y1, int x2, int y2); ///< any two opposite corners
    bool SetRectangleFrom(const CRect* rect);
    RegionKind CopyFrom(const CRgn* other); ///< from null: becomes a null region
    void IntersectWith(const CRect& rect);
    /// Becomes the rectangles of both; only with CombineModeOr. Answers 0.
    int CombineOr(const CRgn& a, const CRgn& b, int mode);

    RegionKind GetBox(CRect& box) const;
    const std::vector<CRect>& GetRectangles() const { return rectangles; } ///< empty: the bounding rectangle is all
    const CRect& GetBounds() const { return bounds; }
    bool IsNull() const { return isNull; }
    void SetNull(bool null) { isNull = null; }

private:
    std::vector<CRect> rectangles;
    CRect bounds;
    bool isNull = false;
};

} // namespace vx

/*
 * Keeps a region in one of two forms: with an empty list the bounds are the area, otherwise the
 * rectangles in the list are. Methods ask whether the list is empty to know which form they have.
 * Being null is a separate flag.
 */
#include "Framework/GDI/Rgn.h"

namespace vx {

bool CRgn::SetRectangle(int x1, int y1, int x2, int y2)
{
    bounds = {x1, y1, x2, y2};
    bounds.Normalize();
    // An old list would otherwise still count instead of the new bounds.
    rectangles.clear();
    return MarkCreated();
}

bool CRgn::SetRectangleFrom(const CRect* rect)
{
    return rect != nullptr && SetRectangle(rect->left, rect->top, rect->right, rect->bottom);
}

RegionKind CRgn::CopyFrom(const CRgn* other)
{
    if (other == nullptr) {
        isNull = true;
        return RegionKind::Null;
    }
    bounds = other->bounds;
    rectangles = other->rectangles;
    return rectangles.empty() ? RegionKind::Simple : RegionKind::Complex;
}

void CRgn::IntersectWith(const CRect& rect)
{
    if (rectangles.empty())
        bounds.IntersectWith(rect);
    for (CRect& part : rectangles)
        part.IntersectWith(rect);
    isNull = false;
}

int CRgn::CombineOr(const CRgn& a, const CRgn& b, int mode)
{
    if (mode != CombineModeOr)
        return 0;
    // Gathered apart, because a or b may be this region, whose list is still being read.
    std::vector<CRect> all;
    for (const CRgn* region : {&a, &b}) {
        if (region->rectangles.empty())
            all.push_back(region->bounds);
        all.insert(all.end(), region->rectangles.begin(), region->rectangles.end());
    }
    rectangles = std::move(all);
    return 0;
}

RegionKind CRgn::GetBox(CRect& box) const
{
    box = bounds;
    if (!rectangles.empty()) {
        // The box is built from the parts alone; the bounds copied above must not be in the union.
        box.Clear();
        for (const CRect& part : rectangles)
            box.UnionWith(part);
    }
    if (isNull)
        return RegionKind::Null;
    return rectangles.empty() ? RegionKind::Simple : RegionKind::Complex;
}

} // namespace vx

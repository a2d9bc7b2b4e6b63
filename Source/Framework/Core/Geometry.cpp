#include "Framework/Core/Geometry.h"

#include <QRegion>

#include <algorithm>

namespace vx {

namespace {

/// What two ranges share, as the start and end of the first. False when they do not meet; a range without length meets
/// one that it lies in.
bool Overlap(int32_t& start, int32_t& end, int32_t otherStart, int32_t otherEnd)
{
    const bool meets = (start >= otherStart && start < otherEnd) || (otherStart >= start && otherStart < end);
    start = std::max(start, otherStart);
    end = std::min(end, otherEnd);
    return meets;
}

} // namespace

void CRect::Normalize()
{
    if (right < left)
        std::swap(left, right);
    if (bottom < top)
        std::swap(top, bottom);
}

bool CRect::Intersect(const CRect& a, const CRect& b)
{
    CRect common = a;
    const bool meets =
        Overlap(common.left, common.right, b.left, b.right) && Overlap(common.top, common.bottom, b.top, b.bottom);
    *this = meets ? common : CRect();
    return meets;
}

bool CRect::Union(const CRect& a, const CRect& b)
{
    if (a.IsEmpty() || b.IsEmpty())
        *this = !a.IsEmpty() ? a : !b.IsEmpty() ? b : CRect();
    else
        *this = {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
                 std::max(a.bottom, b.bottom)};
    return !IsEmpty();
}

bool CRect::Subtract(const CRect& a, const CRect& b)
{
    const auto toRegion = [](const CRect& rect) {
        return QRegion(QRect(QPoint(rect.left, rect.top), QPoint(rect.right, rect.bottom)));
    };
    const QRect rest = (toRegion(a) - toRegion(b)).boundingRect();
    if (rest.isNull())
        return false;
    *this = {rest.left(), rest.top(), rest.right(), rest.bottom()};
    return true;
}

} // namespace vx

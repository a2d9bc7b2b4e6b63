// A staccato dot that the digit of a fingering touches from above is no glyph of its own. Thin digits leave most of it
// to see: a solid spot in their lower half, above the head. Where digits are printed bold, they have such spots
// themselves.

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

// In spaces
constexpr double SideOfSpot = 0.27;         // the largest square in a dot
constexpr double FarthestFromMiddle = 0.35; // of the head
constexpr double LargestGap = 1.2;          // between the digit and the head
constexpr double RoomBelowDigit = 0.4;      // when the dot has not been taken as a part of it

constexpr int SmallestSpot = 4; // pixels; a smaller one may be any stroke

/// The first solid square of that side, from the bottom up.
std::optional<CRect> FindSpot(const CRunLengthImage& image, const CRect& box, int side)
{
    for (int y = box.bottom - side; y >= box.top; --y)
        for (int x = box.left; x + side <= box.right; ++x)
            if (const XYWHRect spot{x, y, side, side}; image.BlackCount(spot) == spot.Area())
                return RectFromXYWH(spot);
    return std::nullopt;
}

} // namespace

void CLocMgrSet::FindDotsUnderFingerings()
{
    const CRunLengthImage& page = UnerasedImage();
    const auto sideOfSpot = [&](int staff) { return int(SideOfSpot * StaffData(staff).context.Space() + 0.5); };
    for (int i = 0; i < fingerings.GetCount(); ++i) {
        const CRect& digit = fingerings.GetAt(i).rect;
        const int side = sideOfSpot(fingerings.GetAt(i).staff);
        if (side < SmallestSpot || FindSpot(page, {digit.left, digit.top, digit.right, digit.Center().y}, side))
            return;
    }
    for (int i = 0; i < fingerings.GetCount(); ++i) {
        const CRect& digit = fingerings.GetAt(i).rect;
        StaffLocData& staff = StaffData(fingerings.GetAt(i).staff);
        const int s = staff.context.Space(), reach = int(FarthestFromMiddle * s);
        for (CLocStem& stem : staff.stems) {
            const CRect& heads = stem.notesRect;
            const int middle = heads.Center().x;
            if (stem.notes.IsEmpty() || stem.marks & (NoteMark::StaccatoAbove | NoteMark::StaccatoBelow) ||
                std::abs(middle - digit.Center().x) > reach || heads.top < digit.Center().y ||
                heads.top - digit.bottom > LargestGap * s)
                continue;
            const int bottom = std::min(digit.bottom + int(RoomBelowDigit * s), heads.top - 1);
            const CRect room(middle - reach, digit.Center().y, middle + reach, bottom);
            if (const std::optional<CRect> dot = FindSpot(page, room, sideOfSpot(staff.staffIndex))) {
                stem.marks |= NoteMark::StaccatoAbove;
                stem.markRects[MarkIndex(NoteMark::StaccatoAbove)] = *dot;
            }
        }
    }
}

} // namespace vx

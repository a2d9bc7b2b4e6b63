#include "Recognition/marks/StaccatoDots.h"

#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/marks/TaperedMarks.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

// In spaces
constexpr double SideOfSpot = 0.27;         // the largest square in a dot
constexpr double FarthestFromMiddle = 0.35; // of the head
constexpr double LargestGap = 1.2;          // between the digit and the head
constexpr double RoomBelowDigit = 0.4;      // when the dot has not been taken as a part of it

constexpr int MostWithSpots = 4; // one of so many thin digits
constexpr int SmallestSpot = 4;  // pixels; a smaller one may be any stroke

// Staccato dots are about as large as those behind the notes.
constexpr size_t FewestDots = 5;
constexpr int SpeckPerMille = 550;  // of the ink of such a dot; a speck has less
constexpr double LongestTail = 0.6; // spaces; a stroke that goes on beyond a dot is the digit 1

/// The first solid square of that side, from the bottom up.
std::optional<CRect> FindSpot(const CRunLengthImage& image, const CRect& box, int side)
{
    for (int y = box.bottom - side; y >= box.top; --y)
        for (int x = box.left; x + side <= box.right; ++x)
            if (const XYWHRect spot{x, y, side, side}; image.BlackCount(spot) == spot.Area())
                return RectFromXYWH(spot);
    return std::nullopt;
}

/// Where a slur runs into a digit, their ink may be as thick as a dot.
bool IsOnSlur(const CLocMgrSet& set, const CRect& spot)
{
    const std::vector<CArcheInfo>& arcs = set.longSymbols.Arcs();
    return std::any_of(arcs.begin(), arcs.end(), [x = spot.Center().x, &spot](const CArcheInfo& arc) {
        if (arc.IsHairpin() || x <= arc.start.x || x >= arc.end.x)
            return false;
        const int y = arc.YAt(x);
        return y > spot.top - spot.Height() && y < spot.bottom + spot.Height();
    });
}

} // namespace

void DropSpecksAmongDots(CLocMgrSet& set)
{
    const CRunLengthImage& page = set.UnerasedImage();
    constexpr std::uint32_t Staccatos[] = {NoteMark::StaccatoAbove, NoteMark::StaccatoBelow};
    std::vector<int> dotsOfLength, staccatos; // how much ink they have
    for (const auto& staff : set.EachStaff())
        for (const CLocStem& stem : staff->stems) {
            for (const CLocNote& note : stem.notes)
                if (note.dots == 1)
                    dotsOfLength.push_back(page.BlackCount(note.dotsRect));
            for (const std::uint32_t mark : Staccatos)
                if (stem.marks & mark && !IsWedge(stem.markRects[MarkIndex(mark)]))
                    staccatos.push_back(page.BlackCount(stem.markRects[MarkIndex(mark)]));
        }
    if (staccatos.empty())
        return;
    const auto rankedAt = [](std::vector<int>& sizes, size_t rank) {
        std::nth_element(sizes.begin(), sizes.begin() + rank, sizes.end());
        return sizes[rank];
    };
    // Where there are many, the larger ones are surely dots.
    int usual = dotsOfLength.size() < FewestDots ? 0 : rankedAt(dotsOfLength, dotsOfLength.size() / 2);
    if (staccatos.size() >= FewestDots)
        usual = std::min(usual, rankedAt(staccatos, staccatos.size() * 3 / 4));

    const auto isNone = [&](const CRect& dot, const StaffGauge& staff, int outward) {
        const int s = staff.space, ink = page.BlackCount(dot);
        const Run column = page.ColumnRunAt(dot.Center().x, dot.Center().y);
        const int beyond = outward < 0 ? dot.top - column.start : column.end - dot.bottom;
        CRect around = dot;
        around.Grow(1, 1);
        const bool isWide = 2 * dot.Width() >= 3 * dot.Height();
        const auto endsThere = [&](const CArcheInfo& arc) {
            const int reach = isWide ? s : s / 3;
            const auto isNear = [&](CPoint end) {
                return std::abs(end.x - dot.Center().x) <= reach && std::abs(end.y - dot.Center().y) <= reach;
            };
            return !arc.IsHairpin() && (isNear(arc.start) || isNear(arc.end));
        };
        const std::vector<CArcheInfo>& arcs = set.longSymbols.Arcs();
        if (page.BlackCount(around) > ink && staff.IsBesideLine(dot) &&
            std::any_of(arcs.begin(), arcs.end(), endsThere))
            return true; // what a slur has left beyond a line of the staff
        return ink < SpeckPerMille * usual / 1000 || (column.black && beyond > LongestTail * s);
    };
    for (const auto& staff : set.EachStaff())
        for (CLocStem& stem : staff->stems)
            for (const std::uint32_t mark : Staccatos)
                if (stem.marks & mark && isNone(stem.markRects[MarkIndex(mark)], StaffGauge(set, staff->staffIndex),
                                                mark == NoteMark::StaccatoAbove ? -1 : 1))
                    stem.marks &= ~mark, stem.UpdateBoundRect();
}

void FindDotsUnderFingerings(CLocMgrSet& set)
{
    const CRunLengthImage& page = set.UnerasedImage();
    const auto sideOfSpot = [&](int staff) { return int(SideOfSpot * set.StaffData(staff).context.Space() + 0.5); };
    int bold = 0; // A slur that touches a thin one may make a spot in it, too.
    for (int i = 0; i < set.fingerings.GetCount(); ++i) {
        const CRect& digit = set.fingerings.GetAt(i).rect;
        const int side = sideOfSpot(set.fingerings.GetAt(i).staff);
        if (side < SmallestSpot)
            return;
        bold += FindSpot(page, {digit.left, digit.top, digit.right, digit.Center().y}, side).has_value();
    }
    if (MostWithSpots * bold > set.fingerings.GetCount())
        return;
    for (int i = 0; i < set.fingerings.GetCount(); ++i) {
        const CRect& digit = set.fingerings.GetAt(i).rect;
        StaffLocData& staff = set.StaffData(set.fingerings.GetAt(i).staff);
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
            if (const std::optional<CRect> dot = FindSpot(page, room, sideOfSpot(staff.staffIndex));
                dot && !IsOnSlur(set, *dot)) {
                stem.marks |= NoteMark::StaccatoAbove;
                stem.markRects[MarkIndex(NoteMark::StaccatoAbove)] = *dot;
            }
        }
    }
}

} // namespace vx

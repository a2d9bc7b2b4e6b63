#include "Recognition/detection/LooseGlyphs.h"

#include "Recognition/detection/CandidateSegmentation.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <climits>

namespace vx {

namespace {

constexpr int LargestPair = 4;      // spaces
constexpr size_t MostPartners = 32; // of a piece on any page of music; the grain of a photograph has hundreds

int MeanSpace(const StaffTable& staves)
{
    int sum = 0;
    for (const StaffRecord& staff : staves.staves)
        sum += staff.space;
    return sum / std::max(staves.Count(), 1);
}

} // namespace

LooseGlyphs::LooseGlyphs(const CLocMgrSet& set, bool alsoOnStaves)
    : set(set), largestPair(LargestPair * MeanSpace(set.Staves()))
{
    for (const Rect16& rect : CollectCandidates(set.Image(), set.Staves(), alsoOnStaves))
        all.push_back({rect});
}

void LooseGlyphs::RemoveTaken()
{
    const auto isTaken = [](const Glyph& glyph) { return glyph.isTaken; };
    all.erase(std::remove_if(all.begin(), all.end(), isTaken), all.end());
}

std::vector<const LooseGlyphs::Glyph*> LooseGlyphs::PartnersOf(size_t index) const
{
    const Glyph& first = all[index];
    std::vector<const Glyph*> partners;
    for (auto second = all.begin() + long(index) + 1; second != all.end() && !first.isTaken; ++second) {
        const CRect both = BoundsOf(first.rect, second->rect);
        if (!second->isTaken && both.Width() <= largestPair && both.Height() <= largestPair && both != first.rect &&
            both != second->rect)
            partners.push_back(&*second);
    }
    return partners.size() > MostPartners ? std::vector<const Glyph*>() : partners;
}

int LooseGlyphs::NearestStaff(const CRect& rect) const
{
    const CPoint point = rect.Center();
    const auto middleOf = [](const StaffSegment& lines) { return (lines.Top() + lines.Bottom()) / 2; };
    int nearest = 0;
    long long least = LLONG_MAX;
    for (int i = 0; i < set.StaffCount(); ++i) {
        const StaffSegment &first = set.Staves()[i].First(), &last = set.Staves()[i].Last();
        const long long dx = std::max({0, first.x - point.x, point.x - last.x});
        const long long dy = point.y - (point.x < first.x  ? middleOf(first)
                                        : point.x > last.x ? middleOf(last)
                                                           : (middleOf(first) + middleOf(last)) / 2);
        if (dx * dx + dy * dy < least)
            nearest = i, least = dx * dx + dy * dy;
    }
    return nearest;
}

} // namespace vx

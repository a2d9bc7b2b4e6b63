/*
 * Holds the loose glyphs of a page as one list and finds out which of them may belong together.
 * The list is filled once by the constructor; later steps mark glyphs as taken, and RemoveTaken
 * drops these.
 */
#include "Recognition/detection/LooseGlyphs.h"

#include "Recognition/detection/CandidateSegmentation.h"
#include "Recognition/localisation/LocMgrSet.h"

namespace vx {

namespace {

constexpr int LargestPair = 4;      // spaces
constexpr size_t MostPartners = 32; // of a piece on any page of music; the grain of a photograph has hundreds

int MeanSpace(const StaffTable& staves)
{
    int sum = 0;
    for (const StaffRecord& staff : staves.staves)
        sum += staff.space;
    // The divisor is at least 1, so a page without staves gives 0 instead of a division by zero.
    return sum / std::max(staves.Count(), 1);
}

} // namespace

LooseGlyphs::LooseGlyphs(const CLocMgrSet& set, bool alsoOnStaves) : largestPair(LargestPair * MeanSpace(set.Staves()))
{
    for (const Rect16& rect : CollectCandidates(set.Image(), set.Staves(), alsoOnStaves))
        all.push_back({rect});
}

void LooseGlyphs::RemoveTaken()
{
    const auto isTaken = [](const Glyph& glyph) { return glyph.isTaken; };
    // This moves the glyphs in memory, so pointers from PartnersOf and indices into the list are
    // void afterwards.
    all.erase(std::remove_if(all.begin(), all.end(), isTaken), all.end());
}

std::vector<const LooseGlyphs::Glyph*> LooseGlyphs::PartnersOf(size_t index) const
{
    const Glyph& first = all[index];
    std::vector<const Glyph*> partners;
    // Starting behind the index gives each pair once, from its earlier glyph.
    for (auto second = all.begin() + long(index) + 1; second != all.end() && !first.isTaken; ++second) {
        const CRect both = BoundsOf(first.rect, second->rect);
        // A common box equal to one of the two means that one encloses the other, and trying it
        // again would bring nothing new.
        if (!second->isTaken && both.Width() <= largestPair && both.Height() <= largestPair && both != first.rect &&
            both != second->rect)
            partners.push_back(&*second);
    }
    // Too many partners give none at all, not the first 32: a glyph with 33 gets an empty list.
    return partners.size() > MostPartners ? std::vector<const Glyph*>() : partners;
}

} // namespace vx

/*
 * Splits the stems of a beam into runs that share one line of it, and gives the band that such a
 * line covers. AtLevel picks the stems, those above the beam for a negative level and those below
 * for a positive one, and walks them from left to right; Segment then takes the line's ends from
 * the outermost stems of a run. The runs point to the set and the beam, which must outlive them.
 */
#include "Recognition/beams/BeamStemRun.h"

#include "Recognition/localisation/LocMgrSet.h"

#include <cstdlib>

namespace vx {

namespace {

bool StandsBelow(const CLocStem& stem, const CLocBeamPage& beam)
{
    return stem.stemRect.Center().y >= beam.YAt(stem.stemRect.Center().x);
}

} // namespace

std::vector<BeamStemRun> BeamStemRun::AtLevel(const CLocMgrSet& set, const CLocBeamPage& beam, int level)
{
    if (beam.stems.Count() < 2)
        return {};
    std::vector<const CLocStem*> stems;
    for (const CLocBeamPage::Stem& slot : beam.stems)
        if (const CLocStem& stem = set.StemRecordOf(slot.staff, slot.index);
            level == 0 || StandsBelow(stem, beam) == (level > 0))
            stems.push_back(&stem);
    std::stable_sort(stems.begin(), stems.end(), [](auto* a, auto* b) { return a->stemRect.left < b->stemRect.left; });

    std::vector<BeamStemRun> runs;
    // Serves to ask HasLine before there is a run, and is copied to open each new one.
    const BeamStemRun empty(set, beam, std::abs(level));
    bool isOpen = false;
    for (const CLocStem* stem : stems) {
        // Four stems with lines to the right, left, right and left make two runs, since the third
        // has none to its left. A stem with no line on either side closes the run.
        const bool goesOn = isOpen && (level == 0 || empty.HasLine(*stem, StemEnd::Left));
        isOpen = goesOn || level == 0 || empty.HasLine(*stem, StemEnd::Left) || empty.HasLine(*stem, StemEnd::Right);
        if (isOpen)
            (goesOn ? runs.back() : runs.emplace_back(empty)).stems.push_back(stem);
    }
    return runs;
}

const StemEnd& BeamStemRun::EndOf(const CLocStem& stem) const
{
    return stem.ends[StandsBelow(stem, *beam) ? CLocStem::Upper : CLocStem::Lower];
}

std::optional<SlantedBand> BeamStemRun::Segment() const
{
    const int space = set->StaffData(beam->stems[beam->stems.Count() / 2].staff).context.Space();
    const auto endAt = [&](const CLocStem& stem, StemEnd::Side outwards) -> std::optional<CPoint> {
        const StemEnd& end = EndOf(stem);
        const int top = end.beamY + line * end.beamThickness + std::min(end.beamThickness, 0);
        const bool isLeft = outwards == StemEnd::Left;
        if (HasLine(stem, outwards)) {
            // A line that sticks out beyond the outermost stem is given the length of one space,
            // along the slope of the beam.
            const int edge = isLeft ? stem.stemRect.left : stem.stemRect.right, x = edge + (isLeft ? -space : space);
            return CPoint(x, top + beam->YAt(x) - beam->YAt(edge));
        }
        if (end.LineCount() > line)
            return CPoint(isLeft ? stem.stemRect.right : stem.stemRect.left, top);
        return std::nullopt;
    };
    const std::optional<CPoint> left = endAt(*stems.front(), StemEnd::Left),
                                right = endAt(*stems.back(), StemEnd::Right);
    if (!left || !right)
        return std::nullopt;
    const int thickness =
        (std::abs(EndOf(*stems.front()).beamThickness) + std::abs(EndOf(*stems.back()).beamThickness)) / 2;
    if (!set->Image().IsOnPage(
            {left->x, std::min(left->y, right->y), right->x, std::max(left->y, right->y) + thickness}))
        return std::nullopt;
    return SlantedBand{left->x, left->y, right->x, right->y, thickness};
}

} // namespace vx

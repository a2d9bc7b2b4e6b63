/*
 * Finds the height of a fermata by starting at the end of the marks of its chord or rest and
 * moving outwards past what is in the way. ExtentOfFermata leaves the work to the outer chord when
 * voices share the sign, else it collects the extents of signs and neighbouring chords and passes
 * them in one sorted run. FindFermata turns the result into a position in steps.
 */
#include "Score/Layout/Fermatas.h"

#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Measure.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vx {

namespace {

constexpr int32_t HeightOfFermata = SignOf(tags::Fermata).above;
constexpr int32_t Overlap = Steps(0.5); // Its box may reach so far into another.
constexpr int32_t GapAtSlur = Steps(1);
constexpr int PointsOfSlur = 32; // in a bar: it may pass at the side of the sign

/// How far the marks of a chord or a rest reach, its fermata included where that counts.
MarkEnds FindEndsOfMarks(const CDurationChunk& chunk, int fermata)
{
    const auto* stem = chunk.tag == tags::Stem ? static_cast<const CStemChunk*>(&chunk) : nullptr;
    return FindEndsOfMarks(FindStartOfMarks(chunk), ExtentOfLines(*chunk.GetMeasure()).top / HeightOfStep,
                           stem == nullptr ? nullptr : &stem->GetArticulations(), {fermata});
}

/// The chords that other voices have there, each with its marks.
void AddChordsBeside(const CDurationChunk& chunk, std::vector<Extent>& signs)
{
    for (const CStemChunk* other : chunk.GetVerticalEvent()->CollectStems()) {
        if (other == &chunk || other->IsHidden() || !other->IsAllOnOwnStaff())
            continue;
        constexpr int32_t HalfHead = 2; // with a gap, in steps
        // The 0 leaves out the other chord's own fermata, so those of two voices do not make way
        // for each other.
        const MarkEnds marks = FindEndsOfMarks(*other, 0);
        signs.push_back(
            {std::max({other->GetTop(), Steps(marks.above), Steps(other->GetTopNotePosition() + HalfHead)}),
             std::min({other->GetBottom(), Steps(marks.below), Steps(other->GetBottomNotePosition() - HalfHead)})});
    }
}

/// Returns what stands at the staff over or under the chord, but for notes.
std::vector<Extent> CollectSignsInside(const CDurationChunk& chunk, SlursAtStaff slurs)
{
    // Built once for all calls. Dropping two entries relies on KindsInside listing chords and
    // slurs first; in another order, other kinds of signs would be overlooked.
    static const std::vector<RecordTag> kinds = [] {
        std::vector<RecordTag> inside = KindsInside(tags::Fermata);
        inside.erase(inside.begin(), inside.begin() + 2); // Chords and slurs are looked at more closely.
        return inside;
    }();
    const CMeasure& measure = *chunk.GetMeasure();
    const int32_t unit = measure.GetRowLineSpacing();
    const int32_t middle = chunk.GetVerticalEvent()->GetLinearX() + HeadWidth(unit, false) / 2;
    const int32_t halfWidth = unit * 3 / 2;
    const int32_t from = measure.PositionOfX(middle - halfWidth);
    const int32_t to = measure.PositionOfX(middle + halfWidth);
    std::vector<Extent> signs = FindFingerings(*chunk.GetVerticalEvent(), chunk.GetFermata() > 0);
    if (slurs == SlursAtStaff::Points) {
        const auto add = [&](int32_t x, int32_t height) {
            if (std::abs(x - middle) <= halfWidth)
                signs.push_back({height + GapAtSlur, height - GapAtSlur});
        };
        ForEachPointOfSlurs(measure, add, PointsOfSlur);
    }
    ForEachAtStaff(measure, kinds, [&](const AtStaff& sign) {
        if (sign.from <= to && from <= sign.to)
            signs.push_back(sign.extent);
    });
    return signs;
}

} // namespace

MarkEnds FindStartOfMarks(const CDurationChunk& chunk)
{
    if (chunk.tag != tags::Rest)
        return FindStartOfMarks(chunk.GetBottom(), chunk.GetTop());
    return {chunk.GetTop() / HeightOfStep + 2, chunk.GetBottom() / HeightOfStep - 4};
}

Extent ExtentOfFermata(const CDurationChunk& chunk, SlursAtStaff slurs)
{
    // A fermata above 0 stands under the chord, one below 0 over it. The factor outwards lets the
    // same comparisons serve both sides.
    const bool below = chunk.GetFermata() > 0;
    const int outwards = below ? -1 : 1;
    // Those of two voices are printed as one, over the outer chord.
    for (const CStemChunk* other : chunk.GetVerticalEvent()->CollectStems()) {
        // How much farther out the other chord ends. Only a positive reach hands the call on, so
        // each step goes strictly outwards and the recursion ends.
        const int32_t reach = below ? chunk.GetBottom() - other->GetBottom() : other->GetTop() - chunk.GetTop();
        if (other->GetFermata() == chunk.GetFermata() && !other->IsHidden() && reach > 0)
            return ExtentOfFermata(*other, slurs);
    }
    const MarkEnds ends = FindEndsOfMarks(chunk, chunk.GetFermata());
    int32_t outer = Steps(below ? ends.below : ends.above);
    std::vector<Extent> signs = chunk.IsAllOnOwnStaff() ? CollectSignsInside(chunk, slurs) : std::vector<Extent>();
    AddChordsBeside(chunk, signs);
    // Sorted by the edge that faces the chord. As the fermata only moves outwards, a sign once
    // passed cannot get in its way again, so one run is enough.
    std::sort(signs.begin(), signs.end(),
              [&](Extent a, Extent b) { return outwards * a.On(!below) < outwards * b.On(!below); });
    for (const Extent& sign : signs) {
        const int32_t inner = outer - outwards * HeightOfFermata;
        // Suppose a height of 60 and an overlap of 5: a fermata from 100 to 160 meets a sign from
        // 150 to 180, so outer becomes 180 + 55 = 235. It then begins at 175, just the allowed 5
        // inside the sign.
        if (outwards * (outer - sign.On(!below)) > Overlap && outwards * (sign.On(below) - inner) > Overlap)
            outer = sign.On(below) + outwards * (HeightOfFermata - Overlap);
    }
    const int32_t inner = outer - outwards * HeightOfFermata;
    return {std::max(inner, outer), std::min(inner, outer)};
}

DrawnFermata FindFermata(const CDurationChunk& chunk)
{
    if (chunk.GetFermata() == 0)
        return {};
    const Extent extent = ExtentOfFermata(chunk);
    // If a step were 10 high, a fermata over the chord with its bottom at 93 would get 102 / 10 +
    // 1 = 11, and one under it with its top at 37 would get 3 - 1 = 2.
    return {chunk.GetFermata(), chunk.GetFermata() < 0 ? (extent.bottom + HeightOfStep - 1) / HeightOfStep + 1
                                                       : extent.top / HeightOfStep - 1};
}

} // namespace vx

/*
 * Records the place of each fingering relative to its chord before an edit, and restores it
 * afterwards. The constructor gathers the numbers by event and side, and stores for each group its
 * gaps to the heads, the chord and the staff lines. PutBack measures the same three edges in the
 * changed score and moves each number out until all stored gaps are kept. The object must
 * therefore be made before the edit and used after it. All heights are turned so that they grow
 * away from the chord, which lets one calculation serve both sides.
 */
#include "Score/Layout/FingersAtChords.h"

#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

/// Calls the function with each number at a chord, and with the event of that.
template <class Function>
void ForEachFingering(const CPart& part, Function function)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                auto* text = chunk->tag == tags::Text ? static_cast<CTextChunk*>(chunk.get()) : nullptr;
                const CVerticalEventChunk* event = text == nullptr ? nullptr : FindFingeredEvent(*text);
                if (event != nullptr)
                    function(*text, *event);
            }
        }
    }
}

/// Heights that grow outwards, also below the staff.
int64_t Outwards(int64_t height, bool below) { return below ? -height : height; }

/// Returns how far the heads, the chord and the lines of the staff reach outwards.
std::array<int64_t, 3> FindEdges(const CVerticalEventChunk& event, bool below)
{
    const std::vector<CStemChunk*> stems = event.CollectStems();
    // Without a stem on this side, the marks are next to the heads, so the edge of the whole chord
    // stands for that of the heads.
    const bool hasStemThere =
        std::any_of(stems.begin(), stems.end(), [&](const CStemChunk* stem) { return stem->IsStemDown() == below; });
    const int32_t chord = FindEdge(event, below);
    const int32_t heads = hasStemThere ? FindEdgeOfHeads(event, below) : chord; // Marks stand away from the stem.
    return {Outwards(heads, below), Outwards(chord, below),
            Outwards(ExtentOfLines(*event.GetMeasure()).On(below), below)};
}

} // namespace

FingersAtChords::FingersAtChords(const CPart& part)
{
    constexpr int64_t Overlap = Steps(1); // A number may reach a little into what it stands beyond.
    constexpr int64_t UsualGap = Steps(1.5);
    std::map<std::pair<const CVerticalEventChunk*, bool>, std::vector<const CTextChunk*>> numbers; // and whether below
    ForEachFingering(part, [&](const CTextChunk& text, const CVerticalEventChunk& event) {
        std::optional<bool> below = StandsBelow(text, event);
        if (!below)
            below = StandsBesideStemBelow(text, event);
        if (below)
            numbers[{&event, *below}].push_back(&text);
    });
    // In steps: a number starts at 12, with heads at 5, a stem to 11 and lines to 8. The gaps are
    // 7, 1 and 4, the nearest is 1, and the larger ones are cut to 1.5. Unchanged edges give 6.5,
    // 12 and 9.5, whose maximum is the old place. Once the stem is turned away, the lines decide
    // and the number goes to 9.5.
    for (const auto& [place, texts] : numbers) {
        const auto [event, below] = place;
        int64_t start = INT64_MAX;
        for (const CTextChunk* text : texts)
            start = std::min(start, Outwards(ExtentOfLetters(*text).On(!below), below));
        const std::array<int64_t, ObstacleCount> edges = FindEdges(*event, below);
        int64_t nearest = start - edges[Heads];
        for (const int64_t edge : edges) {
            if (start - edge >= -Overlap)
                nearest = std::min(nearest, start - edge);
        }
        Group group = {below, {}};
        for (size_t i = 0; i < ObstacleCount; ++i) {
            // The heads get a gap in any case, so PutBack has at least one edge to start from.
            // Obstacles that the number stands beside get none and do not push it out.
            if (const int64_t gap = start - edges[i]; i == Heads || gap >= -Overlap)
                group.gaps[i] = std::min(gap, std::max(nearest, UsualGap));
        }
        // The group is added only after this loop, so groups.size() is already its index.
        for (const CTextChunk* text : texts)
            fingers[text->GetId()] = {groups.size(), Outwards(text->GetPitch(), below) - start};
        groups.push_back(group);
    }
}

void FingersAtChords::PutBack(const CPart& part) const
{
    ForEachFingering(part, [&](CTextChunk& text, const CVerticalEventChunk& event) {
        // Looked up by id; numbers that had no place beside a chord, or were written since, stay
        // where they are.
        const auto finger = fingers.find(text.GetId());
        if (finger == fingers.end())
            return;
        // The side is the remembered one, even if the stems have turned.
        const auto& [below, gaps] = groups[finger->second.group];
        const std::array<int64_t, ObstacleCount> edges = FindEdges(event, below);
        int64_t start = INT64_MIN;
        for (size_t i = 0; i < ObstacleCount; ++i) {
            if (gaps[i])
                start = std::max(start, edges[i] + *gaps[i]);
        }
        text.SetPitch(static_cast<int32_t>(Outwards(start + finger->second.distance, below)));
    });
}

} // namespace vx

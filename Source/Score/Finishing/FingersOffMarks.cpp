#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <map>
#include <vector>

namespace vx {

namespace {

Extent ExtentOfLetters(const CTextChunk& text)
{
    const Extent reach = ReachOfText(text);
    return {text.GetPitch() + reach.top, text.GetPitch() + reach.bottom};
}

/// Returns how far the chords reach without their marks.
Extent ExtentOfChords(const CVerticalEventChunk& event)
{
    Extent extent = {0, INT32_MAX};
    for (const CStemChunk* stem : event.CollectStems())
        extent.Unite({std::max(stem->GetTop(), (stem->GetTopNotePosition() + 1) * HeightOfStep),
                      std::min(stem->GetBottom(), (stem->GetBottomNotePosition() - 1) * HeightOfStep)});
    return extent;
}

/// Those on one side of a chord: the inner ones push the others.
void MoveOffMarks(const CVerticalEventChunk& event, std::vector<CTextChunk*> fingers, bool below)
{
    constexpr int32_t Gap = Steps(0.5);
    const int outwards = below ? -1 : 1;
    const auto inner = [&](const CTextChunk* finger) { return outwards * ExtentOfLetters(*finger).On(!below); };
    const auto outer = [&](const CTextChunk* finger) { return outwards * ExtentOfLetters(*finger).On(below); };
    std::sort(fingers.begin(), fingers.end(),
              [&](const CTextChunk* one, const CTextChunk* other) { return inner(one) < inner(other); });
    const int32_t chord = outwards * ExtentOfChords(event).On(below);
    int32_t taken = outwards * FindEdge(event, below);
    if (taken <= chord)
        return;
    taken += Gap;
    for (CTextChunk* finger : fingers) {
        if (outer(finger) <= chord) // beside the stem
            continue;
        if (inner(finger) >= taken)
            return;
        finger->SetPitch(finger->GetPitch() + outwards * (taken - inner(finger)));
        taken = outer(finger);
    }
}

} // namespace

void MoveFingersOffMarks(const CSystemManager& manager)
{
    for (const auto& staff : manager.GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            if (measure->HoldsOnlyVerticalEvents())
                continue;
            std::map<const CVerticalEventChunk*, std::vector<CTextChunk*>> above, below; // not those beside a head
            for (const auto& chunk : measure->GetChunks()) {
                auto* text = chunk->tag == tags::Text ? static_cast<CTextChunk*>(chunk.get()) : nullptr;
                const CVerticalEventChunk* event = text == nullptr ? nullptr : FindFingeredEvent(*text);
                if (event == nullptr || FindNoteBehind(*text, *event) != nullptr)
                    continue;
                const Extent letters = ExtentOfLetters(*text), chords = ExtentOfChords(*event);
                const bool isBelow = letters.top + letters.bottom < chords.top + chords.bottom;
                (isBelow ? below : above)[event].push_back(text);
            }
            for (const auto& [event, fingers] : above)
                MoveOffMarks(*event, fingers, false);
            for (const auto& [event, fingers] : below)
                MoveOffMarks(*event, fingers, true);
        }
    }
}

} // namespace vx

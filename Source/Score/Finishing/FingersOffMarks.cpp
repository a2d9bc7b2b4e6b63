/*
 * Moves finger numbers out of the way of the marks at their chords, then lifts the signs above
 * that the moved fingers would run into. MoveFingersOffMarks takes each bar with bowings, sorts
 * the fingers of each chord into those above and those below, and hands each group to
 * MoveOffMarks. Only a group above that has moved goes on to MoveSignsOffFingers. Pitches and
 * heights are set directly on the elements, without a transaction, so each step sees the positions
 * that the one before has left.
 */
#include "Score/Chunks/Notes/StemArticulations.h"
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
#include <optional>
#include <vector>

namespace vx {

namespace {

constexpr int32_t Gap = Steps(0.75); // between signs

/// Returns how far the chords reach without their marks.
Extent ExtentOfChords(const CVerticalEventChunk& event)
{
    Extent extent = {0, INT32_MAX};
    for (const CStemChunk* stem : event.CollectStems())
        extent.Unite({std::max(stem->GetTop(), (stem->GetTopNotePosition() + 1) * HeightOfStep),
                      std::min(stem->GetBottom(), (stem->GetBottomNotePosition() - 1) * HeightOfStep)});
    return extent;
}

/// Those on one side of a chord: the inner ones push the others. Returns whether any has moved.
bool MoveOffMarks(const CVerticalEventChunk& event, std::vector<CTextChunk*> fingers, bool below)
{
    // Multiplied by this, larger values lie farther from the chord on either side, so the same
    // comparisons serve both. Below, a top edge at -6 becomes 6 and a bottom edge at -8 becomes 8.
    const int outwards = below ? -1 : 1;
    const auto inner = [&](const CTextChunk* finger) { return outwards * ExtentOfLetters(*finger).On(!below); };
    const auto outer = [&](const CTextChunk* finger) { return outwards * ExtentOfLetters(*finger).On(below); };
    const int32_t chord = outwards * ExtentOfChords(event).On(below);
    const int32_t marks = outwards * FindEdge(event, below);
    const auto isAmongMarks = [&](const CTextChunk* finger) { return inner(finger) < marks && outer(finger) > chord; };
    // One finger between the chord's edge and that of the marks is enough to start the move. If
    // none is there, a finger closer to the marks than Gap still stays where it is.
    if (marks <= chord || std::none_of(fingers.begin(), fingers.end(), isAmongMarks))
        return false;
    // The list is a copy, so the caller's order stays, but the elements it points to are shared
    // and do move.
    std::sort(fingers.begin(), fingers.end(),
              [&](const CTextChunk* one, const CTextChunk* other) { return inner(one) < inner(other); });
    int32_t taken = marks;
    for (CTextChunk* finger : fingers) {
        // The fingers behind this one start no nearer, so they have room as well.
        if (inner(finger) >= taken + Gap)
            break;
        // In steps, with marks up to 10, a finger from 8 to 10 moves by 10 + 0.75 - 8 = 2.75 and
        // then ends at 12.75. The next one must start at 13.5 or beyond.
        finger->SetPitch(finger->GetPitch() + outwards * (taken + Gap - inner(finger)));
        taken = outer(finger);
    }
    return true;
}

int32_t FindLowestEdge(const std::vector<CTextChunk*>& fingers)
{
    int32_t lowest = INT32_MAX;
    for (const CTextChunk* finger : fingers)
        lowest = std::min(lowest, ExtentOfLetters(*finger).bottom);
    return lowest;
}

/// What was printed over the fingers makes way for them.
void MoveSignsOffFingers(const CMeasure& measure, const std::vector<CTextChunk*>& fingers, int32_t formerEdge)
{
    for (const auto& chunk : measure.GetChunks()) {
        std::optional<StaffSign> sign = StaffSign::Find(*chunk);
        // A sign that reached lower than the fingers did before their move was not over them, and
        // keeps its height.
        if (!sign || sign->IsBelow() || sign->GetExtent().bottom < formerEdge)
            continue;
        const StaffSign::Stretch over = sign->GetStretches().front();
        for (CTextChunk* each : fingers) {
            const StaffSign finger(*each);
            const StaffSign::Stretch& under = finger.GetStretches().front();
            // Read anew for each finger, so a sign that was already lifted for one rises only by
            // what the next still lacks.
            const int32_t lacking = finger.GetExtent().top + Gap - sign->GetExtent().bottom;
            const bool isFarUp = finger.GetExtent().bottom > sign->GetExtent().top + Steps(8); // another number
            if (under.from < over.to && under.to > over.from && lacking > 0 && !isFarUp)
                sign->SetHeight(sign->GetHeight() + lacking);
        }
    }
}

bool HasBowings(const CMeasure& measure)
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    return std::any_of(events.begin(), events.end(), [](const CVerticalEventChunk* event) {
        const std::vector<CStemChunk*> stems = event->CollectStems();
        return std::any_of(stems.begin(), stems.end(),
                           [](const CStemChunk* stem) { return stem->GetArticulations().bowing != 0; });
    });
}

} // namespace

void MoveFingersOffMarks(const CSystemManager& manager)
{
    for (const auto& staff : manager.GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            if (measure->HoldsOnlyVerticalEvents() || !HasBowings(*measure))
                continue;
            std::map<const CVerticalEventChunk*, std::vector<CTextChunk*>> above, below; // not those beside a head
            for (const auto& chunk : measure->GetChunks()) {
                auto* text = chunk->tag == tags::Text ? static_cast<CTextChunk*>(chunk.get()) : nullptr;
                const CVerticalEventChunk* event = text == nullptr ? nullptr : FindFingeredEvent(*text);
                if (event == nullptr || FindNoteBehind(*text, *event) != nullptr)
                    continue;
                const Extent letters = ExtentOfLetters(*text), chords = ExtentOfChords(*event);
                // Compares twice the middle of each, which saves the halving. Letters from 10 to
                // 12 give 22 and chords from 2 to 8 give 10, so that finger is above; equal sums
                // count as above too.
                const bool isBelow = letters.top + letters.bottom < chords.top + chords.bottom;
                (isBelow ? below : above)[event].push_back(text);
            }
            for (const auto& [event, fingers] : below)
                MoveOffMarks(*event, fingers, true);
            for (const auto& [event, fingers] : above) {
                // Must be taken before MoveOffMarks changes the pitches.
                const int32_t formerEdge = FindLowestEdge(fingers);
                if (MoveOffMarks(*event, fingers, false))
                    MoveSignsOffFingers(*measure, fingers, formerEdge);
            }
        }
    }
}

} // namespace vx

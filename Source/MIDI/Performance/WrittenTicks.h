#pragma once

#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Measure.h"

#include <algorithm>

/// Ways from the score to its model. What a group needs to know of other measures it reads from the score, since their
/// notes may not be derived yet, or be changed by other groups already.
namespace vx {

inline CMidiNote* MidiNoteOf(const CNoteBaseChunk* note)
{
    return note == nullptr ? nullptr : static_cast<CMidiNote*>(note->GetPartner());
}

/// Null for a measure of an ossia.
inline CMidiMeasure* MidiMeasureOf(const CMeasure* measure)
{
    return measure == nullptr ? nullptr : static_cast<CMidiMeasure*>(measure->GetPartner());
}

/// Where a chord or a rest begins and ends, in ticks from the start of its bar and no further than its end.
struct WrittenTicks
{
    WrittenTicks(const CDurationChunk& chunk, const CMidiSystem& bar)
    {
        const auto ticksOf = [&](int32_t time) { return std::min(bar.ScoreLengthToTicks(time), bar.GetDuration()); };
        const int32_t time = std::max(chunk.GetStartTime(), 0);
        start = ticksOf(time);
        end = ticksOf(time + std::max(chunk.GetLength(false), 0));
    }

    int32_t GetLength() const { return end - start; }

    int32_t start;
    int32_t end;
};

} // namespace vx

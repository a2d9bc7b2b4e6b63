#pragma once

#include "MIDI/Drums/DrumData.h"

/// Between drum patterns and the notes of a MIDI model.
namespace vx {

class CMidiSystem;

struct DrumNote
{
    int32_t offset;
    int32_t length;
    int32_t key;
    int32_t velocity;
};

/// What a pattern plays in a bar. Hits beyond the bar's beats are left out, and none lasts beyond its end.
std::vector<DrumNote> GetDrumNotes(const CDrumData& pattern, const CMidiSystem& bar);

/// Writes a pattern as free notes into a track of a new MIDI document, which gets its bars and metre.
void FillFromDrumPattern(CMidiTrack& track, const CDrumData& pattern);

} // namespace vx

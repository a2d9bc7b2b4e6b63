#pragma once

#include <cstdint>

namespace vx {

class CMidiPart;
class CMidiTrack;

/// What the MIDI model tells the views of its document, through CScoreDocument::UpdateMidiViews.
struct MidiHint
{
    enum Code
    {
        TrackRemoving = 4,
        TrackRemoved = 5,
        TrackInserted = 6,
        PartRemoving = 7,
        PartRemoved = 8,
        PartInserted = 9,
        InstrumentsChanged = 19 ///< a track has its first note of an instrument, or has lost the last one
    };

    Code code;
    CMidiPart* part = nullptr;   ///< for the codes about parts
    CMidiTrack* track = nullptr; ///< for the codes about tracks; a removed one lives until the hint has been handled
};

} // namespace vx

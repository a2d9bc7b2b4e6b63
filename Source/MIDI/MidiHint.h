#pragma once

#include <cstdint>

namespace vx {

class CMidiPart;
class CMidiTrack;
class CObject;

/// What the MIDI model tells the views of its document, through CScoreDocument::UpdateMidiViews.
struct MidiHint
{
    enum Code
    {
        ModelChanged = 0,
        PlayHighlight = 1, ///< this and the next have an object (Playback/PlayHints.h), and are for all kinds of views
        PlayTime = 2,
        TrackRemoving = 4,
        TrackRemoved = 5,
        TrackInserted = 6,
        PartRemoving = 7,
        PartRemoved = 8,
        PartInserted = 9,
        SelectionChanged = 10, ///< this and the next two come from the views
        ViewScrolled = 11,
        CursorMoved = 12,
        PlayStateChanged = 13, ///< started, stopped or rewound
        TempoChanged = 14,     ///< the one that is being played
        VolumeChanged = 15,    ///< this and the next three: of an output channel
        PanChanged = 16,
        TranspositionChanged = 17,
        ProgramChanged = 18,
        InstrumentsChanged = 19 ///< a track has its first note of an instrument, or has lost the last one
    };

    Code code;
    CMidiPart* part = nullptr;   ///< for the codes about parts
    CMidiTrack* track = nullptr; ///< for the codes about tracks; a removed one lives until the hint has been handled
    CObject* object = nullptr;
};

} // namespace vx

#pragma once

#include "Framework/Core/Object.h"
#include "MIDI/MidiIterators.h"

#include <vector>

/// What playback tells all views of a document: OnDocumentUpdate gets a MidiHint::Code and one of these.
namespace vx {

class CMidiNote;
class CNoteBaseChunk;

/// With MidiHint::PlayHighlight: a note begins or stops to sound. Of tied notes only the first is named.
class CPlayHighlight : public CObject
{
public:
    CPlayHighlight(const MidiEventRef& reference, CMidiNote& note, bool on) : reference(reference), note(note), on(on)
    {}

    /// The note of the score that lights up, also for the notes that play its trill. Null when there is none.
    CNoteBaseChunk* GetChunk() const;

    const MidiEventRef reference;
    CMidiNote& note;
    const bool on;
};

/// With MidiHint::PlayTime: where the music is. It comes every few milliseconds while it plays, after each move, and
/// once more when it has stopped. No note is lit after that last one.
class CPlayTimeHint : public CObject
{
public:
    static constexpr int32_t NoPosition = -1;
    static constexpr int32_t PartEnded = -2;

    explicit CPlayTimeHint(CMidi& midi) : midi(midi) {}

    /// In ticks of the part's own bars, the same in every pass of a repeat; or one of the two numbers above.
    int32_t GetPartPosition(const CMidiPart* part) const;

    CMidi& midi;
    std::vector<int32_t> partPositions;
    int32_t playPosition = 0; ///< in ticks along the play order
    bool playing = true;      ///< false only in the last one
    bool scrubbing = false;
    bool forward = true;
};

} // namespace vx

#include "MIDI/Playback/PlayHints.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiPart.h"

namespace vx {

CNoteBaseChunk* CPlayHighlight::GetChunk() const { return AsNote(note.GetOriginEvent())->GetNoteChunk(); }

int32_t CPlayTimeHint::GetPartPosition(const CMidiPart* part) const
{
    if (part == nullptr || static_cast<size_t>(part->GetIndex()) >= partPositions.size())
        return NoPosition;
    return partPositions[part->GetIndex()];
}

} // namespace vx

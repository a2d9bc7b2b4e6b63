#pragma once

#include <cstdint>
#include <functional>
#include <vector>

/// Edits of single events that the user makes by hand. Each is one step, and brings the notation of a score up to date.
namespace vx {

class CEditTransaction;
class CMidiInstrument;
class CMidiMeasure;
class CMidiNote;
class CMidiTrack;
class CMidiTrackEvent;

struct NewEvent
{
    int32_t kind = 0;    ///< See namespace status.
    int32_t subType = 0; ///< The number of a controller, or the type of a meta event.
    int32_t time = 0;
    CMidiInstrument* instrument = nullptr; ///< Without one, a channel event gets that which the track has at the time.
};

/// Inserts an event with plain values, for the user to change. Returns null when it is refused.
CMidiTrackEvent* InsertNewEventWithUndo(CEditTransaction& transaction, CMidiTrack& track, const NewEvent& wanted);

/// Writes a free note of a score as notation, and also these measures, which it has left. Returns the note that is
/// derived from that; null when the staff has no place for it.
CMidiNote* WriteNoteBack(CEditTransaction& transaction, CMidiNote& note, std::vector<CMidiMeasure*> measures = {});

/// Runs a change that may move or stretch the note. In a score another note then takes its place, at the nearest time
/// that can be written. Returns the note as it is afterwards, or null when there is none any more.
CMidiNote* ChangeNoteWithUndo(CEditTransaction& transaction, CMidiNote& note, const std::function<void()>& change);

} // namespace vx

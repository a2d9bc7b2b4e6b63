#pragma once

#include "MIDI/MidiTypes.h"

namespace vx {

class CMidiInstrument;
class CMidiMeasure;
class CMidiTrackEvent;

/// The order of the events of one measure: by their offsets, and at the same offset
///
/// 1. the ends of notes, the latest note first;
/// 2. what sets a channel up: meta events, system messages, bank selects and program changes;
/// 3. pedal releases;
/// 4. all else, where a note without length is followed at once by its end;
/// 5. the end of the track.
///
/// Within each of these, CMidiTrackEvent::GetOrder decides. So the order follows from the events alone, not from the
/// way they got there, and an undo cannot change it.
bool MeasureEventLess(const CMidiTrackEvent& a, const CMidiTrackEvent& b, ValueMode mode = ValueMode::Current);

/// For events of several measures: by their bars, then as above. Events outside any measure come last.
bool GroupEventLess(const CMidiTrackEvent* a, const CMidiTrackEvent* b);

/// By their bars; within a bar from the last track to the special one, which so comes after all that it depends on.
bool MeasureOrderLess(const CMidiMeasure* a, const CMidiMeasure* b);

/// Instruments of staves in the order of the score, then the others by port and channel.
bool InstrumentOrderLess(const CMidiInstrument& a, const CMidiInstrument& b);

} // namespace vx

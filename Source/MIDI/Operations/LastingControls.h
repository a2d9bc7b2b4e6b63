#pragma once

#include "MIDI/MidiInstrument.h"

#include <functional>
#include <set>
#include <utility>

namespace vx {

class CMidiPart;
class CMidiTrackEvent;

/// Where channels have notes, by bar and channel.
using SoundingBars = std::set<std::pair<int, CMidiInstrument::PortAndChannel>>;

/// Returns where channels have notes that stay when others are cleared. What is set there belongs to them, on whatever
/// track. In a score each staff has what it needs, so there are none.
SoundingBars FindSoundingBars(const CMidiPart& part, const std::function<bool(const CMidiTrackEvent& note)>& stays);

using LastingControls = std::set<const CMidiTrackEvent*>;

/// A volume, balance, pedal or bend also holds for the music behind it. Of the events that are to be cleared, returns
/// the last one of each such control, unless the control stood there before them, and all those that other notes of
/// their channel need. The first release of a pedal stays, too, so that nothing rings on through the silence.
LastingControls FindLastingControls(const CMidiPart& part, const SoundingBars& sounding,
                                    const std::function<bool(CMidiTrackEvent&)>& isCleared);

} // namespace vx

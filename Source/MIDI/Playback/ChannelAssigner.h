#pragma once

#include "MIDI/Playback/MidiOutPort.h"

namespace vx {

class CMidiInstrumentList;

/// Gives the instruments that are in use a channel of their kind, melodic or percussion, on the enabled ports. Fixed
/// instruments stay where they are. Each other one gets a channel of its own for as long as there are enough; after
/// that, those that are most alike share one. Returns false when they do not fit even so.
bool AssignChannels(const CMidiInstrumentList& list, const std::vector<CMidiOutPort>& ports, uint32_t portMask);

} // namespace vx

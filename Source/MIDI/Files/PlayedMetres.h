#pragma once

#include "MIDI/MidiTypes.h"

#include <cstdint>
#include <vector>

namespace vx {

class PlayOrder;

struct PlayedMetre
{
    int32_t time;
    MidiMetre metre;
};

/// Returns the metres by which the barlines of a MIDI file fall where the bars begin. Whoever reads it counts from them
/// alone: so an upbeat has a metre of its own, and a bar that is played again may need to say its metre anew.
std::vector<PlayedMetre> ListPlayedMetres(const PlayOrder& order, int32_t division);

} // namespace vx

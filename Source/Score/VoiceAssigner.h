#pragma once

#include <array>

namespace vx {

class CVerticalEventChunk;

/// For each voice, the slot of the chunk that goes there.
using VoiceOrder = std::array<int, 4>;
constexpr VoiceOrder UnchangedVoiceOrder = {0, 1, 2, 3};

/// Decides which of an event's chunks belongs to which voice, so that the voices go on smoothly: a chunk should follow
/// one that has ended, keep its stem's direction and stay near its pitch. Fixed voices, beams, tremolos and ties bind.
/// The times of the measure must be up to date.
namespace VoiceAssigner {

VoiceOrder AssignVoices(const CVerticalEventChunk& event);

/// Without looking at the neighbours: fixed voices stay, the others are ordered from the highest to the lowest.
VoiceOrder DefaultOrder(const CVerticalEventChunk& event);

} // namespace VoiceAssigner

} // namespace vx

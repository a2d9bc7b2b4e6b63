#pragma once

#include <array>

namespace vx {

class CVerticalEventChunk;

/// For each voice, the slot of the chunk that goes there.
using VoiceOrder = std::array<int, 4>;
constexpr VoiceOrder UnchangedVoiceOrder = {0, 1, 2, 3};

/// Which chords and rests may change their voice.
enum class VoiceChoice
{
    Anew,        ///< All but those that something binds.
    KeepUnbroken ///< Only those that do not follow on in theirs. So edits leave the music around them in its voices.
};

/// Decides which of an event's chunks belongs to which voice, so that the voices go on smoothly: a chunk should follow
/// one that has ended, keep its stem's direction and stay near its pitch. Fixed voices, beams, tremolos and ties bind.
/// The times of the measure must be up to date.
namespace VoiceAssigner {

VoiceOrder AssignVoices(const CVerticalEventChunk& event, VoiceChoice choice);

/// Without looking at the neighbours: fixed voices stay, the others are ordered from the highest to the lowest.
VoiceOrder DefaultOrder(const CVerticalEventChunk& event);

} // namespace VoiceAssigner

} // namespace vx

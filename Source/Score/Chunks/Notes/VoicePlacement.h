#pragma once

namespace vx {

class CVerticalEventChunk;

namespace VoicePlacement {

/// Gives each voice of the event its shift to the right, so that heads, stems, flags and rests do not collide, and then
/// each accidental its place to the left. The result depends only on what the event holds now.
void Run(const CVerticalEventChunk& event);

} // namespace VoicePlacement

} // namespace vx

#pragma once

namespace vx {

class CDurationChunk;
class CNoteChunk;
class CVerticalEventChunk;

/// A head that two voices share is often hidden in one of them. For such a hidden chord this returns the head that the
/// other voice shows, otherwise null.
const CNoteChunk* FindPrintedTwin(const CDurationChunk& chord);

namespace VoicePlacement {

/// Gives each voice of the event its shift to the right, so that heads, stems, flags and rests do not collide, and then
/// each accidental its place to the left. The result depends only on what the event holds now.
void Run(const CVerticalEventChunk& event);

} // namespace VoicePlacement

} // namespace vx

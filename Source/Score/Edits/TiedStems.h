#pragma once

#include <cstdint>

namespace vx {

class CEditTransaction;
class CStemChunk;

/// Turns the stem of a chord round when its notes have risen, by so many steps together, from below the middle line to
/// above it, or have fallen. So do those of the chords that are tied to it, as their notes have moved too. Beside
/// another voice stems stay as they are.
void FollowAcrossMiddle(CEditTransaction& transaction, CStemChunk& moved, int32_t stepsRisen);

} // namespace vx

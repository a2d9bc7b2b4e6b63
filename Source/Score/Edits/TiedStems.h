#pragma once

#include <cstdint>

namespace vx {

class CEditTransaction;
class CStemChunk;

/// Turns the stem of a chord round when its note has crossed the middle line, and those of the chords that are tied to
/// it, as their notes have moved too.
void FollowAcrossMiddle(CEditTransaction& transaction, CStemChunk& moved, int32_t oldPosition, int32_t newPosition);

} // namespace vx

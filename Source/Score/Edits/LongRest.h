#pragma once

#include <cstdint>

namespace vx {

class CEditTransaction;
class CSystem;

bool HasNotes(const CSystem& bar);

/// Returns how many of the bars behind this one a rest of so many bars can take in: up to the first one that has music,
/// or a sign that the player must see.
int CountBarsForRest(const CSystem& bar, int32_t count);

/// Makes the bar a rest of so many bars. The empty ones behind it become part of that, so that the music keeps its
/// length; where a sign ends them sooner, the rest is shorter. Returns how many those are. Paginates the part.
int PutLongRest(CEditTransaction& transaction, CSystem& bar, int32_t count);

/// Gives the first ones of a long rest bars of their own, with whole rests. The others remain a long rest behind them.
void WriteOutLongRest(CEditTransaction& transaction, CSystem& bar, int32_t bars);

} // namespace vx

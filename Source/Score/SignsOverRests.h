#pragma once

#include <cstdint>

namespace vx {

class CMeasure;

// A measure without notes has none by which a sign over or under it could get its time. The rest itself stands in
// the middle. So the time, in duration units, follows from how far right the sign stands.

/// False where there are notes, and for a sign right beside the rest: the layout keeps it there, and it counts from the
/// rest.
bool StandsOverRest(const CMeasure& measure, int32_t position);
double TimeOverRest(const CMeasure& measure, int32_t position);
int32_t NearestBeatOverRest(const CMeasure& measure, int32_t position);
int32_t PositionOverRest(const CMeasure& measure, double time);
/// The position nearest to this one from which a sign counts from that beat.
int32_t KeepOnBeatOverRest(const CMeasure& measure, int32_t position, int32_t time);

/// Whoever puts a sign over a rest, right above a note of another player, means that note. Returns the position from
/// which it counts so, and any other position as it is.
int32_t AlignWithOtherPlayers(const CMeasure& measure, int32_t position);

int32_t GetPlayedLength(const CMeasure& measure); ///< At least 1.

} // namespace vx

#pragma once

#include "Recognition/page/Profile.h"

#include <optional>

namespace vx {

struct StaffGauge;

// A finger looks like the number of a tuplet. The notes at it often tell that it is none: a triplet holds three times
// some plain value, and so on.

/// No tuplet goes on into the next bar. What looks like its halves are two slurs with a finger between them.
bool HoldsBarline(const StaffGauge& staff, Span columns);

/// Whether the notes and rests whose middles lie in those columns, or one voice of them, can be such a tuplet.
bool MayBeTuplet(const StaffGauge& staff, Span columns, int number);

/// The columns of the fewest notes and rests in a row that can be such a tuplet, and have a column in their middle.
std::optional<Span> TupletAround(const StaffGauge& staff, int x, int number);

} // namespace vx

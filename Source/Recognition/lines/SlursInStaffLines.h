#pragma once

#include "Recognition/lines/ArcheInfo.h"

namespace vx {

struct CLocStem;

/// The slurs from one note to the next whose top lies in a line of the staff, so that only one of their arms shows.
/// None where an arc is known. The stems are those of the staff, from right to left.
std::vector<CArcheInfo> FindSlursInStaffLines(const StaffGauge& staff, const std::vector<CLocStem*>& stems,
                                              const std::vector<CArcheInfo>& known);

} // namespace vx

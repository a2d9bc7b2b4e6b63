#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/BarlineTable.h"
#include "Recognition/staves/StaffTable.h"

#include <optional>

namespace vx {

/// Where the symbols of a staff, or of one of its measures, are searched. All three have the same columns, and keep
/// clear of the neighbouring staves.
struct SearchZones
{
    Rect16 above; ///< up to two staff heights above the top line
    Rect16 staff; ///< up to half a staff height beyond the outer lines
    Rect16 below;
};

/// Whether they are of two parts of a page that stand side by side.
bool StandBesideEachOther(const StaffRecord& a, const StaffRecord& b);

/// The nearest staff above or below that is no ossia and does not stand beside this one; null when there is none.
const StaffRecord* NeighbourStaff(const StaffTable& table, int staff, int direction);

SearchZones StaffZones(const CRunLengthImage& image, const StaffTable& table, int staff);

/// For the measure that begins at an entry of the staff's typed barlines, but not left of a column such as the end of
/// the signatures. None behind the barline that closes the staff.
std::optional<SearchZones> BarZones(const CRunLengthImage& image, const StaffTable& table, int staff,
                                    const BarlineRow& barlines, int barline, int leastLeft = 0);

} // namespace vx

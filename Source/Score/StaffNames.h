#pragma once

#include "Framework/Core/String.h"

namespace vx {

class CStaff;

/// Returns what the mixer and dialogs call a staff. One with a blank name, which shows none on the page, has that of
/// its sound here.
CString GetNameForLists(CStaff& staff);

} // namespace vx

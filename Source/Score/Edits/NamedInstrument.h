#pragma once

#include "Framework/Core/String.h"

#include <cstdint>

namespace vx {

class CEditTransaction;
class CStaff;

/// For a staff that gets the name of another instrument: it plays and transposes as that does, and becomes the kind of
/// staff that it needs. The index is one in the table of the score.
void ChangeInstrumentWithUndo(CEditTransaction& transaction, CStaff& staff, const CString& newName, int32_t newIndex);

} // namespace vx

#pragma once

#include <cstdint>

namespace vx {

class CEditTransaction;
class CStaff;

/// Makes a staff sound like another one, whose instrument may have another index in the score of the target.
void CopyInstrumentWithUndo(CEditTransaction& transaction, const CStaff& source, CStaff& target, int32_t targetIndex);

} // namespace vx

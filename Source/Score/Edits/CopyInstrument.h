#pragma once

#include "Score/Staff.h"

#include <array>
#include <cstdint>

namespace vx {

class CEditTransaction;

/// Makes a staff sound like another one, whose instrument may have another index in the score of the target.
void CopyInstrumentWithUndo(CEditTransaction& transaction, const CStaff& source, CStaff& target, int32_t targetIndex);

/// In semitones from the written to the sounding note.
using VoiceTranspositions = std::array<int, CStaff::VoiceCount>;
VoiceTranspositions GetTranspositions(CStaff& staff);
void SetTranspositionsWithUndo(CEditTransaction& transaction, CStaff& staff, const VoiceTranspositions& semitones);

} // namespace vx

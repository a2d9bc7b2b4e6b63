#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"

namespace vx {

class CTupletChunkData;

/// For a new tuplet that holds for all voices: notes under it that do not have its rhythm keep their lengths. Tell it
/// the voice that has, when that is known.
void LeaveOtherRhythmsAlone(CEditTransaction& transaction, CTupletChunkData& tuplet,
                            int meant = CLongChunkData::AllVoices);

} // namespace vx

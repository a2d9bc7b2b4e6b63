#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/TimedVoice.h"

#include <vector>

namespace vx {

class CDurationChunk;
class CMeasure;
class CTupletChunkData;

/// For a new tuplet that holds for all voices: notes under it that do not have its rhythm keep their lengths. Tell it
/// the voice that has, when that is known.
void LeaveOtherRhythmsAlone(CEditTransaction& transaction, CTupletChunkData& tuplet,
                            int meant = CLongChunkData::AllVoices);

/// A new tuplet lets the notes of its voices sound earlier. Those of other voices stay at their times, and come to
/// stand beside what sounds with them then. Made before the tuplet is.
class TimesBesideTuplet
{
public:
    explicit TimesBesideTuplet(CMeasure& measure);
    void Restore(CEditTransaction& transaction);

private:
    CMeasure& measure;
    std::vector<TimedVoice> before;
};

} // namespace vx

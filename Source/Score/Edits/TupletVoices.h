#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/TimedVoice.h"

#include <vector>

namespace vx {

class CDurationChunk;
class CMeasure;
class CTupletChunkData;
class CVerticalEventChunk;

/// For a new tuplet that holds for all voices: notes under it that do not have its rhythm keep their lengths. Tell it
/// the voice that has, when that is known.
void LeaveOtherRhythmsAlone(CEditTransaction& transaction, CTupletChunkData& tuplet,
                            int meant = CLongChunkData::AllVoices);

/// The chord or rest keeps its voice, which must be free there. Words that nothing else holds in its old event come
/// along.
void BringToEvent(CEditTransaction& transaction, CDurationChunk& chunk, CVerticalEventChunk& target);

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

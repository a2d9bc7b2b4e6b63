/*
 * Moves a duration chunk to another voice, within its own vertical event or across to another one.
 * The move between events keeps both ends as an id path and a voice, so its inverse is the same
 * move with the ends swapped.
 */
#include "Score/Operations/DurationOperations.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"

namespace vx {

void DurationVoiceSetting::Set(CDurationChunk& chunk, int voice) const
{
    chunk.GetVerticalEvent()->PutVoice(chunk, voice);
}

COpDurationChunkChangeVe::COpDurationChunkChangeVe(const CDurationChunk& chunk, const CVerticalEventChunk& target,
                                                   int voice)
    : from{ScoreIdPath::To(*chunk.GetVerticalEvent()), chunk.GetVoice()}, to{ScoreIdPath::To(target), voice}
{}

bool COpDurationChunkChangeVe::Execute()
{
    auto* source = from.event.Find<CVerticalEventChunk>(*score);
    auto* target = to.event.Find<CVerticalEventChunk>(*score);
    // Everything is checked before the detach, because a chunk taken out of its source with no
    // free voice to go to would be left without an event.
    if (source == nullptr || target == nullptr || source->GetVoiceChunk(from.voice) == nullptr ||
        !target->IsVoiceFree(to.voice))
        return false;
    target->AttachDurationChunk(source->DetachDurationChunk(from.voice), to.voice);
    return true;
}

std::unique_ptr<CAtomOperation> COpDurationChunkChangeVe::CreateInverse() const
{
    return std::unique_ptr<CAtomOperation>(new COpDurationChunkChangeVe(to, from));
}

} // namespace vx

#pragma once

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Operations/ValueOperation.h"

namespace vx {

struct DurationVoiceSetting : ScoreSetting<CDurationChunk, int>
{
    int Get(const CDurationChunk& chunk) const { return chunk.GetVoice(); }
    void Set(CDurationChunk& chunk, int voice) const; ///< A chunk that has this voice gets the one that is left.
};
using COpDurationChunkVoice = ValueOperation<DurationVoiceSetting>;

struct PermanentVoiceSetting : ScoreSetting<CDurationChunk, int>
{
    int Get(const CDurationChunk& chunk) const { return chunk.GetPermanentVoice(); }
    void Set(CDurationChunk& chunk, int voice) const { chunk.SetPermanentVoice(voice); }
};
using COpDurationChunkPermanentVoice = ValueOperation<PermanentVoiceSetting>;

struct DurationHiddenSetting : ScoreSetting<CDurationChunk, bool>
{
    bool Get(const CDurationChunk& chunk) const { return chunk.IsHidden(); }
    void Set(CDurationChunk& chunk, bool hidden) const { chunk.SetHidden(hidden); }
};
using COpHideDurationChunk = ValueOperation<DurationHiddenSetting>;

/// Moves a stem or a rest into a voice of another event. Fails when that voice is taken.
class COpDurationChunkChangeVe : public CScoreAtomOperation
{
public:
    COpDurationChunkChangeVe(const CDurationChunk& chunk, const CVerticalEventChunk& target, int voice);

    bool Execute() override;
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    struct Slot
    {
        ScoreIdPath event;
        int voice;
    };
    COpDurationChunkChangeVe(Slot from, Slot to) : from(from), to(to) {}

    Slot from;
    Slot to;
};

} // namespace vx

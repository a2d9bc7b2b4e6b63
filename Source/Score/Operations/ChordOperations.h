#pragma once

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Operations/ValueOperation.h"

namespace vx {

/// Its number is a CDurationChunk::Param.
struct StemParamSetting : ScoreSetting<CDurationChunk, int32_t>
{
    int32_t Get(const CDurationChunk& chunk) const { return chunk.GetParam(which); }
    void Set(CDurationChunk& chunk, int32_t value) const { chunk.SetParam(which, value); }
};
using COpStemParamChg = ValueOperation<StemParamSetting>;

} // namespace vx

#pragma once

#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Operations/ValueOperation.h"

namespace vx {

struct TextDataSetting : ScoreSetting<CTextChunk, TextData>
{
    TextData Get(const CTextChunk& chunk) const { return chunk.GetTextData(); }
    void Set(CTextChunk& chunk, const TextData& text) const { chunk.SetTextData(text); }
};
using COpTextChangeData = ValueOperation<TextDataSetting>;

} // namespace vx

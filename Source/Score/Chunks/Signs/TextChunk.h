#pragma once

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// A free text in the score.
class CTextChunk : public CMeasureSimplePosChunk
{
public:
    explicit CTextChunk(int32_t id, RecordTag tag = tags::Text) : CMeasureSimplePosChunk(id, tag, HeightAt(16)) {}

    const TextData& GetTextData() const { return text; }
    virtual void SetTextData(const TextData& newText) { text = newText; }

    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

    TextData text;
};

} // namespace vx

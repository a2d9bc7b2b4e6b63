#pragma once

#include "Score/Chunks/Signs/TextChunk.h"

namespace vx {

/// A rehearsal mark: a text that always has the style for rehearsal marks.
class CRehearsalChunk : public CTextChunk
{
public:
    explicit CRehearsalChunk(int32_t id);

    void SetTextData(const TextData& newText) override;
    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
};

} // namespace vx

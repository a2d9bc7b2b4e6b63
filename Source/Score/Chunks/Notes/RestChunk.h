#pragma once

#include "Score/Chunks/Notes/DurationChunk.h"

namespace vx {

class CRestChunk : public CDurationChunk
{
public:
    explicit CRestChunk(int32_t id, int32_t durationCode = 4, int32_t dots = 0)
        : CDurationChunk(tags::Rest, id, durationCode, dots)
    {}

    int32_t GetPitch() const { return pitch; } ///< a note position, see ScoreUnits.h
    void SetPitch(int32_t position) { pitch = position; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t pitch = 0x88004;
};

} // namespace vx

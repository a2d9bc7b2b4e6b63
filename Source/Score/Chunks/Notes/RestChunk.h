#pragma once

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/ScoreUnits.h"

namespace vx {

class CRestChunk : public CDurationChunk
{
public:
    explicit CRestChunk(int32_t id, int32_t durationCode = duration::Quarter, int32_t dots = 0)
        : CDurationChunk(tags::Rest, id, durationCode, dots)
    {}

    int32_t GetPitch() const { return notePosition; } ///< a note position, see ScoreUnits.h
    void SetPitch(int32_t position) { notePosition = position; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t notePosition = NotePositionAt(4);
};

} // namespace vx

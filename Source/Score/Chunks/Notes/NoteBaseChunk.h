#pragma once

#include "Score/Chunks/Chunk.h"
#include "Score/RecogRect.h"

namespace vx {

class CDurationChunk;

/// A note of a chord: a head on the staff, or a fret number. Its stem owns it.
class CNoteBaseChunk : public CChunk
{
public:
    static constexpr int32_t DefaultVelocity = 85;

    using CChunk::CChunk;

    CDurationChunk* GetStem() const { return stem; }          ///< null while it is at none
    void SetStem(CDurationChunk* newStem) { stem = newStem; } ///< only for the stem

    int32_t GetStoredVelocity() const { return velocity; } ///< before the dynamics in force are applied
    void SetStoredVelocity(int32_t value) { velocity = value; }
    const RecogRect& GetRecogRect() const { return recogRect; }

    bool IsHighlighted() const override;
    bool IsHidden() const override; ///< with its stem
    int GetVoice() const override;

protected:
    int32_t velocity = DefaultVelocity;
    uint8_t storedKey = 0; ///< of MIDI, as it was last played or written
    RecogRect recogRect;

private:
    CDurationChunk* stem = nullptr;
};

} // namespace vx

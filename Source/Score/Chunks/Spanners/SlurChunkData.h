#pragma once

#include "Score/Chunks/Spanners/ArcChunkData.h"

namespace vx {

/// Notes to be played legato: each lasts some percent longer.
class CSlurChunkData : public CArcChunkData
{
public:
    explicit CSlurChunkData(int32_t id);

    int GetVoice() const override { return voice; }
    void SetVoice(int newVoice) override { voice = newVoice; }

    int GetExtendDuration() const { return extension & PercentBits; } ///< In percent.
    bool IsExtendOff() const { return (extension & SwitchedOffBit) != 0; }

    /// Puts its ends two steps beyond its first and last chord, and bends it away from them.
    void PlaceSlur(CEditTransaction& transaction, bool below);

    void ReadBody(CEnfInStream& stream) override;

protected:
    bool Covers(const CDurationChunk& chunk) const override { return IsStem(chunk); }
    void WriteBody(CEnfOutStream& stream) const override;

private:
    static constexpr uint8_t PercentBits = 0x7F;
    static constexpr uint8_t SwitchedOffBit = 0x80;

    int voice = AllVoices;
    uint8_t extension = 25;
    bool flag = false; ///< Files have it; nothing depends on it.
};

} // namespace vx

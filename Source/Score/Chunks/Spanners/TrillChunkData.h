#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// Notes played in fast turns with the note above.
class CTrillChunkData : public CLongChunkData
{
public:
    explicit CTrillChunkData(int32_t id) : CLongChunkData(tags::Trill, id) {}

    int GetVoice() const override { return voice; }
    void SetVoice(int newVoice) override { voice = newVoice; }
    int32_t GetBasePitch() const override { return height; }
    void SetBasePitch(int32_t newHeight) override { height = newHeight; }

    int GetSpeed() const { return speed & SpeedBits; } ///< Returns how many notes are played in a quarter.
    void SetSpeed(uint16_t value) { speed = value; }
    uint8_t GetAccidental() const { return accidental; } ///< Returns the CNoteChunk::Accidental of the upper note.
    void SetAccidental(uint8_t value) { accidental = value; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    bool Covers(const CDurationChunk& chunk) const override { return IsStem(chunk); }
    void WriteBody(CEnfOutStream& stream) const override;

private:
    static constexpr uint16_t SpeedBits = 0x3F;

    int voice = 0;
    int32_t height = HeightAt(16);
    uint16_t speed = 8;
    uint8_t accidental = 0;
};

} // namespace vx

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

    int GetExtendDuration() const { return extension & 0x7F; } ///< percent
    bool IsExtendOff() const { return (extension & 0x80) != 0; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream) const override;

private:
    int voice = AllVoices;
    uint8_t extension = 25;
    bool flag = false; ///< only kept
};

} // namespace vx

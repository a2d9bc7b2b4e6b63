#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"

namespace vx {

/// A passage that sounds an octave higher or lower than it is written.
class CAll8ChunkData : public CLongChunkData
{
public:
    enum Kind : int32_t
    {
        OctaveUp = 5,
        OctaveDown = 6
    };

    explicit CAll8ChunkData(int32_t id, int32_t kind = OctaveUp)
        : CLongChunkData(tags::OctaveLine, id), kind(kind), pitch(kind == OctaveDown ? 0x08800000 : 0x08801000)
    {}

    int32_t GetKind() const override { return kind; }
    int GetVoice() const override { return voice; }
    void SetVoice(int newVoice) override { voice = newVoice; }
    int32_t GetBasePitch() const override { return pitch; }
    void SetBasePitch(int32_t height) override { pitch = height; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream) const override;

private:
    int32_t kind;
    int voice = AllVoices;
    int32_t pitch;
};

} // namespace vx

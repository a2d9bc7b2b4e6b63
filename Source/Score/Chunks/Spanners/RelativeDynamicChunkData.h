#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"

namespace vx {

/// A passage that gets louder or softer: what words and hairpins have in common.
class CRelativeDynamicChunkData : public CLongChunkData
{
public:
    enum Kind : int32_t
    {
        Crescendo = 1,
        Diminuendo
    };

    CRelativeDynamicChunkData(RecordTag tag, int32_t id, int32_t kind, int32_t height);

    int32_t GetKind() const override { return kind; }
    int GetVoice() const override { return voice; }
    void SetVoice(int newVoice) override { voice = newVoice; }
    int32_t GetBasePitch() const override { return height; }
    void SetBasePitch(int32_t newHeight) override { height = newHeight; }

    // Velocities at its ends, in thousandths of what the first note has
    int32_t GetBeginPermill() const { return beginPermill; }
    int32_t GetEndPermill() const { return endPermill; }
    void SetPermills(int32_t begin, int32_t end);

    void ReadBody(CEnfInStream& stream) override;

protected:
    bool Covers(const CDurationChunk& chunk) const override { return IsStem(chunk); }
    void WriteBody(CEnfOutStream& stream) const override;

private:
    int32_t kind;
    int voice = AllVoices;
    int32_t height;
    int32_t beginPermill;
    int32_t endPermill;
};

} // namespace vx

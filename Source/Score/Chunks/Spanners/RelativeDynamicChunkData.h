#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

class CNoteBaseChunk;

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
    int32_t GetEndExtension(int32_t glyphUnit) const override { return HeadWidth(glyphUnit, false); }
    bool IsMeasureAnchored() const override { return true; }
    int32_t GetBasePitch() const override { return height; }
    void SetBasePitch(int32_t newHeight) override { height = newHeight; }

    const CNoteBaseChunk* GetFirstNote() const; ///< null when it covers none
    /// A chord that it leads to is as loud as a new mark there says: "ff" behind a crescendo. All others follow the
    /// line.
    bool Shapes(const CDurationChunk& covered) const;
    // The velocities at its ends are given in thousandths of that of its first note.
    int32_t GetBeginPermill() const { return beginPermill; }
    int32_t GetEndPermill() const { return endPermill; }
    void SetPermills(int32_t begin, int32_t end);
    void ChangePermillsWithUndo(CEditTransaction& transaction, int32_t begin, int32_t end);
    // The same as velocities, 0 to 127
    int32_t GetBeginVelocity() const { return ScaleBaseVelocity(beginPermill); }
    int32_t GetEndVelocity() const { return ScaleBaseVelocity(endPermill); }

    void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source) override;
    void RebuildPieces() override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    bool Covers(const CDurationChunk& chunk) const override; ///< also those of a tablature
    void WriteBody(CEnfOutStream& stream) const override;

private:
    int32_t ScaleBaseVelocity(int32_t permill) const;

    int32_t kind;
    int voice = AllVoices;
    int32_t height;
    int32_t beginPermill;
    int32_t endPermill;
};

} // namespace vx

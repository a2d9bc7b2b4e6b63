/*
 * Describes an octave line by its kind, voice and height, and tells the common spanner code how to
 * treat it. It covers only stems, is anchored to measures, and applies to all voices until one is
 * set.
 */
#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// A passage that sounds an octave higher or lower than it is written.
class CAll8ChunkData : public CLongChunkData
{
public:
    enum Kind : int32_t
    {
        // These numbers go into files as they are, so they must not change.
        OctaveUp = 5,
        OctaveDown = 6
    };

    // The kind decides the first height: the bottom line of the staff for OctaveDown, 16 steps
    // above it otherwise. SetKind leaves the height alone.
    explicit CAll8ChunkData(int32_t id, Kind kind = OctaveUp)
        : CLongChunkData(tags::OctaveLine, id), kind(kind), height(kind == OctaveDown ? HeightAt(0) : HeightAt(16))
    {}

    int32_t GetKind() const override { return kind; }
    void SetKind(Kind newKind) { kind = newKind; }
    int GetVoice() const override { return voice; }
    void SetVoice(int newVoice) override { voice = newVoice; }
    int32_t GetEndExtension(int32_t glyphUnit) const override { return HeadWidth(glyphUnit, false); }
    bool IsMeasureAnchored() const override { return true; }
    int32_t GetBasePitch() const override { return height; }
    void SetBasePitch(int32_t newHeight) override { height = newHeight; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override;
    bool Covers(const CDurationChunk& chunk) const override { return IsStem(chunk); }
    void WriteBody(CEnfOutStream& stream) const override;

private:
    int32_t kind;
    int voice = AllVoices;
    int32_t height;
};

} // namespace vx

#pragma once

#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// The wedge that opens towards the loud end.
class CHairpinChunkData : public CRelativeDynamicChunkData
{
public:
    explicit CHairpinChunkData(int32_t id, int32_t kind = 0)
        : CRelativeDynamicChunkData(tags::Hairpin, id, kind, HeightAt(19))
    {}

    int32_t GetOpening() const { return opening; } ///< Returns half the height of the open end.
    /// One over a single short note would be read as an accent: it reaches farther, as far as the next sign lets it.
    int32_t GetEndExtension(int32_t glyphUnit) const override;

    static constexpr int Opening = 0; ///< The number of its property.
    bool HasProperty() const override { return true; }
    int32_t GetProperty(int which) const override { return which == Opening ? opening : 0; }
    void SetProperty(int which, int32_t value) override { opening = which == Opening ? value : opening; }

    void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source) override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override;
    void WriteBody(CEnfOutStream& stream) const override;

private:
    int32_t opening = 2 * HeightOfStep;
};

} // namespace vx

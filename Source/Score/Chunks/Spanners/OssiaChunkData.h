#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// The passage in which an ossia staff is shown. It draws nothing itself: its staff line leaves out all that lies
/// beside its pieces.
class COssiaChunkData : public CLongChunkData
{
public:
    /// A marker at 0 stands for the left edge of its bar, and one at this position for the right edge.
    static constexpr int32_t RightEdge = MeasureWidth - 1;

    explicit COssiaChunkData(int32_t id) : CLongChunkData(tags::Ossia, id) {}

    bool IsMeasureAnchored() const override { return true; }
    int32_t GetBasePitch() const override { return HeightAt(4); } ///< Always the middle of its staff.
    void MarkerMoved(CEditTransaction& transaction) override;     ///< Markers near an edge of their bar snap to it.

protected:
    int32_t FindStartX(const CScoreObject& firstAnchor) const override;
    int32_t FindEndX(const CScoreObject& lastAnchor) const override;
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override;
};

/// Makes the passage on an ossia staff, and shows the measures that it crosses.
COssiaChunkData* CreateOssia(CEditTransaction& transaction, MeasurePosition start, MeasurePosition end);

} // namespace vx

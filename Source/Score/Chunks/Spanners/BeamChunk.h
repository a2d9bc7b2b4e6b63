#pragma once

#include "Score/Chunks/Spanners/LongChunk.h"

#include <vector>

namespace vx {

class CBeamChunkData;
class CDurationChunk;

/// What a beam shows in one measure.
class CBeamChunk : public CLongChunk
{
public:
    CBeamChunk(CBeamChunkData& beam, CMeasure& measure);

    CBeamChunkData& GetBeam() const;

    /// So many beams side by side, between two x that count from the left edge of the bar.
    struct Segment
    {
        int levels;
        int32_t from;
        int32_t to;
    };
    /// All that it draws. A beam that goes on in a neighbouring bar reaches to the given edge.
    std::vector<Segment> GetSegments(int32_t leftEdge, int32_t rightEdge, int32_t hookLength) const;

    // Drawing/BeamDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem&, const ToolQuery&) const override { return false; } ///< Tools take its stems.

private:
    void DrawSharedStems(ScoreDrawContext& context, int32_t barX) const;
};

} // namespace vx

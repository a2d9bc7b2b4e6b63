#pragma once

#include "Score/Chunks/MeasureChunk.h"

namespace vx {

/// An element with a height of its own: texts, tempo marks, dynamics and the like.
class CMeasureSimplePosChunk : public CMeasureChunk
{
public:
    CMeasureSimplePosChunk(int32_t id, RecordTag tag, int32_t height) : CMeasureChunk(id, tag), height(height) {}

    int32_t GetPitch() const override { return height; }
    void SetPitch(int32_t newHeight) { height = newHeight; }
    void SetPitchWithUndo(CEditTransaction& transaction, int32_t newHeight) override;

    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t height;
};

} // namespace vx

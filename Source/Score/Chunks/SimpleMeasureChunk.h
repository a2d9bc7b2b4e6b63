#pragma once

#include "Score/Chunks/MeasureSimplePosChunk.h"

namespace vx {

/// A single sign of some kind: a breath mark, a dynamic, an expression, a pedal mark, a tempo word.
class CSimpleMeasureChunk : public CMeasureSimplePosChunk
{
public:
    using CMeasureSimplePosChunk::CMeasureSimplePosChunk;

    int32_t GetKind() const { return kind; }
    int32_t GetWidth() const { return width; } ///< In glyph units.
    virtual void UpdateWidth() = 0;            ///< Sets the width that its kind or its text needs.

    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;

    /// Inserts a breath mark, dynamic mark, expression, pedal mark or tempo word. Returns null for any other tag.
    static CSimpleMeasureChunk* InsertWithUndo(CEditTransaction& transaction, CMeasure& measure, RecordTag tag,
                                               int32_t kind, int32_t position);
    void SetNameWithUndo(CEditTransaction& transaction, const CString& text);

    bool IsSimpleMeasureChunk() const override { return true; }
    CMeasureChunk* PasteInto(CEditTransaction& transaction, CMeasure& target, int32_t newPosition,
                             CPasteAssociationsMap& pasted) const override;
    bool DeleteWithUndo(CEditTransaction& transaction) override;
    void ReadBody(CEnfInStream& stream) override;
    void Recalculate() override { UpdateWidth(); }

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

    int32_t width = 2;
    int32_t kind = 0;
};

} // namespace vx

#pragma once

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// A free text in the score.
class CTextChunk : public CMeasureSimplePosChunk
{
public:
    explicit CTextChunk(int32_t id, RecordTag tag = tags::Text) : CMeasureSimplePosChunk(id, tag, HeightAt(16)) {}

    const TextData& GetTextData() const { return text; }
    virtual void SetTextData(const TextData& newText) { text = newText; }

    /// Far above the music, as titles do. Such a text belongs to the page, not to the bar that holds it.
    bool StandsInHeader() const { return IsOwnHeight(GetPitch()) && GetPitch() >= HeightAt(24); }

    /// While the user types into it, the editor shows the text and the element does not.
    void SetBeingEdited(bool on) { editing = on; }

    // Edits: Edits/TextEdits.cpp
    /// Inserts an empty text, or with the tag of those a rehearsal mark.
    static CTextChunk* Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position,
                              RecordTag tag = tags::Text);
    void SetTextDataWithUndo(CEditTransaction& transaction, const TextData& newText);
    void SetStyleWithUndo(CEditTransaction& transaction, int32_t styleIndex);
    bool DeleteWithUndo(CEditTransaction& transaction) override;
    /// When it was dragged beyond the lines of the neighbouring staff, it belongs to that from now on.
    void SettleOnStaff(CEditTransaction& transaction);

    // On the page: Drawing/MarkDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

    TextData text;

private:
    bool editing = false;
};

} // namespace vx

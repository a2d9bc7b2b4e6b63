#pragma once

#include "Score/Chunks/MeasureChunk.h"

namespace vx {

class CLongChunkData;
struct SpannerStretch;
struct SpannerWord;

/// What a spanner shows in one measure. The spanner owns it; the measure lists it apart from its elements
/// (CMeasure::GetPieces), so it is never stored. It has the spanner's id, and is selected, hidden and deleted with it.
class CLongChunk : public CMeasureChunk
{
public:
    CLongChunk(CLongChunkData& data, CMeasure& measure);
    ~CLongChunk() override;

    CLongChunkData& GetData() const { return data; }
    bool IsFirstPiece() const;
    bool IsLastPiece() const;
    int32_t GetBasePitch() const;

    /// In 1/360 mm.
    struct Extent
    {
        int32_t startX = 0; ///< from the left edge of its bar
        int32_t endX = 0;
        int32_t lengthBefore = 0; ///< of all pieces before it
        int32_t lengthAfter = 0;
    };
    const Extent& GetExtent() const { return extent; }
    void SetExtent(const Extent& newExtent) { extent = newExtent; }

    // The spanner's extensions on the piece that holds that end, 0 on the others
    int32_t GetStartExtension(int32_t glyphUnit) const;
    int32_t GetEndExtension(int32_t glyphUnit) const;
    // How far the drawn spanner goes on beyond what this piece draws
    int32_t GetLengthBefore(int32_t glyphUnit) const;
    int32_t GetLengthAfter(int32_t glyphUnit) const;

    // All of these are the spanner's.
    bool IsSelected() const override;
    void Select() override;
    void Deselect() override;
    bool IsHidden() const override;
    void SetHidden(bool on) override;
    int GetVoice() const override;
    void ChangeVoice(CEditTransaction& transaction, int voice) override;
    bool DeleteWithUndo(CEditTransaction& transaction) override;

    bool IsLongChunk() const override { return true; }

    // On the page (Drawing/SpannerPieceDrawing.cpp). As they are here, these serve the kinds with a base pitch.

    /// The kinds of its handles are made of these bits, which say what a drag moves.
    enum HandleBits : int32_t
    {
        MovesStart = 1,
        MovesEnd = 2,
        MovesHeight = 4
    };
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

protected:
    /// Adds the hit item over its stretch, between two heights. The last piece includes the end's extension.
    HitItem& AddBand(HitItemList& items, int32_t x, int32_t unit, uint32_t flags, int32_t lower, int32_t upper);
    SpannerWord GetWord(const HitItem& item, uint32_t drawFlags) const;
    PaintItem& AddHandle(PaintItemList& handles, int32_t x, int32_t height, int32_t kind); ///< that moves freely
    SpannerStretch GetStretch(const HitItem& item) const;
    /// Returns the item of the spanner's first or last piece in the staff line of this one.
    const HitItem& GetOutermostInLine(const HitItem& item, bool first) const;
    /// Whether the eraser deletes it while this command of the palettes is chosen.
    virtual bool IsOwnCommand(uint32_t command) const { return command == GetCommandId(); }

private:
    CLongChunkData& data;
    Extent extent;
};

} // namespace vx

#pragma once

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// A rest of one voice. It stands on the middle line until somebody moves it out of the way of other voices.
class CRestChunk : public CDurationChunk
{
public:
    explicit CRestChunk(int32_t id, int32_t durationCode = duration::Quarter, int32_t dots = 0)
        : CDurationChunk(tags::Rest, id, durationCode, dots)
    {}

    int32_t GetPitch() const { return notePosition; } ///< A note position, see ScoreUnits.h.
    void SetPitch(int32_t position);
    int32_t GetWidthClass() const; ///< Its width in quarters of a note head's.

    // Edits: Edits/NoteEdits.cpp
    void SetRestPositionWithUndo(CEditTransaction& transaction, int32_t position);
    void TransposeWithUndo(CEditTransaction& transaction, int32_t steps, int staves = 0) override; ///< On its staff.
    bool DeleteWithUndo(CEditTransaction& transaction) override;
    bool DeleteItemWithUndo(CEditTransaction& transaction, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;

    // On the page: Drawing/ChordDrawing.cpp
    void AddHandleRects(HitItemList& items, HitItem& eventItem, int32_t x, int32_t unit) override;
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;

    // The palettes: ChordCommands.cpp
    uint32_t GetCommandId() const override;
    uint32_t GetCommandIdAt(const HitItem& item) const override;
    uint32_t GetBeamCommandId(const HitItem& item) const override; ///< A rest has no beam: this is its dots' command.
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    int32_t GetTopNotePosition() const override { return notePosition; }
    int32_t GetTop(bool withoutBeam = false) const override;
    int32_t GetBottom(bool withoutBeam = false) const override;
    int32_t GetHeadOffset() const override { return GetShift() + GetWidthClass(); }
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    static constexpr int32_t RestHandle = 6;

    int32_t GetDotGap(int32_t unit) const;

    int32_t notePosition = NotePositionAt(4);
};

/// Voice -1 stands for the first free slot. Returns null when the slot is taken.
CRestChunk* InsertRest(CEditTransaction& transaction, CVerticalEventChunk& event, int voice, int32_t durationCode);

} // namespace vx

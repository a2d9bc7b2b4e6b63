#pragma once

#include "Score/Chunks/Chunk.h"

#include <limits>
#include <vector>

namespace vx {

class CPasteAssociationsMap;
class CVerticalEventChunk;
class HitItemList;

/// The wavy line before a chord, whose event owns it. Arpeggios of neighbouring staves can be linked to one long line.
class CArpeggioChunk : public CChunk
{
public:
    enum Kind : int32_t
    {
        Plain,
        WithArrow ///< At its lower end.
    };

    static constexpr int32_t Width = 2; ///< In quarters of a head's width.

    explicit CArpeggioChunk(int32_t id, int32_t kind = Plain);
    ~CArpeggioChunk() override;

    CVerticalEventChunk* GetVerticalEvent() const { return verticalEvent; }
    void SetVerticalEvent(CVerticalEventChunk* event) { verticalEvent = event; } ///< Only the event calls this.

    // At the ends of the line these neighbours are null.
    CArpeggioChunk* GetUpper() const { return upper; }
    CArpeggioChunk* GetLower() const { return lower; }
    void LinkTo(CArpeggioChunk* newLower);         ///< Both lose the partners that they had on that side.
    std::vector<CArpeggioChunk*> GetChain() const; ///< All arpeggios of its line, from the highest to the lowest.

    int32_t GetKind() const { return kind; } ///< Kind 1 has an arrowhead at its lower end.
    int32_t GetTop() const { return top; }   ///< It covers the notes between these two note positions.
    int32_t GetBottom() const { return bottom; }
    /// Returns over how many 128ths of the chord's length its notes are spread.
    uint8_t GetSpread() const { return spread; }

    void SetRange(int32_t newTop, int32_t newBottom);
    void SetSpread(uint8_t newSpread) { spread = newSpread; }

    // Edits: Edits/ArpeggioEdits.cpp

    /// Returns false unless the other one stands on a lower staff of the same bar.
    bool ConnectWithUndo(CEditTransaction& transaction, CArpeggioChunk& newLower);
    void DisconnectWithUndo(CEditTransaction& transaction, CArpeggioChunk& partner);
    void SetRangeWithUndo(CEditTransaction& transaction, int32_t newTop, int32_t newBottom);
    void SetSpreadWithUndo(CEditTransaction& transaction, uint8_t newSpread); ///< For its whole line.
    bool DeleteWithUndo(CEditTransaction& transaction) override;              ///< Deletes its whole line.
    /// Links the copy with those of its partners that were pasted before. Returns null when the event has an arpeggio.
    CArpeggioChunk* PasteOnto(CEditTransaction& transaction, CVerticalEventChunk& target,
                              CPasteAssociationsMap& pasted) const;

    // On the page: Drawing/ArpeggioDrawing.cpp
    int32_t GetChainLeftExtent() const; ///< From the events to the line, in quarters of a head's width.
    void AddHandleRects(HitItemList& items, int32_t eventX, int32_t unit);
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    uint32_t GetCommandId() const override;
    void Select() override; ///< Selects the whole line.
    void Deselect() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    enum LinkRow : size_t
    {
        LowerId = 1
    };

    struct Range
    {
        int32_t top;
        int32_t bottom;
    };
    Range GetShownRange() const; ///< An end that was never set lies at the chord's outer note.

    CVerticalEventChunk* verticalEvent = nullptr;
    CArpeggioChunk* upper = nullptr;
    CArpeggioChunk* lower = nullptr;
    int32_t kind;
    int32_t top = std::numeric_limits<int32_t>::max();
    int32_t bottom = 0;
    uint8_t spread;
};

/// Returns null when the event has one already.
CArpeggioChunk* InsertArpeggio(CEditTransaction& transaction, CVerticalEventChunk& event, int32_t kind);

} // namespace vx

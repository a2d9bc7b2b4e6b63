#pragma once

#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/SimpleMeasureChunk.h"

namespace vx {

/// A tempo in words: from "Lento" to "Prestissimo", "a tempo", or a text of the user's own.
class CTempoSymbolChunk : public CSimpleMeasureChunk, public ITempoChange
{
public:
    enum Kind : int32_t
    {
        Lento = 1,
        Largo,
        Adagio,
        Andante,
        Allegro,
        Allegretto,
        Presto,
        Prestissimo,
        ATempo
    };

    explicit CTempoSymbolChunk(int32_t id, Kind kind = Lento);

    /// In quarter notes a minute. 0 stands for the tempo that the score begins in, and with "a tempo" for the last one
    /// before it.
    int32_t GetTempoValue() const { return tempo; }
    void SetTempoValue(int32_t quarters) { tempo = quarters; }
    int32_t GetTempo() const override;

    CString GetName() const override { return text; } ///< Empty when it shows the word of its kind.
    void SetName(const CString& newText) override;
    void UpdateWidth() override;
    uint32_t GetCommandId() const override;

    // Edits: Edits/TempoEdits.cpp
    void SetTempoValueWithUndo(CEditTransaction& transaction, int32_t quarters);
    /// Equal words that other players have at this moment change, too: only one of them counts.
    void SetTempoValueForAllWithUndo(CEditTransaction& transaction, int32_t quarters);
    void SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters) override;

    // On the page: Drawing/MarkDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t tempo;
    CString text;
};

} // namespace vx

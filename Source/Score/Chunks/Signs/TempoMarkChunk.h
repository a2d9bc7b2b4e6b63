#pragma once

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// A metronome mark: so many beats a minute.
class CTempoMarkChunk : public CMeasureSimplePosChunk, public ITempoChange
{
public:
    explicit CTempoMarkChunk(int32_t id) : CMeasureSimplePosChunk(id, tags::TempoMark, HeightAt(12)) {}

    int32_t GetBeatUnit() const { return beatUnit; } ///< Returns a duration code.
    int32_t GetBeatDots() const { return beatDots; }
    int32_t GetBeatsPerMinute() const { return beatsPerMinute; }
    bool IsShown() const { return shown; } ///< A mark that is not shown still sets the tempo.
    void SetTempoData(int32_t unit, int32_t dots, int32_t beats, bool isShown);

    bool CountsWithNotes() const override { return shown; }
    int32_t GetTempo() const override;

    // Edits: Edits/TempoEdits.cpp
    static CTempoMarkChunk* Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position);
    void ChangeWithUndo(CEditTransaction& transaction, int32_t unit, int32_t dots, int32_t beats);
    /// Equal marks that other players have at this moment change, too: only one of them counts.
    void ChangeForAllWithUndo(CEditTransaction& transaction, int32_t unit, int32_t dots, int32_t beats);
    void SetShownWithUndo(CEditTransaction& transaction, bool on);
    bool DeleteWithUndo(CEditTransaction& transaction) override;
    void SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters) override;

    // On the page: Drawing/MarkDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t beatUnit = duration::Quarter;
    int32_t beatDots = 0;
    int32_t beatsPerMinute = 120;
    bool shown = true;
};

} // namespace vx

#pragma once

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// Bends the tempo a little at its position.
class CTempoRubatoChunk : public CMeasureSimplePosChunk, public ITempoChange
{
public:
    static constexpr int32_t MostRubato = 150;

    explicit CTempoRubatoChunk(int32_t id) : CMeasureSimplePosChunk(id, tags::TempoRubato, HeightAt(12)) {}

    int32_t GetRubato() const { return rubato; } ///< In thousandths of the tempo, up to MostRubato either way.
    void SetRubato(int32_t permill) { rubato = permill; }

    // The curve that the user draws over a staff: from 7 steps below its bottom line to 15 above
    static int32_t RubatoFromHeight(int32_t height);
    static int32_t HeightFromRubato(int32_t permill);

    /// Returns the tempo of the last mark or word before it on any staff. Rubato never builds on rubato.
    int32_t GetBaseTempo() const;
    int32_t GetTempo() const override { return ApplyTo(GetBaseTempo()); }
    int32_t ApplyTo(int32_t baseTempo) const;

    // Edits: Edits/TempoEdits.cpp
    static CTempoRubatoChunk* Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position,
                                     int32_t permill);
    void SetRubatoWithUndo(CEditTransaction& transaction, int32_t permill);
    void SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters) override;

    // On the page: Drawing/MarkDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t rubato = 0;
};

} // namespace vx

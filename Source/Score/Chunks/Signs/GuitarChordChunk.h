/*
 * Places a guitar chord, with its name and diagram, at a position in a measure and lets it
 * override the document's choice of appearance. The chord data does its own packing and record
 * format, while this class adds the appearance and the lookups in the document. Those lookups go
 * through the measure to the score, so the chunk must be in a measure before they are called.
 */
#pragma once

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// A chord symbol in the score.
class CGuitarChordChunk : public CMeasureSimplePosChunk
{
public:
    explicit CGuitarChordChunk(int32_t id) : CMeasureSimplePosChunk(id, tags::GuitarChord, HeightAt(12)) {}

    const CGuitarChunkData& GetChord() const { return chord; }
    /// Returns 0 to follow the document, or else 1 + a setting::ChordAppearanceChoice.
    int32_t GetAppearance() const { return appearance; }
    // Replaces the chord and the appearance together without taking a transaction; ChangeWithUndo
    // is the variant that does.
    void SetChord(const CGuitarChunkData& newChord, int32_t newAppearance);
    int32_t GetAppearanceInForce() const; ///< A setting::ChordAppearanceChoice.
    CString BuildDocumentChordName() const;

    // Edits: Edits/SignEdits.cpp
    static CGuitarChordChunk& Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position,
                                     const CGuitarChunkData& chord, int32_t appearance = 0);
    void ChangeWithUndo(CEditTransaction& transaction, const CGuitarChunkData& newChord, int32_t newAppearance);
    // It is const: the chunk that is pasted from stays unchanged.
    CMeasureChunk* PasteInto(CEditTransaction& transaction, CMeasure& target, int32_t newPosition,
                             CPasteAssociationsMap& pasted) const override;
    bool DeleteWithUndo(CEditTransaction& transaction) override;

    // On the page: Drawing/GuitarChordDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    CGuitarChunkData chord;
    // 0 follows the document. It is written as a single byte, so values have to stay below 256.
    int32_t appearance = 0;
};

} // namespace vx

// Undoable edits of metronome marks, tempo words and rubato marks.

#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MarkOperations.h"

#include <algorithm>

namespace vx {

// Metronome marks

CTempoMarkChunk* CTempoMarkChunk::Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position)
{
    return static_cast<CTempoMarkChunk*>(InsertChunk(transaction, measure, tags::TempoMark, position));
}

void CTempoMarkChunk::ChangeWithUndo(CEditTransaction& transaction, int32_t unit, int32_t dots, int32_t beats)
{
    const EditLevel level(transaction, undo::TempoMarkProperties);
    transaction.Run<COpTempoMarkData>(*this,
                                      TempoMarkData{unit, dots, std::clamp(beats, 1, MostBeatsPerMinute), shown});
}

void CTempoMarkChunk::SetShownWithUndo(CEditTransaction& transaction, bool on)
{
    transaction.Run<COpTempoMarkData>(*this, TempoMarkData{beatUnit, beatDots, beatsPerMinute, on});
}

bool CTempoMarkChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::RemoveTempoMark);
    return CMeasureSimplePosChunk::DeleteWithUndo(transaction);
}

// Tempo words

void CTempoSymbolChunk::SetTempoValueWithUndo(CEditTransaction& transaction, int32_t quarters)
{
    transaction.Run<COpChangeTempo>(*this, std::clamp(quarters, 0, MostBeatsPerMinute));
}

// Rubato marks

CTempoRubatoChunk* CTempoRubatoChunk::Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position,
                                             int32_t permill)
{
    auto* mark = static_cast<CTempoRubatoChunk*>(InsertChunk(transaction, measure, tags::TempoRubato, position));
    if (mark != nullptr)
        mark->SetRubatoWithUndo(transaction, permill);
    return mark;
}

void CTempoRubatoChunk::SetRubatoWithUndo(CEditTransaction& transaction, int32_t permill)
{
    transaction.Run<COpTempoRubatoData>(*this, std::clamp(permill, -MostRubato, MostRubato));
}

} // namespace vx

// Undoable edits of trills.

#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MarkedSpannerOperations.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

void CTrillChunkData::ChangeTrillSpeed(CEditTransaction& transaction, uint16_t notesInQuarter)
{
    const EditLevel level(transaction, undo::TrillProperties);
    transaction.Run<COpTrillChangeValue>(*this, notesInQuarter);
}

void CTrillChunkData::ChangeTrillAccidental(CEditTransaction& transaction, uint8_t code)
{
    const EditLevel level(transaction, undo::ChangeTrillAccidental);
    transaction.Run<COpTrillChangeAccdt>(*this, code);
}

void CTrillChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    CLongChunkData::CopyAttributesWithUndo(transaction, source);
    // The cast is unchecked, so the source must be a trill too.
    const auto& model = static_cast<const CTrillChunkData&>(source);
    ChangeTrillSpeed(transaction, model.speed);
    ChangeTrillAccidental(transaction, model.accidental);
}

// Puts the trill at the event nearest to its start, then gives it the voice of a chord there. An
// incomplete trill, or one farther from the event than the nominal clearance, stays untouched.
void CTrillChunkData::SnapToNote(CEditTransaction& transaction)
{
    if (!IsComplete())
        return;
    CLongChunkEnd& start = *GetStartMarker();
    CMeasure& measure = *start.GetMeasure();
    const CVerticalEventChunk* event = measure.FindNearestVerticalEvent(start.GetPosition(), 0);
    if (event == nullptr || std::abs(event->GetPosition() - start.GetPosition()) > measure.GetNominalClearance())
        return;
    // Asked before the start moves, so that the move cannot change the answer.
    const bool hasLine = HasLine();
    // For an event at 500 the start goes to 499 and, without a line, the end to 501, so that the
    // two enclose just this event.
    start.SetPositionWithUndo(transaction, event->GetPosition() - 1);
    if (!hasLine)
        GetEndMarker()->SetPositionWithUndo(transaction, event->GetPosition() + 1);

    // It belongs to the outer chord on its side.
    const VoiceList<CStemChunk> stems = event->CollectStems();
    // Without a chord the trill has moved but keeps its voice.
    if (stems.empty())
        return;
    const auto isLower = [](const CStemChunk* a, const CStemChunk* b) {
        return a->GetTopNotePosition() < b->GetTopNotePosition();
    };
    const auto [lowest, highest] = std::minmax_element(stems.begin(), stems.end(), isLower);
    // Only a trill under the bottom note of the lowest chord goes to that one. Any other height,
    // even between two chords, means the highest.
    const bool isBelow = GetBasePitch() < (*lowest)->GetBottomNotePosition() * HeightOfStep;
    ChangeVoice(transaction, (isBelow ? *lowest : *highest)->GetVoice());
}

} // namespace vx

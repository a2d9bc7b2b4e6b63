// Dragging the handles of symbols. One step of the history is open from the press to the release.

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "UI/ScoreView/ScoreContext.h"

namespace vx {

namespace {

/// Another window may have drawn the handles last, at its own zoom.
void PlaceHandles(StaffLine& staffLine, ScoreDrawContext& context)
{
    staffLine.BuildHandles();
    // The conversions below depend on the current staff, so this comes before the loop.
    staffLine.MakeCurrent(context);
    for (PaintItem* handle : staffLine.GetHandles())
        handle->devicePoint = {context.DeviceX(handle->x), context.DeviceYOfFinePosition(handle->y)};
}

/// After bars or notes have moved under them.
void LayoutSpannerPieces(const SystemLine& line)
{
    // Reaches the spanners through their pieces in the measures of this line, so only those with a
    // piece here are laid out again.
    for (const auto& staffLine : line.GetStaffLines())
        for (const CMeasure* measure : staffLine->GetMeasures())
            for (const CLongChunk* piece : measure->GetPieces())
                piece->GetData().LayoutPieces();
}

/// The handle itself, or else the first one like it on an element of the same kind.
PaintItem* FindCounterpart(const StaffLine& staffLine, const HandleKey& key, RecordTag tag)
{
    // An exact match wins, so the dragged handle finds itself on its own staff line. Elsewhere
    // value, kind and tag must all agree, and a staff line without such a handle gives null.
    if (PaintItem* itself = staffLine.FindHandle(key))
        return itself;
    for (PaintItem* handle : staffLine.GetHandles())
        if (handle->value == key.value && handle->kind == key.kind && handle->GetChunk().tag == tag)
            return handle;
    return nullptr;
}

void DragInAllLines(const CPart& part, const PaintItem& model, CPoint target, CEditTransaction& transaction,
                    ScoreDrawContext& context)
{
    // Copied before the loop, because it rebuilds the handles of each staff line, the model's own
    // included.
    const HandleKey key = model.GetKey();
    const RecordTag tag = model.GetChunk().tag;
    for (SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines()) {
            staffLine->UpdateRect(context);
            staffLine->BuildHandles();
            if (PaintItem* handle = FindCounterpart(*staffLine, key, tag))
                handle->Drop(target.x, target.y, transaction);
        }
        // Waits until the handles on all staves of the line have been dropped, since any of them
        // may have moved what the spanners hang on.
        LayoutSpannerPieces(*line);
        line->ResetDisplayItems();
    }
}

} // namespace

void ScoreContext::BeginHandleDrag(const ViewPosition& position, bool inAllLines)
{
    ClearHotItem();
    // HandleNear is given a device position, so the handles need their places at this window's
    // zoom first.
    PlaceHandles(*currentStaffLine, drawContext);
    PaintItem* handle = currentStaffLine->HandleNear(position.device);
    // Nothing has been opened yet, so a press beside the handles leaves no empty step in the
    // history.
    if (handle == nullptr)
        return;
    // The key is kept and not the pointer, because DragHandle builds the handles anew at each move
    // and looks this one up again.
    shapeDragOrigin = handle->GetKey();
    handleHasMoved = false;
    // Emptied even when no note is dragged, so that pitches of an earlier drag are not used at the
    // end of this one.
    pitchesBeforeDrag = {};
    if (handle->GetChunk().tag == tags::Note) {
        for (CMeasure* measure : currentStaffLine->GetMeasures())
            pitchesBeforeDrag.Remember(measure->GetSystem());
    }
    drag = inAllLines ? Drag::HandleInAllLines : Drag::Handle;
    // FinishHandleDrag takes this highlight away again.
    if (const auto* piece = dynamic_cast<const CLongChunk*>(&handle->GetChunk()))
        piece->GetData().HighlightCovered(true);
    transaction.BeginOperation(undo::EditShape);
}

void ScoreContext::DragHandle(const ViewPosition& position)
{
    if (currentStaffLine != nullptr)
        currentStaffLine->BuildHandles();
    PaintItem* handle = currentStaffLine != nullptr ? currentStaffLine->FindHandle(shapeDragOrigin) : nullptr;
    // The handle may be gone after the rebuild; that, a lost staff line or playback ends the drag.
    if (handle == nullptr || IsPlaying())
        return EndDrag();

    drawContext.SetCurrentStaff(currentStaffLine);
    // The flags in the handle's own height go into the conversion, as does whether it moves
    // vertically.
    const int height = drawContext.FinePositionOfDeviceY(
        position.device.y, (handle->value & PaintItem::Vertically) != 0, handle->y & HeightFlags);
    if (drag == Drag::HandleInAllLines) {
        DragInAllLines(*currentPart, *handle, {position.logical.x, height}, transaction, drawContext);
    }
    else {
        const auto* note = dynamic_cast<const CNoteChunk*>(&handle->GetChunk());
        const int32_t from = note == nullptr ? 0 : note->GetPosition();
        handle->Drop(position.logical.x, height, transaction);
        // The note sounds only when the drop has changed its position, not at each move of the
        // mouse.
        if (note != nullptr && note->GetPosition() != from)
            PlayPreview(*note);
        LayoutSpannerPieces(*currentSystemLine);
    }
    // Lets FinishHandleDrag tell a real drag from a mere press, after which accidentals and voices
    // are left alone.
    handleHasMoved = true;
    RelayoutPageLines();
    NotifyViews();
}

/// Notes that have changed places may continue other voices now, and have taken their accidentals along.
void ScoreContext::FinishHandleDrag()
{
    // Comes before the early return, so that a press without a move loses its highlight too.
    currentPart->UnhighlightAll();
    if (currentStaffLine == nullptr || !handleHasMoved)
        return;
    pitchesBeforeDrag.WriteAccidentals(transaction);
    for (CMeasure* measure : currentStaffLine->GetMeasures())
        measure->UpdateVoices(transaction);
}

} // namespace vx

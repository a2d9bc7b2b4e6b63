/*
 * Moves symbols by their handles, from the press through each move to the release. Begin finds the
 * handle, opens an undo step and records what the move may disturb; MoveTo drops the handle at the
 * new position, on one line or on each line of the part, and lays the page out again; Finish then
 * repairs accidentals, voices and signs. Since layout replaces the handles, only a key is kept
 * between calls and the handle is looked up afresh each time. Finish has to run before the step is
 * closed, which is left to the caller.
 */
#include "UI/ScoreView/HandleDrag.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Drawing/PrintedHeights.h"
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
    staffLine.MakeCurrent(context);
    for (PaintItem* handle : staffLine.GetHandles()) {
        // Held while the point is converted. MoveTo does the same for the way back, so both
        // directions use the heights of the same chunk.
        const PrintedHeights heights(context, handle->GetChunk());
        handle->devicePoint = {context.DeviceX(handle->x), context.DeviceYOfFinePosition(handle->y)};
    }
}

/// After bars or notes have moved under them.
void LayoutSpannerPieces(const SystemLine& line)
{
    for (const auto& staffLine : line.GetStaffLines())
        for (const CMeasure* measure : staffLine->GetMeasures())
            for (const CLongChunk* piece : measure->GetPieces())
                piece->GetData().LayoutPieces();
}

/// The handle itself, or else the first one like it on an element of the same kind.
PaintItem* FindCounterpart(const StaffLine& staffLine, const HandleKey& key, RecordTag tag)
{
    // On the line being dragged the key finds the very handle. On other lines it names no chunk,
    // so value, kind and tag have to match instead.
    if (PaintItem* itself = staffLine.FindHandle(key))
        return itself;
    for (PaintItem* handle : staffLine.GetHandles())
        if (handle->value == key.value && handle->kind == key.kind && handle->GetChunk().tag == tag)
            return handle;
    return nullptr;
}

/// Notes may, and the corners at the open end of a hairpin.
bool MayReachSigns(const PaintItem& handle)
{
    // Null for a note, but used only once the tag has shown the chunk to be a hairpin piece.
    const auto* piece = dynamic_cast<const CLongChunk*>(&handle.GetChunk());
    return handle.GetChunk().tag == tags::Note ||
           (handle.GetChunk().tag == PieceTag(tags::Hairpin) && handle.y != piece->GetData().GetBasePitch());
}

void DragInAllLines(const CPart& part, const PaintItem& model, CPoint target, CEditTransaction& transaction,
                    ScoreDrawContext& context)
{
    // Copied before the loop, because rebuilding the handles may replace the item that model
    // refers to.
    const HandleKey key = model.GetKey();
    const RecordTag tag = model.GetChunk().tag;
    for (SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines()) {
            staffLine->UpdateRect(context);
            staffLine->BuildHandles();
            if (PaintItem* handle = FindCounterpart(*staffLine, key, tag))
                handle->Drop(target.x, target.y, transaction);
        }
        LayoutSpannerPieces(*line);
        line->ResetDisplayItems();
    }
}

} // namespace

bool HandleDrag::HasHandleAt(StaffLine& staffLine, const ViewPosition& position) const
{
    PlaceHandles(staffLine, context.GetDrawContext());
    return staffLine.HandleNear(position.device) != nullptr;
}

// Without a handle near the position it returns before any step is opened, so the caller has
// nothing to close. The records of the previous drag are cleared here too, since Finish leaves
// them when nothing has moved.
bool HandleDrag::Begin(const ViewPosition& position, bool draggedInAllLines)
{
    context.ClearHotItem();
    StaffLine& staffLine = *context.GetCurrentStaffLine();
    PlaceHandles(staffLine, context.GetDrawContext());
    PaintItem* handle = staffLine.HandleNear(position.device);
    if (handle == nullptr)
        return false;
    handleKey = handle->GetKey();
    inAllLines = draggedInAllLines;
    hasMoved = false;
    pitchesBefore = {};
    signs.reset();
    signsOfBars.reset();
    notesOfSigns.reset();
    const bool isNote = handle->GetChunk().tag == tags::Note;
    if (isNote) {
        // Remembers whole bars and not just this staff, because a note can be dragged across to a
        // neighbouring staff.
        for (CMeasure* measure : staffLine.GetMeasures())
            pitchesBefore.Remember(measure->GetSystem());
    }
    if (const auto* piece = dynamic_cast<const CLongChunk*>(&handle->GetChunk()))
        piece->GetData().HighlightCovered(true);
    context.GetTransaction().BeginOperation(undo::EditShape);
    if (handle->GetChunk().tag == tags::Barline) {
        signsOfBars.emplace(context.GetActivePart());
        notesOfSigns.emplace(context.GetScore());
    }
    // For a note or an open hairpin end, the signs are recorded before the first move, for Finish
    // to rearrange.
    if (MayReachSigns(*handle)) {
        signs.emplace(context.GetActivePart());
        context.KeepInStep();
    }
    return true;
}

/// Returns the flags of the neighbouring staves that the player of this one has, too.
static int32_t FindOtherHands(const StaffLine& staffLine)
{
    const auto& lines = staffLine.GetSystemLine().GetStaffLines();
    // For the lower of two staves in a grand staff the index is 1: neighbour 0 gives
    // PositionOnStaffAbove, and neighbour 2 doesn't exist and gives 0.
    const int index = staffLine.GetSystemLine().IndexOfStaffLine(staffLine);
    const auto flagOf = [&](int neighbour, int32_t flag) {
        const bool isThere = neighbour >= 0 && neighbour < static_cast<int>(lines.size());
        return isThere && lines[static_cast<size_t>(neighbour)]->GetStaff().IsInGrandStaffWith(staffLine.GetStaff())
                   ? flag
                   : 0;
    };
    return flagOf(index - 1, PositionOnStaffAbove) | flagOf(index + 1, PositionOnStaffBelow);
}

bool HandleDrag::MoveTo(const ViewPosition& position)
{
    StaffLine* staffLine = context.GetCurrentStaffLine();
    if (staffLine != nullptr)
        staffLine->BuildHandles();
    PaintItem* handle = staffLine != nullptr ? staffLine->FindHandle(handleKey) : nullptr;
    // The handle may have gone with the last layout, and nothing is moved during playback.
    if (handle == nullptr || context.IsPlaying())
        return false;

    ScoreDrawContext& drawContext = context.GetDrawContext();
    CEditTransaction& transaction = context.GetTransaction();
    drawContext.SetCurrentStaff(staffLine);
    // Worked out in a lambda so that the printed heights are released before the handle is
    // dropped. Notes may reach into the staves of the same player; other handles keep the height
    // flags they had.
    const int height = [&] {
        const PrintedHeights heights(drawContext, handle->GetChunk());
        if (handle->GetChunk().tag == tags::Note)
            return drawContext.HeightOfDraggedHead(position.device.y, handle->y, FindOtherHands(*staffLine));
        return drawContext.FinePositionOfDeviceY(position.device.y, (handle->value & PaintItem::Vertically) != 0,
                                                 handle->y & HeightFlags);
    }();
    if (inAllLines) {
        DragInAllLines(context.GetActivePart(), *handle, {position.logical.x, height}, transaction, drawContext);
    }
    else {
        const auto* note = dynamic_cast<const CNoteChunk*>(&handle->GetChunk());
        const int32_t from = note == nullptr ? 0 : note->GetPosition();
        handle->Drop(position.logical.x, height, transaction);
        // Sounds only when the pitch position has changed, so a sideways drag stays silent.
        if (note != nullptr && note->GetPosition() != from)
            context.PlayPreview(*note);
        LayoutSpannerPieces(context.GetCurrentSystemLine());
    }
    hasMoved = true;
    // The handle and the note must not be used after this, as the layout makes new handles.
    context.RelayoutPageLines();
    context.NotifyViews();
    return true;
}

/// Notes that have changed places may continue other voices now, and have taken their accidentals along.
void HandleDrag::Finish()
{
    // Comes before the early return, so that a press without a move also clears the highlight set
    // by Begin.
    context.GetActivePart().UnhighlightAll();
    const StaffLine* staffLine = context.GetCurrentStaffLine();
    if (staffLine == nullptr || !hasMoved)
        return;
    // Has no pitches to restore unless a note was dragged, as Begin fills it only then.
    pitchesBefore.WriteAccidentals(context.GetTransaction());
    for (CMeasure* measure : staffLine->GetMeasures()) {
        measure->UpdateVoices(context.GetTransaction());
        if (auto* text = dynamic_cast<CTextChunk*>(measure->FindChunkById(handleKey.chunkId)))
            text->SettleOnStaff(context.GetTransaction());
    }
    // Begin fills both records together, so testing one is enough.
    if (signsOfBars) {
        signsOfBars->PutBack(context.GetTransaction(), context.GetActivePart());
        notesOfSigns->Keep(context.GetTransaction(), context.GetScore());
    }
    signsOfBars.reset();
    notesOfSigns.reset();
    // Comes last, when notes, voices and texts have reached their final places.
    if (signs)
        signs->RunNearby(context.GetTransaction());
    signs.reset();
}

} // namespace vx

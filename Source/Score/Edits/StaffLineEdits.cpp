// Undoable edits of one staff in one line, and the dragging of its handles.

#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Edits/MeasureStructureEdits.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"

#include <set>

namespace vx {

namespace {

void SetParamOfAll(CEditTransaction& transaction, const std::vector<CMeasure*>& measures, CMeasure::Param param,
                   int32_t value)
{
    for (CMeasure* measure : measures)
        measure->SetParamWithUndo(transaction, param, value);
}

/// The next staff below that is no ossia, or else the next one above. Null when the line has no other.
const StaffLine* FindHeirOfTexts(const StaffLine& going)
{
    // Overwritten by each staff that is passed, so at the end it is the nearest one above. This
    // relies on the staff lines being in order from the top. If the last of staves 0, 1 and 2
    // goes, its heir is 1.
    const StaffLine* above = nullptr;
    for (const auto& staffLine : going.GetSystemLine().GetStaffLines()) {
        if (staffLine->IsOssia() || staffLine.get() == &going)
            continue;
        if (staffLine->GetStaffIndex() > going.GetStaffIndex())
            return staffLine.get();
        above = staffLine.get();
    }
    return above;
}

CLongChunkData* SpannerOf(CChunk& chunk)
{
    // The cast tells the pieces of spanners from other chunks, for which callers get null and have
    // no highlighting to change.
    const auto* piece = dynamic_cast<CLongChunk*>(&chunk);
    return piece == nullptr ? nullptr : &piece->GetData();
}

} // namespace

void StaffLine::SetSpaceAboveWithUndo(CEditTransaction& transaction, int32_t space)
{
    SetParamOfAll(transaction, measures, CMeasure::SpaceAbove, space);
}

void StaffLine::SetSpaceBelowWithUndo(CEditTransaction& transaction, int32_t space)
{
    SetParamOfAll(transaction, measures, CMeasure::SpaceBelow, space);
}

void StaffLine::DeleteStaffWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteStaff);
    // Texts move before the staff is cleared, or they would be cleared with it. Measures are
    // paired by their place in the line, so both staff lines must hold the same bars. Without an
    // heir the texts are not moved.
    if (const StaffLine* heir = FindHeirOfTexts(*this)) {
        for (size_t i = 0; i < measures.size(); ++i)
            MoveTextsTo(transaction, *measures[i], *heir->measures[i]);
    }
    line.ClearStaffWithUndo(transaction, GetStaffIndex(), false);
}

void StaffLine::TransposeSelectedWithUndo(CEditTransaction& transaction, int steps, int staves)
{
    // A beam is usually reached through several of its stems. The set holds it once, and it is
    // fitted after the loop, when all stems have their new positions.
    std::set<CBeamChunkData*> beams;
    for (const CMeasure* measure : measures) {
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            event->TransposeSelected(transaction, steps, staves);
            for (const CStemChunk* stem : event->CollectStems()) {
                if (stem->IsSelected() && stem->HasBeam())
                    beams.insert(stem->GetBeam());
            }
        }
    }
    for (CBeamChunkData* beam : beams)
        beam->FitToStems(transaction);
}

// Dragging

void StaffLine::DragHandles(const PaintItem& model, int32_t dx, int32_t dy, CEditTransaction& transaction)
{
    // An element that moves may take handles out of the list.
    std::vector<HandleKey> keys;
    for (const PaintItem* handle : handles) {
        // Only handles of selected elements that have the same kind and value as the dragged one
        // go along.
        if (handle->kind == model.kind && handle->value == model.value && handle->GetChunk().GetSelectionState())
            keys.push_back(handle->GetKey());
    }
    for (const HandleKey& key : keys) {
        // A key may find no handle any more, as an earlier drag in this loop can have removed it.
        // DragTo expects the left edge of the line in its x: with the edge at 100, a handle at 40
        // and a dx of 5 it gets 145.
        if (PaintItem* handle = FindHandle(key))
            handle->DragTo(rect.left + handle->x + dx, handle->y + dy, transaction);
    }
}

void PaintItem::DragTo(int32_t toX, int32_t toY, CEditTransaction& transaction)
{
    const StaffLine& line = GetStaffLine();
    int32_t elementX = toX - line.GetRect().left;
    if (!dragsAlongLine) {
        // A chunk of a measure is placed relative to its own measure, even when the pointer is
        // over another one. Others take the measure at toX. Without a measure nothing is changed.
        const StaffLine::MeasureHit hit = chunk->IsMeasureChunk()
                                              ? line.XInMeasure(*static_cast<CMeasureChunk*>(chunk)->GetMeasure(), toX)
                                              : line.MeasureAt(toX, false);
        if (hit.measure == nullptr)
            return;
        elementX = hit.x;
    }

    // A spanner that moves may lose this piece, and this handle with it.
    CLongChunkData* spanner = SpannerOf(*chunk);
    if (spanner != nullptr)
        spanner->HighlightCovered(false);
    // The twin has to be found before the element moves, and it follows afterwards.
    const HiddenTwin twin(*chunk);
    // A copy of the handle is passed, as this one may not outlive the call. From here on only
    // local variables may be used, not members.
    chunk->DragTo(PaintItem(*this), elementX, toY, transaction);
    twin.Follow(transaction);
    if (spanner != nullptr)
        spanner->HighlightCovered(true);
}

void PaintItem::Drop(int32_t toX, int32_t toY, CEditTransaction& transaction)
{
    StaffLine& line = GetStaffLine();
    // The target point is turned into a distance for all selected handles. With the line's edge at
    // 100 and this handle at 40, a drop at 160 moves each of them by 20. An element that is not
    // selected moves alone.
    if (chunk->GetSelectionState())
        line.DragHandles(*this, toX - line.GetRect().left - x, toY - y, transaction);
    else
        DragTo(toX, toY, transaction);
}

void PaintItem::EndDrag()
{
    if (CLongChunkData* spanner = SpannerOf(*chunk))
        spanner->HighlightCovered(true);
}

} // namespace vx

#include "UI/ScoreView/ControllerCurves.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ScoreContext.h"

#include <algorithm>

namespace vx {

namespace {

bool IsInTempoBand(int32_t height)
{
    constexpr int32_t Most = CTempoRubatoChunk::MostRubato;
    return CTempoRubatoChunk::HeightFromRubato(-Most) <= height && height <= CTempoRubatoChunk::HeightFromRubato(Most);
}

void InsertTempoValue(CEditTransaction& transaction, CMeasure& measure, int32_t position, int32_t height)
{
    measure.SetVisibleWithUndo(transaction, true);
    if (auto* value =
            CTempoRubatoChunk::Insert(transaction, measure, position, CTempoRubatoChunk::RubatoFromHeight(height)))
        value->SetHiddenWithUndo(transaction, true);
}

/// Each note that the stroke passes gets a value in the place of those that were there. Returns whether any did.
bool ApplyTempoStroke(CEditTransaction& transaction, const StaffLine& staffLine, int fromX, int height, int toX)
{
    bool changed = false;
    int barX = 0;
    const auto isPassed = [&](const CMeasureChunk& chunk) {
        const int x = barX + chunk.GetLinearX();
        return (fromX < x && x <= toX) || (toX <= x && x < fromX);
    };
    for (CMeasure* measure : staffLine.GetMeasures()) {
        const size_t before = measure->GetChunks().size();
        measure->DeleteChunksIf(
            transaction, [&](const CMeasureChunk& chunk) { return chunk.tag == tags::TempoRubato && isPassed(chunk); });
        changed |= measure->GetChunks().size() != before;
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            if (isPassed(*event)) {
                InsertTempoValue(transaction, *measure, event->GetPosition(), height);
                changed = true;
            }
        }
        barX += measure->GetSystemWidth();
    }
    return changed;
}

} // namespace

void ControllerCurves::Toggle(Kind which)
{
    if (which == kind && look == Look::Lines)
        Show(which, Look::Invisible);
    else if (which == kind || look == Look::Invisible)
        Show(which, Look::Lines);
    else
        Show(which, look);
}

void ControllerCurves::Show(Kind newKind, Look newLook)
{
    const bool wasInFront = look >= Look::Filled, isInFront = newLook >= Look::Filled;
    const bool showedVelocities = GetShown() == Kind::Velocity;
    kind = newKind;
    look = newLook;

    // While the curves are in front, the mouse has no tool but the pencil for them.
    if (isInFront && !wasInFront) {
        Palette().RecordRecent();
        toolBefore = Palette().TakeSnapshot();
        Palette().SetTool(0);
        Palette().ClearSelection(true);
    }
    else if (wasInFront && !isInFront) {
        Palette().RestoreSnapshot(toolBefore);
    }
    // Hidden notes are played too, so their velocities can be edited.
    if (showedVelocities != (GetShown() == Kind::Velocity))
        Palette().SetModeBits(editmode::Hidden, showedVelocities ? 0 : editmode::Hidden);
    context.NotifyViews();
}

bool ControllerCurves::BeginStroke(const ViewPosition& position)
{
    const StaffLine* staffLine = context.GetCurrentStaffLine();
    CEditTransaction& transaction = context.GetTransaction();
    if (context.IsPlaying() || (kind == Kind::Tempo && staffLine != context.GetCurrentSystemLine().FirstVisibleStaff()))
        return false;
    strokeEnd = position;
    transaction.BeginOperation(kind == Kind::Velocity ? undo::ChangeVelocity : undo::EditTempo);
    if (kind == Kind::Velocity)
        return true;

    const int32_t height = context.HeightUnder(position);
    const StaffLine::MeasureHit hit = staffLine->MeasureAt(position.logical.x, false);
    const int32_t place = hit.measure != nullptr ? hit.measure->PositionOfX(hit.x) : 0;
    if (IsInTempoBand(height) && place > 0 && place < MeasureWidth)
        InsertTempoValue(transaction, *hit.measure, place, height);
    return true;
}

bool ControllerCurves::ContinueStroke(const ViewPosition& position)
{
    StaffLine* staffLine = context.GetCurrentStaffLine();
    if (staffLine == nullptr || context.IsPlaying())
        return false;
    CEditTransaction& transaction = context.GetTransaction();
    const int fromX = strokeEnd.logical.x - staffLine->GetRect().left;
    const int toX = position.logical.x - staffLine->GetRect().left;
    const int fromHeight = context.HeightUnder(strokeEnd);
    const bool changed =
        kind == Kind::Velocity
            ? staffLine->SetVelocitiesAlongLine(transaction, fromX, fromHeight, toX, context.HeightUnder(position))
            : ApplyTempoStroke(transaction, *staffLine, fromX, fromHeight, std::max(toX, 0));
    strokeEnd = position;
    if (changed)
        context.NotifyViews();
    return true;
}

} // namespace vx

// The curves of velocity and tempo over the staves, and the strokes of the mouse that redraw them.

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Edits/ScorePass.h"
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

// The band reaches from the height of -MostRubato to that of MostRubato, both ends included, so
// heights are taken to grow with the rubato.
bool IsInTempoBand(int32_t height)
{
    constexpr int32_t Most = CTempoRubatoChunk::MostRubato;
    return CTempoRubatoChunk::HeightFromRubato(-Most) <= height && height <= CTempoRubatoChunk::HeightFromRubato(Most);
}

// Insert may return null, and then only the visibility of the measure has been touched. Both
// changes go through the caller's transaction, so they belong to the step of the history that is
// open there.
void InsertTempoValue(CEditTransaction& transaction, CMeasure& measure, int32_t position, int32_t height)
{
    measure.SetVisibleWithUndo(transaction, true);
    if (auto* value =
            CTempoRubatoChunk::Insert(transaction, measure, position, CTempoRubatoChunk::RubatoFromHeight(height)))
        value->SetHiddenWithUndo(transaction, true);
}

} // namespace

// What is shown

ScoreContext::Controller ScoreContext::GetShownController() const
{
    // Hiding leaves the chosen controller in its field, so the same curve can come back later;
    // callers that ask what is on the screen need this method and not the field.
    return controllersView == ControllersView::Invisible ? Controller::None : controller;
}

void ScoreContext::SetControllersView(ControllersView kind) { ShowController(controller, kind); }

void ScoreContext::ToggleController(Controller which)
{
    // Velocity shown as lines and toggled again becomes invisible. Velocity shown filled goes back
    // to lines. Tempo toggled while velocity is filled takes over the filled view.
    if (which == controller && controllersView == ControllersView::Lines)
        ShowController(which, ControllersView::Invisible);
    else if (which == controller || controllersView == ControllersView::Invisible)
        ShowController(which, ControllersView::Lines);
    else
        ShowController(which, controllersView);
}

void ScoreContext::ShowController(Controller which, ControllersView kind)
{
    // The comparison relies on the order of the enumeration: Filled and whatever follows it count
    // as in front.
    const bool wasInFront = controllersView >= ControllersView::Filled, isInFront = kind >= ControllersView::Filled;
    // Has to be read before the fields change. Compared with the new state below, it limits the
    // change of the Hidden bit to the moments when velocities appear or vanish.
    const bool showedVelocities = GetShownController() == Controller::Velocity;
    controller = which;
    controllersView = kind;

    // While the curves are in front, the mouse has no tool but the pencil for them.
    if (isInFront && !wasInFront) {
        // The snapshot must come before the tool and the selection are cleared, or the emptied
        // palette would be restored later. A change between two views in front takes neither
        // branch, so the first snapshot stays valid.
        palette.RecordRecent();
        toolBeforeControllers = palette.TakeSnapshot();
        palette.SetTool(0);
        palette.ClearSelection(true);
    }
    else if (wasInFront && !isInFront) {
        palette.RestoreSnapshot(toolBeforeControllers);
    }
    // Hidden notes are played too, so their velocities can be edited.
    if (showedVelocities != (GetShownController() == Controller::Velocity))
        palette.SetModeBits(editmode::Hidden, showedVelocities ? 0 : editmode::Hidden);
    NotifyViews();
}

void ScoreContext::ResetVelocityControllers()
{
    // The level lasts to the end of the method, so whatever the pass changes falls within it.
    const EditLevel step(transaction, undo::ChangeVelocity);
    ScorePass(transaction, score).ResetVelocities();
}

void ScoreContext::ResetTempoControllers()
{
    const EditLevel step(transaction, undo::EditTempo);
    ScorePass(transaction, score).RemoveRubatos();
}

// Strokes. One step of the history is open from the press to the release.

void ScoreContext::BeginStroke(const ViewPosition& position)
{
    if (IsPlaying())
        return;
    // A press alone changes no velocity; the first values are written when the mouse moves on.
    if (controller == Controller::Velocity) {
        drag = Drag::VelocityStroke;
        return transaction.BeginOperation(undo::ChangeVelocity);
    }
    // Tempo is drawn over the first visible staff only. Leaving here opens no operation and starts
    // no drag.
    if (currentStaffLine != currentSystemLine->FirstVisibleStaff())
        return;
    drag = Drag::TempoStroke;
    transaction.BeginOperation(undo::EditTempo);

    const int32_t height = HeightUnder(position);
    const StaffLine::MeasureHit hit = currentStaffLine->MeasureAt(position.logical.x, false);
    // Without a measure the place is 0, which fails the test below, so the pointer is followed
    // only when it is set.
    const int32_t place = hit.measure != nullptr ? hit.measure->PositionOfX(hit.x) : 0;
    if (IsInTempoBand(height) && place > 0 && place < MeasureWidth)
        InsertTempoValue(transaction, *hit.measure, place, height);
}

void ScoreContext::ContinueStroke(const ViewPosition& position)
{
    if (currentStaffLine == nullptr || IsPlaying())
        return EndDrag();
    // Both ends are counted from the left edge of the staff line, as the sums of measure widths in
    // ApplyTempoStroke are.
    const int fromX = pressPoint.logical.x - currentStaffLine->GetRect().left;
    const int toX = position.logical.x - currentStaffLine->GetRect().left;
    const int fromHeight = HeightUnder(pressPoint);
    const bool changed =
        drag == Drag::VelocityStroke
            ? currentStaffLine->SetVelocitiesAlongLine(transaction, fromX, fromHeight, toX, HeightUnder(position))
            : ApplyTempoStroke(fromX, fromHeight, std::max(toX, 0));
    // The next call starts where this one ended, so every move handles only its own piece of the
    // stroke.
    pressPoint = position;
    if (changed)
        NotifyViews();
}

/// Each note that the stroke passes gets a value in the place of those that were there.
bool ScoreContext::ApplyTempoStroke(int fromX, int height, int toX)
{
    bool changed = false;
    int barX = 0;
    // The start is left out and the end included, so joined pieces do not treat a note twice: of
    // 10 to 30 and 30 to 50, a note at 30 belongs to the first. The lambda reads barX by reference
    // and follows it from bar to bar.
    const auto isPassed = [&](const CMeasureChunk& chunk) {
        const int x = barX + chunk.GetLinearX();
        return (fromX < x && x <= toX) || (toX <= x && x < fromX);
    };
    for (CMeasure* measure : currentStaffLine->GetMeasures()) {
        // The number of chunks before and after tells whether old values were removed. Removal
        // comes first, so that it cannot take the new values with it.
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

} // namespace vx

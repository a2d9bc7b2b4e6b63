// What a press, a move and a release of the mouse do with each tool.

#include "Framework/Windows/WindowConstants.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/StemSide.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceChange.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ControllerCurves.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/Editing/SpannerTool.h"
#include "UI/ScoreView/Editing/ToolClicks.h"
#include "UI/ScoreView/HandleDrag.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/TextEditor.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

// Turns presses, moves and releases of the mouse into edits, selections and zooms, according to
// the mode of the palette. A press closes what was left open, finds the staff and the item under
// the pointer, and then lets the tool work there. What goes on until the release is kept in the
// drag state, and in a selection rectangle while a rubber band is drawn. Edits go through one
// shared transaction, and the layout is refreshed after them.
constexpr double ZoomOutStep = 0.7071067811865475; // two of them halve the size

bool HoldsControl(uint32_t keys) { return (keys & (held::Control | held::Meta)) != 0; }

/// With Control alone, a click takes the symbol under the mouse as the next tool.
bool Picks(uint32_t keys) { return HoldsControl(keys) && (keys & held::Shift) == 0; }

/// So that all four sides of the rubber band stay in sight.
CPoint KeepInside(CPoint pixel, const CRect& window)
{
    // The lower bound is applied last, so it wins in a window too small for both. In a window from
    // 0 to 800, an x of 900 becomes 798 and an x of -5 becomes 1.
    return {std::max(std::min(pixel.x, window.right - 2), window.left + 1),
            std::max(std::min(pixel.y, window.bottom - 2), window.top + 1)};
}

} // namespace

// The left button

void ScoreContext::OnLeftButtonDown(CPoint pixel, uint32_t keys)
{
    typing->LetKeysRunCommands();
    // A press that the open editor takes goes no further, so it changes neither the staff nor the
    // hot item.
    if (typing->IsEditingText() && typing->PressInEditor(pixel, (keys & held::Shift) != 0))
        return;
    EndDrag();
    typing->EndFret();
    if (palette.HasMode(editmode::Insert) && palette.IsActive(commands::PaletteText))
        typing->End(); // The text stands there now, and the next one may follow it in its row.
    const ViewPosition position = PositionAt(pixel);
    // This must come before the tools, since it sets the current staff and the hot item that they
    // work on.
    FollowMouse(position, keys);
    if (palette.HasMode(editmode::Zoom))
        return BeginBand(Drag::ZoomIn, position);
    if (palette.HasMode(editmode::Hand) || currentStaffLine == nullptr || IsPrintPreview())
        return;

    // While the curves are shown, a press can only draw on them, and no tool runs.
    if (curves->AreShown())
        drag = curves->BeginStroke(position) ? Drag::Stroke : Drag::None;
    else if (Picks(keys))
        PickToolAtClick(*this, position);
    else
        UseTool(position, keys);
    NotifyViews();
}

bool ScoreContext::WaitsForMusic()
{
    if (IsPlaying())
        view.ShowMessage(QObject::tr("Pause the music before you change it"));
    return IsPlaying();
}

void ScoreContext::UseTool(const ViewPosition& position, uint32_t keys)
{
    // Selecting changes no music, so it is handled before the check for playback and also works
    // while the music plays.
    if (palette.HasMode(editmode::Select))
        return BeginBand(Drag::SelectItems, position);
    if (WaitsForMusic())
        return;
    if (palette.HasMode(editmode::Insert))
        InsertAtClick(*this, position, true);
    else if (palette.HasMode(editmode::Delete))
        EraseAtClick(*this, position);
    else if (palette.HasMode(editmode::PasteInsert | editmode::PasteReplace))
        PasteAtClick(*this, position, palette.HasMode(editmode::PasteReplace));
    else if (palette.HasMode(editmode::Properties))
        EditPropertiesAtClick(*this, position);
    else if (palette.HasMode(editmode::Shapes))
        drag = handleDrag->Begin(position, HoldsControl(keys)) ? Drag::Handle : Drag::None;
    else if (palette.HasMode(editmode::ChangeVoice))
        ChangeVoiceOfHotItem();
}

void ScoreContext::ChangeVoiceOfHotItem()
{
    const HitItem* item = GetHotItem();
    if (item == nullptr)
        return view.ShowMessage(QObject::tr("Click a note, or select several and choose their voice then"));
    // The current voice counts from 1 and the voice of a chunk from 0, so voice 2 is passed on as
    // 1. A number above the last voice changes nothing.
    if (!item->IsCommandEnabled(palette.GetToolQuery()) || currentVoice > CStaff::VoiceCount)
        return;
    {
        const EditLevel step(transaction, undo::ChangeVoice);
        if (auto* stemOrRest = dynamic_cast<CDurationChunk*>(&item->GetChunk())) {
            // A chord or rest that is in the voice already is left alone, so the message appears
            // only when a move was refused.
            const bool isThere = stemOrRest->GetVoice() == currentVoice - 1;
            if (!isThere && !MoveToVoiceWithUndo(transaction, *stemOrRest, currentVoice - 1))
                view.ShowMessage(QObject::tr("That voice has notes of another length there"));
        }
        else
            item->GetChunk().ChangeVoice(transaction, currentVoice - 1);
    }
    RefreshIfChanged();
}

void ScoreContext::OnLeftButtonUp(CPoint)
{
    switch (drag) {
    case Drag::SelectItems:
        CommitPendingSelection();
        return NotifyViews();
    case Drag::RangeSymbol:
        // The framed staff becomes the current one before the selection is committed and the
        // spanner applied to it.
        if (selectionRect && currentStaffLine != nullptr)
            SetCurrentStaffLine(FindFramedStaff());
        spannerTool->Apply(CommitPendingSelection());
        ClearSelection(true);
        return NotifyViews();
    case Drag::ZoomIn: {
        // Copied first, so that the zoom does not depend on the band once the selection is
        // cleared.
        const CSelectionRect band = *selectionRect;
        ClearSelection(false);
        return view.ZoomToFit(band.GetStart(), band.GetEnd(), false);
    }
    default:
        return EndDrag();
    }
}

// The right button

void ScoreContext::OnRightButtonDown(CPoint pixel, uint32_t)
{
    if (IsDragging() || typing->IsEditingText())
        return;
    typing->LetKeysRunCommands();
    const ViewPosition position = PositionAt(pixel);
    // No keys are passed on, so Control does not make the right button pick a tool.
    FollowMouse(position, 0);
    if (palette.HasMode(editmode::Zoom))
        drag = Drag::ZoomOut;
    if (palette.HasMode(editmode::ViewingTools) || currentStaffLine == nullptr || curves->AreShown() ||
        IsPrintPreview())
        return;

    if (palette.HasMode(editmode::Select))
        BeginBand(Drag::SelectMeasures, position);
    else if (palette.HasMode(editmode::Insert) && !WaitsForMusic())
        InsertAtClick(*this, position, false);
    NotifyViews();
}

void ScoreContext::OnRightButtonUp(CPoint pixel)
{
    if (typing->IsEditingText()) {
        typing->ChooseStyle(pixel);
    }
    else if (drag == Drag::ZoomOut) {
        drag = Drag::None;
        view.ZoomByFactor(PositionAt(pixel).logical, ZoomOutStep);
    }
    else if (drag == Drag::SelectItems || drag == Drag::SelectMeasures) {
        // Releasing the right button while the left one draws a band also turns that band into a
        // selection of measures.
        drag = Drag::SelectMeasures;
        CommitPendingSelection();
        NotifyViews();
    }
}

// Moving

void ScoreContext::OnMouseMove(CPoint pixel, uint32_t keys)
{
    if (CTextEditor* editor = typing->GetEditor())
        return editor->MouseMove(pixel, (keys & held::LeftButton) != 0);
    if ((keys & (held::LeftButton | held::RightButton)) == 0)
        EndDrag(); // another window has taken the release

    const ViewPosition position = PositionAt(pixel);
    // Asked before the kind of drag, so one branch moves the band whatever it is for.
    if (selectionRect) {
        selectionRect->Update(PositionAt(KeepInside(pixel, view.GetVisibleCanvas())));
        bandPicks = HoldsControl(keys);
        view.Invalidate();
    }
    else if (drag == Drag::Handle || drag == Drag::Stroke) {
        // When the handle or the curve cannot go on, the drag ends at once, and the later release
        // finds nothing left to end.
        const bool goesOn = drag == Drag::Handle ? handleDrag->MoveTo(position) : curves->ContinueStroke(position);
        if (!goesOn)
            EndDrag();
    }
    else if (drag == Drag::None) {
        FollowMouse(position, keys);
    }
    // Comes last because following the mouse may change the current page, from whose origin the
    // position is measured.
    view.ShowCursorPosition(position.logical - GetPageOrigin());
}

void ScoreContext::FollowMouse(const ViewPosition& position, uint32_t keys)
{
    TrackMouse(position, Picks(keys));
    UpdateNoteCursor(position.device);
    if (currentStaffLine != nullptr && !palette.HasMode(editmode::ViewingTools)) {
        // The reversed mode flips the result: where the height calls for a stem down, it gives one
        // up.
        const bool stemDown = CallsForStemDown(NotePositionUnder(position)) != palette.HasMode(editmode::StemsReversed);
        palette.SetModeBits(editmode::StemDown, stemDown ? editmode::StemDown : 0);
    }
}

void ScoreContext::OnMouseLeave()
{
    ClearHotItem();
    HideNoteCursor();
}

void ScoreContext::EndDrag()
{
    if (selectionRect)
        ClearSelection(false);
    // The state is reset before anything else is told, so a nested call finds no drag and returns
    // early.
    const Drag ended = std::exchange(drag, Drag::None);
    if (ended == Drag::None || ended == Drag::ZoomOut)
        return;
    if (ended == Drag::Handle)
        handleDrag->Finish();
    transaction.EndOperation();
    RefreshIfChanged();
    NotifyViews();
}

bool ScoreContext::CancelDrag()
{
    // Only a handle or a stroke can be taken back. Anything else is merely ended, and false tells
    // the caller that nothing was undone.
    if (drag != Drag::Handle && drag != Drag::Stroke) {
        EndDrag();
        return false;
    }
    drag = Drag::None;
    currentPart->UnhighlightAll();
    transaction.CancelOperation();
    RefreshIfChanged();
    NotifyViews();
    return true;
}

// Keys

void ScoreContext::ShiftSelectedNotes(int steps)
{
    if (IsPrintPreview() || WaitsForMusic())
        return;
    SelectNotesOfMeasures();
    {
        const EditLevel step(transaction, undo::EditShape);
        // Made before the notes move and run after them, inside the same undo step, which closes
        // with the block before the refresh.
        LayoutRenewal signs(*currentPart);
        ScorePass(transaction, *currentPart).TransposeSelected(steps, 0);
        signs.RunNearby(transaction);
    }
    RefreshIfChanged();
    NotifyViews();
}

} // namespace vx

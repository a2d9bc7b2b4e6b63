// Copying, cutting and deleting what is selected, and pasting at a click. While a text is typed, the commands concern
// that.

#include "App/Vexmora4App.h"
#include "Framework/Windows/VirtualKeys.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/NotesOfSigns.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "UI/Dialogs/Document/DialogPaste.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/Editing/ToolClicks.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/TextEditor.h"
#include "UI/ScoreView/ViewCommands.h"

namespace vx {

namespace {

/// Returns whether the clipboard now holds the selection.
bool CopySelectedMusic(CScore& score)
{
    // With a selection in no part or in several, nothing is copied. Exactly one also means that
    // FirstMarkedPart has a part to give below.
    if (ScoreClipboard::CountSelectedParts(score) != 1)
        return false;
    ScoreClipboard& clipboard = TheApp().GetScoreClipboard();
    clipboard.CopySelection(*score.FirstMarkedPart(), true, true);
    return clipboard.HasData();
}

void DeleteSelection(ScoreContext& context)
{
    {
        const EditLevel step(context.GetTransaction(), undo::DeleteSelection);
        // Built before the parts change and used by Keep after it, inside the same step, so that
        // one undo takes back the deletion together with what Keep writes.
        const NotesOfSigns notes(context.GetScore());
        for (const auto& part : context.GetScore().GetParts())
            part->DeleteSelection(context.GetTransaction());
        notes.Keep(context.GetTransaction(), context.GetScore());
    }
    // The step has ended with the block above. Clearing the selection and laying out the parts
    // again come after it and do not belong to it.
    context.ClearSelection(true);
    context.GetScore().RelayoutParts();
}

void Copy(ScoreContext& context)
{
    if (const CTextEditor* editor = context.GetTyping().GetEditor())
        return editor->Copy();
    if (CopySelectedMusic(context.GetScore()))
        TheApp().GetScoreClipboard().LeaveHeadings();
    // The bounds are those of the selection, so they are read before it is cleared. The picture is
    // then made from the stored rectangle, also when no music could be copied because the
    // selection spans several parts.
    const CRect region = context.GetSelectionBounds();
    context.ClearSelection(true);
    context.CopyRegionAsPicture(region);
}

/// Deletes nothing that the clipboard has not taken.
void Cut(ScoreContext& context)
{
    if (CTextEditor* editor = context.GetTyping().GetEditor())
        return editor->Cut();
    if (!CopySelectedMusic(context.GetScore()))
        return;
    ScoreClipboard& clipboard = TheApp().GetScoreClipboard();
    if (!context.GetActivePart().IsSelectedWholly())
        clipboard.LeaveHeadingsThatStay();
    // Asked a second time because the call above may have changed what the clipboard holds. If
    // nothing is left in it, the selection stays in the score.
    if (clipboard.HasData())
        DeleteSelection(context);
}

void Delete(ScoreContext& context)
{
    // The typing is offered the key first, and the selection is deleted only when it does not take
    // it.
    if (!context.GetTyping().OnKey(VirtualKeyDelete, false))
        DeleteSelection(context);
}

/// Music is pasted by each click, until the user chooses another tool.
ViewCommand PasteCommand(CommandId command, uint32_t tool)
{
    // The command keeps this function after PasteCommand has returned, so the tool is captured by
    // value; a reference to the parameter would dangle by the first call.
    const auto choose = [=](ScoreContext& context) {
        if (context.GetTyping().IsEditingText())
            return context.GetTyping().Paste();
        // Switched on when the tool is chosen, not at each click.
        TheApp().GetScoreClipboard().SetShowPasteDialog(true);
        Palette().EndTemporaryNudge(); // its key may be part of the shortcut
        Palette().SetTool(tool);
        context.GetView().ShowChosenTool();
        if (TheApp().GetScoreClipboard().HasData())
            context.GetView().ShowMessage(QObject::tr("Each click pastes, until you press Esc or choose another tool"));
    };
    return EditCommand(command, choose, {}, [=](ScoreContext&) { return Palette().HasMode(tool); });
}

// Pastes whole bars at a barline. The options of the clipboard outlive the click, so what is set
// here for this one place is put back at the end.
PasteCompromises PasteAtBarline(CEditTransaction& transaction, const CBarlineChunk& barline, bool opensLine,
                                bool replace)
{
    const CSystem* following = barline.GetFollowingBar();
    // The bars go before the one that follows. Behind the last barline none follows, so the index
    // is one past the preceding bar: after bar 7 it is 8.
    const int barIndex = following != nullptr ? following->GetIndex() : barline.GetPrecedingBar()->GetIndex() + 1;
    ScoreClipboard& clipboard = TheApp().GetScoreClipboard();
    // Between two pieces of a book one barline stands twice. Whoever clicks it at the start of a line wants an
    // introduction for the piece that begins there, and at the end of one more bars for the other.
    const bool isBetweenPieces =
        following != nullptr && !following->IsFirstInPart() && following->OpensLine() && BeginsMovement(*following);
    PasteOptions& options = clipboard.options;
    const bool chosenBefore = options.beforeBarline;
    if (isBetweenPieces)
        options.beforeBarline = !opensLine;
    // What the dialog is opened with. Comparing against it afterwards tells whether the user has
    // changed the choice or merely accepted it.
    const bool proposed = options.beforeBarline;
    options.staysInPiece = isBetweenPieces && !opensLine;
    // The function that is handed over asks the user and answers false for anything but Ok. It
    // holds references to locals of this method, so it may only run during the call.
    clipboard.PasteBars(*barline.GetPart(), barIndex, transaction, replace, [&] {
        if (CDialogPaste(clipboard).RunModal() != answer::Ok) {
            GetAcceleratorManager().FindOrAddAction(commands::ChoosePropertiesTool).Execute(); // as Esc does
            return false;
        }
        if (isBetweenPieces && opensLine)
            options.beforeBarline = false;
        return true;
    });
    options.staysInPiece = false;
    // An unchanged proposal must not become the user's habit. If the option was false and a click
    // at the end of a line between two pieces proposed true, it returns to false; if the user
    // turned the proposal round, the new choice stays.
    if (options.beforeBarline == proposed)
        options.beforeBarline = chosenBefore;
    return clipboard.GetCompromises();
}

/// Measures that were copied as such fill measures: whoever clicks into one does not mean to split them over two.
PasteCompromises PasteAtPoint(CEditTransaction& transaction, MeasurePosition place, bool replace)
{
    ScoreClipboard& clipboard = TheApp().GetScoreClipboard();
    // Checked before the step is opened, so a click with an empty clipboard leaves nothing to
    // undo.
    if (!clipboard.HasData())
        return {};
    const EditLevel step(transaction, undo::Paste);
    // This and the notes of the signs are set up before the paste and put to use after it. The
    // renewal runs first and Keep last, both inside the step.
    LayoutRenewal renewal(place.measure->GetStaff().GetPart());
    CScore& score = place.measure->GetScore();
    const NotesOfSigns notes(score);
    if (clipboard.HoldsWholeMeasures())
        clipboard.PasteMeasures(*place.measure, transaction, replace);
    else
        clipboard.Paste(*place.measure, place.position, transaction, replace);
    renewal.RunNearby(transaction);
    notes.Keep(transaction, score);
    return clipboard.GetCompromises();
}

/// Such a rest stands in the middle of its measure, which says nothing of the time there.
bool FillsBar(const CVerticalEventChunk& event)
{
    const CRestChunk* rest = event.GetMeasure()->GetWholeMeasureRest();
    return rest != nullptr && rest->GetVerticalEvent() == &event;
}

} // namespace

// A clicked barline takes whole bars, and a chord or rest lends its own position, so the click
// need not hit it exactly. The rest of a whole measure is passed over, and the place under the
// pointer counts instead. Where there is none, nothing is pasted.
void PasteAtClick(ScoreContext& context, const ViewPosition& position, bool replace)
{
    TheApp().GetScoreClipboard().SetRespacing(Palette().HasMode(editmode::AutoSpacing));
    CEditTransaction& transaction = context.GetTransaction();
    const CChunk* clicked = context.GetHotItem() == nullptr ? nullptr : &context.GetHotItem()->GetChunk();
    PasteCompromises compromises;
    if (const auto* barline = dynamic_cast<const CBarlineChunk*>(clicked))
        compromises = PasteAtBarline(transaction, *barline, context.GetHotItem()->Has(HitItem::FirstBarline), replace);
    else if (const auto* event = dynamic_cast<const CVerticalEventChunk*>(clicked);
             event != nullptr && !FillsBar(*event))
        compromises = PasteAtPoint(transaction, {event->GetMeasure(), event->GetPosition()}, replace);
    else if (const auto place = context.FindPlaceAt(position.logical.x))
        compromises = PasteAtPoint(transaction, *place, replace);
    context.RefreshIfChanged();
    // At most one message is shown. Crowded voices come first, as there notes may have found no
    // place at all, while in another octave they are still there.
    if (compromises.crowdedVoices)
        context.GetView().ShowMessage(QObject::tr("All voices of the staff sound there: some notes have joined the "
                                                  "chords of others, or found no place"));
    else if (compromises.otherOctave)
        context.GetView().ShowMessage(
            QObject::tr("Some notes are out of the strings' reach, and sound in another octave"));
}

void RegisterClipboardCommands()
{
    RegisterCommandTable<CVexmora4View>(CommandTarget::View,
                                        {
                                            EditCommand(commands::Copy, &Copy),
                                            EditCommand(commands::Cut, &Cut),
                                            EditCommand(commands::Delete, &Delete),
                                            PasteCommand(commands::Paste, editmode::PasteInsert),
                                            PasteCommand(commands::PasteReplace, editmode::PasteReplace),
                                        });
}

} // namespace vx

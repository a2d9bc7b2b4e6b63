// The commands of score windows that change the music.

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "App/VexmoraMultiDocTemplate.h"
#include "Framework/Windows/VirtualKeys.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"
#include "UI/Dialogs/Layout/EMFSystemDlg.h"
#include "UI/Dialogs/Layout/ENFSpacingDlg.h"
#include "UI/Dialogs/Layout/RelinkDlg.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/EMFSplitter.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/PageImageCache.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/TextEditor.h"
#include "UI/ScoreView/Vexmora4View.h"
#include "UI/ScoreView/ViewCommands.h"

namespace vx {

namespace {

// Reports the mode that FlipStems switches when no stems are selected. The command table passes it
// along with that command.
bool TurnsNewStems(ScoreContext&) { return Palette().HasMode(editmode::StemsReversed); }

/// Without selected stems it turns those of the notes that are put in from now on, in all windows.
void FlipStems(ScoreContext& editing)
{
    // True means that selected stems were turned, and then the mode for new notes stays as it is.
    if (editing.FlipSelectedStems())
        return;
    // Both bits change together, so using the command a second time brings back the former state.
    Palette().FlipModeBits(editmode::StemsReversed | editmode::StemDown);
    TheApp().GetFrame()->ShowCommandPrompt(0);
    editing.GetView().ShowChosenTool();
}

void Erase(ScoreContext& editing)
{
    // An open editor or other typing gets the key first. The selection is deleted only when typing
    // had no use for it, so that deleting a letter does not take music away.
    if (!editing.GetTyping().OnKey(VirtualKeyDelete, false))
        editing.DeleteSelection();
}

/// Music is pasted by the next click.
ViewCommand PasteCommand(CommandId command, uint32_t tool)
{
    return EditCommand(command, [=](ScoreContext& editing) {
        // While a text editor is open, the text goes there at once, and the chosen tool stays.
        if (CTextEditor* editor = editing.GetTyping().GetEditor())
            return editor->Paste();
        TheApp().GetScoreClipboard().SetShowPasteDialog(true);
        PaletteManager::Instance().EndTemporaryNudge(); // its key may be part of the shortcut
        // Nothing is inserted yet: the paste mode becomes the current tool and waits for a click.
        // The temporary nudge has to end first, so that it does not get in the way of this choice.
        PaletteManager::Instance().SetTool(tool);
        editing.GetView().ShowChosenTool();
    });
}

ViewCommand InsertOssiaCommand(CommandId command, bool above)
{
    // The place of the last press is read when the command runs, not when it is registered. The
    // side is captured by value, since the function outlives this call.
    return EditCommand(command,
                       [=](ScoreContext& editing) { editing.InsertOssia(editing.GetView().GetLastPress(), above); });
}

ViewCommand StaffCommand(CommandId command, bool proposeTablature)
{
    // Both staff commands open the same properties at the last press and differ only in whether
    // tablature is proposed.
    return EditCommand(command, [=](ScoreContext& editing) {
        editing.EditStaffPropertiesAt(editing.GetView().GetLastPress(), proposeTablature);
    });
}

// Wraps the call because a command receives just the context, while the deletion needs the place
// of the last press as well.
void RemoveOssia(ScoreContext& editing) { editing.DeleteOssia(editing.GetView().GetLastPress()); }

/// The four commands from the first one on go a fifth further each.
void RegisterNormalizing(CommandId first, void (ScoreContext::*normalize)(double))
{
    // The ids must follow one another without a gap: with fifths from 1 to 4, the commands are
    // first to first + 3 and get 0.2, 0.4, 0.6 and 0.8.
    for (CommandId fifths = 1; fifths <= 4; ++fifths) {
        // The divisor has to be a floating-point number, as whole numbers would give 0 for all
        // four. The member pointer and the count are captured by value, because the command runs
        // long after the loop has ended.
        const auto action = [=](ScoreContext& editing) { (editing.*normalize)(fifths / 5.0); };
        RegisterCommandTable<CVexmora4View>(CommandTarget::View, {EditCommand(first + fifths - 1, action)});
    }
}

} // namespace

// Runs the dialog on the current score. Only if the user wants the result in a new document does
// the rest follow: a copy is opened from the active part, changed by the choices of the dialog,
// named and shown. The source is not edited in this function after the dialog closes.
void ShowSystemManager(ScoreContext& editing, bool superSystem)
{
    CEMFSystemDlg dialog(editing, superSystem);
    if (dialog.RunModal() != CEMFSystemDlg::ApplyToNew)
        return;
    const CVexmora4Doc& source = editing.GetView().GetScoreDocument();
    auto& scores = static_cast<CVexmoraMultiDocTemplate&>(*source.GetTemplate());
    // Without a copy there is nothing to change or show, and the command ends silently.
    if (auto* copy = static_cast<CVexmora4Doc*>(scores.OpenCopyOfDocument(source, &editing.GetActivePart()))) {
        // The layout of the copy has to be up to date before the choices are applied to its part.
        copy->GetScore().UpdateLayout();
        {
            // Transaction and step live in a block of their own, so the changes are complete
            // before the copy is named and its view is shown.
            CEditTransaction withoutHistory(*copy, nullptr);
            const EditLevel step(withoutHistory, undo::SystemManagerChanges);
            // The copy was opened for the active part, which is why its first part is the one to
            // change.
            dialog.GetChoices().ApplyToCopy(withoutHistory, *copy->GetScore().GetParts().front());
        }
        copy->NameAfterPlayer(source.GetTitle());
        CVexmora4View& view = *copy->FindMainScoreView();
        // The pane for page images would be empty in a score that has none.
        if (!HasPageImages(copy->GetScore()))
            view.GetSplitter().ShowPanes(CEMFSplitter::Panes::ScoreOnly);
        view.ShowEditedScore();
    }
}

// In a row, the function to run is followed by an optional condition under which the command can
// be used, and then by an optional query for its state. FlipStem leaves the condition empty in
// order to give the query. Small functions stand in where a command needs more than the context,
// such as a dialog or the last press.
void RegisterEditingCommands()
{
    using Context = ScoreContext;
    RegisterCommandTable<CVexmora4View>(
        CommandTarget::View,
        {
            EditCommand(commands::Copy, &Context::CopyToClipboard),
            EditCommand(commands::Cut, &Context::CutToClipboard),
            EditCommand(commands::Delete, &Erase),
            PasteCommand(commands::Paste, editmode::PasteInsert),
            PasteCommand(commands::PasteReplace, editmode::PasteReplace),

            EditCommand(commands::BeamNotes, &Context::BeamNotes),
            EditCommand(commands::FlipStem, &FlipStems, {}, &TurnsNewStems),
            EditCommand(commands::ChangeHalfBeamDirection, &Context::ToggleHalfBeamDirection),
            EditCommand(commands::SplitVoices, &Context::SplitSelectedStems),
            EditCommand(commands::VerticalAlignment, &Context::AlignSelectedStems),
            EditCommand(commands::SwapStems, &Context::SwapSelectedStems),
            EditCommand(commands::RestoreDefaultVoices, &Context::RestoreDefaultVoices),
            EditCommand(commands::DeleteArticulations, &Context::DeleteSelectedArticulations),
            EditCommand(commands::ApplyAutoBeaming, &Context::ApplyAutoBeaming),
            EditCommand(commands::ApplyAutoSpacing, &Context::ApplyAutoSpacing),
            EditCommand(commands::AlignChordSymbols, &Context::AlignChordSymbols),

            EditCommand(commands::InsertSystemAbove, &Context::InsertSystemBefore),
            EditCommand(commands::InsertSystemBelow, &Context::InsertSystemAfter),
            EditCommand(commands::RemoveSystem, &Context::DeleteSystemLineBars),
            EditCommand(commands::RemoveStaff, &Context::DeleteCurrentStaff, &Context::HasSeveralNormalStaffLines),
            EditCommand(commands::InsertPartBefore, &Context::InsertPartBefore),
            EditCommand(commands::InsertPartAfter, &Context::InsertPartAfter),
            EditCommand(commands::RemovePart, &Context::RemovePart, &Context::HasSeveralParts),
            InsertOssiaCommand(commands::InsertOssiaAbove, true),
            InsertOssiaCommand(commands::InsertOssiaBelow, false),
            EditCommand(commands::RemoveOssia, &RemoveOssia, &Context::IsCurrentStaffOssia),

            StaffCommand(commands::StaffProperties, false),
            StaffCommand(commands::Tablature, true),
            EditCommand(commands::PercussionMap, &Context::EditPercussionMap, &Context::FindPercussionStaff),
            EditCommand(commands::StaffSpacing, [](Context& editing) { CENFSpacingDlg(editing).RunModal(); }),
            EditCommand(commands::SystemManager, [](Context& editing) { ShowSystemManager(editing, false); }),
            EditCommand(
                commands::InsertStaff, [](Context& editing) { ShowSystemManager(editing, true); },
                [](Context& editing) { return editing.CanInsertStaff(false) || editing.CanInsertStaff(true); }),
            EditCommand(commands::PartLinking, [](Context& editing) { CRelinkDlg(editing).RunModal(); }),
            EditCommand(commands::Transpose, &Context::Transpose),
            EditCommand(commands::UnifySignatures, &Context::UnifySignatures),

            EditCommand(commands::AddEmptyPages, &Context::AddEmptyPages),
            EditCommand(commands::ScoreHeader, &Context::EditScoreHeader),
            EditCommand(commands::Bracketing, &Context::EditBracketing),
            EditCommand(commands::FormatScore, &Context::FormatScore),
            EditCommand(commands::AssociateImageFiles, &Context::AssociateImageFiles),
            OptionCommand(commands::GoTo, &Context::GoTo),
        });
    // These come in groups of four shares, so they are registered by a loop instead of by rows of
    // the table. Each call needs the id of the smallest share, 20 percent.
    RegisterNormalizing(commands::NormalizeVelocity20, &Context::NormalizeVelocityControllers);
    RegisterNormalizing(commands::NormalizeTempo20, &Context::NormalizeTempoControllers);
}

} // namespace vx

// Copying, cutting and deleting what is selected, and pasting at a click.

#include "App/Vexmora4App.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/HitItem.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "UI/Dialogs/Document/DialogPaste.h"
#include "UI/ScoreView/Editing/PaletteSymbols.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/TextEditor.h"

namespace vx {

/// Returns whether the clipboard now holds the selection.
bool ScoreContext::CopySelectedMusic()
{
    // Neither an empty selection nor one across several parts can be copied as music. The exact
    // count also guarantees the marked part that is dereferenced below.
    if (ScoreClipboard::CountSelectedParts(score) != 1)
        return false;
    ScoreClipboard& clipboard = TheApp().GetScoreClipboard();
    clipboard.CopySelection(*score.FirstMarkedPart(), true, true);
    return clipboard.HasData();
}

void ScoreContext::CopyToClipboard()
{
    // While a text is being typed, the command belongs to the editor and the selection in the
    // score is left alone.
    if (const CTextEditor* editor = typing->GetEditor())
        return editor->Copy();
    CopySelectedMusic();
    // Copied before the selection is cleared, as the picture is made only afterwards. The picture
    // is also made if the music could not be copied.
    const CRect region = selectionBounds;
    ClearSelection(true);
    CopyRegionAsPicture(region);
}

void ScoreContext::CutToClipboard()
{
    // Deletes only after the clipboard has taken the music, so a selection over several parts
    // stays in the score.
    if (CTextEditor* editor = typing->GetEditor())
        editor->Cut();
    else if (CopySelectedMusic())
        DeleteSelection();
}

void ScoreContext::DeleteSelection()
{
    {
        // The inner block closes this step before the selection is cleared and the parts are laid
        // out again. All parts share the one step.
        const EditLevel step(transaction, undo::DeleteSelection);
        for (const auto& part : score.GetParts())
            part->DeleteSelection(transaction);
    }
    ClearSelection(true);
    score.RelayoutParts();
}

// Pasting

void ScoreContext::PasteAtClick(const ViewPosition& position, bool replace)
{
    // Set before each paste, because the mode in the palette may have changed since the last one.
    TheApp().GetScoreClipboard().SetRespacing(palette.HasMode(editmode::AutoSpacing));
    CChunk* clicked = GetHotItem() == nullptr ? nullptr : &GetHotItem()->GetChunk();
    if (const auto* barline = dynamic_cast<const CBarlineChunk*>(clicked))
        PasteAtBarline(*barline, replace);
    else if (const auto* event = dynamic_cast<const CVerticalEventChunk*>(clicked))
        PasteAtPoint({event->GetMeasure(), event->GetPosition()}, replace);
    else if (const auto place = FindPlaceAt(position.logical.x))
        PasteAtPoint(*place, replace);
    RefreshIfChanged();
}

void ScoreContext::PasteAtBarline(const CBarlineChunk& barline, bool replace)
{
    const CSystem* following = barline.GetFollowingBar();
    // Without a following bar the music goes behind the last one: if the preceding bar has index
    // 7, the result is 8.
    const int barIndex = following != nullptr ? following->GetIndex() : barline.GetPrecedingBar()->GetIndex() + 1;
    ScoreClipboard& clipboard = TheApp().GetScoreClipboard();
    // The clipboard calls back for the options, and false from the callback declines the paste.
    clipboard.PasteBars(*barline.GetPart(), barIndex, transaction, replace, [&] {
        if (CDialogPaste(clipboard).RunModal() == answer::Ok)
            return true;
        GetAcceleratorManager().FindOrAddAction(commands::ChoosePropertiesTool).Execute(); // as Esc does
        return false;
    });
}

/// Measures that were copied as such fill measures: whoever clicks into one does not mean to split them over two.
void ScoreContext::PasteAtPoint(MeasurePosition place, bool replace)
{
    const ScoreClipboard& clipboard = TheApp().GetScoreClipboard();
    if (clipboard.HoldsWholeMeasures())
        clipboard.PasteMeasures(*place.measure, transaction, replace);
    else
        clipboard.Paste(*place.measure, place.position, transaction, replace);
}

} // namespace vx

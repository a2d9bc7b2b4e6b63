// The properties tool: a click on a symbol opens the dialog that belongs to it.

#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Layout/HitItem.h"
#include "UI/Dialogs/Document/TempoDlg.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ScoreContext.h"

namespace vx {

namespace {

void EditTempoMark(CEditTransaction& transaction, CTempoMarkChunk& mark)
{
    // A hidden mark has nothing that could be edited on the page, so no dialog opens.
    if (!mark.IsShown())
        return;
    CTempoDlg dialog;
    // The dialog starts from the present values; cancelling leaves the mark alone.
    dialog.mark = {mark.GetBeatUnit(), mark.GetBeatDots(), mark.GetBeatsPerMinute()};
    if (dialog.RunModal() == answer::Ok)
        mark.ChangeWithUndo(transaction, dialog.mark.baseNote, dialog.mark.dots, dialog.mark.tempo);
}

} // namespace

void ScoreContext::OpenChunkProperties()
{
    const HitItem* item = GetHotItem();
    // The item must also answer to the tool that is active, not merely lie under the mouse.
    if (item == nullptr || !item->IsCommandEnabled(palette.GetToolQuery()))
        return;
    // Symbols other than tempo marks are passed over without a message.
    if (auto* mark = dynamic_cast<CTempoMarkChunk*>(&item->GetChunk())) {
        EditTempoMark(transaction, *mark);
        RefreshIfChanged();
    }
}

} // namespace vx

/*
 * Transposes the selected measures as the user sets it in a dialog. The first selected measure
 * serves the dialog as model, or one of the current line when nothing is selected. TransposeJob
 * runs its stages inside one edit step, and chord symbols that it renames look for a matching
 * library chord in that same step, so one undo covers both.
 */
#include "Framework/Core/FrameworkState.h"
#include "Framework/WinApi/MessageBox.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/System.h"
#include "UI/Dialogs/Chords/GuchMainDlg.h"
#include "UI/Dialogs/Layout/TransposeDlg.h"
#include "UI/ScoreView/ScoreContext.h"

namespace vx {

void ScoreContext::Transpose()
{
    constexpr TextId TranspositionFailed = 24744;
    ScoreSelection selection = GetSelection();
    selection.CollectMeasuresFromChunks();
    const CMeasure* model = selection.FirstMeasure();
    if (model == nullptr)
        model = currentSystemLine->FirstBar().GetMeasure(currentStaffLine ? currentStaffLine->GetStaffIndex() : 0);
    CTransposeDlg dialog(*model, selection);
    if (dialog.RunModal() != answer::Ok)
        return;

    // The selection goes once the user has confirmed; the dialog has already gathered the measures
    // that the job takes from it.
    ClearSelection(true);
    TransposeJob job(transaction, dialog.measures, dialog.options);
    {
        const EditLevel step(transaction, undo::Transpose);
        if (!RunJob(undo::Transpose, job.GetStages()))
            return;
        for (CGuitarChordChunk* symbol : job.GetRenamedChords())
            ChooseLibraryChord(*symbol, transaction,
                               dialog.askForChord ? ChordAsking::WhenNotFound : ChordAsking::Never);
    }
    RefreshIfChanged();
    // The report waits until the step is closed and the view shows the result.
    if (job.HasFailed())
        MessageBoxById(TranspositionFailed);
}

} // namespace vx

// Recognised pages come together as one score.

#include "Framework/Dialogs/ProgressInterface.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/SystemManager.h"

#include <map>

namespace vx {

void CScore::MergePagePart(CScore& page, bool asNewPart, bool matchStavesFromBottom)
{
    std::map<int32_t, int32_t> newStyles;
    for (int index = CETextStyleMgr::FirstOwnStyle; index < int(page.textStyles.styles.size()); ++index)
        newStyles[index] = textStyles.FindOrAddStyle(page.textStyles, index);
    CPart& part = *page.parts.front();
    CEditTransaction transaction(page.document, nullptr);
    ScorePass(transaction, part).RemapTextStyles(newStyles);

    if (asNewPart || parts.empty()) {
        part.MoveIdsTo(document);
        AddPart(std::move(page.parts.front()));
    }
    else {
        parts.back()->AppendPart(part, matchStavesFromBottom);
    }
    page.parts.clear();
}

void CScore::FinishRecognition(CProgressInterface& progress)
{
    progress.PushProgressRange(int(parts.size()));
    for (const auto& part : parts) {
        part->FinishRecognition(progress);
        progress.AdvanceProgress(1);
    }
    progress.PopProgressRange();

    CEditTransaction transaction(document, nullptr);
    const EditLevel level(transaction, TextId{});
    for (const auto& part : parts) {
        CSystemManager& manager = part->GetSystemManager();
        part->ShareGrandStaffDynamics(transaction);
        manager.UpdateTiming();
        part->Relayout();
        part->UnifyLineLayouts(transaction);
        for (const auto& staff : manager.GetStaves()) {
            staff->RemoveRedundantClefs(transaction);
            staff->FillLeadingHiddenMeasures(transaction);
        }
        manager.AlignChunks(transaction, tags::GuitarChord, false);
    }
    SetHalfNoteTempoForCutTime(transaction);
    RelayoutParts();
}

} // namespace vx

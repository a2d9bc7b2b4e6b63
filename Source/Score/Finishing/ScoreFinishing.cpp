// Recognised pages come together as one score.

#include "Framework/Dialogs/ProgressInterface.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <map>

namespace vx {

namespace {

bool BeginsWithUpbeat(const CPart& part)
{
    const CSystem* first = part.GetSystemManager().GetFirstSystem();
    return first != nullptr && !first->FollowsMetre() && first->GetTimeSignature() != nullptr &&
           first->GetContentLength() < first->GetTimeSignature()->GetMeasureLength();
}

} // namespace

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
    const bool allHaveUpbeats =
        std::all_of(parts.begin(), parts.end(), [](const auto& part) { return BeginsWithUpbeat(*part); });
    if (allHaveUpbeats) // Printed numbers do not count them.
        document.SetPageInt(setting::FirstBarNumber, std::max(document.GetPageInt(setting::FirstBarNumber) - 1, 0));
    // Printed music has numbers at the start of its lines. Elsewhere nothing on the page leaves room for them.
    document.SetPageInt(setting::BarNumbers,
                        std::min<int32_t>(document.GetPageInt(setting::BarNumbers), setting::NumberEveryLine));
    for (const auto& part : parts)
        part->GetSystemManager().RenumberBars();
    RelayoutParts();
}

} // namespace vx

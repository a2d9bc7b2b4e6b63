// Undoable edits of the score as a whole and of its parts.

#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/PartOperations.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

// Score

CPart* CScore::InsertPartWithUndo(CEditTransaction& transaction, size_t position)
{
    const EditLevel level(transaction, undo::InsertPart);
    NewPartIds ids;
    // The ids are drawn before the operation runs and handed to it, so the new part can be found
    // by its id afterwards. The order of the list fixes which object gets which number.
    for (int32_t* id : {&ids.part, &ids.endBarline, &ids.startBarline, &ids.measure, &ids.bar, &ids.staff})
        *id = transaction.NextObjectId();
    transaction.Run<COpPartIns>(PartPlace{position, ids});
    return FindPartById(ids.part);
}

void CScore::DeletePartWithUndo(CPart& part, CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeletePart);
    part.DeleteWithUndo(transaction);
    // Called after the part has gone, and without the transaction.
    StepLayoutCounter();
}

void CScore::SetDefaultTempoWithUndo(CEditTransaction& transaction, const DefaultTempo& tempo)
{
    const EditLevel level(transaction, undo::SetDefaultTempo);
    transaction.Run<COpScoreDefaultTempo>(*this, tempo);
}

void CScore::SetDrumTrackWithUndo(CEditTransaction& transaction, const DrumTrackPlan& plan, const CPart* part)
{
    const EditLevel level(transaction, undo::ChangeDrumTrack);
    // Id 0 stands for no part. CPart::DeleteWithUndo stores the same 0 when the drum part itself
    // is deleted.
    transaction.Run<COpScoreDrumTrack>(*this, ScoreDrumTrackSetting::Value{plan, part == nullptr ? 0 : part->GetId()});
}

void CScore::SetHalfNoteTempoForCutTime(CEditTransaction& transaction)
{
    constexpr DefaultTempo HalfNotes = {duration::Half, 0, 60};
    // The first bar of the first part decides. A score with no part, no bar or no time signature
    // there keeps its default tempo.
    const CSystem* first = parts.empty() ? nullptr : parts.front()->GetSystemManager().GetFirstSystem();
    const CTimeSignatureChunk* metre = first == nullptr ? nullptr : first->GetTimeSignature().get();
    // The written numbers count here: 2/2 passes, and so does a 2 with denominator 0, while 2/4
    // and 4/4 change nothing.
    if (metre != nullptr && metre->GetWrittenNumerator() == 2 &&
        (metre->GetWrittenDenominator() == 2 || metre->GetWrittenDenominator() == 0))
        SetDefaultTempoWithUndo(transaction, HalfNotes);
}

void CScore::SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value)
{
    transaction.Run<COpScoreParam>(*this, param, value);
}

std::vector<int> CScore::MergeInstrumentTableWithUndo(CEditTransaction& transaction, const CScore& other)
{
    // The merge works on a copy, so the table of this score changes through the operation alone
    // and the edit can be undone.
    InstrumentTable merged = instrumentTable;
    const std::vector<int> indices = merged.Merge(other.instrumentTable);
    transaction.Run<COpScoreVoicesChange>(*this, merged);
    return indices;
}

std::vector<int> CScore::MergeTextStylesWithUndo(CEditTransaction& transaction, const CScore& other)
{
    // Merged in a copy for the same reason as the instrument table.
    CETextStyleMgr merged = textStyles;
    const std::vector<int> indices = merged.MergeStyles(other.textStyles);
    transaction.Run<COpScoreTextStylesChange>(*this, merged);
    return indices;
}

// Parts

void CPart::SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value)
{
    transaction.Run<COpPartParam>(*this, param, value);
}

void CPart::RenameWithUndo(CEditTransaction& transaction, const CString& newName)
{
    transaction.Run<COpPartName>(*this, newName);
}

/// An ossia is read in the clefs of its staff, in whichever bars it is shown.
static void CopyLaterClefs(CEditTransaction& transaction, const CStaff& model, const CStaff& ossia)
{
    // The caller has already put this clef at the start of the ossia, so it is skipped below by
    // its address. If there is none, every clef of the model is copied.
    const CClefChunk* first = model.GetMeasure(0)->GetStartClef();
    for (const CMeasure* measure : model.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            // The tag is what the cast below relies on. Measures are matched by index, so the
            // ossia must have one for each of the model.
            if (chunk->tag == tags::Clef && chunk.get() != first)
                CClefChunk::Insert(transaction, *ossia.GetMeasure(measure->GetIndex()), chunk->GetPosition(),
                                   static_cast<const CClefChunk&>(*chunk).GetKind());
        }
    }
}

/// On a scanned page a staff has all the room up to its neighbour, or to the margin. A new one would stand beyond that.
static void DrawNearOnScan(CEditTransaction& transaction, const CStaff& model, const CStaff& added)
{
    // If the default space were 100, the limits would be 100 above, 150 below and 300 toward the
    // margin.
    constexpr int32_t Above = CMeasure::DefaultSpace, Below = Above * 3 / 2, MostAtMargin = 3 * Above;
    const bool isBelow = added.GetIndex() > model.GetIndex();
    // Spaces are lowered to the limit but never raised, so a staff that already stands closer
    // stays there.
    const auto limit = [&](CMeasure& measure, CMeasure::Param space, int32_t most) {
        measure.SetParamWithUndo(transaction, space, std::min(measure.GetParam(space), most));
    };
    for (CMeasure* measure : model.GetMeasures()) {
        CMeasure& other = *added.GetMeasure(measure->GetIndex());
        // The gap between two staves is limited from both sides: the space below the upper one and
        // the space above the lower one. Which of them is the model depends on where the new staff
        // went.
        limit(isBelow ? *measure : other, CMeasure::SpaceBelow, Below);
        limit(isBelow ? other : *measure, CMeasure::SpaceAbove, Above);
        if (isBelow)
            limit(other, CMeasure::SpaceBelow, MostAtMargin);
    }
}

CStaff* CPart::InsertStaffWithUndo(CEditTransaction& transaction, int position, CStaff::Kind kind, const CStaff* model)
{
    const EditLevel level(transaction, undo::CreateStaff);
    CStaff* staff = systemManager->InsertStaffWithUndo(transaction, kind, position);
    // Without a model the staff stays as the system manager made it, with no copied settings or
    // clefs and no change of brackets.
    if (model == nullptr)
        return staff;
    for (CMeasure* measure : model->GetMeasures()) {
        CMeasure& added = *staff->GetMeasure(measure->GetIndex());
        measure->CopySettingsTo(transaction, added, true, false);
        DropCopiedRepeatSign(transaction, added);
        // Copied just where a key signature begins, so that it is not repeated in the measures
        // that follow under it.
        if (measure->BeginsKeySignature())
            measure->GetKeySignature()->CopyToMeasure(transaction, added);
    }
    // Comes after the loop, so that the limits apply to the spaces as the copied settings leave
    // them.
    if (kind == CStaff::Normal && pageSetup.FollowsScan())
        DrawNearOnScan(transaction, *model, *staff);
    if (const CClefChunk* clef = model->GetMeasure(0)->GetStartClef())
        CClefChunk::Insert(transaction, *staff->GetMeasure(0), 0, clef->GetKind());
    // A normal staff takes over the start clef alone; the other kinds follow later changes of clef
    // too.
    if (kind != CStaff::Normal)
        CopyLaterClefs(transaction, *model, *staff);
    if (position == 0 && kind == CStaff::Normal)
        return staff; // a voice over a piano stays outside its brace
    CStaffBracketing groups(*this);
    // The second argument is true when the model stands above: a staff inserted at 1 under a model
    // at 0 gives 0 < 1. Both indices are read after the insertion.
    groups.JoinNewStaff(staff->GetIndex(), model->GetIndex() < staff->GetIndex());
    groups.Apply(transaction);
    return staff;
}

void CPart::DeleteWithUndo(CEditTransaction& transaction)
{
    // The setting refers to the part by its id, so it is cleared while the part still exists. The
    // plan itself is kept.
    if (score->GetDrumPart() == this)
        transaction.Run<COpScoreDrumTrack>(*score, ScoreDrumTrackSetting::Value{score->GetDrumTrackPlan(), 0});
    transaction.Run<COpPartDel>(*this);
}

} // namespace vx

// Parts, lines of bars, staves and ossias come and go around the current place.

#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Document/NewEmfDlg.h"
#include "UI/ScoreView/Editing/NoteEdits.h"
#include "UI/ScoreView/ScoreContext.h"

#include <algorithm>

namespace vx {

namespace {

// Goes through the whole part, not just the new or neighbouring bars, and belongs in the step of
// the edit that calls for it.
void UpdateAllVoices(CEditTransaction& transaction, const CPart& part)
{
    for (const auto& bar : part.GetSystemManager().GetSystems())
        bar->UpdateVoices(transaction);
}

/// One empty bar as wide as the line, before it or behind it, with the staves that the line shows.
CSystem& InsertBarBeside(CEditTransaction& transaction, const SystemLine& line, bool before)
{
    CSystem& model = before ? line.FirstBar() : line.LastBar();
    // In a line with bars 4 to 7 the new bar gets index 4 when it goes before and 8 when it goes
    // behind.
    CSystem& bar = *model.GetManager().InsertSystemWithUndo(transaction, model.GetIndex() + (before ? 0 : 1), before);
    model.CopyLayoutTo(transaction, bar, true, false);
    for (const auto& measure : bar.GetMeasures()) {
        // A repeat sign for the last bar would give the new bar content, and it is meant to be
        // empty.
        if (measure->RepeatsLast())
            measure->SetRepeatLastWithUndo(transaction, false);
    }
    // At the full width of the page's content the bar fills a line by itself, which is how one bar
    // stands for a new line.
    bar.ResizeWithUndo(transaction, line.GetPage().GetContentWidth());
    return bar;
}

// The first staff of a page has the room for the title above it. An ossia takes its place in there, beside the staff.
// The measures are those that open the line.

int32_t GetRoomOfOssia(const CMeasure& ossia)
{
    constexpr int32_t SpacesInStaff = 4;
    // Five lines enclose four spaces: a line spacing of 10 and 60 below make 4 * 10 + 60 = 100.
    return SpacesInStaff * ossia.GetParam(CMeasure::LineSpacing) + ossia.GetParam(CMeasure::SpaceBelow);
}

constexpr int32_t OssiaShare = 4; // A new ossia gets this part of the staff's spaces.

// Divides the staff's space above between ossia and staff so that the sum stays the same. Were
// DefaultSpace 100, Distance would be 150; with 600 above the staff and 100 for the ossia, 600 -
// 150 - 100 = 350 goes above the ossia and 150 stays between the two.
void PlaceUnderTitle(CEditTransaction& transaction, CMeasure& ossia, CMeasure& staff)
{
    constexpr int32_t Distance = CMeasure::DefaultSpace * 3 / 2;
    const int32_t above = staff.GetParam(CMeasure::SpaceAbove) - Distance - GetRoomOfOssia(ossia);
    // With little room above there is no title to make way for, and the spaces of the new ossia
    // stay as they are.
    if (above <= Distance / OssiaShare)
        return;
    ossia.SetParamWithUndo(transaction, CMeasure::SpaceAbove, above);
    staff.SetParamWithUndo(transaction, CMeasure::SpaceAbove, Distance);
}

// Undoes PlaceUnderTitle by adding up the three pieces: 350 above the ossia, 100 for the ossia
// itself and 150 between make the 600 that the staff had. The test mirrors the limit used there,
// so the two must be changed together.
void GiveBackRoomForTitle(CEditTransaction& transaction, const CMeasure& ossia, CMeasure& staff)
{
    const int32_t above = ossia.GetParam(CMeasure::SpaceAbove);
    const int32_t distance = staff.GetParam(CMeasure::SpaceAbove);
    if (above > distance / OssiaShare) // so it was placed under the title
        staff.SetParamWithUndo(transaction, CMeasure::SpaceAbove, above + GetRoomOfOssia(ossia) + distance);
}

} // namespace

// Parts

void ScoreContext::InsertPartBefore() { InsertPart(score.IndexOfPart(*currentPart)); }

void ScoreContext::InsertPartAfter() { InsertPart(score.IndexOfPart(*currentPart) + 1); }

// The dialog comes before any edit, so cancelling leaves the score untouched.
void ScoreContext::InsertPart(int index)
{
    CNewEmfDlg dialog;
    if (dialog.RunModalForPart() != answer::Ok)
        return;
    score.InsertPartFromStructureWithUndo(transaction, index, dialog.params, dialog.layout, dialog.pageSetup);
    GoToStartOfPart(index);
}

void ScoreContext::RemovePart()
{
    // A score keeps at least one part.
    if (!HasSeveralParts())
        return;
    // The index must be read before the deletion, since the part cannot be looked up afterwards.
    const int index = score.IndexOfPart(*currentPart);
    score.DeletePartWithUndo(*currentPart, transaction);
    // The part before the removed one is shown: after part 3 comes part 2, and after part 0 the
    // one that has moved up to 0.
    GoToStartOfPart(std::max(index - 1, 0));
}

void ScoreContext::GoToStartOfPart(int index)
{
    // The order matters: pages and lines must be laid out before the place is brought in step with
    // them, and the views told before the scroll.
    score.RelayoutParts();
    staffLineIndex = 0;
    KeepInStep();
    NotifyViews(); // the view must know its new size before it can scroll there
    // An index past the end falls back to the last part: 5 in a score of three parts gives 2.
    GoToLine(*score.GetParts()[std::min(size_t(index), score.GetParts().size() - 1)]->FirstPage()->GetLines().front());
}

// Lines and staves

void ScoreContext::InsertSystemBefore()
{
    {
        const EditLevel step(transaction, undo::InsertBarAgain);
        CSystem& first = currentSystemLine->FirstBar();
        // The new bar now opens the line, so it takes over the signatures that the former first
        // bar showed. That bar is fetched beforehand, while the line still begins with it.
        first.HandOverSignatures(transaction, InsertBarBeside(transaction, *currentSystemLine, true));
        UpdateAllVoices(transaction, *currentPart);
    }
    RefreshIfChanged();
}

void ScoreContext::InsertSystemAfter()
{
    {
        const EditLevel step(transaction, undo::InsertBar);
        InsertBarBeside(transaction, *currentSystemLine, false);
        UpdateAllVoices(transaction, *currentPart);
    }
    RefreshIfChanged();
}

/// The only bar of a part stays.
void ScoreContext::DeleteSystemLineBars()
{
    {
        const EditLevel step(transaction, undo::DeleteBar);
        for (CSystem* bar : currentSystemLine->GetBars())
            bar->DeleteWithUndo(transaction);
        UpdateAllVoices(transaction, *currentPart);
    }
    RefreshIfChanged();
}

void ScoreContext::DeleteCurrentStaff()
{
    // The last normal staff stays; ossias do not count as one that could remain in its place.
    if (currentStaffLine == nullptr || !HasSeveralNormalStaffLines())
        return;
    currentStaffLine->DeleteStaffWithUndo(transaction);
    RefreshIfChanged();
}

// Ossias

void ScoreContext::InsertOssia(CPoint pixel, bool above)
{
    const ViewPosition position = PositionAt(pixel);
    // Sets the current line and staff line, on which the lookup of the bar and the rest of the
    // method depend.
    TrackMouse(position);
    const auto place = currentStaffLine == nullptr ? std::nullopt : FindPlaceAt(position.logical.x);
    if (!place)
        return;
    {
        const EditLevel step(transaction, above ? undo::InsertOssia : undo::InsertOssiaAgain);
        // Next to an ossia the new one takes over its kind, whichever side was chosen. The side
        // still decides where the staff goes in, through !above below.
        const CStaff::Kind kind = currentStaffLine->IsOssia() ? currentStaffLine->GetStaff().GetKind()
                                  : above                     ? CStaff::OssiaAbove
                                                              : CStaff::OssiaBelow;
        // The staff is inserted with an x that counts from the left edge of the staff line, not of
        // the page.
        const int32_t x = position.logical.x - currentStaffLine->GetRect().left;
        // Taken before the insertion, since it gives the bar whose spaces are divided afterwards.
        CMeasure& lineStart = currentStaffLine->FirstMeasure();
        CStaff* staff = currentSystemLine->InsertStaffWithUndo(transaction, *currentStaffLine, !above, kind, x);
        // Applies when the ossia stands directly above a normal staff. A second ossia beside an
        // earlier one leaves that staff's space alone, as it has been divided already or had too
        // little to give.
        if (kind == CStaff::OssiaAbove && !lineStart.GetStaff().IsOssia())
            PlaceUnderTitle(transaction, *staff->GetMeasure(lineStart.GetIndex()), lineStart);
        CMeasure* measure = staff->GetMeasure(place->measure->GetIndex());
        // The ossia reaches from the start of the clicked bar to its right edge, so it covers
        // exactly one measure.
        CreateOssia(transaction, {measure, 0}, {measure, COssiaChunkData::RightEdge});
        staff->CleanUpOssia(transaction);
        currentPart->Relayout(); // Its clef and key take room from the notes of the bar.
        AutoSpace(transaction, measure->GetSystem());
    }
    RefreshIfChanged();
}

void ScoreContext::DeleteOssia(CPoint pixel)
{
    const ViewPosition position = PositionAt(pixel);
    TrackMouse(position);
    if (!IsCurrentStaffOssia())
        return;
    CStaff& staff = currentStaffLine->GetStaff();
    // The ranges of the ossias are looked up from the display items, so these have to exist first.
    currentStaffLine->EnsureDisplayItems();
    CLongChunkData* ossia =
        staff.FindLongChunkData(currentStaffLine->OssiaValueAt(position.logical.x - currentStaffLine->GetRect().left));
    if (ossia == nullptr)
        return;
    {
        const EditLevel step(transaction, undo::DeleteOssia);
        const CMeasure& lineStart = currentStaffLine->FirstMeasure();
        const CStaff* next = staff.GetNextStaff();
        // The staff gets its space back when the last ossia of this line goes and a normal staff
        // follows. This must happen before the deletion, while the spaces of the ossia can still
        // be read.
        if (staff.GetKind() == CStaff::OssiaAbove && next != nullptr && !next->IsOssia() &&
            currentStaffLine->GetOssiaRanges().size() == 1)
            GiveBackRoomForTitle(transaction, lineStart, *next->GetMeasure(lineStart.GetIndex()));
        ossia->DeleteWithUndo(transaction);
        // CleanUpOssia answers false when the staff has no more use, and then the staff goes in
        // the same step.
        if (!staff.CleanUpOssia(transaction))
            staff.DeleteWithUndo(transaction);
    }
    RefreshIfChanged();
}

} // namespace vx

// The commands by which parts, lines of bars, staves and ossias come and go around the current place.

#include "App/Vexmora4Doc.h"
#include "App/VexmoraMultiDocTemplate.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/Edits/BarlineSigns.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/TempoHandover.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/NotesOfSigns.h"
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
#include "UI/Dialogs/Layout/EMFSystemDlg.h"
#include "UI/Dialogs/Layout/RelinkDlg.h"
#include "UI/ScoreView/EMFSplitter.h"
#include "UI/ScoreView/Editing/NoteEdits.h"
#include "UI/ScoreView/PageImageCache.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/ViewCommands.h"

#include <algorithm>
#include <functional>
#include <optional>

namespace vx {

namespace {

// MoveLines runs this after an edit, once the bars have come or gone, so that new bars get their
// voices in the same transaction.
void UpdateAllVoices(CEditTransaction& transaction, const CPart& part)
{
    for (const auto& bar : part.GetSystemManager().GetSystems())
        bar->UpdateVoices(transaction);
}

/// An empty bar as wide as a line, before the model or behind it, with the staves that the model shows. In a book it
/// belongs to the same piece.
CSystem& InsertBarBeside(CEditTransaction& transaction, CSystem& model, bool before, int32_t width)
{
    CSystemManager& bars = model.GetManager();
    // Asked before the insertion, because the new bar may take the place of the first one and
    // CountFirstBarUnlessUpbeat needs to know how the part began until now.
    const bool hadUpbeat = bars.BeginsWithUpbeat();
    // The bar that will follow the new one. It is null when the new bar goes behind the last bar.
    CSystem* next = before ? &model : model.GetNextSystem();
    const bool isBetweenPieces = next != nullptr && BeginsMovement(*next);
    // With the model at index 5, a bar before it gets 5 and pushes the model to 6, while a bar
    // behind it gets 6. The last argument is true before the model unless a piece begins there,
    // and behind the model just when the next bar begins a piece.
    CSystem& bar =
        *bars.InsertSystemWithUndo(transaction, model.GetIndex() + (before ? 0 : 1), before != isBetweenPieces);
    // The new bar becomes the last one of the model's piece, so the border between the pieces has
    // to lie behind it. The test for a border has already shown that next is not null.
    if (isBetweenPieces && !before)
        BarlineSigns::EndPieceBehind(transaction, *model.GetEndBarline(), *next->GetStartBarline());
    bars.CountFirstBarUnlessUpbeat(transaction, hadUpbeat);
    // The copy brings more than the staves, so the repeat signs that come with it are dropped
    // right afterwards. Otherwise the model's repeats would be there twice.
    model.CopyLayoutTo(transaction, bar, true, false);
    DropCopiedRepeatSigns(transaction, bar);
    // Without a next bar the new one ends the part, and the final barline, which stood at the end
    // of the model, has to go with it.
    if (bar.GetNextSystem() == nullptr)
        bar.GetManager().MoveFinalBarlineToEnd(transaction, *bar.GetStartBarline());
    bar.ResizeWithUndo(transaction, width);
    return bar;
}

/// Returns the first bar of a new line, which has as many as the one beside it. In the long view that is the whole
/// part: there it gets a single bar.
CSystem& InsertLineBeside(CEditTransaction& transaction, const SystemLine& line, bool before)
{
    CPart& part = line.GetPart();
    CSystem& model = before ? line.FirstBar() : line.LastBar();
    const int32_t width = line.GetPage().GetContentWidth();
    // The count and the width are read before the first insertion, since they describe the line as
    // the user sees it.
    const int barCount = part.GetScore()->GetViewMode() == CScore::LongView ? 1 : int(line.GetColumns().size());
    CSystem* first = nullptr;
    for (int i = 0; i < barCount; ++i) {
        // Each round inserts directly beside the model. With three rounds, bars put before it
        // stand as 1 2 3 model, and bars put behind it as model 3 2 1.
        CSystem& bar = InsertBarBeside(transaction, model, before, width);
        if (!part.pageSetup.FollowsScan())
            bar.SetParamWithUndo(transaction, CSystem::RightIndent, 0); // Only the last line may be short.
        // The leftmost bar is wanted: before the model that is the one from the first round,
        // behind it the one from the last round.
        first = before && first != nullptr ? first : &bar;
    }
    // Each bar was made as wide as the whole line, so several of them have to be told to share
    // one. The range includes both ends: three bars from index 4 on are 4 to 6. A single bar
    // already fills its line.
    if (barCount > 1)
        part.SetBarsPerLine(transaction, first->GetIndex(), first->GetIndex() + barCount - 1, barCount);
    return *first;
}

// Parts

void GoToStartOfPart(ScoreContext& context, int index)
{
    CScore& score = context.GetScore();
    // The parts have just changed, so they are laid out anew and the context follows before a page
    // or a line is looked up.
    score.RelayoutParts();
    context.KeepInStep();
    context.NotifyViews(); // the view must know its new size before it can scroll there
    const auto& parts = score.GetParts();
    // An index behind the last part leads to the last one: with two parts, 5 becomes 1. At least
    // one part must be left, and its first page must have a line.
    const SystemLine& line = *parts[std::min(size_t(index), parts.size() - 1)]->FirstPage()->GetLines().front();
    context.GoToLine(line);
    if (!line.GetStaffLines().empty())
        context.SetCurrentStaffLine(*line.GetStaffLines().front());
}

// The position is worked out when the command runs. If the active part has index 1, the new one
// gets 1 before it or 2 behind it, and the same index then serves to go there. Leaving the dialog
// without Ok changes nothing.
ViewCommand InsertPartCommand(CommandId command, bool after)
{
    return EditCommand(command, [=](ScoreContext& context) {
        const int index = context.GetScore().IndexOfPart(context.GetActivePart()) + (after ? 1 : 0);
        CNewEmfDlg dialog;
        if (dialog.RunModalForPart() != answer::Ok)
            return;
        context.GetScore().InsertPartFromStructureWithUndo(context.GetTransaction(), index, dialog.params,
                                                           dialog.layout, dialog.pageSetup);
        GoToStartOfPart(context, index);
    });
}

// Serves as the condition of the menu command and once more as the guard in RemovePart, so the
// last part of a score stays.
bool HasSeveralParts(ScoreContext& context) { return context.GetScore().GetParts().size() > 1; }

void RemovePart(ScoreContext& context)
{
    if (!HasSeveralParts(context))
        return;
    // The index has to be read while the part still exists. Afterwards the view goes to the part
    // before it: removing 2 leads to 1, and removing 0 leads to the part that has moved up to 0.
    const int index = context.GetScore().IndexOfPart(context.GetActivePart());
    context.GetScore().DeletePartWithUndo(context.GetActivePart(), context.GetTransaction());
    GoToStartOfPart(context, std::max(index - 1, 0));
}

// Lines and staves

void MoveLines(ScoreContext& context, TextId step,
               const std::function<void(CEditTransaction&, const SystemLine&)>& edit)
{
    {
        CEditTransaction& transaction = context.GetTransaction();
        CPart& part = context.GetActivePart();
        // The level lasts until the end of the block, so the step is complete before the views are
        // refreshed.
        const EditLevel level(transaction, step);
        EditWholeLines(transaction, part, [&] {
            // The current line is looked up inside the callback, when EditWholeLines runs it, and
            // not kept from before.
            edit(transaction, context.GetCurrentSystemLine());
            UpdateAllVoices(transaction, part);
        });
    }
    context.RefreshIfChanged();
}

/// The names of players stand before the first line of a part. The line that was the first begins like those behind it.
void BeginAsLaterLine(CEditTransaction& transaction, const CSystem& formerFirst)
{
    CPart& part = formerFirst.GetPart();
    // The new line has only just been inserted, so the bars are divided into lines again before
    // the line of the former first bar can be found.
    part.Paginate(false);
    SystemLine& line = *part.FindSystemLineOfBar(formerFirst);
    const SystemLine* next = line.NextLine();
    // Without a line behind it there is no indent to take over, and the line begins at the margin.
    const int32_t indent = next == nullptr ? 0 : next->GetLeftIndent();
    // The indent is only ever reduced here. In a part that follows a scan, the lines stay where
    // the scan has them.
    if (part.pageSetup.FollowsScan() || indent >= line.GetLeftIndent())
        return;
    // What the indent loses, the line gains in width, so its right end stays. With an indent of
    // 300 and 100 on the next line, it is stretched by 200. This must come before the new indent
    // is set, as the difference would be 0 afterwards.
    line.StretchWithUndo(transaction, line.GetLeftIndent() - indent);
    line.SetLeftIndentWithUndo(transaction, indent);
}

void InsertLineAbove(ScoreContext& context)
{
    MoveLines(context, undo::InsertBarAgain, [](CEditTransaction& transaction, const SystemLine& line) {
        CSystem& first = line.FirstBar();
        // This and the head of the piece are taken before the insertion. Afterwards the bar is no
        // longer the first, and the answers would be different.
        const bool beganPart = first.IsFirstInPart();
        std::optional<HeadOfLaterPiece> head;
        if (BeginsMovement(first))
            head.emplace(first);
        CSystem& newFirst = InsertLineBeside(transaction, line, true);
        // The new line now stands where the old one began, so what was written at that start goes
        // over to its first bar: the signatures here, then the head if a piece begins, then the
        // tempo if a piece or the part does.
        first.HandOverSignatures(transaction, newFirst);
        if (head)
            head->GiveTo(transaction, newFirst);
        if (head || beganPart)
            MoveTempoToNewStart(transaction, newFirst, first, FindTempoAtStart(first));
        if (beganPart)
            BeginAsLaterLine(transaction, first);
    });
}

// Nothing has to be handed over, because the start of the current line stays where it is. If the
// line ends a piece or the part, InsertBarBeside takes care of the barlines.
void InsertLineBelow(ScoreContext& context)
{
    MoveLines(context, undo::InsertBar, [](CEditTransaction& transaction, const SystemLine& line) {
        InsertLineBeside(transaction, line, false);
    });
}

/// As if they had been selected: then signs and words get their room, too. The only bar of a part stays.
void DeleteBarsOfLine(ScoreContext& context)
{
    CPart& part = context.GetActivePart();
    // The list is taken before the selection changes and before any bar is deleted.
    const std::vector<CSystem*> bars = context.GetCurrentSystemLine().GetBars();
    // What was selected elsewhere would otherwise be deleted along with the line.
    context.ClearSelection(true);
    for (const CSystem* bar : bars) {
        // A bar has a measure on each of its staves, and all of them are selected, so that the bar
        // goes as a whole.
        for (const auto& measure : bar->GetMeasures())
            measure->SelectMeasure();
    }
    {
        const EditLevel step(context.GetTransaction(), undo::DeleteBar);
        // Made before the deletion, while the signs still have their notes, and applied after it
        // within the same step.
        const NotesOfSigns notes(context.GetScore());
        part.DeleteSelection(context.GetTransaction());
        notes.Keep(context.GetTransaction(), context.GetScore());
    }
    // Whatever is still selected after the deletion, such as a bar that had to stay, is released.
    context.ClearSelection(true);
    context.GetScore().RelayoutParts();
}

// Counts the staves of the current line and not those of the part, so a line that shows a single
// staff keeps it even if other lines have more.
bool HasSeveralStaves(ScoreContext& context) { return context.GetCurrentSystemLine().NormalStaffCount() > 1; }

void DeleteCurrentStaff(ScoreContext& context)
{
    if (context.GetCurrentStaffLine() == nullptr || !HasSeveralStaves(context))
        return;
    {
        CEditTransaction& transaction = context.GetTransaction();
        const EditLevel level(transaction, undo::DeleteStaff);
        // The staff line is asked for inside the callback, so it is the current one at the moment
        // of the edit.
        EditWholeLines(transaction, context.GetActivePart(),
                       [&] { context.GetCurrentStaffLine()->DeleteStaffWithUndo(transaction); });
    }
    context.RefreshIfChanged();
}

/// A part can always grow to three staves. Beyond that, only a staff that the line leaves out can come back.
bool CanInsertStaff(const ScoreContext& context, bool below)
{
    constexpr int FreelyAddedStaves = 3;
    const CSystemManager& manager = context.GetActivePart().GetSystemManager();
    if (manager.GetNormalStaffCount() < FreelyAddedStaves)
        return true;
    const StaffLine* current = context.GetCurrentStaffLine();
    // Without a current staff line the index is -1, and the answer is no.
    const int index = current != nullptr ? manager.IndexOfNormalStaff(current->GetStaff()) : -1;
    // Below the third staff nothing is offered. Below index 1 the staff with index 2 is looked at,
    // but below index 2 it ends here.
    if (index < 0 || (below && index + 1 >= FreelyAddedStaves))
        return false;
    // With four staves in the part and the current one at index 3, the staff above has index 2. It
    // can be inserted just when the current line does not show it. A neighbour that does not exist
    // gives null and so a no.
    const CStaff* neighbour = manager.GetNormalStaff(below ? index + 1 : index - 1);
    return neighbour != nullptr && !context.GetCurrentSystemLine().HasStaff(*neighbour);
}

// Ossias, where the menu was opened

// The first staff of a page has the room for the title above it. An ossia takes its place in there, beside the staff.
// The measures are those that open the line.

int32_t GetRoomOfOssia(const CMeasure& ossia)
{
    constexpr int32_t SpacesInStaff = 4;
    // The four spaces of the staff and what lies below it, without the space above. With a line
    // spacing of 10 and 30 below, that makes 70.
    return SpacesInStaff * ossia.GetParam(CMeasure::LineSpacing) + ossia.GetParam(CMeasure::SpaceBelow);
}

constexpr int32_t OssiaShare = 4; // A new ossia gets this part of the staff's spaces.

/// For its clef and for high notes, which would stand in the subtitle.
int32_t GetLeastRoomUnderTitle(const CMeasure& ossia) { return 3 * ossia.GetParam(CMeasure::LineSpacing); }

void KeepOffTitle(CEditTransaction& transaction, CMeasure& ossia)
{
    // Raises the space and never lowers it. With a line spacing of 10 the least is 30: a space of
    // 20 becomes 30, and one of 50 stays.
    if (ossia.GetParam(CMeasure::SpaceAbove) < GetLeastRoomUnderTitle(ossia))
        ossia.SetParamWithUndo(transaction, CMeasure::SpaceAbove, GetLeastRoomUnderTitle(ossia));
}

void PlaceUnderTitle(CEditTransaction& transaction, CMeasure& ossia, CMeasure& staff)
{
    constexpr int32_t Distance = CMeasure::DefaultSpace * 3 / 2;
    // Divides the space above the staff so that the staff itself does not move. If it has 400, the
    // ossia needs 70 and Distance is 90, the ossia gets 240 above it, and 240 + 70 + 90 is 400
    // again.
    const int32_t above = staff.GetParam(CMeasure::SpaceAbove) - Distance - GetRoomOfOssia(ossia);
    // Too little would remain above the ossia, so both keep the spaces they have. With a Distance
    // of 90 the limit is 22.
    if (above <= Distance / OssiaShare)
        return;
    ossia.SetParamWithUndo(transaction, CMeasure::SpaceAbove, above);
    staff.SetParamWithUndo(transaction, CMeasure::SpaceAbove, Distance);
}

// The reverse of PlaceUnderTitle. With 240 above the ossia, a room of 70 and 90 above the staff,
// the staff gets its 400 back.
void GiveBackRoomForTitle(CEditTransaction& transaction, const CMeasure& ossia, CMeasure& staff)
{
    const int32_t above = ossia.GetParam(CMeasure::SpaceAbove);
    const int32_t distance = staff.GetParam(CMeasure::SpaceAbove);
    // Exactly this value is what KeepOffTitle sets. Such a space was added for the ossia and not
    // taken from the staff, so there is nothing to give back.
    const bool hasOwnRoom = above == GetLeastRoomUnderTitle(ossia);
    if (above > distance / OssiaShare && !hasOwnRoom) // so it was placed under the title, in the room of the staff
        staff.SetParamWithUndo(transaction, CMeasure::SpaceAbove, above + GetRoomOfOssia(ossia) + distance);
}

void InsertOssia(ScoreContext& context, bool above)
{
    // The command refers to the place of the last press, where the menu was opened, and not to
    // where the mouse is now. Tracking it first brings the current staff line there, on which all
    // that follows depends.
    const ViewPosition position = context.PositionAt(context.GetView().GetLastPress());
    context.TrackMouse(position);
    const StaffLine* model = context.GetCurrentStaffLine();
    const auto place = model == nullptr ? std::nullopt : context.FindPlaceAt(position.logical.x);
    if (!place)
        return;
    {
        CEditTransaction& transaction = context.GetTransaction();
        const EditLevel step(transaction, above ? undo::InsertOssia : undo::InsertOssiaAgain);
        // Both remember the state before the edit and restore it at the end of the step, when the
        // new staff has shifted things.
        const PlacesOfAllTitles titles(context.GetScore());
        const LinesOnPages lines(context.GetActivePart());
        // Beside an ossia the new one is of the same kind, whichever side was asked for. Beside a
        // normal staff the side decides.
        const CStaff::Kind kind = model->IsOssia() ? model->GetStaff().GetKind()
                                  : above          ? CStaff::OssiaAbove
                                                   : CStaff::OssiaBelow;
        const int32_t x = position.logical.x - model->GetRect().left;
        CMeasure& lineStart = model->FirstMeasure();
        // Asked before the insertion, since an ossia above this staff would then be the first
        // staff itself.
        const bool opensPage = model == model->GetSystemLine().FirstStaff() && model->GetSystemLine().IsFirstOnPage();
        CStaff* staff = context.GetCurrentSystemLine().InsertStaffWithUndo(transaction, *model, !above, kind, x);
        // Room is divided only with a normal staff. An ossia above another ossia takes none from
        // it.
        if (kind == CStaff::OssiaAbove && !lineStart.GetStaff().IsOssia())
            PlaceUnderTitle(transaction, *staff->GetMeasure(lineStart.GetIndex()), lineStart);
        // Comes after PlaceUnderTitle, whose result may still be less than the clef and high notes
        // need.
        if (kind == CStaff::OssiaAbove && opensPage)
            KeepOffTitle(transaction, *staff->GetMeasure(lineStart.GetIndex()));
        CMeasure* measure = staff->GetMeasure(place->measure->GetIndex());
        // Both ends lie in the bar that was clicked, from its start to its right edge, so a new
        // ossia is one bar long.
        CreateOssia(transaction, {measure, 0}, {measure, COssiaChunkData::RightEdge});
        staff->CleanUpOssia(transaction);
        context.GetActivePart().Relayout(); // Its clef and key take room from the notes of the bar.
        // Spacing follows the layout, which has to know the room of clef and key first. The
        // division into lines is restored after that, and the titles come last.
        AutoSpace(transaction, measure->GetSystem());
        if (!context.GetActivePart().pageSetup.FollowsScan())
            lines.Keep(transaction);
        titles.PutBack(transaction);
    }
    context.RefreshIfChanged();
}

// Condition of the menu command and guard in RemoveOssia. There it is asked again after the mouse
// position has been tracked, which may have led to another staff line.
bool IsInOssia(ScoreContext& context)
{
    return context.GetCurrentStaffLine() != nullptr && context.GetCurrentStaffLine()->IsOssia();
}

void RemoveOssia(ScoreContext& context)
{
    const ViewPosition position = context.PositionAt(context.GetView().GetLastPress());
    context.TrackMouse(position);
    if (!IsInOssia(context))
        return;
    StaffLine& staffLine = *context.GetCurrentStaffLine();
    CStaff& staff = staffLine.GetStaff();
    const PlacesOfAllTitles titles(context.GetScore());
    staffLine.EnsureDisplayItems();
    // One staff can hold several ossias on a line. The x inside the staff line tells which of them
    // was meant, and where there is none, nothing is removed.
    CLongChunkData* ossia =
        staff.FindLongChunkData(staffLine.OssiaValueAt(position.logical.x - staffLine.GetRect().left));
    if (ossia == nullptr)
        return;
    {
        CEditTransaction& transaction = context.GetTransaction();
        const EditLevel step(transaction, undo::DeleteOssia);
        const CMeasure& lineStart = staffLine.FirstMeasure();
        const CStaff* next = staff.GetNextStaff();
        // The room goes back only when this is the single ossia of the line, because others would
        // still need it. It has to happen before the deletion, as the spaces of the ossia are read
        // for it.
        if (staff.GetKind() == CStaff::OssiaAbove && next != nullptr && !next->IsOssia() &&
            staffLine.GetOssiaRanges().size() == 1)
            GiveBackRoomForTitle(transaction, lineStart, *next->GetMeasure(lineStart.GetIndex()));
        ossia->DeleteWithUndo(transaction);
        // When the clean-up returns false, the staff goes as a whole. Otherwise it stays.
        if (!staff.CleanUpOssia(transaction))
            staff.DeleteWithUndo(transaction);
        titles.PutBack(transaction);
    }
    context.RefreshIfChanged();
}

} // namespace

void ShowSystemManager(ScoreContext& context, bool superSystem)
{
    CEMFSystemDlg dialog(context, superSystem);
    // Any other result ends here. Only this one asks for the changes in a new document.
    if (dialog.RunModal() != CEMFSystemDlg::ApplyToNew)
        return;
    // The copy has lines and bars of its own, so the place is carried over as a bar index and
    // looked up there.
    const int firstBar = context.GetCurrentSystemLine().FirstBar().GetIndex();
    const CVexmora4Doc& source = context.GetView().GetScoreDocument();
    auto& scores = static_cast<CVexmoraMultiDocTemplate&>(*source.GetTemplate());
    if (auto* copy = static_cast<CVexmora4Doc*>(scores.OpenCopyOfDocument(source, &context.GetActivePart()))) {
        // The copy needs a layout before one of its lines can be found by a bar.
        copy->GetScore().UpdateLayout();
        {
            CEditTransaction withoutHistory(*copy, nullptr);
            const EditLevel step(withoutHistory, undo::SystemManagerChanges);
            CPart& part = *copy->GetScore().GetParts().front();
            const StaffChoices& choices = dialog.GetChoices();
            // Relies on the order of the scopes: those up to FromThisLine start from a line and
            // get the matching one in the copy, and the later ones go to the part as a whole.
            if (choices.scope <= StaffChoices::FromThisLine) // The user wants those lines changed, but not here.
                choices.Apply(withoutHistory, *part.FindSystemLineOfBar(*part.GetSystemManager().GetSystem(firstBar)));
            else
                choices.ApplyToCopy(withoutHistory, part);
        }
        copy->NameAfterPlayer(source.GetTitle(), &context.GetActivePart());
        CVexmora4View& view = *copy->FindMainScoreView();
        // Without page images there is nothing to show beside the score, so its pane stands alone.
        if (!HasPageImages(copy->GetScore()))
            view.GetSplitter().ShowPanes(CEMFSplitter::Panes::ScoreOnly);
        view.ShowEditedScore();
    }
}

// Where a row has a third argument, it is the condition for the command. Both staff dialogs are
// the same one with a different flag, and inserting a staff is possible as soon as one side of the
// current staff allows it.
void RegisterStructureCommands()
{
    RegisterCommandTable<CVexmora4View>(
        CommandTarget::View,
        {
            InsertPartCommand(commands::InsertPartBefore, false),
            InsertPartCommand(commands::InsertPartAfter, true),
            EditCommand(commands::RemovePart, &RemovePart, &HasSeveralParts),
            EditCommand(commands::InsertSystemAbove, &InsertLineAbove),
            EditCommand(commands::InsertSystemBelow, &InsertLineBelow),
            EditCommand(commands::RemoveSystem, &DeleteBarsOfLine),
            EditCommand(commands::RemoveStaff, &DeleteCurrentStaff, &HasSeveralStaves),
            EditCommand(commands::SystemManager, [](ScoreContext& context) { ShowSystemManager(context, false); }),
            EditCommand(
                commands::InsertStaff, [](ScoreContext& context) { ShowSystemManager(context, true); },
                [](ScoreContext& context) { return CanInsertStaff(context, false) || CanInsertStaff(context, true); }),
            EditCommand(commands::PartLinking, [](ScoreContext& context) { CRelinkDlg(context).RunModal(); }),
            EditCommand(commands::InsertOssiaAbove, [](ScoreContext& context) { InsertOssia(context, true); }),
            EditCommand(commands::InsertOssiaBelow, [](ScoreContext& context) { InsertOssia(context, false); }),
            EditCommand(commands::RemoveOssia, &RemoveOssia, &IsInOssia),
        });
}

} // namespace vx

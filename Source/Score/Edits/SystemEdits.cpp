// Undoable edits of bars.

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/BarlineSigns.h"
#include "Score/Edits/ControlHandover.h"
#include "Score/Edits/CutLinks.h"
#include "Score/Edits/LoudnessHandover.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/RepeatsTakenAlong.h"
#include "Score/Edits/TempoHandover.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/BarOperations.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Operations/StaffOperations.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

// The manager

CStaff* CSystemManager::InsertStaffWithUndo(CEditTransaction& transaction, CStaff::Kind kind, int index)
{
    // The index is held within the present staves, so with three of them 7 becomes 3 and -1
    // becomes 0. The ids of the staff and of one measure for each bar are drawn before the
    // operation runs, and the staff is found again by its id at the end.
    StaffPlace place = {part.GetId(), transaction.NextObjectId(), std::clamp(index, 0, GetStaffCount()), kind, {}};
    for (size_t i = 0; i < bars.size(); ++i)
        place.measures.push_back(transaction.NextObjectId());
    VisitingNotes visitors(transaction);
    // Only a staff that comes between two others can part a note from a measure it visits. With
    // place.index 1, a note of staff 0 that visits staff 1 is sent home, while one of staff 1 that
    // visits staff 2 is unchanged. The indices compared are those before the insertion, so this
    // has to come before the operation.
    if (kind == CStaff::Normal && place.index > 0 && place.index < GetStaffCount()) {
        const auto isBefore = [&](const CMeasure& measure) { return measure.GetStaffIndex() < place.index; };
        for (const auto& bar : bars) {
            visitors.Redirect(*bar, [&](const CMeasure& own, const CMeasure& host) {
                return isBefore(own) != isBefore(host) ? VisitingNotes::Home : VisitingNotes::Unchanged;
            });
        }
    }
    transaction.Run<COpStaffIns>(place);
    visitors.Settle();
    return part.FindStaffById(place.id);
}

/// Tells the automatic drum track, where this part has it, of a bar that has come or is going.
template <class Change>
static void MoveDrumPatterns(CEditTransaction& transaction, CPart& part, Change change)
{
    CScore* score = part.GetScore();
    if (score == nullptr || score->GetDrumPart() != &part || score->GetDrumTrackPlan().GetEntries().size() < 2)
        return;
    // The change is made to a copy, which is then set as a whole, so that the transaction can undo
    // it. A plan of fewer than two entries never gets here.
    DrumTrackPlan plan = score->GetDrumTrackPlan();
    change(plan);
    score->SetDrumTrackWithUndo(transaction, plan, &part);
}

// hadUpbeat must be asked before the edit, because the comparison is with what BeginsWithUpbeat()
// says now. The number becomes 1 only where the piece has lost its upbeat and its setting is still
// 0; a different number stays.
void CSystemManager::CountFirstBarUnlessUpbeat(CEditTransaction& transaction, bool hadUpbeat)
{
    CScore* score = part.GetScore();
    if (score != nullptr && hadUpbeat && !BeginsWithUpbeat() &&
        score->GetDocument().GetPageInt(setting::FirstBarNumber) == 0)
        transaction.Run<COpScoreFirstBarNumber>(*score, 1);
}

// An index at or below 0 puts the bar at the front, one beyond the end behind the last bar. What
// depends on the old order is settled before the operation runs; the drum patterns, the repeat
// number and the opening tempo follow when the bar is in place.
CSystem* CSystemManager::InsertSystemWithUndo(CEditTransaction& transaction, int index, bool barlineBefore)
{
    // The bar that will stand behind the new one may repeat the bar before it. Its repeats are
    // written out while that one is still its neighbour, as they would otherwise repeat the new
    // bar.
    if (const CSystem* next = GetSystem(std::max(index, 0)))
        WriteOutRepeats(transaction, *next);
    if (CBarlineChunk& start = *GetFirstSystem()->GetStartBarline();
        index <= 0 && start.GetKind() != CBarlineChunk::None) {
        BarlineSigns signs(start); // Files may have such a start from music that was deleted.
        signs.DropEndOfMusic();
        signs.WriteTo(transaction, start);
    }
    BarPlace place = {part.GetId(),
                      transaction.NextObjectId(),
                      transaction.NextObjectId(),
                      std::clamp(index, 0, GetSystemCount()),
                      barlineBefore,
                      {}};
    for (size_t i = 0; i < staves.size(); ++i)
        place.measures.push_back(transaction.NextObjectId());
    // The last line may end far from the margin. Then what is added behind it belongs into the same line. The long view
    // has but one line of any piece, and on a scan each line has its place.
    const bool followsScan = part.pageSetup.FollowsScan();
    // This is asked before the insertion, while the count is still the index behind the last bar:
    // with 8 bars, only place.index 8 adds to the end.
    if (place.index == GetSystemCount() && part.GetScore()->GetViewMode() != CScore::LongView &&
        !part.NeedsPagination() && (!followsScan || part.CollectLines().size() == 1))
        part.CollectLines().back()->FirstBar().SetParamWithUndo(transaction, CSystem::RightIndent, 0);
    transaction.Run<COpSystemIns>(place);
    CSystem* inserted = part.FindBarById(place.id);
    MoveDrumPatterns(transaction, part, [&](DrumTrackPlan& plan) { plan.MeasuresInserted(place.index, 1); });
    // A repeat from the start of the piece needs no sign, but its number stands there.
    CBarlineChunk& start = *GetFirstSystem()->GetStartBarline();
    // After an insertion at 0, the end barline of the first bar is where the music used to start.
    // Its repeat number goes to the new start, unless it opens a repeat there and so keeps the
    // number for itself.
    const CBarlineChunk& formerStart = *GetFirstSystem()->GetEndBarline();
    if (place.index == 0 && !formerStart.OpensRepeat() && formerStart.GetRepeatCount() != start.GetRepeatCount())
        start.SetParamWithUndo(transaction, CBarlineChunk::RepeatCountParam, formerStart.GetRepeatCount());
    // A new first bar opens with the tempo at which the bar behind it starts.
    if (place.index == 0 && inserted->GetNextSystem() != nullptr)
        SetOpeningTempo(transaction, *inserted, FindTempoAtStart(*inserted->GetNextSystem()));
    return inserted;
}

// Expects the barline at which the piece ended before bars were added. If none were added, both
// barlines are the same one, whose final kind fails the second test, and nothing changes.
void CSystemManager::MoveFinalBarlineToEnd(CEditTransaction& transaction, CBarlineChunk& formerEnd)
{
    CBarlineChunk& end = *GetLastSystem()->GetEndBarline();
    const bool opensRepeat = formerEnd.GetKind() == CBarlineChunk::FinalStartRepeat; // of what has been added
    const bool endsInRepeat = end.GetKind() == CBarlineChunk::EndRepeat;
    if ((formerEnd.GetKind() != CBarlineChunk::Final && !opensRepeat) ||
        (end.GetKind() != CBarlineChunk::Single && !endsInRepeat))
        return;
    const CSystem* added = formerEnd.GetFollowingBar();
    // Where the added music is repeated, the former end becomes the start of that repeat,
    // otherwise a single barline.
    const bool isRepeated = opensRepeat || (added != nullptr && IsRepeatedFrom(*added)); // and not what ended here, too
    formerEnd.SetParamWithUndo(transaction, CBarlineChunk::KindParam,
                               isRepeated ? CBarlineChunk::StartRepeat : CBarlineChunk::Single);
    // An end that closes a repeat keeps its kind, as Final would take the repeat sign away.
    if (!endsInRepeat)
        end.SetParamWithUndo(transaction, CBarlineChunk::KindParam, CBarlineChunk::Final);
}

// Bars

void CSystem::ResizeWithUndo(CEditTransaction& transaction, int32_t newWidth)
{
    transaction.Run<COpSystemResize>(*this, newWidth);
}

void CSystem::SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value)
{
    // An unchanged value adds no operation, so CopyLayoutTo and ScaleWithUndo can set their
    // parameters without comparing them first.
    if (value != GetParam(param))
        transaction.Run<COpSystemFavSysParam>(*this, param, value);
}

// A count of 0 takes the multi-bar rest away and leaves the measures as they are. With another
// count they are emptied before the rest is set.
void CSystem::SetMultiRestWithUndo(CEditTransaction& transaction, int32_t count)
{
    const EditLevel level(transaction, undo::InsertMultiRest);
    for (const auto& measure : measures) {
        if (count != 0) {
            // A bar behind that repeats this measure gets the notes written out first, since they
            // are deleted below.
            WriteOutRepeatBehind(transaction, *measure);
            if (measure->RepeatsLast())
                measure->SetRepeatLastWithUndo(transaction, false);
            measure->SetDoubtfulWithUndo(transaction, false); // A bar is doubtful where its rest has not been read.
        }
        // The search starts anew after each deletion, because the event found before is gone from
        // the measure. With a count of 0 the loop ends at once.
        while (CMeasureChunk* event = count == 0 ? nullptr : measure->FindChunkByTag(tags::VerticalEvent))
            event->DeleteWithUndo(transaction);
    }
    transaction.Run<COpSystemSetMultiRest>(*this, count);
}

CTimeSignatureChunk* CSystem::SetTimeSignatureWithUndo(CEditTransaction& transaction, int32_t numerator,
                                                       int32_t denominator)
{
    // The written numbers are compared, so 2/2 in place of 4/4 is a change although both bars are
    // equally long.
    if (timeSignature != nullptr && timeSignature->GetWrittenNumerator() == numerator &&
        timeSignature->GetWrittenDenominator() == denominator)
        return timeSignature.get();
    // A bar that only goes on in an earlier metre first gets a signature of its own, to which the
    // change below then applies.
    if (!BeginsTimeSignature())
        CTimeSignatureChunk::Insert(transaction, *this);
    timeSignature->ChangeWithUndo(transaction, numerator, denominator, true);
    return timeSignature.get();
}

// Measures are paired by staff index, and a staff that the target lacks is passed over. Without
// visibility the space above the line is copied too; with it, the target keeps its own.
void CSystem::CopyLayoutTo(CEditTransaction& transaction, CSystem& target, bool withVisibility, bool skipLines)
{
    for (const auto& measure : measures) {
        if (CMeasure* other = target.GetMeasure(measure->GetStaffIndex()))
            measure->CopySettingsTo(transaction, *other, withVisibility, skipLines);
    }
    for (const Param param : {LineSpacing, LeftIndent, RightIndent, LabelPosition})
        target.SetParamWithUndo(transaction, param, params[param]);
    if (!withVisibility)
        target.SetParamWithUndo(transaction, TopOffset, params[TopOffset]);
}

/// A clef that began here begins in the next bar, unless that has its own.
static void HandOverClef(CEditTransaction& transaction, const CMeasure& measure)
{
    // The clef moves only if it stands in this very measure and still holds where the next begins.
    // If the next bar has its own, GetStartClef() returns that one, and this clef goes with its
    // bar.
    CMeasure* next = measure.GetNextSystemMeasure();
    CClefChunk* clef = measure.GetEndClef();
    if (next != nullptr && clef != nullptr && clef->GetMeasure() == &measure && next->GetStartClef() == clef)
        transaction.Run<COpMeasureChunkMove>(*clef, *next, 0);
}

bool CSystem::DeleteWithUndo(CEditTransaction& transaction)
{
    // Asked beforehand, as the count changes with the deletion. The only bar of a piece stays, and
    // the result is then false.
    const bool goes = manager->GetSystemCount() > 1;
    DeleteWithUndo(transaction, {this});
    return goes;
}

/// Returns those that stay behind bars that go, which are in their order.
static std::vector<const CMeasure*> FindMeasuresBehind(const std::vector<CSystem*>& going)
{
    // Each unbroken run of bars adds the measures of one bar. If bars 3, 4 and 7 go, those of 5
    // and 8 are returned; a run that reaches the end of the piece adds none.
    std::vector<const CMeasure*> behind;
    for (size_t i = 0; i < going.size(); ++i) {
        const CSystem* next = going[i]->GetNextSystem();
        if (next == nullptr || (i + 1 < going.size() && next == going[i + 1]))
            continue;
        for (const auto& measure : next->GetMeasures())
            behind.push_back(measure.get());
    }
    return behind;
}

/// The bar that is left of all music when that goes is no ending any more, and repeats nothing.
static void DropSignsOfEmptyBar(CEditTransaction& transaction, const CSystem& bar)
{
    if (bar.HasMusic())
        return;
    for (CBarlineChunk* barline : {bar.GetStartBarline().get(), bar.GetEndBarline().get()}) {
        BarlineSigns signs(*barline);
        signs.DropEndsAndEndings();
        signs.StartRepeat(false);
        signs.WriteTo(transaction, *barline);
    }
}

// The bars must belong to one manager and be in their order. A piece keeps at least one bar: if
// all 5 of 5 are given, the last is taken off the list and 4 are deleted. What has to outlast them
// is gathered before the deletion and restored after it.
void CSystem::DeleteWithUndo(CEditTransaction& transaction, std::vector<CSystem*> bars)
{
    const CSystem* left = nullptr;
    if (!bars.empty() && static_cast<int>(bars.size()) == bars.front()->manager->GetSystemCount()) {
        left = bars.back();
        bars.pop_back();
    }
    // Either no bars were given, or the only bar of the piece was, which can lose no more than its
    // signs.
    if (bars.empty())
        return left == nullptr ? void() : DropSignsOfEmptyBar(transaction, *left);
    CSystemManager& manager = *bars.front()->manager;
    const bool hadUpbeat = manager.BeginsWithUpbeat();
    HandOverTempo(transaction, bars);
    DropJumpsOfDeletedMusic(transaction, bars);
    DropEndingsOfDeletedMusic(transaction, bars);
    // Found for the whole list before the loop below rewrites the first barline.
    const std::vector<bool> closesWholeRepeat = FindEndsOfWholeRepeats(bars);
    // The index equals i only for bars that go in one run from the start of the piece. If bars 0,
    // 1 and 5 go, it holds for the first two, but not for bar 5, which is third in the list.
    for (size_t i = 0; i < bars.size(); ++i)
        BarlineSigns::WithoutBar(*bars[i], bars[i]->index == static_cast<int>(i), closesWholeRepeat[i])
            .WriteTo(transaction, *bars[i]->GetEndBarline());
    std::vector<const CMeasure*> going;
    for (const CSystem* bar : bars) {
        for (const auto& measure : bar->measures)
            going.push_back(measure.get());
    }
    // Both keep what holds behind the bars, so they must be built while these are still there.
    // Restore() comes when the last has gone.
    const ControlsBehind controls(going);
    const LoudnessBehind loudness(FindMeasuresBehind(bars));
    // The last one goes first. So an undo brings each back behind those before it, and has no others to move.
    for (auto bar = bars.rbegin(); bar != bars.rend(); ++bar)
        (*bar)->DeleteWithStartBarline(transaction);
    controls.Restore(transaction);
    loudness.Restore(transaction);
    if (left != nullptr)
        DropSignsOfEmptyBar(transaction, *left);
    manager.CountFirstBarUnlessUpbeat(transaction, hadUpbeat);
}

/// Whether a bar writes the metre that holds before it anyway.
static bool RepeatsMetre(const CSystem* before, const CSystem* bar)
{
    // Only a bar with a signature of its own can repeat a metre. One that merely goes on in it
    // gives false, and so does a missing neighbour on either side.
    if (before == nullptr || bar == nullptr || !bar->BeginsTimeSignature() || before->GetTimeSignature() == nullptr)
        return false;
    const CTimeSignatureChunk &former = *before->GetTimeSignature(), &own = *bar->GetTimeSignature();
    return former.GetWrittenNumerator() == own.GetWrittenNumerator() &&
           former.GetWrittenDenominator() == own.GetWrittenDenominator();
}

// Deletes one bar and mends what its neighbours took from it. Returns false, with nothing changed,
// when it is the only one.
bool CSystem::DeleteWithStartBarline(CEditTransaction& transaction)
{
    if (manager->GetSystemCount() == 1)
        return false;
    for (const auto& measure : measures) {
        // Repeats behind this measure get its music before it goes. One that is a repeat itself
        // has none to give: when the second of two repeats in a row loses the first, it stands
        // behind the same model.
        if (!measure->RepeatsLast())
            WriteOutRepeatBehind(transaction, *measure);
        // When the first bar goes, the next has nothing before it that it could repeat.
        CMeasure* following = IsFirstInPart() ? measure->GetNextSystemMeasure() : nullptr;
        if (following != nullptr && following->RepeatsLast()) // an empty one
            following->SetRepeatLastWithUndo(transaction, false);
    }
    const CSystem *previous = GetPrevSystem(), *next = GetNextSystem();
    // Found before the deletion, while this bar still has its neighbours. If the next bar already
    // writes the metre of this one again, or the start barline divides pieces, its signature is
    // there on purpose and stays.
    const bool isMeantToRepeat = RepeatsMetre(this, next) || DividesPieces(*GetStartBarline());
    for (const auto& measure : measures)
        ShortenSpanners(transaction, *measure);
    ScoreObjectList contents;
    CollectInto(contents);
    CutLinksWithUndo(transaction, contents);
    for (const auto& measure : measures)
        HandOverClef(transaction, *measure);
    // The index is read while the bar is still in its place.
    MoveDrumPatterns(transaction, manager->GetPart(), [&](DrumTrackPlan& plan) { plan.MeasuresDeleted(index, 1); });
    const bool isDeleted = transaction.Run<COpSystemDel>(*this); // keys and metres go on by themselves
    // In 4/4, 3/4, 4/4 the deletion of the middle bar leaves a second 4/4 that says nothing new,
    // so that signature goes.
    if (!isMeantToRepeat && RepeatsMetre(previous, next))
        next->GetTimeSignature()->DeleteWithUndo(transaction);
    return isDeleted;
}

void CSystem::ScaleWithUndo(CEditTransaction& transaction, int percent)
{
    // The product is formed in 64 bits, since a large length times the percentage can exceed 32.
    // The division drops the fraction: 1801 at 50 percent gives 900.
    const auto scaled = [&](int64_t length) { return static_cast<int32_t>(length * percent / 100); };
    for (const Param param : {LineSpacing, LeftIndent, RightIndent, LabelPosition, TopOffset})
        SetParamWithUndo(transaction, param, scaled(params[param]));
    ResizeWithUndo(transaction, scaled(nominalWidth));
    for (const auto& measure : measures)
        measure->ScaleWithUndo(transaction, percent);
}

void CSystem::ShowAllMeasuresWithUndo(CEditTransaction& transaction)
{
    // Hidden ossias stay hidden; only the other staves are shown again.
    for (const auto& measure : measures) {
        if (!measure->IsVisible() && !measure->GetStaff().IsOssia())
            measure->SetVisibleWithUndo(transaction, true);
    }
}

} // namespace vx

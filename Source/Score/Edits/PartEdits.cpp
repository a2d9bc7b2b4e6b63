// Undoable edits that go through a whole part.

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/LongRest.h"
#include "Score/Edits/LoudnessHandover.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/SelectedBars.h"
#include "Score/Edits/StemsBesideVoices.h"
#include "Score/Edits/TempoHandover.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/UnifiedKeys.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Edits/VoicesOfPlayer.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include "Score/Edits/PasteContext.h"
#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <unordered_set>
#include <utility>
#include <vector>

namespace vx {

namespace {

/// A bar may take over the repeat sign of those that are deleted behind it, whose dots need room.
class BarlinesBefore
{
public:
    // Must be built while the doomed bars still stand in the part, since it asks them for their
    // predecessors. It notes those predecessors that stay, with their barline kinds. If bars 3 and
    // 4 go, bar 2 is noted; bar 3 is not, as it is itself in the list. The first bar of the part
    // has no predecessor.
    explicit BarlinesBefore(const std::vector<CSystem*>& deleted)
    {
        for (const CSystem* bar : deleted) {
            CSystem* previous = bar->GetPrevSystem();
            if (previous != nullptr && std::find(deleted.begin(), deleted.end(), previous) == deleted.end())
                kinds.emplace_back(previous, previous->GetEndBarline()->GetKind());
        }
    }

    // Compares with the kinds noted at construction, so it belongs after the deletion. Bars whose
    // end barline kept its kind are left with their spacing.
    void MakeRoomForOthers(CEditTransaction& transaction) const
    {
        for (const auto& [bar, formerKind] : kinds) {
            if (bar->GetEndBarline()->GetKind() != formerKind)
                SpaceNaturally(transaction, *bar, true);
        }
    }

private:
    std::vector<std::pair<CSystem*, CBarlineChunk::Kind>> kinds;
};

// Leaves one time signature in the part, at its first bar. The later ones are deleted first, then
// the first bar gets one if it has none.
void UnifyTimeSignatures(CEditTransaction& transaction, const CSystemManager& manager)
{
    for (const auto& bar : manager.GetSystems()) {
        if (!bar->IsFirstInPart() && bar->BeginsTimeSignature())
            bar->GetTimeSignature()->DeleteWithUndo(transaction);
    }
    if (manager.GetFirstSystem()->GetTimeSignature() == nullptr)
        CTimeSignatureChunk::Insert(transaction, *manager.GetFirstSystem()); // It begins as common time.
}

// Measures are matched by staff index. A staff that the line of the model bar doesn't show gives
// no settings, so its measures in other bars keep theirs, while the line spacing is copied to all
// other bars.
void CopySpacingFromBar(CEditTransaction& transaction, const CSystem& model)
{
    for (const auto& bar : model.GetManager().GetSystems()) {
        if (bar.get() == &model)
            continue;
        bar->SetParamWithUndo(transaction, CSystem::LineSpacing, model.GetParam(CSystem::LineSpacing));
        for (const auto& measure : model.GetMeasures()) {
            if (measure->IsShownInLine())
                measure->CopySettingsTo(transaction, *bar->GetMeasure(measure->GetStaffIndex()), false, true);
        }
    }
}

// Rests are events without notes, so a measure full of rests is silent, and so is one without
// events.
bool IsSilent(const CMeasure& measure)
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    return std::all_of(events.begin(), events.end(),
                       [](const CVerticalEventChunk* event) { return event->CollectNotes().empty(); });
}

/// A staff that is hidden where it is silent often has rests there, which go with the bar.
bool StandsForNothing(const CSystem& bar)
{
    const auto& measures = bar.GetMeasures();
    // In a bar with all its measures hidden, leftover rests don't count. Otherwise the bar must
    // really be empty, and a multi-bar rest or a repeat of the last measure keeps it, because
    // these stand for bars or music although no notes are written.
    if (bar.AllMeasuresHidden())
        return std::all_of(measures.begin(), measures.end(), [](const auto& measure) { return IsSilent(*measure); });
    return bar.IsEmpty() && bar.GetMultiRestCount() == 0 && !bar.AnyMeasureRepeatsLast();
}

/// Whoever chooses a text, a tempo or another sign over an empty bar does not mean the bar.
bool AreOnlySignsSelected(const CSystem& bar)
{
    const auto& measures = bar.GetMeasures();
    // This also holds for a bar in which nothing at all is selected, so callers that need a
    // selection have to test for it separately.
    return std::none_of(measures.begin(), measures.end(), [](const auto& measure) {
        const std::vector<CVerticalEventChunk*> events = measure->CollectVerticalEvents();
        return measure->IsMeasureSelected() ||
               std::any_of(events.begin(), events.end(),
                           [](const CVerticalEventChunk* event) { return !event->CollectSelectedVoices().empty(); });
    });
}

bool AreAllNotesSelected(const CMeasure& measure)
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    // Compares the number of selected voices with that of all voices, event by event. A chord
    // event with two voices of which one is selected makes this false. A measure without events
    // passes, which callers must allow for.
    return std::all_of(events.begin(), events.end(), [](const CVerticalEventChunk* event) {
        return event->CollectSelectedVoices().size() == event->CollectVoices().size();
    });
}

/// Notes sound by the key that is left, as when the delete tool takes one away.
void DeleteSelectedKeys(CEditTransaction& transaction, const CPart& part)
{
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            // A key signature in a selected measure is left alone here, as the deletion of the
            // measure's content deals with it later.
            if (!measure->IsMeasureSelected() && measure->BeginsKeySignature() &&
                measure->GetKeySignature()->IsSelected())
                measure->GetKeySignature()->DeleteWithUndo(transaction);
        }
    }
}

} // namespace

void CPart::UnifyScore(CEditTransaction& transaction, const UnifyOptions& options)
{
    {
        // The edit level and the update pause end with this inner block, so that the layout below
        // runs on a system manager that updates again.
        const EditLevel level(transaction, undo::UnifyScore);
        const CSystemManager::UpdatePause pause(*systemManager);
        for (const auto& staff : systemManager->GetStaves()) {
            staff->RemoveRedundantKeySignatures(transaction);
            staff->RemoveRedundantClefs(transaction);
            if (options.clefs)
                staff->ResetClefs(transaction);
        }
        // The two ways of unifying keys exclude each other: one takes them from the first measure,
        // the other goes through the bars one by one. Any other value leaves the keys as they are,
        // apart from the redundant ones removed above.
        if (options.keys == UnifyOptions::KeysOfFirstMeasure)
            UnifyKeysWithFirstMeasure(transaction, *systemManager);
        if (options.keys == UnifyOptions::KeysOfTopStaff) {
            for (const auto& bar : systemManager->GetSystems())
                bar->UnifyKeySignatures(transaction);
        }
        if (options.timeSignatures)
            UnifyTimeSignatures(transaction, *systemManager);
        if (options.spacingModel != nullptr)
            CopySpacingFromBar(transaction, *options.spacingModel);
    }
    Relayout();
}

void CPart::RemoveEmptyOssiaStaves(CEditTransaction& transaction)
{
    // Runs from the last staff to the first, so that deleting one doesn't shift the indexes of
    // those still to be looked at.
    for (int i = systemManager->GetStaffCount() - 1; i >= 0; --i) {
        CStaff& staff = *systemManager->GetStaff(i);
        // A false result means that the staff has no reason to stay, and it is deleted.
        if (!staff.CleanUpOssia(transaction))
            staff.DeleteWithUndo(transaction);
    }
}

/// Then its titles go, too, when another piece with its own ones follows.
static bool LosesFirstPiece(const CPart& part)
{
    // Walks from the front until something decides. Suppose the next titled piece begins at bar 9:
    // if bars 1 to 8 are all selected the answer is true at bar 9, whether or not that one is
    // selected; if bar 8 is not, it is false at bar 8. When the loop runs out, the whole part is
    // selected.
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (BeginsMovement(*bar) && BeginsWithTitle(*part.FindSystemLineOfBar(*bar)))
            return true;
        if (!IsSelectedWholly(*bar))
            return false;
    }
    return true;
}

/// Returns the bar with which the next piece of a book begins, when the first one goes whose title the page prints.
static CSystem* FindNextOfBook(const CPart& part)
{
    const auto& bars = part.GetSystemManager().GetSystems();
    // The first bar that stays is the candidate. It doesn't count when it is the very first bar,
    // as then nothing goes in front of it, or when no bar stays. It must also open its line, and
    // the part must be the only one of the score and show its title.
    const auto next = std::find_if(bars.begin(), bars.end(), [](const auto& bar) { return !IsSelectedWholly(*bar); });
    const bool isTitled = next != bars.begin() && next != bars.end() && BeginsTitledPiece(**next) &&
                          (*next)->OpensLine() && part.showTitle && part.GetScore()->GetParts().size() == 1;
    return isTitled ? next->get() : nullptr;
}

// Hidden measures needn't be selected, but at least one measure must be, or a bar with nothing
// visible would count as selected. With two visible measures selected and a hidden one not, the
// bar is selected wholly.
bool IsSelectedWholly(const CSystem& bar)
{
    const auto& measures = bar.GetMeasures();
    // The bar of a title page may have no staves that show.
    return std::any_of(measures.begin(), measures.end(), std::mem_fn(&CMeasure::IsMeasureSelected)) &&
           std::all_of(measures.begin(), measures.end(),
                       [](const auto& measure) { return measure->IsMeasureSelected() || !measure->IsVisible(); });
}

bool CPart::IsSelectedWholly() const
{
    const auto& bars = systemManager->GetSystems();
    // The qualifier is needed: inside the class the plain name would find this member function,
    // which takes no bar.
    return std::all_of(bars.begin(), bars.end(), [](const auto& bar) { return vx::IsSelectedWholly(*bar); });
}

/// Returns the indexes of the pages that lose all their bars, from the last one, unless all do.
static std::vector<int> FindPagesThatGo(const CPart& part)
{
    std::vector<int> going;
    // The descending order lets pages be dropped by index one after another without shifting the
    // rest.
    for (int index = part.GetPageCount() - 1; index >= 0; --index) {
        const auto& lines = part.GetPage(index)->GetLines();
        if (std::all_of(lines.begin(), lines.end(), [](const auto& line) {
                const std::vector<CSystem*> bars = line->GetBars();
                return std::all_of(bars.begin(), bars.end(), [](const CSystem* bar) { return IsSelectedWholly(*bar); });
            }))
            going.push_back(index);
    }
    // Of three pages, losing the last and the first gives 2, 0. Losing all three gives an empty
    // list, since 3 is not less than 3.
    return going.size() < part.GetPages().size() ? going : std::vector<int>();
}

/// A staff is not shown where its measures are deleted alone. Notes of others that stand on it there come home.
static void EmptySelectedMeasuresOfVisitors(CEditTransaction& transaction, const CPart& part)
{
    VisitingNotes visitors(transaction);
    for (const auto& bar : part.GetSystemManager().GetSystems())
        visitors.Redirect(*bar, [](const CMeasure& own, const CMeasure& host) {
            // Notes come home when the measure that hosts them is selected and their own is not.
            // If both are selected, they are left to go with the deletion.
            return host.IsMeasureSelected() && !own.IsMeasureSelected() ? VisitingNotes::Home
                                                                        : VisitingNotes::Unchanged;
        });
    visitors.Settle();
}

static bool IsStaffShownBeside(const CMeasure& going)
{
    const SystemLine* line = going.GetStaff().GetPart().FindSystemLineOfBar(going.GetSystem());
    // A bar that isn't found in a line gives an empty list, and so the answer false. The bar of
    // the measure itself is among those checked, but a selected measure can't count for itself.
    const std::vector<CSystem*> bars = line == nullptr ? std::vector<CSystem*>() : line->GetBars();
    return std::any_of(bars.begin(), bars.end(), [&](const CSystem* bar) {
        const CMeasure& measure = *bar->GetMeasure(going.GetStaffIndex());
        return measure.IsVisible() && !measure.IsMeasureSelected();
    });
}

static bool LosesTempoLine(const CMeasure& going)
{
    const auto& spanners = going.GetStaff().GetSpanners();
    // The line counts as lost when it starts in this measure and ends in a selected one.
    // Completeness is tested before the end marker is used.
    return std::any_of(spanners.begin(), spanners.end(), [&](const auto& line) {
        return line->tag == tags::Accelerando && line->IsComplete() && line->GetStartMarker()->GetMeasure() == &going &&
               line->GetEndMarker()->GetMeasure()->IsMeasureSelected();
    });
}

/// The others play on where only some staves are emptied. Their tempos and rehearsal marks stay over an empty measure,
/// or come to one that is left when the line no longer shows the staff.
struct SharedSigns
{
    std::unordered_set<const CMeasure*> keepers;
    std::vector<const CSystem*> handedOver; ///< the bars in which another staff has got them
};

static SharedSigns KeepSharedSigns(CEditTransaction& transaction, const std::vector<CSystem*>& touched)
{
    SharedSigns shared;
    for (const CSystem* bar : touched) {
        for (const auto& measure : bar->GetMeasures()) {
            // Bars that are selected wholly are left out, because their tempo is handed over
            // separately and no other staff plays on in them.
            if (!measure->IsMeasureSelected() || IsSelectedWholly(*bar))
                continue;
            // Done before the test for shared signs, so that a tempo line is handed over even from
            // a measure that has no such signs.
            if (LosesTempoLine(*measure))
                HandOverTempoLines(transaction, *measure);
            const auto& chunks = measure->GetChunks();
            if (std::none_of(chunks.begin(), chunks.end(), [](const auto& chunk) { return ConcernsAll(*chunk); }))
                continue;
            // If the line still shows the staff through another measure, the signs can stay over
            // the emptied one, and the measure becomes a keeper. Otherwise they move to another
            // staff, and the bar is noted because it will need room for them.
            if (IsStaffShownBeside(*measure)) {
                shared.keepers.insert(measure.get());
                continue;
            }
            HandOverSharedSigns(transaction, *measure);
            shared.handedOver.push_back(bar);
        }
    }
    return shared;
}

namespace {

/// Takes out what is selected, and the bars for which nothing is left to stand.
class SelectionDeletion
{
public:
    SelectionDeletion(CEditTransaction& transaction, CPart& part) : transaction(transaction), part(part) {}

    // The order matters throughout. What depends on the selection or on the old neighbours is
    // gathered first, then symbols go, then bars, and what was gathered is put to use at the end.
    void Run()
    {
        for (const auto& bar : part.GetSystemManager().GetSystems())
            Remember(*bar);
        // Taken before anything is deleted, as the neighbours behind the selection can't be found
        // once the selection is cleared.
        const LoudnessBehind loudness(FindMeasuresBehindSelected());
        if (touchesWholeMeasures)
            KeepWhatOthersNeed();
        // Must come before the symbols are deleted, which also deselects the measures. Bars
        // dropped here stay even if they turn out empty.
        const auto stays = [](const CSystem* bar) { return AreOnlySignsSelected(*bar); };
        touched.erase(std::remove_if(touched.begin(), touched.end(), stays), touched.end());
        DeleteSymbols();
        // Now that the symbols are gone, the list shrinks to bars for which nothing is left. From
        // here on it means the bars that go, and the later steps rely on that.
        touched.erase(
            std::remove_if(touched.begin(), touched.end(), [](const CSystem* bar) { return !StandsForNothing(*bar); }),
            touched.end());
        // Both objects read the bars as they stand before the deletion, so they can't be created
        // later.
        const BarlinesBefore barlines(touched);
        const MetreChanges metres(ListBarsThatStay());
        {
            const CSystemManager::UpdatePause pause(part.GetSystemManager());
            CSystem::DeleteWithUndo(transaction, touched);
        }
        loudness.Restore(transaction);
        metres.DropRepeated(transaction);
        KeepShortBars();
        LayOut();
        // Runs after the layout, so that the natural spacing of these bars is not overwritten by
        // it.
        barlines.MakeRoomForOthers(transaction);
        pitches.WriteAccidentals(transaction);
    }

private:
    std::vector<const CMeasure*> FindMeasuresBehindSelected() const
    {
        std::vector<const CMeasure*> behind;
        // For a staff with measures 3 to 5 selected this gives measure 6 alone, since 4 and 5 are
        // selected themselves. A selection that reaches the end of the part gives nothing.
        for (const CSystem* bar : touched) {
            for (const auto& measure : bar->GetMeasures()) {
                const CMeasure* next = measure->GetNextSystemMeasure();
                if (measure->IsMeasureSelected() && next != nullptr && !next->IsMeasureSelected())
                    behind.push_back(next);
            }
        }
        return behind;
    }

    // Relies on the list of touched bars having been narrowed to those that go.
    std::vector<CSystem*> ListBarsThatStay() const
    {
        std::vector<CSystem*> staying;
        for (const auto& bar : part.GetSystemManager().GetSystems()) {
            if (std::find(touched.begin(), touched.end(), bar.get()) == touched.end())
                staying.push_back(bar.get());
        }
        return staying;
    }

    void Remember(CSystem& bar)
    {
        const auto& measures = bar.GetMeasures();
        const bool hasSelection = std::any_of(measures.begin(), measures.end(), [](const auto& measure) {
            return measure->IsMeasureSelected() || measure->HasSelection(0);
        });
        for (const auto& measure : measures) {
            // Only partly selected measures get past this line. Their remaining notes may need
            // their stems turned, whereas a measure selected as a whole leaves none.
            if (measure->IsMeasureSelected() || !measure->HasSelection(0))
                continue;
            stems.emplace_back(*measure);
            if (AreAllNotesSelected(*measure))
                WriteOutRepeatBehind(transaction, *measure);
        }
        if (hasSelection) {
            touched.push_back(&bar);
            pitches.Remember(bar);
        }
        // Whole measures are concerned if one is selected as such, or if all notes in the visible
        // measures are. The check for signs is needed because an empty measure passes the test for
        // notes: a lone text selected over an empty bar would otherwise count. The flag gathers
        // over all bars and is not reset.
        touchesWholeMeasures |=
            std::any_of(measures.begin(), measures.end(), std::mem_fn(&CMeasure::IsMeasureSelected)) ||
            (hasSelection && !AreOnlySignsSelected(bar) &&
             std::all_of(measures.begin(), measures.end(), [](const auto& measure) {
                 return !measure->IsVisible() || AreAllNotesSelected(*measure); // Then the bar may go.
             }));
    }

    void KeepWhatOthersNeed()
    {
        // Creating this also tells the layout step later that whole measures were emptied.
        pages.emplace(transaction, part);
        verses = VersesBelowSongs(transaction, part);
        // The page indexes refer to the pages before the deletion, and the selection must still be
        // in place to find them.
        goingPages = FindPagesThatGo(part);
        if (CSystem* next = FindNextOfBook(part))
            textsOfNextPiece = GiveFirstPageTo(transaction, part, *next);
        if (!LosesFirstPiece(part))
            pages->TakeTextsOut(); // It also notes where the titles of later pieces stand.
        HandOverTextsOfLaterPages(transaction, part);
        std::vector<CSystem*> going;
        // The tempo is handed on for bars that go wholly. For bars where some staves stay, the
        // shared signs are dealt with staff by staff below.
        std::copy_if(touched.begin(), touched.end(), std::back_inserter(going),
                     [](const CSystem* bar) { return IsSelectedWholly(*bar); });
        const std::vector<CSystem*> heirs = HandOverTempo(transaction, going);
        shared = KeepSharedSigns(transaction, touched);
        shared.handedOver.insert(shared.handedOver.end(), heirs.begin(), heirs.end());
        // The lengths must be measured while the notes are still there, because an upbeat would
        // have none to go by afterwards.
        for (CSystem* bar : touched)
            lengths.emplace_back(bar, bar->GetContentLength());
        EmptySelectedMeasuresOfVisitors(transaction, part);
    }

    void DeleteSymbols()
    {
        // Comes first because it finds the repetitions through the selected signs, which the loop
        // below deletes.
        DeleteUnseenTempos();
        for (const auto& bar : part.GetSystemManager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures()) {
                // The flag tells the measure whether it is a keeper, whose shared signs stay over
                // it.
                measure->DeleteSelectedWithUndo(transaction, shared.keepers.count(measure.get()) != 0);
                measure->DeselectMeasure();
            }
        }
        // Whether a voice is left alone shows only after all selected notes are gone.
        for (const StemsBesideVoices& ofMeasure : stems)
            ofMeasure.TurnBackWhenAlone(transaction);
    }

    void DeleteUnseenTempos()
    {
        // Collected first and deleted afterwards, so that the chunk lists don't change while they
        // are being walked. The set keeps a repetition that is found from two selected signs from
        // being deleted twice.
        std::set<CMeasureChunk*> repetitions;
        for (const auto& bar : part.GetSystemManager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures()) {
                for (const auto& chunk : measure->GetChunks()) {
                    if (!chunk->IsSelected() || measure->IsMeasureSelected())
                        continue;
                    const std::vector<CMeasureChunk*> found = FindUnseenRepetitions(*chunk);
                    repetitions.insert(found.begin(), found.end());
                }
            }
        }
        for (CMeasureChunk* repetition : repetitions)
            repetition->DeleteWithUndo(transaction);
    }

    /// An upbeat lasts as long as its notes. Where those go, the others still rest no longer than before.
    void KeepShortBars()
    {
        // Bars that have been deleted are skipped; in those that stay, the visible measures are
        // held to the length noted before.
        for (const auto& [bar, length] : lengths) {
            if (std::find(touched.begin(), touched.end(), bar) != touched.end())
                continue;
            for (const auto& measure : bar->GetMeasures()) {
                if (measure->IsVisible())
                    KeepLengthOfShortBar(transaction, *measure, length);
            }
        }
    }

    void LayOut()
    {
        // If bars went, the pages are filled anew. If whole measures were emptied but no bar went,
        // it is enough to put back the texts taken out earlier. Without whole measures neither is
        // needed.
        if (pages && !touched.empty()) {
            // Done before the refill, while the noted indexes still fit the pages.
            if (part.pageSetup.FollowsScan())
                pages->DropScannedPages(goingPages);
            pages->Run();
            KeepHeadsOffOssias(transaction, part);
        }
        else if (pages)
            pages->PutTextsBack();
        verses.PutBack(transaction);
        if (!textsOfNextPiece.empty())
            AddToFirstPage(transaction, part, textsOfNextPiece);
        if (!shared.handedOver.empty())
            KeepPageTexts(transaction, part, [&] { MakeRoomForHandedOver(); });
        // Comes last, when the texts and the room for handed-over signs are settled, as both can
        // change how lines fit on the pages.
        if (pages && !touched.empty())
            pages->AvoidLoneLine();
    }

    void MakeRoomForHandedOver()
    {
        // Lays out first, so that the line looked up for a bar is the one it now stands in.
        part.Relayout();
        for (const CSystem* bar : shared.handedOver) {
            // A bar may have received signs and still be deleted; it then has no line to make room
            // in.
            const bool isGone = std::find(touched.begin(), touched.end(), bar) != touched.end();
            if (!isGone)
                KeepSignsClear(transaction, *part.FindSystemLineOfBar(*bar));
        }
    }

    CEditTransaction& transaction;
    CPart& part;
    std::vector<CSystem*> touched; ///< In the end only those that go.
    // Set while remembering the bars; decides whether pages, titles, tempos and visiting notes
    // need care.
    bool touchesWholeMeasures = false;
    // Filled before the notes go; the accidentals are written from it as the last step.
    KeptPitches pitches;
    std::vector<StemsBesideVoices> stems;
    std::optional<PageRefill> pages; ///< when whole measures are emptied
    VersesBelowSongs verses;
    // Highest index first, and empty when no page or all pages would go.
    std::vector<int> goingPages;
    // Stays empty unless the first piece of a titled book goes and the next one takes over its
    // page.
    std::vector<FirstPageText> textsOfNextPiece;
    SharedSigns shared;
    std::vector<std::pair<CSystem*, int32_t>> lengths; ///< of the bars in which whole measures are emptied
};

} // namespace

void CPart::DeleteSelection(CEditTransaction& transaction)
{
    // The keys go first, so that the pitches remembered afterwards already follow the key that is
    // left.
    DeleteSelectedKeys(transaction, *this);
    SelectionDeletion(transaction, *this).Run();
    // The first bar is looked up after the deletion, as the former one may be gone.
    for (const auto& measure : systemManager->GetFirstSystem()->GetMeasures())
        measure->UpdateVoices(transaction);
}

void CPart::ExpandMultiRests(CEditTransaction& transaction)
{
    const CSystemManager::UpdatePause pause(*systemManager);
    // The count and the bar are read anew in each turn, because writing out a rest may change the
    // list of bars.
    for (int i = 0; i < systemManager->GetSystemCount(); ++i) {
        CSystem& bar = *systemManager->GetSystem(i);
        // A count of 1 or 0 has nothing to expand.
        if (bar.GetMultiRestCount() > 1)
            WriteOutLongRest(transaction, bar, bar.GetMultiRestCount());
    }
}

void CPart::RemoveEmptyEdgeBars(CEditTransaction& transaction, const CSystem* lastOfPiece)
{
    CSystemManager& bars = *systemManager;
    // At least one bar stays even if the part has no music. With music in bars 3 to 7 of 10 and no
    // last bar given, 10, 9 and 8 go here, then 1 and 2 below. A given last bar ends the trimming
    // at the back, though it has no say at the front.
    while (bars.GetSystemCount() > 1 && bars.GetLastSystem() != lastOfPiece && !bars.GetLastSystem()->HasMusic()) {
        // The barline that stays is the one at the end, so it must become what stood behind the music.
        CSystem& last = *bars.GetLastSystem();
        CBarlineChunk& end = *last.GetEndBarline();
        // The list shrinks with each deletion, so the front is taken until nothing is left.
        while (!end.GetJumps().empty())
            end.GetJumps().front()->DeleteWithUndo(transaction);
        // Must precede the deletion, which takes the start barline away.
        last.GetStartBarline()->CopyPropertiesTo(end, transaction);
        last.DeleteWithStartBarline(transaction);
    }
    while (bars.GetSystemCount() > 1 && !bars.GetFirstSystem()->HasMusic())
        bars.GetFirstSystem()->DeleteWithStartBarline(transaction);
}

void CPart::RemoveEmptyStaves(CEditTransaction& transaction, const std::set<const CStaff*>& kept)
{
    const auto isEmpty = [&](const CStaff* staff) { return kept.count(staff) == 0 && staff->IsEmpty(); };
    // Goes backwards so that removals don't shift the indexes still to come.
    for (int i = systemManager->GetStaffCount() - 1; i >= 0; --i) {
        CStaff* staff = systemManager->GetStaff(i); // Null when it went with the staff below it.
        const std::vector<CStaff*> going = staff == nullptr ? std::vector<CStaff*>() : staff->CollectWithOssias();
        // An ossia may go at any time, a normal staff only while another one is left. With two
        // empty staves, the lower goes and the upper stays, since the count is read again and is
        // then 1.
        const bool mayGo = staff != nullptr && (staff->IsOssia() || systemManager->GetNormalStaffCount() > 1);
        // A staff and its ossias go together or not at all: one that has content or is to be kept
        // saves the whole group.
        if (!mayGo || !std::all_of(going.begin(), going.end(), isEmpty))
            continue;
        for (CStaff* each : going)
            each->TakeOutWithUndo(transaction);
    }
}

void CPart::RemapInstruments(CEditTransaction& transaction, const std::vector<int>& newIndices)
{
    for (const auto& staff : systemManager->GetStaves()) {
        // The list is looked up by the old index. A staff whose index comes out the same is left
        // alone, so no needless undo step is recorded for it.
        const int newIndex = MapIndex(newIndices, staff->GetInstrumentIndex());
        if (newIndex != staff->GetInstrumentIndex())
            staff->SetTemplateWithUndo(transaction, newIndex);
    }
}

} // namespace vx

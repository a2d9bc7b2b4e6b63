/*
 * Tries out line breaks and staff sizes on a part and moves notes, stems and signs to suit each
 * trial. Widths come first: FillLines sets them through a filler that is kept between trials, and
 * PlaceSymbols then spaces the notes, places stems and finds heights before it paginates. Two
 * things link the trials: a flag that tells the filler when notes have moved, and the room each
 * bar was last spaced for, so that unchanged bars can be skipped. Cancelling ends a trial between
 * steps or bars.
 */
#include "Score/Layout/LayoutDraft.h"

#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/PageChoice.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/SymbolHeights.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <utility>

namespace vx {

static bool HasSpanners(const CSystem& bar)
{
    const auto& measures = bar.GetMeasures();
    return std::any_of(measures.begin(), measures.end(),
                       [](const auto& measure) { return !measure->GetPieces().empty(); });
}

LayoutDraft::LayoutDraft(CEditTransaction& transaction, CPart& part, Terms terms)
    : transaction(transaction), part(part), terms(std::move(terms))
{
    for (const auto& bar : part.GetSystemManager().GetSystems())
        bars.push_back(bar.get());
    // Edited music arrives already spaced. With its rooms on record, PlaceNotes spaces only those
    // bars anew whose room the edit changes.
    if (IsEdited())
        for (const CSystem* bar : bars)
            spacedRooms.push_back(FindRoom(*bar));
}

LayoutDraft::RoomOfBar LayoutDraft::FindRoom(const CSystem& bar)
{
    // A bar of the same width that moves to the start of a line changes from 0 to 1 here, and so
    // is spaced anew.
    return {bar.GetWidth(), bar.GetContentLeft(), bar.GetContentRight(), bar.OpensLine() ? 1 : 0,
            bar.GetMeasure(0)->GetParam(CMeasure::LineSpacing)};
}

void LayoutDraft::ResizeStaves(double factor, const WantedStaves& wanted)
{
    ChooseStaffSize(part, factor, wanted);
    if (terms.wordSizes != nullptr)
        terms.wordSizes->FollowStaves(part);
}

void LayoutDraft::KeepLines(std::vector<size_t> ends)
{
    keptLines = std::move(ends);
    // The next FillLines builds another filler. Until then there is none, so SetMostFullness must
    // not be called.
    filler.reset();
}

void LayoutDraft::FillLines(const std::vector<size_t>& lineCounts)
{
    const CSystemManager::UpdatePause pause(part.GetSystemManager());
    if (IsEdited())
        DropShortLines(transaction, bars, part.pageSetup.GetPageFormat(0));
    if (!filler)
        filler.emplace(transaction, bars, part.pageSetup.GetPageFormat(0));
    else if (notesHaveMoved)
        filler->Renew();
    notesHaveMoved = false;
    isCrowded = !HasBarsPerLine() && filler->IsCrowded();
    // Kept ends that the filler refuses are forgotten for good, and the lines are then chosen
    // freely.
    if (!keptLines.empty() && !filler->KeepLines(keptLines))
        keptLines.clear();
    if (keptLines.empty() && !IsEdited() && !HasBarsPerLine())
        filler->DropUnfitLines();
    filler->Run(terms.barsPerLine, lineCounts);
}

void LayoutDraft::LayOut(const std::vector<size_t>& lineCounts)
{
    if (IsCancelled())
        return;
    FillLines(lineCounts);
    PlaceSymbols();
}

void LayoutDraft::PlaceSymbols(const std::vector<size_t>& linesOfPages)
{
    // Only the first call drops the filler. Later ones just mark the notes as moved, and FillLines
    // renews it.
    if (!std::exchange(stemsArePlaced, true)) // They get other lengths, and may need other room.
        filler.reset();
    notesHaveMoved = true;
    part.Paginate(false);
    SignsBesideNotes* const formerSigns = terms.formerSigns;
    if (formerSigns != nullptr) {
        formerSigns->PutBack(transaction, part);
        *formerSigns = SignsBesideNotes(part);
    }
    PlaceNotes();
    if (IsCancelled())
        return;
    if (formerSigns != nullptr) {
        // Recorded again afterwards, so that the next trial starts from these places.
        formerSigns->FollowNotes(transaction, part);
        *formerSigns = SignsBesideNotes(part);
    }
    else {
        newWords.EndWithBars(transaction, part);
    }
    // For edited music the given counts are ignored in favour of those found from the former
    // pages.
    PlaceHeightsAtStems(part, terms.sides, knownNotes,
                        IsEdited() ? terms.formerPages->FindIn(part.CollectLines()) : linesOfPages);
    part.Paginate(false);
}

void LayoutDraft::PlaceNotes()
{
    const CSystemManager::UpdatePause pause(part.GetSystemManager());
    newWords.PutBack(transaction);
    // For new music this adds rooms of zeros, which match no bar that has a width, so the first
    // pass spaces those bars.
    spacedRooms.resize(bars.size());
    if (knownNotes.empty()) {
        for (const auto& staff : part.GetSystemManager().GetStaves())
            knownNotes.emplace_back(*staff);
    }
    for (size_t i = 0; i < bars.size() && !IsCancelled(); ++i) {
        const RoomOfBar room = FindRoom(*bars[i]);
        const bool isSpacedAnew = std::exchange(spacedRooms[i], room) != room;
        if (isSpacedAnew)
            SpaceNaturally(transaction, *bars[i], IsEdited() || terms.formerSigns != nullptr);
        if (isSpacedAnew || IsEdited() || HasSpanners(*bars[i])) { // Beams may have changed since.
            // While the notes are in the processor's cache: a large score is far larger.
            PlaceStems(*bars[i]);
            // Skipped bars rely on what an earlier pass has kept here, which is why the list is
            // filled with staves only once.
            KeepNotes(*bars[i], knownNotes);
        }
    }
}

void LayoutDraft::EndLastLineEarly()
{
    const std::vector<SystemLine*> lines = part.CollectLines();
    if (HasBarsPerLine() || lines.size() < 2 || lines.back()->GetRightIndent() != 0 || IsCancelled())
        return;
    const auto firstBarOf = [&](size_t line) { return static_cast<size_t>(lines[line]->FirstBar().GetIndex()); };
    // A filler of its own, since PlaceSymbols may have dropped the shared one.
    LineFiller asSpaced(transaction, bars, part.pageSetup.GetPageFormat(0));
    if (asSpaced.EndLastLineEarly(firstBarOf(lines.size() - 2), firstBarOf(lines.size() - 1)))
        PlaceSymbols(CountLinesOfPages(part));
}

std::vector<LayoutDraft::WidthOfBar> LayoutDraft::GetWidths() const
{
    std::vector<WidthOfBar> widths;
    for (const CSystem* bar : bars)
        widths.push_back({bar->GetNominalWidth(), bar->GetParam(CSystem::RightIndent)});
    return widths;
}

void LayoutDraft::SetWidths(const std::vector<WidthOfBar>& widths, size_t first, size_t end)
{
    // Both lists are indexed by the bar's place in the part: 4 and 6 set bars 4 and 5. The end may
    // exceed neither size.
    for (size_t i = first; i < end; ++i) {
        bars[i]->ResizeWithUndo(transaction, widths[i].width);
        bars[i]->SetParamWithUndo(transaction, CSystem::RightIndent, widths[i].rightIndent);
    }
}

} // namespace vx

// What is selected, and the rubber band that selects it.

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <algorithm>
#include <functional>
#include <set>
#include <utility>

namespace vx {

namespace {

bool ChangesTempo(CommandId command)
{
    return command == commands::PaletteRitenuto || command == commands::PaletteAccelerando ||
           command == commands::PaletteDecelerando;
}

std::vector<HitItem*> FindStemsInRect(StaffLine& staffLine, ScoreDrawContext& context, const CRect& area)
{
    std::vector<HitItem*> items;
    staffLine.CollectItemsInRect(context, area, {editmode::Select}, items);
    const auto isNoStem = [](const HitItem* item) {
        return item->GetChunk().tag != tags::Stem && item->GetChunk().tag != tags::TabulatureStem;
    };
    items.erase(std::remove_if(items.begin(), items.end(), isNoStem), items.end());
    return items;
}

/// Symbols that reach over several notes hang on chords. In a tablature, a fret in the frame stands for its chord.
void ReplaceFretsByChords(std::vector<CChunk*>& chunks)
{
    std::vector<CChunk*> replaced;
    for (CChunk* chunk : chunks) {
        const auto* fret = dynamic_cast<const CTabulatureNoteChunk*>(chunk);
        CChunk* chord = fret != nullptr ? fret->GetStem() : chunk;
        if (std::find(replaced.begin(), replaced.end(), chord) == replaced.end())
            replaced.push_back(chord);
    }
    chunks = std::move(replaced);
}

/// A frame that begins between two lines begins with the lower one, and one that ends there ends with the upper one,
/// however near the other is.
const SystemLine* FindLineWithin(const LineCorner& at, bool begins)
{
    const SystemLine* found = nullptr;
    for (const auto& line : at.line->GetPage().GetLines()) {
        const bool isOutside = begins ? line->LastStaff()->GetRect().bottom < at.corner.y
                                      : line->FirstStaff()->GetRect().top > at.corner.y;
        if (!isOutside && (found == nullptr || !begins))
            found = line.get();
    }
    return found != nullptr ? found : at.line;
}

/// The rectangle over several lines would also meet bars before its one corner and behind its other one. Where pages
/// lie side by side, it may miss those at its corners.
void KeepFromCornerToCorner(std::vector<CMeasure*>& measures, const CSelectionRect& band)
{
    std::set<const SystemLine*> lines;
    std::set<const CStaff*> staves;
    for (const CMeasure* measure : measures) {
        lines.insert(measure->GetStaff().GetPart().FindSystemLineOfBar(measure->GetSystem()));
        staves.insert(&measure->GetStaff());
    }
    if (lines.size() < 2)
        return;
    const auto [from, to] = band.FindCorners(lines);
    const auto findBar = [&](const LineCorner& at, bool begins) {
        return FindLineWithin(at, begins)->FirstStaff()->MeasureAt(at.corner.x, true).measure->GetIndex();
    };
    const int firstBar = findBar(from, true), lastBar = findBar(to, false);
    if (firstBar > lastBar)
        return;
    measures.erase(std::remove_if(measures.begin(), measures.end(),
                                  [&](const CMeasure* measure) {
                                      return measure->GetIndex() < firstBar || measure->GetIndex() > lastBar;
                                  }),
                   measures.end());
    for (const CStaff* staff : staves) {
        for (const int bar : {firstBar, lastBar}) {
            if (std::find(measures.begin(), measures.end(), staff->GetMeasure(bar)) == measures.end())
                measures.push_back(staff->GetMeasure(bar));
        }
    }
}

/// Whether a clef or key opens its line, but stands in an earlier one.
bool IsRepeated(const HitItem& item)
{
    if (item.Has(HitItem::RepeatedClef))
        return true;
    const auto* key = dynamic_cast<const CKeySignatureChunk*>(&item.GetChunk());
    return key != nullptr && item.Has(HitItem::AtLineStart) &&
           &key->GetFirstMeasure()->GetSystem() != item.GetStaffLine().GetSystemLine().GetBar(0);
}

/// Whoever frames a line does not mean the signs that it repeats: deleting them would change all the music before.
void LeaveRepeatedSigns(std::vector<HitItem*>& items)
{
    items.erase(std::remove_if(items.begin(), items.end(), [](const HitItem* item) { return IsRepeated(*item); }),
                items.end());
}

/// Whoever frames one staff does not mean the chords of the next one whose stems reach into the frame. Where it holds
/// nothing else, they are meant.
void LeaveChordsBeside(std::vector<HitItem*>& items, ScoreDrawContext& context, const CRect& area)
{
    const int32_t top = std::min(area.top, area.bottom), bottom = std::max(area.top, area.bottom);
    const int32_t left = std::min(area.left, area.right), right = std::max(area.left, area.right);
    const auto standsBeside = [&](const HitItem* item) {
        const auto* chord = dynamic_cast<const CStemChunk*>(&item->GetChunk());
        const StaffLine& line = item->GetStaffLine();
        const CRect& lines = line.GetRect();
        if (chord == nullptr || (chord->IsAllOnOwnStaff() && lines.top <= bottom && top <= lines.bottom))
            return false;
        context.SetCurrentStaff(&item->GetStaffLine());
        const HeightOnPage lowest = context.HeightOfDeviceY(context.ToDevice(bottom));
        const HeightOnPage highest = context.HeightOfDeviceY(context.ToDevice(top));
        return std::none_of(chord->GetNotes().begin(), chord->GetNotes().end(), [&](const auto& note) {
            const HitItem* head = note->FindHandleItem(&line);
            return head != nullptr && head->Intersects(left - lines.left, right - lines.left, lowest, highest);
        });
    };
    const auto beside = std::stable_partition(items.begin(), items.end(), std::not_fn(standsBeside));
    if (beside != items.begin())
        items.erase(beside, items.end());
}

} // namespace

ScoreSelection ScoreContext::GetSelection() const
{
    ScoreSelection selection = ScoreSelection::OfPart(*currentPart);
    selection.bounds = selectionBounds;
    return selection;
}

ScoreSelection ScoreContext::SelectRange(int firstBar, int lastBar, int staff)
{
    ClearSelection(true);
    const CSystemManager& manager = currentPart->GetSystemManager();
    const int end = lastBar < 0 ? manager.GetSystemCount() : std::min(lastBar + 1, manager.GetSystemCount());
    ScoreSelection selection;
    for (int index = std::max(firstBar, 0); index < end; ++index) {
        const CSystem& bar = *manager.GetSystem(index);
        if (bar.BeginsTimeSignature())
            selection.chunks.push_back(bar.GetTimeSignature().get());
        for (const auto& measure : bar.GetMeasures())
            if (staff < 0 || measure->GetStaffIndex() == staff)
                selection.AddMeasureWithContents(*measure);
    }
    selection.MarkObjects();
    return selection;
}

void ScoreContext::SelectNotesOfMeasures()
{
    for (const auto& bar : currentPart->GetSystemManager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                for (CDurationChunk* voice : event->CollectVoices()) {
                    if (measure->IsMeasureSelected())
                        voice->Select();
                }
            }
        }
    }
}

/// In all parts: the mouse may have made another one current since something was selected.
void ScoreContext::ClearSelection(bool all)
{
    if (selectionRect)
        drag = Drag::None;
    selectionRect.reset();
    if (all) {
        for (const auto& part : score.GetParts())
            part->DeselectAll();
        selectionBounds = {};
        DropPicture();
    }
    view.Invalidate();
}

// The rubber band

void ScoreContext::BeginBand(Drag kind, const ViewPosition& position)
{
    ClearSelection(kind != Drag::ZoomIn);
    ClearHotItem();
    drag = kind;
    selectionRect.emplace(position);
    bandPicks = false;
}

/// A frame around notes may begin nearer to the staff above or below theirs. That counts when the frame goes around no
/// staff, or back to the beginning of the next line, as slurs do.
StaffLine& ScoreContext::FindFramedStaff()
{
    const CPoint from = selectionRect->GetStart().logical, to = selectionRect->GetEnd().logical;
    const auto isFramed = [&](const StaffLine& staffLine) {
        const int32_t middle = staffLine.GetRect().Center().y;
        return std::min(from.y, to.y) < middle && middle < std::max(from.y, to.y);
    };
    const bool goesBack = (from.x > to.x) == (from.y < to.y);
    if (!isFramed(*currentStaffLine) && !goesBack) {
        for (StaffLine* staffLine : currentPage->CollectStaffLines()) {
            if (isFramed(*staffLine))
                return *staffLine;
        }
    }
    return *currentStaffLine;
}

ScoreSelection ScoreContext::CollectInBand()
{
    ScoreSelection found;
    if (!selectionRect || drag == Drag::ZoomIn)
        return found;
    found.rect = selectionRect;
    found.bounds = selectionRect->GetDeviceRect();
    const CRect area = selectionRect->GetLayoutRect();
    ToolQuery tool = palette.GetToolQuery();
    tool.picks = bandPicks;

    if (drag == Drag::RangeSymbol && ChangesTempo(tool.command) && currentStaffLine != nullptr) {
        found.items = FindStemsInRect(FindFramedStaff(), drawContext, area);
    }
    else {
        for (const auto& page : currentPart->GetPages()) {
            if (!CRect().Intersect(drawContext.GetPageRect(page->GetScoreIndex()), found.bounds))
                continue;
            if (drag == Drag::SelectMeasures)
                page->SelectMeasuresInRect(drawContext, area, found.measures);
            else
                page->SelectItemsInRect(drawContext, area, tool, found.items);
        }
        if (!selectionRect->IsClick()) {
            LeaveRepeatedSigns(found.items);
            if (drag != Drag::RangeSymbol)
                LeaveChordsBeside(found.items, drawContext, area);
        }
    }
    KeepFromCornerToCorner(found.measures, *selectionRect);
    found.FillBlock(currentPart->GetSystemManager());
    found.CollectChunksFromItems();
    if (drag == Drag::RangeSymbol)
        ReplaceFretsByChords(found.chunks);
    return found;
}

ScoreSelection ScoreContext::CommitPendingSelection()
{
    ScoreSelection selection = CollectInBand();
    ClearSelection(true);
    selection.MarkObjects();
    selectionBounds = selection.bounds;
    return selection;
}

} // namespace vx

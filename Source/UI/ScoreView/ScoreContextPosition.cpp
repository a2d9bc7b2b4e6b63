// The current page, line and staff, and the item under the mouse.

#include "Score/Chunks/Chunk.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/SystemManager.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/Editing/PaletteSymbols.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <algorithm>

namespace vx {

namespace {

/// A new head lies left of the pointer. When its middle is on a chord, the note belongs there, unless the next chord is
/// so near that this would leave no room to put a note between them.
const HitItem* ChordUnderNewHead(const StaffLine& line, int32_t x, int32_t notePosition, const ToolQuery& tool)
{
    const int32_t halfHead = HeadWidth(line.GetStaffSpace(), false) / 2;
    const auto chordAt = [&](int32_t middle) -> const HitItem* {
        const HitItem* item = line.ItemAt(middle, notePosition, tool);
        const RecordTag tag = item == nullptr ? 0 : item->GetChunk().tag;
        return tag == tags::VerticalEvent || tag == tags::Stem ? item : nullptr;
    };
    return chordAt(x + halfHead) == nullptr ? chordAt(x - halfHead) : nullptr;
}

} // namespace

// Page, line and staff

bool ScoreContext::IsLastPage() const { return pageIndex + 1 == int(score.GetPages().size()); }

bool ScoreContext::SetPageIndex(int index)
{
    index = std::max(std::min(index, int(score.GetPages().size()) - 1), 0);
    if (index == pageIndex)
        return false;
    pageIndex = index;
    FindCurrentPlace();
    ClearHotItem();
    view.ShowCurrentPlace();
    return true;
}

void ScoreContext::SetCurrentStaffLine(StaffLine& staffLine)
{
    if (&staffLine == currentStaffLine)
        return;
    const SystemLine& line = staffLine.GetSystemLine();
    pageIndex = line.GetPage().GetScoreIndex();
    lineIndex = line.GetPage().IndexOfSystem(line);
    staffLineIndex = line.IndexOfStaffLine(staffLine);
    FindCurrentPlace();
    ClearHotItem();
    view.ShowCurrentPlace();
}

int ScoreContext::FindPageToStayOn(const CRect& window) const
{
    const auto shownOf = [&](int index) {
        const QRect shown = drawContext.GetPageRect(index).ToQRect() & window.ToQRect();
        return int64_t(shown.width()) * shown.height();
    };
    int most = pageIndex;
    for (int index = 0; index < drawContext.GetPageCount(); ++index)
        if (shownOf(index) > shownOf(most))
            most = index;
    return 2 * shownOf(pageIndex) >= shownOf(most) ? pageIndex : most;
}

// What is under the mouse

void ScoreContext::TrackMouse(const ViewPosition& position, bool picks)
{
    if (!palette.CheckNudgeKey()) {
        if (const int index = drawContext.PageAtPoint(position.logical); index >= 0)
            SetPageIndex(index);
        if (StaffLine* nearest = currentPage->NearestStaffLine(position.logical, drawContext))
            SetCurrentStaffLine(*nearest);
    }
    if (currentStaffLine == nullptr || view.IsImagePane() || IsControllerShown() || IsPrintPreview())
        return ClearHotItem();

    ToolQuery tool = palette.GetHidingToolQuery();
    tool.picks = picks;
    currentStaffLine->EnsureDisplayItems();
    const HitItem* item = currentStaffLine->ItemAt(position.logical.x, NotePositionUnder(position), tool);
    if (item == nullptr && tool.HasAny(editmode::Insert) && symbols::Notes.Contains(palette.GetCurrentTool()))
        item = ChordUnderNewHead(*currentStaffLine, position.logical.x, NotePositionUnder(position), tool);
    // A head may be added far from the others of its stem.
    const bool staysOnStem = tool.HasAny(editmode::Insert) && palette.IsActive(commands::PaletteCluster);
    if (item != nullptr || !staysOnStem)
        SetHotItem(item);
}

HitItem* ScoreContext::GetHotItem() const
{
    if (hotItem.address == nullptr || seenLayoutCounter != score.GetLayoutCounter() || currentStaffLine == nullptr)
        return nullptr;
    for (const HitItemList* items : {&currentStaffLine->GetDisplayItems(), &currentStaffLine->GetBarlineItems(),
                                     &currentStaffLine->GetLyricItems()})
        for (HitItem* item : *items)
            if (item == hotItem.address && item->GetChunk().GetId() == hotItem.chunkId && item->flags == hotItem.flags)
                return item;
    return nullptr;
}

void ScoreContext::SetHotItem(const HitItem* item)
{
    if (item != hotItem.address)
        view.Invalidate();
    hotItem = item != nullptr ? ItemKey{item, item->GetChunk().GetId(), item->flags} : ItemKey();
}

void ScoreContext::SetCurrentItem(HitItem& item)
{
    SetCurrentStaffLine(item.GetStaffLine());
    SetHotItem(&item);
}

void ScoreContext::ClearHotItem() { SetHotItem(nullptr); }

int ScoreContext::NotePositionUnder(const ViewPosition& position, bool allowNeighbour)
{
    drawContext.SetCurrentStaff(currentStaffLine);
    return drawContext.PositionOfDeviceY(position.device.y, allowNeighbour);
}

int ScoreContext::HeightUnder(const ViewPosition& position, bool allowNeighbour)
{
    drawContext.SetCurrentStaff(currentStaffLine);
    return drawContext.FinePositionOfDeviceY(position.device.y, allowNeighbour);
}

// Sizes

CSize ScoreContext::GetPageSize() const { return currentPage->GetSize(); }

CPoint ScoreContext::GetPageOrigin() const { return drawContext.GetPageOrigin(pageIndex); }

CSize ScoreContext::GetLayoutExtent() const
{
    const CSize canvas = drawContext.GetCanvasExtents();
    return {drawContext.ToDevice(canvas.cx), drawContext.ToDevice(canvas.cy)};
}

// The scanned page

const PageImage* ScoreContext::GetPageImageInfo() const { return FindPageImage(*currentPage); }

std::optional<ScoreContext::ImagePoint> ScoreContext::ImagePointAt(CPoint pixel) const
{
    if (currentStaffLine == nullptr)
        return std::nullopt;
    const CPoint point = PositionAt(pixel).logical;
    const StaffLine::MeasureHit hit = currentStaffLine->MeasureAt(point.x, false);
    if (hit.measure == nullptr || !hit.measure->GetRecogRect().IsRecognized())
        return std::nullopt;
    const auto& [scanned, page] = hit.measure->GetRecogRect();
    const CRect& staff = currentStaffLine->GetRect();
    const double across = double(hit.x) / std::max(hit.measure->GetSystemWidth(), 1);
    const double down = double(point.y - staff.top) / std::max(staff.Height(), 1);
    return ImagePoint{page, scanned.TopLeft() + CSize(int(across * scanned.Width()), int(down * scanned.Height()))};
}

// What can be done here

bool ScoreContext::HasSeveralParts() const { return score.GetParts().size() > 1; }

bool ScoreContext::IsCurrentStaffOssia() const { return currentStaffLine != nullptr && currentStaffLine->IsOssia(); }

bool ScoreContext::HasSeveralNormalStaffLines() const { return currentSystemLine->NormalStaffCount() > 1; }

/// A part can always grow to three staves. Beyond that, only a staff that the line leaves out can come back.
bool ScoreContext::CanInsertStaff(bool below) const
{
    constexpr int FreelyAddedStaves = 3;
    const CSystemManager& manager = currentPart->GetSystemManager();
    if (manager.GetNormalStaffCount() < FreelyAddedStaves)
        return true;
    const int index = currentStaffLine != nullptr ? manager.IndexOfNormalStaff(currentStaffLine->GetStaff()) : -1;
    if (index < 0 || (below && index + 1 >= FreelyAddedStaves))
        return false;
    const CStaff* neighbour = manager.GetNormalStaff(below ? index + 1 : index - 1);
    return neighbour != nullptr && !currentSystemLine->HasStaff(*neighbour);
}

} // namespace vx

// Where the draw context has the pages and staff lines of a layout.
#include "Score/Drawing/ScoreDrawContext.h"

#include "Framework/GDI/DC.h"
#include "Score/Drawing/Ink.h"
#include "Score/Layout/StaffLine.h"

#include <algorithm>
#include <cassert>

namespace vx {

namespace {

// Also the left edge of each later row.
constexpr int CanvasMargin = 3600; // layout units, before the first page
constexpr int PageGap = 3 * ScoreDrawContext::PageGapUnit;
constexpr int LeastLineSpacing = 2; // pixels; closer lines would run together
constexpr uint32_t ShadowColour = 0x888888;

} // namespace

// Both ends of a range count as inside. A fully visible staff ignores its ranges; a partially
// visible one without ranges is present nowhere.
bool StaffLineRecord::IsPresentAt(int offset) const
{
    return !partiallyVisible || std::any_of(visibleRanges.begin(), visibleRanges.end(), [=](const XRange& range) {
        return range.from <= offset && offset <= range.to;
    });
}

// Registering the layout

void ScoreDrawContext::ResetPageLayout(PageFlowMode mode)
{
    // Page indices and line places point into the vectors, so all of them are emptied together.
    // The scale stays as it was.
    pages.clear();
    pageIndices.clear();
    linePlaces.clear();
    typicalLineSpacing = largestStaffSpace = 0;
    canvasExtents = {};
    currentPage = currentLine = -1;
    currentStaff = nullptr;
    flowMode = mode;
    // Stacked pages all lie at 0, 0, because MoveCanvasOriginPast leaves the origin alone in that
    // mode.
    canvasOrigin = mode == PageFlowMode::Stacked ? CPoint() : CPoint(CanvasMargin, CanvasMargin);
    xOrigin = runningY = rowHeight = rowPageCount = 0;
}

void ScoreDrawContext::AddPage(const ScorePage* page, const PagePlacement& placement)
{
    // The count is taken before the record is appended, so it is the index of the new page.
    currentPage = pageIndices[page] = GetPageCount();
    currentLine = -1;
    PageLayoutRecord& record = pages.emplace_back();
    record.left = canvasOrigin.x;
    record.top = canvasOrigin.y;
    record.right = record.left + placement.width;
    record.bottom = record.top + placement.height;
    record.leftMargin = placement.leftMargin;
    record.topMargin = placement.topMargin;
    record.rightMargin = placement.rightMargin;
    record.bottomMargin = placement.bottomMargin;

    // From here on xOrigin and runningY are where the first staff line of this page starts, in
    // layout units.
    xOrigin = record.left + placement.leftMargin;
    runningY = record.top + placement.topMargin + placement.headerHeight;
    canvasExtents = {std::max(canvasExtents.cx, record.right), std::max(canvasExtents.cy, record.bottom)};
    MoveCanvasOriginPast(placement);
}

void ScoreDrawContext::MoveCanvasOriginPast(const PagePlacement& placement)
{
    if (flowMode == PageFlowMode::Stacked)
        return;
    rowHeight = std::max(rowHeight, placement.height);
    ++rowPageCount;
    // A row never ends in Row mode. In Pairs it ends after two pages, or earlier at a page that
    // asks for it; the remaining modes give each page a row of its own.
    const bool rowGoesOn =
        flowMode == PageFlowMode::Row || (flowMode == PageFlowMode::Pairs && rowPageCount < 2 && !placement.endsRow);
    if (rowGoesOn) {
        canvasOrigin.x += placement.width + PageGap;
        return;
    }
    // The tallest page of the row decides where the next one starts: with pages 10000 high, the
    // second row begins at 3600 + 10000 + 1371 = 14971.
    canvasOrigin = {CanvasMargin, canvasOrigin.y + rowHeight + PageGap};
    rowHeight = rowPageCount = 0;
}

// Needs a page first, and lines must come from top to bottom, since each takes its height from the
// runningY that the one before left behind.
void ScoreDrawContext::AddStaffLine(const StaffLine* staffLine, const StaffLinePlacement& placement)
{
    assert(!pages.empty());
    PageLayoutRecord& page = pages.back();
    currentPage = GetPageCount() - 1;
    currentLine = int(page.staffLines.size());
    currentStaff = staffLine;
    linePlaces[staffLine] = {currentPage, currentLine};
    runningY += placement.spaceAbove;
    largestStaffSpace = std::max(largestStaffSpace, placement.lineSpacing);

    StaffLineRecord& record = page.staffLines.emplace_back();
    record.x = page.left + page.leftMargin + placement.xOffset;
    // x stays in layout units while y and the spacings become pixels here, which is why a change
    // of scale calls for a new registration.
    record.y = ToDevice(runningY);
    // Whole pixels for the lines on screen, with the exact value kept beside it. A spacing of 457
    // at scale 2 gives 9 and 9.14, so four spaces are 36 pixels or 36.56.
    record.lineSpacing = Stroke(placement.lineSpacing, LeastLineSpacing);
    record.exactLineSpacing = placement.lineSpacing * scale / 100;
    record.spaceAbove = ToDevice(placement.spaceAbove);
    record.spaceBelow = ToDevice(placement.spaceBelow);
    record.staffNumber = placement.staffNumber;
    record.topPosition = placement.topPosition;
    record.bottomPosition = placement.bottomPosition;
    record.staffCount = placement.staffCount;
    record.ossiasAbove = placement.ossiasAbove;
    record.ossiasBelow = placement.ossiasBelow;
    record.isFirst = placement.isFirst;
    record.isLast = placement.isLast;
    record.joinedAbove = placement.joinedAbove;
    record.mayBeBridged = placement.mayBeBridged;
    record.partiallyVisible = placement.partiallyVisible;
    record.visibleRanges = placement.visibleRanges;

    // Positions count half spaces, hence the division: from 4 down to -4 with a spacing of 1000 is
    // 4000, four spaces. Adding up in layout units keeps the rounding to pixels from growing down
    // the page.
    runningY += placement.lineSpacing * (placement.topPosition - placement.bottomPosition) / 2 + placement.spaceBelow;
}

// Works on the pixel spacings of all pages. While the result is 0, UseStaffFonts falls back on the
// spacing of the current line.
void ScoreDrawContext::ComputeTypicalLineSpacing()
{
    std::vector<int32_t> spacings;
    for (const PageLayoutRecord& page : pages)
        for (const StaffLineRecord& line : page.staffLines)
            spacings.push_back(line.lineSpacing);
    typicalLineSpacing = FindTypicalStaffSpace(spacings);
}

// Pages

const PageLayoutRecord* ScoreDrawContext::GetPageRecord(int index) const
{
    return index >= 0 && index < GetPageCount() ? &pages[size_t(index)] : nullptr;
}

int ScoreDrawContext::GetPageIndex(const ScorePage* page) const
{
    const auto found = pageIndices.find(page);
    return found != pageIndices.end() ? found->second : -1;
}

void ScoreDrawContext::SetCurrentPage(const ScorePage* page)
{
    const int index = GetPageIndex(page);
    // currentLine counts within currentPage, so a line kept across a change of page would select
    // another staff or run past the end. The page is set afterwards, and becomes -1 if it is not
    // registered.
    if (index != currentPage)
        SetCurrentStaff(nullptr);
    currentPage = index;
}

int ScoreDrawContext::PageAtPoint(CPoint layoutPoint) const
{
    // The first match wins, which matters for stacked pages, as they overlap.
    const auto found = std::find_if(pages.begin(), pages.end(), [=](const PageLayoutRecord& page) {
        return CRect(page.left, page.top, page.right, page.bottom).Contains(layoutPoint);
    });
    return found != pages.end() ? int(found - pages.begin()) : -1;
}

CPoint ScoreDrawContext::GetPageOrigin(int index) const
{
    const PageLayoutRecord* const page = GetPageRecord(index);
    return page != nullptr ? CPoint(page->left, page->top) : CPoint();
}

CPoint ScoreDrawContext::GetPageOriginScaled(int index) const { return GetPageRect(index).TopLeft(); }

CRect ScoreDrawContext::GetPageRect(int index) const
{
    const PageLayoutRecord* const page = GetPageRecord(index);
    if (page == nullptr)
        return {};
    // Each edge is scaled by itself rather than the width and height, so equal layout coordinates
    // land on the same pixel for all pages.
    return {ToDevice(page->left), ToDevice(page->top), ToDevice(page->right), ToDevice(page->bottom)};
}

CRect ScoreDrawContext::GetPageRectWithShadow(int index) const
{
    CRect rect = GetPageRect(index);
    // The extra pixel keeps a shadow visible at small scales: at scale 0.1 the 457 units alone
    // would round down to 0.
    const int shadow = ToDevice(PageGapUnit) + 1;
    if (GetPageRecord(index) != nullptr)
        rect.Grow(0, 0, shadow, shadow);
    return rect;
}

void ScoreDrawContext::DrawPageBackground(const ScorePage* page, bool imagePage)
{
    // Happens even without a device, so callers can rely on the current page afterwards.
    SetCurrentPage(page);
    if (device == nullptr || currentPage < 0)
        return;
    const auto fill = [this](const CRect& box, uint32_t colour) {
        PushTextColour(colour);
        Ink(*device).FillBox(box.left, box.top, box.right, box.bottom);
        PopTextColours();
    };
    CRect sheet = GetPageRect(currentPage);
    const CRect all = GetPageRectWithShadow(currentPage);
    const int shadow = all.right - sheet.right;
    // Both strips start one shadow width in from the sheet's corner, which makes the sheet seem
    // raised. The lower strip includes the corner at the bottom right.
    fill({sheet.left + shadow, sheet.bottom, all.right, all.bottom}, ShadowColour);
    fill({sheet.right, sheet.top + shadow, all.right, all.bottom}, ShadowColour);
    // Black over the whole sheet, then paper one pixel further in, leaves a thin frame.
    fill(sheet, 0);
    sheet.Shrink(1, 1);
    fill(sheet, GetColour(imagePage ? ScoreColour::ImagePaper : ScoreColour::Paper));
}

// The current staff line

void ScoreDrawContext::SetCurrentStaff(const StaffLine* staffLine)
{
    // The pointer is kept even for a line that is not registered; currentLine = -1 then marks that
    // there is nothing to draw on, and the current page stays.
    currentStaff = staffLine;
    const auto found = linePlaces.find(staffLine);
    if (found == linePlaces.end()) {
        currentLine = -1;
        return;
    }
    currentPage = found->second.page;
    currentLine = found->second.line;
}

bool ScoreDrawContext::HasCurrentStaff() const { return currentLine >= 0; }

// The reference points into the page's vector, so do not hold it while pages or staff lines are
// being added.
const StaffLineRecord& ScoreDrawContext::GetStaffRecord() const
{
    static const StaffLineRecord none;
    return HasCurrentStaff() ? pages[size_t(currentPage)].staffLines[size_t(currentLine)] : none;
}

const StaffLineRecord* ScoreDrawContext::FindStaffRecord(const StaffLine* staffLine) const
{
    const auto found = linePlaces.find(staffLine);
    if (found == linePlaces.end())
        return nullptr;
    return &pages[size_t(found->second.page)].staffLines[size_t(found->second.line)];
}

int ScoreDrawContext::SetCurrentStaffGetHeight(const StaffLine* staffLine)
{
    SetCurrentStaff(staffLine);
    return GetStaffRecord().Height();
}

CPoint ScoreDrawContext::SetCurrentStaffGetLabelPoint(const StaffLine* staffLine)
{
    constexpr int FromPageEdge = 10; // pixels
    SetCurrentStaff(staffLine);
    const StaffLineRecord& record = GetStaffRecord();
    // The height is where the space above the staff begins, in pixels.
    return {GetPageRect(currentPage).left + FromPageEdge, record.y - record.spaceAbove};
}

// Leaves partiallyVisible as it was registered, so on a fully visible staff IsPresentAt still
// answers true everywhere.
void ScoreDrawContext::SetVisibleRanges(const std::vector<XRange>& ranges)
{
    if (HasCurrentStaff())
        pages[size_t(currentPage)].staffLines[size_t(currentLine)].visibleRanges = ranges;
}

} // namespace vx

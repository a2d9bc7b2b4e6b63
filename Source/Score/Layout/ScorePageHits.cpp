// What lies where on a page.

#include "Score/Chunks/Signs/TextData.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/Score.h"

#include <algorithm>
#include <limits>

namespace vx {

namespace {

// Gives 0 for a value inside the range, both ends included, or else how far it lies outside: 7 for
// the value 3 and the range from 10 to 20. The 64 bits keep the differences of two 32-bit
// coordinates from overflowing.
int64_t DistanceToRange(int64_t value, int64_t from, int64_t to)
{
    return std::max({from - value, value - to, int64_t{0}});
}

} // namespace

// The system lines still own what the list points to, so it must not outlive them. It runs from
// the top of the page down, which decides between equals in the searches below.
std::vector<StaffLine*> ScorePage::CollectStaffLines() const
{
    std::vector<StaffLine*> staffLines;
    for (const auto& line : lines) {
        for (const auto& staffLine : line->GetStaffLines())
            staffLines.push_back(staffLine.get());
    }
    return staffLines;
}

void ScorePage::UpdateStaffLineRects(ScoreDrawContext& context)
{
    for (StaffLine* staffLine : CollectStaffLines())
        staffLine->UpdateRect(context);
}

/// Beside an ossia lies the room of the staff that it belongs to.
static bool LiesBesideOssia(const StaffLine& staffLine, int32_t x)
{
    // The ossia is asked by the distance from the left edge of the staff line, so UpdateRect must
    // have run before this.
    return !staffLine.GetOssiaRanges().empty() && staffLine.OssiaValueAt(x - staffLine.GetRect().left) == 0;
}

// Compares squared distances, which order the staff lines as the real ones would. Returns null
// only when the page has no staff line that counts at this x.
StaffLine* ScorePage::NearestStaffLine(CPoint point, ScoreDrawContext& context) const
{
    StaffLine* nearest = nullptr;
    int64_t least = std::numeric_limits<int64_t>::max();
    for (StaffLine* staffLine : CollectStaffLines()) {
        staffLine->UpdateRect(context);
        if (LiesBesideOssia(*staffLine, point.x))
            continue;
        const CRect& rect = staffLine->GetRect();
        const int64_t dx = DistanceToRange(point.x, rect.left, rect.right);
        // The height is measured from what FindLines gives and not from the rectangle, unlike in
        // StaffLineAt.
        const auto [top, bottom] = staffLine->FindLines(context);
        const int64_t dy = DistanceToRange(point.y, top, bottom);
        // Of two that are equally near, the upper one stays, as only a smaller distance replaces
        // it.
        if (dx * dx + dy * dy < least) {
            least = dx * dx + dy * dy;
            nearest = staffLine;
        }
    }
    return nearest;
}

StaffLine* ScorePage::StaffLineAt(CPoint point, ScoreDrawContext& context) const
{
    for (StaffLine* staffLine : CollectStaffLines()) {
        staffLine->UpdateRect(context);
        const CRect& rect = staffLine->GetRect();
        // A staff space holds two steps, so a quarter of it is half a step: 2 for a staff space of
        // 8.
        const int32_t halfStep = staffLine->GetStaffSpace() / 4; // a click this near still means the outer line
        if (DistanceToRange(point.x, rect.left, rect.right) == 0 && !LiesBesideOssia(*staffLine, point.x) &&
            DistanceToRange(point.y, rect.top, rect.bottom) <= halfStep)
            return staffLine;
    }
    return nullptr;
}

void ScorePage::SelectMeasuresInRect(ScoreDrawContext& context, const CRect& area, std::vector<CMeasure*>& found) const
{
    for (StaffLine* staffLine : CollectStaffLines())
        staffLine->CollectMeasuresInRect(context, area, found);
}

void ScorePage::SelectItemsInRect(ScoreDrawContext& context, const CRect& area, const ToolQuery& tool,
                                  std::vector<HitItem*>& found) const
{
    for (StaffLine* staffLine : CollectStaffLines())
        staffLine->CollectItemsInRect(context, area, tool, found);
}

// The name of the part follows the title only where the score has several parts and this one has a
// name.
CString ScorePage::GetTitleText() const
{
    const CScore& score = *part.GetScore();
    const bool namesPart = score.GetParts().size() > 1 && !part.name.IsEmpty();
    return namesPart ? score.title + " - " + part.name : score.title;
}

std::optional<ScorePage::Heading> ScorePage::HeadingAt(CPoint point) const
{
    // Both texts end at the bottom of their room. The title is centred on the whole paper, while
    // the composer ends at the right margin.
    const int32_t right = format.width - format.rightMargin;
    // A text that is too wide for one line is broken, and may fill all of its room.
    const auto covers = [&](const CString& text, int style, int32_t bottom, int32_t room, bool centred) {
        const TextData data(text, style);
        const CTextDataDrawer drawer(data, part.GetScore()->textStyles, CTextDataDrawer::InLayoutUnits);
        const int32_t width = std::min(drawer.GetMaxLineWidth(), GetContentWidth());
        // A text of 900 units on a content width of 700 counts as 700 wide and as high as its
        // whole room.
        const int32_t height = drawer.GetMaxLineWidth() > width ? room : drawer.GetHeight();
        const int32_t left = centred ? (format.width - width) / 2 : right - width;
        return CRect(left, bottom - height, left + width, bottom).Contains(point);
    };
    // The heights are 0 on all pages but the first, and for a header that the part does not show.
    // Where both texts cover the point, the title wins.
    if (titleHeight != 0 && covers(GetTitleText(), CETextStyleMgr::TitleStyle,
                                   format.topMargin + BoundedSpace(part.titleOffset) + titleHeight, titleHeight, true))
        return Heading::Title;
    if (composerHeight != 0 &&
        covers(part.GetScore()->composer, CETextStyleMgr::ComposerStyle,
               format.topMargin + BoundedSpace(part.composerOffset) + GetHeaderHeight(), composerHeight, false))
        return Heading::Composer;
    return std::nullopt;
}

} // namespace vx

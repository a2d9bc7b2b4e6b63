#include "Score/Layout/ScorePage.h"

#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

namespace {

/// Without what the notes and words of its last staff need above the edge of the paper.
int32_t FreePaperBelow(const SystemLine& line, const PageFormat& format)
{
    constexpr int32_t NeededSpaces = 4;
    const StaffLine* last = line.LastStaff();
    const int32_t needed = last == nullptr ? 0 : NeededSpaces * last->GetStaffSpace() - format.bottomMargin;
    return std::max(line.GetFreePaperBelow() - std::max(needed, 0), 0);
}

} // namespace

ScorePage::ScorePage(const PageFormat& format, int index, CPart& part) : format(format), part(part), index(index)
{
    if (IsFirstPage()) {
        titleHeight = part.showTitle ? TitleHeight : 0;
        composerHeight = part.showComposer ? ComposerHeight : 0;
    }
}

ScorePage::~ScorePage() = default;

// Filling it

int64_t ScorePage::FindExcess(const SystemLine& line) const
{
    return int64_t{GetHeaderHeight()} + usedHeight + line.GetHeight() - GetContentHeight();
}

bool ScorePage::HasRoomFor(const SystemLine& line, int32_t moreRoom) const
{
    return FindExcess(line) - moreRoom <= FreePaperBelow(line, format) && !line.FirstBar().HasForcedBreak();
}

/// Each line of the right half stands beside one of the left half, or where that would be. The first of them goes up
/// past the others: as far as its bar says, which may have been true of other lines than those that the half has now.
/// Returns false for a line that belongs to the left half of the next scan.
bool ScorePage::PutInItsHalf(SystemLine& line)
{
    const int32_t halfWidth = GetContentWidth() / 2;
    const bool isIndented = line.GetLeftIndent() >= halfWidth;
    const int32_t way = line.GetSpaceBeforeLine();
    if (lines.empty()) {
        if (way < -format.topMargin) { // The left half has gone.
            isInRightHalf = isIndented;
            line.SetSpaceBeforeLine(0);
        }
        return true;
    }
    if (isInRightHalf && isIndented && way < -usedHeight)
        line.SetSpaceBeforeLine(0); // A new line has come before the one that began the half.
    if (isInRightHalf || !isIndented)
        return !isInRightHalf || isIndented;
    const bool goesUp = way < 0 && way < -lines.back()->GetHeight(); // The second half of a cut line stays beside it.
    const bool hasLostFirst = way >= 0 && lines.back()->GetRightIndent() >= halfWidth;
    isInRightHalf = goesUp || hasLostFirst;
    if (isInRightHalf)
        line.SetSpaceBeforeLine(hasLostFirst ? -usedHeight : std::max(way, -usedHeight));
    return true;
}

bool ScorePage::AddSystem(std::unique_ptr<SystemLine>& line)
{
    line->BuildStaffLines();
    if (part.pageSetup.FollowsScan() && !PutInItsHalf(*line))
        return false;
    if (!lines.empty() && !HasRoomFor(*line, 0))
        return false;
    if (const int64_t excess = FindExcess(*line); excess > 0)
        line->GiveUpPaperBelow(static_cast<int32_t>(std::min<int64_t>(excess, FreePaperBelow(*line, format))));
    // What is still too high for any page moves together.
    if (const int32_t room = GetContentHeight() - GetHeaderHeight(); line->GetHeight() > room)
        line->Shrink(line->GetHeight() - room);
    usedHeight += line->GetHeight();
    line->SetWidth(GetContentWidth());
    line->SetPage(*this);
    line->FinishLayout();
    lines.push_back(std::move(line));
    return true;
}

void ScorePage::FitHeightToFirstLine()
{
    if (!lines.empty())
        format.height = GetHeaderHeight() + format.topMargin + format.bottomMargin + lines.front()->GetHeight();
}

void ScorePage::RelayoutLines()
{
    for (const auto& line : lines)
        line->ResetDisplayItems();
}

ScorePage* ScorePage::NextPage() const { return part.GetPage(index + 1); }

ScorePage* ScorePage::PreviousPage() const { return part.GetPage(index - 1); }

// Its lines

int ScorePage::IndexOfSystem(const SystemLine& line) const
{
    const auto found = std::find_if(lines.begin(), lines.end(), [&](const auto& own) { return own.get() == &line; });
    return found == lines.end() ? -1 : static_cast<int>(found - lines.begin());
}

int32_t ScorePage::GetLineTop(const SystemLine& line) const
{
    int32_t top = format.topMargin + GetHeaderHeight();
    for (auto above = lines.begin(); above != lines.end() && above->get() != &line; ++above)
        top += (*above)->GetHeight();
    return top;
}

SystemLine* ScorePage::NextLine(const SystemLine* line, bool acrossPages) const
{
    const size_t next = line == nullptr ? 0 : IndexOfSystem(*line) + 1;
    if (next < lines.size())
        return lines[next].get();
    const ScorePage* page = acrossPages ? NextPage() : nullptr;
    return page == nullptr ? nullptr : page->NextLine(nullptr, false);
}

SystemLine* ScorePage::PreviousLine(const SystemLine* line, bool acrossPages) const
{
    const int place = line == nullptr ? static_cast<int>(lines.size()) : IndexOfSystem(*line);
    if (place > 0)
        return lines[place - 1].get();
    const ScorePage* page = acrossPages ? PreviousPage() : nullptr;
    return page == nullptr ? nullptr : page->PreviousLine(nullptr, false);
}

SystemLine* ScorePage::LineOfBar(const CSystem& bar) const
{
    const auto found = std::find_if(lines.begin(), lines.end(), [&](const auto& line) { return line->HasBar(bar); });
    return found == lines.end() ? nullptr : found->get();
}

SystemLine* ScorePage::LineOfBarIndex(int barIndex) const
{
    for (const auto& line : lines) {
        if (line->FirstBar().GetIndex() <= barIndex && barIndex <= line->LastBar().GetIndex())
            return line.get();
    }
    return nullptr;
}

SystemLine* ScorePage::LineOfBarNumber(int32_t number) const
{
    for (const auto& line : lines) {
        const CSystem& last = line->LastBar();
        if (line->FirstBar().GetBarNumber() <= number &&
            number < last.GetBarNumber() + std::max(last.GetMultiRestCount(), 1))
            return line.get();
    }
    return nullptr;
}

} // namespace vx

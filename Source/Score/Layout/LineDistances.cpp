#include "Score/Layout/LineDistances.h"

#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignPlacement.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffDistances.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/System.h"

#include <algorithm>
#include <array>
#include <set>
#include <vector>

namespace vx {

namespace {

/// What two lines keep free between them on a page that has lost a little room. Each has its half.
constexpr RoomOfStaves TightestLines = {Steps(4), Steps(0.5)};

/// How far the contents of a line reach beyond its outermost staff, in layout units, from the left margin to the right.
using Skyline = std::array<int32_t, 256>;

Skyline FindSkyline(const SystemLine& line, const StaffLine& staffLine, const StaffObstacles& obstacles, bool below)
{
    constexpr int32_t Aside = 2; // staff spaces that a sign keeps free to its left and its right
    const int32_t aside = Aside * staffLine.GetStaffSpace();
    const int64_t width = std::max(line.GetLeftIndent() + staffLine.GetWidth(), 1);
    Skyline skyline = {};
    const auto last = static_cast<int64_t>(skyline.size()) - 1;
    const auto columnAt = [&](int64_t x) {
        return static_cast<size_t>(std::clamp<int64_t>(x * last / width, 0, last));
    };
    int32_t left = line.GetLeftIndent();
    for (const CMeasure* measure : staffLine.GetMeasures()) {
        const StaffObstacles::Profile profile = obstacles.GetProfile(*measure, below);
        const auto count = static_cast<int64_t>(profile.size());
        const int32_t missingLines = staffLine.GetHeightOfMissingLines(*measure, below);
        for (int64_t i = 0; i < count; ++i) {
            const int32_t height = profile[static_cast<size_t>(i)] - missingLines;
            if (height <= 0)
                continue; // as over and under most notes
            const int64_t from = left + measure->GetContentLeft() + measure->GetContentWidth() * i / count;
            const auto reach = static_cast<int32_t>(int64_t{height} * staffLine.GetStaffSpace() / Steps(2));
            const size_t end = columnAt(from + measure->GetContentWidth() / count + aside);
            for (size_t column = columnAt(from - aside); column <= end; ++column)
                skyline[column] = std::max(skyline[column], reach);
        }
        left += measure->GetSystemWidth();
    }
    return skyline;
}

/// Returns how far apart the staves of a line stand at most.
int32_t FindWidestGap(const SystemLine& line)
{
    int32_t widest = 0;
    const auto& staffLines = line.GetStaffLines();
    for (size_t i = 1; i < staffLines.size(); ++i)
        widest = std::max(widest, staffLines[i - 1]->FirstMeasure().GetParam(CMeasure::SpaceBelow) +
                                      staffLines[i]->FirstMeasure().GetParam(CMeasure::SpaceAbove));
    return widest;
}

/// Returns how far apart the outer staves of two lines must stand, so that at no place the contents of the two meet.
int32_t FindRoomBetween(const SystemLine& upper, const SystemLine& lower, const std::vector<StaffObstacles>& obstacles,
                        RoomOfStaves least)
{
    const StaffLine& above = *upper.GetStaffLines().back();
    const StaffLine& below = *lower.GetStaffLines().front();
    const Skyline down = FindSkyline(upper, above, obstacles[above.GetStaffIndex()], true);
    const Skyline up = FindSkyline(lower, below, obstacles[below.GetStaffIndex()], false);
    const int32_t space = std::max(above.GetStaffSpace(), below.GetStaffSpace());
    int32_t needed = 2 * space * least.betweenLines / Steps(2);
    for (size_t i = 0; i < down.size(); ++i)
        needed = std::max(needed, down[i] + up[i] + 2 * space * least.betweenSigns / Steps(2));
    return needed;
}

/// Returns how much nearer two lines may stand, because what is high in one does not meet what is low in the other.
/// Less than nothing over a title: it must be seen that a new piece begins there.
int32_t FindOverlap(const SystemLine& upper, const SystemLine& lower, const std::vector<StaffObstacles>& obstacles,
                    RoomOfStaves least = UsualStaves)
{
    constexpr int32_t Most = 8, OverTitle = 2; // staff spaces
    const StaffLine& above = *upper.GetStaffLines().back();
    const StaffLine& below = *lower.GetStaffLines().front();
    const bool hasEndings = std::any_of(below.GetMeasures().begin(), below.GetMeasures().end(),
                                        [](const CMeasure* measure) { return measure->GetSystem().IsUnderEnding(); });
    if (BeginsTitledPiece(lower.FirstBar()))
        return -OverTitle * below.GetStaffSpace();
    if (hasEndings)
        return 0;
    const int32_t taken =
        above.FirstMeasure().GetParam(CMeasure::SpaceBelow) + below.FirstMeasure().GetParam(CMeasure::SpaceAbove);
    return std::clamp(taken - FindRoomBetween(upper, lower, obstacles, least), 0,
                      Most * std::max(above.GetStaffSpace(), below.GetStaffSpace()));
}

ValueTable<MeasureParamSetting> RememberSpaces(const std::vector<SystemLine*>& lines, size_t first, size_t last)
{
    ValueTable<MeasureParamSetting> spaces;
    for (size_t i = first; i <= last; ++i) {
        for (const auto& staffLine : lines[i]->GetStaffLines()) {
            for (CMeasure* measure : staffLine->GetMeasures()) {
                spaces.Add(*measure, CMeasure::SpaceAbove);
                spaces.Add(*measure, CMeasure::SpaceBelow);
            }
        }
    }
    return spaces;
}

/// Brings the staves of each of these lines together. Returns how much height that saves. The first line stays as it is
/// where it would go back to the page before, which lacks so much height for it.
int64_t CloseUpEach(const std::vector<SystemLine*>& lines, size_t first, size_t last,
                    const std::vector<StaffObstacles>& obstacles, RoomOfStaves least, int64_t& lackingBefore)
{
    int64_t saved = 0;
    for (size_t i = first; i <= last; ++i) {
        const ValueTable<MeasureParamSetting> former = RememberSpaces(lines, i, i);
        int64_t savedHere = FindNewHeight(*lines[i]);
        CloseUp(*lines[i], obstacles, least);
        savedHere -= FindNewHeight(*lines[i]);
        if (i == first && savedHere >= lackingBefore) {
            former.Restore();
            continue;
        }
        if (i == first)
            lackingBefore -= savedHere;
        saved += savedHere;
    }
    return saved;
}

/// Returns whether each line from the first to the last one can stand so many times as far from its neighbours as their
/// staves do from each other, when they share the free height of their page.
bool AreLinesApart(const std::vector<SystemLine*>& lines, size_t first, size_t last, int64_t freeHeight, double times)
{
    double lacking = 0;
    for (size_t i = first + 1; i <= last; ++i) {
        const int32_t betweenStaves = std::max(FindWidestGap(*lines[i - 1]), FindWidestGap(*lines[i]));
        const int32_t betweenLines = lines[i - 1]->LastStaff()->FirstMeasure().GetParam(CMeasure::SpaceBelow) +
                                     lines[i]->FirstStaff()->FirstMeasure().GetParam(CMeasure::SpaceAbove) +
                                     lines[i]->FirstBar().GetParam(CSystem::TopOffset) +
                                     2 * lines[i]->FirstBar().GetParam(CSystem::LineSpacing);
        lacking += std::max(times * betweenStaves - betweenLines, 0.0);
    }
    return lacking <= static_cast<double>(freeHeight);
}

/// Where little is missing for one more line on a page, the staves of all its lines move together. Returns how much
/// height that saves, or 0 when it would not be enough, or would leave the lines too near to each other: then they
/// stay.
int64_t MakeRoom(const std::vector<SystemLine*>& lines, size_t first, size_t last,
                 const std::vector<StaffObstacles>& obstacles, int64_t missing, int64_t& lackingBefore,
                 double leastApart = 1.1)
{
    const ValueTable<MeasureParamSetting> former = RememberSpaces(lines, first, last);
    const int64_t formerlyLacking = lackingBefore;
    int64_t saved = 0;
    for (const RoomOfStaves& tighter : TighterStaves) {
        saved += CloseUpEach(lines, first, last, obstacles, tighter, lackingBefore);
        if (saved >= missing && AreLinesApart(lines, first, last, saved - missing, leastApart))
            return saved;
    }
    former.Restore();
    lackingBefore = formerlyLacking;
    return 0;
}

/// Moves the lines themselves together. Returns how much height that saves, or 0 when it is not enough: then they stay.
int64_t MoveLinesTogether(const std::vector<SystemLine*>& lines, size_t first, size_t last,
                          const std::vector<StaffObstacles>& obstacles, int64_t missing)
{
    int64_t saved = 0;
    std::vector<int32_t> offsets;
    for (size_t i = first + 1; i <= last; ++i) {
        const int32_t offset = lines[i]->FirstBar().GetParam(CSystem::TopOffset);
        offsets.push_back(std::min(offset, -FindOverlap(*lines[i - 1], *lines[i], obstacles, TightestLines)));
        saved += offset - offsets.back();
    }
    if (saved < missing)
        return 0;
    for (size_t i = first + 1; i <= last; ++i)
        lines[i]->FirstBar().SetParam(CSystem::TopOffset, offsets[i - first - 1]);
    return saved;
}

/// The same for a page that is to hold all these lines, as it did before an edit. Where the staves of each have not
/// enough to give, the lines themselves move together.
int64_t MakeRoomForAll(const std::vector<SystemLine*>& lines, size_t first, size_t last,
                       const std::vector<StaffObstacles>& obstacles, int64_t missing, int64_t& lackingBefore)
{
    if (const int64_t saved = MakeRoom(lines, first, last, obstacles, missing, lackingBefore, 0))
        return saved;
    if (const int64_t saved = MoveLinesTogether(lines, first, last, obstacles, missing))
        return saved;
    const ValueTable<MeasureParamSetting> former = RememberSpaces(lines, first, last);
    const int64_t formerlyLacking = lackingBefore;
    int64_t saved = 0;
    for (const RoomOfStaves& tighter : TighterStaves)
        saved += CloseUpEach(lines, first, last, obstacles, tighter, lackingBefore);
    if (const int64_t savedBetween = MoveLinesTogether(lines, first, last, obstacles, missing - saved))
        return saved + savedBetween;
    former.Restore();
    lackingBefore = formerlyLacking;
    return 0;
}

/// Where the lines of a page would not stand out, their staves move together, but not so far that the next line would
/// come to this page, for which so much height is missing. Returns how much is missing then.
int64_t SetLinesApart(const std::vector<SystemLine*>& lines, size_t first, size_t last,
                      const std::vector<StaffObstacles>& obstacles, int64_t freeHeight, int64_t missing,
                      int64_t lackingBefore)
{
    constexpr double Clearly = 1.2;
    for (const RoomOfStaves& tighter : TighterStaves) {
        if (AreLinesApart(lines, first, last, freeHeight, Clearly))
            break;
        const ValueTable<MeasureParamSetting> former = RememberSpaces(lines, first, last);
        const int64_t saved = CloseUpEach(lines, first, last, obstacles, tighter, lackingBefore);
        if (saved >= missing) {
            former.Restore();
            break;
        }
        freeHeight += saved;
        missing -= saved;
    }
    return missing;
}

} // namespace

void CloseUpLinesOfPages(const CPart& part, const std::vector<SystemLine*>& lines,
                         const std::vector<StaffObstacles>& obstacles, const std::vector<size_t>& wantedLineCounts)
{
    constexpr double Little = 0.05, LittleBesideEmpty = 0.1;   // of the page's height
    constexpr double NearlyEmpty = 0.6;                        // Without the line, more than a third stays empty.
    constexpr int32_t Much = 6 * CMeasure::DefaultLineSpacing; // more than needed between two lines
    const auto& pages = part.GetPages();
    std::set<size_t> mayOpenPage;
    for (size_t i = 0, first = 0; i < wantedLineCounts.size(); first += wantedLineCounts[i++])
        mayOpenPage.insert(first);
    size_t page = 0;
    size_t firstOfPage = 0;
    int64_t used = 0;
    int64_t lackingBefore = INT64_MAX; // on the page before, for the first line of this one
    for (size_t i = 0; i < lines.size(); ++i) {
        CSystem& bar = lines[i]->FirstBar();
        const int32_t overlap = i == 0 ? 0 : FindOverlap(*lines[i - 1], *lines[i], obstacles);
        const int64_t height = FindNewHeight(*lines[i]);
        const int64_t room = pages[page]->GetContentHeight() - pages[page]->GetHeaderHeight();
        const int64_t missing = used + height - overlap - room;
        bool opensPage = i == 0 || bar.HasForcedBreak();
        if (i != 0)
            bar.SetParam(CSystem::TopOffset, -overlap);
        if (!opensPage && missing > 0) {
            // Without this line, the others would stand far apart.
            const auto gaps = static_cast<int64_t>(std::max<size_t>(i - firstOfPage, 2)) - 1;
            const bool isNearlyEmpty =
                firstOfPage != 0 && static_cast<double>(used) < NearlyEmpty * static_cast<double>(room);
            const double most = (isNearlyEmpty ? LittleBesideEmpty : Little) * static_cast<double>(room);
            const bool lacksLittle = static_cast<double>(missing) < most;
            const bool isWanted = lacksLittle && room - used > gaps * Much;
            int64_t saved = isWanted ? MakeRoom(lines, firstOfPage, i, obstacles, missing, lackingBefore) : 0;
            // A page that has room for more lines than wanted need not take yet others that are meant for the next one.
            const auto nextWanted = mayOpenPage.upper_bound(firstOfPage);
            const bool isOfPage = nextWanted == mayOpenPage.end() || i < *nextWanted;
            if (saved == 0 && mayOpenPage.count(firstOfPage) != 0 && mayOpenPage.count(i) == 0 &&
                (isOfPage || lacksLittle))
                saved = MakeRoomForAll(lines, firstOfPage, i, obstacles, missing, lackingBefore);
            used -= saved;
            opensPage = saved == 0;
        }
        if (opensPage && i != 0) {
            bar.SetParam(CSystem::TopOffset, 0);
            const bool isForced = bar.HasForcedBreak();
            const int64_t lacking = SetLinesApart(lines, firstOfPage, i - 1, obstacles, room - used,
                                                  isForced ? INT64_MAX : missing, lackingBefore);
            lackingBefore = isForced ? INT64_MAX : lacking + overlap;
            page = std::min(page + 1, pages.size() - 1);
        }
        if (opensPage)
            firstOfPage = i;
        used = opensPage ? height : used + height - overlap;
    }
    const int64_t room = pages[page]->GetContentHeight() - pages[page]->GetHeaderHeight();
    SetLinesApart(lines, firstOfPage, lines.size() - 1, obstacles, room - used, INT64_MAX, lackingBefore);
}

/// Returns whether lines have come to other pages meanwhile, where they stand below other ones.
static bool MoveLinesApart(CEditTransaction& transaction, CPart& part, const std::vector<StaffObstacles>& obstacles)
{
    const std::vector<SystemLine*> lines = part.CollectLines();
    std::vector<const CSystem*> atTop; // the first bars of these lines
    for (size_t i = 1; i < lines.size(); ++i) {
        const SystemLine& upper = *lines[i - 1];
        const SystemLine& lower = *lines[i];
        if (lower.IsFirstOnPage())
            atTop.push_back(&lower.FirstBar());
        if (lower.IsFirstOnPage() || lower.StandsBeside(upper) || upper.GetStaffLines().empty() ||
            lower.GetStaffLines().empty())
            continue;
        const StaffLine& above = *upper.GetStaffLines().back();
        const StaffLine& below = *lower.GetStaffLines().front();
        const int32_t room = lower.GetStaffLineY(below) - upper.GetStaffLineY(above) - above.GetHeight();
        const int32_t lacking = FindRoomBetween(upper, lower, obstacles, ChosenStaves) - room;
        CMeasure& first = below.FirstMeasure(); // The others are ready to begin the next line.
        if (lacking > 0)
            first.SetParamWithUndo(transaction, CMeasure::SpaceAbove,
                                   first.GetParam(CMeasure::SpaceAbove) + lacking + FindRoomAddedForWords(above));
    }
    part.Paginate(false);
    return std::any_of(atTop.begin(), atTop.end(),
                       [&](const CSystem* bar) { return !part.FindSystemLineOfBar(*bar)->IsFirstOnPage(); });
}

void MoveApart(CEditTransaction& transaction, CPart& part)
{
    constexpr int MostPasses = 4;
    const std::vector<StaffObstacles> obstacles = FindObstacles(part);
    for (const SystemLine* line : part.CollectLines())
        MoveApart(transaction, *line, obstacles);
    part.Paginate(false);
    for (int pass = 0; pass < MostPasses && MoveLinesApart(transaction, part, obstacles); ++pass) {
    }
}

} // namespace vx

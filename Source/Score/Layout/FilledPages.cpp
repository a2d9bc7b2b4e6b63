// How the lines of music share the free height of their page.

#include "Score/Layout/FilledPages.h"
#include "Score/Layout/Movements.h"

#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SymbolHeights.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

namespace vx {

namespace {

/// What a page has left, shared out between its lines and, in smaller portions, between the staves of each. The two
/// hands of a player stay nearer to each other.
struct Gaps
{
    int32_t betweenLines;
    int32_t betweenStaves;

    static constexpr double ShareOfHands = 0.25; // of the gap between other staves
    static double FindShare(const StaffLine& upper, const StaffLine& lower)
    {
        return upper.GetStaff().IsInGrandStaffWith(lower.GetStaff()) ? ShareOfHands : 1;
    }
};

/// How far the staves of a line stand apart at most, and how far each line stands from the one before it.
struct GapsOnPage
{
    explicit GapsOnPage(const ScorePage& page, int32_t moreBetweenStaves = 0)
    {
        const auto findGap = [](const StaffLine& upper, const StaffLine& lower) {
            return upper.GetSpaceBelow() + lower.GetSpaceAbove();
        };
        double widestBefore = 0;
        for (const auto& line : page.GetLines()) {
            const auto& staffLines = line->GetStaffLines();
            double widest = 0;
            for (size_t i = 1; i < staffLines.size(); ++i)
                widest = std::max(widest, findGap(*staffLines[i - 1], *staffLines[i]) +
                                              Gaps::FindShare(*staffLines[i - 1], *staffLines[i]) * moreBetweenStaves);
            widestInLine = std::max(widestInLine, widest);
            const double widestBeside = std::max(std::exchange(widestBefore, widest), widest);
            if (line->IsFirstOnPage())
                continue;
            widestBesideLines.push_back(widestBeside);
            const SystemLine& before = *line->PreviousLine();
            betweenLines.push_back(findGap(*before.LastStaff(), *line->FirstStaff()) + before.GetLinePadding() +
                                   line->GetLinePadding() + line->GetSpaceBeforeLine());
        }
    }

    double widestInLine = 0;
    std::vector<int32_t> betweenLines;
    std::vector<double> widestBesideLines; ///< Of each such pair, how far its own staves stand apart at most.
};

constexpr double Clearly = 1.2; // times as far as its staves does a line stand from the next one

/// Returns whether each line still stands out from the next one when the page is widened so.
bool AreLinesApart(const ScorePage& page, Gaps gaps)
{
    const GapsOnPage found(page, gaps.betweenStaves);
    return std::all_of(found.betweenLines.begin(), found.betweenLines.end(),
                       [&](int32_t gap) { return gap + gaps.betweenLines >= Clearly * found.widestInLine; });
}

int32_t FindFreeHeight(const ScorePage& page)
{
    return std::max(page.GetContentHeight() - page.GetHeaderHeight() - page.GetUsedHeight(), 0);
}

/// Returns the gaps between the staves of all lines, each by its share.
double CountStaffGaps(const ScorePage& page)
{
    double count = 0;
    for (const auto& line : page.GetLines()) {
        for (size_t i = 1; i < line->GetStaffLines().size(); ++i)
            count += Gaps::FindShare(*line->GetStaffLines()[i - 1], *line->GetStaffLines()[i]);
    }
    return count;
}

/// The staves of a line get none of it where the lines would not stand out then.
Gaps ShareFreeHeight(const ScorePage& page)
{
    constexpr int32_t WidestLineGap = 16 * CMeasure::DefaultLineSpacing;
    constexpr int32_t WidestStaffGap = 6 * CMeasure::DefaultLineSpacing;
    constexpr double SharesOfStaves[] = {0.4, 0.2, 0}; // of the gap between two lines
    const auto lineGaps = static_cast<int32_t>(page.GetLines().size()) - 1;
    const double staffGaps = CountStaffGaps(page);
    const int32_t room = FindFreeHeight(page);
    Gaps shared = {0, 0};
    for (const double share : SharesOfStaves) {
        const double gaps = lineGaps + share * staffGaps;
        if (gaps <= 0)
            break;
        const int32_t betweenStaves = std::min(static_cast<int32_t>(room / gaps * share), WidestStaffGap);
        const auto betweenLines = static_cast<int32_t>((room - staffGaps * betweenStaves) / std::max(lineGaps, 1));
        shared = {std::min(betweenLines, WidestLineGap), betweenStaves};
        if (AreLinesApart(page, shared))
            break;
    }
    return shared;
}

/// Returns the greatest length up to this one for which there is room.
template <class Function>
int32_t FindMost(int32_t most, Function hasRoom)
{
    int32_t least = 0;
    while (least < most) {
        const int32_t middle = least + (most - least + 1) / 2;
        if (hasRoom(middle))
            least = middle;
        else
            most = middle - 1;
    }
    return least;
}

/// Returns how much room each line but the first one gets before it. Those that would not stand out from the one before
/// them get more than the others. On a page without room for that, lines whose own staves are near to each other leave
/// it to those whose staves are not.
std::vector<int32_t> FindRoomBeforeLines(const ScorePage& page, Gaps gaps)
{
    constexpr int32_t Whole = 1000;
    const GapsOnPage found(page, gaps.betweenStaves);
    const auto share = [&](int32_t usual, int32_t part, bool isSameForAll) {
        std::vector<int32_t> rooms;
        for (size_t i = 0; i < found.betweenLines.size(); ++i) {
            const double widest = isSameForAll ? found.widestInLine : found.widestBesideLines[i];
            const auto distance = static_cast<int32_t>(std::ceil(Clearly * widest * part / Whole));
            rooms.push_back(std::max(usual, distance - found.betweenLines[i]));
        }
        return rooms;
    };
    const int32_t free = FindFreeHeight(page) - static_cast<int32_t>(CountStaffGaps(page) * gaps.betweenStaves);
    const auto fit = [&](const std::vector<int32_t>& rooms) {
        return std::accumulate(rooms.begin(), rooms.end(), int64_t{0}) <= free;
    };
    const bool isSameForAll = fit(share(0, static_cast<int32_t>(Whole / Clearly), true));
    const int32_t part = FindMost(Whole, [&](int32_t wanted) { return fit(share(0, wanted, isSameForAll)); });
    const int32_t usual =
        FindMost(gaps.betweenLines, [&](int32_t length) { return fit(share(length, part, isSameForAll)); });
    return share(usual, part, isSameForAll);
}

void WidenGaps(const ScorePage& page, Gaps gaps)
{
    const std::vector<int32_t> rooms = FindRoomBeforeLines(page, gaps);
    for (size_t i = 0; i < page.GetLines().size(); ++i) {
        const SystemLine& line = *page.GetLines()[i];
        if (i != 0)
            line.FirstBar().SetParam(CSystem::TopOffset, line.GetSpaceBeforeLine() + rooms[i - 1]);
        const auto& staffLines = line.GetStaffLines();
        for (size_t staff = 1; staff < staffLines.size(); ++staff) {
            const double share = Gaps::FindShare(*staffLines[staff - 1], *staffLines[staff]);
            const int32_t space = staffLines[staff]->GetSpaceAbove() + static_cast<int32_t>(share * gaps.betweenStaves);
            for (CMeasure* measure : staffLines[staff]->GetMeasures())
                measure->SetParam(CMeasure::SpaceAbove, space);
        }
    }
}

} // namespace

bool AreLinesApart(const ScorePage& page)
{
    const GapsOnPage found(page);
    return std::equal(found.betweenLines.begin(), found.betweenLines.end(), found.widestBesideLines.begin(),
                      [](int32_t gap, double besideLines) { return gap >= besideLines; });
}

bool AreLinesApart(const CPart& part)
{
    return std::all_of(part.GetPages().begin(), part.GetPages().end(),
                       [](const auto& page) { return AreLinesApart(*page); });
}

double FindFactorForDistances(const ScorePage& page)
{
    constexpr double ShareOfStaves = 0.75; // of the height; the words of songs keep their size
    const GapsOnPage found(page);
    double lacking = -FindFreeHeight(page);
    for (const int32_t gap : found.betweenLines)
        lacking += std::max(Clearly * found.widestInLine - gap, 0.0);
    return lacking <= 0 ? 1 : 1 - lacking / (ShareOfStaves * std::max(page.GetUsedHeight(), 1));
}

void FillPages(CPart& part, const SymbolSides& sides)
{
    constexpr Gaps Slight = {3 * CMeasure::DefaultLineSpacing, CMeasure::DefaultLineSpacing};
    Gaps usual = Slight;
    for (const auto& page : part.GetPages()) {
        if (page->GetLines().empty())
            continue;
        const Gaps widest = ShareFreeHeight(*page);
        const CSystem* next = page->GetLines().back()->LastBar().GetNextSystem();
        const bool endsMovement = next == nullptr || (next->HasForcedBreak() && BeginsMovement(*next));
        if (!endsMovement)
            usual = widest;
        WidenGaps(*page, {std::min(usual.betweenLines, widest.betweenLines),
                          std::min(usual.betweenStaves, widest.betweenStaves)});
    }
    CentreBeamsOnPages(part, sides);
    part.Paginate(false);
    PlaceSlursOnPages(part, sides);
}

} // namespace vx

// The first layout of a part, up and down: the stems, and how far apart the staves and the lines stand.

#include "Score/Layout/SymbolHeights.h"

#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Layout/BeamPlacement.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignPlacement.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace vx {

namespace {

// Stems

/// Notes far from the staff get stems that reach its middle line.
void PlaceStems(const CMeasure& measure)
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (CStemChunk* stem : event->CollectStems()) {
            const int32_t nearest = stem->IsStemDown() ? stem->GetBottomNotePosition() : stem->GetTopNotePosition();
            const int32_t toMiddle = (NotePositionAt(4) - nearest) * HeightOfStep * (stem->IsStemDown() ? -1 : 1);
            const bool reachesIn = stem->GetGraceKind() == 0 && stem->IsAllOnOwnStaff();
            const int32_t usual = std::max(stem->GetUsualLength(), reachesIn ? toMiddle : 0);
            const int32_t length = stem->IsStemDown() ? -usual : usual;
            const bool standsAlone = stem->ShowsFlag() || stem->GetDurationCode() == duration::Quarter ||
                                     stem->GetDurationCode() == duration::Half;
            if (standsAlone && length != stem->GetStoredLength())
                stem->SetStemLength(length);
        }
    }
}

void PutMarksAtEnd(CStemChunk& stem)
{
    const StemArticulations& marks = stem.GetArticulations();
    if (stem.IsStemDown() ? marks.HasMarkAbove() : marks.HasMarkBelow())
        stem.SetArticulations(marks.Turned(!stem.IsStemDown()));
}

/// Between two voices there is no room for marks: they stand at the end of the stem, and so do all others of its beam.
void TurnMarksOutside(const CMeasure& measure)
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        const std::vector<CDurationChunk*> voices = event->CollectVoices();
        for (CStemChunk* stem : event->CollectStems()) {
            const bool down = stem->IsStemDown();
            const bool hasNeighbour = std::any_of(voices.begin(), voices.end(), [&](const CDurationChunk* other) {
                const bool isSeen = !other->IsHidden() || other->HasBeam();
                return other != stem && isSeen &&
                       (down ? other->GetTop() > stem->GetTop() : other->GetBottom() < stem->GetBottom());
            });
            const StemArticulations& marks = stem->GetArticulations();
            if (!hasNeighbour || !(down ? marks.HasMarkAbove() : marks.HasMarkBelow()))
                continue;
            PutMarksAtEnd(*stem);
            if (stem->HasBeam()) {
                for (CDurationChunk* other : stem->GetBeam()->GetStems())
                    PutMarksAtEnd(static_cast<CStemChunk&>(*other));
            }
        }
    }
}

/// What two staves keep free between them, each its half.
struct Distance
{
    int32_t betweenLines;
    int32_t betweenSigns;
};
constexpr Distance Usual = {LeastSpace, GapBetweenSigns};
// In a line that is higher than its page empty staves move together first, then signs.
constexpr Distance Tighter[] = {{Steps(4.5), GapBetweenSigns}, {Steps(4.5), Steps(0.75)}};

/// Returns how far apart the lines of two staves must lie, so that at no place the contents of the two meet.
int32_t FindRoomBetween(const StaffLine& upper, const StaffObstacles& underUpper, const StaffLine& lower,
                        const StaffObstacles& overLower, Distance least = Usual)
{
    const auto asLength = [](const StaffLine& line, int32_t height) {
        return int64_t{height} * line.GetStaffSpace() / Steps(2);
    };
    int64_t room = asLength(upper, least.betweenLines) + asLength(lower, least.betweenLines);
    for (size_t bar = 0; bar < upper.GetMeasures().size(); ++bar) {
        const StaffObstacles::Profile down = underUpper.GetProfile(*upper.GetMeasures()[bar], true);
        const StaffObstacles::Profile up = overLower.GetProfile(*lower.GetMeasures()[bar], false);
        for (size_t i = 0, widest = down.size(); i < down.size(); ++i) {
            if (widest < i && down[i] <= down[widest] && up[i] <= up[widest])
                continue; // as nearly everywhere
            widest = i;
            room = std::max(room, asLength(upper, down[i] + least.betweenSigns) +
                                      asLength(lower, up[i] + least.betweenSigns));
        }
    }
    return static_cast<int32_t>(std::min<int64_t>(room, INT16_MAX));
}

/// Returns the height that the line will have with the spaces that its staves have been given.
int64_t FindNewHeight(const SystemLine& line)
{
    int64_t height = 2 * line.FirstBar().GetParam(CSystem::LineSpacing);
    for (const auto& staffLine : line.GetStaffLines()) {
        const CMeasure& measure = staffLine->FirstMeasure();
        height +=
            staffLine->GetHeight() + measure.GetParam(CMeasure::SpaceAbove) + measure.GetParam(CMeasure::SpaceBelow);
    }
    return height;
}

/// Brings the staves of a line together, as far as what stands between them allows.
void CloseUp(const SystemLine& line, const std::vector<StaffObstacles>& obstacles, Distance least)
{
    const auto& staffLines = line.GetStaffLines();
    for (size_t i = 1; i < staffLines.size(); ++i) {
        const StaffLine& upper = *staffLines[i - 1];
        const StaffLine& lower = *staffLines[i];
        const int32_t below = upper.FirstMeasure().GetParam(CMeasure::SpaceBelow);
        const int32_t above = lower.FirstMeasure().GetParam(CMeasure::SpaceAbove);
        const int32_t needed =
            FindRoomBetween(upper, obstacles[upper.GetStaffIndex()], lower, obstacles[lower.GetStaffIndex()], least);
        if (needed >= below + above)
            continue;
        const auto newBelow = static_cast<int32_t>(int64_t{below} * needed / (below + above));
        for (CMeasure* measure : upper.GetMeasures())
            measure->SetParam(CMeasure::SpaceBelow, newBelow);
        for (CMeasure* measure : lower.GetMeasures())
            measure->SetParam(CMeasure::SpaceAbove, needed - newBelow);
    }
}

/// What still lacks a little height gets slightly smaller staves.
void ShrinkToPage(const SystemLine& line, int32_t room)
{
    constexpr double Smallest = 0.92;
    const int32_t around = 2 * line.FirstBar().GetParam(CSystem::LineSpacing); // This stays as it is.
    const double factor = static_cast<double>(room - around) / static_cast<double>(FindNewHeight(line) - around);
    if (factor >= 1 || factor < Smallest)
        return;
    for (const auto& staffLine : line.GetStaffLines()) {
        for (CMeasure* measure : staffLine->GetMeasures()) {
            for (const CMeasure::Param param : {CMeasure::LineSpacing, CMeasure::SpaceAbove, CMeasure::SpaceBelow})
                measure->SetParam(param, static_cast<int32_t>(measure->GetParam(param) * factor));
        }
    }
}

// Systems under each other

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
        for (int64_t i = 0; i < count; ++i) {
            const int64_t from = left + measure->GetContentLeft() + measure->GetContentWidth() * i / count;
            const auto reach =
                static_cast<int32_t>(int64_t{profile[static_cast<size_t>(i)]} * staffLine.GetStaffSpace() / Steps(2));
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

/// Returns how much nearer two lines may stand, because what is high in one does not meet what is low in the other.
int32_t FindOverlap(const SystemLine& upper, const SystemLine& lower, const std::vector<StaffObstacles>& obstacles)
{
    constexpr int32_t Most = 8; // staff spaces
    const StaffLine& above = *upper.GetStaffLines().back();
    const StaffLine& below = *lower.GetStaffLines().front();
    const bool hasEndings = std::any_of(below.GetMeasures().begin(), below.GetMeasures().end(),
                                        [](const CMeasure* measure) { return measure->GetSystem().IsUnderEnding(); });
    if (hasEndings)
        return 0;
    const Skyline down = FindSkyline(upper, above, obstacles[above.GetStaffIndex()], true);
    const Skyline up = FindSkyline(lower, below, obstacles[below.GetStaffIndex()], false);
    const int32_t space = std::max(above.GetStaffSpace(), below.GetStaffSpace());
    int32_t needed = 2 * space * LeastSpace / Steps(2);
    for (size_t i = 0; i < down.size(); ++i)
        needed = std::max(needed, down[i] + up[i] + 2 * space * GapBetweenSigns / Steps(2));
    const int32_t taken =
        above.FirstMeasure().GetParam(CMeasure::SpaceBelow) + below.FirstMeasure().GetParam(CMeasure::SpaceAbove);
    return std::clamp(taken - needed, 0, Most * space);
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

/// Brings the staves of each of these lines together. Returns how much height that saves.
int64_t CloseUpEach(const std::vector<SystemLine*>& lines, size_t first, size_t last,
                    const std::vector<StaffObstacles>& obstacles, Distance least)
{
    int64_t saved = 0;
    for (size_t i = first; i <= last; ++i) {
        saved += FindNewHeight(*lines[i]);
        CloseUp(*lines[i], obstacles, least);
        saved -= FindNewHeight(*lines[i]);
    }
    return saved;
}

/// Where little is missing for one more line on a page, the staves of all its lines move together. Returns how much
/// height that saves, or 0 when it would not be enough: then they stay.
int64_t MakeRoom(const std::vector<SystemLine*>& lines, size_t first, size_t last,
                 const std::vector<StaffObstacles>& obstacles, int64_t missing)
{
    const ValueTable<MeasureParamSetting> former = RememberSpaces(lines, first, last);
    int64_t saved = 0;
    for (const Distance& tighter : Tighter) {
        saved += CloseUpEach(lines, first, last, obstacles, tighter);
        if (saved >= missing)
            return saved;
    }
    former.Restore();
    return 0;
}

/// Returns whether the lines from the first to the last one stand clearly farther from each other than their staves do,
/// when they share the free height of their page.
bool AreLinesApart(const std::vector<SystemLine*>& lines, size_t first, size_t last, int64_t freeHeight)
{
    constexpr double Clearly = 1.2;
    int32_t betweenStaves = 0;
    int32_t betweenLines = INT32_MAX;
    for (size_t i = first; i <= last; ++i) {
        betweenStaves = std::max(betweenStaves, FindWidestGap(*lines[i]));
        if (i > first)
            betweenLines =
                std::min(betweenLines, lines[i - 1]->LastStaff()->FirstMeasure().GetParam(CMeasure::SpaceBelow) +
                                           lines[i]->FirstStaff()->FirstMeasure().GetParam(CMeasure::SpaceAbove) +
                                           lines[i]->FirstBar().GetParam(CSystem::TopOffset) +
                                           2 * lines[i]->FirstBar().GetParam(CSystem::LineSpacing));
    }
    return first == last || betweenLines + freeHeight / static_cast<double>(last - first) >= Clearly * betweenStaves;
}

/// Where the lines of a page would not stand out, their staves move together, but not so far that the next line would
/// come to this page, for which so much height is missing.
void SetLinesApart(const std::vector<SystemLine*>& lines, size_t first, size_t last,
                   const std::vector<StaffObstacles>& obstacles, int64_t freeHeight, int64_t missing)
{
    for (const Distance& tighter : Tighter) {
        if (AreLinesApart(lines, first, last, freeHeight))
            return;
        const ValueTable<MeasureParamSetting> former = RememberSpaces(lines, first, last);
        const int64_t saved = CloseUpEach(lines, first, last, obstacles, tighter);
        if (saved >= missing)
            return former.Restore();
        freeHeight += saved;
        missing -= saved;
    }
}

/// Brings the lines of a page together in the same way. The one that will open a page keeps its full height.
void CloseUpLines(const CPart& part, const std::vector<SystemLine*>& lines,
                  const std::vector<StaffObstacles>& obstacles)
{
    // Parts of the page's height. Without a line as high as that, the others would stand far apart.
    constexpr double Little = 0.05, Much = 0.3;
    const auto& pages = part.GetPages();
    size_t page = 0;
    size_t firstOfPage = 0;
    int64_t used = 0;
    for (size_t i = 0; i < lines.size(); ++i) {
        CSystem& bar = lines[i]->FirstBar();
        const int32_t overlap = i == 0 ? 0 : FindOverlap(*lines[i - 1], *lines[i], obstacles);
        const int64_t height = FindNewHeight(*lines[i]);
        const int64_t room = pages[page]->GetContentHeight() - pages[page]->GetHeaderHeight();
        const int64_t missing = used + height - overlap - room;
        bool opensPage = i == 0 || bar.HasForcedBreak();
        if (!opensPage && missing > 0) {
            const bool isWanted = static_cast<double>(missing) < Little * static_cast<double>(room) &&
                                  static_cast<double>(height) > Much * static_cast<double>(room);
            const int64_t saved = isWanted ? MakeRoom(lines, firstOfPage, i, obstacles, missing) : 0;
            used -= saved;
            opensPage = saved == 0;
        }
        if (i != 0)
            bar.SetParam(CSystem::TopOffset, opensPage ? 0 : -overlap);
        if (opensPage && i != 0) {
            SetLinesApart(lines, firstOfPage, i - 1, obstacles, room - used,
                          bar.HasForcedBreak() ? INT64_MAX : missing);
            page = std::min(page + 1, pages.size() - 1);
        }
        if (opensPage)
            firstOfPage = i;
        used = opensPage ? height : used + height - overlap;
    }
    const int64_t room = pages[page]->GetContentHeight() - pages[page]->GetHeaderHeight();
    SetLinesApart(lines, firstOfPage, lines.size() - 1, obstacles, room - used, INT64_MAX);
}

/// Gives all signs their heights and the staves the spaces that these need. Returns what stands around each staff.
std::vector<StaffObstacles> PlaceAroundStaves(const CSystemManager& manager, const std::vector<SystemLine*>& lines,
                                              const SymbolSides& sides,
                                              const std::vector<PassingSlur>& passingSlurs = {})
{
    std::vector<int32_t> staffSpaces;
    for (const SystemLine* line : lines) {
        for (const auto& staffLine : line->GetStaffLines())
            staffSpaces.push_back(staffLine->GetStaffSpace());
    }
    const int32_t typicalStaffSpace = FindTypicalStaffSpace(staffSpaces);

    std::vector<StaffObstacles> obstacles;
    std::vector<DynamicSign> guests;
    for (const auto& staff : manager.GetStaves()) {
        obstacles.emplace_back(*staff);
        for (const PassingSlur& slur : passingSlurs) {
            if (&slur.measure->GetStaff() == staff.get())
                obstacles.back().Add(*slur.measure, slur.from, slur.to, slur.extent);
        }
        guests = PlaceSigns(*staff, sides, obstacles.back(), lines, guests, typicalStaffSpace);
    }
    for (const SystemLine* line : lines)
        CloseUp(*line, obstacles, Usual);
    return obstacles;
}

} // namespace

void PlaceSymbolHeights(CPart& part, const SymbolSides& sides)
{
    CSystemManager& manager = part.GetSystemManager();
    {
        const CSystemManager::UpdatePause pause(manager);
        for (const auto& staff : manager.GetStaves()) {
            for (const CMeasure* measure : staff->GetMeasures()) {
                PlaceStems(*measure);
                TurnMarksOutside(*measure);
            }
            PlaceBeams(*staff, sides);
        }
    }
    // Systems stand further apart than their staves.
    for (const auto& bar : manager.GetSystems()) {
        if (manager.GetStaffCount() > 1 && bar->GetParam(CSystem::LineSpacing) == 0)
            bar->SetParam(CSystem::LineSpacing, bar->GetMeasure(0)->GetParam(CMeasure::LineSpacing));
    }
    const std::vector<SystemLine*> lines = part.CollectLines();
    std::vector<StaffObstacles> obstacles = PlaceAroundStaves(manager, lines, sides);
    // How far apart the staves stand depends on all the signs between them, and these depend on the beams.
    const std::vector<CBeamChunkData*> beams = FindBeamsBetweenStaves(manager, sides);
    if (!beams.empty()) {
        CentreBeamsBetweenStaves(beams, obstacles);
        obstacles = PlaceAroundStaves(manager, lines, sides);
    }
    for (const SystemLine* line : lines) {
        const int32_t room = line->GetPage().GetContentHeight() - line->GetPage().GetHeaderHeight();
        for (const Distance& tighter : Tighter) {
            if (FindNewHeight(*line) > room)
                CloseUp(*line, obstacles, tighter);
        }
        ShrinkToPage(*line, room);
    }
    CloseUpLines(part, lines, obstacles);
}

void CentreBeamsOnPages(CPart& part, const SymbolSides& sides)
{
    const CSystemManager& manager = part.GetSystemManager();
    const std::vector<CBeamChunkData*> beams = FindBeamsBetweenStaves(manager, sides);
    if (beams.empty())
        return;
    const std::vector<SystemLine*> lines = part.CollectLines();
    const LayoutValues former(part);
    const std::vector<StaffObstacles> obstacles = PlaceAroundStaves(manager, lines, sides);
    former.Of<MeasureParamSetting>().Restore();
    CentreBeamsBetweenStaves(beams, obstacles);
    PlaceAroundStaves(manager, lines, sides);
    former.Of<MeasureParamSetting>().Restore();
}

void PlaceSlursOnPages(CPart& part, const SymbolSides& sides)
{
    const std::vector<PassingSlur> passing = BendSlursBetweenStaves(part, sides);
    if (passing.empty())
        return;
    const LayoutValues former(part);
    PlaceAroundStaves(part.GetSystemManager(), part.CollectLines(), sides, passing);
    former.Of<MeasureParamSetting>().Restore();
}

} // namespace vx

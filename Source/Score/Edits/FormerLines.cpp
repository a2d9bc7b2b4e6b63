#include "Score/Edits/FormerLines.h"

#include "Score/Edits/PageTexts.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/BarSprings.h"
#include "Score/Layout/LineFiller.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

namespace vx {

namespace {

bool HasBars(const std::vector<CSystem*>& now, const FormerLines::Line& before)
{
    return std::equal(now.begin(), now.end(), before.bars.begin(), before.bars.end(),
                      [](const CSystem* bar, const FormerLines::Bar& other) { return bar->GetId() == other.id; });
}

std::vector<CSystem*> JoinLines(const FormerLines::BarsOfLines& lines, FormerLines::Range range)
{
    std::vector<CSystem*> bars;
    for (size_t line = range.first; line < range.end; ++line)
        bars.insert(bars.end(), lines[line].begin(), lines[line].end());
    return bars;
}

int64_t WidthOf(const std::vector<CSystem*>& bars)
{
    return std::accumulate(bars.begin(), bars.end(), int64_t{0},
                           [](int64_t sum, const CSystem* bar) { return sum + bar->GetNominalWidth(); });
}

int64_t WidthOfMusic(const SystemLine& line)
{
    std::vector<CSystem*> bars = line.GetBars();
    bars.erase(std::remove_if(bars.begin(), bars.end(), [](const CSystem* bar) { return !bar->HasMusic(); }),
               bars.end());
    return bars.empty() ? line.GetNominalWidth() : WidthOf(bars);
}

int32_t RoomForNotes(const CSystem& bar) { return bar.GetMeasure(0)->GetContentWidth(); }

int32_t StaffSpaceOf(const CSystem& bar) { return std::max(bar.GetMeasure(0)->GetParam(CMeasure::LineSpacing), 1); }

bool HasLostRoom(const std::vector<CSystem*>& now, const FormerLines::Line& before)
{
    constexpr double Rounding = 0.002;
    return !std::equal(now.begin(), now.end(), before.bars.begin(), before.bars.end(),
                       [](const CSystem* bar, const FormerLines::Bar& other) {
                           return RoomForNotes(*bar) >= (1 - Rounding) * other.room;
                       });
}

/// Notes that stand so many times as near are seen less than other lines.
constexpr double LittleFuller = 1.04;
constexpr double FullerOnScan = 1.08; // There two lines in place of one would send others to the next page.

/// Music that was printed more closely than ours does not break because an edit has made it a little closer.
double FindMostFullness(const FormerLines::Line& former, int64_t width, double fuller)
{
    return fuller * std::max(former.leastWidth / static_cast<double>(width), 1.0);
}

/// The bars within a line are ready to begin the next one. The last ones of a piece had better not have the indent and
/// the room of the title behind them.
void KeepFromTitleBehind(CEditTransaction& transaction, const std::vector<CSystem*>& bars,
                         const FormerLines::Line& former)
{
    const CSystem* next = bars.back()->GetNextSystem();
    if (next == nullptr || !BeginsMovement(*next) || bars.front()->IsFirstInPart() || BeginsMovement(*bars.front()))
        return;
    for (size_t i = 1; i < bars.size(); ++i)
        former.settings.GiveTo(transaction, *bars[i]);
}

/// The names of the staves stand before the first line of a part, whichever bars that has.
void GiveSettings(CEditTransaction& transaction, const FormerLines::Line& former, const FormerLines::Line& firstLine,
                  CSystem& bar)
{
    former.settings.GiveTo(transaction, bar);
    if (bar.IsFirstInPart())
        firstLine.settings.GiveIndentsTo(transaction, bar);
}

/// On a scan of two pages side by side each line keeps to one of them, however few bars it has left.
bool IsInHalfOfPage(const FormerLines::Line& line)
{
    return 2 * (line.settings.GetLeftIndent() + line.settings.GetRightIndent()) >= line.page.GetContentWidth();
}

} // namespace

bool HasRoomForMusic(CSystem* bar)
{
    constexpr int32_t Rounding = 10; // A line is shared out in whole units.
    return FindNaturalSprings(*bar).FindWidth(ClosePull) <= RoomForNotes(*bar) + Rounding;
}

FormerLines::FormerLines(CPart& part) : part(part)
{
    for (const SystemLine* line : part.CollectLines()) {
        Line former = {
            {},
            line->GetNominalWidth(),
            WidthOfMusic(*line),
            std::max<int64_t>(line->GetNominalWidth(), line->GetBarAreaWidth()),
            FindLeastWidthOfLine(line->GetBars()),
            line->GetPage().GetFormat(),
            LineSettings(line->FirstBar()),
            line->FirstStaff() == nullptr ? 0 : line->FirstStaff()->FirstMeasure().GetParam(CMeasure::SpaceAbove),
            line->IsFirstOnPage(),
            line->IsLastOnPage()};
        for (const CSystem* bar : line->GetBars())
            former.bars.push_back({bar->GetId(), bar->GetNominalWidth(), RoomForNotes(*bar), StaffSpaceOf(*bar)});
        lines.push_back(std::move(former));
    }
}

/// Returns what each line has now. New bars are in that of the bar before them.
FormerLines::BarsOfLines FormerLines::FindBarsNow() const
{
    std::map<int32_t, size_t> lineOfBar;
    for (size_t line = 0; line < lines.size(); ++line) {
        for (const Bar& bar : lines[line].bars)
            lineOfBar[bar.id] = line;
    }
    BarsOfLines bars(lines.size());
    size_t current = 0;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        const auto known = lineOfBar.find(bar->GetId());
        current = known == lineOfBar.end() ? current : known->second;
        bars[current].push_back(bar.get());
    }
    return bars;
}

bool FormerLines::HaveSameBars() const
{
    const BarsOfLines now = FindBarsNow();
    return std::equal(now.begin(), now.end(), lines.begin(), &HasBars);
}

bool FormerLines::BreakAsBefore() const
{
    const std::vector<SystemLine*> now = part.CollectLines();
    return std::equal(
        now.begin(), now.end(), lines.begin(), lines.end(),
        [](const SystemLine* line, const Line& former) { return line->FirstBar().GetId() == former.bars.front().id; });
}

bool FormerLines::LackRoomOn(const PageFormat& paper) const
{
    return std::any_of(lines.begin(), lines.end(), [&](const Line& line) {
        const int64_t indents = int64_t{line.settings.GetLeftIndent()} + line.settings.GetRightIndent();
        return 2 * (paper.GetContentWidth() - indents) < line.page.GetContentWidth() - indents;
    });
}

void FormerLines::KeepShortLines(CEditTransaction& transaction) const
{
    const BarsOfLines now = FindBarsNow();
    const int64_t width = part.pageSetup.GetPageFormat(0).GetContentWidth();
    for (size_t line = 0; line < lines.size(); ++line) {
        const int64_t formerWidth = std::max(lines[line].page.GetContentWidth(), 1);
        const int64_t left = lines[line].settings.GetLeftIndent();
        const int64_t right = lines[line].settings.GetRightIndent();
        CSystem& first = *now[line].front();
        const CSystem* next = now[line].back()->GetNextSystem();
        const bool isPiece =
            (first.IsFirstInPart() || BeginsMovement(first)) && (next == nullptr || BeginsMovement(*next));
        if (line > 0 && left + lines[line - 1].settings.GetRightIndent() >= formerWidth) // It is cut in two.
            first.SetParamWithUndo(transaction, CSystem::LeftIndent, static_cast<int32_t>(left * width / formerWidth));
        if (right > 0)
            first.SetParamWithUndo(transaction, CSystem::RightIndent,
                                   static_cast<int32_t>(isPiece ? std::max<int64_t>(right + width - formerWidth, 0)
                                                                : right * width / formerWidth));
    }
}

void FormerLines::KeepBreaks(CEditTransaction& transaction) const
{
    const BarsOfLines now = FindBarsNow();
    for (size_t line = 0; line < now.size(); ++line) {
        // Their own widths, since bars of one width share their line by other rules.
        const double factor = part.FindLineToFill(now[line].front()->GetIndex()).width /
                              static_cast<double>(std::max<int64_t>(lines[line].nominalWidth, 1));
        for (size_t i = 0; i < now[line].size(); ++i)
            now[line][i]->ResizeWithUndo(transaction, static_cast<int32_t>(factor * lines[line].bars[i].width));
    }
}

std::vector<CSystem*> FormerLines::FindTighterBars() const
{
    constexpr double Unnoticed = 0.97;
    std::vector<CSystem*> tighter;
    const BarsOfLines now = FindBarsNow();
    for (size_t line = 0; line < now.size(); ++line) {
        for (size_t i = 0; i < now[line].size(); ++i) {
            const Bar& former = lines[line].bars[i];
            const double before = static_cast<double>(former.room) / former.staffSpace;
            if (RoomForNotes(*now[line][i]) < Unnoticed * before * StaffSpaceOf(*now[line][i]))
                tighter.push_back(now[line][i]);
        }
    }
    return tighter;
}

bool FormerLines::HasLessRoom(const CSystem& bar) const
{
    for (const Line& line : lines) {
        for (const Bar& former : line.bars) {
            if (former.id == bar.GetId())
                return RoomForNotes(bar) < former.room;
        }
    }
    return false;
}

void FormerLines::ForgetFullness()
{
    for (Line& line : lines)
        line.leastWidth = 0;
}

void FormerLines::KeepSettings(CEditTransaction& transaction) const
{
    const BarsOfLines now = FindBarsNow();
    if (now.front().empty())
        lines.front().settings.GiveIndentsTo(transaction, *part.GetSystemManager().GetFirstSystem());
    for (size_t line = 0; line < lines.size(); ++line) {
        const std::vector<CSystem*>& bars = now[line];
        if (bars.empty() || bars.front()->GetId() == lines[line].bars.front().id)
            continue;
        GiveSettings(transaction, lines[line], lines.front(), *bars.front());
        for (size_t i = 1; i < bars.size(); ++i) { // Each may begin the next line.
            if (line + 1 < lines.size())
                lines[line + 1].settings.GiveIndentsTo(transaction, *bars[i]);
            else if (line == 0 && bars[i]->GetParam(CSystem::LeftIndent) == lines[line].settings.GetLeftIndent())
                bars[i]->SetParamWithUndo(transaction, CSystem::LeftIndent, 0);
        }
    }
}

/// Returns the lines that share their room best with the changed one: the more of them, the less it shows that some
/// bars have come or gone, but music that is far from the edit had better stay where it is.
FormerLines::Range FormerLines::FindLinesToShare(CEditTransaction& transaction, const BarsOfLines& now, size_t changed,
                                                 Density density) const
{
    constexpr double AsFullAsOthers = 0.9;
    constexpr double LeastGain = 0.03; // for each line that joins them
    constexpr size_t MostLines = 5;
    const auto joinsFormer = [&](size_t line) {
        return line > 0 && line < now.size() && (now[line].empty() || !now[line].front()->HasForcedBreak());
    };
    Range best = {changed, changed + 1};
    double fullnessOfBest = 0;
    for (Range range = best; range.end - range.first <= MostLines;) {
        const std::vector<CSystem*> bars = JoinLines(now, range);
        const double fullness = bars.empty() ? 0
                                             : FindFullnessOfEmptiest(transaction, bars, FindNarrowestPage(range),
                                                                      range.end - range.first, density);
        const size_t added = (range.end - range.first) - (best.end - best.first);
        if (fullness > fullnessOfBest + LeastGain * static_cast<double>(added)) {
            best = range;
            fullnessOfBest = fullness;
        }
        if (fullness >= AsFullAsOthers || !(joinsFormer(range.end) || joinsFormer(range.first)))
            break;
        joinsFormer(range.end) ? ++range.end : --range.first;
    }
    return best;
}

/// Each page of a scan has its own width.
const PageFormat& FormerLines::FindNarrowestPage(Range range) const
{
    const Line* narrowest = &lines[range.first];
    for (size_t line = range.first + 1; line < range.end; ++line) {
        if (lines[line].page.GetContentWidth() < narrowest->page.GetContentWidth())
            narrowest = &lines[line];
    }
    return narrowest->page;
}

std::vector<FormerLines::Passage> FormerLines::FindChanged(CEditTransaction& transaction,
                                                           const std::vector<CSystem*>& edited,
                                                           const CSystem* tooWide) const
{
    const BarsOfLines now = FindBarsNow();
    const bool haveSameBars = HaveSameBars(); // With others they are not where they were, and tell nothing of the room.
    const auto isEdited = [&](const CSystem* bar) {
        return std::find(edited.begin(), edited.end(), bar) != edited.end();
    };
    std::vector<Passage> passages;
    for (size_t line = 0; line < now.size(); ++line) {
        const std::vector<CSystem*>& bars = now[line];
        if (HasBars(bars, lines[line]) && std::find(bars.begin(), bars.end(), tooWide) == bars.end()) {
            const bool hasLostRoom = haveSameBars && HasLostRoom(bars, lines[line]);
            // The first line also holds the names of the staves.
            const bool exceedsLine = line > 0 && !bars.empty() && bars.front()->IsFirstInPart() &&
                                     WidthOf(bars) > part.FindLineToFill(bars.front()->GetIndex()).width;
            if (!hasLostRoom && !exceedsLine && std::none_of(bars.begin(), bars.end(), isEdited))
                continue;
            const PageFormat page = part.pageSetup.GetPageFormat(0);
            const double mostFullness =
                haveSameBars ? FindMostFullness(lines[line], page.GetContentWidth(), LittleFuller) : 1;
            if (CountBarsThatFit(transaction, bars, page, mostFullness) == bars.size()) {
                const bool haveRoom = !exceedsLine && std::all_of(bars.begin(), bars.end(), &HasRoomForMusic);
                if (hasLostRoom || !haveRoom)
                    passages.push_back({bars, 1, haveRoom ? Passage::AreKept : Passage::ShareLine, mostFullness});
                continue;
            }
        }
        const Range range = FindLinesToShare(transaction, now, line, Density::Usual);
        passages.push_back({JoinLines(now, range), range.end - range.first, Passage::ShareLines});
        line = range.end - 1;
    }
    return passages;
}

std::vector<CSystem*> FormerLines::Refill(CEditTransaction& transaction, const std::vector<Passage>& passages) const
{
    std::vector<CSystem*> refilled;
    const PageFormat page = part.pageSetup.GetPageFormat(0);
    for (const auto& [bars, lineCount, widths, mostFullness] : passages) {
        if (!bars.empty() && widths == Passage::ShareLines)
            RefillLines(transaction, bars, page, lineCount);
        else if (widths == Passage::ShareLine)
            FillLine(transaction, bars, page, mostFullness);
        refilled.insert(refilled.end(), bars.begin(), bars.end());
    }
    return refilled;
}

std::vector<CSystem*> FormerLines::KeepWithinLines(CEditTransaction& transaction,
                                                   const std::vector<CSystem*>& edited) const
{
    constexpr double LeastShare = 0.6; // With less of its music left, a line would look torn apart.
    const BarsOfLines now = FindBarsNow();
    std::vector<CSystem*> refilled;
    for (size_t line = 0; line < now.size(); ++line) {
        if (now[line].empty())
            continue;
        // The last one may be short anyway, and nobody misses its empty bars.
        const int64_t before = line + 1 == now.size() ? lines[line].musicWidth : lines[line].nominalWidth;
        Range range = {line, line + 1};
        if (static_cast<double>(WidthOf(now[line])) < LeastShare * static_cast<double>(before) &&
            !IsInHalfOfPage(lines[line]))
            range = FindLinesToShare(transaction, now, line, Density::Present);
        const size_t lineCount = range.end - range.first;
        const std::vector<CSystem*> bars = JoinLines(now, range);
        if (lineCount > 1)
            RefillLines(transaction, bars, FindNarrowestPage(range), lineCount, Density::Present);
        const bool needsRoom = std::any_of(bars.begin(), bars.end(), [&](const CSystem* bar) {
            return std::find(edited.begin(), edited.end(), bar) != edited.end();
        });
        if (lineCount > 1 || KeepWithinLine(transaction, bars, lines[line], needsRoom))
            refilled.insert(refilled.end(), bars.begin(), bars.end());
        line = range.end - 1;
    }
    return refilled;
}

/// Returns whether the notes must then be spaced.
bool FormerLines::KeepWithinLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const Line& former,
                                 bool needsRoom)
{
    constexpr int64_t Rounding = CMeasure::DefaultLineSpacing;
    const int64_t width = WidthOf(bars);
    // One that has become the first line begins where that did.
    const int64_t room = former.width + former.settings.GetLeftIndent() - bars.front()->GetParam(CSystem::LeftIndent);
    if (!needsRoom && HasBars(bars, former) && width <= room + Rounding)
        return false;
    if (needsRoom || width > former.width) {
        const double fuller = bars.front()->GetPart().pageSetup.FollowsScan() ? FullerOnScan : LittleFuller;
        const int64_t pageWidth = former.width + former.settings.GetLeftIndent();
        KeepFromTitleBehind(transaction, bars, former);
        RefillLine(transaction, bars, room, HasBars(bars, former) ? FindMostFullness(former, pageWidth, fuller) : 1);
        return true;
    }
    for (CSystem* bar : bars) // The bars that it has left grow alike.
        bar->ResizeWithUndo(transaction,
                            static_cast<int32_t>(bar->GetNominalWidth() * room / std::max<int64_t>(width, 1)));
    return false;
}

std::vector<CSystem*> FormerLines::KeepProportions(CEditTransaction& transaction) const
{
    constexpr double Rounding = 0.002; // of the line
    struct FormerBar
    {
        int32_t width;
        double room; ///< without what a line gave it that ended early
    };
    std::map<int32_t, FormerBar> formerBars;
    for (const Line& line : lines) {
        const double stretch = static_cast<double>(line.width) / std::max<int64_t>(line.nominalWidth, 1);
        for (const Bar& bar : line.bars)
            formerBars[bar.id] = {bar.width, bar.room / stretch};
    }
    std::vector<CSystem*> changed;
    for (SystemLine* line : part.CollectLines()) {
        const std::vector<CSystem*> bars = line->GetBars();
        std::vector<double> rooms;
        double width = 0;
        for (const CSystem* bar : bars) {
            const auto former = formerBars.find(bar->GetId());
            if (former == formerBars.end())
                break;
            rooms.push_back(former->second.room);
            width += former->second.width;
        }
        const bool areStretched =
            rooms.size() == bars.size() && std::all_of(bars.begin(), bars.end(), [&](const CSystem* bar) {
                const double share = static_cast<double>(bar->GetNominalWidth()) / line->GetNominalWidth();
                return std::abs(share - formerBars[bar->GetId()].width / width) <= Rounding;
            });
        if (areStretched && line->ShareRoomWithUndo(transaction, rooms))
            changed.insert(changed.end(), bars.begin(), bars.end());
    }
    return changed;
}

/// Returns null for a bar that has come with the edit.
const FormerLines::Line* FormerLines::FindLineOf(const CSystem& bar) const
{
    const auto found = std::find_if(lines.begin(), lines.end(), [&](const Line& line) {
        return std::any_of(line.bars.begin(), line.bars.end(),
                           [&](const Bar& former) { return former.id == bar.GetId(); });
    });
    return found == lines.end() ? nullptr : &*found;
}

void FormerLines::KeepDistances(CEditTransaction& transaction) const
{
    part.Paginate(false);
    for (const SystemLine* line : part.CollectLines()) {
        const Line* former = FindLineOf(line->FirstBar());
        if (former != nullptr && former != &lines.front() && former->bars.front().id != line->FirstBar().GetId())
            GiveSettings(transaction, *former, lines.front(), line->FirstBar());
    }
    part.Paginate(false);
}

void FormerLines::LeaveEndsOfPages(CEditTransaction& transaction) const
{
    if (!part.pageSetup.FollowsScan())
        return;
    const auto leaveEnds = [&] { // Each line that moves on may make room for another one.
        for (size_t i = 0; i < part.CollectLines().size() && LeaveEndsOnce(transaction); ++i)
            part.Paginate(false);
    };
    leaveEnds();
    for (size_t page = 1; page < part.GetPages().size(); ++page) {
        if (!ComeToTopOfPage(transaction, *part.GetPages()[page]))
            continue;
        part.Paginate(false);
        leaveEnds();
    }
}

/// Returns the lines into which the bars would break if each of these began on the page that its first bar had.
FormerLines::BarsOfLines FormerLines::FindLinesOnOwnPages() const
{
    BarsOfLines found;
    int64_t width = 0, room = 0;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (found.empty() || AlwaysBeginsLine(*bar) || (!bar->HasNoBreak() && width + bar->GetChainedWidth() > room)) {
            found.emplace_back();
            width = bar->GetParam(CSystem::LeftIndent) + bar->GetParam(CSystem::RightIndent);
            if (const Line* former = FindLineOf(*bar))
                room = former->page.GetContentWidth() + former->page.GetContentWidth() / 100; // as the pagination does
        }
        found.back().push_back(bar.get());
        width += bar->GetNominalWidth();
    }
    return found;
}

void FormerLines::KeepBarsOnPages(CEditTransaction& transaction) const
{
    part.Paginate(false);
    if (!part.pageSetup.FollowsScan() || part.pageSetup.HasEquallyWidePages())
        return;
    const BarsOfLines wanted = FindLinesOnOwnPages();
    for (size_t line = 0; line < wanted.size(); ++line) { // Each decides on which page the next ones stand.
        const std::vector<CSystem*>& bars = wanted[line];
        const SystemLine& found = *part.FindSystemLineOfBar(*bars.front());
        if (found.GetBars() == bars)
            continue;
        const double factor = found.GetBarAreaWidth() / static_cast<double>(std::max<int64_t>(WidthOf(bars), 1));
        for (CSystem* bar : bars)
            bar->ResizeWithUndo(transaction, static_cast<int32_t>(factor * bar->GetNominalWidth()));
        part.Paginate(false);
    }
}

/// The first staff of a scanned page begins at its margin, where the notes and signs above it have room. Returns
/// whether a line that has come there now does so, too.
bool FormerLines::ComeToTopOfPage(CEditTransaction& transaction, const ScorePage& page) const
{
    const SystemLine& line = *page.GetLines().front();
    const Line* former = FindLineOf(line.FirstBar());
    if (former == nullptr || former->opensPage)
        return false;
    StaffLine& staffLine = *line.FirstStaff();
    const int32_t topLine = ExtentOfLines(staffLine.FirstMeasure()).top;
    int32_t highest = topLine;
    for (const CMeasure* measure : staffLine.GetMeasures()) {
        ForEachAtStaff(*measure, KindsInside(tags::Rehearsal),
                       [&](const AtStaff& sign) { highest = std::max(highest, sign.extent.top); });
    }
    const int32_t reach = (highest - topLine) * staffLine.GetStaffSpace() / Steps(2);
    const int32_t room = std::max(reach + Unprinted - page.GetFormat().topMargin, 0);
    if (room >= staffLine.GetSpaceAbove())
        return false;
    staffLine.FirstMeasure().SetParamWithUndo(transaction, CMeasure::SpaceAbove, room);
    return true;
}

/// Returns the former line that stood at the lower end of its page and whose room this one has now, or null. A bar
/// within a line is ready to begin the next one.
const FormerLines::Line* FormerLines::FindLineAtEndOfPage(const SystemLine& line) const
{
    const Line* former = FindLineOf(line.FirstBar());
    if (former != nullptr && !former->endsPage && former != &lines.back() &&
        former->bars.front().id != line.FirstBar().GetId())
        ++former;
    return former != nullptr && former->endsPage ? former : nullptr;
}

/// The staff at the top or at the bottom of a scanned page has all the room up to the margin. Returns whether one that
/// no longer stands there has left it, or could let in the line behind it, which never opened a page before.
bool FormerLines::LeaveEndsOnce(CEditTransaction& transaction) const
{
    std::vector<int32_t> roomsAbove, roomsBelow; // of the lines within pages
    for (const Line& former : lines) {
        if (!former.opensPage)
            roomsAbove.push_back(former.roomAbove);
    }
    for (const SystemLine* line : part.CollectLines()) {
        const bool isKnown = FindLineOf(line->FirstBar()) != nullptr;
        if (isKnown && FindLineAtEndOfPage(*line) == nullptr && line->LastStaff() != nullptr)
            roomsBelow.push_back(line->LastStaff()->FirstMeasure().GetParam(CMeasure::SpaceBelow));
    }
    bool hasLeft = false;
    const auto leaveBottom = [&](StaffLine& staffLine) {
        const int32_t usual = FindUsualRoom(roomsBelow, staffLine);
        hasLeft |= staffLine.FirstMeasure().GetParam(CMeasure::SpaceBelow) != usual;
        staffLine.SetSpaceBelowWithUndo(transaction, usual);
    };
    for (const SystemLine* line : part.CollectLines()) {
        const Line* former = FindLineOf(line->FirstBar());
        if (former == nullptr || line->FirstStaff() == nullptr)
            continue;
        StaffLine& first = *line->FirstStaff();
        const int32_t room = first.FirstMeasure().GetParam(CMeasure::SpaceAbove);
        const int32_t ofOthers = former->opensPage ? FindUsualRoom(roomsAbove, first) : former->roomAbove;
        const int32_t usual = former->opensPage ? std::max(ofOthers, FindRoomOfTitle(*line)) : ofOthers;
        if (!line->IsFirstOnPage() && (former->opensPage ? room != usual : room < usual)) {
            first.SetSpaceAboveWithUndo(transaction, ofOthers);
            first.FirstMeasure().SetParamWithUndo(transaction, CMeasure::SpaceAbove, usual);
            hasLeft = true;
        }
        if (FindLineAtEndOfPage(*line) != nullptr && !line->IsLastOnPage())
            leaveBottom(*line->LastStaff());
    }
    for (size_t page = 1; page < part.GetPages().size(); ++page) {
        const SystemLine& line = *part.GetPages()[page]->GetLines().front();
        const Line* former = FindLineOf(line.FirstBar());
        const bool openedPage =
            former != nullptr && former->opensPage && former->bars.front().id == line.FirstBar().GetId();
        const ScorePage& before = *part.GetPages()[page - 1];
        StaffLine* last = before.GetLines().back()->LastStaff();
        if (!openedPage && last != nullptr &&
            before.HasRoomFor(line, last->GetSpaceBelow() - FindUsualRoom(roomsBelow, *last)))
            leaveBottom(*last);
    }
    return hasLeft;
}

} // namespace vx

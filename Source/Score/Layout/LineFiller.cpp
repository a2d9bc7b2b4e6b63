#include "Score/Layout/LineFiller.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Layout/AnnouncedSignatures.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/LyricRow.h"
#include "Score/Layout/PageFormat.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>
#include <numeric>
#include <utility>

namespace vx {

namespace {

// Each number was tried a fifth lower and a quarter higher on 46 scores, from songs to an orchestra, which take 162
// pages. Beside it stands what that made worse. Those without such a remark changed nothing, or nothing for the worse.

// How far apart notes stand when the lines are broken, times as usual. The further, the fewer bars a line holds.
constexpr double PullOfSongs = 0.83;    // Syllables keep them apart already. Higher: 6 pages more; lower: less even.
constexpr double PullOfOrchestra = 0.9; // A line takes a page there: a bar more spares a turn. Higher: 6 pages more.
constexpr size_t StavesOfOrchestra = 8; // or more
constexpr size_t MostStavesOfSong = 4;  // to which somebody sings; lower: 2 pages more

// How much room notes get because of their syllables and signs, times what they need for themselves
constexpr double SlightCrowding = 1.17; // Beyond it, equal notes stand more evenly in lines with fewer bars.
constexpr double MostCrowding = 1.4;    // Beyond it, all notes move apart. Lower: 25 pages more; higher: less even.

// The lines of a file are kept when they fit. These are shares of what a line usually holds, and of its lines.
constexpr double LeastFullness = 0.4;
constexpr double BestFullness = 0.85;  // decides between ways that keep as many lines
constexpr double MostFullness = 1.1;   // Lower: 9 pages more, since 18 files lose their lines; higher: signs collide.
constexpr double LeastKeptEnds = 0.8;  // With fewer, nobody would know the lines of the file again.
constexpr double MostSpareLines = 1.7; // times those that the music needs: beyond that, its paper was far narrower

// What a barline keeps free before the notes or signatures that follow it, in staff spaces. With less, signs collide.
constexpr double AirAtLineStart = 0.75;
constexpr double AirBehindBarline = 0.5;
constexpr double RepeatAtLineStart = 3; // The sign stands behind the signatures there.
constexpr double RepeatWithinLine = 1.5;

constexpr double Rounding = 0.02; // of a line, when the widths of bars are compared with those that it would give them

int64_t RoomAtStart(const CSystem& bar, bool opensLine)
{
    const double repeat = !bar.GetStartBarline()->OpensRepeat() ? 0 : opensLine ? RepeatAtLineStart : RepeatWithinLine;
    int64_t widest = 0;
    for (const auto& measure : bar.GetMeasures()) {
        const int32_t unit = measure->GetParam(CMeasure::LineSpacing);
        const int32_t time = bar.BeginsTimeSignature() ? bar.GetTimeSignature()->GetWidth(unit) : 0;
        widest = std::max<int64_t>(
            widest, static_cast<int64_t>((opensLine ? AirAtLineStart : AirBehindBarline) * unit) +
                        measure->GetStartClefWidth(unit, opensLine) + measure->GetKeySignatureWidth(unit, opensLine) +
                        time + static_cast<int64_t>(repeat * unit));
    }
    return widest;
}

/// For the signatures that announce the next line.
int64_t RoomAtEndOfLine(const CSystem& bar)
{
    const CTimeSignatureChunk* metre = FindAnnouncedMetre(bar);
    int64_t widest = 0;
    for (const auto& measure : bar.GetMeasures()) {
        const int32_t unit = measure->GetParam(CMeasure::LineSpacing);
        const CKeySignatureChunk* key = FindAnnouncedKey(*measure);
        int64_t room = RoomOfAnnouncedClef(*measure, unit);
        if (metre != nullptr || key != nullptr)
            room += GapBeforeAnnouncement(unit, key != nullptr) + (metre != nullptr ? metre->GetWidth(unit) : 0) +
                    (key != nullptr ? key->GetWidth(unit, false) : 0);
        widest = std::max(widest, room);
    }
    return widest;
}

/// Returns whether half of the staves that the bar shows are hidden in the one before it.
bool BringsMostStaves(const CSystem& bar)
{
    const CSystem* previous = bar.GetPrevSystem();
    int shown = 0;
    int added = 0;
    for (const auto& measure : bar.GetMeasures()) {
        const bool isAdded =
            previous != nullptr && !previous->GetMeasures()[measure->GetStaff().GetIndex()]->IsVisible();
        shown += measure->IsVisible() ? 1 : 0;
        added += measure->IsVisible() && isAdded ? 1 : 0;
    }
    return added > 1 && 2 * added >= shown;
}

bool IsBlank(const CSystem& bar)
{
    const auto& measures = bar.GetMeasures();
    return bar.GetMultiRestCount() == 0 && std::all_of(measures.begin(), measures.end(), [](const auto& measure) {
               return !measure->IsVisible() || (measure->CountVerticalEvents() == 0 && !measure->RepeatsLast());
           });
}

/// Such as those below the music of a worksheet, on which pupils are to write.
bool BeginsOrFollowsBlankLine(const CSystem& bar)
{
    return bar.OpensLine() && bar.GetPrevSystem() != nullptr && (IsBlank(bar) || IsBlank(*bar.GetPrevSystem()));
}

} // namespace

double FindLeastWidthOfLine(const std::vector<CSystem*>& bars)
{
    auto width = static_cast<double>(bars.front()->GetParam(CSystem::LeftIndent));
    for (CSystem* bar : bars)
        width +=
            static_cast<double>(RoomAtStart(*bar, bar == bars.front())) + FindNaturalSprings(*bar).FindWidth(ClosePull);
    return width;
}

LineFiller::LineFiller(CEditTransaction& transaction, const std::vector<CSystem*>& music, const PageFormat& page,
                       Density density)
    : transaction(transaction), lineWidth(page.GetContentWidth()), density(density)
{
    bars.reserve(music.size());
    for (CSystem* bar : music)
        bars.push_back(FindRoomOf(*bar));
    ChooseWidths();
}

void LineFiller::Renew()
{
    for (Bar& bar : bars) {
        const auto& measures = bar.bar->GetMeasures();
        const bool isSame = std::equal(measures.begin(), measures.end(), bar.staffSpaces.begin(),
                                       [](const auto& measure, int32_t staffSpace) {
                                           return measure->HoldsOnlyVerticalEvents() && measure->GetPieces().empty() &&
                                                  measure->GetParam(CMeasure::LineSpacing) == staffSpace;
                                       });
        if (!isSame)
            bar = FindRoomOf(*bar.bar);
    }
    ChooseWidths();
}

LineFiller::Bar LineFiller::FindRoomOf(CSystem& bar)
{
    std::vector<int32_t> staffSpaces;
    staffSpaces.reserve(bar.GetMeasures().size());
    for (const auto& measure : bar.GetMeasures())
        staffSpaces.push_back(measure->GetParam(CMeasure::LineSpacing));
    return {&bar, FindSpringsForLine(bar), RoomAtStart(bar, false), RoomAtStart(bar, true), std::move(staffSpaces)};
}

void LineFiller::ChooseWidths()
{
    crowding = FindCrowding(1);
    const bool isOrchestra = !bars.empty() && bars.front().staffSpaces.size() >= StavesOfOrchestra;
    const double pull = density == Density::Present ? FindPresentPull()
                        : IsAccompaniedSong()       ? PullOfSongs * FindComfortablePull()
                        : isOrchestra               ? PullOfOrchestra * FindComfortablePull()
                                                    : FindComfortablePull();
    for (Bar& bar : bars)
        bar.notes = static_cast<int64_t>(bar.springs.toBreak.FindWidth(pull)) + 1;
}

void LineFiller::Run(size_t barsPerLine, const std::vector<size_t>& lineCounts)
{
    size_t passage = 0;
    for (size_t first = 0, end = 0; first < bars.size(); first = end, ++passage) {
        do
            ++end;
        while (end < bars.size() && !bars[end].bar->HasForcedBreak());
        while (barsPerLine > 0 && first < end) {
            size_t next = std::min(first + barsPerLine, end);
            while (next > first + 1 && FindFullness({next - first}, first) > 1)
                --next;
            FillLine(std::exchange(first, next), next, lineWidth);
        }
        if (barsPerLine == 0) {
            const bool isOnlyLine = end - first == bars.size() && MakeBreaker(first, end).Fill(lineWidth).size() == 1;
            const size_t lineCount = passage < lineCounts.size() ? lineCounts[passage] : 0;
            isOnlyLine ? FillOnlyLine() : FillPassage(first, end, lineCount);
        }
    }
}

bool LineFiller::KeepLines(const std::vector<size_t>& ends)
{
    keptLines.clear();
    const bool namesEveryBar = std::none_of(bars.begin() + 1, bars.end(), [&](const Bar& bar) {
        return !bar.bar->HasNoBreak() && !std::binary_search(ends.begin(), ends.end(), &bar - bars.data());
    });
    const bool doFit = namesEveryBar && FindFullness(ends) <= 1 && FindLinesLike(ends).size() >= ends.size();
    const std::vector<size_t> nearest = doFit ? ends : FindLinesLike(ends);
    std::vector<size_t> kept;
    std::set_intersection(ends.begin(), ends.end(), nearest.begin(), nearest.end(), std::back_inserter(kept));
    const auto count = static_cast<double>(nearest.size());
    if (static_cast<double>(kept.size()) >= LeastKeptEnds * std::max(count, static_cast<double>(ends.size())) &&
        count <= MostSpareLines * static_cast<double>(CountNeededLines()) + 1)
        keptLines = nearest;
    return !keptLines.empty();
}

/// A line that is too full gives some of its bars to another one, and one that is nearly empty takes some. The others
/// stay.
std::vector<size_t> LineFiller::FindLinesLike(const std::vector<size_t>& ends) const
{
    constexpr double CostOfOtherEnd = 1;
    constexpr double CostOfEmptyLine = 1.5; // To fill it, one end may change, but not two.
    struct Way
    {
        double cost = std::numeric_limits<double>::infinity();
        size_t start = 0;
    };
    std::vector<Way> ways(bars.size() + 1); // to the end of each bar
    ways[0].cost = 0;
    const auto mustEnd = [&](size_t end) {
        return end == bars.size() || bars[end].bar->HasForcedBreak() || BeginsMovement(*bars[end].bar);
    };
    for (size_t start = 0; start < bars.size(); ++start) {
        double cost = ways[start].cost;
        for (size_t end = start + 1; end <= bars.size(); ++end) {
            const double share = GetShareOfLine(start, end);
            if (share > MostFullness && end > start + 1)
                break;
            const bool isKept = std::binary_search(ends.begin(), ends.end(), end);
            const double ofShare = (share - BestFullness) * (share - BestFullness) +
                                   (share < LeastFullness && !mustEnd(end) ? CostOfEmptyLine : 0);
            const double costOfLine = ofShare + (isKept ? 0 : CostOfOtherEnd);
            if (!(end < bars.size() && bars[end].bar->HasNoBreak()) && cost + costOfLine < ways[end].cost)
                ways[end] = {cost + costOfLine, start};
            if (mustEnd(end))
                break;
            cost += isKept ? CostOfOtherEnd : 0; // This end is passed over.
        }
    }
    std::vector<size_t> found;
    for (size_t end = bars.size(); end > 0; end = ways[end].start)
        found.push_back(end);
    std::reverse(found.begin(), found.end());
    return found;
}

bool LineFiller::IsCrowded() const { return crowding > SlightCrowding; }

static size_t CountSingleBars(const std::vector<size_t>& ends)
{
    size_t count = 0;
    for (size_t line = 0; line < ends.size(); ++line)
        count += ends[line] - (line == 0 ? 0 : ends[line - 1]) == 1 ? 1 : 0;
    return count;
}

std::vector<size_t> LineFiller::BreakAnew(size_t linesBefore) const
{
    const size_t usual = MakeBreaker(0, bars.size()).Fill(lineWidth + Unnoticed).size();
    std::vector<size_t> ends = ShareOut(0, bars.size(), std::min(linesBefore, usual));
    // No bar should stand alone in its line for want of a little room.
    for (size_t count = ends.size(); count > 1 && CountSingleBars(ends) > 0;) {
        std::vector<size_t> fewer = ShareOut(0, bars.size(), --count);
        if (fewer.size() > count)
            break;
        if (CountSingleBars(fewer) < CountSingleBars(ends))
            ends = std::move(fewer);
    }
    return ends;
}

double LineFiller::FindLeastFullness(const std::vector<size_t>& ends) const
{
    double fullness = 1;
    size_t first = 0;
    for (const size_t end : ends) {
        fullness = std::min(fullness, GetShareOfLine(first, end));
        first = end;
    }
    return fullness;
}

void LineFiller::FillLines(const std::vector<size_t>& ends)
{
    const bool isWholePart = bars.size() == static_cast<size_t>(bars.front().bar->GetManager().GetSystemCount());
    if (isWholePart && ends.size() == 1)
        return FillOnlyLine();
    size_t first = 0;
    for (const size_t end : ends)
        FillLine(std::exchange(first, end), end, lineWidth);
}

bool LineFiller::HasFilledLineBut(const CSystem& edited) const
{
    const std::vector<double> starts = FindStarts(0, bars.size());
    std::vector<const BarSprings*> others;
    double room = 0;
    bool areEqual = bars.size() > 1;
    for (size_t i = 0; i < bars.size(); ++i) {
        areEqual &= bars[i].bar->GetNominalWidth() == bars[0].bar->GetNominalWidth();
        if (bars[i].bar == &edited)
            continue;
        others.push_back(&bars[i].springs.toShare);
        room += bars[i].bar->GetNominalWidth() - starts[i];
    }
    const double pull = FindCommonPull(others, room);
    return !areEqual && std::all_of(bars.begin(), bars.end(), [&](const Bar& bar) {
        const double width = starts[&bar - bars.data()] + bar.springs.toShare.FindWidth(pull);
        return bar.bar == &edited ||
               std::abs(width - bar.bar->GetNominalWidth()) <= Rounding * static_cast<double>(lineWidth);
    });
}

double LineFiller::FindFullness(const std::vector<size_t>& ends, size_t start) const
{
    double fullness = 0;
    size_t first = start;
    for (const size_t end : ends) {
        auto needed = static_cast<double>(IndentOf(first) + bars[first].startOfLine - bars[first].start);
        for (; first < start + end; ++first)
            needed += static_cast<double>(bars[first].start) + bars[first].springs.toBreak.FindWidth(ClosePull);
        fullness = std::max(fullness, needed / static_cast<double>(lineWidth));
    }
    return fullness;
}

double LineFiller::FindExcessOfWords() const
{
    double excess = 1;
    for (const Bar& bar : bars) {
        const double room = static_cast<double>(lineWidth - bar.startOfLine);
        if (bar.springs.toBreak.FindWidth(ClosestPull) > room &&
            FindNaturalSprings(*bar.bar, false).FindWidth(ClosestPull) < room)
            excess = std::max(excess, bar.springs.toBreak.FindWidth(ClosestPull) / room);
    }
    return excess;
}

size_t LineFiller::CountFilled(const std::vector<size_t>& ends) const
{
    constexpr double MostLines = 1.3; // times those that the music needs: more were made for far narrower paper
    if (static_cast<double>(ends.size()) > MostLines * static_cast<double>(CountNeededLines()) + 1)
        return 0;
    size_t count = 0;
    size_t first = 0;
    for (const size_t end : ends) {
        const std::vector<double> widths =
            FindWidths(first, end, lineWidth - bars[first].bar->GetParam(CSystem::RightIndent));
        const double sum = std::accumulate(widths.begin(), widths.end(), 0.0);
        const double nominal = std::accumulate(
            bars.begin() + static_cast<std::ptrdiff_t>(first), bars.begin() + static_cast<std::ptrdiff_t>(end), 0.0,
            [](double before, const Bar& bar) { return before + bar.bar->GetNominalWidth(); });
        bool isFilled = true;
        for (size_t i = first; i < end; ++i)
            isFilled &= std::abs(widths[i - first] / sum - bars[i].bar->GetNominalWidth() / nominal) <= Rounding;
        count += isFilled ? 1 : 0;
        first = end;
    }
    return count;
}

/// Returns which part of a line these bars take, or more than 1.
double LineFiller::GetShareOfLine(size_t first, size_t end) const
{
    int64_t needed = IndentOf(first) + bars[first].startOfLine - bars[first].start;
    for (size_t i = first; i < end; ++i)
        needed += bars[i].start + bars[i].notes;
    return static_cast<double>(needed) / static_cast<double>(lineWidth);
}

/// Returns how many times the room that the notes need for themselves they get because of their syllables and
/// signs.
double LineFiller::FindCrowding(double pull) const
{
    double wanted = 1;
    double needed = 1;
    for (const Bar& bar : bars) {
        wanted += bar.springs.toBreak.FindWidthWithoutDemands(pull);
        needed += bar.springs.toBreak.FindWidth(pull);
    }
    return needed / wanted;
}

/// Returns whether somebody sings to few instruments.
bool LineFiller::IsAccompaniedSong() const
{
    return std::any_of(bars.begin(), bars.end(), [](const Bar& bar) {
        if (!ShowsWords(bar.bar->GetPart()))
            return false;
        const auto& measures = bar.bar->GetMeasures();
        const auto isSung = [](const auto& measure) { return measure->HasLyrics(); };
        return measures.size() <= MostStavesOfSong && std::any_of(measures.begin(), measures.end(), isSung) &&
               !std::all_of(measures.begin(), measures.end(), isSung);
    });
}

/// Long syllables would tear equal notes apart: the more of them there are, the further apart all notes stand.
double LineFiller::FindComfortablePull() const
{
    constexpr double Step = 0.05;
    constexpr double Strongest = 2; // for bars that hold hardly any notes
    double pull = 1;
    for (double now = crowding; pull < Strongest && now > MostCrowding; now = FindCrowding(pull))
        pull += Step;
    return pull;
}

/// For a line less they may stand a little closer.
double LineFiller::FindPresentPull() const
{
    constexpr double ShareOfRoom = 0.93;
    double room = 0;
    for (const Bar& bar : bars)
        room += bar.bar->GetNominalWidth() - (bar.bar->OpensLine() ? bar.startOfLine : bar.start);
    return FindCommonPull(SpringsOf(0, bars.size(), &SpringsForLine::toBreak), std::max(ShareOfRoom * room, 1.0));
}

std::vector<bool> LineFiller::FindBoundBars(size_t first, size_t end) const
{
    std::vector<bool> areBound;
    for (size_t start = first, next = first; start < end; start = next) {
        do
            ++next;
        while (next < end && bars[next].bar->HasNoBreak());
        const bool doFit = next == start + 1 || FindFullness({next - start}, start) <= 1;
        areBound.push_back(false);
        areBound.resize(next - first, doFit);
    }
    return areBound;
}

void LineFiller::DropUnfitLines()
{
    const std::vector<bool> areBound = FindBoundBars(0, bars.size());
    const auto isUnfit = [&](const Bar& bar) { return bar.bar->HasNoBreak() && !areBound[&bar - bars.data()]; };
    if (std::none_of(bars.begin() + 1, bars.end(), isUnfit))
        return;
    for (size_t i = 1; i < bars.size(); ++i)
        AllowBreakBefore(*bars[i].bar);
}

void LineFiller::AllowBreakBefore(const CSystem& bar)
{
    if (bar.HasNoBreak())
        bar.GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam,
                                                CBarlineChunk::DefaultBreak);
}

LineBreaker LineFiller::MakeBreaker(size_t first, size_t end) const
{
    const std::vector<bool> areBound = keptLines.empty() ? FindBoundBars(first, end) : std::vector<bool>();
    std::vector<LineBreaker::Bar> passage;
    for (size_t i = first; i < end; ++i) {
        const bool opensLine = std::binary_search(keptLines.begin(), keptLines.end(), i);
        passage.push_back({bars[i].start + bars[i].notes, IndentOf(i) + bars[i].startOfLine - bars[i].start,
                           keptLines.empty() ? areBound[i - first] : !opensLine, opensLine});
    }
    if (keptLines.empty()) {
        OpenLinesForChoirs(first, passage);
        const bool hasMusic = std::any_of(bars.begin(), bars.end(), [](const Bar& bar) { return !IsBlank(*bar.bar); });
        for (size_t i = 1; hasMusic && i < passage.size(); ++i)
            passage[i].opensLine |= BeginsOrFollowsBlankLine(*bars[first + i].bar);
    }
    return LineBreaker(std::move(passage));
}

/// Where a choir enters, its staves would stand empty at the beginning of the line if that began earlier. There
/// must be enough music for full lines on both sides.
void LineFiller::OpenLinesForChoirs(size_t first, std::vector<LineBreaker::Bar>& passage) const
{
    const int64_t least = lineWidth * 3 / 2;
    int64_t before = 0;
    int64_t behind = std::accumulate(passage.begin(), passage.end(), int64_t{0},
                                     [](int64_t sum, const LineBreaker::Bar& bar) { return sum + bar.width; });
    for (size_t i = 0; i < passage.size() && behind >= least; ++i) {
        passage[i].opensLine = before >= least && !passage[i].isBound && BringsMostStaves(*bars[first + i].bar);
        before = (passage[i].opensLine ? 0 : before) + passage[i].width;
        behind -= passage[i].width;
    }
}

/// Returns the ends of the lines, counted from the first bar. Each movement begins one. For fewer lines than they need
/// the notes stand a little closer, but no more than that, and not where words would touch.
std::vector<size_t> LineFiller::ShareOut(size_t first, size_t end, size_t wantedLines) const
{
    const auto isStart = [](const Bar& bar) { return BeginsMovement(*bar.bar); };
    const auto next = std::find_if(bars.begin() + static_cast<std::ptrdiff_t>(first) + 1,
                                   bars.begin() + static_cast<std::ptrdiff_t>(end), isStart);
    if (const auto movement = static_cast<size_t>(next - bars.begin()); movement < end && keptLines.empty()) {
        std::vector<size_t> ends = ShareOut(first, movement, 0);
        for (const size_t later : ShareOut(movement, end, 0))
            ends.push_back(movement - first + later);
        return ends;
    }
    const LineBreaker breaker = MakeBreaker(first, end);
    if (wantedLines > 0 && wantedLines < breaker.Fill(lineWidth + Unnoticed).size()) {
        std::vector<size_t> ends = breaker.Share(wantedLines, static_cast<int64_t>(lineWidth * mostFullness));
        if (FindFullness(ends, first) <= 1)
            return ends;
    }
    return breaker.Share(wantedLines, lineWidth + Unnoticed);
}

void LineFiller::FillPassage(size_t first, size_t end, size_t wantedLines)
{
    size_t start = first;
    for (const size_t lineEnd : ShareOut(first, end, wantedLines))
        FillLine(std::exchange(start, first + lineEnd), first + lineEnd, lineWidth);
}

/// A few notes are not stretched over the whole page.
void LineFiller::FillOnlyLine()
{
    constexpr double Comfortable = 1.4; // times the room that the notes need
    int64_t width = IndentOf(0) + bars.front().startOfLine - bars.front().start;
    for (const Bar& bar : bars)
        width += bar.start + static_cast<int64_t>(bar.notes * Comfortable);
    width = std::min(width, lineWidth);
    bars.front().bar->SetParamWithUndo(transaction, CSystem::RightIndent, static_cast<int32_t>(lineWidth - width));
    FillLine(0, bars.size(), width);
}

bool LineFiller::EndLastLineEarly(size_t before, size_t last)
{
    constexpr double MostShare = 0.6;         // of the line; more may as well reach the margin
    const auto isBlank = [](const Bar& bar) { // A text may say what is to be written into it.
        const auto& measures = bar.bar->GetMeasures();
        return bar.bar->GetMultiRestCount() == 0 && std::all_of(measures.begin(), measures.end(), [](const auto& each) {
                   return each->CountVerticalEvents() == 0 && !each->RepeatsLast();
               });
    };
    if (std::all_of(bars.begin() + static_cast<std::ptrdiff_t>(last), bars.end(), isBlank))
        return false;
    const auto sumOfNotes = [&](size_t first, size_t end) {
        return std::accumulate(bars.begin() + static_cast<std::ptrdiff_t>(first),
                               bars.begin() + static_cast<std::ptrdiff_t>(end), 0.0,
                               [](double sum, const Bar& bar) { return sum + static_cast<double>(bar.notes); });
    };
    const double stretch = FindRoomForNotes(before, last, lineWidth) / sumOfNotes(before, last);
    const double wanted = std::max(stretch * sumOfNotes(last, bars.size()), FindLeastRoom(last, bars.size()));
    const double free = FindRoomForNotes(last, bars.size(), lineWidth) - wanted;
    if (free < (1 - MostShare) * static_cast<double>(lineWidth) || bars.back().bar->GetNextSystem() != nullptr)
        return false;
    const auto indent = static_cast<int32_t>(free);
    bars[last].bar->SetParamWithUndo(transaction, CSystem::RightIndent, indent);
    FillLine(last, bars.size(), lineWidth - indent);
    return true;
}

/// The notes of all bars are pulled apart alike.
void LineFiller::FillLine(size_t first, size_t end, int64_t width)
{
    if (first > 0)
        AllowBreakBefore(*bars[first].bar);
    ShrinkToFit(first, end, printedFullness * FindRoomForNotes(first, end, width));
    const std::vector<double> widths = FindWidths(first, end, width);
    for (size_t i = first; i < end; ++i)
        bars[i].bar->ResizeWithUndo(transaction, static_cast<int32_t>(widths[i - first]));
}

/// Returns what the signatures of each bar take in such a line.
std::vector<double> LineFiller::FindStarts(size_t first, size_t end) const
{
    std::vector<double> starts;
    for (size_t i = first; i < end; ++i)
        starts.push_back(static_cast<double>(i == first ? bars[i].startOfLine : bars[i].start));
    starts.back() += static_cast<double>(RoomAtEndOfLine(*bars[end - 1].bar));
    return starts;
}

double LineFiller::FindRoomForNotes(size_t first, size_t end, int64_t width) const
{
    const std::vector<double> starts = FindStarts(first, end);
    return std::max(
        std::accumulate(starts.begin(), starts.end(), static_cast<double>(width - IndentOf(first)), std::minus<>()),
        1.0);
}

double LineFiller::FindLeastRoom(size_t first, size_t end) const
{
    return std::accumulate(bars.begin() + static_cast<std::ptrdiff_t>(first),
                           bars.begin() + static_cast<std::ptrdiff_t>(end), 0.0,
                           [](double sum, const Bar& bar) { return sum + bar.springs.toBreak.FindWidth(ClosestPull); });
}

std::vector<double> LineFiller::FindWidths(size_t first, size_t end, int64_t width) const
{
    const double room = FindRoomForNotes(first, end, width);
    const double pull = FindCommonPull(SpringsOf(first, end, &SpringsForLine::toShare), room);
    double sum = 0;
    for (size_t i = first; i < end; ++i)
        sum += bars[i].springs.toShare.FindWidth(pull);
    std::vector<double> widths = FindStarts(first, end);
    for (size_t i = first; i < end; ++i)
        widths[i - first] += bars[i].springs.toShare.FindWidth(pull) * room / sum;
    return widths;
}

std::vector<const BarSprings*> LineFiller::SpringsOf(size_t first, size_t end, BarSprings SpringsForLine::*which) const
{
    std::vector<const BarSprings*> springs;
    for (size_t i = first; i < end; ++i)
        springs.push_back(&(bars[i].springs.*which));
    return springs;
}

/// A bar that needs more than a whole line, as a cadenza may, gets smaller staves, so that no sign stands on
/// another. Words keep their size. Whoever fills lines within an edit has LayoutValues for what this does.
void LineFiller::ShrinkToFit(size_t first, size_t end, double room)
{
    if (FindLeastRoom(first, end) <= room) // as in nearly all lines, even with the words
        return;
    double needed = 0;
    for (size_t i = first; i < end; ++i)
        needed += FindNaturalSprings(*bars[i].bar, false).FindWidth(ClosestPull);
    if (needed <= room)
        return;
    for (size_t i = first; i < end; ++i) {
        for (const auto& measure : bars[i].bar->GetMeasures()) {
            const auto space = static_cast<int32_t>(measure->GetParam(CMeasure::LineSpacing) * room / needed);
            measure->SetParam(CMeasure::LineSpacing, std::max(space, SmallestStaffSpace));
        }
        bars[i].springs = FindSpringsForLine(*bars[i].bar);
    }
}

} // namespace vx

#include "Score/Edits/FormerLines.h"

#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/BarSprings.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <map>
#include <numeric>

namespace vx {

namespace {

bool HasBars(const std::vector<CSystem*>& now, const std::vector<FormerLines::Bar>& before)
{
    return std::equal(now.begin(), now.end(), before.begin(), before.end(),
                      [](const CSystem* bar, const FormerLines::Bar& other) { return bar->GetId() == other.id; });
}

std::vector<CSystem*> JoinLines(const FormerLines::Lines& lines, FormerLines::Range range)
{
    std::vector<CSystem*> bars;
    for (size_t line = range.first; line < range.end; ++line)
        bars.insert(bars.end(), lines[line].begin(), lines[line].end());
    return bars;
}

int32_t RoomForNotes(const CSystem& bar) { return bar.GetMeasure(0)->GetContentWidth(); }

bool HasLostRoom(const std::vector<CSystem*>& now, const std::vector<FormerLines::Bar>& before)
{
    constexpr double Rounding = 0.002;
    return !std::equal(now.begin(), now.end(), before.begin(), before.end(),
                       [](const CSystem* bar, const FormerLines::Bar& other) {
                           return RoomForNotes(*bar) >= (1 - Rounding) * other.room;
                       });
}

} // namespace

bool HasRoomForMusic(CSystem* bar)
{
    constexpr double LeastPull = 0.5; // Notes may stand a little closer than usual.
    return FindNaturalSprings(*bar).FindWidth(LeastPull) <= RoomForNotes(*bar);
}

FormerLines::FormerLines(const CPart& part) : part(part)
{
    for (const SystemLine* line : part.CollectLines()) {
        lines.emplace_back();
        widths.push_back(std::max<int64_t>(line->GetNominalWidth(), line->GetBarAreaWidth()));
        for (const CSystem* bar : line->GetBars())
            lines.back().push_back({bar->GetId(), RoomForNotes(*bar)});
    }
}

/// Returns what each line has now. New bars are in that of the bar before them.
FormerLines::Lines FormerLines::FindBarsNow() const
{
    std::map<int32_t, size_t> lineOfBar;
    for (size_t line = 0; line < lines.size(); ++line) {
        for (const Bar& bar : lines[line])
            lineOfBar[bar.id] = line;
    }
    Lines bars(lines.size());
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
    const Lines now = FindBarsNow();
    return std::equal(now.begin(), now.end(), lines.begin(), &HasBars);
}

/// Returns the lines that share their room best with the changed one: the more of them, the less it shows that some
/// bars have come or gone, but music that is far from the edit had better stay where it is.
FormerLines::Range FormerLines::FindLinesToShare(CEditTransaction& transaction, const Lines& now, size_t changed) const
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
        const double fullness =
            bars.empty()
                ? 0
                : FindFullnessOfEmptiest(transaction, bars, part.pageSetup.GetPageFormat(0), range.end - range.first);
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

std::vector<FormerLines::Passage> FormerLines::FindChanged(CEditTransaction& transaction,
                                                           const std::vector<CSystem*>& edited,
                                                           const CSystem* tooWide) const
{
    const Lines now = FindBarsNow();
    const bool haveSameBars = HaveSameBars(); // With others they are not where they were, and tell nothing of the room.
    const auto isEdited = [&](const CSystem* bar) {
        return std::find(edited.begin(), edited.end(), bar) != edited.end();
    };
    std::vector<Passage> passages;
    for (size_t line = 0; line < now.size(); ++line) {
        const std::vector<CSystem*>& bars = now[line];
        if (HasBars(bars, lines[line]) && std::find(bars.begin(), bars.end(), tooWide) == bars.end()) {
            const bool hasLostRoom = haveSameBars && HasLostRoom(bars, lines[line]);
            if (!hasLostRoom && std::none_of(bars.begin(), bars.end(), isEdited))
                continue;
            if (FitOneLine(transaction, bars, part.pageSetup.GetPageFormat(0))) {
                const bool haveRoom = std::all_of(bars.begin(), bars.end(), &HasRoomForMusic);
                if (hasLostRoom || !haveRoom)
                    passages.push_back({bars, 1, haveRoom ? Passage::AreKept : Passage::ShareLine});
                continue;
            }
        }
        const Range range = FindLinesToShare(transaction, now, line);
        passages.push_back({JoinLines(now, range), range.end - range.first, Passage::ShareLines});
        line = range.end - 1;
    }
    return passages;
}

std::vector<CSystem*> FormerLines::Refill(CEditTransaction& transaction, const std::vector<Passage>& passages) const
{
    std::vector<CSystem*> refilled;
    const PageFormat page = part.pageSetup.GetPageFormat(0);
    for (const auto& [bars, lineCount, widths] : passages) {
        if (!bars.empty() && widths == Passage::ShareLines)
            RefillLines(transaction, bars, page, lineCount);
        else if (widths == Passage::ShareLine)
            FillLine(transaction, bars, page);
        refilled.insert(refilled.end(), bars.begin(), bars.end());
    }
    return refilled;
}

std::vector<CSystem*> FormerLines::KeepWithinLines(CEditTransaction& transaction) const
{
    constexpr int64_t Rounding = CMeasure::DefaultLineSpacing;
    const Lines now = FindBarsNow();
    std::vector<CSystem*> refilled;
    for (size_t line = 0; line < now.size(); ++line) {
        const std::vector<CSystem*>& bars = now[line];
        const int64_t width =
            std::accumulate(bars.begin(), bars.end(), int64_t{0},
                            [](int64_t sum, const CSystem* bar) { return sum + bar->GetNominalWidth(); });
        if (bars.empty() || (HasBars(bars, lines[line]) && width <= widths[line] + Rounding))
            continue;
        if (width <= widths[line]) { // It has lost bars. The others grow alike.
            for (CSystem* bar : bars)
                bar->ResizeWithUndo(transaction, static_cast<int32_t>(bar->GetNominalWidth() * widths[line] /
                                                                      std::max<int64_t>(width, 1)));
            continue;
        }
        RefillLine(transaction, bars, widths[line]);
        refilled.insert(refilled.end(), bars.begin(), bars.end());
    }
    return refilled;
}

} // namespace vx

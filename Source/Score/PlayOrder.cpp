#include "Score/PlayOrder.h"

#include "MIDI/MidiSystem.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <climits>

namespace vx {

namespace {

using Jump = CJumpChunk::Kind;

constexpr int NoBar = -1;
constexpr int PieceIsOver = INT_MAX;

// No music is that long; a damaged file may claim any number of repeats.
constexpr int MostPasses = 1000;
constexpr int MostEntries = 1000000;

bool ClosesRepeat(const CBarlineChunk& barline)
{
    return barline.GetKind() == CBarlineChunk::EndRepeat || barline.GetKind() == CBarlineChunk::EndAndStartRepeat;
}

int CountPasses(const CBarlineChunk& barline) { return std::min(barline.GetRepeatCount(), MostPasses); }

/// The ending that a bar of a repeated section belongs to. Bit n of the masks stands for pass n.
struct Ending
{
    uint32_t passes = 0;      ///< 0 for a bar outside all endings, which plays in every pass
    int innerRepeatCount = 0; ///< above 0 when the ending is itself repeated

    bool PlaysIn(int pass) const { return passes == 0 || (pass < 32 && (passes >> pass & 1) != 0); }
};

/// For each bar of a repeated section, the rounds through the section in which it is played. A pass whose ending has a
/// repeat of its own takes several rounds, and only that ending is played in the further ones.
class SectionPlan
{
public:
    SectionPlan(std::vector<Ending> barEndings, int passCount) : endings(std::move(barEndings))
    {
        for (int pass = 0; pass < passCount; ++pass) {
            int roundCount = 1;
            for (const Ending& ending : endings) {
                if (ending.innerRepeatCount > 0 && ending.PlaysIn(pass))
                    roundCount = std::max({roundCount, ending.innerRepeatCount, 2});
            }
            for (int round = 0; round < roundCount; ++round)
                rounds.push_back({pass, round});
        }
    }

    int GetRoundCount() const { return static_cast<int>(rounds.size()); }

    bool Plays(int bar, int round) const
    {
        const Ending& ending = endings[bar];
        const Round& played = rounds[round];
        return ending.PlaysIn(played.pass) &&
               (played.again == 0 ||
                (ending.innerRepeatCount > 0 && played.again < std::max(ending.innerRepeatCount, 2)));
    }

    bool IsLastRound(int bar, int round) const
    {
        while (++round < GetRoundCount()) {
            if (Plays(bar, round))
                return false;
        }
        return true;
    }

private:
    struct Round
    {
        int pass;
        int again; ///< 0 for the pass itself
    };

    std::vector<Ending> endings;
    std::vector<Round> rounds;
};

/// Walks a movement as a player does. Each kind of jump is followed once, so the walk always ends.
class PlayOrderBuilder
{
public:
    PlayOrderBuilder(const CSystemManager& bars, int firstBar, int lastBar, PlayOrder& order)
        : bars(bars), order(order), firstBar(firstBar), lastBar(lastBar), passes(bars.GetSystemCount())
    {}

    void Build()
    {
        Prescan();
        PlaySpan(firstBar, lastBar);
    }

private:
    const CBarlineChunk& StartOf(int bar) const { return *bars.GetSystem(bar)->GetStartBarline(); }
    const CBarlineChunk& EndOf(int bar) const { return *bars.GetSystem(bar)->GetEndBarline(); }

    /// The first bar that ends with the mark.
    int FindEnd(Jump mark) const
    {
        for (int bar = firstBar; bar <= lastBar; ++bar) {
            if (EndOf(bar).HasJump(mark))
                return bar;
        }
        return NoBar;
    }

    /// The first bar that begins with the mark; one behind the last bar when it stands at the very end.
    int FindStart(Jump mark) const
    {
        if (StartOf(firstBar).HasJump(mark))
            return firstBar;
        const int before = FindEnd(mark);
        return before == NoBar ? NoBar : before + 1;
    }

    /// Whether the jump stands at the end of the bar and is still to be followed. From then on it counts as taken.
    bool Take(int bar, Jump jump) { return EndOf(bar).HasJump(jump) && !std::exchange(taken[jump], true); }

    /// "To Coda" waits until the jumps "al Coda" have been followed.
    bool TakeToCoda(int bar)
    {
        const auto isAhead = [&](Jump jump) { return present[jump] && !taken[jump]; };
        return !isAhead(Jump::DaCapoAlCoda) && !isAhead(Jump::DalSegnoAlCoda) && Take(bar, Jump::ToCoda);
    }

    void Append(int bar)
    {
        if (order.GetCount() < MostEntries)
            order.Append({bar, bars.GetSystem(bar), passes[bar]});
        ++passes[bar];
    }

    void Prescan();
    bool BeginsRepeatedSection(int bar) const;
    int SkipToLastEnding(int bar, int last) const;
    void PlaySpan(int first, int last);

    int FindSectionEnd(int start, int last) const;
    SectionPlan PlanSection(int start, int end) const;
    int PlayRepeatSection(int start, int last);
    int FollowJumpsInSection(int bar, int start, int end);
    bool StopsAt(int bar) const;

    int ReplayToCoda(int from);
    bool FollowAlFine(int bar);
    void ReplayTo(int from, Jump mark);
    void PlayOnFrom(int bar);

    const CSystemManager& bars;
    PlayOrder& order;
    const int firstBar;
    const int lastBar;
    std::vector<int> passes;
    std::array<bool, Jump::KindCount> taken = {};
    std::array<bool, Jump::KindCount> present = {};
    int behindSection = firstBar; ///< the bar behind the repeated section that was played last
    bool alJumpInRepeat = false;  ///< then jumps outside repeats wait for a bar's second pass

    // While music is played again, a repeated section ends at the mark that the jump has named.
    bool stopAtCoda = false;
    bool stopAtFine = false;
    bool stopAtDaCapo = false;
};

void PlayOrderBuilder::Prescan()
{
    for (int jump = 0; jump < Jump::KindCount; ++jump)
        present[jump] = FindEnd(static_cast<Jump>(jump)) != NoBar;

    constexpr Jump alJumps[] = {Jump::DaCapoAlCoda, Jump::DalSegnoAlCoda, Jump::DaCapoAlFine, Jump::DaCapoAlSegno,
                                Jump::DalSegnoAlFine};
    bool insideRepeat = false;
    for (int bar = lastBar; bar > firstBar && !alJumpInRepeat; --bar) {
        const CBarlineChunk& barline = StartOf(bar);
        insideRepeat = ClosesRepeat(barline) || (insideRepeat && !barline.OpensRepeat());
        alJumpInRepeat = insideRepeat && std::any_of(std::begin(alJumps), std::end(alJumps),
                                                     [&](Jump jump) { return barline.HasJump(jump); });
    }
}

// The beginning of a movement needs no sign to open a repeat, and neither does the music behind a repeated section.
bool PlayOrderBuilder::BeginsRepeatedSection(int bar) const
{
    if (StartOf(bar).OpensRepeat())
        return true;
    return (bar == firstBar || bar == behindSection) && IsRepeatedFrom(*bars.GetSystem(bar));
}

/// Whoever jumps into a repeated section plays the rest of it as in its last pass.
int PlayOrderBuilder::SkipToLastEnding(int bar, int last) const
{
    for (int end = bar; end < last && StartOf(bar).GetStartingEndings() != 0; ++end) {
        const uint32_t next = EndOf(end).GetStartingEndings();
        if (next > StartOf(bar).GetStartingEndings())
            bar = end + 1;
        else if (next != 0 || DividesRepeats(EndOf(end)))
            break;
    }
    return bar;
}

void PlayOrderBuilder::PlaySpan(int first, int last)
{
    for (int bar = first; bar <= last; ++bar) {
        if (BeginsRepeatedSection(bar)) {
            bar = PlayRepeatSection(bar, last);
            if (bar >= last)
                return;
            continue;
        }
        bar = SkipToLastEnding(bar, last);
        Append(bar);
        if (FollowAlFine(bar))
            return;
        if (alJumpInRepeat && passes[bar] == 1)
            continue;
        if (Take(bar, Jump::DaCapoAlSegno))
            ReplayTo(firstBar, Jump::Segno);
        if (Take(bar, Jump::DaCapoAlCoda))
            ReplayToCoda(firstBar);
        if (Take(bar, Jump::DalSegnoAlCoda))
            ReplayToCoda(FindStart(Jump::Segno));
        if (Take(bar, Jump::DalSegno))
            return PlayOnFrom(FindStart(Jump::Segno));
        if (TakeToCoda(bar))
            return PlayOnFrom(stopAtCoda ? NoBar : FindStart(Jump::Coda));
        if (Take(bar, Jump::DaCapo))
            return PlaySpan(firstBar, bar);
    }
}

// Jumps

/// Returns the bar at whose end the coda sign stands, or NoBar when nothing was played.
int PlayOrderBuilder::ReplayToCoda(int from)
{
    const int coda = FindEnd(Jump::Coda);
    if (from == NoBar || coda == NoBar)
        return NoBar;
    stopAtCoda = true;
    PlaySpan(from, coda);
    stopAtCoda = false;
    return coda;
}

/// Returns whether the bar had such a jump; nothing comes after it then.
bool PlayOrderBuilder::FollowAlFine(int bar)
{
    const bool daCapo = Take(bar, Jump::DaCapoAlFine);
    if (!daCapo && !Take(bar, Jump::DalSegnoAlFine))
        return false;
    stopAtFine = true;
    ReplayTo(daCapo ? firstBar : FindStart(Jump::Segno), Jump::Fine);
    return true;
}

void PlayOrderBuilder::ReplayTo(int from, Jump mark)
{
    if (from != NoBar)
        PlaySpan(from, FindEnd(mark));
}

void PlayOrderBuilder::PlayOnFrom(int bar)
{
    if (bar != NoBar)
        PlaySpan(bar, lastBar);
}

// Repeated sections

/// A section that is never closed ends where the next one opens. One whose last ending is left open, as it is often
/// printed, ends at the latest before the same endings come again: then that one is taken to be as long as the first.
int PlayOrderBuilder::FindSectionEnd(int start, int last) const
{
    uint32_t endings = 0;
    std::vector<int> endingStarts;
    int end = start;
    for (; end < last && !DividesRepeats(EndOf(end)); ++end) {
        const uint32_t starting = EndOf(end).GetStartingEndings();
        if (starting == 0)
            continue;
        if ((starting & endings) != 0 && endingStarts.size() > 1)
            return std::min(end, endingStarts.back() + endingStarts[1] - endingStarts[0] - 1);
        endings |= starting;
        endingStarts.push_back(end + 1);
    }
    return end;
}

/// Without a sign that closes it, only its endings can ask for a second pass.
SectionPlan PlayOrderBuilder::PlanSection(int start, int end) const
{
    bool isClosed = false;
    for (int bar = start; bar <= end; ++bar)
        isClosed |= ClosesRepeat(EndOf(bar));
    int passCount = isClosed ? std::max(CountPasses(StartOf(start)), 1) : 1;
    std::vector<Ending> endings;
    Ending current;
    for (int bar = start; bar <= end; ++bar) {
        const CBarlineChunk& barline = StartOf(bar);
        if (barline.ClosesEnding())
            current = {};
        if (barline.GetStartingEndings() != 0) {
            current = {barline.GetStartingEndings(),
                       barline.OpensRepeat() && bar != start ? std::max(CountPasses(barline), 1) : 0};
            while (passCount < 32 && current.passes >> passCount != 0)
                ++passCount;
        }
        endings.push_back(current);
    }
    return {std::move(endings), passCount};
}

bool PlayOrderBuilder::StopsAt(int bar) const
{
    const CBarlineChunk& barline = EndOf(bar);
    return (stopAtFine && barline.HasJump(Jump::Fine)) || (stopAtDaCapo && barline.HasJump(Jump::DaCapo)) ||
           (stopAtCoda && barline.HasJump(Jump::Coda));
}

/// Returns the bar behind which the caller goes on.
int PlayOrderBuilder::PlayRepeatSection(int start, int last)
{
    const int end = FindSectionEnd(start, last);
    behindSection = end + 1;
    const SectionPlan plan = PlanSection(start, end);
    for (int round = 0; round < plan.GetRoundCount() && order.GetCount() < MostEntries; ++round) {
        for (int bar = start; bar <= end; ++bar) {
            if (!plan.Plays(bar - start, round))
                continue;
            Append(bar);
            if (StopsAt(bar))
                return last;
            if (TakeToCoda(bar)) {
                const int coda = FindStart(Jump::Coda);
                if (coda < start || coda >= end) {
                    PlayOnFrom(stopAtCoda ? NoBar : coda);
                    return PieceIsOver;
                }
                bar = coda - 1;
            }
            else if (plan.IsLastRound(bar - start, round)) {
                bar = FollowJumpsInSection(bar, start, end);
                if (bar == PieceIsOver)
                    return PieceIsOver;
            }
        }
    }
    return end;
}

/// Returns the bar behind which the section goes on, or PieceIsOver.
int PlayOrderBuilder::FollowJumpsInSection(int bar, int start, int end)
{
    int resume = bar;
    const auto resumeBehind = [&](int coda) {
        if (coda >= start)
            resume = coda;
    };
    if (Take(bar, Jump::DaCapoAlSegno))
        ReplayTo(firstBar, Jump::Segno);
    if (Take(bar, Jump::DaCapoAlCoda))
        resumeBehind(ReplayToCoda(firstBar));
    if (Take(bar, Jump::DalSegnoAlCoda))
        resumeBehind(ReplayToCoda(FindStart(Jump::Segno)));
    if (FollowAlFine(bar))
        return PieceIsOver;
    if (Take(bar, Jump::DalSegno)) {
        const int segno = FindStart(Jump::Segno);
        if (segno < start || segno >= end) {
            PlayOnFrom(segno);
            return PieceIsOver;
        }
        resume = segno - 1;
    }
    if (Take(bar, Jump::DaCapo)) {
        stopAtDaCapo = true;
        PlaySpan(firstBar, bar);
        stopAtDaCapo = false;
    }
    return resume;
}

// Movements

bool ChangesMetre(const CSystem& bar)
{
    const CSystem* before = bar.GetPrevSystem();
    const CTimeSignatureChunk *now = bar.GetTimeSignature().get(), *then = before->GetTimeSignature().get();
    if (now == nullptr || then == nullptr || now == then)
        return now != then;
    const CTimeSignatureChunk::Metre metre = now->GetSignature(), former = then->GetSignature();
    return metre.numerator != former.numerator || metre.denominator != former.denominator;
}

/// A trio has its metre from the minuet. Tempos and titles do not count: they go when somebody deletes the first bar.
bool BeginsWithMetre(const CSystem& bar)
{
    const CSystem* next = bar.GetNextSystem(); // in front of which somebody has put a bar
    return ChangesMetre(bar) || (next != nullptr && ChangesMetre(*next));
}

bool StandsInRepeat(const CBarlineChunk& barline, const CSystem& behind)
{
    if (barline.OpensRepeat() || !IsRepeatedFrom(behind))
        return false;
    for (const CSystem* bar = behind.GetPrevSystem(); bar != nullptr; bar = bar->GetPrevSystem()) {
        if (bar->GetStartBarline()->OpensRepeat())
            return true;
        if (ClosesRepeat(*bar->GetStartBarline()))
            return false;
    }
    return false;
}

/// The end of an ending is often drawn as a final barline where the song goes on.
bool BelongsToEnding(const CBarlineChunk& barline)
{
    return barline.GetStartingEndings() != 0 || barline.ClosesEnding();
}

bool MayBeginMovement(const CSystem& bar)
{
    const CBarlineChunk& barline = *bar.GetStartBarline();
    const CBarlineChunk::Kind kind = barline.GetKind();
    if (kind == CBarlineChunk::Final || kind == CBarlineChunk::FinalStartRepeat)
        return BeginsWithMetre(bar) || (!BelongsToEnding(barline) && !StandsInRepeat(barline, bar));
    const bool isEnd = kind == CBarlineChunk::EndRepeat || barline.HasJump(Jump::DaCapo) ||
                       barline.HasJump(Jump::DaCapoAlFine) || barline.HasJump(Jump::DalSegnoAlFine);
    return isEnd && BeginsWithMetre(bar);
}

/// The jumps and signs of some bars.
class JumpsOfBars
{
public:
    void Add(const CBarlineChunk& end)
    {
        for (int kind = 0; kind < Jump::KindCount; ++kind)
            found[kind] |= end.HasJump(static_cast<Jump>(kind));
    }

    /// Whether none leads out of them, nor into them.
    bool AreWhole(const CSystem& first) const
    {
        const CBarlineChunk& start = *first.GetStartBarline();
        const bool leadToFine = found[Jump::DaCapoAlFine] || found[Jump::DalSegnoAlFine];
        const bool leadToCoda = found[Jump::DaCapoAlCoda] || found[Jump::DalSegnoAlCoda] || found[Jump::ToCoda];
        const bool leadToSegno = found[Jump::DalSegno] || found[Jump::DalSegnoAlFine] || found[Jump::DalSegnoAlCoda] ||
                                 found[Jump::DaCapoAlSegno];
        // A plain "D.C." leads to the beginning of the piece when that only goes on: behind a repeat, even in another
        // metre, or as a trio in that of its minuet.
        const bool leadsFarther =
            found[Jump::DaCapo] && (start.GetKind() == CBarlineChunk::EndRepeat || !BeginsWithMetre(first));
        return !leadsFarther && (!leadToFine || found[Jump::Fine]) &&
               leadToCoda == (found[Jump::Coda] || start.HasJump(Jump::Coda)) &&
               leadToSegno == (found[Jump::Segno] || start.HasJump(Jump::Segno));
    }

private:
    std::array<bool, Jump::KindCount> found = {};
};

/// The first bars of the movements. Each has its own jumps: its "D.C." leads to its own beginning.
std::vector<int> FindMovements(const CSystemManager& bars)
{
    std::vector<int> starts;
    JumpsOfBars jumps;
    for (int bar = bars.GetSystemCount() - 1; bar > 0; --bar) {
        const CSystem& first = *bars.GetSystem(bar);
        jumps.Add(*first.GetEndBarline());
        if (MayBeginMovement(first) && jumps.AreWhole(first)) {
            starts.push_back(bar);
            jumps = {};
        }
    }
    starts.push_back(0);
    return {starts.rbegin(), starts.rend()};
}

} // namespace

bool DividesRepeats(const CBarlineChunk& barline)
{
    return barline.GetStartingEndings() == 0 &&
           (barline.ClosesEnding() || ClosesRepeat(barline) || barline.OpensRepeat());
}

bool IsRepeatedFrom(const CSystem& bar)
{
    for (const CSystem* next = &bar; next != nullptr; next = next->GetNextSystem()) {
        const CBarlineChunk& end = *next->GetEndBarline();
        if (end.GetStartingEndings() != 0 || ClosesRepeat(end))
            return true;
        if (end.OpensRepeat())
            return false;
    }
    return false;
}

void CPart::BuildPlayOrder(PlayOrder& order) const
{
    order.Reset();
    const CSystemManager& bars = GetSystemManager();
    if (bars.GetSystemCount() == 0)
        return;
    std::vector<int> starts = FindMovements(bars);
    starts.push_back(bars.GetSystemCount());
    for (size_t i = 0; i + 1 < starts.size(); ++i)
        PlayOrderBuilder(bars, starts[i], starts[i + 1] - 1, order).Build();
}

int PlayOrder::IndexOfBar(const CSystem& bar, bool searchForwards, bool searchBackwards) const
{
    // Of two bars at the same distance the later one wins, and of the passes of a bar the first one.
    int best = -1;
    int bestCost = INT_MAX;
    for (int index = 0; index < GetCount(); ++index) {
        const int distance = entries[index].barIndex - bar.GetIndex();
        const int cost = distance >= 0 ? 2 * distance : -2 * distance + 1;
        if (cost < bestCost && (distance == 0 || (distance > 0 ? searchForwards : searchBackwards))) {
            best = index;
            bestCost = cost;
        }
    }
    return best;
}

CMidiSystem* PlayOrder::MidiSystemAt(int index) const
{
    return index >= 0 && index < GetCount() ? static_cast<CMidiSystem*>(entries[index].bar->GetPartner()) : nullptr;
}

int32_t PlayOrder::EndOf(int index, int32_t start) const
{
    const CMidiSystem* system = MidiSystemAt(index);
    return std::min(start + (system == nullptr ? 0 : system->GetDuration()), MostTicks);
}

int32_t PlayOrder::TicksBefore(int index) const
{
    int32_t ticks = 0;
    for (int earlier = 0; earlier < std::min(index, GetCount()); ++earlier)
        ticks = EndOf(earlier, ticks);
    return ticks;
}

int PlayOrder::IndexAtTime(int32_t time) const
{
    int32_t end = 0;
    for (int index = 0; index < GetCount(); ++index) {
        end = EndOf(index, end);
        if (end > time)
            return index;
    }
    return GetCount() - 1;
}

} // namespace vx

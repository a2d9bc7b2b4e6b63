#include "Score/PlayOrder.h"

#include "MIDI/MidiSystem.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/FoldedWords.h"
#include "Score/Layout/Movements.h"
#include "Score/Measure.h"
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

// No music is that long; a damaged file may claim any number of repeats.
constexpr int MostPasses = 1000;
constexpr int MostEntries = 1000000;

bool ClosesRepeat(const CBarlineChunk& barline)
{
    return barline.GetKind() == CBarlineChunk::EndRepeat || barline.GetKind() == CBarlineChunk::EndAndStartRepeat;
}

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
    if (ChangesMetre(bar))
        return true;
    // Somebody may have put a bar in front of it. A last ending and a bar up to a "Fine" belong to what was before.
    const CSystem* next = bar.GetNextSystem();
    return next != nullptr && ChangesMetre(*next) && bar.GetStartBarline()->GetStartingEndings() == 0 &&
           !next->GetStartBarline()->HasJump(Jump::Fine);
}

bool IsFinal(const CBarlineChunk& barline)
{
    return barline.GetKind() == CBarlineChunk::Final || barline.GetKind() == CBarlineChunk::FinalStartRepeat;
}

/// Whether an ending starts or a repeat closes behind the bar before another repeat opens.
bool LeadsToRepeat(const CSystem& bar, bool mayCrossFinal)
{
    for (const CSystem* next = &bar; next != nullptr; next = next->GetNextSystem()) {
        const CBarlineChunk& end = *next->GetEndBarline();
        if (end.GetStartingEndings() != 0 || ClosesRepeat(end))
            return true;
        if (end.OpensRepeat() || (IsFinal(end) && !mayCrossFinal))
            return false;
    }
    return false;
}

bool StandsInRepeat(const CBarlineChunk& barline)
{
    if (barline.OpensRepeat() || !LeadsToRepeat(*barline.GetFollowingBar(), true))
        return false;
    for (const CSystem* bar = barline.GetPrecedingBar(); bar != nullptr; bar = bar->GetPrevSystem()) {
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

/// "Trio" or "Trio II", but not the title of a piece for three players.
bool BeginsTrio(const CSystem& bar)
{
    constexpr int MostWords = 2;
    for (const auto& measure : bar.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag != tags::Text && chunk->tag != tags::Rehearsal)
                continue;
            for (const std::u32string& line : static_cast<const CTextChunk&>(*chunk).GetTextData().lines) {
                const QStringList words = FoldIntoWords(QString::fromStdU32String(line));
                if (!words.empty() && words.size() <= MostWords && words.front() == QLatin1String("trio"))
                    return true;
            }
        }
    }
    return false;
}

/// The next tune of a book has a title, or at least says its metre again where the one before it is over.
bool BeginsTune(const CSystem& bar)
{
    return (BeginsTitledPiece(bar) || (IsFinal(*bar.GetStartBarline()) && bar.BeginsTimeSignature())) &&
           !BeginsTrio(bar);
}

bool MayBeginMovement(const CSystem& bar)
{
    if (BeginsTune(bar))
        return true;
    const CBarlineChunk& barline = *bar.GetStartBarline();
    const bool isEnd = barline.GetKind() == CBarlineChunk::EndRepeat || barline.HasJump(Jump::DaCapo) ||
                       barline.HasJump(Jump::DaCapoAlFine) || barline.HasJump(Jump::DalSegnoAlFine);
    return IsFinal(barline) ? DividesPieces(barline) : isEnd && BeginsWithMetre(bar);
}

/// Whether there is a pass after those of an ending. The last one may have no bracket, but no first ending is the last.
bool IsFollowed(uint32_t ending, uint32_t next) { return next == 0 ? (ending & 1) != 0 : next > ending; }

/// Whether the ending is over whose bracket closes here. That of a first ending is often drawn shorter than the ending,
/// which lasts until the sign that leads back.
bool EndsEnding(const CBarlineChunk& barline)
{
    if (!barline.ClosesEnding() || barline.GetStartingEndings() != 0 || ClosesRepeat(barline))
        return barline.ClosesEnding();
    for (const CSystem* bar = barline.GetFollowingBar(); bar != nullptr; bar = bar->GetNextSystem()) {
        const CBarlineChunk& next = *bar->GetEndBarline();
        if (next.GetStartingEndings() != 0 || next.ClosesEnding() || next.OpensRepeat() || ClosesRepeat(next))
            return !ClosesRepeat(next) || !IsFollowed(barline.GetEndingNumbers(), next.GetStartingEndings());
    }
    return true;
}

int CountPasses(const CBarlineChunk& barline) { return std::min(barline.GetRepeatCount(), MostPasses); }

/// The ending that a bar of a repeated section belongs to. Bit n of the masks stands for pass n.
struct Ending
{
    uint32_t passes = 0;      ///< 0 for a bar outside all endings, which plays in every pass
    int innerRepeatCount = 0; ///< above 0 when the ending is itself repeated

    bool PlaysIn(int pass) const { return passes == 0 || (pass < 32 && (passes >> pass & 1) != 0); }
};

/// A pass between two others that has no ending takes that of the pass before it: "1." and "3." are three verses.
void FillGaps(std::vector<Ending>& endings)
{
    uint32_t passes = 0;
    for (const Ending& ending : endings)
        passes |= ending.passes;
    for (int pass = 1; pass < 32 && passes >> pass != 0; ++pass) {
        for (Ending& ending : endings) {
            if ((passes >> pass & 1) == 0 && (ending.passes >> (pass - 1) & 1) != 0)
                ending.passes |= uint32_t{1} << pass;
        }
    }
}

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

/// What is printed in a movement: where its jumps lead, and how its repeated sections are played. None of that depends
/// on what has been played already.
class MovementSigns
{
public:
    const CSystemManager& bars;
    const int firstBar;
    const int lastBar;
    const int toCoda;          ///< the bar at whose end one leaves for the coda
    const int coda;            ///< where that begins
    const bool alJumpInRepeat; ///< Then jumps outside repeats wait for a bar's second pass.

    MovementSigns(const CSystemManager& bars, int firstBar, int lastBar)
        : bars(bars), firstBar(firstBar), lastBar(lastBar), toCoda(FindWayToCoda()),
          coda(toCoda == NoBar ? NoBar : BehindMark(Jump::Coda, toCoda + 1)), alJumpInRepeat(HasAlJumpInRepeat())
    {}

    CSystem* BarAt(int bar) const { return bars.GetSystem(bar); }
    const CBarlineChunk& StartOf(int bar) const { return *BarAt(bar)->GetStartBarline(); }
    const CBarlineChunk& EndOf(int bar) const { return *BarAt(bar)->GetEndBarline(); }

    /// The first bar that ends with the mark, from the given one on.
    int FindEnd(Jump mark, int from) const
    {
        for (int bar = std::max(from, firstBar); bar <= lastBar; ++bar) {
            if (EndOf(bar).HasJump(mark))
                return bar;
        }
        return NoBar;
    }

    /// The first bar that begins with the mark; one behind the last bar when it stands at the very end.
    int FindStart(Jump mark) const { return StartOf(firstBar).HasJump(mark) ? firstBar : BehindMark(mark, firstBar); }

    int FindEndBeforeTrio(int jump) const;
    int FindStartOfMinuet(int end) const;

    int SkipToLastEnding(int bar, int last) const;
    int FindSectionEnd(int start, int last) const;
    SectionPlan PlanSection(int start, int end) const;

private:
    int BehindMark(Jump mark, int from) const
    {
        const int before = FindEnd(mark, from);
        return before == NoBar ? NoBar : before + 1;
    }

    /// Many songs have the coda sign at both places.
    int FindWayToCoda() const
    {
        const int toCoda = FindEnd(Jump::ToCoda, firstBar);
        return toCoda == NoBar ? FindEnd(Jump::Coda, firstBar) : toCoda;
    }

    bool HasAlJumpInRepeat() const;
};

bool MovementSigns::HasAlJumpInRepeat() const
{
    constexpr Jump alJumps[] = {Jump::DaCapoAlCoda, Jump::DalSegnoAlCoda, Jump::DaCapoAlFine, Jump::DaCapoAlSegno,
                                Jump::DalSegnoAlFine};
    bool insideRepeat = false;
    for (int bar = lastBar; bar > firstBar; --bar) {
        const CBarlineChunk& barline = StartOf(bar);
        insideRepeat = ClosesRepeat(barline) || (insideRepeat && !barline.OpensRepeat());
        if (insideRepeat &&
            std::any_of(std::begin(alJumps), std::end(alJumps), [&](Jump jump) { return barline.HasJump(jump); }))
            return true;
    }
    return false;
}

/// Many minuets have no "Fine": they end where their trio begins, by its name or behind a final or double barline.
int MovementSigns::FindEndBeforeTrio(int jump) const
{
    for (int bar = jump; bar > firstBar; --bar) {
        if (BeginsTrio(*BarAt(bar)))
            return bar - 1;
    }
    int end = NoBar;
    for (int bar = jump - 1; bar >= firstBar; --bar) {
        const CBarlineChunk& barline = EndOf(bar);
        if (IsFinal(barline)) // Behind it, a new metre is that of the minuet.
            return ChangesMetre(*BarAt(bar + 1)) ? end : bar;
        if (barline.GetKind() == CBarlineChunk::Double || barline.GetKind() == CBarlineChunk::DoubleStartRepeat)
            end = bar;
    }
    return end;
}

/// Another movement may stand before the minuet.
int MovementSigns::FindStartOfMinuet(int end) const
{
    int start = end;
    while (start > firstBar && !MayBeginMovement(*BarAt(start)))
        --start;
    return start;
}

/// Whoever jumps into a repeated section plays the rest of it as in its last pass.
int MovementSigns::SkipToLastEnding(int bar, int last) const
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

/// A section that is never closed ends where the next one opens. One whose last ending is left open, as it is often
/// printed, ends at the latest before the same endings come again: then that one is taken to be as long as the first.
int MovementSigns::FindSectionEnd(int start, int last) const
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
SectionPlan MovementSigns::PlanSection(int start, int end) const
{
    bool isClosed = false;
    for (int bar = start; bar <= end; ++bar)
        isClosed |= ClosesRepeat(EndOf(bar));
    int passCount = isClosed ? std::max(CountPasses(StartOf(start)), 1) : 1;
    std::vector<Ending> endings;
    Ending current;
    for (int bar = start; bar <= end; ++bar) {
        const CBarlineChunk& barline = StartOf(bar);
        if (EndsEnding(barline))
            current = {};
        if (barline.GetStartingEndings() != 0) {
            current = {barline.GetStartingEndings(),
                       barline.OpensRepeat() && bar != start ? std::max(CountPasses(barline), 1) : 0};
            while (passCount < 32 && current.passes >> passCount != 0)
                ++passCount;
        }
        endings.push_back(current);
    }
    FillGaps(endings);
    return {std::move(endings), passCount};
}

/// These lead back to music that was played before.
constexpr Jump WaysBack[] = {Jump::DaCapoAlCoda,   Jump::DalSegnoAlCoda, Jump::DaCapoAlFine, Jump::DaCapoAlSegno,
                             Jump::DalSegnoAlFine, Jump::DaCapo,         Jump::DalSegno};

/// Walks a movement as a player does. Each kind of jump is followed once, so the walk always ends.
class PlayOrderBuilder
{
public:
    PlayOrderBuilder(const CSystemManager& bars, int firstBar, int lastBar, PlayOrder& order)
        : signs(bars, firstBar, lastBar), order(order), passes(bars.GetSystemCount()), behindSection(firstBar)
    {}

    void Build()
    {
        PlaySpan(signs.firstBar, signs.lastBar);
        while (behindFine != NoBar)
            PlayBehindFine(std::exchange(behindFine, NoBar));
    }

private:
    /// Whether the jump stands at the end of the bar and is still to be followed. From then on it counts as taken.
    bool Take(int bar, Jump jump) { return signs.EndOf(bar).HasJump(jump) && !std::exchange(taken[jump], true); }

    void Append(int bar)
    {
        if (order.GetCount() < MostEntries)
            order.Append({bar, signs.BarAt(bar), passes[bar]});
        ++passes[bar];
    }

    void PlaySpan(int first, int last);
    void Replay(int from, int to);
    void ReplayBeforeTrio(int jump);
    void PlayOnFrom(int bar);

    bool BeginsRepeatedSection(int bar) const;
    int PlayRepeatSection(int start, int last);
    int FollowJumpsInSection(int bar, int start, int end);

    bool LeavesForCoda(int bar, bool isLastPass);
    void FollowAlSegnoOrCoda(int bar);
    bool TakeToPassedFine(int bar, Jump jump);
    bool FollowAlFine(int bar);
    bool IsFollowedByOtherMusic(int bar) const;
    void PlayBehindFine(int first);

    const MovementSigns signs;

    // What has been played. It only grows.
    PlayOrder& order;
    std::vector<int> passes;                      ///< how often each bar has been
    std::array<bool, Jump::KindCount> taken = {}; ///< the jumps that have been followed
    bool isOver = false;                          ///< The last jump has led to the end: nothing more is played.
    int behindFine = NoBar;                       ///< But for other music that begins here, when that end was a "Fine".

    /// Behind the repeated section that was played last. Another one may begin there without a sign.
    int behindSection;
    /// While Replay runs, the bar where it stops, be it in the first pass of a repeated section.
    int replayEnd = NoBar;
};

// The beginning of a movement needs no sign to open a repeat, and neither does the music behind a repeated section.
bool PlayOrderBuilder::BeginsRepeatedSection(int bar) const
{
    if (signs.StartOf(bar).OpensRepeat())
        return true;
    return (bar == signs.firstBar || bar == behindSection || DividesPieces(signs.StartOf(bar))) &&
           IsRepeatedFrom(*signs.BarAt(bar));
}

void PlayOrderBuilder::PlaySpan(int first, int last)
{
    for (int bar = first; bar <= last && !isOver; ++bar) {
        if (BeginsRepeatedSection(bar)) {
            bar = PlayRepeatSection(bar, last);
            continue;
        }
        bar = signs.SkipToLastEnding(bar, last);
        Append(bar);
        if (FollowAlFine(bar))
            return;
        if (signs.alJumpInRepeat && passes[bar] == 1)
            continue;
        FollowAlSegnoOrCoda(bar);
        if (Take(bar, Jump::DalSegno))
            return PlayOnFrom(signs.FindStart(Jump::Segno));
        if (LeavesForCoda(bar, false))
            return PlayOnFrom(signs.coda);
        if (Take(bar, Jump::DaCapo)) {
            PlaySpan(signs.firstBar, bar);
            isOver = true;
        }
    }
}

void PlayOrderBuilder::Replay(int from, int to)
{
    if (from == NoBar)
        return;
    const int former = std::exchange(replayEnd, to);
    PlaySpan(from, to);
    replayEnd = former;
}

void PlayOrderBuilder::ReplayBeforeTrio(int jump)
{
    const int end = signs.FindEndBeforeTrio(jump), start = signs.FindStartOfMinuet(end);
    behindSection = start; // which may be repeated without a sign
    Replay(start, end);
}

void PlayOrderBuilder::PlayOnFrom(int bar)
{
    if (bar != NoBar)
        PlaySpan(bar, signs.lastBar);
    isOver = true;
}

// Jumps

/// One leaves for the coda when all before it has been heard: after the jumps that lead back, or without any in
/// the last pass of a repeat.
bool PlayOrderBuilder::LeavesForCoda(int bar, bool isLastPass)
{
    if (bar != signs.toCoda || signs.coda == NoBar)
        return false;
    bool hasComeBack = false;
    for (const Jump jump : WaysBack) {
        const int from = signs.FindEnd(jump, bar);
        if (from != NoBar && from < signs.coda && !taken[jump])
            return false;
        hasComeBack |= taken[jump];
    }
    return (hasComeBack || isLastPass) && !std::exchange(taken[Jump::ToCoda], true);
}

/// After these, the music goes on behind them.
void PlayOrderBuilder::FollowAlSegnoOrCoda(int bar)
{
    if (Take(bar, Jump::DaCapoAlSegno))
        PlaySpan(signs.firstBar, signs.FindEnd(Jump::Segno, signs.firstBar));
    for (const Jump alCoda : {Jump::DaCapoAlCoda, Jump::DalSegnoAlCoda}) {
        if (!Take(bar, alCoda))
            continue;
        taken[Jump::ToCoda] = true;
        if (alCoda == Jump::DaCapoAlCoda && signs.toCoda >= bar && signs.FindEndBeforeTrio(bar) != NoBar)
            ReplayBeforeTrio(bar);
        else
            Replay(alCoda == Jump::DaCapoAlCoda ? signs.firstBar : signs.FindStart(Jump::Segno), signs.toCoda);
    }
}

/// Many print "D.C." alone, and mean the "Fine" that has been passed.
bool PlayOrderBuilder::TakeToPassedFine(int bar, Jump jump)
{
    const int fine = signs.FindEnd(Jump::Fine, jump == Jump::DaCapo ? signs.firstBar : signs.FindStart(Jump::Segno));
    return fine != NoBar && fine < bar && signs.coda == NoBar && Take(bar, jump);
}

/// Returns whether the bar had such a jump. What was played so far is over then.
bool PlayOrderBuilder::FollowAlFine(int bar)
{
    const bool daCapo = Take(bar, Jump::DaCapoAlFine) || TakeToPassedFine(bar, Jump::DaCapo);
    if (!daCapo && !Take(bar, Jump::DalSegnoAlFine) && !TakeToPassedFine(bar, Jump::DalSegno))
        return false;
    const int from = daCapo ? signs.firstBar : signs.FindStart(Jump::Segno);
    const int fine = signs.FindEnd(Jump::Fine, from);
    if (daCapo && fine == NoBar)
        ReplayBeforeTrio(bar);
    else
        Replay(from, fine);
    if (IsFollowedByOtherMusic(bar))
        behindFine = bar + 1;
    isOver = true;
    return true;
}

/// Behind a section that leads back to a "Fine" nothing of the same piece can be heard any more.
bool PlayOrderBuilder::IsFollowedByOtherMusic(int bar) const
{
    const CBarlineChunk& barline = signs.EndOf(bar);
    const bool endsSection = ClosesRepeat(barline) || barline.GetKind() == CBarlineChunk::Double ||
                             barline.GetKind() == CBarlineChunk::DoubleStartRepeat || IsFinal(barline);
    return endsSection && bar < signs.lastBar && signs.coda == NoBar && passes[bar + 1] == 0;
}

/// That is a second trio, whose "D.C." leads to the minuet again, or another movement.
void PlayOrderBuilder::PlayBehindFine(int first)
{
    if (signs.FindEnd(Jump::Fine, first) != NoBar) {
        PlayOrderBuilder(signs.bars, first, signs.lastBar, order).Build();
        return;
    }
    taken = {};
    behindSection = first;
    isOver = false;
    PlaySpan(first, signs.lastBar);
}

// Repeated sections

/// Returns the bar behind which the caller goes on.
int PlayOrderBuilder::PlayRepeatSection(int start, int last)
{
    const int end = signs.FindSectionEnd(start, last);
    behindSection = end + 1;
    const SectionPlan plan = signs.PlanSection(start, end);
    for (int round = 0; round < plan.GetRoundCount() && order.GetCount() < MostEntries; ++round) {
        for (int bar = start; bar <= end; ++bar) {
            if (!plan.Plays(bar - start, round))
                continue;
            Append(bar);
            const bool isLastRound = plan.IsLastRound(bar - start, round);
            // The refrain of a rondeau leads to several endings. Once one of them would follow, the last refrain is
            // over.
            const Ending next{signs.EndOf(bar).GetStartingEndings()};
            const bool goesOn = bar != end || (next.passes != 0 && next.PlaysIn(round));
            if (bar == replayEnd && (isLastRound || goesOn))
                return last;
            if (LeavesForCoda(bar, isLastRound && plan.GetRoundCount() > 1)) {
                if (signs.coda < start || signs.coda >= end)
                    PlayOnFrom(signs.coda);
                else
                    bar = signs.coda - 1;
            }
            else if (isLastRound) {
                bar = FollowJumpsInSection(bar, start, end);
            }
            if (isOver)
                return last;
        }
    }
    return end;
}

/// Returns the bar behind which the section goes on, unless the piece is over.
int PlayOrderBuilder::FollowJumpsInSection(int bar, int start, int end)
{
    FollowAlSegnoOrCoda(bar);
    if (FollowAlFine(bar))
        return bar;
    if (Take(bar, Jump::DalSegno)) {
        const int segno = signs.FindStart(Jump::Segno);
        if (segno >= start && segno < end)
            return segno - 1;
        PlayOnFrom(segno);
    }
    else if (Take(bar, Jump::DaCapo)) {
        Replay(signs.firstBar, bar);
    }
    return bar;
}

// Movements

/// The jumps and signs of some bars.
class JumpsOfBars
{
public:
    void Add(const CBarlineChunk& end)
    {
        for (int kind = 0; kind < Jump::KindCount; ++kind)
            found[kind] |= end.HasJump(static_cast<Jump>(kind));
        codaCount += end.HasJump(Jump::Coda) ? 1 : 0;
    }

    bool LeadToCoda() const { return found[Jump::DaCapoAlCoda] || found[Jump::DalSegnoAlCoda] || found[Jump::ToCoda]; }

    /// Whether none leads out of them, nor into them. Some codas have a sign though nothing leads there.
    bool AreWhole(const CSystem& first, bool isCodaUsed) const
    {
        const CBarlineChunk& start = *first.GetStartBarline();
        const bool leadToFine = found[Jump::DaCapoAlFine] || found[Jump::DalSegnoAlFine];
        const bool hasCoda = found[Jump::Coda] || start.HasJump(Jump::Coda);
        const bool leadToSegno = found[Jump::DalSegno] || found[Jump::DalSegnoAlFine] || found[Jump::DalSegnoAlCoda] ||
                                 found[Jump::DaCapoAlSegno];
        // A plain "D.C." leads to the beginning of the piece when that only goes on: behind a repeat, even in another
        // metre, or as a trio in that of its minuet.
        const bool leadsFarther = found[Jump::DaCapo] && !BeginsTune(first) &&
                                  (start.GetKind() == CBarlineChunk::EndRepeat || !BeginsWithMetre(first));
        // Where nothing tells when to leave for the coda, that is in front of the trio.
        const bool followsMinuet = found[Jump::DaCapoAlCoda] && !found[Jump::ToCoda] && codaCount == 1;
        return !leadsFarther && !followsMinuet && (!leadToFine || found[Jump::Fine]) &&
               (!isCodaUsed || LeadToCoda() == hasCoda) &&
               (!leadToSegno || found[Jump::Segno] || start.HasJump(Jump::Segno));
    }

private:
    std::array<bool, Jump::KindCount> found = {};
    int codaCount = 0;
};

/// The first bars of the movements. Each has its own jumps: its "D.C." leads to its own beginning.
std::vector<int> FindMovements(const CSystemManager& bars)
{
    std::vector<int> starts;
    std::vector<bool> isCodaUsed; // by what leads there from the bar or one before it
    JumpsOfBars jumps;
    for (const auto& bar : bars.GetSystems()) {
        jumps.Add(*bar->GetEndBarline());
        isCodaUsed.push_back(jumps.LeadToCoda());
    }
    jumps = {};
    for (int bar = bars.GetSystemCount() - 1; bar > 0; --bar) {
        const CSystem& first = *bars.GetSystem(bar);
        jumps.Add(*first.GetEndBarline());
        if (MayBeginMovement(first) && jumps.AreWhole(first, isCodaUsed[bar - 1] || jumps.LeadToCoda())) {
            starts.push_back(bar);
            jumps = {};
        }
    }
    starts.push_back(0);
    return {starts.rbegin(), starts.rend()};
}

} // namespace

/// Nobody writes a metre again where a song goes on.
bool DividesPieces(const CBarlineChunk& barline)
{
    const CSystem* next = barline.GetFollowingBar();
    return IsFinal(barline) && barline.GetPrecedingBar() != nullptr && next != nullptr &&
           (BeginsWithMetre(*next) || next->BeginsTimeSignature() ||
            (!BelongsToEnding(barline) && !StandsInRepeat(barline)));
}

bool DividesRepeats(const CBarlineChunk& barline)
{
    return barline.GetStartingEndings() == 0 &&
           (EndsEnding(barline) || ClosesRepeat(barline) || barline.OpensRepeat() || DividesPieces(barline));
}

bool IsRepeatedFrom(const CSystem& bar) { return LeadsToRepeat(bar, false); }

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

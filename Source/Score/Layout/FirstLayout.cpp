// The first layout of a part, across the page: the size of the staves, the lines, and the widths of the bars.

#include "Score/Layout/FirstLayout.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/BarSprings.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/LineBreaker.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SymbolHeights.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <utility>

namespace vx {

namespace {

// In staff spaces
constexpr int RoomOfStaff = 11; // with the spaces around it

constexpr int32_t SmallestStaffSpace = 240;
constexpr int PercentOfEnsemble = 85; // of the usual staff, for the staves of a score with four or more
constexpr int PercentOfTrio = 93;
constexpr int TablaturePercent = 140; // of the other staves' space: a fret number is higher than a head

constexpr int32_t ReadableHeight = 15; // of words that are sung, in 96ths of an inch: 11 points

/// How large staves and words are on narrow paper, which is held nearer to the eye.
double FindSizeForPaper(const PageFormat& page)
{
    constexpr double UsualWidth = 6.5 * UnitsPerInch; // of the lines; those of A4 and Letter are a little wider
    constexpr double Smallest = 0.6;
    return std::clamp(std::sqrt(page.GetContentWidth() / UsualWidth), Smallest, 1.0);
}

bool HasLyrics(const CSystem& bar)
{
    for (const auto& measure : bar.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            if (!event->GetLyrics().empty())
                return true;
        }
    }
    return false;
}

/// Returns whether somebody sings: the words must be read from a music stand.
bool HasLyrics(const CPart& part)
{
    const auto& bars = part.GetSystemManager().GetSystems();
    return std::any_of(bars.begin(), bars.end(), [](const auto& bar) { return HasLyrics(*bar); });
}

/// Words are made large enough for that.
void EnlargeLyrics(CScore& score, double size)
{
    FontDescription& font = score.textStyles.styles[CETextStyleMgr::LyricStyle].font;
    font.height = std::min(font.height, -static_cast<int32_t>(std::lround(ReadableHeight * size)));
}

/// A system of many staves gets smaller ones, so that it fits on the page.
void ChooseStaffSize(CPart& part, double factor)
{
    const CSystemManager& manager = part.GetSystemManager();
    const PageFormat page = part.pageSetup.GetPageFormat(0);
    const int32_t height = page.height - page.topMargin - page.bottomMargin;
    const auto shown =
        static_cast<int>(std::count_if(manager.GetStaves().begin(), manager.GetStaves().end(),
                                       [](const auto& staff) { return staff->GetFirstVisibleMeasure() != nullptr; }));
    // The staves of a song are as large as if it had one less.
    const int counted = shown - (HasLyrics(part) ? 1 : 0);
    const int32_t usual = CMeasure::DefaultLineSpacing *
                          (counted > 3    ? PercentOfEnsemble
                           : counted == 3 ? PercentOfTrio
                                          : 100) /
                          100;
    const int32_t fitting = std::clamp(height / (std::max(shown, 1) * RoomOfStaff), SmallestStaffSpace, usual);
    const int32_t space = std::max(static_cast<int32_t>(fitting * factor * FindSizeForPaper(page)), SmallestStaffSpace);
    for (const auto& staff : manager.GetStaves()) {
        for (CMeasure* measure : staff->GetMeasures())
            measure->SetParam(CMeasure::LineSpacing, staff->IsTablature() ? space * TablaturePercent / 100 : space);
    }
}

// Rests

/// Returns whether the other chunk stands above or below where the rest begins, or spans that with its beam.
bool StandsAtRest(const CDurationChunk& other, const CDurationChunk& rest)
{
    const int32_t start = rest.GetStartTime();
    return other.GetStartTime() == start || (other.HasBeam() && other.GetStartTime() < start);
}

/// What the other voices show while a rest lasts, as note positions.
struct OtherVoices
{
    int32_t highest = 0;
    int32_t lowest = INT32_MAX;
    bool haveRests = false;

    bool ShowNothing() const { return lowest == INT32_MAX; }
};

/// Returns what a chord takes of its own staff that has notes on another one, too: all on that side.
Extent ExtentOnOwnStaff(const CDurationChunk& chord)
{
    constexpr int32_t Highest = HeightAt(20), Lowest = HeightAt(-12);
    const int32_t top = chord.GetTopNotePosition(), bottom = chord.GetBottomNotePosition();
    return {StaffFlagOf(top) == PositionOnOwnStaff ? (top + 1) * HeightOfStep : Highest,
            StaffFlagOf(bottom) == PositionOnOwnStaff ? (bottom - 1) * HeightOfStep : Lowest};
}

/// With the room of the slurs that begin or end there.
Extent ExtentAtRest(const CDurationChunk& chord, const SymbolSides& sides)
{
    constexpr int32_t RoomOfSlur = Steps(2);
    if (!chord.IsAllOnOwnStaff())
        return ExtentOnOwnStaff(chord);
    Extent extent = {chord.GetTop(), chord.GetBottom()};
    for (const CLongChunkData* spanner : chord.GetSpanners(tags::Slur)) {
        const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
        const CVerticalEventChunk& event = *chord.GetVerticalEvent();
        if (slur.IsHidden() || !(slur.IsStartStemEvent(event) || slur.IsEndStemEvent(event)))
            continue;
        if (SlurLiesBelow(slur, sides))
            extent.bottom = chord.GetBottom() - RoomOfSlur;
        else
            extent.top = chord.GetTop() + RoomOfSlur;
    }
    return extent;
}

/// What does not stand at the rest only takes its half of the staff.
OtherVoices FindOtherVoices(const CDurationChunk& rest, const std::vector<CVerticalEventChunk*>& events,
                            const SymbolSides& sides)
{
    OtherVoices found;
    const auto overlaps = [&](const CDurationChunk& other) {
        return other.GetStartTime() < rest.GetStartTime() + rest.GetLength(true) &&
               rest.GetStartTime() < other.GetStartTime() + other.GetLength(true);
    };
    ForEachGuest(*rest.GetMeasure(), [&](const CDurationChunk& guest, Extent extent) {
        if (overlaps(guest) && StandsAtRest(guest, rest)) {
            found.highest = std::max(found.highest, extent.top / HeightOfStep);
            found.lowest = std::min(found.lowest, extent.bottom / HeightOfStep);
        }
    });
    for (const CVerticalEventChunk* event : events) {
        for (const CDurationChunk* other : event->CollectVoices()) {
            if (!overlaps(*other) || other->GetVoice() == rest.GetVoice() || other->IsHidden() ||
                other->IsAllOnStaffAbove() || other->IsAllOnStaffBelow())
                continue;
            // Stems count as well: under the beam of another voice there is no room.
            const bool hasNotesHere = other->tag != tags::Rest && StandsAtRest(*other, rest);
            const Extent taken = hasNotesHere ? ExtentAtRest(*other, sides) : Extent{HeightAt(2), HeightAt(6)};
            found.highest = std::max(found.highest, taken.top / HeightOfStep);
            found.lowest = std::min(found.lowest, taken.bottom / HeightOfStep);
            found.haveRests |= other->tag == tags::Rest;
        }
    }
    return found;
}

/// Rests of the first and the third voice go up, those of the others down, by whole spaces. One that would end up far
/// from the staff goes to the other side, when that is nearer and has no rest yet.
int32_t FindPositionOfRest(const CDurationChunk& rest, const OtherVoices& others)
{
    constexpr int32_t Far = 6;                                                  // steps more than on the other side
    const int32_t clearance = rest.GetDurationCode() <= duration::Half ? 3 : 5; // steps from its middle
    const int32_t above = std::max(NotePositionAt(6), (others.highest + clearance + 1) & ~1);
    const int32_t below = std::min(NotePositionAt(2), (others.lowest - clearance) & ~1);
    const int32_t fartherBelow = (NotePositionAt(4) - below) - (above - NotePositionAt(4));
    const bool goesUp = rest.GetVoice() % 2 == 0;
    const bool isFar = (goesUp ? -fartherBelow : fartherBelow) > Far;
    return goesUp != (isFar && !others.haveRests) ? above : below;
}

void PlaceRests(const CMeasure& measure, const SymbolSides& sides)
{
    if (measure.CountUsedVoices() < 2)
        return;
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    for (const CVerticalEventChunk* event : events) {
        for (CDurationChunk* chunk : event->CollectVoices()) {
            if (chunk->tag != tags::Rest || chunk->IsHidden())
                continue;
            const OtherVoices others = FindOtherVoices(*chunk, events, sides);
            if (!others.ShowNothing())
                static_cast<CRestChunk*>(chunk)->SetPitch(FindPositionOfRest(*chunk, others));
        }
    }
}

// Beams

/// Returns whether a beam under these notes would cover the head of a lower voice.
bool CoversLowerVoice(const CBeamChunkData& beam)
{
    constexpr int32_t ReachOfBeam = 8; // steps from the notes
    if (!beam.IsStemDown() || beam.IsGrace() || beam.IsOnTablature())
        return false;
    const std::vector<CDurationChunk*>& stems = beam.GetStems();
    return std::any_of(stems.begin(), stems.end(), [](const CDurationChunk* stem) {
        const std::vector<CDurationChunk*> voices = stem->GetVerticalEvent()->CollectVoices();
        return std::any_of(voices.begin(), voices.end(), [&](const CDurationChunk* other) {
            const int32_t distance = stem->GetBottomNotePosition() - other->GetTopNotePosition();
            return other != stem && other->HoldsNotes() && !other->IsHidden() && stem->IsAllOnOwnStaff() &&
                   other->IsAllOnOwnStaff() && other->IsStemDown() && distance > 0 && distance <= ReachOfBeam;
        });
    });
}

void TurnBeamsAwayFromLowerVoices(CEditTransaction& transaction, const CStaff& staff)
{
    for (const auto& spanner : staff.GetSpanners()) {
        auto* beam = dynamic_cast<CBeamChunkData*>(spanner.get());
        if (beam != nullptr && CoversLowerVoice(*beam))
            beam->FlipWithUndo(transaction);
    }
}

// Lines

/// Gives the bars such widths that the pagination breaks them into lines that are about equally full.
class LineFiller
{
public:
    LineFiller(CEditTransaction& transaction, const std::vector<CSystem*>& music, const PageFormat& page,
               Density density = Density::Usual)
        : transaction(transaction), lineWidth(page.GetContentWidth())
    {
        for (CSystem* bar : music)
            bars.push_back({bar, FindNaturalSprings(*bar), 0, RoomAtStart(*bar, false), RoomAtStart(*bar, true)});
        crowding = FindCrowding(1);
        double pull = FindComfortablePull();
        if (density == Density::Present)
            pull = std::min(pull, FindPresentPull());
        for (Bar& bar : bars)
            bar.notes = static_cast<int64_t>(bar.springs.FindWidth(pull)) + 1;
    }

    /// With barsPerLine above 0 each line has so many bars. Else each passage, which ends at a forced break, takes as
    /// many lines as are given for it, or without a number those that it needs.
    void Run(size_t barsPerLine, const std::vector<size_t>& lineCounts)
    {
        size_t passage = 0;
        for (size_t first = 0, end = 0; first < bars.size(); first = end, ++passage) {
            do
                ++end;
            while (end < bars.size() && !bars[end].bar->HasForcedBreak());
            for (; barsPerLine > 0 && first < end; first += barsPerLine)
                FillLine(first, std::min(first + barsPerLine, end), lineWidth);
            if (barsPerLine == 0) {
                if (!keepsLines)
                    DropUnfitLines(first, end);
                const bool isOnlyLine =
                    end - first == bars.size() && MakeBreaker(first, end).Fill(lineWidth).size() == 1;
                const size_t lineCount = passage < lineCounts.size() ? lineCounts[passage] : 0;
                isOnlyLine ? FillOnlyLine() : FillPassage(first, end, lineCount);
            }
        }
    }

    /// Returns the ends of the lines when all bars that may begin one do so.
    std::vector<size_t> FindLinesOfFile() const
    {
        std::vector<size_t> ends;
        for (size_t i = 1; i <= bars.size(); ++i) {
            if (i == bars.size() || !bars[i].bar->HasNoBreak())
                ends.push_back(i);
        }
        return ends;
    }

    /// Returns false when these lines would be too full, or nearly empty.
    bool KeepLinesOfFile()
    {
        constexpr double LeastShare = 0.4;
        const std::vector<size_t> ends = FindLinesOfFile();
        keepsLines = FindFullness(ends) <= 1;
        size_t first = 0;
        for (const size_t end : ends) {
            const bool mayBeShort = end == bars.size() || BeginsMovement(*bars[end].bar);
            keepsLines &= mayBeShort || GetShareOfLine(first, end) >= LeastShare;
            first = end;
        }
        return keepsLines;
    }

    /// Returns whether equal notes would stand more evenly in lines with fewer bars.
    bool IsCrowded() const
    {
        constexpr double Usual = 1.25;
        return crowding > Usual;
    }

    /// Returns the ends of the lines into which they break when they had so many before. They keep these as long as
    /// their notes need not stand much closer.
    std::vector<size_t> BreakAnew(size_t linesBefore) const
    {
        const size_t usual = MakeBreaker(0, bars.size()).Fill(lineWidth + Unnoticed).size();
        return ShareOut(0, bars.size(), std::min(linesBefore, usual));
    }

    /// Returns which part of its line the emptiest one takes.
    double FindLeastFullness(const std::vector<size_t>& ends) const
    {
        double fullness = 1;
        size_t first = 0;
        for (const size_t end : ends) {
            fullness = std::min(fullness, GetShareOfLine(first, end));
            first = end;
        }
        return fullness;
    }

    void FillLines(const std::vector<size_t>& ends)
    {
        const bool isWholePart = bars.size() == static_cast<size_t>(bars.front().bar->GetManager().GetSystemCount());
        if (isWholePart && ends.size() == 1)
            return FillOnlyLine();
        size_t first = 0;
        for (const size_t end : ends)
            FillLine(std::exchange(first, end), end, lineWidth);
    }

    /// Returns whether the bars of a line, but for an edited one, have such widths as it gives them. Those that are all
    /// equal have been chosen.
    bool HasFilledLineBut(const CSystem& edited) const
    {
        constexpr double Rounding = 0.02; // of the line
        const std::vector<double> starts = FindStarts(0, bars.size());
        std::vector<const BarSprings*> others;
        double room = 0;
        bool areEqual = bars.size() > 1;
        for (size_t i = 0; i < bars.size(); ++i) {
            areEqual &= bars[i].bar->GetNominalWidth() == bars[0].bar->GetNominalWidth();
            if (bars[i].bar == &edited)
                continue;
            others.push_back(&bars[i].springs);
            room += bars[i].bar->GetNominalWidth() - starts[i];
        }
        const double pull = FindCommonPull(others, room);
        return !areEqual && std::all_of(bars.begin(), bars.end(), [&](const Bar& bar) {
            const double width = starts[&bar - bars.data()] + bar.springs.FindWidth(pull);
            return bar.bar == &edited ||
                   std::abs(width - bar.bar->GetNominalWidth()) <= Rounding * static_cast<double>(lineWidth);
        });
    }

    /// Returns which part of its line the fullest one takes, when its notes stand as near as they may. Given are the
    /// ends of the lines, counted from the first bar.
    double FindFullness(const std::vector<size_t>& ends, size_t start = 0) const
    {
        constexpr double LeastPull = 0.5;
        double fullness = 0;
        size_t first = start;
        for (const size_t end : ends) {
            auto needed = static_cast<double>(IndentOf(first) + bars[first].startOfLine - bars[first].start);
            for (; first < start + end; ++first)
                needed += static_cast<double>(bars[first].start) + bars[first].springs.FindWidth(LeastPull);
            fullness = std::max(fullness, needed / static_cast<double>(lineWidth));
        }
        return fullness;
    }

    /// Returns how many times a line would have to be as wide for the words of each bar; 1 when all fit.
    double FindExcessOfWords() const
    {
        constexpr double LeastPull = 0.4;
        double excess = 1;
        for (const Bar& bar : bars) {
            const double room = static_cast<double>(lineWidth - bar.startOfLine);
            if (bar.springs.FindWidth(LeastPull) > room &&
                FindNaturalSprings(*bar.bar, false).FindWidth(LeastPull) < room)
                excess = std::max(excess, bar.springs.FindWidth(LeastPull) / room);
        }
        return excess;
    }

    size_t CountNeededLines() const { return MakeBreaker(0, bars.size()).Fill(lineWidth).size(); }

    /// Returns how many of the lines, and of the widths of their bars, are such as it gives them.
    size_t CountFilled(const std::vector<size_t>& ends) const
    {
        constexpr double MostSpareLines = 1.3; // See PageFiller.
        constexpr double Rounding = 0.02;      // of the line
        if (static_cast<double>(ends.size()) > MostSpareLines * static_cast<double>(CountNeededLines()) + 1)
            return 0;
        size_t count = 0;
        size_t first = 0;
        for (const size_t end : ends) {
            const std::vector<double> widths = FindWidths(first, end, lineWidth);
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

private:
    static constexpr int32_t Unnoticed = CMeasure::DefaultLineSpacing / 3; ///< Nobody sees that a line lacks this.

    struct Bar
    {
        CSystem* bar;
        BarSprings springs;
        int64_t notes; ///< The width that they ask for.
        int64_t start; ///< The room of its signatures.
        int64_t startOfLine;
    };

    /// Returns which part of a line these bars take, or more than 1.
    double GetShareOfLine(size_t first, size_t end) const
    {
        int64_t needed = IndentOf(first) + bars[first].startOfLine - bars[first].start;
        for (size_t i = first; i < end; ++i)
            needed += bars[i].start + bars[i].notes;
        return static_cast<double>(needed) / static_cast<double>(lineWidth);
    }

    /// Returns how many times the room that the notes need for themselves they get because of their syllables and
    /// signs.
    double FindCrowding(double pull) const
    {
        double wanted = 1;
        double needed = 1;
        for (const Bar& bar : bars) {
            wanted += bar.springs.FindWidthWithoutDemands(pull);
            needed += bar.springs.FindWidth(pull);
        }
        return needed / wanted;
    }

    /// Long syllables would tear equal notes apart: the more of them there are, the further apart all notes stand.
    double FindComfortablePull() const
    {
        constexpr double MostCrowding = 1.4;
        constexpr double Step = 0.05;
        constexpr double Strongest = 2;
        double pull = 1;
        for (double now = crowding; pull < Strongest && now > MostCrowding; now = FindCrowding(pull))
            pull += Step;
        return pull;
    }

    double FindPresentPull() const
    {
        double room = 0;
        for (const Bar& bar : bars)
            room += bar.bar->GetNominalWidth() - (OpensLine(*bar.bar) ? bar.startOfLine : bar.start);
        return FindCommonPull(SpringsOf(0, bars.size()), std::max(room, 1.0));
    }

    static int64_t RoomAtStart(const CSystem& bar, bool opensLine)
    {
        const double spacesOfRepeat = !bar.GetStartBarline()->OpensRepeat() ? 0 : opensLine ? 3 : 1.5;
        int64_t widest = 0;
        for (const auto& measure : bar.GetMeasures()) {
            const int32_t unit = measure->GetParam(CMeasure::LineSpacing);
            const int32_t time = bar.BeginsTimeSignature() ? bar.GetTimeSignature()->GetWidth(unit) : 0;
            widest = std::max<int64_t>(widest, (opensLine ? unit * 3 / 4 : unit / 2) +
                                                   measure->GetStartClefWidth(unit, opensLine) +
                                                   measure->GetKeySignatureWidth(unit, opensLine) + time +
                                                   static_cast<int64_t>(spacesOfRepeat * unit));
        }
        return widest;
    }

    /// For the signatures that announce the next line.
    static int64_t RoomAtEndOfLine(const CSystem& bar)
    {
        const CTimeSignatureChunk* metre = bar.GetCourtesyTimeSignature();
        int64_t widest = 0;
        for (const auto& measure : bar.GetMeasures()) {
            const int32_t unit = measure->GetParam(CMeasure::LineSpacing);
            const CKeySignatureChunk* key = measure->GetCourtesyKeySignature();
            if (metre != nullptr || key != nullptr)
                widest = std::max<int64_t>(widest, GapBeforeAnnouncement(unit, key != nullptr) +
                                                       (metre != nullptr ? metre->GetWidth(unit) : 0) +
                                                       (key != nullptr ? key->GetWidth(unit, false) : 0));
        }
        return widest;
    }

    int64_t IndentOf(size_t first) const { return bars[first].bar->GetParam(CSystem::LeftIndent); }

    /// A file may keep more bars on one line than ours hold, and their words would run into each other. Then its lines
    /// are dropped.
    void DropUnfitLines(size_t first, size_t end)
    {
        constexpr double LeastPull = 0.5; // Notes may stand a little closer than usual.
        double needed = 0;
        bool overflows = false;
        for (size_t i = first; i < end; ++i) {
            const bool opensLine = i == first || !bars[i].bar->HasNoBreak();
            needed = opensLine ? static_cast<double>(IndentOf(i) + bars[i].startOfLine)
                               : needed + static_cast<double>(bars[i].start);
            needed += bars[i].springs.FindWidth(LeastPull);
            overflows |= !opensLine && needed > static_cast<double>(lineWidth);
        }
        for (size_t i = first + 1; overflows && i < end; ++i) {
            if (bars[i].bar->HasNoBreak())
                bars[i].bar->GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam,
                                                                 CBarlineChunk::DefaultBreak);
        }
    }

    LineBreaker MakeBreaker(size_t first, size_t end) const
    {
        std::vector<LineBreaker::Bar> passage;
        for (size_t i = first; i < end; ++i) {
            const bool isBound = bars[i].bar->HasNoBreak();
            passage.push_back({bars[i].start + bars[i].notes, IndentOf(i) + bars[i].startOfLine - bars[i].start,
                               isBound, keepsLines && !isBound});
        }
        if (!keepsLines)
            OpenLinesForChoirs(first, passage);
        return LineBreaker(std::move(passage));
    }

    /// Where a choir enters, its staves would stand empty at the beginning of the line if that began earlier. There
    /// must be enough music for full lines on both sides.
    void OpenLinesForChoirs(size_t first, std::vector<LineBreaker::Bar>& passage) const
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

    /// Returns whether half of the staves that the bar shows are hidden in the one before it.
    static bool BringsMostStaves(const CSystem& bar)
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

    /// Returns the ends of the lines, counted from the first bar. For fewer lines than they need the notes stand a
    /// little closer, but no more than that, and not where words would touch.
    std::vector<size_t> ShareOut(size_t first, size_t end, size_t wantedLines) const
    {
        constexpr double LittleCloser = 1.08;
        const LineBreaker breaker = MakeBreaker(first, end);
        if (wantedLines > 0 && wantedLines < breaker.Fill(lineWidth + Unnoticed).size()) {
            std::vector<size_t> ends = breaker.Share(wantedLines, static_cast<int64_t>(lineWidth * LittleCloser));
            if (FindFullness(ends, first) <= 1)
                return ends;
        }
        return breaker.Share(wantedLines, lineWidth + Unnoticed);
    }

    void FillPassage(size_t first, size_t end, size_t wantedLines)
    {
        size_t start = first;
        for (const size_t lineEnd : ShareOut(first, end, wantedLines))
            FillLine(std::exchange(start, first + lineEnd), first + lineEnd, lineWidth);
    }

    /// A few notes are not stretched over the whole page.
    void FillOnlyLine()
    {
        constexpr double Comfortable = 1.4; // times the room that the notes need
        int64_t width = IndentOf(0) + bars.front().startOfLine - bars.front().start;
        for (const Bar& bar : bars)
            width += bar.start + static_cast<int64_t>(bar.notes * Comfortable);
        width = std::min(width, lineWidth);
        bars.front().bar->SetParamWithUndo(transaction, CSystem::RightIndent, static_cast<int32_t>(lineWidth - width));
        FillLine(0, bars.size(), width);
    }

    /// The notes of all bars are pulled apart alike.
    void FillLine(size_t first, size_t end, int64_t width)
    {
        ShrinkToFit(first, end, FindRoomForNotes(first, end, width));
        const std::vector<double> widths = FindWidths(first, end, width);
        for (size_t i = first; i < end; ++i)
            bars[i].bar->ResizeWithUndo(transaction, static_cast<int32_t>(widths[i - first]));
    }

    /// Returns what the signatures of each bar take in such a line.
    std::vector<double> FindStarts(size_t first, size_t end) const
    {
        std::vector<double> starts;
        for (size_t i = first; i < end; ++i)
            starts.push_back(static_cast<double>(i == first ? bars[i].startOfLine : bars[i].start));
        starts.back() += static_cast<double>(RoomAtEndOfLine(*bars[end - 1].bar));
        return starts;
    }

    double FindRoomForNotes(size_t first, size_t end, int64_t width) const
    {
        const std::vector<double> starts = FindStarts(first, end);
        return std::max(
            std::accumulate(starts.begin(), starts.end(), static_cast<double>(width - IndentOf(first)), std::minus<>()),
            1.0);
    }

    std::vector<double> FindWidths(size_t first, size_t end, int64_t width) const
    {
        const double room = FindRoomForNotes(first, end, width);
        const double pull = FindCommonPull(SpringsOf(first, end), room);
        double sum = 0;
        for (size_t i = first; i < end; ++i)
            sum += bars[i].springs.FindWidth(pull);
        std::vector<double> widths = FindStarts(first, end);
        for (size_t i = first; i < end; ++i)
            widths[i - first] += bars[i].springs.FindWidth(pull) * room / sum;
        return widths;
    }

    std::vector<const BarSprings*> SpringsOf(size_t first, size_t end) const
    {
        std::vector<const BarSprings*> springs;
        for (size_t i = first; i < end; ++i)
            springs.push_back(&bars[i].springs);
        return springs;
    }

    /// A bar that needs more than a whole line, as a cadenza may, gets smaller staves, so that no sign stands on
    /// another. Words keep their size.
    void ShrinkToFit(size_t first, size_t end, double room)
    {
        constexpr double LeastPull = 0.4;
        double needed = 0;
        for (size_t i = first; i < end; ++i)
            needed += bars[i].springs.FindWidth(LeastPull);
        if (needed <= room) // as in nearly all lines, even with the words
            return;
        needed = 0;
        for (size_t i = first; i < end; ++i)
            needed += FindNaturalSprings(*bars[i].bar, false).FindWidth(LeastPull);
        if (needed <= room)
            return;
        for (size_t i = first; i < end; ++i) {
            for (const auto& measure : bars[i].bar->GetMeasures()) {
                const auto space = static_cast<int32_t>(measure->GetParam(CMeasure::LineSpacing) * room / needed);
                measure->SetParam(CMeasure::LineSpacing, std::max(space, SmallestStaffSpace));
            }
            bars[i].springs = FindNaturalSprings(*bars[i].bar);
        }
    }

    CEditTransaction& transaction;
    const int64_t lineWidth;
    std::vector<Bar> bars;
    double crowding = 1; ///< with the notes as far apart as usual
    bool keepsLines = false;
};

/// A hairpin that leads to the first note of a line ends with the line before: the rest would be a stub.
void EndHairpinsBeforeLines(CEditTransaction& transaction, const CPart& part)
{
    std::vector<CMeasureChunk*> ends;
    for (const SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines()) {
            const CMeasure& measure = staffLine->FirstMeasure();
            const CVerticalEventChunk* firstNote = measure.GetNextVerticalEvent(nullptr);
            for (const auto& chunk : measure.GetChunks()) {
                const auto* end = dynamic_cast<const CLongChunkEnd*>(chunk.get());
                if (end == nullptr || !end->IsEndMarker() || end->GetData() == nullptr ||
                    end->GetData()->tag != tags::Hairpin)
                    continue;
                const CLongChunkEnd* start = end->GetData()->GetStartMarker();
                const bool comesFromBefore = start != nullptr && start->GetMeasure() != &measure;
                const bool endsAtNote =
                    firstNote != nullptr && (end->GetPosition() <= firstNote->GetPosition() ||
                                             measure.FindEventOfSign(end->GetPosition()) == firstNote);
                if (comesFromBefore && endsAtNote)
                    ends.push_back(chunk.get());
            }
        }
    }
    for (CMeasureChunk* end : ends)
        end->MoveToMeasure(transaction, *end->GetMeasure()->GetPrevSystemMeasure(), MeasureWidth - 1);
}

// Pages

/// Returns how much of the height that it needs the fullest line gets on its page: 1 when all have enough.
double FindTightestFit(const CPart& part)
{
    double fit = 1;
    for (const SystemLine* line : part.CollectLines()) {
        int32_t lacking = 0;
        for (const auto& staffLine : line->GetStaffLines()) {
            const CMeasure& measure = staffLine->FirstMeasure();
            lacking += measure.GetParam(CMeasure::SpaceAbove) + measure.GetParam(CMeasure::SpaceBelow) -
                       staffLine->GetSpaceAbove() - staffLine->GetSpaceBelow();
        }
        fit = std::min(fit, static_cast<double>(line->GetHeight()) / (line->GetHeight() + std::max(lacking, 0)));
    }
    return fit;
}

/// The pages of a file may hold more than ours do. Then each would be followed by one that is nearly empty, so such a
/// file's page breaks are dropped. Returns whether any were.
bool DropUnfitPageBreaks(CEditTransaction& transaction, const CPart& part)
{
    const bool overflows = std::any_of(part.GetPages().begin() + 1, part.GetPages().end(), [](const auto& page) {
        return !page->GetLines().front()->FirstBar().HasForcedBreak() && EndsWithinMovement(*page);
    });
    if (overflows)
        DropPageBreaks(transaction, part);
    return overflows;
}

/// Where a page holds few lines and nearly another one, its staves would stand far apart. Returns how much smaller they
/// have to be for that line on most pages; 1 where none is near.
double FindFactorForAnotherLine(const CPart& part)
{
    constexpr double Smallest[] = {1, 0.86, 0.86, 0.88}; // by the number of lines
    const size_t mostLines = HasLyrics(part) ? 2 : 3;    // Singers read from afar.
    struct Fit
    {
        double factor;
        size_t lineCount;
    };
    std::vector<Fit> fits;
    for (const auto& page : part.GetPages()) {
        const ScorePage* next = page->NextPage();
        if (next == nullptr || next->GetLines().empty() || next->GetLines().front()->FirstBar().HasForcedBreak())
            continue;
        const double room = page->GetContentHeight() - page->GetHeaderHeight();
        const double needed = page->GetUsedHeight() + next->GetLines().front()->GetHeight();
        const size_t lineCount = page->GetLines().size();
        fits.push_back({lineCount <= mostLines ? room / needed : 1, lineCount});
    }
    if (fits.empty())
        return 1;
    std::sort(fits.begin(), fits.end(), [](const Fit& a, const Fit& b) { return a.factor < b.factor; });
    const auto [factor, lineCount] = fits[fits.size() / 4];
    return factor >= 1 || factor < Smallest[lineCount] ? 1 : factor;
}

/// How the music between two forced breaks stands on its pages.
struct Passage
{
    size_t barCount = 0;
    size_t lineCount = 0;
    size_t pageCount = 0;
    size_t spareLines = 0;  ///< how many more would fit on its last page
    bool endsAlone = false; ///< The player turns to its last page for a single line, though the others hold several.
};

std::vector<Passage> FindPassages(const CPart& part)
{
    std::vector<Passage> passages;
    Passage passage;
    int32_t tallest = 1;
    size_t mostLines = 0; // of a page
    for (const auto& page : part.GetPages()) {
        if (page->GetLines().empty())
            continue;
        for (const auto& line : page->GetLines()) {
            tallest = std::max(tallest, line->GetHeight());
            passage.barCount += line->GetColumns().size();
        }
        ++passage.pageCount;
        passage.lineCount += page->GetLines().size();
        mostLines = std::max(mostLines, page->GetLines().size());
        const CSystem* next = page->GetLines().back()->LastBar().GetNextSystem();
        if (next != nullptr && !next->HasForcedBreak())
            continue;
        const int32_t room = page->GetContentHeight() - page->GetHeaderHeight() - page->GetUsedHeight();
        passage.spareLines = static_cast<size_t>(std::max(room, 0) / std::exchange(tallest, 1));
        passage.endsAlone = std::exchange(mostLines, 0) > 1 && page->GetLines().size() == 1;
        passages.push_back(std::exchange(passage, {}));
    }
    return passages;
}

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

Gaps ShareFreeHeight(const ScorePage& page)
{
    constexpr int32_t WidestLineGap = 16 * CMeasure::DefaultLineSpacing;
    constexpr int32_t WidestStaffGap = 6 * CMeasure::DefaultLineSpacing;
    constexpr double ShareOfStaves = 0.4; // of the gap between two lines
    const auto lineGaps = static_cast<int32_t>(page.GetLines().size()) - 1;
    double staffGaps = 0;
    for (const auto& line : page.GetLines()) {
        for (size_t i = 1; i < line->GetStaffLines().size(); ++i)
            staffGaps += Gaps::FindShare(*line->GetStaffLines()[i - 1], *line->GetStaffLines()[i]);
    }
    const int32_t room = std::max(page.GetContentHeight() - page.GetHeaderHeight() - page.GetUsedHeight(), 0);
    const double gaps = lineGaps + ShareOfStaves * staffGaps;
    if (gaps <= 0)
        return {0, 0};
    const int32_t betweenStaves = std::min(static_cast<int32_t>(room / gaps * ShareOfStaves), WidestStaffGap);
    const auto betweenLines = static_cast<int32_t>((room - staffGaps * betweenStaves) / std::max(lineGaps, 1));
    return {std::min(betweenLines, WidestLineGap), betweenStaves};
}

void WidenGaps(const ScorePage& page, Gaps gaps)
{
    for (const auto& line : page.GetLines()) {
        if (!line->IsFirstOnPage())
            line->FirstBar().SetParam(CSystem::TopOffset, line->GetSpaceBeforeLine() + gaps.betweenLines);
        const auto& staffLines = line->GetStaffLines();
        for (size_t i = 1; i < staffLines.size(); ++i) {
            const double share = Gaps::FindShare(*staffLines[i - 1], *staffLines[i]);
            const int32_t space = staffLines[i]->GetSpaceAbove() + static_cast<int32_t>(share * gaps.betweenStaves);
            for (CMeasure* measure : staffLines[i]->GetMeasures())
                measure->SetParam(CMeasure::SpaceAbove, space);
        }
    }
}

/// Where the words of a bar need more than a whole line, all words get smaller. Returns how much smaller, because the
/// staves follow them.
double FitWordsToLine(CEditTransaction& transaction, CPart& part)
{
    constexpr double Smallest = 0.5;
    std::vector<CSystem*> bars;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (HasLyrics(*bar))
            bars.push_back(bar.get());
    }
    const double excess = LineFiller(transaction, bars, part.pageSetup.GetPageFormat(0)).FindExcessOfWords();
    const double factor = std::clamp(1 / excess, Smallest, 1.0);
    int32_t& height = part.GetScore()->textStyles.styles[CETextStyleMgr::LyricStyle].font.height;
    height = static_cast<int32_t>(height * factor);
    return factor;
}

/// Finds the size of the staves and the lines with which the music fills its pages.
class PageFiller
{
public:
    PageFiller(CEditTransaction& transaction, CPart& part, const SymbolSides& sides, int barsPerLine,
               double staffFactor)
        : transaction(transaction), part(part), sides(sides),
          barsPerLine(static_cast<size_t>(std::max(barsPerLine, 0))), hasLinesOfFile(barsPerLine == LinesOfFile),
          staffFactor(staffFactor)
    {
        for (const auto& bar : part.GetSystemManager().GetSystems())
            bars.push_back(bar.get());
    }

    void Run()
    {
        if (hasLinesOfFile)
            ShrinkStavesForLinesOfFile();
        LayOut({});
        ShrinkStavesOfCrowdedLines();
        const size_t pageCount = part.GetPages().size();
        ShrinkStavesForAnotherLine();
        // Where words tear the notes apart, the room on the last page goes into more lines.
        if (isCrowded && part.GetPages().size() == pageCount) {
            TryLineCounts([](const Passage& passage) {
                return passage.lineCount + std::min(passage.spareLines, passage.lineCount / 4);
            });
        }
        // Nobody wants to turn the page for a single line: the others take its bars in, or else it gets company.
        GiveLastLinesCompany();
    }

    /// For music that has been edited: the signs keep their places at the notes.
    void RunOnLastLines()
    {
        isEdited = true;
        for (const CSystem* bar : bars)
            spacedRooms.push_back(bar->GetMeasure(0)->GetContentWidth());
        GiveLastLinesCompany();
    }

private:
    void GiveLastLinesCompany()
    {
        TryLineCounts([](const Passage& passage) { return passage.lineCount - (passage.endsAlone ? 1 : 0); });
        TryLineCounts([](const Passage& passage) { return passage.lineCount + (passage.endsAlone ? 1 : 0); });
        // Emptier lines may be lower, so that one more fits on the page before.
        TryLineCounts([](const Passage& passage) { return passage.lineCount + (passage.endsAlone ? 2 : 0); });
    }

    void LayOut(const std::vector<size_t>& lineCounts)
    {
        {
            const CSystemManager::UpdatePause pause(part.GetSystemManager());
            LineFiller filler(transaction, bars, part.pageSetup.GetPageFormat(0));
            isCrowded = barsPerLine == 0 && filler.IsCrowded();
            hasLinesOfFile = hasLinesOfFile && filler.KeepLinesOfFile();
            filler.Run(barsPerLine, lineCounts);
        }
        PlaceSymbols();
    }

    void PlaceSymbols()
    {
        part.Paginate(false);
        {
            const CSystemManager::UpdatePause pause(part.GetSystemManager());
            for (size_t i = 0; i < bars.size(); ++i) {
                const int32_t room = bars[i]->GetMeasure(0)->GetContentWidth();
                if (!isEdited || std::exchange(spacedRooms[i], room) != room)
                    SpaceNaturally(transaction, *bars[i], isEdited);
            }
        }
        PlaceSymbolHeights(part, sides);
        part.Paginate(false);
    }

    /// Small print has more bars in a line. Words keep their size, so that it may take several attempts.
    void ShrinkStavesForLinesOfFile()
    {
        constexpr double Smallest = 0.8; // of the usual size
        constexpr double Step = 0.97;
        const double usual = staffFactor;
        while (staffFactor >= Smallest * usual) {
            const LineFiller filler(transaction, bars, part.pageSetup.GetPageFormat(0));
            const double fullness = filler.FindFullness(filler.FindLinesOfFile());
            if (fullness <= 1)
                return;
            staffFactor *= std::min(1 / fullness, Step);
            ChooseStaffSize(part, staffFactor);
        }
        staffFactor = usual;
        ChooseStaffSize(part, staffFactor);
    }

    /// A few crowded lines get smaller staves, so that the others need not.
    void ShrinkStavesOfCrowdedLines()
    {
        constexpr double SlightPressure = 0.97;
        constexpr int MostAttempts = 3; // The lines break anew each time.
        for (int attempt = 0; attempt < MostAttempts; ++attempt) {
            const double missing = std::min(FindTightestFit(part) / SlightPressure, 1.0);
            if (!DropUnfitPageBreaks(transaction, part) && missing == 1)
                break;
            staffFactor *= missing;
            ChooseStaffSize(part, staffFactor);
            LayOut({});
        }
    }

    void ShrinkStavesForAnotherLine()
    {
        const double factor = FindFactorForAnotherLine(part);
        if (factor == 1)
            return;
        // Words keep their size. So their lines keep their bars, and the notes stand as evenly as before.
        const auto layOutAnew = [&] { isCrowded ? PlaceSymbols() : LayOut({}); };
        const size_t pageCount = part.GetPages().size();
        ChooseStaffSize(part, staffFactor * factor);
        layOutAnew();
        if (part.GetPages().size() == pageCount) {
            ChooseStaffSize(part, staffFactor);
            layOutAnew();
        }
    }

    /// Gives the passages other numbers of lines. A passage keeps them only when its last line is not alone on a page,
    /// and when it takes no more pages, or with fewer lines even fewer.
    void TryLineCounts(size_t (*findLineCount)(const Passage& passage))
    {
        const std::vector<Passage> before = FindPassages(part);
        std::vector<size_t> lineCounts;
        for (const Passage& passage : before)
            lineCounts.push_back(findLineCount(passage));
        const auto isSame = [](const Passage& passage, size_t count) { return passage.lineCount == count; };
        if (barsPerLine > 0 || std::equal(before.begin(), before.end(), lineCounts.begin(), isSame))
            return;

        std::vector<int32_t> widths;
        for (const CSystem* bar : bars)
            widths.push_back(bar->GetNominalWidth());
        LayOut(lineCounts);
        const std::vector<Passage> after = FindPassages(part);
        bool hasFailed = false;
        for (size_t i = 0, first = 0; i < before.size(); first += before[i++].barCount) {
            const size_t mostPages = before[i].pageCount - (lineCounts[i] < before[i].lineCount ? 1 : 0);
            const bool isWanted = !isEdited || lineCounts[i] != before[i].lineCount;
            if (isWanted && !after[i].endsAlone && after[i].pageCount <= mostPages)
                continue;
            hasFailed = true;
            for (size_t bar = first; bar < first + before[i].barCount; ++bar)
                bars[bar]->ResizeWithUndo(transaction, widths[bar]);
        }
        if (hasFailed)
            PlaceSymbols();
    }

    CEditTransaction& transaction;
    CPart& part;
    const SymbolSides& sides;
    const size_t barsPerLine; ///< 0 for as many as fit
    bool hasLinesOfFile;
    std::vector<CSystem*> bars;
    double staffFactor;
    bool isCrowded = false; ///< because of its words
    bool isEdited = false;
    std::vector<int32_t> spacedRooms; ///< for which the notes of each bar have been spaced, in edited music
};

} // namespace

bool BeginsMovement(const CSystem& bar)
{
    const CBarlineChunk::Kind kind = bar.GetStartBarline()->GetKind();
    return !bar.IsFirstInPart() && (kind == CBarlineChunk::Final || kind == CBarlineChunk::FinalStartRepeat);
}

bool EndsWithinMovement(const ScorePage& page)
{
    const CSystem* next = page.GetLines().empty() ? nullptr : page.GetLines().back()->LastBar().GetNextSystem();
    return next != nullptr && next->HasForcedBreak() && !BeginsMovement(*next);
}

void DropPageBreaks(CEditTransaction& transaction, const CPart& part)
{
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (bar->HasForcedBreak() && !BeginsMovement(*bar))
            bar->GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam,
                                                     CBarlineChunk::DefaultBreak);
    }
}

void RefillLines(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
                 size_t linesBefore, Density density)
{
    for (CSystem* bar : bars) // A short line at the end of a passage had one.
        bar->SetParamWithUndo(transaction, CSystem::RightIndent, 0);
    const LayoutValues former(bars.front()->GetPart());
    LineFiller filler(transaction, bars, page, density);
    filler.FillLines(filler.BreakAnew(linesBefore));
    former.MakeUndoable(transaction);
}

double FindFullnessOfEmptiest(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
                              size_t linesBefore, Density density)
{
    const LineFiller filler(transaction, bars, page, density);
    return filler.FindLeastFullness(filler.BreakAnew(linesBefore));
}

void RefillLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, int64_t width)
{
    PageFormat page;
    page.width =
        static_cast<int32_t>(width) + bars.front()->GetParam(CSystem::LeftIndent) + page.leftMargin + page.rightMargin;
    const LayoutValues former(bars.front()->GetPart());
    LineFiller filler(transaction, bars, page);
    const bool isOneLine = filler.FindFullness({bars.size()}) <= 1;
    filler.FillLines(isOneLine ? std::vector<size_t>{bars.size()} : filler.BreakAnew(1));
    former.MakeUndoable(transaction);
}

void FillLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page)
{
    const LayoutValues former(bars.front()->GetPart());
    LineFiller(transaction, bars, page).FillLines({bars.size()});
    former.MakeUndoable(transaction);
}

size_t CountBarsThatFit(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page)
{
    const LineFiller filler(transaction, bars, page);
    size_t count = bars.size();
    while (count > 1 && filler.FindFullness({count}) > 1)
        --count;
    return count;
}

LineOfEditedBar RefillLineOf(CEditTransaction& transaction, const CSystem& edited, const std::vector<CSystem*>& bars,
                             const PageFormat& page)
{
    LineFiller filler(transaction, bars, page);
    if (!filler.HasFilledLineBut(edited))
        return LineOfEditedBar::IsChosen;
    const std::vector<size_t> ends = filler.BreakAnew(1);
    if (ends.size() > 1)
        return LineOfEditedBar::IsTooShort;
    filler.FillLines(ends);
    return LineOfEditedBar::IsFilled;
}

void GiveLastLinesCompany(CEditTransaction& transaction, CPart& part, const SymbolSides& sides)
{
    part.Paginate(false);
    PageFiller(transaction, part, sides, 0, 1).RunOnLastLines();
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
    BendSlursBetweenStaves(part, sides);
}

void FitTextsToPaper(CPart& part, const PageFormat& former)
{
    const double before = FindSizeForPaper(former);
    const double now = FindSizeForPaper(part.pageSetup.GetPageFormat(0));
    CETextStyleMgr usual;
    usual.styles[CETextStyleMgr::LyricStyle].font.height = -ReadableHeight;
    const bool isFirst = part.GetScore()->GetParts().front().get() == &part; // The styles are those of all parts.
    for (size_t i = 0; isFirst && i < CETextStyleMgr::FirstOwnStyle; ++i) {
        const int32_t usualHeight = usual.styles[i].font.height;
        int32_t& height = part.GetScore()->textStyles.styles[i].font.height;
        const bool isUsual = height == std::lround(usualHeight * before); // What was rounded once comes back.
        height = static_cast<int32_t>(std::lround(isUsual ? usualHeight * now : height * now / before));
    }
    for (const auto& bar : part.GetSystemManager().GetSystems()) // beside the names of the staves
        bar->SetParam(CSystem::LeftIndent,
                      static_cast<int32_t>(std::lround(bar->GetParam(CSystem::LeftIndent) * now / before)));
}

LinesOnPaper JudgeLines(CEditTransaction& transaction, const CPart& part)
{
    std::vector<CSystem*> bars;
    std::vector<size_t> ends;
    for (const SystemLine* line : part.CollectLines()) {
        const std::vector<CSystem*> ofLine = line->GetBars();
        bars.insert(bars.end(), ofLine.begin(), ofLine.end());
        ends.push_back(bars.size());
    }
    if (bars.empty())
        return {part.GetPage(0)->GetContentWidth(), 0, 0, false, false};
    const LineFiller filler(transaction, bars, part.pageSetup.GetPageFormat(0));
    const size_t filled = filler.CountFilled(ends);
    return {part.GetPage(0)->GetContentWidth(), filler.FindFullness(ends),
            static_cast<double>(filler.CountNeededLines()) / static_cast<double>(ends.size()), filled == ends.size(),
            2 * filled >= ends.size()};
}

void LayOutNewMusic(CEditTransaction& transaction, CPart& part, const SymbolSides& sides, int barsPerLine)
{
    CSystemManager& manager = part.GetSystemManager();
    EnlargeLyrics(*part.GetScore(), FindSizeForPaper(part.pageSetup.GetPageFormat(0)));
    ChooseStaffSize(part, 1);
    {
        const CSystemManager::UpdatePause pause(manager);
        for (const auto& staff : manager.GetStaves()) {
            for (const CMeasure* measure : staff->GetMeasures())
                PlaceRests(*measure, sides);
            TurnBeamsAwayFromLowerVoices(transaction, *staff);
        }
    }
    const double factor = HasLyrics(part) ? FitWordsToLine(transaction, part) : 1;
    if (factor < 1)
        ChooseStaffSize(part, factor);
    PageFiller(transaction, part, sides, barsPerLine, factor).Run();
    EndHairpinsBeforeLines(transaction, part);
    FillPages(part, sides);
}

} // namespace vx

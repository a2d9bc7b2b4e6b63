// Spacing a bar: each moment gets the room that its notes need, and the rest of the width is shared out by time.
// Lengths are layout units, but for the positions that the elements get in the end.

#include "Score/Layout/BarSpacer.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/ScoreFontSet.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/BarSprings.h"
#include "Score/Layout/EventOutline.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/SignsOverRests.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <set>
#include <string_view>
#include <utility>

namespace vx {

namespace {

constexpr double ComfortableShare = 0.25; // with less of its width left over, a bar that may grow does
constexpr double Growth = 1.25;
constexpr double GrowthForNotes = 1.2;  // so that it does not change with each of them
constexpr double GrowthForWords = 1.08; // so that they still fit when the line begins with the bar
constexpr double WidestBar = 1e8;

// In widths of a note head
constexpr double GapBeforeClef = 0.25;
constexpr int RoomAtStart = 2;
constexpr double AirAtStart = 1.2;     // what a tight bar takes of that for its notes
constexpr double AirAtEnd = 0.8;       // and of the room behind its last note
constexpr double DepthOfRepeat = 1.25; // how far the barline reaches into the bar that it ends
constexpr double DepthOfFinal = 0.5;
constexpr double LeastGap = 1.25; // from one sign to the next one

// Natural spacing, in widths of a note head: what every note gets, and what an eighth gets besides
constexpr double RoomOfNote = 0.9;
constexpr double RoomOfEighth = 1.3;
constexpr int RoomOfEmptyBar = 8;

// Texts are not measured, because fonts belong to the GUI thread.
constexpr int32_t StringOfDiagram = 450; // layout units

// In staff spaces, with a gap
constexpr double RoomOfPedal = 3.2;
constexpr double RoomOfPedalStar = 1.9;

/// Returns how wide the text is, in heights of its font: exactly for the usual one, about for others.
double EstimateWidth(const QString& text, const FontDescription& font)
{
    struct Letters
    {
        std::string_view letters;
        double width;
    };
    static constexpr Letters Unusual[] = {
        {" .,", 0.25},   {"ijlt;:/", 0.28}, {"'", 0.18},    {"fr-!()[]I", 0.33}, {"sJ", 0.39},
        {"acez?", 0.44}, {"FPS", 0.56},     {"ELTZ", 0.61}, {"BCR", 0.67},       {"ADGHKNOQUVXYw", 0.72},
        {"m", 0.78},     {"M", 0.89},       {"W", 0.94},
    };
    constexpr double UsualWidth = 0.5;
    constexpr std::string_view UsualFace = "Times New Roman";
    constexpr int BoldestUsual = 400;
    constexpr double OtherFont = 1.12; // Most are wider.
    double sum = 0;
    for (const QChar letter : text) {
        const QChar plain = letter.decompositionTag() == QChar::Canonical ? letter.decomposition().at(0) : letter;
        const auto* found = std::find_if(std::begin(Unusual), std::end(Unusual), [&](const Letters& group) {
            return group.letters.find(plain.toLatin1()) != std::string_view::npos;
        });
        sum += found == std::end(Unusual) ? UsualWidth : found->width;
    }
    const bool isUsual = font.weight <= BoldestUsual && font.faceName == UsualFace;
    return isUsual ? sum : OtherFont * sum;
}

/// With half a gap on each side.
double RoomOfChordSymbol(const CGuitarChordChunk& symbol)
{
    constexpr double GapOfNames = 0.5; // in heights of the font
    const int32_t shown = symbol.GetAppearanceInForce();
    const bool hasDiagram = shown == setting::ChordNameAndFretboard || shown == setting::FretboardOnly;
    const FontDescription font = ScoreFontSet::DescribeChordNames(symbol.GetMeasure()->GetScore().GetDocument(),
                                                                  shown == setting::ChordNameAndFretboard);
    const double name = (EstimateWidth(symbol.BuildDocumentChordName().ToQString(), font) + GapOfNames) * font.height;
    const auto strings = static_cast<int32_t>(symbol.GetChord().GetStringCount());
    return std::max(name, hasDiagram && strings > 0 ? (strings + 2.0) * StringOfDiagram : 0.0);
}

/// With half a gap on each side, which holds a hyphen if there is one.
double RoomOfSyllable(const CSystem& bar, const LyricSyllable& syllable)
{
    constexpr double GapOfWords = 0.35;
    constexpr double GapOfHyphen = 0.55;
    if (syllable.IsEmpty() || syllable.text == "_")
        return 0;
    const tagETextStyle& style = bar.GetScore().textStyles.GetStyle(CETextStyleMgr::LyricStyle);
    return (EstimateWidth(syllable.text.ToQString(), style.font) +
            (syllable.separator == '-' ? GapOfHyphen : GapOfWords)) *
           CTextDataDrawer::GetLinePitch(style, 100);
}

/// How far the texts or signs of an event reach to both sides of it.
struct Reach
{
    double left = 0;
    double right = 0;
};

/// A chord or a rest, in duration units.
struct Note
{
    int32_t start;
    int32_t length;
};

/// Neighbours of one voice that are equally long.
struct EqualNotes
{
    Note first;
    int32_t count;
    int32_t GetEnd() const { return first.start + count * first.length; }
};

/// What lies between two neighbours of one staff needs this room. The start and the end of the bar are neighbours too.
struct Demand
{
    int32_t from; ///< The times of their columns.
    int32_t to;
    double room;
    bool isForText;
    double air = 0; ///< What a tight bar takes of the room for its notes.
};
constexpr int32_t StartOfBar = INT32_MIN;
constexpr int32_t EndOfBar = INT32_MAX;

struct PlacedOutline
{
    int32_t time;
    double head; ///< the width of a head there
    EventOutline outline;
};

/// What stands before an event, behind the one before it on its staff.
struct Insertion
{
    int32_t previousTime;
    int32_t time;
    double room; ///< before the event, with its own
};

/// One moment of the bar.
struct SpacingColumn
{
    int32_t time;
    double leftRoom = 0;
    double rightRoom = 0;
    double roomAtBarline = 0; ///< Its right room when it is the last one.
    int32_t position = 0;
};

struct Move
{
    CMeasureChunk* chunk;
    int32_t from;
    int32_t to;
};

CVerticalEventChunk* AsEvent(CMeasureChunk& chunk)
{
    return chunk.tag == tags::VerticalEvent ? static_cast<CVerticalEventChunk*>(&chunk) : nullptr;
}

/// Returns how far before the next sign a small note stands, in widths of a head.
double RoomBehindGrace(const CVerticalEventChunk& event)
{
    return std::max(LeastGap, static_cast<double>(event.GetRightExtent()) / HeadQuarters);
}

bool EndsRepeat(const CSystem& bar)
{
    const CBarlineChunk::Kind kind = bar.GetEndBarline()->GetKind();
    return kind == CBarlineChunk::EndRepeat || kind == CBarlineChunk::EndAndStartRepeat;
}

bool EndsMusic(const CSystem& bar) { return bar.GetEndBarline()->GetKind() == CBarlineChunk::Final; }

/// Returns how far the event behind a clef stands from its left edge, in widths of a head.
double DistanceBehindClef(const CMeasureChunk& clef)
{
    const ClefKind& kind = GetClefKind(static_cast<const CClefChunk&>(clef).GetKind());
    return kind.glyph == ClefGlyph::C ? 2.6 : 2.25;
}

/// The width of a head, with which all rooms are counted.
double HeadOf(const CMeasure& measure) { return measure.GetParam(CMeasure::LineSpacing) * 9 / 8; }

int32_t TimeKeyOf(const CVerticalEventChunk& event) { return event.GetTime() - event.GetTimeShift(); }

/// Where a sign stands that counts from the note over or under it; see CMeasure::FindEventOfSign.
struct PlaceAtHead
{
    const CMeasureChunk* event = nullptr;
    double heads = 0; ///< to the right of where the head begins
};

/// An element that takes no room of its own, and the index of the move of the next one that does.
struct Follower
{
    CMeasureChunk* chunk;
    int32_t position;
    size_t nextMove;
    PlaceAtHead place;
};

/// The elements that take room have their new places. It stays at its head, or else keeps its share of the way between
/// the elements around it. The ends of the bar stay where they are.
int32_t Interpolate(const std::vector<Move>& moves, const Follower& follower, double headWidth)
{
    constexpr Move EndOfMeasure = {nullptr, MeasureWidth, MeasureWidth};
    const int32_t position = follower.position;
    const bool isFirst = follower.nextMove == 0;
    const bool isLast = follower.nextMove == moves.size();
    const Move before = isFirst ? Move{nullptr, 0, 0} : moves[follower.nextMove - 1];
    const Move next = isLast ? EndOfMeasure : moves[follower.nextMove];
    // A clef belongs to the note behind it: the way leads to that one.
    const auto nextEvent = std::find_if(moves.begin() + static_cast<std::ptrdiff_t>(follower.nextMove), moves.end(),
                                        [](const Move& move) { return AsEvent(*move.chunk) != nullptr; });
    const Move after = nextEvent == moves.end() ? EndOfMeasure : *nextEvent;
    const bool isOutside = position < 0 || position > MeasureWidth || (isFirst && position == 0);
    if (isOutside || (before.from == before.to && next.from == next.to && after.from == after.to))
        return position;
    // What stands right beside an element, as markers do, stays on its side of it.
    if (!isLast && next.from - position <= 1)
        return std::max(next.to - 1, before.to);
    if (position - before.from <= 1)
        return before.to + 1;
    int64_t way = int64_t{after.to - before.to} * (position - before.from) / std::max(after.from - before.from, 1);
    if (const CMeasureChunk* event = follower.place.event; event != nullptr)
        way = event->GetPosition() + std::lround(follower.place.heads * headWidth) - before.to;
    if (!isLast)
        way = std::min<int64_t>(way, next.to - 1 - before.to);
    return before.to + static_cast<int32_t>(std::max<int64_t>(way, 1));
}

class BarSpacer
{
public:
    /// Before the lines are chosen, those that are there from an earlier layout say nothing.
    enum Lines
    {
        AreChosen,
        AreOpen
    };

    explicit BarSpacer(CSystem& bar, Lines lines = AreChosen)
        : bar(bar), lines(lines), line(bar.GetPart().FindSystemLineOfBar(bar)),
          opensLine(bar.IsFirstInPart() || (lines == AreChosen && line != nullptr && &line->FirstBar() == &bar))
    {
        TakeWidth();
        for (const auto& measure : bar.GetMeasures()) {
            if (!measure->GetStaff().IsOssia())
                measures.push_back(measure.get());
        }
        std::vector<PlacedOutline> outlines;
        outlines.reserve(
            std::accumulate(measures.begin(), measures.end(), size_t{0},
                            [](size_t sum, const auto* measure) { return sum + measure->GetChunks().size(); }));
        for (const CMeasure* measure : measures)
            CollectMeasure(*measure, outlines);
        GiveRoomToInsertions();
        KeepNotesApart(outlines);
        for (const CMeasure* measure : measures)
            CollectTexts(*measure);
        ListDemands();
        // The last note of a staff asks for no more than others while another staff goes on: its rhythm would limp.
        if (!columns.empty())
            columns.back().rightRoom = columns.back().roomAtBarline + RoomOfEndingRepeat();
    }

    /// Call it after others have changed the width of the bar. One that stands in a line has what its signatures leave
    /// there.
    void TakeWidth() { width = line == nullptr ? bar.GetNominalWidth() : bar.GetMeasure(0)->GetContentWidth(); }

    /// In new music no text has its place yet.
    void LetTextsFollowNotes() { isNewMusic = true; }

    /// For music that has been spaced before.
    void KeepSignsAtHeads()
    {
        for (const CMeasure* measure : measures) {
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag == tags::VerticalEvent)
                    continue;
                const bool endsLine = chunk->IsLongChunkEnd() && !static_cast<CLongChunkEnd&>(*chunk).IsStartMarker();
                const CMeasureChunk* event = measure->FindEventOfSign(chunk->GetPosition());
                if (event != nullptr && !endsLine)
                    placesAtHeads[chunk.get()] = {event, (chunk->GetPosition() - event->GetPosition()) /
                                                             HeadAsPositions(*measure)};
            }
        }
    }

    /// Where the last note is not the end of a staff, another like it may follow: a click beside the barline would
    /// otherwise add to its chord. Returns whether it may.
    bool KeepPlaceForNextNote(bool isWanted)
    {
        if (columns.empty())
            return true;
        SpacingColumn& last = columns.back();
        last.rightRoom -= std::exchange(placeForNextNote, 0);
        const bool goesOn =
            std::any_of(measures.begin(), measures.end(), [&, end = last.time](const CMeasure* measure) {
                const CVerticalEventChunk* event = measure->GetPrevMainEvent(nullptr);
                return event != nullptr && TimeKeyOf(*event) == end && measure->GetContentLength() < GetBarLength();
            });
        if (isWanted && goesOn)
            placeForNextNote = MakeSprings(false).FindWidth(0) / static_cast<double>(columns.size());
        last.rightRoom += placeForNextNote;
        return goesOn;
    }

    bool HasRoomForWords() const { return MakeSprings(true).FindWidth(0) <= width; }

    double FindLackingRoom() const
    {
        const double needed = MakeSprings(false).FindWidth(0);
        return needed > width ? needed * GrowthForNotes - width : 0;
    }

    double GetSpareRoom() const
    {
        const double needed = MakeSprings(true).FindWidth(0) * GrowthForNotes;
        return std::max(width - std::max(needed, RoomOfEmptyBar * HeadOf(*measures.front())), 0.0);
    }

    void Widen(CEditTransaction& transaction, double by)
    {
        bar.ResizeWithUndo(transaction, static_cast<int32_t>(std::floor(bar.GetNominalWidth() + by)));
        width += by;
    }

    /// Each column gets its room, and the rest is shared out by time. A bar whose notes do not fit stays as it is,
    /// unless it may grow; one grows for its words in any case, unless they may stand as close as on a full page.
    /// Returns false for one that has stayed.
    bool Run(CEditTransaction& transaction, bool mayWiden, bool wordsMayBeClose = false)
    {
        if (GetBarLength() <= 0)
            return false;
        const double widthInLine = width;
        if (mayWiden) // It may come into a line that stretches it less.
            width = std::min(width, bar.GetNominalWidth() - (bar.GetWidth() - width));
        const BarSprings springs = MakeSprings(true), springsOfNotes = MakeSprings(false);
        const double needed = springs.FindWidth(0), neededByNotes = springsOfNotes.FindWidth(0);
        const bool isTight = widthInLine - needed < ComfortableShare * widthInLine || needed > width;
        if (mayWiden && isTight)
            Grow(transaction, std::max(needed / (1 - ComfortableShare) / width, Growth));
        const bool onlyWordsLackRoom = neededByNotes <= width && needed > width;
        if (onlyWordsLackRoom && wordsMayBeClose && PlaceCloseWords(transaction))
            return true;
        if (onlyWordsLackRoom)
            Grow(transaction, needed * GrowthForWords / width);
        if (neededByNotes <= width)
            Place(transaction, needed <= width ? springs : springsOfNotes);
        return neededByNotes <= width;
    }

    /// Puts what one staff has under the notes of the others, or between them by its time.
    void Align(CEditTransaction& transaction, CMeasure& aligned)
    {
        std::map<int32_t, int32_t> positions = {{static_cast<int32_t>(GetBarLength()), MeasureWidth}}; // by time
        for (const CMeasure* measure : measures) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                if (measure != &aligned && !event->IsGrace() && measure->GetWholeMeasureRest() == nullptr)
                    positions.emplace(TimeKeyOf(*event), event->GetPosition());
            }
        }
        positions.emplace(0, static_cast<int32_t>(HeadAsPositions(aligned)));
        for (SpacingColumn& column : columns) {
            const auto next = positions.lower_bound(column.time);
            column.position = next == positions.end() ? MeasureWidth : next->second;
            if (next == positions.end() || next == positions.begin() || next->first == column.time)
                continue;
            const auto [timeBefore, before] = *std::prev(next);
            column.position = before + static_cast<int32_t>(int64_t{next->second - before} *
                                                            (column.time - timeBefore) / (next->first - timeBefore));
        }
        Apply(transaction, aligned);
    }

    void RunNaturally(CEditTransaction& transaction) { Place(transaction, MakeNaturalSprings(true)); }

    /// Twice as long a note gets less than twice the room. Between two columns the shortest note that sounds there
    /// counts, and gets the share of its room that it lasts: so triplets stay even against eighths of another staff.
    BarSprings MakeNaturalSprings(bool withTexts) const
    {
        const double head = HeadOf(*measures.front());
        if (columns.empty() ||
            std::all_of(measures.begin(), measures.end(), std::mem_fn(&CMeasure::GetWholeMeasureRest)))
            return BarSprings(
                std::vector<BarSprings::Gap>(columns.size() + 1, {0, RoomOfEmptyBar * head / (columns.size() + 1.0)}),
                {});
        std::vector<BarSprings::Gap> gaps = {{0, 0}};
        const std::vector<int64_t> shortestNotes = FindShortestNotes();
        auto shortestNote = shortestNotes.begin();
        for (auto column = columns.begin(); column != columns.end(); ++column) {
            const auto next = std::next(column);
            const int64_t length =
                std::max<int64_t>((next == columns.end() ? GetBarLength() : next->time) - column->time, 0);
            const int64_t shortest = std::max(*shortestNote++, std::max<int64_t>(length, 1));
            const double eighths = static_cast<double>(shortest) * 2 / QuarterNote;
            const double share = static_cast<double>(length) / static_cast<double>(shortest);
            gaps.push_back({0, head * (RoomOfNote + RoomOfEighth * std::sqrt(eighths)) * share});
        }
        WidenLonelyNotes(gaps);
        const bool mayBeTight = lines == AreChosen; // They are chosen so that the bars have all their room.
        return BarSprings(std::move(gaps), GetDemands(withTexts, mayBeTight), ListGroups());
    }

private:
    /// Beside an eighth under three quick notes of another voice, one under a rest would get less than half as much
    /// room, and the rhythm would limp. A run of such narrow ones stays: it is even in itself.
    void WidenLonelyNotes(std::vector<BarSprings::Gap>& gaps) const
    {
        constexpr double LeastShare = 0.6; // of what its equal neighbours get
        std::vector<double> rooms = {0};   // up to each column
        for (size_t column = 0; column < columns.size(); ++column)
            rooms.push_back(rooms.back() + gaps[column + 1].elastic);
        for (const EqualNotes& run : runs) {
            double previous = WidestBar;
            for (int32_t i = 0; run.count > 1 && i < run.count; ++i) {
                const int32_t start = run.first.start + i * run.first.length;
                const size_t first = FindColumn(start), last = FindColumn(start + run.first.length);
                const double room = rooms[last] - rooms[first];
                const double next =
                    i + 1 == run.count ? WidestBar : rooms[FindColumn(start + 2 * run.first.length)] - rooms[last];
                const double factor = LeastShare * std::min(previous, next) / room;
                for (size_t gap = first; gap < last && factor > 1; ++gap)
                    gaps[gap + 1].elastic = std::max(gaps[gap + 1].elastic, factor * (rooms[gap + 1] - rooms[gap]));
                previous = room;
            }
        }
    }

    /// Returns false, and does nothing, when they would touch or push the notes together.
    bool PlaceCloseWords(CEditTransaction& transaction)
    {
        constexpr double LeastPull = 0.5;
        constexpr double Unnoticed = 1.01;
        const BarSprings springs = MakeNaturalSprings(true);
        const bool fits = springs.FindWidth(LeastPull) <= Unnoticed * width;
        if (fits)
            Place(transaction, springs);
        return fits;
    }

    void Grow(CEditTransaction& transaction, double factor)
    {
        const double before = bar.GetNominalWidth();
        bar.ResizeWithUndo(transaction, static_cast<int32_t>(std::min(std::ceil(factor * before), WidestBar)));
        width *= bar.GetNominalWidth() / before;
    }

    double HeadAsPositions(const CMeasure& measure) const
    {
        return std::max(HeadOf(measure) * MeasureWidth / width, 1.0);
    }

    BarSprings MakeSprings(bool withTexts) const
    {
        std::vector<BarSprings::Gap> gaps(1);
        int32_t time = 0;
        for (const SpacingColumn& column : columns) {
            gaps.back().fixed += column.leftRoom;
            gaps.back().elastic = std::max(column.time - time, 0);
            gaps.push_back({column.rightRoom, 0});
            time = column.time;
        }
        gaps.back().elastic = static_cast<double>(std::max<int64_t>(GetBarLength() - time, 0));
        return BarSprings(std::move(gaps), GetDemands(withTexts));
    }

    /// Returns the index of the first column at this time or later, and their number when there is none.
    size_t FindColumn(int32_t time) const
    {
        const auto found = std::partition_point(columns.begin(), columns.end(),
                                                [&](const SpacingColumn& column) { return column.time < time; });
        return static_cast<size_t>(found - columns.begin());
    }

    bool HasColumn(int32_t time) const
    {
        const size_t index = FindColumn(time);
        return index < columns.size() && columns[index].time == time;
    }

    SpacingColumn& GetOrAddColumn(int32_t time)
    {
        const size_t index = FindColumn(time);
        if (index == columns.size() || columns[index].time != time)
            columns.insert(columns.begin() + static_cast<std::ptrdiff_t>(index), {time});
        return columns[index];
    }

    /// Returns the runs of equal notes in a bar with words: long ones would tear them apart.
    std::vector<BarSprings::Group> ListGroups() const
    {
        constexpr int32_t LeastCount = 3;
        if (lines == AreOpen || !hasLyrics) // The lines break by what each note needs for itself.
            return {};
        std::set<std::array<int32_t, 3>> known; // Many staves share their rhythm.
        std::vector<BarSprings::Group> groups;
        for (const auto& [first, count] : runs) {
            if (count < LeastCount || !known.insert({first.start, first.length, count}).second)
                continue;
            BarSprings::Group& group = groups.emplace_back();
            for (int32_t start = first.start, i = 0; i < count; ++i) {
                const size_t column = FindColumn(start);
                group.push_back({column + 1, FindColumn(start += first.length)});
            }
        }
        return groups;
    }

    void ListDemands()
    {
        for (const Demand& demand : std::exchange(demands, {})) {
            // An end for which there is no column counts from the next one.
            const size_t first = demand.from == StartOfBar ? 0 : FindColumn(demand.from + 1);
            const size_t last = FindColumn(demand.to);
            if (first <= last)
                BarSprings::AddDemand(demand.isForText ? demandsOfTexts : demandsOfNotes,
                                      {first, last, demand.room, demand.air});
        }
    }

    std::vector<BarSprings::Demand> GetDemands(bool withTexts, bool mayBeTight = false) const
    {
        std::vector<BarSprings::Demand> wanted = demandsOfNotes;
        if (withTexts)
            wanted.insert(wanted.end(), demandsOfTexts.begin(), demandsOfTexts.end());
        for (BarSprings::Demand& demand : wanted)
            demand.air = mayBeTight ? demand.air : 0;
        return wanted;
    }

    void Place(CEditTransaction& transaction, const BarSprings& springs)
    {
        const std::vector<double> gaps = springs.Fit(width);
        const double sum = std::max(std::accumulate(gaps.begin(), gaps.end(), 0.0), 1.0);
        double x = 0;
        size_t index = 0;
        for (SpacingColumn& column : columns) {
            x += gaps[index++];
            column.position = static_cast<int32_t>(x * MeasureWidth / sum);
        }
        for (CMeasure* measure : measures)
            Apply(transaction, *measure);
    }

    /// Returns the length of the shortest note or rest at the time of each column; 0 where there is none.
    std::vector<int64_t> FindShortestNotes() const
    {
        std::vector<int64_t> shortest(columns.size());
        for (const Note& note : notes) {
            const int32_t end = note.start + note.length;
            for (size_t i = FindColumn(note.start); i < columns.size() && columns[i].time < end; ++i) {
                int64_t& length = shortest[i];
                length = length == 0 ? note.length : std::min<int64_t>(length, note.length);
            }
        }
        return shortest;
    }

    int64_t GetBarLength() const
    {
        const bool byMetre = bar.FollowsMetre() && bar.GetTimeSignature() != nullptr;
        return std::max(bar.GetContentLength(), byMetre ? bar.GetTimeSignature()->GetMeasureLength() : 0);
    }

    // What needs room

    /// Its dots stand before the barline.
    double RoomOfEndingRepeat() const { return EndsRepeat(bar) ? DepthOfRepeat * HeadOf(*measures.front()) : 0; }

    void CollectMeasure(const CMeasure& measure, std::vector<PlacedOutline>& outlines)
    {
        const double head = HeadOf(measure);
        double roomBefore = 0; // for the grace notes and clefs since the last event
        int32_t previousTime = StartOfBar;
        std::array<size_t, CStaff::VoiceCount> latestRuns; // their indices
        latestRuns.fill(SIZE_MAX);
        for (const auto& chunk : measure.GetChunks()) {
            if (chunk->tag == tags::Clef && chunk.get() != measure.FindClefBeforeSignatures() &&
                (chunk->GetPosition() != 0 || !opensLine))
                roomBefore += (GapBeforeClef + DistanceBehindClef(*chunk)) * head;
            const CVerticalEventChunk* event = AsEvent(*chunk);
            if (event == nullptr)
                continue;
            const double left = head * event->GetLeftExtra() / HeadQuarters;
            const double right = head * event->GetRightExtent() / HeadQuarters;
            if (event->IsGrace()) {
                roomBefore += left + head * RoomBehindGrace(*event);
                continue;
            }
            const int32_t time = TimeKeyOf(*event);
            for (const CDurationChunk* voice : event->CollectVoices()) {
                if (voice->IsHidden() && !voice->HasBeam()) // Many files play trills by hidden notes.
                    continue;
                const int32_t length = voice->GetLength(true);
                notes.push_back({time, length});
                size_t& run = latestRuns[static_cast<size_t>(voice->GetVoice())];
                const bool goesOn = run < runs.size() && runs[run].first.length == length && runs[run].GetEnd() == time;
                if (!goesOn) {
                    run = runs.size();
                    runs.push_back({notes.back(), 0});
                }
                ++runs[run].count;
            }
            const double ownBefore = left + (time == 0 ? RoomAtStart * head : 0);
            const double before = ownBefore + roomBefore;
            if (previousTime == StartOfBar)
                demands.push_back({StartOfBar, time, before, false, time == 0 ? AirAtStart * head : 0});
            else if (roomBefore > 0)
                demands.push_back({previousTime, time, head * outlines.back().outline.GetRight() + before, false});
            const bool isExact = lines == AreChosen; // No line breaks elsewhere for trifles.
            outlines.push_back({time, head, EventOutline(*event, isExact)});
            SpacingColumn& column = GetOrAddColumn(time);
            column.leftRoom = std::max(column.leftRoom, ownBefore);
            if (roomBefore > 0)
                insertions.push_back({previousTime, time, before});
            previousTime = time;
            column.rightRoom = std::max(column.rightRoom, right);
            column.roomAtBarline =
                std::max(column.roomAtBarline, right + (chunk == measure.GetChunks().back() ? head : 0));
            roomBefore = 0;
        }
        const double roomAtEnd = std::max(roomBefore, head) + RoomOfEndingRepeat();
        const double airAtEnd = AirAtEnd - (EndsMusic(bar) ? DepthOfFinal : 0);
        if (previousTime == StartOfBar)
            demands.push_back({StartOfBar, EndOfBar, roomAtEnd, false});
        else
            demands.push_back({previousTime, EndOfBar, head * outlines.back().outline.GetRight() + roomAtEnd, false,
                               roomBefore == 0 ? airAtEnd * head : 0});
        if (previousTime != StartOfBar && roomBefore != 0) {
            SpacingColumn& last = columns[FindColumn(previousTime)];
            last.roomAtBarline = std::max(last.roomAtBarline, last.rightRoom + roomBefore);
        }
    }

    /// Clefs and grace notes push the whole column aside, unless they have room under notes of another staff.
    void GiveRoomToInsertions()
    {
        for (const Insertion& insertion : insertions) {
            const size_t column = FindColumn(insertion.time);
            if (column == 0 || columns[column - 1].time <= insertion.previousTime)
                columns[column].leftRoom = std::max(columns[column].leftRoom, insertion.room);
        }
    }

    /// Each event keeps clear of those before it on its staff, whichever measures they belong to.
    void KeepNotesApart(const std::vector<PlacedOutline>& outlines)
    {
        struct Neighbour
        {
            int staff;
            const PlacedOutline* placed;
        };
        std::vector<Neighbour> inOrder;
        inOrder.reserve(outlines.size());
        for (const PlacedOutline& placed : outlines) {
            for (int staff = placed.outline.GetFirstStaff(); staff <= placed.outline.GetLastStaff(); ++staff)
                if (!placed.outline.IsEmpty())
                    inOrder.push_back({staff, &placed});
        }
        const auto comesBefore = [](const Neighbour& a, const Neighbour& b) {
            return std::pair(a.staff, a.placed->time) < std::pair(b.staff, b.placed->time);
        };
        if (!std::is_sorted(inOrder.begin(), inOrder.end(), comesBefore)) // Chords over two staves come late.
            std::stable_sort(inOrder.begin(), inOrder.end(), comesBefore);
        for (auto before = inOrder.begin(), moment = before; moment != inOrder.end();) {
            const auto next = std::find_if(moment, inOrder.end(),
                                           [&](const Neighbour& other) { return comesBefore(*moment, other); });
            for (; before != moment && before->staff == moment->staff; ++before) {
                for (auto after = moment; after != next; ++after)
                    demands.push_back(
                        {before->placed->time, after->placed->time,
                         before->placed->head * before->placed->outline.FindDistanceTo(after->placed->outline), false});
            }
            before = std::exchange(moment, next);
        }
    }

    /// Syllables stand in the middle below their heads, and the first chord symbol where its head begins. Further
    /// symbols follow to the right.
    void CollectTexts(const CMeasure& measure)
    {
        enum Row
        {
            Pedals = -2,
            Chords = -1,
            FirstVerse
        };
        std::map<int, std::map<int32_t, Reach>> rows; // by row and time
        const CVerticalEventChunk* last = nullptr;
        double starWidth = 0;
        double symbolsBehindLast = 0; // to the middle of the last one
        for (const auto& chunk : measure.GetChunks()) {
            const CVerticalEventChunk* event = AsEvent(*chunk);
            if (event != nullptr && !event->IsGrace()) {
                if (symbolsBehindLast > 0)
                    demands.push_back({TimeKeyOf(*last), TimeKeyOf(*event), std::exchange(symbolsBehindLast, 0), true});
                last = event;
                for (const LyricSyllable& syllable : event->GetLyrics()) {
                    if (const double room = RoomOfSyllable(bar, syllable); room != 0)
                        rows[FirstVerse + syllable.line][TimeKeyOf(*event)] = {room / 2, room / 2};
                    hasLyrics = true;
                }
                if (starWidth != 0)
                    rows[Pedals][TimeKeyOf(*event)].left += std::exchange(starWidth, 0);
            }
            else if (chunk->tag == tags::GuitarChord && last != nullptr) {
                const double room = RoomOfChordSymbol(static_cast<const CGuitarChordChunk&>(*chunk));
                Reach& reach = rows[Chords][TimeKeyOf(*last)];
                symbolsBehindLast = reach.left == 0 ? 0 : reach.right + room / 2;
                reach.right += reach.left == 0 ? room / 2 : room;
                reach.left = reach.left == 0 ? room / 2 : reach.left;
            }
            else if (chunk->tag == tags::Pedal) {
                CollectPedal(static_cast<const CPedalChunk&>(*chunk), rows[Pedals], starWidth);
            }
        }
        for (const auto& [row, reaches] : rows)
            CollectRow(reaches, row >= FirstVerse ? HeadOf(measure) / 2 : 0);
    }

    /// A star stands before the next event, unless that one has begun already.
    static void CollectPedal(const CPedalChunk& sign, std::map<int32_t, Reach>& row, double& starWidth)
    {
        const CMeasure& measure = *sign.GetMeasure();
        const double space = measure.GetParam(CMeasure::LineSpacing);
        if (sign.GetKind() == CPedalChunk::Release)
            starWidth = RoomOfPedalStar * space;
        else if (const CVerticalEventChunk* event = measure.FindNearestVerticalEvent(sign.GetPosition(), 0))
            row[TimeKeyOf(*event)].right = RoomOfPedal * space;
    }

    /// The last text needs some more room before the barline when they stand a little to the right of their events.
    void CollectRow(const std::map<int32_t, Reach>& reaches, double toRight)
    {
        Demand demand = {StartOfBar, 0, 0, true};
        for (const auto& [time, reach] : reaches) {
            if (!HasColumn(time))
                continue; // a damaged file
            demands.push_back({demand.from, time, demand.room + reach.left, true});
            demand = {time, EndOfBar, reach.right, true};
        }
        if (demand.from != StartOfBar)
            demand.room += toRight;
        demands.push_back(demand);
    }

    // Moving the elements

    /// Texts stay where the user put them, but a fingering belongs to its chord.
    bool StaysWhereItIs(const CMeasureChunk& chunk) const
    {
        return !isNewMusic && chunk.tag == tags::Text &&
               FindFingeredEvent(static_cast<const CTextChunk&>(chunk)) == nullptr;
    }

    PlaceAtHead FindPlaceAtHead(const CMeasureChunk& sign) const
    {
        const auto found = placesAtHeads.find(&sign);
        return found == placesAtHeads.end() ? PlaceAtHead() : found->second;
    }

    void Apply(CEditTransaction& transaction, CMeasure& measure)
    {
        std::vector<Move> moves; // of the elements that keep their order
        std::vector<Follower> followers;
        for (const auto& chunk : measure.GetChunks()) {
            const int32_t position = chunk->GetPosition();
            if (chunk->tag == tags::VerticalEvent || (chunk->tag == tags::Clef && position > 0))
                moves.push_back({chunk.get(), position, position});
            else if (chunk->tag != tags::Clef && !StaysWhereItIs(*chunk))
                followers.push_back({chunk.get(), position, moves.size(), FindPlaceAtHead(*chunk)});
        }
        FindTargets(moves, static_cast<int64_t>(HeadAsPositions(measure)));
        if (const CRestChunk* rest = measure.GetWholeMeasureRest()) {
            for (Move& move : moves)
                move.to = move.chunk == rest->GetVerticalEvent() ? MeasureWidth / 2 : move.to;
        }

        // In this order no element ever passes its neighbour.
        for (auto move = moves.rbegin(); move != moves.rend(); ++move) {
            if (move->to > move->from)
                move->chunk->SetPositionWithUndo(transaction, move->to);
        }
        for (const Move& move : moves) {
            if (move.to < move.from)
                move.chunk->SetPositionWithUndo(transaction, move.to);
        }
        for (const Follower& follower : followers) {
            const bool wentWithItsNote = follower.chunk->GetPosition() != follower.position;
            // Of a hairpin that also lasts over rests, its notes would take the ends along.
            const bool endsHairpin = follower.chunk->tag == EndMarkerTag(tags::Hairpin);
            const bool isOfHairpin = endsHairpin || follower.chunk->tag == StartMarkerTag(tags::Hairpin);
            const int32_t position = endsHairpin && follower.position >= MeasureWidth - 1
                                         ? follower.position
                                         : Interpolate(moves, follower, HeadAsPositions(measure));
            if (wentWithItsNote ? isOfHairpin : position != follower.position)
                follower.chunk->SetPositionWithUndo(transaction, position);
        }
    }

    /// Events go to their columns. Grace notes and clefs go into the room before the next event.
    void FindTargets(std::vector<Move>& moves, int64_t head)
    {
        const auto gap = static_cast<int64_t>(LeastGap * static_cast<double>(head));
        std::vector<int64_t> targets(moves.size());
        std::vector<int32_t> accidentals; // what they take before each, in quarters of a head
        for (const Move& move : moves)
            accidentals.push_back(AsEvent(*move.chunk) == nullptr ? 0 : AsEvent(*move.chunk)->GetLeftExtra());
        const double depthOfBarline = EndsRepeat(bar) ? DepthOfRepeat : EndsMusic(bar) ? DepthOfFinal : 0;
        int64_t takenFrom = MeasureWidth - std::llround(depthOfBarline * static_cast<double>(head));
        const bool isAllGrace = std::none_of(moves.begin(), moves.end(), [](const Move& move) {
            const CVerticalEventChunk* event = AsEvent(*move.chunk);
            return event != nullptr && !event->IsGrace();
        });
        for (size_t i = moves.size(); i-- > 0;) {
            const CVerticalEventChunk* event = AsEvent(*moves[i].chunk);
            if (event == nullptr)
                targets[i] =
                    takenFrom - static_cast<int64_t>(DistanceBehindClef(*moves[i].chunk) * static_cast<double>(head));
            else if (event->IsGrace()) // They lead to what follows, if only to the barline.
                targets[i] =
                    isAllGrace ? 0
                               : takenFrom - static_cast<int64_t>(RoomBehindGrace(*event) * static_cast<double>(head));
            else
                targets[i] = GetOrAddColumn(TimeKeyOf(*event)).position;
            takenFrom = targets[i] - head * accidentals[i] / HeadQuarters;
        }
        for (size_t i = 0; i < moves.size(); ++i) {
            const int64_t previous = i == 0 ? 0 : moves[i - 1].to;
            const CVerticalEventChunk* before = i == 0 ? nullptr : AsEvent(*moves[i - 1].chunk);
            const int quarters = (before == nullptr ? 0 : before->GetRightExtent() + 2) + accidentals[i];
            const int64_t room = std::max(gap, head * quarters / 4);
            const int64_t roomBehind = static_cast<int64_t>(moves.size() - 1 - i);
            const int64_t target = targets[i] > previous ? targets[i] : previous + (i == 0 ? 1 : room);
            moves[i].to = static_cast<int32_t>(std::max<int64_t>(std::min(target, MeasureWidth - roomBehind), 0));
        }
    }

    CSystem& bar;
    const Lines lines;
    const SystemLine* const line; ///< null before there are pages
    const bool opensLine;
    double width;                    ///< that its notes have
    std::vector<CMeasure*> measures; ///< without those of ossias
    std::map<const CMeasureChunk*, PlaceAtHead> placesAtHeads;
    bool isNewMusic = false;
    std::vector<SpacingColumn> columns; ///< in the order of their times
    std::vector<Note> notes;
    std::vector<EqualNotes> runs;
    double placeForNextNote = 0;
    std::vector<Demand> demands;
    std::vector<BarSprings::Demand> demandsOfNotes, demandsOfTexts; ///< the strongest ones; see BarSprings::AddDemand
    std::vector<Insertion> insertions;
    bool hasLyrics = false;
};

/// Several symbols over one note stand side by side, as far as the next note lets them.
void SeparateChordSymbols(CEditTransaction& transaction, const CMeasure& measure)
{
    std::vector<CGuitarChordChunk*> symbols;
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->tag == tags::GuitarChord)
            symbols.push_back(static_cast<CGuitarChordChunk*>(chunk.get()));
    }
    const CMeasureChunk* noteBefore = nullptr;
    int32_t end = 0;
    for (CGuitarChordChunk* symbol : symbols) {
        const auto half = static_cast<int32_t>(RoomOfChordSymbol(*symbol) / 2);
        const CMeasureChunk* note = measure.FindPrevChunkByTag(symbol, tags::VerticalEvent);
        if (note != nullptr && note == std::exchange(noteBefore, note) && symbol->GetLinearX() - half < end) {
            const CMeasureChunk* next = measure.FindNextChunkByTag(symbol, tags::VerticalEvent);
            const int32_t last = next != nullptr ? next->GetPosition() - 1 : MeasureWidth;
            const int32_t wanted = std::min(measure.PositionOfX(end + half), last);
            symbol->SetPositionWithUndo(transaction, std::max(wanted, symbol->GetPosition()));
        }
        end = symbol->GetLinearX() + half;
    }
}

/// Returns where a mark over or under the rest of an empty bar stands clear of the barline before it.
int32_t FindPlaceOverRest(const CMeasure& measure, int32_t position)
{
    const int32_t beat = NearestBeatOverRest(measure, position);
    int32_t wanted = RoomAtStart * measure.GetNominalClearance(); // where notes begin
    while (wanted > position && NearestBeatOverRest(measure, wanted) != beat)
        wanted /= 2;
    return std::max(wanted, position);
}

/// A mark near the end of the bar moves out of the barline, as far as it still counts from the same note.
void KeepMarksOffBarline(CEditTransaction& transaction, const CMeasure& measure)
{
    std::vector<std::pair<CMeasureChunk*, int32_t>> marks; // with their widths in staff spaces
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->tag == tags::Dynamic)
            marks.emplace_back(chunk.get(), static_cast<const CSimpleMeasureChunk&>(*chunk).GetWidth());
        else if (chunk->tag == StartMarkerTag(tags::Crescendo))
            if (const CLongChunkData* word = static_cast<const CLongChunkEnd&>(*chunk).GetData())
                marks.emplace_back(chunk.get(), StaffObstacles::WidthOfWord(*word));
    }
    const int32_t end = measure.GetContentLeft() + measure.GetContentWidth();
    const int32_t step = std::max(measure.GetNominalClearance() / 4, 1);
    for (const auto& [mark, spaces] : marks) {
        const int32_t position = mark->GetPosition();
        const int32_t width = (spaces + 1) * measure.GetParam(CMeasure::LineSpacing); // with a gap
        int32_t wanted = std::max(measure.PositionOfX(end - width), 0);
        while (wanted < position && measure.FindEventOfSign(wanted) != measure.FindEventOfSign(position))
            wanted += step;
        if (wanted < position)
            mark->SetPositionWithUndo(transaction, wanted);
        else if (StandsOverRest(measure, position))
            mark->SetPositionWithUndo(transaction, FindPlaceOverRest(measure, position));
    }
}

/// The bars of a line, which may be spaced one after the other. What each of them needs is found only once, although
/// every one that lacks room asks all others.
class LineSpacers
{
public:
    explicit LineSpacers(SystemLine* line) : line(line) {}

    SystemLine* GetLine() const { return line; } ///< null before there are pages

    BarSpacer& Find(CSystem& bar)
    {
        bar.CatchUpTiming();
        const auto [found, isNew] = spacers.try_emplace(&bar, bar);
        if (!isNew)
            found->second.TakeWidth();
        return found->second;
    }

private:
    SystemLine* line;
    std::map<const CSystem*, BarSpacer> spacers;
};

/// The bars beside it give what they can spare, so that it stays where it is. When that is too little the line breaks
/// anew, if it may. Returns whether the bar is wider now.
bool WidenInLine(CEditTransaction& transaction, LineSpacers& spacers, BarSpacer& spacer, double by, bool mayBreakLine)
{
    std::vector<BarSpacer*> others;
    double spare = 0;
    SystemLine* line = spacers.GetLine();
    for (CSystem* bar : line != nullptr ? line->GetBars() : std::vector<CSystem*>()) {
        if (BarSpacer& other = spacers.Find(*bar); &other != &spacer)
            spare += others.emplace_back(&other)->GetSpareRoom();
    }
    if (spare < by && !mayBreakLine)
        return false;
    if (line != nullptr)
        line->FixWidthsWithUndo(transaction);
    for (BarSpacer* other : others) {
        if (spare < by)
            break;
        other->KeepSignsAtHeads();
        other->Widen(transaction, -by * other->GetSpareRoom() / spare);
        other->Run(transaction, false);
    }
    spacer.Widen(transaction, by);
    return true;
}

bool MayWiden(const CSystem& bar) { return !bar.GetPart().GetProperties().GetPageBool(setting::ConstrainBarWidths); }

void RespaceInLine(CEditTransaction& transaction, LineSpacers& spacers, CSystem& bar, bool mayWiden)
{
    const CSystemManager::UpdatePause pause(bar.GetManager());
    BarSpacer& spacer = spacers.Find(bar);
    spacer.KeepSignsAtHeads();
    if (const double lacking = mayWiden ? 0 : spacer.FindLackingRoom(); lacking > 0)
        WidenInLine(transaction, spacers, spacer, lacking, false);
    spacer.Run(transaction, mayWiden, true);
}

} // namespace

BarSprings FindNaturalSprings(CSystem& bar, bool withTexts)
{
    return BarSpacer(bar, BarSpacer::AreOpen).MakeNaturalSprings(withTexts);
}

void SpaceNaturally(CEditTransaction& transaction, CSystem& bar, bool signsHavePlaces)
{
    const CSystemManager::UpdatePause pause(bar.GetManager());
    BarSpacer spacer(bar);
    if (signsHavePlaces)
        spacer.KeepSignsAtHeads();
    else
        spacer.LetTextsFollowNotes();
    spacer.RunNaturally(transaction);
    for (const auto& measure : bar.GetMeasures()) {
        SeparateChordSymbols(transaction, *measure);
        KeepMarksOffBarline(transaction, *measure);
    }
}

bool HasCrowdedLyrics(const CMeasure& measure, int verse)
{
    constexpr double Rounding = 20;
    double end = measure.GetContentLeft();
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        const double half = RoomOfSyllable(measure.GetSystem(), event->GetLyric(verse)) / 2;
        const double middle = event->GetLinearX() + HeadOf(measure) / 2;
        if (half == 0)
            continue;
        if (middle - half < end - Rounding)
            return true;
        end = middle + half;
    }
    return end > measure.GetContentLeft() + measure.GetContentWidth() + Rounding;
}

bool CoversRepeatDots(const CSystem& bar)
{
    const auto reachesDots = [](const std::unique_ptr<CMeasure>& measure) {
        const CVerticalEventChunk* last = measure->GetPrevMainEvent(nullptr);
        const double dots = measure->GetContentLeft() + measure->GetContentWidth() - DepthOfRepeat * HeadOf(*measure);
        return last != nullptr && measure->IsVisible() && measure->GetWholeMeasureRest() == nullptr &&
               last->GetLinearX() + HeadOf(*measure) * EventOutline(*last).GetRight() > dots;
    };
    return EndsRepeat(bar) && std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), reachesDots);
}

void Respace(CEditTransaction& transaction, CSystem& bar, bool mayWiden)
{
    LineSpacers spacers(bar.GetPart().FindSystemLineOfBar(bar));
    RespaceInLine(transaction, spacers, bar, mayWiden);
}

bool HasRoomForNextNote(CSystem& bar)
{
    bar.CatchUpTiming();
    BarSpacer spacer(bar);
    return spacer.KeepPlaceForNextNote(true) && spacer.FindLackingRoom() == 0 && spacer.HasRoomForWords();
}

void RespaceForNewNotes(CEditTransaction& transaction, CSystem& bar, bool mayBreakLine)
{
    const CSystemManager::UpdatePause pause(bar.GetManager());
    LineSpacers spacers(bar.GetPart().FindSystemLineOfBar(bar));
    BarSpacer& spacer = spacers.Find(bar);
    spacer.KeepSignsAtHeads();
    spacer.KeepPlaceForNextNote(true);
    const double lacking = spacer.FindLackingRoom();
    if (lacking > 0 && !WidenInLine(transaction, spacers, spacer, lacking, mayBreakLine))
        spacer.KeepPlaceForNextNote(false);
    spacer.Run(transaction, MayWiden(bar));
}

void RespaceAround(CEditTransaction& transaction, CMeasure& measure)
{
    CSystem& bar = measure.GetSystem();
    const CSystemManager::UpdatePause pause(bar.GetManager());
    bar.CatchUpTiming();
    BarSpacer spacer(bar);
    spacer.KeepSignsAtHeads();
    if (!spacer.Run(transaction, MayWiden(bar)))
        spacer.Align(transaction, measure);
}

void CSystem::Respace(CEditTransaction& transaction) { vx::Respace(transaction, *this, MayWiden(*this)); }

void CPart::RespaceAllBars(CEditTransaction& transaction)
{
    std::optional<LineSpacers> spacers;
    for (const auto& bar : systemManager->GetSystems()) {
        SystemLine* line = FindSystemLineOfBar(*bar);
        if (!spacers || line == nullptr || spacers->GetLine() != line)
            spacers.emplace(line);
        RespaceInLine(transaction, *spacers, *bar, MayWiden(*bar));
    }
}

} // namespace vx

// Spacing a bar: each moment gets the room that its notes need, and the rest of the width is shared out by time. Where
// that is too little the other bars of its line give some.
// Lengths are layout units, but for the positions that the elements get in the end.

#include "Score/Layout/BarSpacer.h"

#include "Framework/IO/PropertiesOwner.h"
#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/DocumentSettings.h"
#include "Score/Layout/BarNeeds.h"
#include "Score/Layout/BarSprings.h"
#include "Score/Layout/ElementMoves.h"
#include "Score/Layout/EventOutline.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/SignsOverRests.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <utility>

namespace vx {

namespace {

constexpr double ComfortableShare = 0.25; // with less of its width left over, a bar that may grow does
constexpr double Growth = 1.25;
constexpr double GrowthForNotes = 1.2;  // so that it does not change with each of them
constexpr double GrowthForWords = 1.08; // so that they still fit when the line begins with the bar
constexpr double WidestBar = 1e8;

/// Natural spacing, in widths of a note head.
struct NaturalRoom
{
    double ofNote;   ///< What every note gets,
    double ofEighth; ///< and what an eighth gets besides.
    double least;    ///< The quickest notes get that together.
    double ofEmptyBar;
};
constexpr NaturalRoom RoomToBreakLines = {1.1, 1.3, 0, 8.7};
/// In its line, twice as long a note gets 1.4 times the room. So equal notes stand nearly alike in bars with quick ones
/// and in those without.
constexpr NaturalRoom RoomInLine = {0, 2.3, 1.5, 9};

using Move = ElementMove;

/// Where a sign stands that counts from the note over or under it; see CMeasure::FindEventOfSign.
struct PlaceAtHead
{
    const CMeasureChunk* event = nullptr;
    double heads = 0;     ///< to the right of where the head begins
    bool isClear = false; ///< It stands at none, and counts from the next note.
};

/// An element that takes no room of its own, and the index of the move of the next one that does.
struct Follower
{
    CMeasureChunk* chunk;
    int32_t position;
    size_t nextMove;
    PlaceAtHead place;
    std::optional<int32_t> beat; ///< from which it counts, over a whole rest
};

/// How far behind the start of a head a sign counts from the next one, which may be in the next bar.
int64_t FindWayPastHead(int64_t wayToNext, double headWidth, bool isLastInBar)
{
    const int64_t clear = std::lround(headWidth * 1.5) + 2;
    return isLastInBar ? clear : std::min(clear, wayToNext * 2 / 3 + 1);
}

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
                                        [](const Move& move) { return BarNeeds::AsEvent(*move.chunk) != nullptr; });
    const Move after = nextEvent == moves.end() ? EndOfMeasure : *nextEvent;
    const bool isAtEdge = (isFirst && position == 0) || (isLast && position == MeasureWidth - 1);
    const bool isOutside = position < 0 || position > MeasureWidth || isAtEdge;
    if (isOutside || (before.from == before.to && next.from == next.to && after.from == after.to))
        return position;
    // What stands right beside an element, as markers do, stays on its side of it.
    if (!isLast && next.from - position <= 1)
        return std::max(next.to - 1, before.to);
    if (position - before.from <= 1)
        return before.to + 1;
    int64_t way = int64_t{after.to - before.to} * (position - before.from) / std::max(after.from - before.from, 1);
    if (const CMeasureChunk* event = follower.place.event; event != nullptr) {
        const auto own =
            std::find_if(moves.begin(), moves.end(), [&](const Move& move) { return move.chunk == event; });
        const auto isEvent = [](const Move& move) { return BarNeeds::AsEvent(*move.chunk) != nullptr; };
        const auto lastEvent = std::find_if(std::make_reverse_iterator(own), moves.rend(), isEvent);
        const auto followingEvent = own == moves.end() ? own : std::find_if(std::next(own), moves.end(), isEvent);
        way = KeepBesideNote(event->GetPosition() + std::lround(follower.place.heads * headWidth),
                             lastEvent == moves.rend() ? INT32_MIN : lastEvent->to, event->GetPosition(),
                             followingEvent == moves.end() ? INT32_MAX : followingEvent->to) -
              before.to;
    }
    else if (follower.place.isClear && !isFirst && BarNeeds::AsEvent(*before.chunk) != nullptr)
        way = std::max(way, FindWayPastHead(after.to - before.to, headWidth, nextEvent == moves.end()));
    if (!isLast)
        way = std::min<int64_t>(way, next.to - 1 - before.to);
    return before.to + static_cast<int32_t>(std::max<int64_t>(way, 1));
}

class BarSpacer : public BarNeeds
{
public:
    explicit BarSpacer(CSystem& bar, Lines lines = AreChosen)
        : BarSpacer(bar, lines, bar.GetPart().FindSystemLineOfBar(bar))
    {}
    BarSpacer(CSystem& bar, Lines lines, const SystemLine* line) : BarNeeds(bar, lines, line), line(line)
    {
        TakeWidth();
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
                const CMeasureChunk* event =
                    chunk->tag == tags::Text ? FindFingeredEvent(static_cast<const CTextChunk&>(*chunk)) : nullptr;
                if (event == nullptr)
                    event = measure->FindEventOfSign(*chunk);
                if (event != nullptr && !endsLine)
                    placesAtHeads[chunk.get()] = {
                        event, (chunk->GetPosition() - event->GetPosition()) / HeadAsPositions(*measure), false};
                else if (!endsLine && chunk->CountsWithNotes())
                    placesAtHeads[chunk.get()].isClear = true;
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
        return std::max(width - std::max(needed, RoomToBreakLines.ofEmptyBar * HeadOf(*measures.front())), 0.0);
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
        FindVisitorsBehindClefs(aligned);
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

    void RunNaturally(CEditTransaction& transaction) { Place(transaction, MakeSpringsInLine()); }

    BarSprings MakeNaturalSprings(bool withTexts, NaturalRoom room) const
    {
        return AddNeeds(ListNaturalGaps(room), withTexts);
    }

private:
    bool IsAllRests() const
    {
        return columns.empty() ||
               std::all_of(measures.begin(), measures.end(), std::mem_fn(&CMeasure::GetWholeMeasureRest));
    }

    /// Twice as long a note gets less than twice the room. Between two columns the shortest note that sounds there
    /// counts, and gets the share of its room that it lasts: so triplets stay even against eighths of another staff.
    std::vector<BarSprings::Gap> ListNaturalGaps(NaturalRoom room) const
    {
        const double head = HeadOf(*measures.front());
        if (IsAllRests())
            return std::vector<BarSprings::Gap>(columns.size() + 1,
                                                {0, room.ofEmptyBar * head / (columns.size() + 1.0)});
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
            gaps.push_back({0, head * std::max(room.ofNote + room.ofEighth * std::sqrt(eighths), room.least) * share});
        }
        WidenLonelyNotes(gaps);
        return gaps;
    }

    /// The bar has the room of its line, and is as tight as that leaves it.
    BarSprings MakeSpringsInLine() const
    {
        const auto sum = [](const std::vector<BarSprings::Gap>& gaps) {
            return std::accumulate(gaps.begin(), gaps.end(), 0.0,
                                   [](double before, const BarSprings::Gap& gap) { return before + gap.elastic; });
        };
        std::vector<BarSprings::Gap> gaps = ListNaturalGaps(RoomInLine);
        const double factor = sum(ListNaturalGaps(RoomToBreakLines)) / std::max(sum(gaps), 1.0);
        for (BarSprings::Gap& gap : gaps)
            gap.elastic *= factor;
        return AddNeeds(std::move(gaps), true);
    }

    BarSprings AddNeeds(std::vector<BarSprings::Gap> naturalGaps, bool withTexts) const
    {
        const bool mayBeTight = lines == AreChosen; // They are chosen so that the bars have all their room.
        return IsAllRests() ? BarSprings(std::move(naturalGaps), {})
                            : BarSprings(std::move(naturalGaps), GetDemands(withTexts, mayBeTight), ListGroups());
    }

    /// Beside an eighth under three quick notes of another voice, one under a rest would get less than half as much
    /// room, and the rhythm would limp. A run of such narrow ones stays: it is even in itself.
    void WidenLonelyNotes(std::vector<BarSprings::Gap>& gaps) const
    {
        constexpr double LeastShare = 0.6; // of what its equal neighbours get
        std::vector<double> rooms = {0};   // up to each column
        for (size_t column = 0; column < columns.size(); ++column)
            rooms.push_back(rooms.back() + gaps[column + 1].elastic);
        for (const EqualNotes& run : runs) {
            if (run.count == 1)
                continue;
            double previous = WidestBar;
            size_t first = FindColumn(run.first.start);
            size_t last = FindColumnFrom(first, run.first.start + run.first.length);
            for (int32_t i = 0; i < run.count; ++i) {
                const size_t end = FindColumnFrom(last, run.first.start + (i + 2) * run.first.length);
                const double room = rooms[last] - rooms[first];
                const double next = i + 1 == run.count ? WidestBar : rooms[end] - rooms[last];
                const double factor = LeastShare * std::min(previous, next) / room;
                for (size_t gap = first; gap < last && factor > 1; ++gap)
                    gaps[gap + 1].elastic = std::max(gaps[gap + 1].elastic, factor * (rooms[gap + 1] - rooms[gap]));
                previous = room;
                first = std::exchange(last, end);
            }
        }
    }

    /// Returns false, and does nothing, when they would touch or push the notes together.
    bool PlaceCloseWords(CEditTransaction& transaction)
    {
        constexpr double Unnoticed = 1.01;
        const BarSprings springs = MakeSpringsInLine();
        const bool fits = springs.FindWidth(ClosePull) <= Unnoticed * width;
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

    /// Returns the runs of equal notes in a bar with words: long ones would tear them apart.
    std::vector<BarSprings::Group> ListGroups() const
    {
        constexpr int32_t LeastCount = 3;
        if (lines == AreOpen || !hasLyrics) // The lines break by what each note needs for itself.
            return {};
        std::vector<BarSprings::Group> groups;
        for (const auto& [first, count] : runs) {
            if (count < LeastCount)
                continue;
            BarSprings::Group& group = groups.emplace_back();
            for (int32_t start = first.start, i = 0; i < count; ++i) {
                const size_t column = FindColumn(start);
                group.push_back({column + 1, FindColumn(start += first.length)});
            }
        }
        return groups;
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
        for (const CMeasure* measure : measures)
            FindVisitorsBehindClefs(*measure);
        for (CMeasure* measure : measures)
            Apply(transaction, *measure);
    }

    /// While all still stands where it was. A clef may change only what the other hand has on its staff.
    void FindVisitorsBehindClefs(const CMeasure& measure)
    {
        for (const auto& chunk : measure.GetChunks()) {
            if (chunk->tag != tags::Clef || chunk->GetPosition() <= 0)
                continue;
            const CVerticalEventChunk* next = nullptr;
            ForEachNeighbourWithNotesOn(measure, [&](const CMeasure& neighbour) {
                for (const CVerticalEventChunk* event : neighbour.CollectVerticalEvents()) {
                    const bool isBehind = event->GetPosition() > chunk->GetPosition() &&
                                          (next == nullptr || event->GetPosition() < next->GetPosition());
                    if (isBehind && HasNoteOn(*event, measure))
                        next = event;
                }
            });
            visitorsBehindClefs.erase(chunk.get());
            if (next != nullptr)
                visitorsBehindClefs.emplace(chunk.get(), next);
        }
    }

    static bool HasNoteOn(const CVerticalEventChunk& event, const CMeasure& measure)
    {
        const std::vector<CNoteBaseChunk*> notes = event.CollectNotes();
        return std::any_of(notes.begin(), notes.end(), [&](const CNoteBaseChunk* head) {
            const auto* note = dynamic_cast<const CNoteChunk*>(head);
            const int32_t flag = note == nullptr ? PositionOnOwnStaff : StaffFlagOf(note->GetPosition());
            return (flag == PositionOnStaffAbove || flag == PositionOnStaffBelow) &&
                   FindNeighbourForNotes(*event.GetMeasure(), flag == PositionOnStaffAbove
                                                                  ? &CMeasure::GetPrevStaffMeasure
                                                                  : &CMeasure::GetNextStaffMeasure) == &measure;
        });
    }

    /// Returns the length of the shortest note or rest at the time of each column; 0 where there is none.
    std::vector<int64_t> FindShortestNotes() const
    {
        std::vector<int64_t> shortest(columns.size());
        for (const EqualNotes& run : runs) {
            for (size_t i = FindColumn(run.first.start); i < columns.size() && columns[i].time < run.GetEnd(); ++i) {
                int64_t& length = shortest[i];
                length = length == 0 ? run.first.length : std::min<int64_t>(length, run.first.length);
            }
        }
        return shortest;
    }

    int64_t GetBarLength() const
    {
        const bool byMetre = bar.FollowsMetre() && bar.GetTimeSignature() != nullptr;
        return std::max(bar.GetContentLength(), byMetre ? bar.GetTimeSignature()->GetMeasureLength() : 0);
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

    static std::optional<int32_t> FindBeatOverRest(const CMeasure& measure, const CMeasureChunk& sign)
    {
        const bool hasBeat = sign.CountsWithNotes() && !sign.IsHidden() && !sign.IsLongChunk() &&
                             StandsOverRest(measure, sign.GetPosition());
        return hasBeat ? std::optional(NearestBeatOverRest(measure, sign.GetPosition())) : std::nullopt;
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
                followers.push_back(
                    {chunk.get(), position, moves.size(), FindPlaceAtHead(*chunk), FindBeatOverRest(measure, *chunk)});
        }
        const bool hasNotes = std::any_of(moves.begin(), moves.end(), [&](const Move& move) {
            return AsEvent(*move.chunk) != nullptr || visitorsBehindClefs.count(move.chunk) > 0;
        });
        if (hasNotes) // The clef of a bar that has been emptied waits for the new ones.
            FindTargets(moves, static_cast<int64_t>(HeadAsPositions(measure)),
                        measure.GetContentLength() < GetBarLength());
        if (const CRestChunk* rest = measure.GetWholeMeasureRest()) {
            for (Move& move : moves)
                move.to = move.chunk == rest->GetVerticalEvent() ? MeasureWidth / 2 : move.to;
        }

        MoveInOrder(transaction, moves);
        for (const Follower& follower : followers) {
            const bool wentWithItsNote = follower.chunk->GetPosition() != follower.position;
            // Of a hairpin or "cresc." that also lasts over rests, its notes would take the ends along.
            const RecordTag tag = follower.chunk->tag;
            const bool endsHairpin = tag == EndMarkerTag(tags::Hairpin) || tag == EndMarkerTag(tags::Crescendo);
            const bool isOfHairpin =
                endsHairpin || tag == StartMarkerTag(tags::Hairpin) || tag == StartMarkerTag(tags::Crescendo);
            int32_t position = endsHairpin && follower.position >= MeasureWidth - 1
                                   ? follower.position
                                   : Interpolate(moves, follower, HeadAsPositions(measure));
            if (follower.beat)
                position = KeepOnBeatOverRest(measure, position, *follower.beat);
            if (wentWithItsNote ? isOfHairpin : position != follower.position)
                follower.chunk->SetPositionWithUndo(transaction, position);
        }
    }

    /// Events go to their columns. Grace notes and clefs go into the room before the next event. In a bar that is being
    /// filled the last grace notes wait for theirs, right behind what is there.
    void FindTargets(std::vector<Move>& moves, int64_t head, bool isBeingFilled)
    {
        const auto gap = static_cast<int64_t>(LeastGap * static_cast<double>(head));
        std::vector<int64_t> targets(moves.size());
        std::vector<int32_t> accidentals; // what they and arpeggios take before each, in quarters of a head
        for (const Move& move : moves)
            accidentals.push_back(AsEvent(*move.chunk) == nullptr ? 0 : AsEvent(*move.chunk)->GetRoomBefore());
        int64_t takenFrom = MeasureWidth - std::llround(DepthOfEnd(*measures.front()) * MeasureWidth / width);
        const auto isMain = [](const Move& move) {
            const CVerticalEventChunk* event = AsEvent(*move.chunk);
            return event != nullptr && !event->IsGrace();
        };
        bool waitsForNote = isBeingFilled || std::none_of(moves.begin(), moves.end(), isMain);
        for (size_t i = moves.size(); i-- > 0;) {
            const CVerticalEventChunk* event = AsEvent(*moves[i].chunk);
            if (event == nullptr) {
                if (const auto visitor = visitorsBehindClefs.find(moves[i].chunk); visitor != visitorsBehindClefs.end())
                    takenFrom = std::min(takenFrom, GetOrAddColumn(TimeKeyOf(*visitor->second)).position -
                                                        head * visitor->second->GetRoomBefore() / HeadQuarters);
                targets[i] =
                    takenFrom - static_cast<int64_t>(DistanceBehindClef(*moves[i].chunk) * static_cast<double>(head));
            }
            else if (event->IsGrace()) // They lead to what follows, if only to the barline.
                targets[i] =
                    waitsForNote
                        ? 0
                        : takenFrom - static_cast<int64_t>(RoomBehindGrace(*event) * static_cast<double>(head));
            else
                targets[i] = GetOrAddColumn(TimeKeyOf(*event)).position;
            waitsForNote &= !isMain(moves[i]);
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

    const SystemLine* const line; ///< null before there are pages
    double width;                 ///< that its notes have
    std::map<const CMeasureChunk*, PlaceAtHead> placesAtHeads;
    std::map<const CMeasureChunk*, const CVerticalEventChunk*> visitorsBehindClefs; ///< the first one
    bool isNewMusic = false;
    double placeForNextNote = 0;
};

/// Several symbols over one note stand side by side, as far as the next note lets them. One that stands above another
/// is an alternative to it, and stays there.
void SeparateChordSymbols(CEditTransaction& transaction, const CMeasure& measure)
{
    std::vector<CGuitarChordChunk*> symbols;
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->tag == tags::GuitarChord)
            symbols.push_back(static_cast<CGuitarChordChunk*>(chunk.get()));
    }
    struct Placed
    {
        const CMeasureChunk* note; ///< Null before the first one.
        Extent extent;
        int32_t end;
    };
    std::vector<Placed> placed;
    for (CGuitarChordChunk* symbol : symbols) {
        const auto half = static_cast<int32_t>(BarNeeds::RoomOfChordSymbol(*symbol) / 2);
        const CMeasureChunk* note = measure.FindPrevChunkByTag(symbol, tags::VerticalEvent);
        const auto extent = StaffSign(*symbol).GetExtent();
        const auto isBeside = [&](const Placed& other) {
            const int32_t shared =
                std::min(extent.top, other.extent.top) - std::max(extent.bottom, other.extent.bottom);
            return other.note == note && 2 * shared > extent.top - extent.bottom;
        };
        const auto before = std::find_if(placed.rbegin(), placed.rend(), isBeside);
        if (note != nullptr && before != placed.rend() && symbol->GetLinearX() - half < before->end) {
            const CMeasureChunk* next = measure.FindNextChunkByTag(symbol, tags::VerticalEvent);
            const int32_t last = next != nullptr ? next->GetPosition() - 1 : MeasureWidth;
            const int32_t wanted = std::min(measure.PositionOfX(before->end + half), last);
            symbol->SetPositionWithUndo(transaction, std::max(wanted, symbol->GetPosition()));
        }
        placed.push_back({note, extent, symbol->GetLinearX() + half});
    }
}

/// Returns where a mark over or under the rest of an empty bar stands clear of the barline before it.
int32_t FindPlaceOverRest(const CMeasure& measure, int32_t position)
{
    const int32_t beat = NearestBeatOverRest(measure, position);
    const int32_t clearance = measure.GetNominalClearance();
    int32_t wanted = BarNeeds::RoomAtStart * clearance; // where notes begin
    while (wanted > position && NearestBeatOverRest(measure, wanted) != beat)
        wanted -= std::max(clearance / 4, 1);
    return std::max(wanted, position);
}

/// A mark near the end of the bar moves out of the barline, as far as it still counts from the same note. It passes no
/// other one: the last dynamic of a bar tells how loud the next one is.
void KeepMarksOffBarline(CEditTransaction& transaction, const CMeasure& measure)
{
    std::vector<std::pair<CMeasureChunk*, int32_t>> marks; // with their widths in staff spaces
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->tag == tags::Dynamic)
            marks.emplace_back(chunk.get(), static_cast<const CSimpleMeasureChunk&>(*chunk).GetWidth());
        else if (chunk->tag == StartMarkerTag(tags::Crescendo) || chunk->tag == StartMarkerTag(tags::Accelerando))
            if (const CLongChunkData* word = static_cast<const CLongChunkEnd&>(*chunk).GetData())
                marks.emplace_back(chunk.get(), StaffObstacles::WidthOfWord(*word));
    }
    const int32_t end = measure.GetContentLeft() + measure.GetContentWidth();
    const int32_t step = std::max(measure.GetNominalClearance() / 4, 1);
    const auto countAlike = [&](int32_t position, int32_t other) { // Between two notes they count from the next one.
        const CVerticalEventChunk* note = measure.FindEventOfSign(position);
        return note == measure.FindEventOfSign(other) &&
               (note != nullptr ||
                measure.FindNearestVerticalEvent(position, 1) == measure.FindNearestVerticalEvent(other, 1));
    };
    int32_t least = 0;
    for (const auto& [mark, spaces] : marks) {
        const int32_t position = mark->GetPosition();
        const int32_t width = (spaces + 1) * measure.GetParam(CMeasure::LineSpacing); // with a gap
        int32_t wanted = std::max(measure.PositionOfX(end - width), least);
        while (wanted < position && !countAlike(wanted, position))
            wanted += step;
        if (wanted < position)
            mark->SetPositionWithUndo(transaction, wanted);
        else if (StandsOverRest(measure, position))
            mark->SetPositionWithUndo(transaction, FindPlaceOverRest(measure, position));
        least = std::max(mark->GetPosition(), least);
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
    return BarSpacer(bar, BarSpacer::AreOpen).MakeNaturalSprings(withTexts, RoomToBreakLines);
}

SpringsForLine FindSpringsForLine(CSystem& bar)
{
    const BarSpacer spacer(bar, BarSpacer::AreOpen);
    return {spacer.MakeNaturalSprings(true, RoomToBreakLines), spacer.MakeNaturalSprings(true, RoomInLine)};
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
        const double half = BarNeeds::RoomOfSyllable(measure.GetSystem(), event->GetLyric(verse)) / 2;
        const double middle = event->GetLinearX() + BarNeeds::HeadOf(measure) / 2;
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
        const double dots = measure->GetContentLeft() + measure->GetContentWidth() - BarNeeds::DepthOfEnd(*measure);
        return last != nullptr && measure->IsVisible() && measure->GetWholeMeasureRest() == nullptr &&
               last->GetLinearX() + BarNeeds::HeadOf(*measure) * EventOutline(*last).GetRight() > dots;
    };
    return BarNeeds::EndsRepeat(bar) && std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), reachesDots);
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

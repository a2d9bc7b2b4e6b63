// Spacing a bar: each moment gets the room that its notes need, and the rest of the width is shared out by time. All
// lengths here are positions, of which the bar has MeasureWidth.

#include "Score/Layout/BarSpacer.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <utility>

namespace vx {

namespace {

constexpr int32_t ComfortableRoom = MeasureWidth / 4; // with less left over, a bar that may grow does
constexpr double Growth = 1.25;
constexpr double WidestBar = 1e8; // layout units

// In widths of a note head
constexpr int RoomOfClef = 4;
constexpr int RoomAtStart = 2;
constexpr int ClefDistance = 3; // from the left edge of a clef to the event behind it

// Natural spacing, in widths of a note head: what every note gets, and what an eighth gets besides
constexpr double RoomOfNote = 0.9;
constexpr double RoomOfEighth = 1.3;
constexpr int RoomOfEmptyBar = 8;
constexpr double TightestNatural = 0.75; // of its natural width; the rooms of a narrower bar would not hold its signs

// Texts are not measured, because fonts belong to the GUI thread.
constexpr double LetterOfLyric = 0.48; // of the height of its font
constexpr int32_t LetterOfChord = 600; // layout units
constexpr int32_t StringOfDiagram = 450;

// In staff spaces, with a gap
constexpr double RoomOfPedal = 3.2;
constexpr double RoomOfPedalStar = 1.9;

int32_t RoomOfChordSymbol(const CGuitarChordChunk& symbol)
{
    return std::max((symbol.BuildDocumentChordName().GetLength() + 1) * LetterOfChord,
                    static_cast<int32_t>(symbol.GetChord().GetStringCount() + 2) * StringOfDiagram);
}

double RoomOfSyllable(const CSystem& bar, const LyricSyllable& syllable)
{
    if (syllable.IsEmpty() || syllable.text == "_")
        return 0;
    const tagETextStyle& style = bar.GetScore().textStyles.GetStyle(CETextStyleMgr::LyricStyle);
    const int letters = syllable.text.ToQString().size() + (syllable.separator == '-' ? 1 : 0);
    return (letters + 1) * LetterOfLyric * CTextDataDrawer::GetLinePitch(style, 100);
}

/// How far the texts or signs of an event reach to both sides of it, in layout units.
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

/// What lies between two neighbours of one staff needs this room. The start and the end of the bar are neighbours too.
struct Demand
{
    int32_t from; ///< The times of their columns.
    int32_t to;
    int64_t room;
};
constexpr int32_t StartOfBar = INT32_MIN;
constexpr int32_t EndOfBar = INT32_MAX;

/// One moment of the bar.
struct SpacingColumn
{
    int64_t leftRoom = 0;
    int64_t rightRoom = 0;
    int64_t roomAtBarline = 0; ///< Its right room when it is the last one.
    int32_t x = 0;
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
int32_t Interpolate(const std::vector<Move>& moves, const Follower& follower, int32_t headWidth)
{
    const int32_t position = follower.position;
    const bool isFirst = follower.nextMove == 0;
    const bool isLast = follower.nextMove == moves.size();
    const Move before = isFirst ? Move{nullptr, 0, 0} : moves[follower.nextMove - 1];
    const Move after = isLast ? Move{nullptr, MeasureWidth, MeasureWidth} : moves[follower.nextMove];
    const bool isOutside = position < 0 || position > MeasureWidth || (isFirst && position == 0);
    if (isOutside || (before.from == before.to && after.from == after.to))
        return position;
    // What stands right beside an element, as markers do, stays on its side of it.
    if (!isLast && after.from - position <= 1)
        return std::max(after.to - 1, before.to);
    if (position - before.from <= 1)
        return before.to + 1;
    int64_t way = int64_t{after.to - before.to} * (position - before.from) / (after.from - before.from);
    if (const CMeasureChunk* event = follower.place.event; event != nullptr) {
        const int64_t wanted = event->GetPosition() + std::lround(follower.place.heads * headWidth);
        way = std::min<int64_t>(wanted, after.to - 1) - before.to;
    }
    return before.to + static_cast<int32_t>(std::max<int64_t>(way, 1));
}

class BarSpacer
{
public:
    BarSpacer(CSystem& bar, CEditTransaction& transaction, bool mayWiden)
        : bar(bar), transaction(transaction), mayWiden(mayWiden)
    {
        for (const auto& measure : bar.GetMeasures()) {
            if (!measure->GetStaff().IsOssia())
                measures.push_back(measure.get());
        }
    }

    /// For music that has been spaced before. Call it first: a new width of the bar is also one of all heads.
    void KeepSignsAtHeads()
    {
        for (const CMeasure* measure : measures) {
            const double headWidth = std::max(measure->GetNominalClearance(), 1);
            for (const auto& chunk : measure->GetChunks()) {
                const bool endsLine = chunk->IsLongChunkEnd() && !static_cast<CLongChunkEnd&>(*chunk).IsStartMarker();
                const CMeasureChunk* event = measure->FindEventOfSign(chunk->GetPosition());
                if (event != nullptr && !endsLine)
                    placesAtHeads[chunk.get()] = {event, (chunk->GetPosition() - event->GetPosition()) / headWidth};
            }
        }
    }

    void Run()
    {
        const int64_t length = GetBarLength();
        if (length <= 0)
            return;
        int64_t needed = CollectWithTexts();
        if (mayWiden && MeasureWidth - needed < ComfortableRoom) {
            const double factor = std::max<int64_t>(needed, MeasureWidth) * Growth / MeasureWidth;
            bar.ResizeWithUndo(transaction,
                               static_cast<int32_t>(std::min(std::ceil(factor * bar.GetNominalWidth()), WidestBar)));
            needed = CollectWithTexts();
        }
        if (needed > MeasureWidth)
            needed = Collect(); // the notes count for more
        if (needed > MeasureWidth)
            return;
        ComputePositions(MeasureWidth - needed, length);
        for (CMeasure* measure : measures)
            Apply(*measure);
    }

    int64_t CollectWithTexts()
    {
        Collect();
        for (const CMeasure* measure : measures)
            AddRoomForTexts(*measure);
        return SumOfRooms();
    }

    /// Returns the room that all columns need together.
    int64_t CollectNaturally()
    {
        Collect();
        for (auto& [time, column] : columns)
            column = {};
        const double head = measures.front()->GetNominalClearance();
        if (std::all_of(measures.begin(), measures.end(), std::mem_fn(&CMeasure::GetWholeMeasureRest)))
            columns.begin()->second = {0, static_cast<int64_t>(RoomOfEmptyBar * head)};
        else
            AddRoomByTime(head);
        MeetDemands();
        for (const CMeasure* measure : measures)
            AddRoomForTexts(*measure);
        return columns.empty() ? static_cast<int64_t>(RoomOfEmptyBar * head) : SumOfRooms();
    }

    void RunNaturally()
    {
        if (CollectNaturally() * TightestNatural > MeasureWidth && Collect() <= MeasureWidth)
            return Run();
        // All rooms grow or shrink alike. Only the one at the start of the bar does not grow.
        const int64_t needed = CollectNaturally();
        const int64_t fixed = needed < MeasureWidth && !columns.empty() ? columns.begin()->second.leftRoom : 0;
        const double stretch = static_cast<double>(MeasureWidth - fixed) / std::max<int64_t>(needed - fixed, 1);
        for (auto& [time, column] : columns) {
            if (fixed == 0 || &column != &columns.begin()->second)
                column.leftRoom = static_cast<int64_t>(column.leftRoom * stretch);
            column.rightRoom = static_cast<int64_t>(column.rightRoom * stretch);
        }
        ComputePositions(0, 1);
        for (CMeasure* measure : measures)
            Apply(*measure);
    }

private:
    /// Twice as long a note gets less than twice the room. Between two columns the shortest note that sounds there
    /// counts, and gets the share of its room that it lasts: so triplets stay even against eighths of another staff.
    void AddRoomByTime(double head)
    {
        for (auto column = columns.begin(); column != columns.end(); ++column) {
            const auto next = std::next(column);
            const int64_t length =
                std::max<int64_t>((next == columns.end() ? GetBarLength() : next->first) - column->first, 0);
            const int64_t shortest = std::max(FindShortestNote(column->first), std::max<int64_t>(length, 1));
            const double eighths = static_cast<double>(shortest) * 2 / QuarterNote;
            const double share = static_cast<double>(length) / static_cast<double>(shortest);
            column->second.rightRoom =
                static_cast<int64_t>(head * (RoomOfNote + RoomOfEighth * std::sqrt(eighths)) * share);
        }
    }

    /// Where a staff has less than it needs between two neighbours, the later one moves on. An accidental or a clef has
    /// room enough after a long note, whatever the other staves play meanwhile.
    void MeetDemands()
    {
        std::stable_sort(demands.begin(), demands.end(), [](const Demand& a, const Demand& b) { return a.to < b.to; });
        for (const Demand& demand : demands) {
            int64_t lacking = demand.room;
            int64_t* room = nullptr; // the last one before the later neighbour
            for (auto& [time, column] : columns) {
                if (demand.from == StartOfBar && room == nullptr) {
                    room = &column.leftRoom;
                    lacking -= *room;
                }
                if (time >= demand.to)
                    break;
                if (time >= demand.from) {
                    room = &column.rightRoom;
                    lacking -= *room;
                }
            }
            if (room != nullptr)
                *room += std::max<int64_t>(lacking, 0);
        }
    }

    /// Returns the length of the shortest note or rest at this time; 0 when there is none.
    int64_t FindShortestNote(int32_t time) const
    {
        int64_t shortest = 0;
        for (const Note& note : notes) {
            if (note.start <= time && time < note.start + note.length && (shortest == 0 || note.length < shortest))
                shortest = note.length;
        }
        return shortest;
    }

    /// Syllables and the first chord symbol are centred at their events. Further symbols follow to the right.
    void AddRoomForTexts(const CMeasure& measure)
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
        for (const auto& chunk : measure.GetChunks()) {
            const CVerticalEventChunk* event = AsEvent(*chunk);
            if (event != nullptr && !event->IsGrace()) {
                last = event;
                for (const LyricSyllable& syllable : event->GetLyrics()) {
                    if (const double room = RoomOfSyllable(bar, syllable); room != 0)
                        rows[FirstVerse + syllable.line][TimeKeyOf(*event)] = {room / 2, room / 2};
                }
                if (starWidth != 0)
                    rows[Pedals][TimeKeyOf(*event)].left += std::exchange(starWidth, 0);
            }
            else if (chunk->tag == tags::GuitarChord && last != nullptr) {
                const double room = RoomOfChordSymbol(static_cast<const CGuitarChordChunk&>(*chunk));
                Reach& reach = rows[Chords][TimeKeyOf(*last)];
                reach.right += reach.left == 0 ? room / 2 : room;
                reach.left = reach.left == 0 ? room / 2 : reach.left;
            }
            else if (chunk->tag == tags::Pedal) {
                AddPedal(static_cast<const CPedalChunk&>(*chunk), rows[Pedals], starWidth);
            }
        }
        for (const auto& [row, reaches] : rows)
            AddRoomForRow(reaches);
    }

    /// A star stands before the next event, unless that one has begun already.
    void AddPedal(const CPedalChunk& sign, std::map<int32_t, Reach>& row, double& starWidth)
    {
        const CMeasure& measure = *sign.GetMeasure();
        const double space = measure.GetParam(CMeasure::LineSpacing);
        if (sign.GetKind() == CPedalChunk::Release)
            starWidth = RoomOfPedalStar * space;
        else if (const CVerticalEventChunk* event = measure.FindNearestVerticalEvent(sign.GetPosition(), 0))
            row[TimeKeyOf(*event)].right = RoomOfPedal * space;
    }

    void AddRoomForRow(const std::map<int32_t, Reach>& reaches)
    {
        int64_t lacking = 0; // from here to the middle of the next text, but for that one's half
        int64_t* room = nullptr;
        for (auto& [time, column] : columns) {
            lacking -= column.leftRoom;
            if (const auto reach = reaches.find(time); reach != reaches.end()) {
                const double scale = static_cast<double>(MeasureWidth) / bar.GetNominalWidth();
                const auto left = static_cast<int64_t>(reach->second.left * scale);
                *(room != nullptr ? room : &column.leftRoom) += std::max<int64_t>(lacking + left, 0);
                room = &column.rightRoom;
                lacking = static_cast<int64_t>(reach->second.right * scale);
            }
            lacking -= column.rightRoom;
        }
        if (room != nullptr)
            *room += std::max<int64_t>(lacking, 0);
    }

    int64_t SumOfRooms() const
    {
        int64_t sum = 0;
        for (const auto& [time, column] : columns)
            sum += column.leftRoom + column.rightRoom;
        return sum;
    }

    int64_t GetBarLength() const
    {
        const bool byMetre = bar.FollowsMetre() && bar.GetTimeSignature() != nullptr;
        return std::max(bar.GetContentLength(), byMetre ? bar.GetTimeSignature()->GetMeasureLength() : 0);
    }

    /// Returns the room that all columns need together.
    int64_t Collect()
    {
        columns.clear();
        notes.clear();
        demands.clear();
        for (const CMeasure* measure : measures)
            CollectMeasure(*measure);
        // The last note of a staff asks for no more than others while another staff goes on: its rhythm would limp.
        if (!columns.empty())
            columns.rbegin()->second.rightRoom = columns.rbegin()->second.roomAtBarline + RoomOfEndingRepeat();
        return SumOfRooms();
    }

    /// Its dots stand before the barline.
    int64_t RoomOfEndingRepeat() const
    {
        const CBarlineChunk::Kind kind = bar.GetEndBarline()->GetKind();
        const bool endsRepeat = kind == CBarlineChunk::EndRepeat || kind == CBarlineChunk::EndAndStartRepeat;
        return endsRepeat ? measures.front()->GetNominalClearance() * 5 / 4 : 0;
    }

    bool OpensLine() const
    {
        const SystemLine* line = bar.GetPart().FindSystemLineOfBar(bar);
        return bar.IsFirstInPart() || (line != nullptr && &line->FirstBar() == &bar);
    }

    void CollectMeasure(const CMeasure& measure)
    {
        const int64_t head = measure.GetNominalClearance();
        int64_t roomBefore = 0; // for the grace notes and clefs since the last event
        SpacingColumn* lastColumn = nullptr;
        Demand demand = {StartOfBar, 0, 0}; // of the last event, or of the start
        for (const auto& chunk : measure.GetChunks()) {
            if (chunk->tag == tags::Clef && chunk.get() != measure.FindClefBeforeSignatures() &&
                (chunk->GetPosition() != 0 || !OpensLine()))
                roomBefore += RoomOfClef * head;
            const CVerticalEventChunk* event = AsEvent(*chunk);
            if (event == nullptr)
                continue;
            const int64_t left = head * event->GetLeftExtra() / 4;
            const int64_t right = head * event->GetRightExtent() / 4;
            if (event->IsGrace()) {
                roomBefore += left + right;
                continue;
            }
            const int32_t time = TimeKeyOf(*event);
            for (const CDurationChunk* chunk : event->CollectVoices())
                notes.push_back({time, chunk->GetLength(true)});
            const int64_t before = left + roomBefore + (time == 0 ? RoomAtStart * head : 0);
            demands.push_back({demand.from, time, demand.room + before});
            demand = {time, EndOfBar, right + head / 3};
            SpacingColumn& column = columns[time];
            column.leftRoom = std::max(column.leftRoom, before);
            column.rightRoom = std::max(column.rightRoom, right);
            column.roomAtBarline =
                std::max(column.roomAtBarline, right + (chunk == measure.GetChunks().back() ? head : 0));
            roomBefore = 0;
            lastColumn = &column;
        }
        demands.push_back({demand.from, EndOfBar, demand.room + std::max(roomBefore, head) + RoomOfEndingRepeat()});
        if (lastColumn != nullptr && roomBefore != 0)
            lastColumn->roomAtBarline = std::max(lastColumn->roomAtBarline, lastColumn->rightRoom + roomBefore);
    }

    void ComputePositions(int64_t freeRoom, int64_t length)
    {
        double x = 0;
        int64_t timeBefore = 0;
        for (auto& [time, column] : columns) {
            x += static_cast<double>((time - timeBefore) * freeRoom) / length + column.leftRoom;
            column.x = static_cast<int32_t>(x);
            x += column.rightRoom;
            timeBefore = time;
        }
    }

    void Apply(CMeasure& measure)
    {
        std::vector<Move> moves; // of the elements that keep their order
        std::vector<Follower> followers;
        for (const auto& chunk : measure.GetChunks()) {
            const int32_t position = chunk->GetPosition();
            if (chunk->tag == tags::VerticalEvent || (chunk->tag == tags::Clef && position > 0))
                moves.push_back({chunk.get(), position, position});
            else if (chunk->tag != tags::Clef && chunk->tag != tags::Text) // Texts stay where the user put them.
                followers.push_back({chunk.get(), position, moves.size(), placesAtHeads[chunk.get()]});
        }
        FindTargets(moves, measure.GetNominalClearance());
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
            const int32_t position = Interpolate(moves, follower, measure.GetNominalClearance());
            if (!wentWithItsNote && position != follower.position)
                follower.chunk->SetPositionWithUndo(transaction, position);
        }
    }

    /// Events go to their columns. Grace notes and clefs go into the room before the next event.
    void FindTargets(std::vector<Move>& moves, int64_t head)
    {
        const int64_t gap = head + head / 4;
        std::vector<int64_t> targets(moves.size());
        int64_t takenFrom = MeasureWidth;
        bool eventFollows = false;
        for (size_t i = moves.size(); i-- > 0;) {
            const CVerticalEventChunk* event = AsEvent(*moves[i].chunk);
            if (event == nullptr)
                targets[i] = takenFrom - ClefDistance * head;
            else if (!event->IsGrace())
                targets[i] = columns[TimeKeyOf(*event)].x;
            else // One that ends the bar stays right behind the event before it.
                targets[i] = eventFollows ? takenFrom - std::max(gap, head * event->GetRightExtent() / 4) : 0;
            eventFollows |= event != nullptr && !event->IsGrace();
            takenFrom = targets[i] - (event == nullptr ? 0 : head * event->GetLeftExtra() / 4);
        }
        for (size_t i = 0; i < moves.size(); ++i) {
            const int64_t previous = i == 0 ? 0 : moves[i - 1].to;
            const CVerticalEventChunk* before = i == 0 ? nullptr : AsEvent(*moves[i - 1].chunk);
            const CVerticalEventChunk* own = AsEvent(*moves[i].chunk);
            const int quarters =
                (before == nullptr ? 0 : before->GetRightExtent() + 2) + (own == nullptr ? 0 : own->GetLeftExtra());
            const int64_t room = std::max(gap, head * quarters / 4);
            const int64_t roomBehind = static_cast<int64_t>(moves.size() - 1 - i);
            const int64_t target = targets[i] > previous ? targets[i] : previous + (i == 0 ? 1 : room);
            moves[i].to = static_cast<int32_t>(std::max<int64_t>(std::min(target, MeasureWidth - roomBehind), 0));
        }
    }

    CSystem& bar;
    CEditTransaction& transaction;
    const bool mayWiden;
    std::vector<CMeasure*> measures; ///< without those of ossias
    std::map<const CMeasureChunk*, PlaceAtHead> placesAtHeads;
    std::map<int32_t, SpacingColumn> columns; ///< by their time
    std::vector<Note> notes;
    std::vector<Demand> demands;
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
        const int32_t half = RoomOfChordSymbol(*symbol) / 2;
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

} // namespace

int32_t FindNaturalWidth(CEditTransaction& transaction, CSystem& bar)
{
    const auto needed = static_cast<double>(BarSpacer(bar, transaction, false).CollectNaturally());
    return static_cast<int32_t>(std::clamp(needed * bar.GetNominalWidth() / MeasureWidth, 1.0, WidestBar));
}

void SpaceNaturally(CEditTransaction& transaction, CSystem& bar)
{
    // The rooms are shares of the nominal width, while the notes have only what the signatures leave of it.
    const int32_t nominal = bar.GetNominalWidth();
    const int32_t stretched = bar.GetWidth();
    const CSystemManager::UpdatePause pause(bar.GetManager());
    bar.SetWidth(bar.GetMeasure(0)->GetContentWidth());
    BarSpacer(bar, transaction, false).RunNaturally();
    bar.SetWidth(nominal);
    bar.ScaleWidth(static_cast<double>(stretched) / nominal);
    for (const auto& measure : bar.GetMeasures())
        SeparateChordSymbols(transaction, *measure);
}

bool HasCrowdedLyrics(const CMeasure& measure, int verse)
{
    double end = measure.GetContentLeft();
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        const double half = RoomOfSyllable(measure.GetSystem(), event->GetLyric(verse)) / 2;
        if (half == 0)
            continue;
        if (event->GetLinearX() - half < end)
            return true;
        end = event->GetLinearX() + half;
    }
    return end > measure.GetContentLeft() + measure.GetContentWidth();
}

void CSystem::Respace(CEditTransaction& transaction)
{
    const CSystemManager::UpdatePause pause(*manager);
    UpdateTiming();
    BarSpacer spacer(*this, transaction, !GetPart().GetProperties().GetPageBool(setting::ConstrainBarWidths));
    spacer.KeepSignsAtHeads();
    spacer.Run();
}

} // namespace vx

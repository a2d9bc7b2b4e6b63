// Spacing a bar: each moment gets the room that its notes need, and the rest of the width is shared out by time. All
// lengths here are positions, of which the bar has MeasureWidth.

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace vx {

namespace {

constexpr int32_t ComfortableRoom = MeasureWidth / 4; // with less left over, a bar that may grow does
constexpr double Growth = 1.25;
constexpr double WidestBar = 1e8; // layout units

// In widths of a note head
constexpr int RoomOfClef = 3;
constexpr int RoomAtStart = 2;
constexpr int ClefDistance = 2; // from the left edge of a clef to the event behind it

/// One moment of the bar.
struct SpacingColumn
{
    int64_t leftRoom = 0;
    int64_t rightRoom = 0;
    int32_t x = 0;
};

/// Where an event of a staff stood before, and where its column stands now.
struct Shift
{
    int32_t from;
    int32_t to;
};

CVerticalEventChunk* AsEvent(CMeasureChunk& chunk)
{
    return chunk.tag == tags::VerticalEvent ? static_cast<CVerticalEventChunk*>(&chunk) : nullptr;
}

int32_t TimeKeyOf(const CVerticalEventChunk& event) { return event.GetTime() - event.GetTimeShift(); }

/// Markers of spanners follow their notes by themselves, and texts stay where the user put them.
bool FollowsEvents(const CMeasureChunk& chunk)
{
    if (chunk.IsLongChunkEnd())
        return SpannerTag(chunk.tag) == tags::Ossia;
    return chunk.tag != tags::VerticalEvent && chunk.tag != tags::Clef && chunk.tag != tags::Text;
}

/// The shifts of the events on both sides of a position; the ends of the bar stay where they are.
std::pair<Shift, Shift> ShiftsAround(const std::vector<Shift>& shifts, int32_t position)
{
    const auto after =
        std::find_if(shifts.begin(), shifts.end(), [&](const Shift& shift) { return shift.from >= position; });
    return {after == shifts.begin() ? Shift{0, 0} : after[-1],
            after == shifts.end() ? Shift{MeasureWidth, MeasureWidth} : *after};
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

    void Run()
    {
        const int64_t length = GetBarLength();
        if (length <= 0)
            return;
        int64_t needed = Collect();
        if (mayWiden && MeasureWidth - needed < ComfortableRoom) {
            const double factor = std::max<int64_t>(needed, MeasureWidth) * Growth / MeasureWidth;
            bar.ResizeWithUndo(transaction,
                               static_cast<int32_t>(std::min(std::ceil(factor * bar.GetNominalWidth()), WidestBar)));
            needed = Collect();
        }
        if (needed > MeasureWidth)
            return;
        ComputePositions(MeasureWidth - needed, length);
        for (CMeasure* measure : measures)
            Apply(*measure);
    }

private:
    int64_t GetBarLength() const
    {
        const bool byMetre = bar.FollowsMetre() && bar.GetTimeSignature() != nullptr;
        return std::max(bar.GetContentLength(), byMetre ? bar.GetTimeSignature()->GetMeasureLength() : 0);
    }

    /// Returns the room that all columns need together.
    int64_t Collect()
    {
        columns.clear();
        for (const CMeasure* measure : measures)
            CollectMeasure(*measure);
        int64_t needed = 0;
        for (const auto& [time, column] : columns)
            needed += column.leftRoom + column.rightRoom;
        return needed;
    }

    void CollectMeasure(const CMeasure& measure)
    {
        const int64_t head = measure.GetNominalClearance();
        int64_t roomBefore = 0; // for the grace notes and clefs since the last event
        for (const auto& chunk : measure.GetChunks()) {
            if (chunk->tag == tags::Clef && chunk->GetPosition() != 0)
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
            SpacingColumn& column = columns[time];
            column.leftRoom = std::max(column.leftRoom, left + roomBefore + (time == 0 ? RoomAtStart * head : 0));
            column.rightRoom = std::max(column.rightRoom, right + (chunk == measure.GetChunks().back() ? head : 0));
            roomBefore = 0;
        }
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
        std::vector<CMeasureChunk*> chunks;
        std::map<const CMeasureChunk*, int32_t> targets;
        std::vector<Shift> shifts;
        for (const auto& chunk : measure.GetChunks()) {
            chunks.push_back(chunk.get());
            const CVerticalEventChunk* event = AsEvent(*chunk);
            if (event != nullptr && !event->IsGrace()) {
                targets[event] = columns[TimeKeyOf(*event)].x;
                shifts.push_back({event->GetPosition(), targets[event]});
            }
        }
        for (const CMeasureChunk* chunk : chunks) {
            if (chunk->tag == tags::Clef && chunk->GetPosition() > 0) {
                const auto [before, after] = ShiftsAround(shifts, chunk->GetPosition());
                targets[chunk] = std::max(before.to + 1, after.to - ClefDistance * measure.GetNominalClearance());
            }
        }

        // No element may pass its neighbour, so one that is held up gets further in the next round.
        for (size_t round = 0; round < chunks.size() && MoveTowardTargets(chunks, targets); ++round) {
        }

        for (CMeasureChunk* chunk : chunks) {
            if (FollowsEvents(*chunk))
                Move(*chunk, Interpolate(shifts, chunk->GetPosition()));
        }
        if (const CRestChunk* rest = measure.GetWholeMeasureRest())
            Move(*rest->GetVerticalEvent(), MeasureWidth / 2);
    }

    bool MoveTowardTargets(const std::vector<CMeasureChunk*>& chunks,
                           const std::map<const CMeasureChunk*, int32_t>& targets)
    {
        bool moved = false;
        for (CMeasureChunk* chunk : chunks) {
            if (const auto target = targets.find(chunk); target != targets.end())
                moved |= Move(*chunk, target->second);
        }
        for (CMeasureChunk* chunk : chunks) {
            if (const CVerticalEventChunk* event = AsEvent(*chunk); event != nullptr && event->IsGrace())
                moved |= Move(*chunk, PlaceOfGraceEvent(*event));
        }
        return moved;
    }

    static int32_t PlaceOfGraceEvent(const CVerticalEventChunk& event)
    {
        const CMeasure& measure = *event.GetMeasure();
        if (const CMeasureChunk* next = measure.FindNextChunkByTag(&event, tags::VerticalEvent))
            return next->GetPosition() - 1;
        if (const CMeasureChunk* previous = measure.FindPrevChunkByTag(&event, tags::VerticalEvent))
            return previous->GetPosition() + 1;
        return event.GetPosition();
    }

    static int32_t Interpolate(const std::vector<Shift>& shifts, int32_t position)
    {
        const auto [before, after] = ShiftsAround(shifts, position);
        if (after.from == before.from)
            return position;
        const double share = (static_cast<double>(position) - before.from) / (after.from - before.from);
        return static_cast<int32_t>(before.to + (after.to - before.to) * share);
    }

    /// As near to the target as its neighbours let it. False when it stays where it is.
    bool Move(CMeasureChunk& chunk, int32_t target)
    {
        if (target == chunk.GetPosition())
            return false;
        const int32_t allowed = chunk.CheckPosition(target);
        return allowed != chunk.GetPosition() && chunk.SetPositionWithUndo(transaction, allowed);
    }

    CSystem& bar;
    CEditTransaction& transaction;
    const bool mayWiden;
    std::vector<CMeasure*> measures;          ///< without those of ossias
    std::map<int32_t, SpacingColumn> columns; ///< by their time
};

} // namespace

void CSystem::Respace(CEditTransaction& transaction)
{
    BarSpacer(*this, transaction, !GetPart().GetProperties().GetPageBool(setting::ConstrainBarWidths)).Run();
}

} // namespace vx

/*
 * Ties signs that affect playing to the events they count from, across an edit that may shift
 * heads and positions. An object has to be built before the edit, when Remember stores for such
 * signs the ids of the event they stand at and of the one behind. Keep runs afterwards: it asks
 * FindPosition for a place where each remembered sign has its former event again, and hands all
 * targets of a measure to MoveInOrder together. Ids rather than pointers are stored, so an event
 * that the edit removed is simply not found.
 */
#include "Score/Layout/NotesOfSigns.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Layout/ElementMoves.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vx {

namespace {

/// Whether it is an end of a line that changes how notes are played.
bool EndsPlayedLine(const CMeasureChunk& sign)
{
    // The tag check has to come before the cast, and an end may have no data.
    const CLongChunkData* line = sign.IsLongChunkEnd() ? static_cast<const CLongChunkEnd&>(sign).GetData() : nullptr;
    return line != nullptr && (line->tag == tags::Hairpin || line->tag == tags::Crescendo ||
                               line->tag == tags::Accelerando || line->tag == tags::PedalLine);
}

// Signs that fail this test are never remembered, so Keep gives them their present position as
// their target.
bool IsPlayed(const CMeasureChunk& sign)
{
    return sign.tag == tags::Dynamic || sign.tag == tags::TempoMark || sign.tag == tags::TempoSymbol ||
           sign.tag == tags::Pedal || EndsPlayedLine(sign);
}

template <class Function>
void ForEachMeasure(const CScore& score, Function function)
{
    for (const auto& part : score.GetParts()) {
        for (const auto& staff : part->GetSystemManager().GetStaves()) {
            for (const CMeasure* measure : staff->GetMeasures()) {
                if (!measure->HoldsOnlyVerticalEvents())
                    function(*measure);
            }
        }
    }
}

const CVerticalEventChunk* FindNext(const CMeasure& measure, int32_t position)
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    const auto next = std::find_if(events.begin(), events.end(),
                                   [&](const CVerticalEventChunk* event) { return event->GetPosition() > position; });
    return next == events.end() ? nullptr : *next;
}

/// Otherwise no sign stands at a note yet.
bool IsLaidOut(const CMeasure& measure)
{
    // A sign exactly at the first event must belong to it once the layout is there. A measure
    // without events counts as not laid out, and nothing in it is remembered.
    const CVerticalEventChunk* first = measure.GetNextVerticalEvent(nullptr);
    return first != nullptr && measure.FindEventOfSign(first->GetPosition()) != nullptr;
}

/// A sign whose note has gone may have come to another one. Returns the note right before it, or null.
const CVerticalEventChunk* FindNoteBefore(const std::vector<CVerticalEventChunk*>& events, int32_t position,
                                          int32_t farthest)
{
    // Going backwards through events in order of position, the first hit is the nearest. If that
    // is a rest, the result is null rather than an earlier note.
    const auto found = std::find_if(events.rbegin(), events.rend(), [&](const CVerticalEventChunk* event) {
        return event->GetPosition() <= position && position - event->GetPosition() <= farthest;
    });
    return found == events.rend() || (*found)->CollectNotes().empty() ? nullptr : *found;
}

int32_t IdOf(const CVerticalEventChunk* event) { return event == nullptr ? 0 : event->GetId(); }

} // namespace

NotesOfSigns::NotesOfSigns(const CScore& score)
{
    ForEachMeasure(score, [&](const CMeasure& measure) { Remember(measure, false); });
}

NotesOfSigns::NotesOfSigns(const CMeasure& measure) { Remember(measure, true); }

void NotesOfSigns::Remember(const CMeasure& measure, bool onlyAtNotes)
{
    const bool isLaidOut = IsLaidOut(measure);
    for (const auto& sign : measure.GetChunks()) {
        const int32_t position = sign->GetPosition();
        if (!isLaidOut || !IsPlayed(*sign))
            continue;
        const CVerticalEventChunk* own = measure.FindEventOfSign(position);
        // An own id of 0 records that the sign stood between events. Over a whole score a rest can
        // be the own event too; with onlyAtNotes it can't.
        if (!onlyAtNotes || (own != nullptr && !own->CollectNotes().empty()))
            signs[sign->GetId()] = {measure.GetId(), IdOf(own), IdOf(FindNext(measure, position))};
    }
}

void NotesOfSigns::Keep(CEditTransaction& transaction, CScore& score) const
{
    // The signs are compared with where the notes stand now, so the layout must be current. The
    // overload for a single measure leaves that to its caller.
    score.UpdateLayout();
    ForEachMeasure(score, [&](const CMeasure& measure) { Keep(transaction, measure); });
}

void NotesOfSigns::Keep(CEditTransaction& transaction, const CMeasure& measure) const
{
    std::vector<ElementMove> moves;
    // Signs that stay are listed too, with equal start and target.
    for (const auto& sign : measure.GetChunks()) {
        const auto wanted = signs.find(sign->GetId());
        const int32_t position =
            wanted == signs.end() ? sign->GetPosition() : FindPosition(measure, *sign, wanted->second);
        moves.push_back({sign.get(), sign->GetPosition(), position});
    }
    const auto countAlike = [&](const ElementMove& move, const ElementMove& other) {
        const auto notes = signs.find(move.chunk->GetId()), ofOther = signs.find(other.chunk->GetId());
        return notes != signs.end() && ofOther != signs.end() && notes->second.own == ofOther->second.own &&
               notes->second.next == ofOther->second.next;
    };
    // Signs with the same notes keep their order: one that would pass its successor stops at the
    // same position. Going backwards carries this through a chain, so targets 50, 45, 40 all
    // become 40.
    for (size_t i = moves.size(); i-- > 1;) { // Only one of two may have had to move.
        if (moves[i - 1].to > moves[i].to && countAlike(moves[i - 1], moves[i]))
            moves[i - 1].to = moves[i].to;
    }
    MoveInOrder(transaction, moves);
}

/// Returns the nearest position that I can find at which the sign has its former note.
int32_t NotesOfSigns::FindPosition(const CMeasure& measure, const CMeasureChunk& sign, const Notes& wanted) const
{
    const int32_t position = sign.GetPosition();
    const CVerticalEventChunk* present = measure.FindEventOfSign(position);
    if (IdOf(present) == wanted.own)
        return position;
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    const auto find = [&](int32_t id) {
        const auto found = std::find_if(events.begin(), events.end(),
                                        [&](const CVerticalEventChunk* event) { return event->GetId() == id; });
        return found == events.end() ? nullptr : *found;
    };
    const CVerticalEventChunk* own = find(wanted.own);
    // The former note is gone and the sign stands at none, so the note close before it takes over.
    if (own == nullptr && wanted.own != 0 && present == nullptr)
        own = FindNoteBefore(events, position, 2 * measure.GetNominalClearance());
    if (own != nullptr && measure.FindEventOfSign(own->GetPosition()) == own) {
        int32_t distance = position - own->GetPosition();
        // Draws the sign towards its note by an eighth at a time, keeping its side and as much of
        // its distance as possible. From 20 it tries 17, 14, 12 and so on; division rounds towards
        // zero, so it ends at 1 or -1 at the latest.
        while (std::abs(distance) > 1 && measure.FindEventOfSign(own->GetPosition() + distance) != own)
            distance = distance * 7 / 8;
        return own->GetPosition() + distance;
    }
    // From here on, only a sign that stood between events and now touches one is left to move.
    if (wanted.own != 0 || present == nullptr || wanted.measure != measure.GetId())
        return position;
    // It stood between two notes, and counts from the second one where they have come too close for that.
    const CVerticalEventChunk* next = find(wanted.next);
    const int32_t end = next == nullptr ? MeasureWidth : next->GetPosition();
    // Moves left if the sign has run into the event behind it, otherwise right, away from the one
    // before. The step is at least 1, as 0 would never end the loop.
    const int32_t step = std::max(measure.GetNominalClearance() / 8, 1) * (present == next ? -1 : 1);
    int32_t clear = position;
    while (clear < end && measure.FindEventOfSign(clear) == present)
        clear += step;
    // Without a free place, a sign at the following event stays, since it counts from that one
    // anyway. Otherwise it goes right before that event or the end of the measure, but never back.
    return measure.FindEventOfSign(clear) == nullptr ? clear : present == next ? position : std::max(end - 1, position);
}

} // namespace vx

/*
 * Divides chords and rests that sound across the place of a new barline, so that each side gets
 * values of its own, tied where they are notes. The split time is that of the first event behind
 * the barline, looked for in all staves of the bar. DivideAtNewBarline works out the parts of a
 * held chord, shortens the chord to the first one and inserts the others. FindPlaceOfNewBarline
 * changes nothing: it tests with the same list of parts whether a place can be divided, and
 * otherwise looks for the nearest one between events that can.
 */
#include "Score/Edits/HeldChords.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Measure.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <optional>
#include <set>

namespace vx {

namespace {

// Tries the values from the longest to the shortest, each with none, one and two dots, and takes
// the first within the tolerance. Three quarters give a dotted half; five eighths give nothing,
// since a half lasts four, six or seven eighths with its dots and a quarter at most three and a
// half.
std::optional<TimedValue> FindValueThatLasts(int32_t start, int32_t length)
{
    constexpr int32_t MostDots = 2;
    for (int32_t code = duration::Breve; code <= duration::HundredTwentyEighth; ++code) {
        for (int32_t dots = 0; dots <= MostDots; ++dots) {
            if (std::abs(DurationLength(code, dots) - length) <= TimedVoice::Tolerance)
                return TimedValue{start, code, dots};
        }
    }
    return std::nullopt;
}

// In a tuplet the value has the written length, while its start remains the time at which it
// sounds.
struct Part
{
    TimedValue value;
    bool isInTuplet = false;
};

/// What begins first behind the new barline.
struct FirstBehind
{
    // The time decides where held chords are split. The position is reused for parts that start at
    // this time, so that they line up with this chunk.
    int32_t time;
    int32_t position;
    const CDurationChunk* chunk;
};

// The clamp leaves at least one position on either side, even when x lies on the edge of the
// measure or outside it.
int32_t CutOf(const CMeasure& measure, int32_t x) { return std::clamp(measure.PositionOfX(x), 1, MeasureWidth - 1); }

// The position decides what is behind the barline, but the earliest time wins, whatever staff or
// voice it is in. At equal times the one met first stays. Without anything behind the cut there is
// no result, and nothing needs dividing.
std::optional<FirstBehind> FindFirstBehind(const CSystem& bar, int32_t x)
{
    std::optional<FirstBehind> first;
    for (const auto& measure : bar.GetMeasures()) {
        if (measure->GetWholeMeasureRest() != nullptr)
            continue; // It stands in the middle, and begins at the start.
        for (const TimedVoice& timed : TimeVoices(*measure)) {
            const int32_t position = timed.chunk->GetPosition();
            if (position >= CutOf(*measure, x) && (!first || timed.start < first->time))
                first = {timed.start, position, timed.chunk};
        }
    }
    return first;
}

/// When a tuplet lasts that the new barline goes through. Others can only be divided there under one of their own.
struct DividedTuplet
{
    int32_t start;
    int32_t end;
};

// Accepts a tuplet that is not nested in another. Its span grows from the time of the split over
// the members in this measure: for a triplet that fills the second beat, cut before its second
// note, it comes to run from the start of that beat to its end.
std::optional<DividedTuplet> FindDividedTuplet(const FirstBehind& behind)
{
    const CTupletChunkData* tuplet = behind.chunk->GetTuplet(0);
    if (tuplet == nullptr || behind.chunk->GetTuplet(1) != nullptr || behind.chunk->IsTremoloPart())
        return std::nullopt;
    DividedTuplet divided = {behind.time, behind.time};
    for (const TimedVoice& timed : TimeVoices(*behind.chunk->GetMeasure())) {
        if (timed.chunk->GetTuplet(0) == tuplet) {
            divided.start = std::min(divided.start, timed.start);
            divided.end = std::max(divided.end, timed.end);
        }
    }
    return divided;
}

using Ratio = std::optional<CDurationChunk::TupletRatio>;

/// Adds what lasts from one time to another, in a tuplet if there is a ratio. Returns false when no values do.
bool AddParts(std::vector<Part>& parts, int32_t start, int32_t end, const Ratio& ratio)
{
    // An empty stretch counts as success, so callers can ask for a piece before or after a tuplet
    // without checking that there is one.
    if (start >= end)
        return true;
    if (ratio) {
        // Turns sounding time into written time. In a triplet of 3 to 2, a third of a quarter
        // times 3/2 is half a quarter, so an eighth is looked for. A tuplet part must be one
        // single value; it is not split further.
        const int64_t written = int64_t{end - start} * ratio->actual / ratio->normal;
        const auto value = FindValueThatLasts(start, static_cast<int32_t>(written));
        if (value)
            parts.push_back({*value, true});
        return value.has_value();
    }
    const std::vector<TimedValue> plain = ListValuesBetween(start, end);
    for (const TimedValue& value : plain)
        parts.push_back({value});
    return !plain.empty();
}

/// The values of a chord that is held over the new barline. Nothing when there are none.
std::vector<Part> ListPartsOfHeld(const TimedVoice& held, const FirstBehind& behind)
{
    // First the chord is split where it is, in its own tuplet if it has one.
    std::vector<Part> parts;
    const Ratio own = held.chunk->GetTupletRatio();
    if (AddParts(parts, held.start, behind.time, own) && AddParts(parts, behind.time, held.end, own))
        return parts;
    // The failed attempt may have added some parts already.
    parts.clear();
    const auto tuplet = FindDividedTuplet(behind);
    // A chord that is in a tuplet itself is not put under a second one.
    if (!tuplet || own)
        return {};
    const Ratio ratio = behind.chunk->GetTupletRatio();
    // A half note from the first beat, against a triplet on the second that is cut before its
    // second note, becomes a plain quarter, a triplet eighth and a triplet quarter. The fourth
    // piece is empty, as the chord ends with the triplet.
    const int32_t from = std::max(held.start, tuplet->start);
    const int32_t to = std::min(held.end, tuplet->end);
    const bool isDivided = AddParts(parts, held.start, from, {}) && AddParts(parts, from, behind.time, ratio) &&
                           AddParts(parts, behind.time, to, ratio) && AddParts(parts, to, held.end, {});
    return isDivided ? parts : std::vector<Part>();
}

// Using an event that is already at this position keeps the voices there in one event.
CVerticalEventChunk& FindOrInsertEvent(CEditTransaction& transaction, CMeasure& measure, int32_t position)
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    const auto isThere = [&](const CVerticalEventChunk* event) { return event->GetPosition() == position; };
    const auto found = std::find_if(events.begin(), events.end(), isThere);
    return found != events.end() ? **found : InsertVerticalEvent(transaction, measure, position);
}

/// Whether the parts behind the first one come to stand one after the other where their voice has nothing else.
bool HasRoomFor(const CDurationChunk& held, const std::vector<int32_t>& positions)
{
    // The first position is left out of the search because the held chord itself stands there.
    // Equal or falling positions are refused too, since two parts of one voice cannot share a
    // place.
    for (const CVerticalEventChunk* event : held.GetMeasure()->CollectVerticalEvents()) {
        if (event->GetVoiceChunk(held.GetVoice()) != nullptr &&
            std::find(positions.begin() + 1, positions.end(), event->GetPosition()) != positions.end())
            return false;
    }
    return std::adjacent_find(positions.begin(), positions.end(), std::greater_equal<>()) == positions.end();
}

/// Those that end with a chord or rest go on to its last part.
void StretchTuplets(CEditTransaction& transaction, const CDurationChunk& held, int32_t position)
{
    // The end marker goes one position past the last part, so that the parts inserted afterwards
    // are covered. A marker that is already further on stays.
    for (CLongChunkData* tuplet : held.GetSpanners(tags::Tuplet)) {
        if (tuplet->GetCovered().back() == &held && tuplet->GetEndMarker()->GetPosition() <= position)
            tuplet->GetEndMarker()->MoveToMeasure(transaction, *held.GetMeasure(), position + 1);
    }
}

/// Tuplets that hold for all voices, but only cover another one, would take in the new parts.
void KeepTupletsFrom(CEditTransaction& transaction, const CMeasure& measure, int voice)
{
    // They are collected first, so that no tuplet changes while the pieces are being gone through.
    std::vector<CLongChunkData*> tuplets;
    for (const CLongChunk* piece : measure.GetPieces()) {
        if (piece->GetData().tag == tags::Tuplet && piece->GetData().GetVoice() == CLongChunkData::AllVoices)
            tuplets.push_back(&piece->GetData());
    }
    for (CLongChunkData* tuplet : tuplets) {
        const std::vector<CDurationChunk*>& covered = tuplet->GetCovered();
        // A tuplet that covers nothing counts as belonging to the divided voice, and so is left as
        // it is. So is one that covers several voices.
        const int own = covered.empty() ? voice : covered.front()->GetVoice();
        if (own != voice && std::all_of(covered.begin(), covered.end(),
                                        [&](const CDurationChunk* chunk) { return chunk->GetVoice() == own; }))
            tuplet->ChangeVoice(transaction, own);
    }
}

/// Over the parts that need one, like that of a chord behind the new barline.
void AddTuplet(CEditTransaction& transaction, const CDurationChunk& held, const std::vector<Part>& parts,
               const std::vector<int32_t>& positions, const CDurationChunk& model)
{
    // The parts in a tuplet follow each other without a gap, so the first and the last are enough
    // to place it. It reaches one position beyond them on both sides.
    std::vector<int32_t> covered;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (parts[i].isInTuplet)
            covered.push_back(positions[i]);
    }
    if (covered.empty())
        return;
    CMeasure& measure = *held.GetMeasure();
    CTupletChunkData& tuplet =
        CreateTuplet(transaction, {&measure, covered.front() - 1}, {&measure, covered.back() + 1});
    tuplet.ChangeVoice(transaction, held.GetVoice());
    tuplet.SetTupletRatioWithText(transaction, model.GetTuplet(0)->GetActualCount(),
                                  model.GetTuplet(0)->GetNormalCount());
    tuplet.PlaceBracket(transaction);
}

// The chord itself becomes the first part and new chunks take the rest. What can refuse the
// division is checked before the first change, so a chord that cannot be divided stays untouched.
void Divide(CEditTransaction& transaction, const TimedVoice& held, const FirstBehind& behind, int32_t cut)
{
    CDurationChunk* chunk = held.chunk;
    CMeasure& measure = *chunk->GetMeasure();
    const std::vector<Part> parts = ListPartsOfHeld(held, behind);
    if (parts.empty() || chunk->IsTremoloPart() || (chunk->tag != tags::Stem && chunk->tag != tags::Rest))
        return;
    std::vector<int32_t> positions; // while the times are as they were
    for (const Part& part : parts) {
        const int32_t start = part.value.start;
        const int32_t position = start == behind.time ? behind.position : measure.TimeToPosition(start);
        // Times and positions need not agree exactly with the barline. With a cut at 500, a part
        // that starts before the split but would stand at 510 goes to 499, and a later one at 490
        // goes to 500.
        positions.push_back(start < behind.time ? std::min(position, cut - 1) : std::max(position, cut));
    }
    if (!HasRoomFor(*chunk, positions))
        return;
    // This must come before the insertions, or a tuplet of another voice would count the new
    // chunks among its own.
    KeepTupletsFrom(transaction, measure, chunk->GetVoice());
    const bool hasTuplet = chunk->GetTuplet(0) != nullptr;
    if (hasTuplet)
        StretchTuplets(transaction, *chunk, positions.back());
    SetValueWithUndo(transaction, *chunk, parts.front().value);
    // The chunk moves on to the part just made, so each tie starts from the part before and not
    // from the first one.
    for (size_t i = 1; i < parts.size(); ++i) {
        CVerticalEventChunk& event = FindOrInsertEvent(transaction, measure, positions[i]);
        const int voice = chunk->GetVoice();
        if (chunk->tag == tags::Rest) {
            CRestChunk* rest = InsertRest(transaction, event, voice, parts[i].value.durationCode);
            if (chunk->IsHidden())
                rest->HideWithUndo(transaction, true);
            chunk = rest;
        }
        else {
            CStemChunk* next = GetOrInsertStem(transaction, event, voice, parts[i].value.durationCode);
            TieOverWithUndo(transaction, static_cast<CStemChunk&>(*chunk), *next);
            chunk = next;
        }
        SetValueWithUndo(transaction, *chunk, parts[i].value);
    }
    // By now the chunk is the last part. That serves as well as the first, because the measure and
    // the voice are all that is taken from it.
    if (!hasTuplet)
        AddTuplet(transaction, *chunk, parts, positions, *behind.chunk);
}

/// Where a value is wrong, a chord only seems to be held over the barline.
bool EndsEverywhereAtOnce(const CSystem& bar)
{
    // Empty measures and whole measure rests say nothing about the length, so they do not count
    // against it.
    return std::all_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [&](const auto& measure) {
        return measure->CountVerticalEvents() == 0 || measure->GetWholeMeasureRest() != nullptr ||
               std::abs(measure->GetContentLength() - bar.GetContentLength()) <= TimedVoice::Tolerance;
    });
}

// A chord that ends at the split, or beyond it by no more than the tolerance, is not held;
// otherwise rounded tuplet times would leave tiny remainders to notate.
bool IsHeldOver(const TimedVoice& timed, const FirstBehind& behind, int32_t cut)
{
    return timed.chunk->GetPosition() < cut && timed.start < behind.time &&
           timed.end > behind.time + TimedVoice::Tolerance;
}

// A trial without changes. It also agrees when nothing starts behind the cut or the staves differ
// in length, because DivideAtNewBarline does nothing then.
bool KeepsAllNotes(const CSystem& bar, int32_t x)
{
    const std::optional<FirstBehind> behind = FindFirstBehind(bar, x);
    if (!behind || !EndsEverywhereAtOnce(bar))
        return true;
    for (const auto& measure : bar.GetMeasures()) {
        const int32_t cut = CutOf(*measure, x);
        for (const TimedVoice& timed :
             measure->GetWholeMeasureRest() != nullptr ? std::vector<TimedVoice>() : TimeVoices(*measure)) {
            const CDurationChunk* partner = timed.chunk->IsTremoloPart() ? timed.chunk->GetPartner() : nullptr;
            // The two halves of a tremolo belong together, so the barline may not come between
            // them.
            if (partner != nullptr && (timed.chunk->GetPosition() < cut) != (partner->GetPosition() < cut))
                return false;
            // Stems of tabulature do not forbid a place, as Divide passes over whatever is neither
            // a stem nor a rest.
            const bool isDivided = IsHeldOver(timed, *behind, cut) && timed.chunk->tag != tags::TabulatureStem;
            if (isDivided && (partner != nullptr || ListPartsOfHeld(timed, *behind).empty()))
                return false;
        }
    }
    return true;
}

} // namespace

// Prefers one value, dotted if need be, and otherwise takes a chain of undotted ones. The result
// is empty when the chain does not reach the end exactly, which callers take to mean that the time
// cannot be written.
std::vector<TimedValue> ListValuesBetween(int32_t start, int32_t end)
{
    if (const auto value = FindValueThatLasts(start, end - start))
        return {*value};
    std::vector<TimedValue> values;
    for (const RestValue& value : SplitIntoRests(start, end)) {
        values.push_back({value.start, value.durationCode, 0});
        start = value.start + DurationLength(value.durationCode, 0);
    }
    return start == end ? values : std::vector<TimedValue>();
}

void SetValueWithUndo(CEditTransaction& transaction, CDurationChunk& chunk, const TimedValue& value)
{
    if (chunk.GetDurationCode() != value.durationCode)
        chunk.SetDurationCodeWithUndo(transaction, value.durationCode);
    if (chunk.GetDots() != value.dots)
        chunk.ChangeDots(transaction, value.dots, false);
}

// The new chord continues the old one: same stem direction, same tremolo strokes, and the same
// notes, each tied to its predecessor. Its other articulations are not touched.
void TieOverWithUndo(CEditTransaction& transaction, CStemChunk& held, CStemChunk& next)
{
    if (held.IsStemDown() != next.IsStemDown())
        next.FlipStem(transaction, true);
    if (const auto strokes = held.GetArticulations().tremoloStrokes; strokes != 0) {
        StemArticulations marks = next.GetArticulations();
        marks.tremoloStrokes = strokes;
        next.ChangeStemArticulations(transaction, marks);
    }
    std::vector<CNoteChunk*> notes;
    for (const auto& note : held.GetNotes())
        notes.push_back(note.get());
    for (CNoteChunk* note : notes) {
        CNoteChunk& tied = InsertNote(transaction, next, note->GetPosition());
        CNoteBaseChunk* target = nullptr;
        // A tie that led on from the held note must now start from the last part. If A was tied to
        // B, and A is divided, A is tied to the new note and that one to B. The target is read
        // before the tie is deleted.
        if (CTieChunkData* tie = note->GetOutgoingTie()) {
            target = tie->GetEndNote();
            tie->DeleteWithUndo(transaction);
        }
        note->TieToNext(transaction, tied, false);
        if (target != nullptr)
            tied.CreateTieTo(transaction, *target, false, tied.TiesBelow());
    }
}

// The split time is found once, before anything changes, and holds for all staves. The voices of a
// measure are also timed before its first chord is divided, so the new parts are not divided
// again.
void DivideAtNewBarline(CEditTransaction& transaction, CSystem& bar, int32_t x)
{
    const std::optional<FirstBehind> behind = FindFirstBehind(bar, x);
    if (!behind || !EndsEverywhereAtOnce(bar))
        return;
    for (const auto& measure : bar.GetMeasures()) {
        if (measure->GetWholeMeasureRest() != nullptr)
            continue; // Both bars get one.
        const int32_t cut = CutOf(*measure, x);
        for (const TimedVoice& timed : TimeVoices(*measure)) {
            if (IsHeldOver(timed, *behind, cut))
                Divide(transaction, timed, *behind, cut);
        }
    }
}

// Returns x itself when it will do, otherwise the nearest midpoint between neighbouring events
// that will, or nothing when there is none.
std::optional<int32_t> FindPlaceOfNewBarline(const CSystem& bar, int32_t x)
{
    if (KeepsAllNotes(bar, x))
        return x;
    // The set sorts the places and merges events of several staves that stand at the same x.
    std::set<int32_t> events;
    for (const auto& measure : bar.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            if (!event->IsGrace() && measure->GetWholeMeasureRest() == nullptr)
                events.insert(event->GetLinearX());
        }
    }
    std::optional<int32_t> nearest;
    for (auto next = events.begin(); next != events.end(); ++next) {
        // With events at 100, 300 and 500 and x at 320, the midpoints are 200 and 400, and 400
        // wins with a distance of 80 against 120 if it can be divided. The first event has none
        // before it and gets 0, which is ruled out below. Of two equally near places the left one
        // stays.
        const int32_t between = next == events.begin() ? 0 : (*std::prev(next) + *next) / 2;
        const bool isNearer = !nearest || std::abs(between - x) < std::abs(*nearest - x);
        if (between > 0 && isNearer && KeepsAllNotes(bar, between))
            nearest = between;
    }
    return nearest;
}

} // namespace vx

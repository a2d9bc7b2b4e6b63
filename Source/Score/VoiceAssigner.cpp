#include "Score/VoiceAssigner.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

namespace vx::VoiceAssigner {

namespace {

constexpr int VoiceCount = CVerticalEventChunk::VoiceCount;

// What it costs to put a chunk into a voice. Each reason outweighs all below it; a change of the default order costs 1.
constexpr int64_t CostOfNoPredecessor = 10000000;
constexpr int64_t CostOfRank = 100000;   // for each voice that ends before this one does
constexpr int64_t CostOfHiding = 30000;  // from a shown chunk to a hidden one, or back
constexpr int64_t CostOfTurning = 10000; // half of it from or to a chunk without a stem
constexpr int64_t CostOfSquaredGap = 10; // steps between the two chords
constexpr int64_t LargestSquaredGap = 999;

using Voices = std::array<const CDurationChunk*, VoiceCount>;

/// What the voices had last, and how late each of them becomes free.
struct Predecessors
{
    Voices chunks = {};
    std::array<int, VoiceCount> ranks = {-1, -1, -1, -1};
};

Voices VoicesOf(const CVerticalEventChunk& event, const VoiceOrder& order = UnchangedVoiceOrder)
{
    Voices voices = {};
    for (int voice = 0; voice < VoiceCount; ++voice)
        voices[voice] = event.GetVoiceChunk(order[voice]);
    return voices;
}

/// 1 up, -1 down, 0 for whatever shows no direction of its voice.
int DirectionOf(const CDurationChunk& chunk)
{
    if (chunk.tag != tags::Stem || chunk.GetDurationCode() < duration::Half || chunk.GetGraceKind() != 0)
        return 0;
    return chunk.IsStemDown() ? -1 : 1;
}

/// The voices that end first, as many as the event needs, have rank 0.
void RankByEndTime(Predecessors& before, int neededVoices)
{
    std::array<int32_t, VoiceCount> ends;
    for (int voice = 0; voice < VoiceCount; ++voice) {
        const CDurationChunk* chunk = before.chunks[voice];
        ends[voice] = chunk == nullptr ? -1 : chunk->GetStartTime() + chunk->GetLength(true);
    }
    for (int voice = 0; voice < VoiceCount; ++voice) {
        const auto earlier = std::count_if(ends.begin(), ends.end(), [&](int32_t end) { return end < ends[voice]; });
        before.ranks[voice] = std::max(static_cast<int>(earlier) - (neededVoices - 1), 0);
    }
}

/// Grace notes take after the event that they lead to. Nothing for the first event of a measure.
std::optional<Predecessors> FindPredecessors(const CVerticalEventChunk& event)
{
    const CVerticalEventChunk* neighbour =
        event.IsGrace() ? event.NextVerticalEvent(false, false) : event.PrevVerticalEvent(true, true);
    if (neighbour == nullptr)
        return std::nullopt;
    Predecessors before = {VoicesOf(*neighbour)};
    if (event.IsGrace())
        return before;

    for (const auto* earlier = neighbour; (earlier = earlier->PrevVerticalEvent(true, true)) != nullptr;) {
        for (int voice = 0; voice < VoiceCount; ++voice) {
            const CDurationChunk* chunk = earlier->GetVoiceChunk(voice);
            const bool stillSounds =
                chunk != nullptr && neighbour->GetTime() < chunk->GetStartTime() + chunk->GetLength(false);
            if (before.chunks[voice] == nullptr && stillSounds)
                before.chunks[voice] = chunk;
        }
    }
    RankByEndTime(before, event.CountVoices());
    return before;
}

/// What keeps the chunks of an event in their slots when only broken voices are mended.
struct Bindings
{
    std::array<bool, VoiceCount> unbroken = {}; ///< The chunk there follows on, or is the first of its voice.
    std::array<bool, VoiceCount> inUse = {};    ///< Other chunks of that voice sound while the event does.
};

/// Grace notes depend on what they lead to.
Bindings FindBindings(const CVerticalEventChunk& event)
{
    Bindings bindings;
    if (event.IsGrace())
        return bindings;
    std::array<std::optional<int32_t>, VoiceCount> ends;
    const int32_t start = event.GetTime() - event.GetTimeShift();
    for (const TimedVoice& timed : TimeVoices(*event.GetMeasure())) {
        const int voice = timed.chunk->GetVoice();
        if (timed.chunk->GetVerticalEvent() == &event)
            bindings.unbroken[voice] = timed.start - ends[voice].value_or(timed.start) <= TimedVoice::Tolerance;
        else
            bindings.inUse[voice] |= timed.Overlaps(start, start + event.GetLength(true));
        ends[voice] = timed.end;
    }
    return bindings;
}

/// The first chunk of a tuplet takes the others along, and these stay where it is.
bool TupletsAllow(const CDurationChunk& chunk, int voice)
{
    for (size_t i = 0; const CTupletChunkData* tuplet = chunk.GetTuplet(i); ++i) {
        const std::vector<CDurationChunk*>& members = tuplet->GetCovered();
        if (tuplet->GetVoice() == CLongChunkData::AllVoices || tuplet->GetVoice() == voice)
            continue;
        const auto isFixed = [&](const CDurationChunk* member) {
            return member->GetPermanentVoice() != CDurationChunk::NoVoice && member->GetPermanentVoice() != voice;
        };
        if (members.front() != &chunk || std::any_of(members.begin(), members.end(), isFixed))
            return false;
        // What stands in the other voice meanwhile makes way.
        for (const CVerticalEventChunk* event = chunk.GetVerticalEvent();
             event != members.back()->GetVerticalEvent();) {
            event = event->NextVerticalEvent(false, false);
            const CDurationChunk* there = event == nullptr ? nullptr : event->GetVoiceChunk(voice);
            if (event == nullptr || (there != nullptr && there->GetPermanentVoice() == voice))
                return false;
        }
    }
    return true;
}

bool MayTake(const CDurationChunk& chunk, int voice)
{
    if (chunk.GetPermanentVoice() != CDurationChunk::NoVoice && chunk.GetPermanentVoice() != voice)
        return false;
    if (chunk.HasBeam() && !chunk.IsBeamStart() && chunk.GetBeam()->GetVoice() != voice)
        return false;
    if (chunk.IsTremoloPart() && !chunk.IsFirstOfTwoStem() && chunk.GetTwoStemData()->GetVoice() != voice)
        return false;
    if (!TupletsAllow(chunk, voice))
        return false;
    const CDurationChunk* tiedFrom = chunk.GetTiedStem(false);
    return tiedFrom == nullptr || tiedFrom->GetTiedStem(true) == nullptr || tiedFrom->GetVoice() == voice;
}

bool IsAllowed(const Voices& candidate, const Bindings& bindings)
{
    for (int voice = 0; voice < VoiceCount; ++voice) {
        const CDurationChunk* chunk = candidate[voice];
        if (chunk == nullptr)
            continue;
        const bool isBound =
            chunk->GetVoice() != voice && (bindings.unbroken[chunk->GetVoice()] || bindings.inUse[voice]);
        if (isBound || !MayTake(*chunk, voice))
            return false;
    }
    return true;
}

int64_t CostOfFollowing(const CDurationChunk& before, int rank, const CDurationChunk& chunk)
{
    const int64_t gap = std::max<int64_t>({0, int64_t{before.GetBottomNotePosition()} - chunk.GetTopNotePosition(),
                                           int64_t{chunk.GetBottomNotePosition()} - before.GetTopNotePosition()});
    const int64_t shortGap = std::min(gap, LargestSquaredGap);
    const int64_t hiding = before.IsHidden() != chunk.IsHidden() ? CostOfHiding : 0;
    return CostOfRank * rank + hiding + CostOfTurning * std::abs(DirectionOf(before) - DirectionOf(chunk)) +
           CostOfSquaredGap * std::min(shortGap * shortGap, LargestSquaredGap);
}

int64_t Cost(const Predecessors& before, const Voices& candidate, const Voices& byDefault)
{
    int64_t cost = 0;
    for (int voice = 0; voice < VoiceCount; ++voice) {
        const CDurationChunk* chunk = candidate[voice];
        if (chunk != nullptr && chunk != byDefault[voice])
            ++cost;
        if (chunk != nullptr && before.chunks[voice] != nullptr)
            cost += CostOfFollowing(*before.chunks[voice], before.ranks[voice], *chunk);
        else
            cost += CostOfNoPredecessor;
    }
    return cost;
}

bool StandsAbove(const CDurationChunk* a, const CDurationChunk* b)
{
    if (a == nullptr || b == nullptr)
        return a != nullptr;
    if (a->IsHidden() != b->IsHidden())
        return b->IsHidden();
    if (a->GetTopNotePosition() != b->GetTopNotePosition())
        return a->GetTopNotePosition() > b->GetTopNotePosition();
    return DirectionOf(*a) == 1 && DirectionOf(*b) != 1;
}

/// The order that is most like the wanted one and leaves each beam, tie and tremolo in the voice that it comes in.
VoiceOrder NearestAllowedOrder(const CVerticalEventChunk& event, const VoiceOrder& wanted, const Bindings& bindings)
{
    VoiceOrder shuffle = UnchangedVoiceOrder;
    do {
        VoiceOrder order = wanted;
        for (int voice = 0; voice < VoiceCount; ++voice)
            order[voice] = wanted[shuffle[voice]];
        if (IsAllowed(VoicesOf(event, order), bindings))
            return order;
    } while (std::next_permutation(shuffle.begin(), shuffle.end()));
    return wanted;
}

/// Whether the next chunk of each voice still begins when the voice has got to it. Only those count that the user has
/// fixed there: the others find their voices later.
bool KeepsFollowers(const CVerticalEventChunk& event, const Voices& before, const Voices& candidate)
{
    std::array<bool, VoiceCount> isKnown = {};
    for (const auto* next = &event; !event.IsGrace() && (next = next->NextVerticalEvent(true, true)) != nullptr;) {
        for (const CDurationChunk* chunk : next->CollectVoices()) {
            const int voice = chunk->GetVoice();
            if (std::exchange(isKnown[voice], true) || chunk->GetPermanentVoice() != voice)
                continue;
            const CDurationChunk* last = candidate[voice] != nullptr ? candidate[voice] : before[voice];
            const int32_t end = last == nullptr ? 0 : last->GetStartTime() + last->GetLength(true);
            if (std::abs(end - chunk->GetStartTime()) > TimedVoice::Tolerance)
                return false;
        }
    }
    return true;
}

/// Of the orders that nothing forbids, the one in which the voices go on most smoothly.
VoiceOrder FindOrder(const CVerticalEventChunk& event, VoiceOrder best, const std::optional<Predecessors>& before,
                     const Bindings& bindings)
{
    if (!before)
        return NearestAllowedOrder(event, best, bindings);

    const Voices byDefault = VoicesOf(event, best);
    std::optional<int64_t> lowestCost;
    VoiceOrder order = UnchangedVoiceOrder;
    do {
        const Voices candidate = VoicesOf(event, order);
        if (!IsAllowed(candidate, bindings))
            continue;
        const int64_t cost = Cost(*before, candidate, byDefault);
        if (!lowestCost || cost < *lowestCost) {
            lowestCost = cost;
            best = order;
        }
    } while (std::next_permutation(order.begin(), order.end()));
    return best;
}

} // namespace

VoiceOrder DefaultOrder(const CVerticalEventChunk& event)
{
    const Voices voices = VoicesOf(event);
    std::vector<int> free;
    for (int slot = 0; slot < VoiceCount; ++slot) {
        if (voices[slot] == nullptr || voices[slot]->GetPermanentVoice() == CDurationChunk::NoVoice)
            free.push_back(slot);
    }
    std::vector<int> sorted = free;
    std::stable_sort(sorted.begin(), sorted.end(), [&](int a, int b) { return StandsAbove(voices[a], voices[b]); });

    VoiceOrder order = UnchangedVoiceOrder;
    for (size_t i = 0; i < free.size(); ++i)
        order[free[i]] = sorted[i];
    return order;
}

VoiceOrder AssignVoices(const CVerticalEventChunk& event, VoiceChoice choice)
{
    const std::optional<Predecessors> before = FindPredecessors(event);
    if (choice == VoiceChoice::KeepUnbroken)
        return FindOrder(event, UnchangedVoiceOrder, before, FindBindings(event));

    const VoiceOrder order = FindOrder(event, DefaultOrder(event), before, {});
    const Voices last = before ? before->chunks : Voices{};
    const bool isBetter = order == UnchangedVoiceOrder || KeepsFollowers(event, last, VoicesOf(event, order)) ||
                          !KeepsFollowers(event, last, VoicesOf(event));
    return isBetter ? order : UnchangedVoiceOrder;
}

} // namespace vx::VoiceAssigner

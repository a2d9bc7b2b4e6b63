// The two hands of a piano keep each other's time: what stands above one another begins together, and a voice that goes
// over to the other hand leaves no rest behind.

#include "Score/Finishing/RhythmSearch.h"
#include "Score/ScoreUnits.h"

#include <algorithm>
#include <set>

namespace vx {

namespace {

/// What both hands have at one column of the page.
struct SharedMoment
{
    std::array<int, 2> indices = {-1, -1}; ///< of the hands' own moments; -1 for none
    // The leftmost position among the moments of this column, not a mean of the two.
    int32_t position = 0;

    bool Holds(size_t hand) const { return indices[hand] >= 0; }
};

// Walks both hands from left to right as in a merge of two sorted lists, so the moments of each
// must be in order of position. A column begins at the leftmost moment not yet taken and holds at
// most one of each hand. With a headWidth of 20, moments at 100 and 200 in one hand and at 110 and
// 260 in the other give three columns: both hands at 100, then one at 200 and one at 260.
std::vector<SharedMoment> AlignMoments(const HandsToRead& hands, int32_t headWidth)
{
    std::vector<SharedMoment> shared;
    std::array<size_t, 2> next{};
    const auto hasEnded = [&](size_t hand) { return next[hand] == hands[hand].moments.size(); };
    const auto positionOf = [&](size_t hand) {
        return hasEnded(hand) ? INT32_MAX : hands[hand].moments[next[hand]].position;
    };
    while (!hasEnded(0) || !hasEnded(1)) {
        SharedMoment moment;
        moment.position = std::min(positionOf(0), positionOf(1));
        // The hand that is leftmost has a distance of 0 and moves on, so the loop ends as long as
        // headWidth is not negative.
        for (const size_t hand : {0, 1})
            if (!hasEnded(hand) && positionOf(hand) - moment.position <= headWidth)
                moment.indices[hand] = int(next[hand]++);
        shared.push_back(moment);
    }
    return shared;
}

RhythmMoment Merge(const HandsToRead& hands, const SharedMoment& shared, const SharedMoment* before)
{
    RhythmMoment merged;
    merged.position = shared.position;
    merged.costOfJoining = 0;
    for (const size_t hand : {0, 1}) {
        if (!shared.Holds(hand))
            continue;
        const RhythmMoment& own = hands[hand].moments[shared.indices[hand]];
        for (RhythmSound sound : own.sounds) {
            sound.hand = int(hand);
            // Groups are numbered within a hand. Those of the second hand follow the first hand's
            // in the joined list, so its group 1 becomes 4 when the first hand has 3 groups.
            if (hand == 1 && sound.group != RhythmSound::NoGroup)
                sound.group += int(hands[0].groups.size());
            merged.sounds.push_back(std::move(sound));
        }
        // A hand's own costs refer to its own moment before. If the column before has none of this
        // hand, joining is ruled out for the whole column, and this hand adds no cost of
        // following.
        const bool followsOwn = before != nullptr && before->Holds(hand);
        merged.costOfJoining = std::max(merged.costOfJoining, followsOwn ? own.costOfJoining : RhythmMoment::Never);
        merged.costOfFollowing = std::max(merged.costOfFollowing, followsOwn ? own.costOfFollowing : 0);
        merged.costOfEntry = std::min(merged.costOfEntry, own.costOfEntry);
        merged.costOfNothing = shared.Holds(1 - hand) ? RhythmMoment::Never : own.costOfNothing;
        // Only the times that both hands allow remain.
        merged.earliest = std::max(merged.earliest, own.earliest);
        merged.latest = std::min(merged.latest, own.latest);
    }
    return merged;
}

/// What one hand has of the rhythm of both, with its silences.
Rhythm PartOf(const Rhythm& rhythm, const HandsToRead& hands, size_t hand, const std::vector<SharedMoment>& shared)
{
    Rhythm part;
    part.cost = rhythm.cost;
    part.lacksNote = rhythm.lacksNote;
    const size_t firstGroup = hand == 0 ? 0 : hands[0].groups.size();
    part.tuplets.assign(rhythm.tuplets.begin() + firstGroup,
                        rhythm.tuplets.begin() + firstGroup + hands[hand].groups.size());

    // Times at which sounds of this hand end. The 0 lets it begin with the bar without a silence.
    std::set<int32_t> ends = {0};
    int32_t before = 0;
    for (size_t i = 0; i < shared.size(); ++i) {
        if (!shared[i].Holds(hand))
            continue;
        const RhythmMoment& own = hands[hand].moments[shared[i].indices[hand]];
        Rhythm::Moment moment = rhythm.moments[i];
        // Merge puts the first hand's sounds in front, so with 2 sounds there and 3 here, the
        // second hand owns values 2 to 4.
        const size_t first = hand == 1 && shared[i].Holds(0) ? hands[0].moments[shared[i].indices[0]].sounds.size() : 0;
        moment.silence = 0;
        // A moment without values still goes into the part, which keeps the part in step with the
        // hand's own moments, but it leaves the ends and the time before as they were.
        if (!moment.values.empty()) {
            moment.values = {moment.values.begin() + first, moment.values.begin() + first + own.sounds.size()};
            // The silence is measured from the hand's previous onset, not from the end of its last
            // sound. After a sound from 0 to 4, an onset at 4 has none, and one at 8 has a silence
            // of 8.
            if (ends.count(moment.time) == 0)
                moment.silence = moment.time - before;
            for (size_t n = 0; n < own.sounds.size(); ++n) {
                const RhythmSound& sound = own.sounds[n];
                // These sounds come from the hand itself, not from the merged moment, so their
                // group numbers fit the part's tuplets without a shift.
                const bool isInTuplet = sound.group != RhythmSound::NoGroup && part.tuplets[sound.group];
                const RhythmGroup ratio = isInTuplet ? hands[hand].groups[sound.group] : RhythmGroup{1, 1, 0, 0};
                ends.insert(EndOfSound(moment.time, sound.values[moment.values[n]].length, ratio));
            }
            before = moment.time;
        }
        part.moments.push_back(moment);
    }
    return part;
}

} // namespace

// One search over the merged columns gives both hands their times, so they cannot disagree. Each
// part carries the cost of the whole, and without a rhythm for both there is none for either.
std::optional<std::array<Rhythm, 2>> FindRhythmOfHands(const HandsToRead& hands, int32_t barLength, int32_t headWidth)
{
    const std::vector<SharedMoment> shared = AlignMoments(hands, headWidth);
    std::vector<RhythmMoment> moments;
    for (size_t i = 0; i < shared.size(); ++i)
        moments.push_back(Merge(hands, shared[i], i > 0 ? &shared[i - 1] : nullptr));
    std::vector<RhythmGroup> groups = hands[0].groups;
    groups.insert(groups.end(), hands[1].groups.begin(), hands[1].groups.end());
    const std::optional<Rhythm> rhythm = FindRhythm(moments, groups, barLength);
    if (!rhythm)
        return std::nullopt;
    return std::array{PartOf(*rhythm, hands, 0, shared), PartOf(*rhythm, hands, 1, shared)};
}

} // namespace vx

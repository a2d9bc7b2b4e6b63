/*
 * The likeliest rhythm of a bar is sought among what its symbols may mean. FindRhythm tries a low
 * cost limit, then a higher one, and for each a RhythmSearch goes through the moments from left to
 * right. Every state of one layer is continued by Advance in the ways that a moment can be placed,
 * AddSounds and AddValues branch over its tuplets and values, and Keep puts the results into the
 * next layer. Prune merges and limits that layer before its states are continued, and Trace walks
 * back from the cheapest last state. HasRival searches again with one guess forbidden at a time,
 * to tell whether the result is clear.
 */
#include "Score/Finishing/RhythmSearch.h"

#include "Score/ScoreUnits.h"

#include <algorithm>
#include <array>
#include <tuple>
#include <utility>

namespace vx {

namespace {

// Beyond this number the cheapest stay, so the search is not exhaustive: a beginning that looks
// dear may be dropped although it would have ended well.
constexpr size_t MostStates = 400;    // that are followed at once
// A limit is inclusive. One lost note (7) just fits the first if nothing else costs anything; a
// contradiction (10) needs the second and leaves 4 for all the rest.
constexpr int CostLimits[] = {7, 14}; // The dearer ones are only looked at where there is no other.
constexpr int CostOfSilence = 5;      // of a voice that ends before the bar does, or pauses without a rest
constexpr int CostOfGuessing = 2;     // when a voice enters, if no other staff shows it
constexpr int CostOfLostNote = 7;
constexpr int CostOfContradiction = 10; // between two staves
constexpr int CostOfTightNote = 1;      // that has less room than a shorter neighbour
constexpr int CostOfOddBeginning = 1;   // between the sixteenths
constexpr int CostOfHiddenBeat = 2;     // of a long note that begins neither on its own grid nor in the middle of it
constexpr int CostOfOverlapInBeam = 10, CostOfGapInBeam = 5, CostOfShortGapInBeam = 1;

constexpr size_t MostSounds = 8, MostEnds = 8;
// Below zero, so that it differs from a first note at time 0.
constexpr int32_t NotBegun = -1;
constexpr int32_t Sixteenth = DurationLength(duration::Sixteenth, 0);
constexpr int32_t TimeTolerance = DurationLength(duration::HundredTwentyEighth, 0) / 4;

/// The lengths in tuplets are rounded down.
int32_t EndOf(int32_t start, int32_t length)
{
    // An end is raised to the next multiple of Finest if it lacks no more than 24: one that is 10
    // short gets 10 added. Otherwise the last note of a triplet could end just before the beat,
    // and HasEnd and CostOfEnding, which compare times exactly, would not find it there.
    constexpr int32_t Finest = DurationLength(duration::HundredTwentyEighth, 0) / 3, MostRoundedAway = 24;
    const int32_t end = start + length, lacking = (Finest - end % Finest) % Finest;
    return lacking <= MostRoundedAway ? end + lacking : end;
}

// Sounds that end together share one entry. Hand 0 sets bit 1 and hand 1 sets bit 2, so 3 means
// that both have something that ends then.
struct End
{
    int32_t time = 0;
    uint8_t hands = 0; ///< a bit for each that has a sound which ends then

    bool operator==(const End& other) const { return time == other.time && hands == other.hands; }
    bool operator<(const End& other) const { return std::tie(time, hands) < std::tie(other.time, other.hands); }
};

/// The notes of a beam follow each other, unless one between them was not found.
int CostInBeam(int32_t gap)
{
    // The gap is the time from the end of the note before in the beam to the beginning of this
    // one; it is negative if they overlap.
    return gap < -TimeTolerance  ? CostOfOverlapInBeam
           : gap > Sixteenth     ? CostOfGapInBeam
           : gap > TimeTolerance ? CostOfShortGapInBeam
                                 : 0;
}

/// Notes begin on the grid of their own value, syncopated ones in the middle between two of them. Nothing is written so
/// that a quarter note begins with a sixteenth.
int CostOfBeginning(int32_t time, const RhythmValue& value)
{
    // The length without dots, as a dot does not change the grid.
    const int32_t own = DurationLength(value.code, 0);
    if (value.length == 0 || time % std::min(Sixteenth, own) != 0)
        return value.length > 0 ? CostOfOddBeginning : 0;
    // A quarter note that begins one sixteenth into the bar costs 2, as that is no multiple of an
    // eighth; one that begins after an eighth costs nothing.
    return time % (own / 2) != 0 ? CostOfHiddenBeat : 0;
}

/// What has been decided up to a moment.
struct State
{
    // It grows with each Begin, as the ends up to it are dropped and later ones alone can be
    // chosen. Moments that join or are nothing keep it.
    int32_t time = NotBegun;
    int32_t step = 0;                                           ///< from the moment before
    std::array<End, MostEnds> ends{};                           ///< of all that sounds, sorted; 0 behind the last
    uint32_t openTuplets = 0, tuplets = 0;                      ///< by group
    std::array<int32_t, 2 * RhythmSound::MostBeams> beamEnds{}; ///< of the last note of each open beam, by hand
    int cost = 0;

    // An index into the pruned layer before. That layer must not be sorted again once its states
    // have been continued, or Trace would follow the wrong ones.
    int before = 0; ///< in the layer before
    int32_t silence = 0;
    std::array<uint8_t, MostSounds> values{};
    bool joins = false, isNothing = false, lacksNote = false;

    // All that later costs and choices depend on. Two states that agree here can be continued in
    // the same ways at the same cost, so the cheaper one is enough. A new field that later
    // decisions read has to be added, or Prune merges states that differ.
    auto Future() const { return std::tie(time, step, ends, openTuplets, beamEnds, lacksNote); }
    int EndCount() const
    {
        return int(std::find_if(ends.begin(), ends.end(), [](End end) { return end.time == 0; }) - ends.begin());
    }
    bool HasEnd(int32_t at, int hand) const
    {
        return std::any_of(ends.begin(), ends.end(), [=](End end) { return end.time == at && end.hands >> hand & 1; });
    }
    void DropEndsUntil(int32_t newTime)
    {
        // The freed places are reset to zero, since EndCount stops at the first zero and Future
        // compares the whole array.
        const auto last = std::remove_if(ends.begin(), ends.end(), [=](End end) { return end.time <= newTime; });
        std::fill(last, ends.end(), End());
    }
    void AddEnd(int32_t at, int hand)
    {
        // A time that is known already only gets the bit of the hand, so each time occurs once. If
        // all eight places are taken, a further time is not recorded.
        const uint8_t bit = uint8_t(1 << hand);
        const int count = EndCount();
        const auto end = ends.begin() + count,
                   known = std::find_if(ends.begin(), end, [=](End e) { return e.time == at; });
        if (known != end) {
            known->hands |= bit;
        }
        else if (count < int(MostEnds)) {
            *end = {at, bit};
            // Only the used part is sorted: the zeros behind it would otherwise come first.
            std::sort(ends.begin(), end + 1);
        }
    }
};

class RhythmSearch
{
public:
    RhythmSearch(const std::vector<RhythmMoment>& moments, const std::vector<RhythmGroup>& groups, int32_t barLength,
                 int costLimit)
        : moments(moments), groups(groups), barLength(barLength), costLimit(costLimit), layers(moments.size() + 1)
    {}

    std::optional<Rhythm> Run()
    {
        // The one state to start from: nothing has begun and nothing sounds.
        layers[0].emplace_back();
        for (index = 0; index < moments.size(); ++index) {
            for (parent = 0; parent < int(layers[index].size()); ++parent)
                Advance(layers[index][parent]);
            Prune(layers[index + 1]);
        }
        const State* best = nullptr;
        // One above the limit, so that a total equal to the limit is still accepted. Of equal
        // totals the first wins.
        int lowest = costLimit + 1;
        for (const State& state : layers.back())
            if (const int cost = state.cost + CostOfEnding(state); cost < lowest)
                lowest = cost, best = &state;
        if (best == nullptr)
            return std::nullopt;
        Rhythm rhythm = Trace(*best);
        rhythm.cost = lowest;
        return rhythm;
    }

private:
    static void Prune(std::vector<State>& states)
    {
        // Equal futures become neighbours with the cheapest in front, which is the one that unique
        // leaves. Sorting by cost afterwards lets resize cut off the dearest.
        const auto rank = [](const State& state) { return std::tuple(state.Future(), state.cost); };
        std::stable_sort(states.begin(), states.end(), [&](auto& a, auto& b) { return rank(a) < rank(b); });
        const auto leadOn = [](const State& a, const State& b) { return a.Future() == b.Future(); };
        states.erase(std::unique(states.begin(), states.end(), leadOn), states.end());
        std::stable_sort(states.begin(), states.end(), [](auto& a, auto& b) { return a.cost < b.cost; });
        if (states.size() > MostStates)
            states.resize(MostStates);
    }

    // Each way to place the moment becomes a state of its own: it is nothing, it sounds together
    // with the one before, it follows an end, or it enters after a silence. What exceeds the limit
    // is dropped on the way.
    void Advance(const State& state)
    {
        const RhythmMoment& moment = moments[index];
        // Other staves have then fixed the time exactly; otherwise it is only known to lie in a
        // range.
        const bool isDated = moment.earliest == moment.latest;
        // The loops below advance by this length and a remainder is taken by it, so it has to be
        // positive for a moment that is not dated.
        const int32_t own = moment.sounds[0].values[0].length;
        if (moment.costOfNothing < RhythmMoment::Never) {
            State next = Following(state, moment.costOfNothing);
            next.isNothing = true;
            Keep(next);
        }
        // Without a note before there is nothing to join or to follow. The moment opens the bar at
        // 0 or enters late.
        if (state.time == NotBegun) {
            Begin(state, 0, 0);
            if (isDated && moment.latest > 0)
                EnterLate(state, moment.latest, moment.costOfEntry);
            // Its rest may be lost where the other staves have begun before.
            for (int32_t time = own; !isDated && moment.earliest > 0 && time < barLength; time += own)
                if (time >= moment.earliest && time <= moment.latest)
                    EnterLate(state, time, moment.costOfEntry + CostOfGuessing);
            return;
        }
        // The time and the step stay those of the moment before; only the sounds are added.
        if (moment.costOfJoining < RhythmMoment::Never) {
            State next = Following(state, moment.costOfJoining);
            next.joins = true;
            AddSounds(next, 0);
        }
        // To wait for a later end means that the voices that ended earlier pause without a rest.
        // With three ends, the first costs nothing extra, the second 5 and the third 10.
        const int ends = state.EndCount();
        for (int i = 0; i < ends; ++i)
            if (const int32_t time = state.ends[i].time; time < barLength)
                Begin(state, time, moment.costOfFollowing + i * CostOfSilence + CostOfGaps(state, time));
        // The time is known and lies before anything ends, so another voice enters while the
        // others sound.
        if (isDated && moment.latest > state.time && (ends == 0 || moment.latest < state.ends[0].time))
            EnterLate(state, moment.latest, moment.costOfFollowing + moment.costOfEntry);
        // A voice enters between two ends at a time that no staff confirms. Multiples of its own
        // length after the last moment are tried, as far as the range allows.
        for (int32_t time = state.time + own; !isDated && ends > 0 && time < state.ends[0].time; time += own)
            if (time >= moment.earliest && time <= moment.latest)
                EnterLate(state, time, moment.costOfFollowing + moment.costOfEntry + CostOfGuessing);
        // This start may lie off the grid of the loop above. The remainder keeps out the times
        // that were tried there already.
        if (const int32_t time = moment.startToFillBar; !isDated && ends > 0 && time > state.time &&
                                                        time < state.ends[0].time && (time - state.time) % own != 0 &&
                                                        time >= moment.earliest && time <= moment.latest)
            EnterLate(state, time, moment.costOfFollowing + moment.costOfEntry + CostOfGuessing);
        // All that sounds is over before the known time, so something between is missing. The gap
        // is accepted for 7 and marked, and the notes after it can still get their right times.
        if (isDated && ends > 0 && moment.latest > state.ends[ends - 1].time) {
            State lacking = state;
            lacking.lacksNote = true;
            Begin(lacking, moment.latest, moment.costOfFollowing + CostOfLostNote);
        }
    }

    // What belongs to a single moment is cleared; time, ends, beams and tuplets are carried on.
    State Following(const State& state, int cost) const
    {
        State next = state;
        next.before = parent;
        next.cost += cost;
        next.silence = 0;
        next.values = {};
        next.joins = next.isNothing = false;
        return next;
    }

    /// Of the hands that begin something then, although nothing of theirs has just ended.
    int CostOfGaps(const State& state, int32_t time) const
    {
        // Set, not added up: a chord whose hand had nothing that just ended pays once for that
        // hand.
        std::array<int, 2> costs{};
        for (const RhythmSound& sound : moments[index].sounds)
            if (!state.HasEnd(time, sound.hand))
                costs[sound.hand] = sound.costOfGap;
        return costs[0] + costs[1];
    }

    void EnterLate(const State& state, int32_t time, int cost)
    {
        // Before the first note the time is -1, which would make the silence one too long.
        Begin(state, time, cost, time - std::max(state.time, 0));
    }

    void Begin(const State& state, int32_t time, int cost, int32_t silence = 0)
    {
        const RhythmMoment& moment = moments[index];
        State next = Following(state, cost);
        next.silence = silence;
        next.time = time;
        next.step = time - state.time;
        // Another staff can be wrong too, so a time outside the range is dear but not forbidden.
        next.cost += time < moment.earliest || time > moment.latest ? CostOfContradiction : 0;
        // Two distances are compared, which takes three moments.
        next.cost += index > 1 && IsTight(state.step, next.step) ? CostOfTightNote : 0;
        next.DropEndsUntil(time);
        AddSounds(next, 0);
    }

    /// Longer notes get more room, unless an accidental or a clef needs it.
    bool IsTight(int32_t stepBefore, int32_t step) const
    {
        // The room before a moment belongs to the step that led to it. If an eighth and then a
        // quarter take equal room, the quarter is tight.
        const int32_t room = moments[index].position - moments[index - 1].position,
                      roomBefore = moments[index - 1].position - moments[index - 2].position;
        return (step > stepBefore && room <= roomBefore) || (step < stepBefore && room >= roomBefore);
    }

    // One sound is decided at each level, and each choice goes on with its own copy of the state.
    // When none is left, the state is kept.
    void AddSounds(const State& state, size_t number)
    {
        const std::vector<RhythmSound>& sounds = moments[index].sounds;
        if (state.cost > costLimit)
            return;
        if (number == sounds.size())
            return Keep(state);
        const RhythmSound& sound = sounds[number];
        if (sound.group == RhythmSound::NoGroup)
            return AddValues(state, number, 1, 1);
        const RhythmGroup& group = groups[sound.group];
        const uint32_t bit = 1U << sound.group;
        // The first note of a group decides for all of it; the later ones look up its bit in
        // tuplets.
        if (!sound.opensGroup)
            return state.tuplets & bit ? AddValues(state, number, group.actual, group.normal)
                                       : AddValues(state, number, 1, 1);
        // Both readings are followed. One whose cost is Never ends at the limit in the next call.
        State plain = state, tuplet = state;
        plain.cost += group.costOfPlain;
        AddValues(plain, number, 1, 1);
        tuplet.cost += group.costOfTuplet;
        tuplet.tuplets |= bit;
        tuplet.openTuplets |= bit;
        AddValues(tuplet, number, group.actual, group.normal);
    }

    /// It must begin on a beat of its own length.
    static bool MayOpenTuplet(const RhythmGroup& group, int32_t time, const RhythmSound& first,
                              const RhythmValue& value)
    {
        if (group.lengthOfFirst > 0 && value.length != group.lengthOfFirst)
            return false;
        const int32_t length = group.lengthOfFirst > 0 ? group.lengthOfFirst : first.values[0].length;
        // For a triplet of eighths, two in the time of which three are played, the beginning has
        // to be a multiple of a quarter. A tuplet that costs nothing is exempt.
        return group.costOfTuplet == 0 || time % (group.normal * length) == 0;
    }

    void AddValues(const State& state, size_t number, int actual, int normal)
    {
        const RhythmSound& sound = moments[index].sounds[number];
        const std::vector<RhythmValue>& values = sound.values;
        for (size_t i = 0; i < values.size(); ++i) {
            // Only the ratio matters here, so the costs of the group are left at 0. A sound that
            // would reach beyond the bar is skipped.
            const int32_t end = EndOfSound(state.time, values[i].length, {actual, normal, 0, 0});
            if (end > barLength || (sound.opensGroup && actual != normal &&
                                    !MayOpenTuplet(groups[sound.group], state.time, sound, values[i])))
                continue;
            State next = state;
            next.cost += values[i].cost;
            next.values[number] = uint8_t(i);
            if (sound.beam != RhythmSound::NoBeam) {
                // Each hand has MostBeams places, so beam 0 of hand 1 comes right behind the last
                // of hand 0. A closed beam is set back to 0, so that states which differ only in
                // finished beams can be merged.
                int32_t& beamEnd = next.beamEnds[sound.hand * RhythmSound::MostBeams + sound.beam];
                next.cost += sound.opensBeam ? 0 : CostInBeam(state.time - beamEnd);
                beamEnd = sound.closesBeam ? 0 : end;
            }
            // One charge for each moment, by its first sound. Notes in tuplets do not lie on the
            // plain grid.
            if (number == 0 && actual == normal)
                next.cost += CostOfBeginning(state.time, values[i]);
            // A sound without length takes no time and leaves no end for others to follow.
            if (values[i].length > 0)
                next.AddEnd(end, sound.hand);
            AddSounds(next, number + 1);
        }
    }

    void Keep(State state)
    {
        if (state.cost > costLimit)
            return;
        // A group without later members no longer matters for what follows. With its bit cleared,
        // states that differ only in it merge; tuplets still keeps the decision for Trace.
        for (size_t group = 0; group < groups.size(); ++group)
            if (!GoesOn(int(group)))
                state.openTuplets &= ~(1U << group);
        layers[index + 1].push_back(state);
    }

    bool GoesOn(int group) const
    {
        const auto isMember = [=](const RhythmSound& sound) { return sound.group == group; };
        return std::any_of(moments.begin() + index + 1, moments.end(), [&](const RhythmMoment& moment) {
            return std::any_of(moment.sounds.begin(), moment.sounds.end(), isMember);
        });
    }

    int CostOfEnding(const State& state) const
    {
        // The longest voice has to reach the bar line exactly. Each different earlier end is a
        // voice that stops too soon: two ends, of which one is at the bar line, cost 5.
        const int ends = state.EndCount();
        if (ends == 0 || state.ends[ends - 1].time != barLength)
            return CostOfLostNote;
        return (ends - 1) * CostOfSilence;
    }

    Rhythm Trace(const State& last) const
    {
        Rhythm rhythm;
        rhythm.moments.resize(moments.size());
        const State* state = &last;
        // Layer i + 1 holds the decision about moment i, so the step back goes to layer i.
        for (size_t i = moments.size(); i-- > 0; state = &layers[i][state->before]) {
            Rhythm::Moment& moment = rhythm.moments[i];
            moment.time = state->time;
            moment.joins = state->joins;
            moment.silence = state->silence;
            // A moment that is nothing keeps an empty list, by which HasRival recognizes it.
            if (!state->isNothing)
                moment.values.assign(state->values.begin(), state->values.begin() + moments[i].sounds.size());
        }
        for (size_t group = 0; group < groups.size(); ++group)
            rhythm.tuplets.push_back(last.tuplets >> group & 1);
        const int ends = last.EndCount();
        rhythm.lacksNote = last.lacksNote || ends == 0 || last.ends[ends - 1].time != barLength;
        return rhythm;
    }

    // Only referred to: the caller's moments and groups have to outlive the search and stay
    // unchanged while it runs.
    const std::vector<RhythmMoment>& moments;
    const std::vector<RhythmGroup>& groups;
    const int32_t barLength;
    const int costLimit;
    size_t index = 0;
    int parent = 0;
    std::vector<std::vector<State>> layers; ///< by the number of moments that have been decided
};

} // namespace

// The rhythm must come from the same moments and groups, as its indices are used on them. A rhythm
// that costs 3 has a rival if one of its guesses can be avoided for 4 or less.
bool HasRival(const Rhythm& rhythm, const std::vector<RhythmMoment>& moments, const std::vector<RhythmGroup>& groups,
              int32_t barLength)
{
    constexpr int MostAdditionalCost = 1;
    std::vector<RhythmMoment> others = moments;
    std::vector<RhythmGroup> otherGroups = groups;
    const auto isAsLikelyWithout = [&](int& costOfGuess) {
        // The guess is forbidden for one search and then restored, so that each is tested alone.
        const int cost = std::exchange(costOfGuess, RhythmMoment::Never);
        const bool found =
            RhythmSearch(others, otherGroups, barLength, rhythm.cost + MostAdditionalCost).Run().has_value();
        costOfGuess = cost;
        return found;
    };
    for (size_t i = 0; i < moments.size(); ++i) {
        const std::vector<int>& values = rhythm.moments[i].values;
        if (values.empty() && isAsLikelyWithout(others[i].costOfNothing))
            return true;
        // Value 0 is the first reading and not taken for a guess.
        for (size_t sound = 0; sound < values.size(); ++sound)
            if (values[sound] > 0 && isAsLikelyWithout(others[i].sounds[sound].values[values[sound]].cost))
                return true;
    }
    for (size_t group = 0; group < groups.size(); ++group)
        if (rhythm.tuplets[group] && groups[group].costOfTuplet > 0 &&
            isAsLikelyWithout(otherGroups[group].costOfTuplet))
            return true;
    return false;
}

int32_t EndOfSound(int32_t start, int32_t length, const RhythmGroup& tuplet)
{
    // The product is formed in 64 bits before the division rounds down: 100 in a triplet of 3 for
    // 2 gives 66. EndOf makes up for what is lost.
    return EndOf(start, int32_t(int64_t{length} * tuplet.normal / tuplet.actual));
}

std::optional<Rhythm> FindRhythm(const std::vector<RhythmMoment>& moments, const std::vector<RhythmGroup>& groups,
                                 int32_t barLength)
{
    // Each group needs a bit in the 32 of tuplets and openTuplets, and each sound a place in the
    // values of a State. Larger input gets no rhythm.
    constexpr size_t MostGroups = 32;
    const auto isFull = [](const RhythmMoment& moment) { return moment.sounds.size() > MostSounds; };
    if (groups.size() > MostGroups || std::any_of(moments.begin(), moments.end(), isFull))
        return std::nullopt;
    // Without moments the first limit already gives an empty rhythm that costs 7 and lacks a note.
    for (const int limit : CostLimits)
        if (std::optional<Rhythm> rhythm = RhythmSearch(moments, groups, barLength, limit).Run())
            return rhythm;
    return std::nullopt;
}

} // namespace vx

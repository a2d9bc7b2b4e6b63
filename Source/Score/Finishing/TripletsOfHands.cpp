// A line of triplets may pass from hand to hand, as in many slow movements, and hardly any of them has its 3. On each
// staff it leaves gaps without rests, so that neither adds up, or one does by a wrong rhythm. Both together tell.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Finishing/HandColumns.h"
#include "Score/Finishing/MetreRepair.h"
#include "Score/Finishing/RhythmSearch.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <set>

namespace vx {

namespace {

constexpr RhythmGroup Plain{1, 1, 0, 0};

bool AreSameTime(int32_t a, int32_t b) { return std::abs(a - b) <= TimedVoice::Tolerance; }

/// The music of one staff with the times that both staves give it, and the voices that let it keep them.
class TimedHand
{
public:
    // The caller hands over all moments and sounds first, then calls ChooseVoices, which writes
    // nothing to the score, then Write, and asks KeepsTime once the triplets exist.
    explicit TimedHand(CMeasure& measure) : measure(measure) {}

    /// Where something of either staff stands that begins then, and the event of this one, if it has any there.
    void AddMoment(int32_t time, int32_t position, CVerticalEventChunk* event)
    {
        // The first entry for a time stays, so a later event at the same time does not replace the
        // one that is there already.
        positions.emplace(time, position);
        if (event != nullptr)
            events.emplace(time, event);
    }
    void Add(CDurationChunk& chunk, int32_t start, int32_t end) { sounds.push_back({&chunk, start, end}); }

    /// The notes of a beam and those of a triplet stay together. False when all four voices sound already.
    bool ChooseVoices(const std::vector<TripletGroup>& triplets)
    {
        // Voices are handed out and pauses measured in order of time, and of two sounds that begin
        // together the higher one chooses first.
        std::stable_sort(sounds.begin(), sounds.end(), [](const TimedVoice& a, const TimedVoice& b) {
            return a.start != b.start ? a.start < b.start
                                      : a.chunk->GetTopNotePosition() > b.chunk->GetTopNotePosition();
        });
        for (const TimedVoice& sound : sounds) {
            if (voiceOf.count(sound.chunk) > 0)
                continue;
            std::set<const CDurationChunk*> members = {sound.chunk};
            for (const TripletGroup& triplet : triplets)
                if (std::count(triplet.begin(), triplet.end(), sound.chunk) > 0)
                    members.insert(triplet.begin(), triplet.end());
            // Walks over a copy, as the set grows meanwhile. The beams of all notes of the triplet
            // join, but not the triplets of the stems that come in this way.
            for (const CDurationChunk* member : std::set(members))
                if (member->HasBeam())
                    members.insert(member->GetBeam()->GetStems().begin(), member->GetBeam()->GetStems().end());
            const int voice = FindVoice(sound);
            if (voice < 0)
                return false;
            // Stems of a beam that lie in another measure or staff are not among the sounds and
            // get no voice here. The sounds are in order, so lasts ends at the latest member.
            for (const TimedVoice& other : sounds)
                if (members.count(other.chunk) > 0) {
                    voiceOf[other.chunk] = voice;
                    lasts[voice] = &other;
                }
        }
        // Must come first, because the pauses are stored with the final numbers of their voices.
        NumberFromAbove();
        return FindPauses();
    }

    void Write(CEditTransaction& transaction)
    {
        // Sounds go to their events before the voices are arranged, since that works on one event
        // at a time. The rests come after both, when it shows which voices are taken.
        PutIntoEvents(transaction);
        for (const TimedVoice& sound : sounds)
            sound.chunk->ClearPermanentVoice(transaction);
        for (const auto& [time, event] : events)
            PutIntoVoices(transaction, *event);
        for (const auto& [voice, rest] : pauses) {
            CVerticalEventChunk*& event = events[rest.start];
            if (event == nullptr)
                event = &InsertVerticalEvent(transaction, measure, PositionAt(rest.start));
            if (event->GetVoiceChunk(voice) != nullptr)
                continue;
            CRestChunk* hidden = InsertRest(transaction, *event, voice, rest.durationCode);
            hidden->HideWithUndo(transaction, true);
            hidden->ChangePermanentVoice(transaction, voice);
        }
        // Events that lost all their sounds go, and the timing is reckoned anew for what follows.
        measure.DeleteEmptyVerticalEvents(transaction);
        measure.UpdateTiming();
    }

    // Only tells something after the triplets are added and UpdateTiming has run, for before that
    // their notes still count with their written length.
    bool KeepsTime() const
    {
        return std::all_of(sounds.begin(), sounds.end(), [](const TimedVoice& sound) {
            return AreSameTime(sound.chunk->GetStartTime(), sound.start);
        });
    }

private:
    struct Pause
    {
        int voice;
        RestValue rest;
    };

    void PutIntoVoices(CEditTransaction& transaction, CVerticalEventChunk& event)
    {
        // For each voice, order tells from which slot its chunk comes. If slot 0 holds what
        // belongs to voice 1 and slot 1 what belongs to voice 0, the swap gives {1, 0, 2, 3}. An
        // empty slot finds nothing in voiceOf and only moves aside.
        VoiceOrder order = UnchangedVoiceOrder;
        for (int voice = 0; voice < VoicesOfStaff; ++voice)
            for (int slot = 0; slot < VoicesOfStaff; ++slot)
                if (const auto chosen = voiceOf.find(event.GetVoiceChunk(order[slot]));
                    chosen != voiceOf.end() && chosen->second == voice)
                    std::swap(order[slot], order[voice]);
        event.ReorderVoicesWithUndo(transaction, order);
        for (CDurationChunk* chunk : event.CollectVoices())
            chunk->ChangePermanentVoice(transaction, chunk->GetVoice());
    }

    /// What stands so close that it was taken for one chord may begin at two times.
    void PutIntoEvents(CEditTransaction& transaction)
    {
        for (const TimedVoice& sound : sounds) {
            // Null where this staff has no event at that time. After the loop each start has an
            // event, which Write relies on when it goes through events.
            CVerticalEventChunk*& event = events[sound.start];
            CVerticalEventChunk& former = *sound.chunk->GetVerticalEvent();
            if (event == nullptr)
                event = &InsertVerticalEvent(transaction, measure, PositionAt(sound.start));
            if (event == &former)
                continue;
            // Where two events of this staff became one moment, the sounds of the second move to
            // the event of the first.
            sound.chunk->MoveToVerticalEventWithUndo(transaction, *event);
            event->NudgeSpannerEnds(transaction);
            former.NudgeSpannerEnds(transaction);
        }
    }

    static int StepsBetween(const CDurationChunk& chord, const CDurationChunk& next)
    {
        return chord.HoldsNotes() && next.HoldsNotes()
                   ? std::abs(StepOf(chord.GetTopNotePosition()) - StepOf(next.GetTopNotePosition()))
                   : 0;
    }

    /// One that has just ended, whose stems have the same direction, and whose last notes are near, if possible.
    int FindVoice(const TimedVoice& sound) const
    {
        // Near notes with equal stems cost only their distance, say 3. The worst voice already in
        // use costs 7 + 8 + 4 = 19, still less than a new one at 20, unless a tie calls for
        // another voice.
        constexpr int CostOfTurning = 8, CostOfGap = 4, CostOfNewVoice = 20, CostOfOtherTie = 16, FarthestSteps = 7;
        const CDurationChunk* tied = sound.chunk->GetTiedStem(false);
        int best = -1, lowest = 0;
        for (int voice = 0; voice < VoicesOfStaff; ++voice) {
            const TimedVoice* last = lasts[voice];
            // A voice that still sounds is out of the question. If that holds for all four, the
            // result stays -1.
            if (last != nullptr && last->end > sound.start + TimedVoice::Tolerance)
                continue;
            const bool turns = last != nullptr && last->chunk->HoldsNotes() && sound.chunk->HoldsNotes() &&
                               last->chunk->IsStemDown() != sound.chunk->IsStemDown();
            const int cost =
                (last == nullptr ? CostOfNewVoice : std::min(StepsBetween(*last->chunk, *sound.chunk), FarthestSteps)) +
                (turns ? CostOfTurning : 0) +
                (last != nullptr && !AreSameTime(last->end, sound.start) ? CostOfGap : 0) +
                (tied != nullptr && VoiceOf(*tied) != voice ? CostOfOtherTie : 0);
            if (best < 0 || cost < lowest)
                best = voice, lowest = cost;
        }
        return best;
    }

    int VoiceOf(const CDurationChunk& earlier) const
    {
        const auto found = voiceOf.find(&earlier);
        return found == voiceOf.end() ? earlier.GetVoice() : found->second;
    }

    /// Those that are tied to the bar before keep the voices that they have there.
    void NumberFromAbove()
    {
        std::array<int64_t, VoicesOfStaff> heights{}, counts{};
        for (const TimedVoice& sound : sounds) {
            // One such tie stops the renumbering for the whole bar, as FindVoice has already led
            // the tied sound towards its old voice and the others around it.
            if (const CDurationChunk* tied = sound.chunk->GetTiedStem(false);
                tied != nullptr && tied->GetMeasure() != &measure)
                return;
            if (sound.chunk->HoldsNotes())
                heights[voiceOf[sound.chunk]] += sound.chunk->GetTopNotePosition(), ++counts[voiceOf[sound.chunk]];
        }
        std::array<int, VoicesOfStaff> order = {0, 1, 2, 3}, numbers{};
        // Rests add nothing to the mean, and a voice without notes gets 0 instead of a division by
        // zero.
        const auto meanHeight = [&](int voice) { return heights[voice] / std::max<int64_t>(counts[voice], 1); };
        std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return meanHeight(a) > meanHeight(b); });
        // Turns the order round: {2, 0, 1, 3} says that voice 2 is highest, and gives the numbers
        // {1, 2, 0, 3}, where voice 2 finds its new number 0.
        for (int number = 0; number < VoicesOfStaff; ++number)
            numbers[order[number]] = number;
        for (auto& [chunk, voice] : voiceOf)
            voice = numbers[voice];
        // A copy, because writing in place would overwrite entries that are still to be moved.
        const auto former = lasts;
        for (int voice = 0; voice < VoicesOfStaff; ++voice)
            lasts[numbers[voice]] = former[voice];
    }

    /// False when a voice pauses for a time that no rests fill.
    bool FindPauses()
    {
        for (int voice = 0; voice < VoicesOfStaff; ++voice) {
            // Starts at 0, so a voice that enters late also gets rests from the beginning of the
            // bar.
            int32_t end = 0;
            const auto pauseUntil = [&](int32_t time) {
                const std::vector<RestValue> rests = SplitIntoRests(end, time);
                for (const RestValue& rest : rests)
                    pauses.push_back({voice, rest});
                // Without rests nothing is filled beyond the end of the last sound, which is
                // enough only if the next one follows at once.
                const int32_t filled =
                    rests.empty() ? end : rests.back().start + DurationLength(rests.back().durationCode, 0);
                return AreSameTime(filled, time);
            };
            if (lasts[voice] == nullptr)
                continue;
            for (const TimedVoice& sound : sounds)
                if (voiceOf.at(sound.chunk) == voice) {
                    if (!pauseUntil(sound.start))
                        return false;
                    end = sound.end;
                }
            if (!pauseUntil(measure.GetMeasureLength()))
                return false;
        }
        return true;
    }

    /// Where the other staff has something then, or in proportion.
    int32_t PositionAt(int32_t time) const
    {
        const auto next = positions.lower_bound(time);
        if (next != positions.end() && next->first == time)
            return next->second;
        using Place = std::pair<int32_t, int32_t>;
        // Outside the known times the bar itself serves, from 0 to its length and full width.
        // Between time 100 at position 200 and time 200 at position 400, time 150 lands at 300.
        // The larger type holds the product, and the divisor is at least 1 even when the last
        // known time is the end of the bar.
        const auto [startTime, startPosition] = next == positions.begin() ? Place(0, 0) : Place(*std::prev(next));
        const auto [endTime, endPosition] =
            next == positions.end() ? Place(measure.GetMeasureLength(), MeasureWidth) : Place(*next);
        return startPosition +
               int32_t(int64_t{endPosition - startPosition} * (time - startTime) / std::max(endTime - startTime, 1));
    }

    CMeasure& measure;
    std::map<int32_t, CVerticalEventChunk*> events; ///< by time
    std::map<int32_t, int32_t> positions;           ///< of both staves, by time
    std::vector<TimedVoice> sounds;
    std::map<const CDurationChunk*, int> voiceOf;
    // Points into sounds, so nothing may be added or sorted after ChooseVoices has begun to fill
    // it.
    std::array<const TimedVoice*, VoicesOfStaff> lasts{};
    std::vector<Pause> pauses;
};

/// What stands above one another on both staves.
struct Moment
{
    int32_t position = 0;
    int32_t time = 0;
    std::array<std::vector<CDurationChunk*>, 2> chunks; ///< by hand
};

class BothHands
{
public:
    explicit BothHands(const Hands& hands) : hands(hands), columns(CollectColumns(hands))
    {
        // Both lists must be complete before the loop below takes addresses in them, and may not
        // change afterwards.
        for (const size_t hand : {0, 1})
            triplets[hand] = CollectPossibleTriplets(*hands[hand]);
        for (const auto& ofHand : triplets)
            for (const TripletGroup& notes : ofHand)
                for (const CDurationChunk* note : notes)
                    tripletOf[note] = &notes;
        for (const HandColumn& column : columns) {
            moments.emplace_back().position = column.position;
            for (const size_t hand : {0, 1})
                if (column.events[hand] != nullptr)
                    moments.back().chunks[hand] = column.events[hand]->CollectVoices();
        }
    }

    /// Whether each hand adds up, and what stands above one another begins together.
    bool Agree() const
    {
        int32_t last = -1;
        for (const HandColumn& column : columns) {
            std::array<int32_t, 2> times{};
            // A hand with nothing in the column borrows the time of the other, so only columns
            // with both can disagree. Each column needs at least one event.
            for (const size_t hand : {0, 1})
                times[hand] = column.events[hand] != nullptr
                                  ? column.events[hand]->GetTime() - column.events[hand]->GetTimeShift()
                                  : column.events[1 - hand]->GetTime() - column.events[1 - hand]->GetTimeShift();
            // Times must also rise from column to column; the -1 lets the first begin at 0.
            if (!AreSameTime(times[0], times[1]) || times[0] <= last)
                return false;
            last = times[0];
        }
        return !hands[0]->HasDurationError() && !hands[1]->HasDurationError();
    }

    bool HaveTriplets() const { return !tripletOf.empty(); }

    /// False, and nothing changes, where they do not fill the bar together.
    bool Rewrite(CEditTransaction& transaction)
    {
        // The printed columns are tried first, and merging two of them is the second resort.
        // Whichever succeeds leaves moments and starts as the loops below read them.
        if (!FindTimes() && !FindTimesWithHeadsSideBySide())
            return false;
        std::array<TimedHand, 2> timed{TimedHand(*hands[0]), TimedHand(*hands[1])};
        for (const size_t hand : {0, 1}) {
            for (const Moment& moment : moments) {
                timed[hand].AddMoment(moment.time, moment.position,
                                      moment.chunks[hand].empty() ? nullptr
                                                                  : moment.chunks[hand].front()->GetVerticalEvent());
                for (CDurationChunk* chunk : moment.chunks[hand])
                    timed[hand].Add(*chunk, starts.at(chunk), EndOf(*chunk, starts.at(chunk)));
            }
            // Both hands choose before either is written, so a failure in the second leaves the
            // first untouched as well.
            if (!timed[hand].ChooseVoices(triplets[hand]))
                return false;
        }
        for (const size_t hand : {0, 1}) {
            // Guessed tuplets go first, as their notes were timed by their plain values.
            DeleteGuesses(transaction, *hands[hand]);
            for (const Moment& moment : moments)
                for (CDurationChunk* chunk : moment.chunks[hand])
                    if (LacksDot(*chunk))
                        chunk->ChangeDots(transaction, 1, false);
            timed[hand].Write(transaction);
            for (const TripletGroup& notes : triplets[hand])
                AddUnmarkedTuplet(transaction, notes, int(notes.size()), NormalCount(notes));
            // Adding the tuplets shortens their notes, so the timing that Write left is out of
            // date. A bar whose sounds still miss their times is kept, but marked.
            hands[hand]->UpdateTiming();
            if (!timed[hand].KeepsTime())
                hands[hand]->SetDoubtful();
        }
        return true;
    }

    /// Of four eighths the last one may have been taken for a quarter. Then three of them seem to be a triplet, since
    /// the staff adds up with it. The other hand knows better if it adds up by itself, and has notes above them that
    /// begin at other times.
    void DropContradictedGuesses(CEditTransaction& transaction)
    {
        const auto contradicts = [](const HandColumn& column) {
            const auto isOfNotes = [](const CVerticalEventChunk* event) {
                return event != nullptr && !event->CollectNotes().empty();
            };
            const auto timeOf = [](const CVerticalEventChunk* event) {
                return event->GetTime() - event->GetTimeShift();
            };
            // A rest or a gap in one hand proves nothing; both must have notes there.
            return std::all_of(column.events.begin(), column.events.end(), isOfNotes) &&
                   !AreSameTime(timeOf(column.events[0]), timeOf(column.events[1]));
        };
        if (std::none_of(columns.begin(), columns.end(), contradicts))
            return;
        // The guess fits by numbers alone: three triplet eighths and a quarter fill two quarters,
        // just as four eighths do. Only one hand can lose its guesses, for the other must have
        // none.
        for (const size_t hand : {0, 1})
            if (!hands[hand]->HasDurationError() && !hands[1 - hand]->HasDurationError() &&
                FindGuesses(*hands[1 - hand]).empty()) {
                for (CTupletChunkData* guess : FindGuesses(*hands[hand]))
                    if (IsFollowedByTwiceItsValue(*guess))
                        guess->DeleteWithUndo(transaction);
                hands[hand]->UpdateTiming();
            }
    }

private:
    // Three notes take the time of 2, six that of 4.
    static int NormalCount(const TripletGroup& notes) { return int(notes.size()) / 3 * 2; }

    static std::vector<CDurationChunk*> ChunksOf(const CVerticalEventChunk* event)
    {
        return event != nullptr ? event->CollectVoices() : std::vector<CDurationChunk*>();
    }

    /// With all possible triplets each moment begins when the next of all that sounds has ended, each triplet begins on
    /// a beat of its own, and the last notes end with the bar.
    bool FindTimes()
    {
        // Counting a quarter as 12, a triplet of eighths over a quarter first leaves the ends 4
        // and 12. The second note begins at 4 and leaves 8 in its place, the third begins at 8 and
        // ends at 12 with the quarter, so the next moment is at 12.
        starts.clear();
        std::map<int32_t, bool> ends; // and whether something else ends then than a note within a triplet
        int32_t time = 0;
        for (Moment& moment : moments) {
            moment.time = time;
            int32_t lengthInTriplet = 0;
            for (const auto& ofHand : moment.chunks)
                for (const CDurationChunk* chunk : ofHand)
                    if (const int32_t start = EndOfNoteBefore(*chunk); start > 0) {
                        moment.time = std::max(moment.time, start);
                        lengthInTriplet = EndOf(*chunk, start) - start;
                    }
            std::vector<int32_t> begun;
            for (const auto& ofHand : moment.chunks)
                for (const CDurationChunk* chunk : ofHand) {
                    // Notes of a triplet are bound to the moment. Others may lean to an end up to
                    // about half a triplet note away.
                    const int32_t start =
                        tripletOf.count(chunk) == 0 ? NearestEnd(ends, moment.time, lengthInTriplet / 2) : moment.time;
                    if (!MayBegin(*chunk, start))
                        return false;
                    starts[chunk] = start;
                    begun.push_back(start);
                }
            // Used ends go out before new ones come in, or one that a short sound has just left
            // could be erased with them. What nothing has followed stays and makes the test at the
            // end fail.
            for (const int32_t start : begun)
                ends.erase(start);
            for (const auto& ofHand : moment.chunks)
                for (const CDurationChunk* chunk : ofHand) {
                    const auto triplet = tripletOf.find(chunk);
                    ends[EndOf(*chunk, starts[chunk])] |=
                        triplet == tripletOf.end() || triplet->second->back() == chunk;
                }
            const auto next = ends.upper_bound(moment.time);
            if (next == ends.end())
                return false;
            time = next->first;
        }
        // Whatever has ended was followed by something.
        return ends.size() == 1 && AreSameTime(time, hands[0]->GetMeasureLength());
    }

    /// An eighth behind a dotted quarter has no room of its own between two notes of a triplet, and a sixteenth none
    /// behind the last one: what stands with them begins when a voice of its own has ended.
    static int32_t NearestEnd(const std::map<int32_t, bool>& ends, int32_t time, int32_t farthest)
    {
        // With a quarter as 12, the last triplet note begins at 8 and lasts 4, so the reach is 2
        // and the tolerance. A dotted eighth ends at 9, and the sixteenth that stands with that
        // note begins there and not at 8.
        int32_t nearest = time, distance = farthest + TimedVoice::Tolerance;
        for (const auto& [end, isOfOthers] : ends)
            if (isOfOthers && std::abs(end - time) < distance)
                nearest = end, distance = std::abs(end - time);
        return nearest;
    }

    /// The heads of voices that meet stand side by side, some farther apart than a head is wide. But they are closer
    /// than the notes of a triplet.
    bool FindTimesWithHeadsSideBySide()
    {
        constexpr int LargestPercent = 85;
        int32_t ofTriplets = MeasureWidth;
        for (const auto& ofHand : triplets)
            for (const TripletGroup& notes : ofHand)
                for (size_t i = 1; i < notes.size(); ++i)
                    ofTriplets = std::min(ofTriplets, notes[i]->GetVerticalEvent()->GetPosition() -
                                                          notes[i - 1]->GetVerticalEvent()->GetPosition());
        // If the narrowest step within a triplet is 100, heads may be at most 85 apart, and less
        // where twice the clearance is smaller.
        const int32_t farthest = std::min(2 * hands[0]->GetNominalClearance(), ofTriplets * LargestPercent / 100);
        const std::vector<Moment> printed = moments;
        for (size_t index = 1; index < printed.size(); ++index) {
            if (printed[index].position - printed[index - 1].position > farthest)
                continue;
            // Each try joins one pair only and starts again from the printed moments, because the
            // last one has changed both chunks and times.
            moments = printed;
            for (const size_t hand : {0, 1})
                moments[index - 1].chunks[hand].insert(moments[index - 1].chunks[hand].end(),
                                                       printed[index].chunks[hand].begin(),
                                                       printed[index].chunks[hand].end());
            moments.erase(moments.begin() + int(index));
            if (FindTimes())
                return true;
        }
        return false;
    }

    /// In the same triplet; 0 for its first note, and for all others.
    int32_t EndOfNoteBefore(const CDurationChunk& chunk) const
    {
        const auto triplet = tripletOf.find(&chunk);
        // 0 can stand for none, as a note that has sounded ends later than 0.
        if (triplet == tripletOf.end() || triplet->second->front() == &chunk)
            return 0;
        const CDurationChunk* before = *std::prev(std::find(triplet->second->begin(), triplet->second->end(), &chunk));
        const auto start = starts.find(before);
        return start == starts.end() ? 0 : EndOf(*before, start->second);
    }

    bool MayBegin(const CDurationChunk& chunk, int32_t start) const
    {
        const auto triplet = tripletOf.find(&chunk);
        if (triplet == tripletOf.end())
            return true;
        // A triplet of eighths starts only at multiples of a quarter, which is 2 eighths, and a
        // group of six at multiples of a half, which is 4. The remainder must be exactly 0,
        // without tolerance.
        if (triplet->second->front() == &chunk)
            return start % (NormalCount(*triplet->second) * DurationLength(chunk.GetDurationCode(), 0)) == 0;
        return start == EndOfNoteBefore(chunk);
    }

    int32_t EndOf(const CDurationChunk& chunk, int32_t start) const
    {
        // The dot that Rewrite will add is counted already, so that the times found here hold
        // after it.
        const int32_t written = DurationLength(chunk.GetDurationCode(), chunk.GetDots() + (LacksDot(chunk) ? 1 : 0));
        if (tripletOf.count(&chunk) > 0)
            return EndOfSound(start, written, {3, 2, 0, 0});
        const CTupletChunkData* tuplet = chunk.GetTuplet(0);
        const bool isPlain = tuplet == nullptr || tuplet->IsHidden(); // then it is only a guess
        // A printed tuplet keeps its own length, at least 1, so that its sound ends after it
        // begins and FindTimes gets on.
        return EndOfSound(start, isPlain ? written : std::max(chunk.GetLength(true), 1), Plain);
    }

    /// An eighth that only a sixteenth follows under its beam has a dot.
    static bool LacksDot(const CDurationChunk& chunk)
    {
        if (!chunk.IsBeamStart() || chunk.GetBeam()->GetStems().size() != 2 || chunk.GetTuplet(0) != nullptr)
            return false;
        const CDurationChunk& other = *chunk.GetBeam()->GetStems().back();
        // The next higher code is half the value. An eighth and a sixteenth make 3 sixteenths, and
        // with the dot 4, a full quarter.
        return chunk.GetDots() == 0 && other.GetDots() == 0 && other.GetDurationCode() == chunk.GetDurationCode() + 1;
    }

    static std::set<CTupletChunkData*> FindGuesses(const CMeasure& measure)
    {
        // Each note leads to its tuplet, so the set keeps one from being deleted twice.
        std::set<CTupletChunkData*> guesses;
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
            for (const CDurationChunk* chunk : event->CollectVoices())
                if (CTupletChunkData* tuplet = chunk->GetTuplet(0); tuplet != nullptr && tuplet->IsHidden())
                    guesses.insert(tuplet);
        return guesses;
    }

    static bool IsFollowedByTwiceItsValue(const CTupletChunkData& triplet)
    {
        const std::vector<CDurationChunk*>& notes = triplet.GetCovered();
        const CVerticalEventChunk* next =
            notes.size() == 3 ? notes.back()->GetVerticalEvent()->NextVerticalEvent(true, true) : nullptr;
        const std::vector<CDurationChunk*> chords = ChunksOf(next);
        return std::any_of(chords.begin(), chords.end(), [&](const CDurationChunk* chord) {
            return chord->HoldsNotes() && !chord->HasBeam() && chord->GetDots() == 0 &&
                   chord->GetDurationCode() == notes.back()->GetDurationCode() - 1;
        });
    }

    static void DeleteGuesses(CEditTransaction& transaction, const CMeasure& measure)
    {
        for (CTupletChunkData* guess : FindGuesses(measure))
            guess->DeleteWithUndo(transaction);
    }

    Hands hands;
    std::vector<HandColumn> columns;
    std::vector<Moment> moments;
    std::array<std::vector<TripletGroup>, 2> triplets;
    std::map<const CDurationChunk*, const TripletGroup*> tripletOf;
    std::map<const CDurationChunk*, int32_t> starts;
};

bool CanBeRead(const Hands& hands)
{
    // Compound time is left out: its beats have three parts without a 3.
    return std::all_of(hands.begin(), hands.end(), [](const CMeasure* hand) {
        return hand->IsVisible() && hand->GetTimeSignature() != nullptr && !hand->RepeatsLast() &&
               hand->GetWholeMeasureRest() == nullptr && hand->CountVerticalEvents() > 0 && !HasCompoundTime(*hand);
    });
}

} // namespace

void AddTripletsOfBothHands(CEditTransaction& transaction, CSystemManager& manager)
{
    // Agree reads times and errors from the score, so they must be up to date.
    manager.UpdateTiming();
    // The order of the tests matters: Rewrite is tried only where the hands disagree, and guesses
    // are dropped only after it has failed and left the bar as it was.
    for (const auto& staff : manager.GetStaves())
        if (const CStaff* lower = staff->GetNextStaff(); lower != nullptr && staff->IsInGrandStaffWith(*lower))
            for (CMeasure* measure : staff->GetMeasures())
                if (const Hands hands{measure, lower->GetMeasure(measure->GetIndex())}; CanBeRead(hands))
                    if (BothHands both(hands); both.HaveTriplets() && !both.Agree() && !both.Rewrite(transaction))
                        both.DropContradictedGuesses(transaction);
}

} // namespace vx

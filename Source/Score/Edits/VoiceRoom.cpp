/*
 * Finds or makes time for chords in the voices of a measure by writing, shortening and taking out
 * hidden rests. Most of the functions at the end build a TimedMeasure, which notes when the chunks
 * of each voice start and end, decides from these times, and then edits through the transaction.
 * Its voice lines keep the old times during an edit, while its list of events follows along, so
 * each separate edit needs a new object. Events that fall empty are deleted, except those that
 * await a chord from the caller. Deleting chords also settles the tuplets, slurs and trills over
 * them.
 */
#include "Score/Edits/VoiceRoom.h"

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/CorrectedMeasure.h"
#include "Score/Edits/InvisibleTuplets.h"
#include "Score/Edits/StemsBesideVoices.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Measure.h"
#include "Score/Operations/DurationOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/ScoreUpdates.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <map>
#include <numeric>
#include <optional>
#include <set>
#include <tuple>
#include <utility>

namespace vx {

// Such a rest holds time in its voice without being seen, so chords may take its place.
bool IsHiddenRest(const CDurationChunk& chunk) { return chunk.tag == tags::Rest && chunk.IsHidden(); }

// An event with no chunk at all counts too, because all_of is true for an empty list.
bool HasOnlyHiddenRests(const CVerticalEventChunk& event)
{
    const std::vector<CDurationChunk*> voices = event.CollectVoices();
    return std::all_of(voices.begin(), voices.end(), [](const CDurationChunk* chunk) { return IsHiddenRest(*chunk); });
}

// A voice that has nothing but hidden rests is not counted, so a measure can use two voices and
// still show one.
bool ShowsSeveralVoices(const CMeasure& measure)
{
    if (measure.CountUsedVoices() < 2)
        return false;
    std::set<int> voices;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (const CDurationChunk* chunk : event->CollectVoices()) {
            if (!IsHiddenRest(*chunk))
                voices.insert(chunk->GetVoice());
        }
    }
    return voices.size() > 1;
}

namespace {

constexpr int VoiceCount = CVerticalEventChunk::VoiceCount;
constexpr int32_t Tolerance = TimedVoice::Tolerance;

// Without its shift, the time of an event can be compared with the starts and ends in the voice
// lines.
int32_t TimeOf(const CVerticalEventChunk& event) { return event.GetTime() - event.GetTimeShift(); }

// Zero when the position lies within the chord. With a bottom of 2 and a top of 6, position 9
// gives 3, position 1 gives 1 and position 4 gives 0.
int StepsBetween(const CDurationChunk& chunk, int32_t notePosition)
{
    return std::max({0, chunk.GetBottomNotePosition() - notePosition, notePosition - chunk.GetTopNotePosition()});
}

// Lists each tuplet once, in the order in which the chunks lead to it. The inner loop goes on
// through nested tuplets until there is none at that index.
std::vector<CTupletChunkData*> FindTuplets(const std::vector<CDurationChunk*>& chunks)
{
    std::vector<CTupletChunkData*> tuplets;
    for (const CDurationChunk* chunk : chunks) {
        for (size_t i = 0; CTupletChunkData* tuplet = chunk->GetTuplet(i); ++i) {
            if (std::find(tuplets.begin(), tuplets.end(), tuplet) == tuplets.end())
                tuplets.push_back(tuplet);
        }
    }
    return tuplets;
}

/// The voices of a measure with the times that they have before an edit.
class TimedMeasure
{
public:
    // Grace events take no part in the timing, and an event without chunks has no time yet.
    // MakeRoom adds the latter once it has found one.
    explicit TimedMeasure(CMeasure& measure) : measure(measure)
    {
        for (const TimedVoice& timed : TimeVoices(measure))
            lines[timed.chunk->GetVoice()].push_back(timed);
        for (CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            if (!event->IsGrace() && event->IsNonEmpty())
                events.push_back({TimeOf(*event), event});
        }
    }

    // Returns the voice for the chord, or a negative number when there is none free. First it
    // looks for a voice and perhaps a time, which changes nothing, and only then does it write
    // rests. The caller has to insert the chord.
    int MakeRoom(CEditTransaction& transaction, CVerticalEventChunk& event, const NewChord& chord)
    {
        // An event that already holds something fixes the time, so only a voice is wanted. An
        // empty one has just its position, from which the time must be found: first behind the
        // notes of the other hand, then between its neighbours.
        const Opening opening =
            event.IsNonEmpty()
                ? FindBeside(event, chord)
                : FindBehindVisitors(event.GetPosition(), chord).value_or(FindBetween(event.GetPosition(), chord));
        if (opening.voice < 0)
            return opening.voice;
        // Tuplets and octave lines that hold for all voices would also change the chord that is
        // the first of its voice. They are tied to the voice that they cover while that is still
        // the only one there.
        if (lines[opening.voice].empty())
            BindSpannersToTheirVoice(transaction, measure);
        const ScoreUpdates::Pause pause(measure.FindScore());
        if (opening.start) {
            // Without this entry GetEvent would not find the event at its time, and would insert a
            // second one beside it.
            if (!event.IsNonEmpty())
                events.push_back({*opening.start, &event});
            // TakeOut would otherwise delete the event as soon as its last hidden rest has gone,
            // before the chord arrives.
            awaiting = {&event};
            const TimedVoice* before = FindLastBefore(opening.voice, *opening.start);
            // Leads the voice up to the chord. If its last chunk ends after the first quarter and
            // the chord enters after the third, hidden rests fill the two quarters between.
            FillWithRests(transaction, opening.voice, before == nullptr ? 0 : before->end, *opening.start);
            // This goes through the old times, so it does not meet the rests that the line before
            // has just written.
            TakeOutRests(transaction, opening.voice, *opening.start, *opening.start + opening.length);
        }
        else if (chord.replacesHiddenRests) {
            // No time was found, so the chord pushes on what follows it, and hidden rests behind
            // it give up their time for that.
            ShortenRests(transaction, opening.voice, event.GetPosition(), opening.length);
        }
        return opening.voice;
    }

    // Gives one place for each chord, in the order of the chords; a chord that finds no voice gets
    // a null event and NoVoice. Voices are chosen for all of them first, and the rests are cut up
    // afterwards, because one rest may have to make way for several chords.
    std::vector<PlaceInVoice> MakeRoomAtTimes(CEditTransaction& transaction, const std::vector<ChordTime>& chords)
    {
        const ScoreUpdates::Pause pause(measure.FindScore());
        std::vector<PlaceInVoice> places;
        std::array<std::vector<ChordTime>, VoiceCount> taken;
        // Must come before GetEvent, which places new events halfway between the ones that are
        // there.
        SpreadHiddenRests(transaction);
        for (const ChordTime& chord : chords) {
            int voice = 0;
            // The first voice that waits long enough is taken. Chords that already went there
            // count as well, so two that overlap get different voices.
            while (voice < VoiceCount && !OnlyWaits(voice, chord, taken[voice]))
                ++voice;
            if (voice == VoiceCount) {
                places.push_back({nullptr, CDurationChunk::NoVoice});
                continue;
            }
            CVerticalEventChunk& event = GetEvent(transaction, chord.start, chord.position);
            // The event may be new and empty, or lose its rest below; in both cases it has to last
            // until the caller fills it.
            awaiting.insert(&event);
            places.push_back({&event, voice});
            taken[voice].push_back(chord);
        }
        for (int voice = 0; voice < VoiceCount; ++voice) {
            std::vector<ChordTime>& own = taken[voice];
            // The cutting below runs from left to right, while the chords may come in any order.
            std::sort(own.begin(), own.end(), [](const auto& a, const auto& b) { return a.start < b.start; });
            const auto isTaken = [&](const TimedVoice& rest) {
                return std::any_of(own.begin(), own.end(),
                                   [&](const ChordTime& chord) { return rest.Overlaps(chord.start, chord.end); });
            };
            for (const TimedVoice& rest : lines[voice]) {
                if (!isTaken(rest))
                    continue;
                // The rest goes as a whole, and the parts that no chord covers are written again.
                // Counted in eighths, a rest from 0 to 8 with chords at 2 to 4 and 6 to 7 leaves
                // rests at 0 to 2, 4 to 6 and 7 to 8.
                TakeOut(transaction, *rest.chunk);
                int32_t reached = rest.start;
                for (const ChordTime& chord : own) {
                    // The voice may have chords behind this rest too, so the gap must not reach
                    // beyond the end of the rest.
                    FillWithRests(transaction, voice, reached, std::min(chord.start, rest.end));
                    // A chord that ended before this rest must not draw the reached time back.
                    reached = std::max(reached, chord.end);
                }
                FillWithRests(transaction, voice, reached, rest.end);
            }
        }
        return places;
    }

    /// The rest of an empty measure stands in its middle, where it would push all that comes behind it to the end.
    void SpreadHiddenRests(CEditTransaction& transaction) const
    {
        // One visible chunk is enough to leave the events where they are.
        if (!std::all_of(events.begin(), events.end(),
                         [](const TimedEvent& timed) { return HasOnlyHiddenRests(*timed.event); }))
            return;
        for (const TimedEvent& timed : events) {
            // Places each event in proportion to its time: one at three quarters of the room goes
            // to three quarters of the width. The product is formed in 64 bits, and the divisor is
            // at least 1 for a measure without length.
            const auto position = static_cast<int32_t>(int64_t{MeasureWidth} * timed.time / std::max(GetRoom(), 1));
            // Time 0 would fall on the left edge, so the position is kept at least 1 away from
            // both edges.
            timed.event->SetPositionWithUndo(transaction, std::clamp(position, 1, MeasureWidth - 1));
        }
    }

    /// Of the events on both sides, the nearer one comes first.
    CVerticalEventChunk* FindGap(int32_t position, const NewChord& chord) const
    {
        // A position that touches an event means that event, provided that something there points
        // to another voice.
        if (CVerticalEventChunk* touched = FindTouched(position);
            touched != nullptr && FindOtherVoiceAt(*touched) != OtherVoice::None)
            return touched;
        // A voice that ends between the neighbours gives the chord a time of its own, so it needs
        // a new event and no gap at an old one.
        if (FindBetween(position, chord).start)
            return nullptr;
        auto [first, second] = FindNeighbours(position);
        const auto distance = [&](const TimedEvent& timed) { return std::abs(timed.event->GetPosition() - position); };
        // At equal distance the event on the left stays first.
        if (first != nullptr && second != nullptr && distance(*second) < distance(*first))
            std::swap(first, second);
        for (const TimedEvent* timed : {first, second}) {
            if (timed != nullptr && HasGapFor(*timed->event, chord))
                return timed->event;
        }
        return nullptr;
    }

    // True when some voice has its last end strictly between the times of the two neighbours.
    // Before the first event and behind the last one it is false.
    bool WaitsBetween(int32_t position) const
    {
        const auto [before, after] = FindNeighbours(position);
        if (before == nullptr || after == nullptr)
            return false;
        const int32_t start = before->time + Tolerance, end = after->time - Tolerance;
        return std::any_of(lines.begin(), lines.end(), [&](const Line& line) {
            return !line.empty() && line.back().end > start && line.back().end < end;
        });
    }

    // Looks for signs of a second voice, the strongest first: a hidden rest in a voice that has
    // more than that, then a voice that ends just here, and last a complete voice that stands
    // alone.
    OtherVoice FindOtherVoiceAt(const CVerticalEventChunk& event) const
    {
        const std::vector<CDurationChunk*> chunks = event.CollectVoices();
        if (std::any_of(chunks.begin(), chunks.end(), [&](const CDurationChunk* chunk) {
                return IsHiddenRest(*chunk) && !OnlyKeepsTime(chunk->GetVoice());
            }))
            return OtherVoice::Pauses;
        // With several chunks the other voice is there already, and with none there is nothing to
        // stand beside.
        if (chunks.size() != 1)
            return OtherVoice::None;
        const bool isComplete = FillsMeasure(chunks.front()->GetVoice());
        const int32_t time = TimeOf(event);
        // A voice that breaks off at this time could go on here. If the chunk that is here belongs
        // to a voice that lasts to the end of the measure, the answer is IsWritten, otherwise
        // MayGoOn.
        if (std::any_of(lines.begin(), lines.end(), [&](const Line& line) {
                return !line.empty() && std::abs(line.back().end - time) <= Tolerance;
            }))
            return isComplete ? OtherVoice::IsWritten : OtherVoice::MayGoOn;
        if (!isComplete)
            return OtherVoice::None;
        // A rest behind the last note may still be waiting for one.
        const Line& own = lines[chunks.front()->GetVoice()];
        // Notes before this event do not count; at least one must start here or later in the same
        // voice.
        const bool hasNotes = std::any_of(own.begin(), own.end(), [&](const TimedVoice& timed) {
            return timed.chunk->HoldsNotes() && timed.start >= time - Tolerance;
        });
        // Voices with only hidden rests count as well, so one of them is enough to rule out
        // MayBegin.
        const bool isAlone =
            std::count_if(lines.begin(), lines.end(), [](const Line& line) { return !line.empty(); }) == 1;
        const bool isExpected = StandsAmongVoices(measure) || IsWrittenForTwoSingers(measure);
        return hasNotes && isAlone && isExpected ? OtherVoice::MayBegin : OtherVoice::None;
    }

    // Takes the span of the rest itself as the pause. The result is the largest int when its voice
    // has no notes to compare with.
    int StepsToNotesAround(const CDurationChunk& rest, int32_t notePosition) const
    {
        const auto [start, end] = SpanOf(rest, rest);
        return RateInPause(rest.GetVoice(), start, end - start, notePosition).second;
    }

    // Takes the rest out and returns its voice for the chord that the caller inserts. A shorter
    // chord leaves visible rests behind it, and a longer one takes time from the hidden rests that
    // follow.
    int TakePlaceOf(CEditTransaction& transaction, CRestChunk& rest, int32_t length)
    {
        const int voice = rest.GetVoice();
        const auto [start, end] = SpanOf(rest, rest);
        // The length comes as written. Within a tuplet it is scaled, so that it can be compared
        // with the end of the rest.
        const int32_t newEnd = start + LengthInPlaceOf(rest, length);
        const ScoreUpdates::Pause pause(measure.FindScore());
        awaiting = {rest.GetVerticalEvent()};
        // A single rest may have served other voices, too.
        std::vector<int> served;
        // Only a rest that is alone in its event can stand for others. A voice that has ended
        // where it begins, and has nothing during it, was waiting on it and gets hidden rests of
        // its own.
        for (int other = 0; other < VoiceCount && rest.GetVerticalEvent()->CountVoices() == 1; ++other) {
            const TimedVoice* before = other == voice ? nullptr : FindLastBefore(other, start);
            if (before != nullptr && std::abs(before->end - start) <= Tolerance && IsFree(other, start, end, false))
                served.push_back(other);
        }
        for (const int other : served)
            FillWithRests(transaction, other, start, end);
        // The hidden rests give only what the chord needs beyond the old end: with a quarter rest
        // and a half note, that is one quarter.
        if (newEnd > end + Tolerance)
            ShortenRests(transaction, voice, rest.GetPosition(), newEnd - end);
        // Passing the height of the old rest keeps the remainder visible and in the same place.
        FillWithRests(transaction, voice, newEnd, end, rest.GetPitch());
        // Comes last, because the steps before still read the height and position of the rest.
        TakeOut(transaction, rest);
        return voice;
    }

    // The object must date from before the chunk changed its value. ShortenRests adds the longer
    // time to the old end of the voice, and would count it twice with new times.
    void Lengthen(CEditTransaction& transaction, const CDurationChunk& chunk, int32_t longer)
    {
        const ScoreUpdates::Pause pause(measure.FindScore());
        ShortenRests(transaction, chunk.GetVoice(), chunk.GetPosition(), longer);
    }

    // Whatever the voice has in this span is taken out, so it must hold rests only. Chunks that
    // reach beyond the span are cut at its edges.
    void RewriteRests(CEditTransaction& transaction, int voice, int32_t start, int32_t end, bool areSeen)
    {
        const ScoreUpdates::Pause pause(measure.FindScore());
        std::vector<CDurationChunk*> rests;
        for (const TimedVoice& rest : lines[voice]) {
            if (rest.Overlaps(start, end))
                rests.push_back(rest.chunk);
        }
        for (CTupletChunkData* tuplet : FindTuplets(rests)) { // They would hold for the new ones.
            const std::vector<CDurationChunk*>& members = tuplet->GetCovered();
            // A tuplet that also covers chunks outside the span stays, because those still need
            // it.
            if (std::all_of(members.begin(), members.end(), [&](const CDurationChunk* member) {
                    return std::find(rests.begin(), rests.end(), member) != rests.end();
                }))
                tuplet->DeleteWithUndo(transaction);
        }
        for (CDurationChunk* rest : rests) {
            // Read first, since the chunk is needed to find its times in the line.
            const auto [from, to] = SpanOf(*rest, *rest);
            TakeOut(transaction, *rest);
            // What stood out on either side comes back as hidden rests, even when the new ones are
            // to be seen.
            FillWithRests(transaction, voice, from, start);
            FillWithRests(transaction, voice, end, to);
        }
        FillWithRests(transaction, voice, start, end, areSeen ? std::optional(NotePositionAt(4)) : std::nullopt);
    }

    // Closes each gap from the start of the measure to its end. A voice that has nothing yet gets
    // hidden rests throughout.
    void FillPauses(CEditTransaction& transaction, int voice)
    {
        const ScoreUpdates::Pause pause(measure.FindScore());
        int32_t reached = 0;
        for (const TimedVoice& timed : lines[voice]) {
            FillWithRests(transaction, voice, reached, timed.start);
            reached = std::max(reached, timed.end);
        }
        FillWithRests(transaction, voice, reached, GetRoom());
    }

    bool HasVoice(int voice) const { return !lines[voice].empty(); }

    // A voice of hidden rests does not count as playing, nor does an empty one.
    bool AnyOtherPlays(int voice) const
    {
        for (int other = 0; other < VoiceCount; ++other) {
            if (other != voice && !OnlyKeepsTime(other))
                return true;
        }
        return false;
    }

    /// Whether all others are yet to come.
    bool BeginsAlone(const CDurationChunk& chunk) const
    {
        const int32_t end = SpanOf(chunk, chunk).second;
        for (int other = 0; other < VoiceCount; ++other) {
            // Hidden rests are not overlooked here: another voice that leads in with them during
            // this time has already begun.
            if (other != chunk.GetVoice() && !IsFree(other, 0, end, false))
                return false;
        }
        return true;
    }

    /// Takes out the hidden rests of a voice that has nothing else, or those behind its last note, unless others would
    /// lose their times.
    void DropIdleRests(CEditTransaction& transaction, int voice, bool onlyOfIdleVoice)
    {
        // Both tests look at the old times, and nothing has changed when they fail.
        if ((onlyOfIdleVoice && !OnlyKeepsTime(voice)) || !OthersHoldThemselves(voice))
            return;
        const ScoreUpdates::Pause pause(measure.FindScore());
        const Line& line = lines[voice];
        // Goes back from the end and stops at the first chunk that is not a hidden rest. From
        // note, rest, note, rest, rest it takes the last two.
        for (auto rest = line.rbegin(); rest != line.rend() && IsHiddenRest(*rest->chunk); ++rest)
            TakeOut(transaction, *rest->chunk);
    }

    /// Puts plain hidden rests in the place of all that a tuplet covers. Returns false, and changes nothing, when no
    /// plain rests fill it, or when others would lose their times.
    bool ReplaceByRests(CEditTransaction& transaction, const std::vector<CDurationChunk*>& members)
    {
        // The members must belong to one voice and be in order of time, because the span runs from
        // the first to the last.
        const int voice = members.front()->GetVoice();
        const auto [start, end] = SpanOf(*members.front(), *members.back());
        if (!IsFilledByRests(start, end) || !OthersHoldThemselves(voice))
            return false;
        const ScoreUpdates::Pause pause(measure.FindScore());
        // The first new rest goes into this event, which would otherwise be deleted along with its
        // member and leave the caller with a dead reference.
        awaiting = {members.front()->GetVerticalEvent()};
        for (CDurationChunk* member : members)
            TakeOut(transaction, *member);
        FillWithRests(transaction, voice, start, end);
        return true;
    }

private:
    using Line = std::vector<TimedVoice>;

    // An event with the time that it had before the edit, or that it was made for.
    struct TimedEvent
    {
        int32_t time;
        CVerticalEventChunk* event;
    };
    struct Opening
    {
        // Negative when no voice has room.
        int voice;
        std::optional<int32_t> start; ///< none where the chord moves what follows it
        // As it sounds, so already scaled where the chord takes the place of a rest in a tuplet.
        int32_t length;
    };

    // Where the system follows no metre, its content sets the length, as there is no other measure
    // for it.
    int32_t GetRoom() const
    {
        const CSystem& bar = measure.GetSystem();
        return bar.FollowsMetre() ? measure.GetMeasureLength() : bar.GetContentLength();
    }

    // Tells whether a hidden rest can go without spoiling a tuplet. A plain one always can, since
    // what is left of it is written again. One in a tuplet must lie inside the span or begin with
    // it; if it began earlier, the part before the chord could not be kept.
    static bool MakesWay(const TimedVoice& timed, int32_t start, int32_t end)
    {
        const bool isInside = timed.start >= start - Tolerance && timed.end <= end + Tolerance;
        // ShortenInTuplet can divide a rest that begins with the chord, but it reckons with a
        // single ratio, so nested tuplets are left out.
        const bool isBegun = std::abs(timed.start - start) <= Tolerance && timed.chunk->GetTuplet(1) == nullptr;
        return IsHiddenRest(*timed.chunk) && (isInside || isBegun || timed.chunk->GetTuplet(0) == nullptr);
    }

    // With replacesHiddenRests, hidden rests count as free time if they can make way; without it,
    // they block like notes.
    bool IsFree(int voice, int32_t start, int32_t end, bool replacesHiddenRests) const
    {
        return std::none_of(lines[voice].begin(), lines[voice].end(), [&](const TimedVoice& timed) {
            return timed.Overlaps(start, end) && !(replacesHiddenRests && MakesWay(timed, start, end));
        });
    }

    /// Whether a voice has nothing but plain hidden rests throughout that time, which no other new chord has taken.
    bool OnlyWaits(int voice, const ChordTime& chord, const std::vector<ChordTime>& taken) const
    {
        // Adds up the hidden time under the chord, because a gap in the voice is no waiting rest.
        // In quarters, a chord from 1 to 3 over rests at 0 to 2 and 2 to 4 finds 1 + 1 = 2, which
        // is enough; with the first rest alone it would find 1.
        int32_t waits = 0;
        for (const TimedVoice& timed : lines[voice]) {
            if (!timed.Overlaps(chord.start, chord.end))
                continue;
            if (!IsHiddenRest(*timed.chunk) || timed.chunk->GetTuplet(0) != nullptr)
                return false;
            waits += std::min(timed.end, chord.end) - std::max(timed.start, chord.start);
        }
        return waits >= chord.end - chord.start - Tolerance &&
               std::none_of(taken.begin(), taken.end(), [&](const ChordTime& other) {
                   // The tolerance lets one chord begin where another ends, even if rounding makes
                   // them overlap slightly.
                   return other.start < chord.end - Tolerance && chord.start < other.end - Tolerance;
               });
    }

    // Looks only at the end of the last chunk; gaps before it do not matter.
    bool FillsMeasure(int voice) const
    {
        return !lines[voice].empty() && std::abs(lines[voice].back().end - GetRoom()) <= Tolerance;
    }

    // Also true for a voice that is empty.
    bool OnlyKeepsTime(int voice) const
    {
        return std::all_of(lines[voice].begin(), lines[voice].end(),
                           [](const TimedVoice& timed) { return IsHiddenRest(*timed.chunk); });
    }

    /// Whether the event of each other chunk has one that follows on in its voice.
    bool OthersHoldThemselves(int voice) const
    {
        // Events that hold chunks of the other voices are compared with those that one of these
        // voices reaches without a gap. If a voice has a note on the first quarter and its next on
        // the third, with nothing between, the second event is used but not held. It may then owe
        // its time to the rests that are about to go.
        std::set<const CVerticalEventChunk*> held;
        std::set<const CVerticalEventChunk*> used;
        for (int other = 0; other < VoiceCount; ++other) {
            // A voice has to be led in from the start of the measure, so its first chunk only
            // holds its event at time 0.
            int32_t end = 0;
            for (const TimedVoice& timed : lines[other]) {
                if (other == voice)
                    continue;
                used.insert(timed.chunk->GetVerticalEvent());
                if (timed.start <= end + Tolerance)
                    held.insert(timed.chunk->GetVerticalEvent());
                end = timed.end;
            }
        }
        return used == held;
    }

    /// Whether a voice pauses there for so long. One without notes only counts where nobody else sounds.
    bool HasGapFor(const CVerticalEventChunk& event, const NewChord& chord) const
    {
        const Opening opening = FindBeside(event, chord);
        const int32_t start = TimeOf(event);
        const int32_t end = start + opening.length;
        // An empty voice has no gap, as it has not begun. The chord must also end within the
        // measure.
        return opening.voice >= 0 && !lines[opening.voice].empty() && end <= GetRoom() + Tolerance &&
               (!OnlyKeepsTime(opening.voice) || IsSilent(start, end));
    }

    /// The event whose heads a new one at this position would touch, or nearly so.
    CVerticalEventChunk* FindTouched(int32_t position) const
    {
        // The reach is wider to the left. With a width of 100, a position from 199 before the
        // event to 124 behind it touches.
        const int32_t headWidth = measure.GetLayoutClearance();
        CVerticalEventChunk* nearest = nullptr;
        for (const TimedEvent& timed : events) {
            const int32_t distance = position - timed.event->GetPosition();
            // Among several events in reach the closest wins, and the earlier in the list when two
            // are equally close.
            if (distance > -headWidth * 2 && distance < headWidth * 5 / 4 &&
                (nearest == nullptr || std::abs(distance) < std::abs(position - nearest->GetPosition())))
                nearest = timed.event;
        }
        return nearest;
    }

    // Hidden rests that can make way count as silence, but visible rests do not.
    bool IsSilent(int32_t start, int32_t end) const
    {
        for (int voice = 0; voice < VoiceCount; ++voice) {
            if (!IsFree(voice, start, end, true))
                return false;
        }
        return true;
    }

    /// How well a chord suits the pause of a voice, the best first: it fills all of it, and lies near the notes around.
    std::pair<bool, int> RateInPause(int voice, int32_t start, int32_t length, int32_t notePosition) const
    {
        const TimedVoice* before = nullptr;
        const TimedVoice* after = nullptr;
        const TimedVoice* noteBefore = nullptr;
        const TimedVoice* noteAfter = nullptr;
        for (const TimedVoice& timed : lines[voice]) {
            // Hidden rests are part of the pause, so they neither limit it nor count as
            // neighbours.
            if (IsHiddenRest(*timed.chunk))
                continue;
            const bool isBefore = timed.start < start - Tolerance;
            const bool isNote = timed.chunk->HoldsNotes();
            if (isBefore) {
                // The pause ends at anything visible, but only notes have a height worth
                // comparing. So the nearest chunk and the nearest note are kept apart on both
                // sides.
                before = &timed;
                noteBefore = isNote ? &timed : noteBefore;
            }
            else {
                after = after == nullptr ? &timed : after;
                noteAfter = noteAfter == nullptr && isNote ? &timed : noteAfter;
            }
        }
        // In quarters, a pause from 1 to 3 is filled by a chord at 1 of length 2, but not by one
        // of length 1. Without a neighbour the edge of the measure takes its place.
        const bool fillsIt = (before == nullptr ? 0 : before->end) >= start - Tolerance &&
                             (after == nullptr ? GetRoom() : after->start) <= start + length + Tolerance;
        int steps = std::numeric_limits<int>::max();
        for (const TimedVoice* neighbour : {noteBefore, noteAfter}) {
            if (neighbour != nullptr)
                steps = std::min(steps, StepsBetween(*neighbour->chunk, notePosition));
        }
        // Pairs are compared with false before true, so the flag is turned round to have the
        // filled pause come first.
        return {!fillsIt, steps};
    }

    /// A voice that is in use comes before an empty one, and one that has just ended before one with a gap.
    Opening FindBeside(const CVerticalEventChunk& event, const NewChord& chord) const
    {
        // Goes through the voices and keeps the one with the lowest cost. The rank decides first,
        // then how the chord suits the pause. On a tie the lower voice stays.
        const int32_t start = TimeOf(event);
        using Cost = std::pair<int, std::pair<bool, int>>;
        std::optional<std::pair<Cost, Opening>> best;
        for (int voice = 0; voice < VoiceCount; ++voice) {
            const CDurationChunk* there = event.GetVoiceChunk(voice);
            if (there != nullptr && !(IsHiddenRest(*there) && chord.replacesHiddenRests))
                continue;
            // In place of a rest in a tuplet the chord becomes part of that tuplet, and takes up
            // less or more time accordingly.
            const int32_t length = there == nullptr ? chord.length : LengthInPlaceOf(*there, chord.length);
            if (!IsFree(voice, start, start + length, chord.replacesHiddenRests))
                continue;
            // 0 for a voice that reaches this time without a gap, 1 for one with a gap before it,
            // and 2 for an empty one.
            const int rank = lines[voice].empty() ? 2 : FollowsOn(voice, start) ? 0 : 1;
            const Cost cost = {rank, RateInPause(voice, start, length, chord.notePosition)};
            if (!best || cost < best->first)
                best = {cost, {voice, start, length}};
        }
        return best ? best->second : Opening{CDurationChunk::NoVoice, {}, 0};
    }

    // With normal 2 and actual 3, a length of 480 becomes 480 * 2 / 3 = 320. Outside a tuplet the
    // length stays as it is.
    static int32_t LengthInPlaceOf(const CDurationChunk& rest, int32_t length)
    {
        const auto ratio = rest.GetTupletRatio();
        return ratio ? static_cast<int32_t>(int64_t{length} * ratio->normal / ratio->actual) : length;
    }

    // A voice with nothing before this time counts as following on, even if its first chunk comes
    // later.
    bool FollowsOn(int voice, int32_t time) const
    {
        const TimedVoice* last = FindLastBefore(voice, time);
        return last == nullptr || last->end >= time - Tolerance;
    }

    // The line is in order of time, so the last match is the nearest one. A chunk that starts at
    // this very time does not count, and null means that there is none.
    const TimedVoice* FindLastBefore(int voice, int32_t time) const
    {
        const TimedVoice* last = nullptr;
        for (const TimedVoice& timed : lines[voice])
            last = timed.start < time - Tolerance ? &timed : last;
        return last;
    }

    /// The last event before a position, and the first one behind it.
    std::pair<const TimedEvent*, const TimedEvent*> FindNeighbours(int32_t position) const
    {
        // Needs the events in order of position, so it has to run before GetEvent or MakeRoom
        // appends any. An event exactly at the position counts as the one before. The pointers
        // lead into the list and do not outlast a change to it.
        const auto next = std::find_if(events.begin(), events.end(),
                                       [&](const TimedEvent& timed) { return timed.event->GetPosition() > position; });
        return {next == events.begin() ? nullptr : &*std::prev(next), next == events.end() ? nullptr : &*next};
    }

    /// Where the other hand of a piano has stood on this staff until then, the staff's own music begins behind it.
    std::optional<Opening> FindBehindVisitors(int32_t position, const NewChord& chord) const
    {
        const auto [before, after] = FindNeighbours(position);
        // Only in front of the first event can visitors have set the time. A start of 0 means that
        // there is nothing to skip.
        const int32_t start = before == nullptr ? FindTimeBesideVisitors(measure, position).time : 0;
        // The chord must also have ended when the staff's own first event comes.
        if (start == 0 || (after != nullptr && after->time < start + chord.length - Tolerance))
            return std::nullopt;
        return Opening{0, start, chord.length};
    }

    /// In a new event the chord goes on in a voice that ends between the neighbours of the event. Where none does, it
    /// follows the voice that ends first and moves the music behind it.
    Opening FindBetween(int32_t position, const NewChord& chord) const
    {
        const auto [before, after] = FindNeighbours(position);
        const int32_t from = before == nullptr ? -1 : before->time;
        const int32_t to = after == nullptr ? measure.GetMeasureLength() : after->time;

        using Cost = std::tuple<bool, int32_t, int>;
        std::optional<std::pair<Cost, Opening>> best;
        for (int voice = 0; voice < VoiceCount; ++voice) {
            // The last chunk that has begun by the time of the left neighbour shows where the
            // voice has got to. Hidden rests that may be replaced are passed over, so that the
            // chord can follow the note before them.
            const TimedVoice* last = nullptr;
            for (const TimedVoice& timed : lines[voice]) {
                if (timed.start <= from + Tolerance && !(IsHiddenRest(*timed.chunk) && chord.replacesHiddenRests))
                    last = &timed;
            }
            if (last == nullptr)
                continue;
            // In quarters, with neighbours at 0 and 2, a voice whose first chunk ends at 1 fits
            // and the chord starts there. One that holds until 2 does not.
            const bool fits = last->end > from + Tolerance && last->end < to - Tolerance &&
                              IsFree(voice, last->end, last->end + chord.length, chord.replacesHiddenRests);
            // A voice that fits comes first, then the one that ends earliest, then the one whose
            // chunk is nearest in height.
            const Cost cost = {!fits, last->end, StepsBetween(*last->chunk, chord.notePosition)};
            if (!best || cost < best->first)
                best = {cost, {voice, fits ? std::optional(last->end) : std::nullopt, chord.length}};
        }
        // A time between the neighbours settles it. If no voice has begun yet, the chord goes to
        // the first one, without a time.
        if (!best || best->second.start)
            return best ? best->second : Opening{0, {}, chord.length};
        // Otherwise it could enter under a held note; only if that fails too does it push on the
        // music behind it.
        return FindEntryUnderHeldNote(position, chord).value_or(best->second);
    }

    /// In a measure that is complete, a note between the others does not move them when one is held so long that it can
    /// enter later: then it belongs to a second voice, and comes in at the time that the measures of all staves have at
    /// its place.
    std::optional<Opening> FindEntryUnderHeldNote(int32_t position, const NewChord& chord) const
    {
        constexpr int32_t Quarter = DurationLength(duration::Quarter, 0);
        // In a measure with a wrong duration, or without metre, the times are no sure ground for
        // an entry.
        if (measure.HasDurationError() || !measure.GetSystem().FollowsMetre())
            return std::nullopt;
        const auto [before, after] = FindNeighbours(position);
        const int32_t from = before == nullptr ? 0 : before->time;
        const int32_t to = after == nullptr ? GetRoom() : after->time;
        // The grid on which the chord may enter: an eighth gives eighths, a half note gives
        // quarters, and a dotted quarter gives eighths again.
        const int32_t beat = std::gcd(chord.length, Quarter);
        const int32_t there = FindTimeAt(position);
        std::optional<int32_t> start;
        // Begins with the first point of the grid after the left neighbour, so the chord never
        // shares the time of that event.
        for (int32_t time = (from / beat + 1) * beat; time < to - Tolerance; time += beat) {
            // Of the times that leave room for the whole chord, the one nearest to what the
            // position suggests wins.
            if (time + chord.length <= GetRoom() + Tolerance &&
                (!start || std::abs(time - there) < std::abs(*start - there)))
                start = time;
        }
        if (!start)
            return std::nullopt;
        std::optional<Opening> opening;
        // Counts the voices that are busy during the chord, and looks for a note longer than a
        // quarter that sounds at its entry.
        int playing = 0;
        bool isHeld = false;
        for (int voice = 0; voice < VoiceCount; ++voice) {
            if (!IsFree(voice, *start, *start + chord.length, chord.replacesHiddenRests)) {
                ++playing;
                isHeld |= std::any_of(lines[voice].begin(), lines[voice].end(), [&](const TimedVoice& timed) {
                    // The narrow span asks only about the moment of entry, not about the whole
                    // length of the chord.
                    return timed.chunk->HoldsNotes() && timed.Overlaps(*start, *start + 1 + 2 * Tolerance) &&
                           timed.end - timed.start > Quarter;
                });
            }
            else if (!opening || (lines[opening->voice].empty() && !lines[voice].empty())) {
                // The first free voice is kept, until one turns up that is free and already in
                // use.
                opening = Opening{voice, start, chord.length};
            }
        }
        // With more than one busy voice the chord would not be the second voice.
        return isHeld && playing == 1 ? opening : std::nullopt;
    }

    /// Notes of all staves that sound together stand below each other.
    int32_t FindTimeAt(int32_t position) const
    {
        std::pair<int32_t, int32_t> before = {0, 0}; // positions and times
        // The search starts from the edges of the measure, so there is a place on both sides even
        // without events.
        std::pair<int32_t, int32_t> after = {MeasureWidth, GetRoom()};
        for (const auto& other : measure.GetSystem().GetMeasures()) {
            for (const CVerticalEventChunk* event : other->CollectVerticalEvents()) {
                // A rest for the whole measure has a place that says nothing about its time.
                if (event->IsGrace() || !event->IsNonEmpty() || other->GetWholeMeasureRest() != nullptr)
                    continue;
                const std::pair place(event->GetPosition(), TimeOf(*event));
                // Pairs compare by position first, so this keeps the nearest place on the left; at
                // equal positions the later time counts.
                if (place.first <= position)
                    before = std::max(before, place);
                else
                    after = std::min(after, place);
            }
        }
        // Divides the time evenly between the two places. With 0 at position 100 and 480 at
        // position 300, position 150 gives 50 * 480 / 200 = 120.
        const int64_t passed = int64_t{position - before.first} * (after.second - before.second);
        return before.second + static_cast<int32_t>(passed / std::max(after.first - before.first, 1));
    }

    // Rests

    void TakeOutRests(CEditTransaction& transaction, int voice, int32_t start, int32_t end)
    {
        // What overlaps here must be hidden rests that can make way; the search for the opening
        // has seen to that.
        for (const TimedVoice& rest : lines[voice]) {
            if (!rest.Overlaps(start, end))
                continue;
            // If the rest lasts longer than the chord, its remainder still belongs to the tuplet
            // and cannot be written as plain rests.
            if (rest.end > end + Tolerance && rest.chunk->GetTuplet(0) != nullptr) {
                ShortenInTuplet(transaction, rest, end);
                continue;
            }
            TakeOut(transaction, *rest.chunk);
            FillWithRests(transaction, voice, rest.start, start);
            FillWithRests(transaction, voice, end, rest.end);
        }
    }

    /// Leaves hidden rests behind a chord that begins with this one. The tuplet goes on over them.
    void ShortenInTuplet(CEditTransaction& transaction, const TimedVoice& rest, int32_t end)
    {
        // The shortest value on which a remainder may begin; the time taken is rounded to it.
        constexpr int32_t Shortest = DurationLength(duration::HundredTwentyEighth, 0);
        const int voice = rest.chunk->GetVoice();
        const auto ratio = *rest.chunk->GetTupletRatio();
        const int32_t written = DurationLength(rest.chunk->GetDurationCode(), rest.chunk->GetDots());
        // Turns sounding time back into written time, and adds half a step to round to the
        // nearest. With a quarter of 480 in a triplet, a chord that sounds for 160 takes 160 * 3 /
        // 2 = 240 as written, so rests are needed from 240 to 480.
        const int64_t taken = int64_t{end - rest.start} * ratio.actual / ratio.normal + Shortest / 2;
        // Fetched while the rest is still there, since the tuplet is found through it.
        CLongChunkEnd& tupletEnd = *rest.chunk->GetTuplet(0)->GetEndMarker();
        TakeOut(transaction, *rest.chunk);
        for (const RestValue& value : SplitIntoRests(static_cast<int32_t>(taken / Shortest * Shortest), written)) {
            // Back to sounding time: the written 240 of that example begins 160 after the start of
            // the old rest.
            const int64_t time = rest.start + int64_t{value.start} * ratio.normal / ratio.actual;
            CVerticalEventChunk& event = GetEvent(transaction, static_cast<int32_t>(time));
            InsertRest(transaction, event, voice, value.durationCode)->HideWithUndo(transaction, true);
            // A rest behind the end marker would fall out of the tuplet, so the marker moves to
            // just behind it.
            if (tupletEnd.GetMeasure() == &measure && tupletEnd.GetPosition() <= event.GetPosition())
                tupletEnd.MoveToMeasure(transaction, measure, event.GetPosition() + 1);
        }
    }

    /// What follows a chord that is added or gets longer takes that time from the hidden rests behind it: from those
    /// right after it, and from later ones as far as the voice would no longer fit into the measure. Those in a tuplet
    /// only make way, as a whole, for what is in it too.
    void ShortenRests(CEditTransaction& transaction, int voice, int32_t position, int32_t time)
    {
        const Line& line = lines[voice];
        // By how much the voice would run over the end of the measure. An empty voice has nothing
        // to push.
        int32_t surplus = line.empty() ? 0 : line.back().end + time - GetRoom();
        bool isNext = true;
        const CTupletChunkData* tuplet = nullptr;
        for (const TimedVoice& rest : line) {
            // In quarters, take a measure of 4 with a note, a hidden rest, a note and a hidden
            // rest, one quarter each, where the first note grows by 2. The rest after it gives 1,
            // which leaves 1 of time and 1 of surplus, and the last rest gives that. The voice
            // ends at 4 again.
            const CTupletChunkData* own = rest.chunk->GetTuplet(0);
            if (rest.chunk->GetPosition() <= position) {
                // Remembers the tuplet of the chunk at this position, because only rests of that
                // same tuplet may give way.
                tuplet = rest.chunk->GetPosition() == position ? own : nullptr;
                continue;
            }
            // Right behind the chord a rest gives as much as is asked for; further on only what
            // would run over. It can't give more than its own length.
            const int32_t wanted = std::min({isNext ? time : surplus, time, rest.end - rest.start});
            // Part of a tuplet's rest cannot be taken, as the remainder would be written without
            // its ratio.
            const bool staysInTuplet = own != nullptr && (own != tuplet || wanted < rest.end - rest.start - Tolerance);
            if (!IsHiddenRest(*rest.chunk) || staysInTuplet) {
                // From here on something stands between the chord and the later rests, so they
                // only serve against the surplus.
                isNext = false;
                continue;
            }
            if (wanted <= Tolerance)
                continue;
            TakeOut(transaction, *rest.chunk);
            // The remainder takes its old time, as the list of events still goes by old times.
            FillWithRests(transaction, voice, rest.start + wanted, rest.end);
            time -= wanted;
            surplus -= wanted;
        }
    }

    // The event goes as well when this was its last chunk, unless a chord is still to come.
    void TakeOut(CEditTransaction& transaction, CDurationChunk& chunk)
    {
        CVerticalEventChunk& event = *chunk.GetVerticalEvent();
        chunk.DeleteWithUndo(transaction);
        if (event.IsNonEmpty() || awaiting.count(&event) != 0)
            return;
        // The entry must go with the event, or GetEvent could hand out one that has been deleted.
        events.erase(
            std::find_if(events.begin(), events.end(), [&](const TimedEvent& timed) { return timed.event == &event; }));
        event.DeleteWithUndo(transaction);
    }

    // Both chunks must belong to one voice. The times are those before the edit, and stay 0 for a
    // chunk that came later.
    std::pair<int32_t, int32_t> SpanOf(const CDurationChunk& first, const CDurationChunk& last) const
    {
        std::pair<int32_t, int32_t> span = {};
        for (const TimedVoice& timed : lines[first.GetVoice()]) {
            if (timed.chunk == &first)
                span.first = timed.start;
            if (timed.chunk == &last)
                span.second = timed.end;
        }
        return span;
    }

    static bool IsFilledByRests(int32_t start, int32_t end)
    {
        // The split can end short of the goal, so the end of its last rest is checked. No rests at
        // all, as for an empty span, counts as not filled.
        const std::vector<RestValue> values = SplitIntoRests(start, end);
        return !values.empty() &&
               values.back().start + DurationLength(values.back().durationCode, 0) >= end - Tolerance;
    }

    /// Gaps beside a tuplet, which no plain rests fill, stay open. Without a height the rests are hidden.
    void FillWithRests(CEditTransaction& transaction, int voice, int32_t start, int32_t end,
                       std::optional<int32_t> seenAt = std::nullopt)
    {
        // Writes the whole span or nothing, so no half-filled gap remains.
        if (!IsFilledByRests(start, end))
            return;
        for (const RestValue& value : SplitIntoRests(start, end)) {
            CVerticalEventChunk& event = GetEvent(transaction, value.start);
            // A chunk of this voice that already stands at that time is kept.
            if (!event.IsVoiceFree(voice))
                continue;
            CRestChunk& rest = *InsertRest(transaction, event, voice, value.durationCode);
            if (seenAt)
                rest.SetRestPositionWithUndo(transaction, *seenAt);
            else
                rest.HideWithUndo(transaction, true);
        }
    }

    /// A new event stands halfway between its neighbours, or at the given position if that lies between them.
    CVerticalEventChunk& GetEvent(CEditTransaction& transaction, int32_t time, int32_t wanted = -1)
    {
        // Looks for an event at this time, and on the way narrows down the space for a new one to
        // the nearest positions on both sides.
        int32_t before = 0;
        int32_t after = MeasureWidth;
        for (const TimedEvent& timed : events) {
            if (std::abs(timed.time - time) <= Tolerance)
                return *timed.event;
            if (timed.time < time)
                before = std::max(before, timed.event->GetPosition());
            else
                after = std::min(after, timed.event->GetPosition());
        }
        // Between events at 200 and 400 a new one goes to 300, unless the wanted position lies
        // between them. The default of -1 never does.
        const int32_t position = wanted > before && wanted < after ? wanted : before + (after - before) / 2;
        CVerticalEventChunk& event = InsertVerticalEvent(transaction, measure, position);
        // The next chunk for the same time, in whichever voice, will then share this event.
        events.push_back({time, &event});
        return event;
    }

    CMeasure& measure;
    // For each voice its chunks in order of time, as found at the start. Edits do not change them.
    std::array<Line, VoiceCount> lines;
    // Begins in order of position, but new events are added at the end.
    std::vector<TimedEvent> events;
    std::set<const CVerticalEventChunk*> awaiting; ///< They get the new chords or rests.
};

/// Where nothing is left to be seen, nothing is sung or spread either.
void ClearSilentEvent(CEditTransaction& transaction, CVerticalEventChunk& event)
{
    if (!HasOnlyHiddenRests(event))
        return;
    // Goes from the last verse to the first, so that the numbers still to come hold even if the
    // list gets shorter.
    for (auto verse = static_cast<int>(event.GetLyrics().size()) - 1; verse >= 0; --verse)
        event.SetLyricWithUndo(transaction, verse, {});
    if (event.GetArpeggio() != nullptr)
        event.GetArpeggio()->DeleteWithUndo(transaction);
}

/// Whether only hidden rests would be left of a tuplet without these chunks.
bool FallsSilent(const CTupletChunkData& tuplet, const std::vector<CDurationChunk*>& going)
{
    // With an empty second list it tells whether the tuplet is silent already. Tuplets that cross
    // a barline or hold another level are refused, because they can't be replaced within one
    // measure and one voice.
    const std::vector<CDurationChunk*>& members = tuplet.GetCovered();
    return std::all_of(members.begin(), members.end(), [&](const CDurationChunk* member) {
        const bool isGoing = std::find(going.begin(), going.end(), member) != going.end();
        return (isGoing || IsHiddenRest(*member)) && member->GetMeasure() == members.front()->GetMeasure() &&
               member->GetTuplet(1) == nullptr;
    });
}

/// Makes one for each voice of a tuplet over several, and adds those of other voices over hidden rests that only waited
/// for its notes.
std::vector<CTupletChunkData*> DivideByVoices(CEditTransaction& transaction, CTupletChunkData& tuplet)
{
    // A copy, since the tuplet itself changes its voice below.
    const std::vector<CDurationChunk*> members = tuplet.GetCovered();
    std::set<int> voices;
    for (const CDurationChunk* member : members)
        voices.insert(member->GetVoice());
    std::vector<CTupletChunkData*> divided = {&tuplet};
    if (voices.size() > 1) {
        // The original keeps the lowest of the voices, and each further one gets its own copy.
        tuplet.ChangeVoice(transaction, *voices.begin());
        for (auto voice = std::next(voices.begin()); voice != voices.end(); ++voice)
            divided.push_back(&tuplet.CopyToVoice(transaction, *voice));
    }
    const int32_t start = members.front()->GetPosition();
    const int32_t end = members.back()->GetPosition();
    for (const CLongChunk* piece : members.front()->GetMeasure()->GetPieces()) {
        auto* other = dynamic_cast<CTupletChunkData*>(&piece->GetData());
        // Skips spanners of other kinds, and the tuplets that were just divided.
        if (other == nullptr || std::find(divided.begin(), divided.end(), other) != divided.end())
            continue;
        const std::vector<CDurationChunk*>& waiting = other->GetCovered();
        const bool isBeside =
            !waiting.empty() && waiting.front()->GetPosition() <= end && waiting.back()->GetPosition() >= start;
        // Hidden tuplets beside this one had no purpose but to hold the time for its notes, so
        // they go the same way. One that holds for all voices is left alone.
        if (isBeside && other->IsHidden() && other->GetVoice() != CLongChunkData::AllVoices && FallsSilent(*other, {}))
            divided.push_back(other);
    }
    return divided;
}

/// What it covers may be out of date, so this looks between its markers.
bool IsEmpty(const CTupletChunkData& tuplet)
{
    const CLongChunkEnd& start = *tuplet.GetStartMarker();
    const CLongChunkEnd& end = *tuplet.GetEndMarker();
    const std::vector<CVerticalEventChunk*> events = start.GetMeasure()->CollectVerticalEvents();
    // A tuplet that ends in another measure is never taken for empty.
    return start.GetMeasure() == end.GetMeasure() &&
           std::none_of(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
               const int voice = tuplet.GetVoice();
               return event->GetPosition() >= start.GetPosition() && event->GetPosition() <= end.GetPosition() &&
                      (voice == CLongChunkData::AllVoices || event->GetVoiceChunk(voice) != nullptr);
           });
}

/// After a chunk that is shorter now, its voice may go on together with another one. On pages that were recognised with
/// a wrong value, both have events of their own, and the later one would wait until the other voice has ended.
void JoinNextWithOtherVoice(CEditTransaction& transaction, const CDurationChunk& shorter)
{
    // Walks on to the next event with this voice. On the way it remembers an event of other voices
    // at the time where the chunk now ends, and moves the next chunk of the voice there.
    const int voice = shorter.GetVoice();
    const int32_t end = shorter.GetStartTime() + shorter.GetLength(true);
    CVerticalEventChunk* together = nullptr;
    const CVerticalEventChunk* event = shorter.GetVerticalEvent();
    while (CVerticalEventChunk* const next = event->NextVerticalEvent(true, true)) {
        CDurationChunk* const chunk = next->GetVoiceChunk(voice);
        if (chunk == nullptr) {
            if (std::abs(next->GetTime() - next->GetTimeShift() - end) <= TimedVoice::Tolerance)
                together = next;
            event = next;
            continue;
        }
        // Only an event that holds nothing else can be given up; words or an arpeggio would be
        // lost with it.
        if (together != nullptr && next->CountVoices() == 1 && next->GetLyrics().empty() &&
            next->GetArpeggio() == nullptr) {
            transaction.Run<COpDurationChunkChangeVe>(*chunk, *together, voice);
            next->DeleteWithUndo(transaction);
        }
        // Whether it was moved or not, only the first following chunk of the voice is considered.
        return;
    }
}

/// Deletes one chunk, and has a hidden rest of its value stay when told so.
void Delete(CEditTransaction& transaction, CDurationChunk& chunk, bool keepsTime)
{
    // Event, voice and value are read beforehand, as the rest has to be built from them after the
    // chunk has gone.
    CVerticalEventChunk& event = *chunk.GetVerticalEvent();
    const int voice = chunk.GetVoice();
    const int32_t durationCode = chunk.GetDurationCode();
    const int32_t dots = chunk.GetDots();
    chunk.DeleteWithUndo(transaction);
    if (keepsTime) {
        CRestChunk& rest = *InsertRest(transaction, event, voice, durationCode);
        rest.ChangeDots(transaction, dots, false);
        rest.HideWithUndo(transaction, true);
        // The hidden rest keeps the event alive, so its words and arpeggio must be cleared
        // separately.
        ClearSilentEvent(transaction, event);
    }
    else if (!event.IsNonEmpty()) {
        event.DeleteWithUndo(transaction);
    }
}

/// The slurs and trills over chords that go. Those that have nothing left to join or to play go with them. A slur that
/// leads to no other chord, but into music that the score doesn't have, stays while it has its own. One that covers
/// nothing more in its first or last bar leaves that bar, too; elsewhere it waits for the note that comes instead.
class SpannersOverDeleted
{
public:
    // Has to be built before anything is deleted, because KeepToOthers compares with these counts.
    // A spanner over several of the chunks is entered again with the same count.
    explicit SpannersOverDeleted(const std::vector<CDurationChunk*>& chunks)
    {
        for (const CDurationChunk* chunk : chunks) {
            for (CLongChunkData* slur : chunk->GetSpanners(tags::Slur))
                counts[slur->GetId()] = {slur, CountChords(*slur)};
            for (CLongChunkData* trill : chunk->GetSpanners(tags::Trill))
                counts[trill->GetId()] = {trill, CountChords(*trill)};
        }
    }

    // Runs after the deletions. Only spanners that have lost a chord are touched.
    void KeepToOthers(CEditTransaction& transaction) const
    {
        for (const auto& [id, before] : counts) {
            const auto& [spanner, count] = before;
            const int left = CountChords(*spanner);
            // A slur needs two chords and a trill one. A slur that goes from three chords to two
            // stays, and one that goes from two to one is deleted. A slur with a single chord that
            // lost nothing stays as well.
            if (left < count && left < (spanner->tag == tags::Slur ? 2 : 1))
                spanner->DeleteWithUndo(transaction);
            else if (left < count)
                LeaveEmptyBars(transaction, *spanner);
        }
    }

private:
    static void LeaveEmptyBars(CEditTransaction& transaction, CLongChunkData& spanner)
    {
        // The caller has made sure that at least one chord is left, so the list has a first and a
        // last entry.
        const CVerticalEventChunk& first = *spanner.GetCovered().front()->GetVerticalEvent();
        const CVerticalEventChunk& last = *spanner.GetCovered().back()->GetVerticalEvent();
        const bool startsLater = spanner.GetStartMarker()->GetMeasure() != first.GetMeasure();
        const bool endsEarlier = spanner.GetEndMarker()->GetMeasure() != last.GetMeasure();
        if (startsLater)
            spanner.GetStartMarker()->MoveToMeasure(transaction, *first.GetMeasure(), first.GetPosition() - 1);
        if (endsEarlier)
            spanner.GetEndMarker()->MoveToMeasure(transaction, *last.GetMeasure(), last.GetPosition() + 1);
        // Its ends have moved to other bars, so the curve is laid anew on the side where it was.
        if (spanner.tag == tags::Slur && (startsLater || endsEarlier)) {
            auto& slur = static_cast<CSlurChunkData&>(spanner);
            slur.PlaceSlur(transaction, slur.IsBelow());
        }
    }

    // Counts events, not chunks, because chords of two voices at the same time are one place for a
    // slur.
    static int CountChords(const CLongChunkData& spanner)
    {
        std::set<const CVerticalEventChunk*> events;
        for (const CDurationChunk* chord : spanner.GetCovered())
            events.insert(chord->GetVerticalEvent());
        return static_cast<int>(events.size());
    }

    std::map<int32_t, std::pair<CLongChunkData*, int>> counts; // by their ids
};

} // namespace

int MakeRoomFor(CEditTransaction& transaction, CVerticalEventChunk& event, const NewChord& chord)
{
    // Grace events have no place in the timed lines, so any free voice will do.
    if (event.IsGrace())
        return event.FirstFreeVoice();
    return TimedMeasure(*event.GetMeasure()).MakeRoom(transaction, event, chord);
}

// The caller must put a chord into each event that it gets back, since some of them stand empty
// until then.
std::vector<PlaceInVoice> MakeRoomAtTimes(CEditTransaction& transaction, CMeasure& measure,
                                          const std::vector<ChordTime>& chords)
{
    return TimedMeasure(measure).MakeRoomAtTimes(transaction, chords);
}

CVerticalEventChunk* FindGap(CMeasure& measure, int32_t position, const NewChord& chord)
{
    return TimedMeasure(measure).FindGap(position, chord);
}

bool WaitsBetween(CMeasure& measure, int32_t position) { return TimedMeasure(measure).WaitsBetween(position); }

// Grace events are not timed, so they never point to another voice.
OtherVoice FindOtherVoiceAt(const CVerticalEventChunk& event)
{
    return event.IsGrace() ? OtherVoice::None : TimedMeasure(*event.GetMeasure()).FindOtherVoiceAt(event);
}

// Finds the visible rest whose place a note at this height should take, or null when the note
// belongs beside what is there.
CRestChunk* FindRestForNote(const CVerticalEventChunk& event, int32_t notePosition, bool isOfOtherVoice)
{
    const std::vector<CDurationChunk*> voices = event.CollectVoices();
    const bool hasChords =
        std::any_of(voices.begin(), voices.end(), [](const CDurationChunk* chunk) { return chunk->HoldsNotes(); });
    const bool isExpected = voices.size() == 1 && FindOtherVoiceAt(event) != OtherVoice::None;
    const bool isAlone = voices.size() == 1 && event.GetMeasure()->CountUsedVoices() == 1;
    // A note for another voice leaves a lone rest standing, because that rest belongs to the voice
    // already there.
    if (isOfOtherVoice && (isExpected || isAlone))
        return nullptr;
    // Another voice may pause there without a sign.
    int toOthers = std::numeric_limits<int>::max();
    for (const CDurationChunk* chunk : voices) {
        // Where several voices only pause, the distance to the notes around each hidden rest shows
        // how near the note lies to that other voice.
        if (!hasChords && voices.size() > 1 && IsHiddenRest(*chunk))
            toOthers = std::min(toOthers, TimedMeasure(*event.GetMeasure()).StepsToNotesAround(*chunk, notePosition));
    }
    CRestChunk* nearest = nullptr;
    for (CDurationChunk* chunk : voices) {
        // Within the height of the rest it counts as meant, whatever the other voices do.
        const bool isClicked =
            chunk->GetBottom() <= notePosition * HeightOfStep && notePosition * HeightOfStep <= chunk->GetTop();
        // Further away it is only taken in an event without chords, without signs of another
        // voice, and when the rest is at least as near as the notes of a voice with a hidden
        // pause.
        const bool isInReach = isClicked || (!hasChords && !isOfOtherVoice && !isExpected &&
                                             StepsBetween(*chunk, notePosition) <= toOthers);
        // On a tie the rest of the earlier voice in the list stays.
        if (chunk->tag == tags::Rest && !chunk->IsHidden() && isInReach &&
            (nearest == nullptr || StepsBetween(*chunk, notePosition) < StepsBetween(*nearest, notePosition)))
            nearest = static_cast<CRestChunk*>(chunk);
    }
    return nearest;
}

int TakePlaceOf(CEditTransaction& transaction, CRestChunk& rest, int32_t length)
{
    return TimedMeasure(*rest.GetMeasure()).TakePlaceOf(transaction, rest, length);
}

void FillPausesOfVoice(CEditTransaction& transaction, CMeasure& measure, int voice)
{
    TimedMeasure timed(measure);
    // A voice that has nothing stays empty here, unlike in LeadVoiceThrough, which would write its
    // first rests.
    if (timed.HasVoice(voice) && !measure.GetStaff().IsTablature())
        timed.FillPauses(transaction, voice);
}

void LeadVoiceThrough(CEditTransaction& transaction, CMeasure& measure, int voice)
{
    TimedMeasure(measure).FillPauses(transaction, voice);
}

void ChangeValueWithUndo(CEditTransaction& transaction, CDurationChunk& chunk, int32_t durationCode, int32_t dots)
{
    CMeasure& measure = *chunk.GetMeasure();
    // Both the old times and the old length are needed below, so they are taken before the value
    // changes.
    TimedMeasure before(measure);
    const int32_t length = chunk.GetLength(true);
    chunk.SetDurationCodeWithUndo(transaction, durationCode);
    chunk.ChangeDots(transaction, dots, false);
    // Called outside the condition below, so that it also happens when the measure is settled
    // there.
    const bool leavesTuplet = TakeOutNeedlessTuplets(transaction, chunk);
    // A hidden rest skips the settling. If the measure was settled or a tuplet went, the lengths
    // are no longer comparable and no rests are moved.
    if ((!IsHiddenRest(chunk) && SettleCorrectedMeasure(transaction, measure)) || leavesTuplet)
        return;
    // Counts double for a part of a tremolo: one that grows by an eighth needs two eighths from
    // the rests.
    const int32_t longer = (chunk.GetLength(true) - length) * (chunk.IsTremoloPart() ? 2 : 1);
    // Grace notes take no time of the measure, and tablature has no voices to fill.
    if (longer > 0 && chunk.GetGraceKind() == CVerticalEventChunk::NoGrace && !measure.GetStaff().IsTablature())
        before.Lengthen(transaction, chunk, longer);
    if (longer < 0 && chunk.GetGraceKind() == CVerticalEventChunk::NoGrace && !measure.GetStaff().IsTablature()) {
        // First the next note may join the other voice, and after that the rest behind the chunk
        // is settled.
        JoinNextWithOtherVoice(transaction, chunk);
        RestBehindOtherHand(transaction, chunk, -longer);
    }
    BringBackNeededTuplet(transaction, chunk);
}

// Works in a fixed order: tuplets that fall silent become plain hidden rests, then the other
// chunks go one by one, then idle rests and empty tuplets, and last slurs and trills. Each step
// relies on the state that the one before has left.
void DeleteFromVoices(CEditTransaction& transaction, CMeasure& measure, const std::vector<CDurationChunk*>& chunks)
{
    // A bar that has too much in it gets shorter, as the user means it.
    const bool isTooLong = measure.GetSystem().FollowsMetre() && measure.GetTimeSignature() != nullptr &&
                           measure.GetContentLength() > measure.GetMeasureLength() + TimedVoice::Tolerance;
    // Music that is still being written moves back to the start when a wrong note before it goes.
    const bool isMarked = measure.HasDurationError();
    const bool hasVoices = !measure.GetStaff().IsTablature();
    // Counts the chords now, while they are all still there.
    const SpannersOverDeleted spanners(chunks);
    std::set<int> touched;
    // A tuplet goes with the last of its notes, or the next ones would take their lengths from it.
    std::vector<CTupletChunkData*> tuplets;
    // What remains to be deleted singly; replaced tuplets take their members off this list.
    std::vector<CDurationChunk*> others = chunks;
    // Each round takes at least the first tuplet off the list, so the loop ends.
    for (std::vector<CTupletChunkData*> found = FindTuplets(chunks); !found.empty();) {
        CTupletChunkData& tuplet = *found.front();
        // A tuplet that still has other notes stays for now and is looked at again when the chunks
        // have gone.
        if (!hasVoices || !FallsSilent(tuplet, chunks)) {
            tuplets.push_back(&tuplet);
            found.erase(found.begin());
            continue;
        }
        // Must come before the tuplet is divided or deleted.
        RememberInvisibleTuplet(tuplet);
        for (CTupletChunkData* ofVoice : DivideByVoices(transaction, tuplet)) {
            // The division may include tuplets that are still to come in the list; they must not
            // be handled twice.
            found.erase(std::remove(found.begin(), found.end(), ofVoice), found.end());
            const std::vector<CDurationChunk*> members = ofVoice->GetCovered();
            CVerticalEventChunk& event = *members.front()->GetVerticalEvent();
            const int voice = members.front()->GetVoice();
            touched.insert(voice);
            // Made anew for each voice, because the voice before may have been replaced by rests.
            TimedMeasure before(measure);
            // Nothing needs holding in a measure that is too long or when no other voice plays. In
            // these cases, or when no plain rests fit, the notes go singly below and the tuplet is
            // checked for emptiness at the end.
            if (isTooLong || !before.AnyOtherPlays(voice) || !before.ReplaceByRests(transaction, members)) {
                tuplets.push_back(ofVoice);
                continue;
            }
            ClearSilentEvent(transaction, event);
            const auto isGone = [&](const CDurationChunk* chunk) {
                return std::find(members.begin(), members.end(), chunk) != members.end();
            };
            // These are already gone, and deleting them again below would fail. Only their
            // addresses are compared.
            others.erase(std::remove_if(others.begin(), others.end(), isGone), others.end());
            ofVoice->DeleteWithUndo(transaction);
        }
    }
    for (CDurationChunk* chunk : others) {
        const bool isMain = hasVoices && chunk->GetGraceKind() == CVerticalEventChunk::NoGrace;
        if (isMain)
            touched.insert(chunk->GetVoice());
        // Built again for each chunk, as each deletion can change the times of what follows.
        const TimedMeasure timed(measure);
        // A hidden rest takes the place of a chunk only when another voice plays and the measure
        // is not too long. Hidden rests and parts of tremolos leave none. In a measure with a
        // wrong duration, a chunk before the entry of the others leaves none either, so that the
        // music moves up.
        const bool keepsTime = isMain && !isTooLong && !IsHiddenRest(*chunk) && !chunk->IsTremoloPart() &&
                               timed.AnyOtherPlays(chunk->GetVoice()) && !(isMarked && timed.BeginsAlone(*chunk));
        Delete(transaction, *chunk, keepsTime);
    }
    // With a right duration only voices that have nothing else lose their hidden rests. With a
    // wrong one, those behind the last note go as well.
    for (const int voice : touched)
        TimedMeasure(measure).DropIdleRests(transaction, voice, !isMarked);
    // Only now is it certain which tuplets have lost all their notes.
    for (CTupletChunkData* tuplet : tuplets) {
        if (IsEmpty(*tuplet))
            tuplet->DeleteWithUndo(transaction);
    }
    spanners.KeepToOthers(transaction);
    SettleCorrectedMeasure(transaction, measure);
}

void WriteRestsAnew(CEditTransaction& transaction, CMeasure& measure, int voice, int32_t start, int32_t end,
                    bool areSeen)
{
    TimedMeasure(measure).RewriteRests(transaction, voice, start, end, areSeen);
}

void DropIdleVoice(CEditTransaction& transaction, CMeasure& measure, int voice)
{
    TimedMeasure(measure).DropIdleRests(transaction, voice, true);
    // Collected first, because deleting a spanner can change the list of pieces that the loop goes
    // through.
    std::vector<CTupletChunkData*> tuplets;
    for (const CLongChunk* piece : measure.GetPieces()) {
        auto* tuplet = dynamic_cast<CTupletChunkData*>(&piece->GetData());
        if (tuplet != nullptr && tuplet->GetVoice() == voice && IsEmpty(*tuplet))
            tuplets.push_back(tuplet);
    }
    for (CTupletChunkData* tuplet : tuplets)
        tuplet->DeleteWithUndo(transaction);
}

// Only tuplets and octave lines change the notes under them, so only these would affect a voice
// that comes in later. One that covers several voices, or nothing, stays with all voices.
void BindSpannersToTheirVoice(CEditTransaction& transaction, const CMeasure& measure)
{
    // Gathered first and changed afterwards, so that the pieces of the measure stay as they are
    // during the loop.
    std::vector<std::pair<CLongChunkData*, int>> bound;
    for (const CLongChunk* piece : measure.GetPieces()) {
        CLongChunkData& spanner = piece->GetData();
        const std::vector<CDurationChunk*>& covered = spanner.GetCovered();
        const bool changesNotes = spanner.tag == tags::Tuplet || spanner.tag == tags::OctaveLine;
        if (changesNotes && spanner.GetVoice() == CLongChunkData::AllVoices && !covered.empty() &&
            std::all_of(covered.begin(), covered.end(),
                        [&](const CDurationChunk* chunk) { return chunk->GetVoice() == covered.front()->GetVoice(); }))
            bound.emplace_back(&spanner, covered.front()->GetVoice());
    }
    for (const auto& [spanner, voice] : bound)
        spanner->ChangeVoice(transaction, voice);
}

} // namespace vx

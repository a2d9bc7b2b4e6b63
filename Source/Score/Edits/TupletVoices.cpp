/*
 * Settles which voices a tuplet applies to, and brings the other voices of a measure back into
 * line once its notes take less time. LeaveOtherRhythmsAlone judges the covered chunks voice by
 * voice, gives the tuplet to the voice that is meant and hidden copies to those that share its
 * rhythm. TimesBesideTuplet notes the times of a measure when it is built, and Restore compares
 * them with the present lengths, so the tuplet has to take effect in between. ClosedGaps then
 * works out the new times and PlaceAt finds the events for them. Lengths in tuplets are rounded,
 * so the comparisons allow for TupletRounding.
 */
#include "Score/Edits/TupletVoices.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/Operations/DurationOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/ScoreUpdates.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <map>
#include <optional>
#include <tuple>
#include <vector>

namespace vx {

namespace {

/// Finds out for which voice a tuplet is meant that covers several.
class VoicesUnderTuplet
{
public:
    explicit VoicesUnderTuplet(const CTupletChunkData& tuplet) : tuplet(tuplet)
    {
        for (const CDurationChunk* chunk : tuplet.GetCovered()) {
            // Grace notes are left out, so that they neither add to the count of a voice nor to
            // its length.
            if (chunk->GetGraceKind() == CVerticalEventChunk::NoGrace)
                voices[chunk->GetVoice()].push_back(chunk);
        }
    }

    /// The voice whose notes make up the whole group, best of all with as many notes as it says, and that then end with
    /// those of the others. When several do, or none, it is the one that lies next to the bracket.
    int FindMeant() const
    {
        // Needs at least one covered chunk. LeaveOtherRhythmsAlone sees to that by counting the
        // voices first.
        const int besideBracket = FindBesideBracket();
        const auto costOf = [&](int voice) {
            const bool hasItsCount = static_cast<int>(voices[voice].size()) == tuplet.GetActualCount();
            // Tuples compare from the left, and false comes before true. A whole group therefore
            // outweighs the right count, this outweighs a common end, and the place beside the
            // bracket decides only between voices that are equal in all three.
            return std::tuple(!IsWholeGroup(voice), !hasItsCount, !EndsWithOthers(voice), voice != besideBracket);
        };
        int meant = besideBracket;
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
            if (!voices[voice].empty() && costOf(voice) < costOf(meant))
                meant = voice;
        }
        return meant;
    }

    /// The voices whose notes meet those of the model where these have got equally far: at two moments, or with a
    /// single equal note that would not last to the end of the group without the tuplet.
    std::vector<int> FindWithRhythmOf(int model) const
    {
        std::vector<int> found;
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
            // The model itself is taken without a test, so the result holds it whenever it has
            // chunks.
            if (!voices[voice].empty() && (voice == model || SharesRhythm(voice, model)))
                found.push_back(voice);
        }
        return found;
    }

    int CountVoices() const
    {
        return static_cast<int>(
            std::count_if(voices.begin(), voices.end(), [](const Chunks& chunks) { return !chunks.empty(); }));
    }

private:
    using Chunks = std::vector<const CDurationChunk*>;

    int FindBesideBracket() const
    {
        const std::vector<CDurationChunk*>& covered = tuplet.GetCovered();
        const bool below = tuplet.IsBelow();
        return (*std::min_element(covered.begin(), covered.end(),
                                  [&](const CDurationChunk* a, const CDurationChunk* b) {
                                      return below ? a->GetBottom() < b->GetBottom() : a->GetTop() > b->GetTop();
                                  }))
            ->GetVoice();
    }

    /// Without the hidden rests at its end the voice lasts as long as the group will. They only waited for the next
    /// note.
    bool NeedsNoTuplet(int voice, int model) const
    {
        const Chunks& chunks = voices[voice];
        const auto last =
            std::find_if(chunks.rbegin(), chunks.rend(), [](const auto* chunk) { return !IsHiddenRest(*chunk); });
        // The search runs backwards. Stopping at once means that no hidden rest ends the voice,
        // and reaching the far end means that it holds nothing else; neither case tells anything.
        if (last == chunks.rbegin() || last == chunks.rend())
            return false;
        int64_t shown = 0;
        for (auto chunk = last; chunk != chunks.rend(); ++chunk)
            shown += (*chunk)->GetLength(true);
        // Undoes the shortening of the tuplet. At 3 to 2, shown notes of 320 were written as 480;
        // if the group of the model lasts 480, they fill it without a tuplet.
        return std::abs(shown * tuplet.GetActualCount() / tuplet.GetNormalCount() - LengthInTuplet(model)) <=
               TupletRounding;
    }

    // Notes when each event of the model begins, then steps through the other voice and compares
    // the times wherever both stand at the same event. A single meeting that disagrees with the
    // first is enough to refuse.
    bool SharesRhythm(int voice, int model) const
    {
        if (NeedsNoTuplet(voice, model))
            return false;
        std::map<const CVerticalEventChunk*, int64_t> starts;
        int64_t time = 0;
        for (const CDurationChunk* chunk : voices[model]) {
            starts[chunk->GetVerticalEvent()] = time;
            time += chunk->GetLength(true);
        }
        std::optional<int64_t> entry;
        int meetings = 0;
        time = 0;
        for (const CDurationChunk* chunk : voices[voice]) {
            if (const auto there = starts.find(chunk->GetVerticalEvent()); there != starts.end()) {
                // The first meeting sets how much later the voice enters, so it need not begin
                // with the model. If it enters at 160, its chunk at 160 of its own time has to
                // meet the model at 320.
                if (!entry)
                    entry = there->second - time;
                if (std::abs(*entry + time - there->second) > TupletRounding)
                    return false;
                ++meetings;
            }
            time += chunk->GetLength(true);
        }
        // Several meetings suffice if the voice is not longer than the model. No meeting, or a
        // single one among several chunks, gives false here.
        if (meetings != 1 || voices[voice].size() != 1)
            return meetings > 1 && LengthInTuplet(voice) <= LengthInTuplet(model) + TupletRounding;
        const CDurationChunk& only = *voices[voice].front();
        // The one meeting was at an event where the model has a chunk, so there is one to compare
        // with.
        const CDurationChunk& beside = *only.GetVerticalEvent()->GetVoiceChunk(model);
        // In a group of 480 at 3 to 2, a note that enters at 0 and is written as 480 fills it and
        // needs no tuplet. One that enters at 320 and is written as 240 would end at 560, so it
        // may share the tuplet.
        const bool fillsTheRest = std::abs(*entry + WrittenLength(voice) - LengthInTuplet(model)) <= TupletRounding;
        return !fillsTheRest && beside.GetDurationCode() == only.GetDurationCode() &&
               beside.GetDots() == only.GetDots();
    }

    int64_t LengthInTuplet(int voice) const
    {
        int64_t length = 0;
        for (const CDurationChunk* chunk : voices[voice])
            length += chunk->GetLength(true);
        return length;
    }
    int64_t WrittenLength(int voice) const
    {
        return LengthInTuplet(voice) * tuplet.GetActualCount() / tuplet.GetNormalCount();
    }

    /// Three halves, quarters, eighths and so on for a triplet. A single long note is no group.
    bool IsWholeGroup(int voice) const
    {
        if (voices[voice].size() < 2)
            return false;
        // Only the sum counts, not the single notes: a quarter and an eighth also make up three
        // eighths. Dotted values are not tried as the unit.
        for (int32_t code = duration::Breve; code <= duration::HundredTwentyEighth; ++code) {
            if (std::abs(DurationLength(code, 0) * int64_t{tuplet.GetActualCount()} - WrittenLength(voice)) <=
                TupletRounding)
                return true;
        }
        return false;
    }

    bool EndsWithOthers(int voice) const
    {
        // Voices that share the rhythm would get the tuplet as well. The others keep their written
        // length, and this is what must agree with the shortened length of the voice, as a quarter
        // does beside three eighths in a triplet.
        const std::vector<int> sharing = FindWithRhythmOf(voice);
        for (int other = 0; other < CStaff::VoiceCount; ++other) {
            const bool isShared = std::find(sharing.begin(), sharing.end(), other) != sharing.end();
            if (!voices[other].empty() && !isShared &&
                std::abs(WrittenLength(other) - LengthInTuplet(voice)) > TupletRounding)
                return false;
        }
        return true;
    }

    const CTupletChunkData& tuplet;
    std::array<Chunks, CStaff::VoiceCount> voices;
};

} // namespace

void LeaveOtherRhythmsAlone(CEditTransaction& transaction, CTupletChunkData& tuplet, int meant)
{
    const VoicesUnderTuplet voices(tuplet);
    if (voices.CountVoices() == 0)
        return;
    if (meant == CLongChunkData::AllVoices)
        meant = voices.FindMeant();
    const std::vector<int> sharing = voices.FindWithRhythmOf(meant);
    // If all of several voices share the rhythm, the tuplet keeps the voice it has. A single voice
    // goes on and gets the tuplet for itself.
    if (voices.CountVoices() > 1 && static_cast<int>(sharing.size()) == voices.CountVoices())
        return;
    tuplet.ChangeVoice(transaction, meant);
    for (const int voice : sharing) {
        // The copies are hidden, so that the bracket is not shown once for each voice.
        if (voice != meant)
            tuplet.CopyToVoice(transaction, voice).HideWithUndo(transaction, true);
    }
}

// Other voices beside it

void BringToEvent(CEditTransaction& transaction, CDurationChunk& chunk, CVerticalEventChunk& target)
{
    // Fetched before the operation, after which the chunk belongs to the target.
    CVerticalEventChunk& old = *chunk.GetVerticalEvent();
    transaction.Run<COpDurationChunkChangeVe>(chunk, target, chunk.GetVoice());
    chunk.ChangePermanentVoice(transaction, chunk.GetVoice()); // The times hang on the voices now.
    // Lyrics follow only if the old event is left empty, and only in verses that the target does
    // not have: if it has one and the old event three, the second and the third come over.
    for (size_t verse = target.GetLyrics().size(); !old.IsNonEmpty() && verse < old.GetLyrics().size(); ++verse)
        target.SetLyricWithUndo(transaction, static_cast<int>(verse), old.GetLyrics()[verse]);
    target.NudgeSpannerEnds(transaction);
    old.NudgeSpannerEnds(transaction);
}

namespace {

using Events = std::map<int32_t, CVerticalEventChunk*>; // by their times

bool GotShorter(const TimedVoice& before)
{
    // Compares the present length with the one recorded before the edit, so it holds only after
    // the tuplet has taken effect.
    return before.chunk->GetLength(true) + TupletRounding < before.end - before.start;
}

Events::const_iterator FindAt(const Events& events, int32_t time)
{
    // The first event that is not too early is the only candidate; it counts if it is not too late
    // either.
    const auto found = events.lower_bound(time - TupletRounding);
    return found != events.end() && found->first <= time + TupletRounding ? found : events.end();
}

/// The chunk comes to the event that begins with it, or gets one of its own between those before and behind it.
void PlaceAt(CEditTransaction& transaction, CDurationChunk& chunk, int32_t time, Events& events)
{
    CVerticalEventChunk& old = *chunk.GetVerticalEvent();
    CVerticalEventChunk* target = nullptr;
    if (const auto found = FindAt(events, time); found != events.end()) {
        target = found->second;
    }
    else {
        // The first event after this time, so the one in front of it begins at or before the time.
        // At the ends, the edges of the measure stand in for a missing neighbour.
        const auto next = events.upper_bound(time);
        const int32_t from = next == events.begin() ? 0 : std::prev(next)->second->GetPosition();
        const int32_t to = next == events.end() ? MeasureWidth : next->second->GetPosition();
        const bool isBetween = old.GetPosition() > from && old.GetPosition() < to;
        // An event that lies between its neighbours already is kept. Otherwise a new one goes
        // halfway: between 100 and 300 it stands at 200.
        target = isBetween ? &old : &InsertVerticalEvent(transaction, *chunk.GetMeasure(), from + (to - from) / 2);
        // Chunks of other voices that are placed later at the same time find this event and join
        // it.
        events.emplace(time, target);
    }
    // If another chunk of its voice holds the target, the chunk stays where it is.
    if (target == &old || !target->IsVoiceFree(chunk.GetVoice()))
        return;
    BringToEvent(transaction, chunk, *target);
}

/// When the chords of a measure begin once those of a tuplet take less time.
class ClosedGaps
{
public:
    ClosedGaps(const std::vector<TimedVoice>& before, const TimedVoice& shortened, const CMeasure& measure)
        : before(before), shortened(shortened), leading(shortened.chunk->GetVoice())
    {
        // The sums of all voices must be complete before the first call of MoveUp, which weighs
        // them against each other.
        for (const TimedVoice& timed : before) {
            Voice& voice = voices[timed.chunk->GetVoice()];
            voice.saved += GotShorter(timed) ? timed.end - timed.start - timed.chunk->GetLength(true) : 0;
            voice.waiting += WaitsBesideTuplet(timed) ? timed.end - timed.start : 0;
            voice.length += timed.end - timed.start;
        }
        for (const TimedVoice& timed : before)
            MoveUp(timed, measure.GetMeasureLength());
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            for (const CDurationChunk* chunk :
                 event->IsGrace() ? event->CollectVoices() : std::vector<CDurationChunk*>())
                voices[chunk->GetVoice()].isWhole = false;
        }
    }

    /// Whether none of its chords has waited for another voice.
    bool IsWhole(int voice) const { return voices[voice].isWhole; }

    std::vector<TimedVoice> now;
    std::vector<CDurationChunk*> needless; ///< rests

private:
    struct Voice
    {
        int32_t saved = 0;   ///< by the tuplet
        int32_t waiting = 0; ///< in hidden rests beside the tuplet
        int32_t length = 0;  ///< of all that is written in it
        int32_t endBefore = 0;
        int32_t end = 0;
        bool isWhole = true;
    };

    bool WaitsBesideTuplet(const TimedVoice& timed) const
    {
        // Looks for a hidden rest that shares its event with a shortened chunk of the leading
        // voice and has kept its own length.
        const CDurationChunk* other = timed.chunk->GetVerticalEvent()->GetVoiceChunk(leading);
        return IsHiddenRest(*timed.chunk) && !GotShorter(timed) && other != nullptr &&
               std::any_of(before.begin(), before.end(),
                           [&](const TimedVoice& one) { return one.chunk == other && GotShorter(one); });
    }

    // Goes through the chunks of a voice in the order of their times and lines them up without
    // gaps, each at the end of the one before. Rests that have become needless are set aside and
    // take no time.
    void MoveUp(const TimedVoice& timed, int32_t measureLength)
    {
        Voice& voice = voices[timed.chunk->GetVoice()];
        // A start that differs from the end of the chunk before is a gap, and the voice is no
        // longer whole.
        voice.isWhole &= std::abs(timed.start - voice.endBefore) <= TupletRounding;
        voice.endBefore = timed.end;
        const int32_t saved = voices[leading].saved;
        // Such rests go only if together they are as long as what the tuplet saves: two of 120 go
        // for a saving of 240, but a lone one of 120 stays.
        const bool waited = WaitsBesideTuplet(timed) && std::abs(voice.waiting - saved) <= TupletRounding;
        // A voice of 2160 in a measure of 1920 is 240 too long, so with a saving of 240 a hidden
        // rest of 240 goes. The length then shrinks by it, which protects the later rests.
        const bool isTooMuch =
            IsHiddenRest(*timed.chunk) && timed.chunk->GetTuplet(0) == nullptr && timed.start >= shortened.start &&
            timed.end - timed.start <= std::min(voice.length - measureLength, saved) + TupletRounding;
        if (waited || isTooMuch) {
            voice.length -= timed.end - timed.start;
            needless.push_back(timed.chunk);
            return;
        }
        // A chunk that lasted from 0 to 480 and now takes 320 lets the next one of its voice begin
        // at 320.
        const int32_t length = GotShorter(timed) ? timed.chunk->GetLength(true) : timed.end - timed.start;
        now.push_back({timed.chunk, voice.end, voice.end + length});
        voice.end += length;
    }

    // These two only refer to data of the caller, which must outlive this object.
    const std::vector<TimedVoice>& before;
    const TimedVoice& shortened;
    const int leading;
    std::array<Voice, CStaff::VoiceCount> voices;
};

} // namespace

TimesBesideTuplet::TimesBesideTuplet(CMeasure& measure) : measure(measure), before(TimeVoices(measure)) {}

void TimesBesideTuplet::Restore(CEditTransaction& transaction)
{
    // Without a shortened chunk nothing has to move.
    const auto shortened = std::find_if(before.begin(), before.end(), GotShorter);
    if (shortened == before.end() || measure.GetStaff().IsTablature())
        return;
    const int leading = shortened->chunk->GetVoice();
    const ClosedGaps gaps(before, *shortened, measure);
    // With gaps or grace notes in the leading voice, its new times are no measure for the others,
    // and the bar stays as it is.
    if (!gaps.IsWhole(leading))
        return;

    const ScoreUpdates::Pause pause(measure.FindScore());
    for (CDurationChunk* rest : gaps.needless)
        rest->DeleteWithUndo(transaction);
    Events events;
    for (const TimedVoice& timed : gaps.now) {
        // The chords of the leading voice stay at their events, which now stand for the new times.
        // Chords of the other voices are brought to these.
        if (timed.chunk->GetVoice() == leading)
            events.emplace(timed.start, timed.chunk->GetVerticalEvent());
    }
    // A chord that moves goes to a later event than its own, so the last ones make room first.
    for (auto timed = gaps.now.rbegin(); timed != gaps.now.rend(); ++timed) {
        if (timed->chunk->GetVoice() != leading && gaps.IsWhole(timed->chunk->GetVoice()))
            PlaceAt(transaction, *timed->chunk, timed->start, events);
    }
    // Events that have lost their last chunk to another one are cleared away only now, as PlaceAt
    // may still need them as neighbours.
    measure.DeleteEmptyVerticalEvents(transaction);
}

} // namespace vx

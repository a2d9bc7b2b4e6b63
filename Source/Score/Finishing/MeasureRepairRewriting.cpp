// The symbols of a measure become what they were in print.

#include "Score/Finishing/MeasureRepairSearch.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <map>
#include <utility>

namespace vx {

namespace {

/// Which voices of a measure are free at a time.
class VoicesInUse
{
public:
    /// One that ends then, if possible; -1 when there is none.
    int Choose(int32_t time, const CDurationChunk& chunk) const
    {
        // The beam goes before everything else: its voice is returned even if it still sounds.
        if (const int voice = BoundVoice(chunk); voice >= 0)
            return voice;
        // A tie can hold only within one voice, but that voice must have ended by now, give or
        // take SameTime.
        if (const CDurationChunk* tied = chunk.GetTiedStem(false))
            if (const int voice = VoiceOf(*tied); ends[voice] <= time + SameTime)
                return voice;
        // A voice that ends just now goes on without a gap. All ends are 0 at first, so the notes
        // at the beginning of the bar take the lowest voices in turn.
        for (int voice = 0; voice < int(ends.size()); ++voice)
            if (std::abs(ends[voice] - time) <= SameTime && !openBeams[voice])
                return voice;
        // Second best is a voice that ended earlier, which leaves a gap in it. One with an open
        // beam is passed over, as its next note is bound to it.
        for (int voice = 0; voice < int(ends.size()); ++voice)
            if (ends[voice] <= time && !openBeams[voice])
                return voice;
        return -1;
    }

    /// That of the notes behind it, or else one that nobody else will want.
    int ChooseForSilence(int32_t time, const CDurationChunk& followedBy) const
    {
        if (const int voice = BoundVoice(followedBy); voice >= 0 && ends[voice] <= time + SameTime)
            return voice;
        // Choose looks from the first voice up, so hidden rests look from the last one down and
        // stay out of its way.
        for (int voice = int(ends.size()); --voice >= 0;)
            if (ends[voice] <= time + SameTime)
                return voice;
        return -1;
    }

    // Has to be called in order of time, because the end of a voice is overwritten and not
    // compared. The beam stays open until its last stem is taken.
    void Take(int voice, const CDurationChunk& chunk, int32_t time)
    {
        chosen[&chunk] = voice;
        ends[voice] = time + chunk.GetLength(true);
        openBeams[voice] = chunk.HasBeam() && chunk.GetBeam()->GetStems().back() != &chunk;
    }

private:
    /// A beam stays in the voice in which it begins.
    static int BoundVoice(const CDurationChunk& chunk)
    {
        // Relies on FixVoices having given the permanent voice to the whole beam when its first
        // note was placed. -1 leaves the choice free.
        return chunk.HasBeam() && !chunk.IsBeamStart() ? chunk.GetPermanentVoice() : -1;
    }

    int VoiceOf(const CDurationChunk& earlier) const
    {
        // A tied note that was not placed here, such as one before the barline, still has the
        // voice that the score gave it.
        const auto found = chosen.find(&earlier);
        return found == chosen.end() ? earlier.GetVoice() : found->second;
    }

    std::array<int32_t, CVerticalEventChunk::VoiceCount> ends{};
    std::array<bool, CVerticalEventChunk::VoiceCount> openBeams{}; ///< whether the voice has to wait for its next note
    std::map<const CDurationChunk*, int> chosen;
};

} // namespace

// The order matters. Values and events come first, then hidden rests, then tuplets, which may have
// to hold those rests. Symbols to be dropped are only gathered on the way and deleted near the
// end, since the steps between still go through the columns. Voices come last, as they depend on
// all the lengths.
void MeasureRepair::Search::Apply(const Rhythm& rhythm)
{
    const auto hasTwoVoices = [](const Column& column) { return column.chunks.size() > 1; };
    std::vector<CDurationChunk*> specks;
    if (std::any_of(columns.begin(), columns.end(), hasTwoVoices))
        specks = silentVoices; // None is silent.
    // From back to front, so that joins add up: once column 3 has gone into the event of column 2,
    // joining column 2 with column 1 takes column 3 along, as it has the same event by then.
    for (size_t i = columns.size(); i-- > 0;) {
        const Rhythm::Moment& moment = rhythm.moments[i];
        // A length of 0 is the candidate by which ValuesOf says that a rest beside another voice
        // is not there.
        for (size_t n = 0; n < moment.values.size(); ++n)
            if (const RhythmValue& value = moments[i].sounds[n].values[moment.values[n]]; value.length > 0)
                SetValue(*columns[i].chunks[n], value);
            else
                specks.push_back(columns[i].chunks[n]);
        // Without any value a note becomes a grace note and a rest goes, except for a whole rest,
        // which stays and is given the start of the bar in FixVoices.
        if (moment.values.empty() && columns[i].chunks[0]->tag != tags::Rest)
            MakeGraceNote(*columns[i].chunks[0]);
        else if (moment.values.empty() && !IsWholeRest(columns[i].chunks[0]))
            specks.push_back(columns[i].chunks[0]);
        else if (columns[i].wasJoined && !moment.joins)
            Separate(i);
        else if (!columns[i].wasJoined && moment.joins)
            JoinWithPrevious(i);
    }
    // The last event that takes time, from which a silence is filled. If a silence comes before
    // any such event, one is inserted at position 0 to hold its first rest.
    CVerticalEventChunk* before = nullptr;
    for (size_t i = 0; i < columns.size(); ++i) {
        if (rhythm.moments[i].silence > 0)
            FillSilence(before ? *before : InsertVerticalEvent(transaction, measure, 0), rhythm, i);
        before = rhythm.moments[i].values.empty() ? before : columns[i].event;
    }
    // Groups below read.size() belong to tuplets that are in the score already, so they are
    // deleted or get another ratio. The others exist only as guesses and are added if the rhythm
    // took them. A miscounted beam is no tuplet: 2 to 1 raises the code of its notes by one, so
    // that eighths become sixteenths.
    for (size_t group = 0; group < groups.size(); ++group)
        if (group < read.size() && !rhythm.tuplets[group])
            read[group]->DeleteWithUndo(transaction);
        else if (group < read.size() && read[group]->GetNormalCount() != groups[group].normal)
            read[group]->SetTupletRatioWithText(transaction, groups[group].actual, groups[group].normal);
        else if (rhythm.tuplets[group] && IsMiscountedBeam(groups[group]))
            for (CDurationChunk* chunk : members[group])
                chunk->SetDurationCodeWithUndo(transaction,
                                               chunk->GetDurationCode() + groups[group].actual - groups[group].normal);
        else if (group >= read.size() && rhythm.tuplets[group])
            AddTuplet(group);
    for (CDurationChunk* speck : specks)
        speck->DeleteWithUndo(transaction);
    measure.DeleteEmptyVerticalEvents(transaction);
    UpdateVoices();
    // The usual choice of voices is kept if it gives the times that were found. A rhythm that
    // lacks a note is left with that choice in any case.
    if (!rhythm.lacksNote && !IsTimedAs(rhythm))
        FixVoices(rhythm);
}

bool MeasureRepair::Search::IsTimedAs(const Rhythm& rhythm) const
{
    // Start times come from the timing that UpdateVoices has just refreshed. Symbols that were
    // dropped have none to compare.
    for (size_t i = 0; i < columns.size(); ++i)
        for (const CDurationChunk* chunk : ChunksThatRemain(rhythm, i))
            if (std::abs(chunk->GetStartTime() - rhythm.moments[i].time) > SameTime)
                return false;
    return true;
}

// Plays through the bar in order of time and books a voice for each symbol, then writes the voices
// into the score event by event. The plan is made first because a later note may need the voice of
// an earlier one through a tie or beam.
void MeasureRepair::Search::FixVoices(const Rhythm& rhythm)
{
    std::vector<Silence> chunks = silences;
    // A whole rest that remains beside notes stands in the middle of the bar, and lasts from its beginning.
    for (const Column& column : columns)
        if (CDurationChunk* rest = column.chunks[0];
            IsWholeRest(rest) && ChunksThatRemain(rhythm, &column - columns.data()).empty())
            chunks.push_back({rest, 0, nullptr});
    // Null for what follows marks a symbol of the print. Rests from FillSilence name a chunk
    // there, if need be themselves, and so choose their voice in the other way.
    for (size_t i = 0; i < columns.size(); ++i)
        for (CDurationChunk* chunk : ChunksThatRemain(rhythm, i))
            chunks.push_back({chunk, rhythm.moments[i].time, nullptr});
    // Of those that begin together, a tied one chooses first: it has to stay in its voice.
    const auto order = [](const Silence& each) {
        // False sorts before true, so a note with a tie to an earlier one comes first among those
        // of its time.
        return std::pair(each.time, each.rest->GetTiedStem(false) == nullptr);
    };
    // Stable, so that otherwise the order of gathering holds: hidden rests, whole rests, then the
    // columns from left to right.
    std::stable_sort(chunks.begin(), chunks.end(), [&](auto& a, auto& b) { return order(a) < order(b); });

    VoicesInUse voices;
    std::map<const CDurationChunk*, int> chosen;
    for (const auto& [chunk, time, followedBy] : chunks) {
        const int voice =
            followedBy != nullptr ? voices.ChooseForSilence(time, *followedBy) : voices.Choose(time, *chunk);
        // More symbols sound at once than there are voices.
        if (voice < 0)
            return;
        chosen[chunk] = voice;
        // Has to happen before the next choice, because the later notes of the beam look up their
        // permanent voice there.
        chunk->ChangePermanentVoice(transaction, voice); // and those of its beam
        voices.Take(voice, *chunk, time);
    }
    // One after the other, as each event asks whether those behind it still fit.
    for (const auto& each : chunks)
        each.rest->ClearPermanentVoice(transaction);
    // The permanent voices were cleared above, so they are set again from the plan just before
    // their event is assigned. Timing is updated after each event, or the next one would be judged
    // by old times.
    for (CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (CDurationChunk* chunk : event->CollectVoices())
            if (const auto voice = chosen.find(chunk); voice != chosen.end())
                chunk->ChangePermanentVoice(transaction, voice->second);
        if (!event->IsGrace())
            event->AssignVoices(transaction, VoiceChoice::Anew);
        measure.UpdateTiming();
    }
}

// The values run parallel to the chunks of the column. A moment without values gives an empty
// list, and a rest whose chosen length is 0 is left out, so callers need not know what Apply
// deletes.
std::vector<CDurationChunk*> MeasureRepair::Search::ChunksThatRemain(const Rhythm& rhythm, size_t index) const
{
    std::vector<CDurationChunk*> chunks;
    const std::vector<int>& values = rhythm.moments[index].values;
    for (size_t n = 0; n < values.size(); ++n)
        if (moments[index].sounds[n].values[values[n]].length > 0)
            chunks.push_back(columns[index].chunks[n]);
    return chunks;
}

void MeasureRepair::Search::AddTuplet(size_t group)
{
    const std::vector<CDurationChunk*>& notes = members[group];
    const int actual = groups[group].actual, normal = groups[group].normal;
    // A group that does not hold the whole content of the measure is a tuplet of its own notes
    // only.
    if (!HoldsAll(notes)) {
        AddUnmarkedTuplet(transaction, notes, actual, normal);
        return;
    }
    // The number is shown if a doubtful number was found at one of these notes; otherwise the
    // tuplet is there but hidden.
    const auto isNumbered = [&](const DoubtfulNumber& number) {
        return std::any_of(notes.begin(), notes.end(), [&](const CDurationChunk* note) {
            return std::count(number.chunks.begin(), number.chunks.end(), note->GetId()) > 0;
        });
    };
    AddUnmarkedTuplet(transaction, notes, actual, normal, CLongChunkData::AllVoices)
        .SetHidden(std::none_of(clues.numbers.begin(), clues.numbers.end(), isNumbered));
}

// Puts hidden rests one behind the other from the end of the last sound to the entry of the
// column, and notes them in silences for FixVoices.
void MeasureRepair::Search::FillSilence(CVerticalEventChunk& event, const Rhythm& rhythm, size_t index)
{
    const Rhythm::Moment& moment = rhythm.moments[index];
    const std::vector<CDurationChunk*> following = ChunksThatRemain(rhythm, index);
    const int32_t begin = moment.time - moment.silence, from = event.GetPosition();
    // A tuplet of all voices will hold the rests, too.
    const RhythmGroup plain{1, 1, 0, 0},
        tuplet = !groups.empty() && rhythm.tuplets.back() && HoldsAll(members.back()) ? groups.back() : plain;
    // What is no multiple of a 128th cannot be written with plain rests, so no rest is put in at
    // all.
    if (moment.silence * tuplet.actual / tuplet.normal % DurationLength(duration::HundredTwentyEighth, 0) != 0)
        return;
    CVerticalEventChunk* place = &event;
    // One rest may not cover the whole silence, so the loop asks again for what is left. It ends
    // early if no rest can be inserted.
    for (int32_t time = begin; time < moment.time;) {
        CRestChunk* rest = InsertHiddenRest(transaction, *place, (moment.time - time) * tuplet.actual / tuplet.normal);
        if (rest == nullptr)
            return;
        // If nothing of the column remains, the rest names itself, as null would make FixVoices
        // treat it like a printed symbol.
        silences.push_back({rest, time, following.empty() ? rest : following[0]});
        // Back from the written length to the time that it lasts within the tuplet.
        time += rest->GetLength(true) * tuplet.normal / tuplet.actual;
        // Further rests get events of their own, spread in proportion to time: between positions
        // 100 and 500, half of the silence gives 300. The product is taken in 64 bits, as it may
        // outgrow 32.
        if (time < moment.time)
            place = &InsertVerticalEvent(
                transaction, measure,
                from + int32_t(int64_t{columns[index].position - from} * (time - begin) / moment.silence));
    }
}

void MeasureRepair::Search::UpdateVoices()
{
    // Voices are chosen by times, and times depend on voices, so timing is updated before the
    // choice and again after it.
    measure.UpdateTiming();
    measure.AssignVoicesAnew(transaction);
    measure.UpdateTiming();
}

void MeasureRepair::Search::SetValue(CDurationChunk& chunk, const RhythmValue& value)
{
    // Only what differs is written, so a symbol that was read correctly adds nothing to the
    // transaction.
    if (value.code != chunk.GetDurationCode())
        chunk.SetDurationCodeWithUndo(transaction, value.code);
    if (value.dots != chunk.GetDots())
        chunk.ChangeDots(transaction, value.dots, false);
}

void MeasureRepair::Search::MakeGraceNote(CDurationChunk& chunk)
{
    // Has to be asked before the code changes. A sixteenth becomes an eighth with a slash, a half
    // note a quarter without one.
    const bool hasFlag = chunk.GetDurationCode() >= duration::Eighth;
    chunk.SetDurationCodeWithUndo(transaction, hasFlag ? duration::Eighth : duration::Quarter);
    chunk.GetVerticalEvent()->SetGraceWithUndo(transaction, hasFlag ? CVerticalEventChunk::Acciaccatura
                                                                    : CVerticalEventChunk::Appoggiatura);
}

// Needs a column before it, so the index must not be 0.
void MeasureRepair::Search::JoinWithPrevious(size_t index)
{
    CVerticalEventChunk &old = *columns[index].event, &previous = *columns[index - 1].event;
    old.MergeVoicesInto(transaction, previous);
    // Columns behind it may share the merged event. They have to follow, because the old one is
    // left empty and Apply deletes empty events.
    for (size_t i = index; i < columns.size() && columns[i].event == &old; ++i)
        columns[i].event = &previous;
}

void MeasureRepair::Search::Separate(size_t index)
{
    CVerticalEventChunk& old = *columns[index].event;
    const CVerticalEventChunk* next = old.NextVerticalEvent(true, false);
    const int32_t limit = next != nullptr ? next->GetPosition() : MeasureWidth;
    // The new event goes where the column was seen, but no farther than halfway to the next event,
    // so that the order holds. With the old one at 100 and the next at 200, a column at 180 gets
    // 150.
    const int32_t position = std::min(columns[index].position, (old.GetPosition() + limit) / 2);
    CVerticalEventChunk& own = InsertVerticalEvent(transaction, measure, position);
    for (size_t i = index; i < columns.size() && columns[i].event == &old; ++i)
        for (CDurationChunk* chunk : columns[i].chunks)
            chunk->MoveToVerticalEventWithUndo(transaction, own);
    // Columns that moved along now name the new event, which later steps such as FillSilence take
    // from them.
    for (size_t i = index; i < columns.size() && columns[i].event == &old; ++i)
        columns[i].event = &own;
    // Both events have changed their notes, so spanners that end at either one are adjusted.
    own.NudgeSpannerEnds(transaction);
    old.NudgeSpannerEnds(transaction);
}

} // namespace vx

/*
 * Fits copied music in among what the target measures already hold. Add and AddAt time the copied
 * events and spread them over one Target per measure, dividing at the barlines what can be held
 * over. Settle then chooses voices, lines up old and new events by time, gives the new ones
 * positions and records the result in the shared PasteContext, without a transaction. MakeRoom and
 * FillGaps carry out the edits that this has listed. MakeRoom clears repeat signs and rests out of
 * the way, while FillGaps looks up pasted chords by their ids in the copy, so the pasting has to
 * come before it.
 */
#include "Score/Edits/MergePlan.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Edits/HeldChords.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <list>
#include <map>
#include <optional>
#include <set>

namespace vx {

using Voices = std::vector<TimedVoice>;

/// An event of the copy, in the time of its measure there. A grace event has the time of the one that it leads to.
struct CopiedEvent
{
    const CVerticalEventChunk* source;
    int32_t time;
    // A piece can be shorter than its chunk, since AddEvent cuts it at the barline. PlanHeldChords
    // recognises a cut chord by that difference.
    Voices voices;
    bool isHeldOver = false; ///< It has begun before the barline.
};

namespace {

constexpr int VoiceCount = CVerticalEventChunk::VoiceCount;
constexpr int32_t Tolerance = TimedVoice::Tolerance;

bool IsRest(const TimedVoice& voice) { return voice.chunk->tag == tags::Rest; }

// An empty list holds no notes, because all_of is true for it.
bool HoldsNotes(const Voices& voices) { return !std::all_of(voices.begin(), voices.end(), IsRest); }

bool OverlapsAny(const TimedVoice& voice, const Voices& others)
{
    return std::any_of(others.begin(), others.end(),
                       [&](const TimedVoice& other) { return voice.Overlaps(other.start, other.end); });
}

Voices NotesOf(const Voices& voices)
{
    Voices notes;
    std::copy_if(voices.begin(), voices.end(), std::back_inserter(notes),
                 [](const TimedVoice& voice) { return !IsRest(voice); });
    return notes;
}

/// A long rest may have begun before its event.
int32_t OnsetOf(const Voices& voices)
{
    // The latest start counts. If a rest from 0 and a note from 480 share an event, the event is
    // at 480. Without any voices the result is 0.
    int32_t onset = 0;
    for (const TimedVoice& voice : voices)
        onset = std::max(onset, voice.start);
    return onset;
}

// Rests of the line do not stand in the way, as TakeOutRests can remove them, but a rest inside a
// tuplet does, just like a note.
bool FitsInto(const Voices& line, const Voices& notes)
{
    return std::none_of(line.begin(), line.end(), [&](const TimedVoice& voice) {
        return OverlapsAny(voice, notes) && (!IsRest(voice) || voice.chunk->GetTuplet(0) != nullptr);
    });
}

/// Whether each of the notes has a chord that begins and ends with it, or room between them.
bool JoinsChordsOf(const Voices& line, const Voices& notes)
{
    // Each note is tested by itself, so some may join chords while others go into gaps. A chord
    // from 0 to 480 takes a note from 0 to 480, but not one from 0 to 240, which overlaps it with
    // another end.
    return std::all_of(notes.begin(), notes.end(), [&](const TimedVoice& note) {
        const auto isSame = [&](const TimedVoice& other) {
            return !IsRest(other) && std::abs(other.start - note.start) <= Tolerance &&
                   std::abs(other.end - note.end) <= Tolerance;
        };
        return std::any_of(line.begin(), line.end(), isSame) || FitsInto(line, {note});
    });
}

std::vector<CopiedEvent> TimeEvents(const CMeasure& source, const PasteContext& context)
{
    std::vector<CopiedEvent> events;
    // Every event is listed first, even if no timed voice belongs to it, so that the order of the
    // measure is kept. The search below relies on finding the event of each timed voice in this
    // list.
    for (const CVerticalEventChunk* event : source.CollectVerticalEvents())
        events.push_back({event, 0, {}});
    for (const TimedVoice& voice : TimeCopied(source, context)) {
        std::find_if(events.begin(), events.end(), [&](const CopiedEvent& event) {
            return event.source == voice.chunk->GetVerticalEvent();
        })->voices.push_back(voice);
    }
    // Going backwards lets a grace event take the time of the main event behind it. With main
    // events at 0 and 480, a grace event between them gets 480, and one behind the last main event
    // gets the length of the measure.
    int32_t next = source.GetMeasureLength();
    for (auto event = events.rbegin(); event != events.rend(); ++event)
        next = event->time = event->source->IsGrace() ? next : OnsetOf(event->voices);
    return events;
}

} // namespace

// Only stems outside tuplets and tremolos can be divided at a barline. AddEvent lets other notes
// keep their full length.
bool CanBeHeldOver(const CDurationChunk& chunk)
{
    return chunk.tag == tags::Stem && chunk.GetTuplet(0) == nullptr && !chunk.IsTremoloPart();
}

Voices TimeCopied(const CMeasure& measure, const PasteContext& context)
{
    Voices voices = TimeVoices(measure);
    for (TimedVoice& voice : voices) {
        // A start noted in the context replaces the one found in the measure, while the length
        // stays: a voice from 0 to 240 with a noted start of 480 becomes 480 to 720. The new value
        // is complete before it is assigned, so both ends are still the old ones while it is
        // computed.
        const auto original = context.startTimes.find(voice.chunk->GetId());
        if (original != context.startTimes.end())
            voice = {voice.chunk, original->second, original->second + voice.end - voice.start};
    }
    return voices;
}

/// A measure that gets music, and the events that go there.
class MergePlan::Target
{
public:
    explicit Target(CMeasure& measure, bool isWhole) : measure(measure), isWhole(isWhole) {}

    // The offset may be negative: an event at 720 that is pasted at 0 comes with -720, and a piece
    // of it from 720 to 960 becomes 0 to 240. From here on all times are those of the target
    // measure.
    void Add(const CopiedEvent& event, int32_t time)
    {
        CopiedEvent& added = copied.emplace_back(event);
        added.time += time;
        for (TimedVoice& voice : added.voices)
            voice = {voice.chunk, voice.start + time, voice.end + time};
    }

    void Settle(PasteContext& context, bool replaces);
    void MakeRoom(CEditTransaction& transaction) const;
    void FillGaps(CEditTransaction& transaction, PasteContext& context) const;

    // The range begins inverted, with its start at the far end and its end at 0, so that the first
    // position taken in by min and max sets both.
    CMeasure& measure;
    /// Where the new music stands, with what it replaces.
    int32_t from = MeasureWidth;
    int32_t to = 0;

private:
    using VoiceMap = CPasteAssociationsMap::VoiceMap;

    /// The place of an event.
    struct Slot
    {
        int32_t time;
        int32_t position; ///< Unplaced for a new one, until all are known
        bool isGrace;
    };
    // It keeps the slot instead of a position, because PlaceSlots sets the positions of new slots
    // only after the rests are planned.
    struct NewRest
    {
        const Slot* slot;
        int voice;
        int32_t durationCode;
        bool isHidden;
        int32_t dots = 0;
        int32_t heldChord = 0; ///< The id of the one in the copy that goes on there.
    };
    /// Chords that end with their bar, by their ids in the copy.
    std::map<int32_t, TimedValue> shortened;
    static constexpr int32_t Unplaced = -1;

    void LeaveOutReplaced();
    void TakeOutRests();
    void ChooseVoices();
    int FindVoice(const Voices& wanted, int onlyVoice);
    int FindLine(const Voices& notes, bool (*takes)(const Voices& line, const Voices& notes)) const;
    void TakeOutRests(int voice, const Voices& notes);
    int GetNewVoice(const TimedVoice& piece) const;

    void ListSlots();
    const Slot& GetSlot(int32_t time);
    const Slot& AddGraceSlot(int32_t time);
    void PlaceSlots();
    int32_t FindPosition(int32_t time) const;

    void PlanHeldChords();
    void PlanRests(int32_t musicEnd);
    void PlanRests(int voice, int32_t start, int32_t end);
    int CountLines() const;
    void SpreadVoices(CEditTransaction& transaction) const;

    // GetTarget passes this only when it creates the target, so the first call for a measure
    // decides.
    const bool isWhole; ///< It gets a whole measure.
    std::vector<CopiedEvent> copied;
    Voices own;                           ///< what stays of its music
    std::array<Voices, VoiceCount> lines; ///< the voices as they will be
    // The voices keep their numbers unless ChooseVoices looks for others. LeftOut stands for a
    // voice that does not come, or one whose chords GetNewVoice places one by one.
    VoiceMap newVoices = {0, 1, 2, 3};    ///< for those of the copy
    std::array<bool, VoiceCount> fills{}; ///< Those of the copy that go between the notes of another.
    std::array<bool, VoiceCount>
        isScattered{};                      ///< No voice has room for these, but some of their chords may join others.
    int addedVoice = PasteContext::LeftOut; ///< Of this measure; one that was free.
    // Settle only lists these rests of the measure; MakeRoom deletes them.
    std::vector<CDurationChunk*> going;
    // This has to be a list: the places in Settle and the planned rests point to its slots while
    // more are inserted, which would break pointers into a vector.
    std::list<Slot> order; ///< its events as they will be
    std::vector<NewRest> rests;
};

void MergePlan::Target::Settle(PasteContext& context, bool replaces)
{
    own = TimeVoices(measure);
    // The end is taken before replaced music is left out, so that PlanRests can fill up to where
    // the old music ended.
    int32_t end = 0;
    for (const TimedVoice& voice : own)
        end = std::max(end, voice.end);
    if (replaces)
        LeaveOutReplaced();
    TakeOutRests();
    // With no music left to fit in with, nothing needs a voice, a slot or a rest. Rests already
    // listed in going are still deleted by MakeRoom. A tablature staff goes on, since its voices
    // have to be chosen in any case.
    if (isWhole && own.empty() && !measure.GetStaff().IsTablature())
        return; // It goes in as it is.

    ChooseVoices();
    ListSlots();
    std::vector<const Slot*> places;
    for (const CopiedEvent& event : copied) {
        // An event of which no piece finds a voice gets no slot, or the plan would hold a place
        // where nothing comes.
        const bool comes = std::any_of(event.voices.begin(), event.voices.end(), [&](const TimedVoice& piece) {
            return GetNewVoice(piece) != PasteContext::LeftOut;
        });
        places.push_back(comes && !event.source->IsGrace() ? &GetSlot(event.time) : nullptr);
    }
    // Grace slots come in a second pass because they are put in front of a main slot, which has to
    // be there first.
    for (size_t i = 0; i < copied.size(); ++i) {
        if (copied[i].source->IsGrace())
            places[i] = &AddGraceSlot(copied[i].time);
    }
    // Both steps may add slots of their own, so PlaceSlots has to follow them. Positions read
    // before that could still be Unplaced.
    PlanHeldChords();
    PlanRests(end);
    PlaceSlots();

    for (size_t i = 0; i < copied.size(); ++i) {
        const int32_t position = places[i] != nullptr ? places[i]->position : FindPosition(copied[i].time);
        from = std::min(from, position);
        to = std::max(to, position);
        // The chord itself is planned with its part before the barline. This part is present only
        // as the rests from PlanHeldChords.
        if (copied[i].isHeldOver)
            continue;
        // The map is a copy for this event alone, because chords of a scattered voice may end up
        // in different voices from one event to the next.
        VoiceMap voices = newVoices;
        for (const CDurationChunk* chunk : copied[i].source->CollectVoices()) {
            const bool isCut = std::none_of(copied[i].voices.begin(), copied[i].voices.end(),
                                            [=](const TimedVoice& piece) { return piece.chunk == chunk; });
            if (isCut && !copied[i].source->IsGrace()) // a rest that other ones take the place of
                voices[chunk->GetVoice()] = PasteContext::LeftOut;
        }
        for (const TimedVoice& piece : copied[i].voices) {
            const int number = piece.chunk->GetVoice();
            voices[number] = GetNewVoice(piece);
            // Notes that had to be put with other chords are reported as a compromise, even if
            // GetNewVoice found no chord for them.
            context.compromises.crowdedVoices |= isScattered[number] && !IsRest(piece);
        }
        context.PlanEvent(*copied[i].source, {{&measure, position}, voices});
        if (!own.empty())
            context.MapVoices(*copied[i].source->GetMeasure(), newVoices);
    }
}

// What stays

void MergePlan::Target::LeaveOutReplaced()
{
    int32_t start = std::numeric_limits<int32_t>::max();
    int32_t end = 0;
    std::set<const CVerticalEventChunk*> replaced;
    for (const CopiedEvent& event : copied) {
        start = std::min(start, event.time);
        for (const TimedVoice& voice : event.voices)
            end = std::max(end, voice.end);
    }
    // What begins within the new stretch goes, whatever its end. Leaving Tolerance aside, with new
    // music from 480 to 960 a note that starts at 480 goes, one that starts at 960 stays, and so
    // does one from 0 to 720. What goes is not put into going; it only widens the range from which
    // GetStretch is made.
    const auto isReplaced = [&](const TimedVoice& voice) {
        const int32_t position = voice.chunk->GetPosition();
        const bool goes = voice.start >= start - Tolerance && voice.start < end - Tolerance;
        from = goes ? std::min(from, position) : from;
        to = goes ? std::max(to, position) : to;
        if (goes)
            replaced.insert(voice.chunk->GetVerticalEvent());
        return goes;
    };
    own.erase(std::remove_if(own.begin(), own.end(), isReplaced), own.end());
    // Grace events that lead to a replaced event belong to the stretch too, so its start moves
    // back to the first of them.
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        if (event->IsGrace() && replaced.count(measure.GetNextMainEvent(event)) != 0)
            from = std::min(from, event->GetPosition());
    }
}

/// A measure that only rests makes way for notes.
void MergePlan::Target::TakeOutRests()
{
    // If the copy brings only rests, the rests of the measure stay.
    const bool bringsNotes =
        std::any_of(copied.begin(), copied.end(), [](const CopiedEvent& event) { return HoldsNotes(event.voices); });
    if (!bringsNotes || HoldsNotes(own))
        return;
    for (const TimedVoice& rest : own)
        going.push_back(rest.chunk);
    own.clear();
}

// Voices

void MergePlan::Target::ChooseVoices()
{
    for (const TimedVoice& voice : own)
        lines[voice.chunk->GetVoice()].push_back(voice);
    // If there is exactly one line, all that is left in own belongs to it, so the first piece
    // tells its number.
    const int onlyVoice = CountLines() == 1 ? own.front().chunk->GetVoice() : PasteContext::LeftOut;
    const bool choosesVoice = !own.empty() || measure.GetStaff().IsTablature();

    // Voices are handled by ascending number, and each is added to its line at once, so that later
    // ones see the room that earlier ones have taken.
    for (int number = 0; number < VoiceCount; ++number) {
        Voices wanted;
        for (const CopiedEvent& event : copied) {
            std::copy_if(event.voices.begin(), event.voices.end(), std::back_inserter(wanted),
                         [&](const TimedVoice& voice) { return voice.chunk->GetVoice() == number; });
        }
        if (wanted.empty())
            continue;
        // Beside music that is already there, a copied voice of nothing but rests adds nothing and
        // is dropped.
        if (!own.empty() && !HoldsNotes(wanted)) {
            newVoices[number] = PasteContext::LeftOut;
            continue;
        }
        if (choosesVoice) {
            newVoices[number] = FindVoice(wanted, onlyVoice);
            isScattered[number] = newVoices[number] == PasteContext::LeftOut;
            if (isScattered[number])
                continue;
            // This is asked after FindVoice has taken rests out. A line that has become empty by
            // that counts as new and takes the copied rests as well; otherwise only the notes go
            // between those that are there.
            fills[number] = !lines[newVoices[number]].empty();
        }
        Voices& line = lines[newVoices[number]];
        std::copy_if(wanted.begin(), wanted.end(), std::back_inserter(line),
                     [&](const TimedVoice& voice) { return !fills[number] || !IsRest(voice); });
    }
}

/// Returns LeftOut when all voices that a staff can have are taken, and none has room for the notes.
int MergePlan::Target::FindVoice(const Voices& wanted, int onlyVoice)
{
    // The order of choice is the only voice in use if the notes fit there, on tablature a line
    // whose chords they can join, then a free voice, then any line with room, and last one where
    // each note joins a chord or finds a gap. Only the free voice is noted as addedVoice, and it
    // needs no rests taken out.
    const Voices notes = NotesOf(wanted);
    const bool isTablature = measure.GetStaff().IsTablature();
    int voice =
        onlyVoice != PasteContext::LeftOut && FitsInto(lines[onlyVoice], notes) ? onlyVoice : PasteContext::LeftOut;
    if (voice == PasteContext::LeftOut && isTablature) // It makes one chord of two that begin and end together.
        voice = FindLine(notes, &JoinsChordsOf);
    if (voice == PasteContext::LeftOut) {
        const auto end = lines.begin() + (isTablature ? CTabulatureStemChunk::VoiceCount : VoiceCount);
        const auto free = std::find_if(lines.begin(), end, [](const Voices& line) { return line.empty(); });
        if (free != end)
            return addedVoice = static_cast<int>(free - lines.begin());
        voice = FindLine(notes, &FitsInto);
    }
    if (voice == PasteContext::LeftOut)
        voice = FindLine(notes, &JoinsChordsOf);
    if (voice != PasteContext::LeftOut)
        TakeOutRests(voice, notes);
    return voice;
}

int MergePlan::Target::FindLine(const Voices& notes, bool (*takes)(const Voices& line, const Voices& notes)) const
{
    // Empty lines are skipped, since any notes would fit there and a free voice is a case of its
    // own in FindVoice. The lowest line that takes the notes wins.
    const auto found = std::find_if(lines.begin(), lines.end(),
                                    [&](const Voices& line) { return !line.empty() && takes(line, notes); });
    return found == lines.end() ? PasteContext::LeftOut : static_cast<int>(found - lines.begin());
}

/// The rests of the voice make way for the notes.
void MergePlan::Target::TakeOutRests(int voice, const Voices& notes)
{
    const auto makesWay = [&](const TimedVoice& piece) {
        // The measure is compared because the line may also hold pieces of the copy, which must
        // not be deleted from the source.
        return piece.chunk->GetVoice() == voice && piece.chunk->GetMeasure() == &measure && IsRest(piece) &&
               OverlapsAny(piece, notes);
    };
    // The rests are listed in going before they leave own, as MakeRoom could not find them
    // afterwards.
    for (const TimedVoice& piece : own) {
        if (makesWay(piece))
            going.push_back(piece.chunk);
    }
    for (Voices* list : {&own, &lines[voice]})
        list->erase(std::remove_if(list->begin(), list->end(), makesWay), list->end());
}

/// A chord that finds no room joins one that begins with it, and lasts as long as that does.
int MergePlan::Target::GetNewVoice(const TimedVoice& piece) const
{
    const int number = piece.chunk->GetVoice();
    // The rests of a filling voice would stand between notes that are there, so they are left out
    // and PlanRests closes the gaps instead.
    if (fills[number] && IsRest(piece))
        return PasteContext::LeftOut;
    if (!isScattered[number] || IsRest(piece))
        return newVoices[number];
    int found = PasteContext::LeftOut;
    int32_t leastDifference = std::numeric_limits<int32_t>::max();
    for (int voice = 0; voice < VoiceCount; ++voice) {
        for (const TimedVoice& other : lines[voice]) {
            // The chord with the nearest end is taken. If a piece ends at 960 and two chords that
            // begin with it end at 480 and 1200, the differences are 480 and 240, and the second
            // wins. On a tie the lower voice stays.
            const int32_t difference = std::abs(other.end - piece.end);
            // A chord of the measure itself always counts, but one from the copy only if its voice
            // number there is lower than that of the piece.
            const bool isThere = other.chunk->GetMeasure() == &measure || other.chunk->GetVoice() < number;
            if (isThere && !IsRest(other) && std::abs(other.start - piece.start) <= Tolerance &&
                difference < leastDifference) {
                found = voice;
                leastDifference = difference;
            }
        }
    }
    return found;
}

// Places

void MergePlan::Target::ListSlots()
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    int32_t time = measure.GetMeasureLength();
    // Going backwards, grace events share the fate and the time of the main event behind them. If
    // that has nothing left in own, neither it nor they get a slot. Grace events at the very end
    // stay, with the length of the measure as their time.
    bool stays = true;
    for (auto event = events.rbegin(); event != events.rend(); ++event) {
        if (!(*event)->IsGrace()) {
            Voices voices;
            std::copy_if(own.begin(), own.end(), std::back_inserter(voices),
                         [&](const TimedVoice& voice) { return voice.chunk->GetVerticalEvent() == *event; });
            stays = !voices.empty();
            time = stays ? OnsetOf(voices) : time;
        }
        if (stays)
            order.push_front({time, (*event)->GetPosition(), (*event)->IsGrace()});
    }
}

const MergePlan::Target::Slot& MergePlan::Target::GetSlot(int32_t time)
{
    // A main event within Tolerance is shared, so that new chords join it instead of standing just
    // beside it.
    const auto hasTime = [&](const Slot& slot) { return !slot.isGrace && std::abs(slot.time - time) <= Tolerance; };
    const auto present = std::find_if(order.begin(), order.end(), hasTime);
    if (present != order.end())
        return *present;
    const auto next = std::find_if(order.begin(), order.end(), [&](const Slot& slot) { return slot.time > time; });
    return *order.insert(next, {time, Unplaced, false});
}

const MergePlan::Target::Slot& MergePlan::Target::AddGraceSlot(int32_t time)
{
    // The slot goes directly before its main event, behind grace slots already there, so several
    // grace events for one main event keep their order.
    const auto main = std::find_if(order.begin(), order.end(),
                                   [&](const Slot& slot) { return !slot.isGrace && slot.time >= time - Tolerance; });
    return *order.insert(main, {time, Unplaced, true});
}

/// New events stand evenly between those that are there.
void MergePlan::Target::PlaceSlots()
{
    int32_t before = 0;
    for (auto slot = order.begin(); slot != order.end(); ++slot) {
        if (slot->position == Unplaced) {
            // The space up to the next known position is divided among the new slots still to
            // come. With two new ones between 0 and 600, the first gets 0 + 600 / 3 = 200 and the
            // second 200 + 400 / 2 = 400. Behind the last known slot, the end of the measure is
            // the limit.
            const auto next = std::find_if(slot, order.end(), [](const Slot& s) { return s.position != Unplaced; });
            const int32_t after = next == order.end() ? MeasureWidth : next->position;
            slot->position = before + (after - before) / static_cast<int32_t>(std::distance(slot, next) + 1);
        }
        before = slot->position;
    }
}

int32_t MergePlan::Target::FindPosition(int32_t time) const
{
    // The slots are in order of time, so the last one that is not later than the given time
    // decides. If there is none, the position is 0.
    int32_t position = 0;
    for (const Slot& slot : order)
        position = slot.time <= time ? slot.position : position;
    return position;
}

// Rests

/// What goes on behind a barline, and several values before it, are written as rests until all notes are there.
void MergePlan::Target::PlanHeldChords()
{
    for (const CopiedEvent& event : copied) {
        for (const TimedVoice& piece : event.voices) {
            const int voice = GetNewVoice(piece);
            // A piece is cut if it is clearly shorter than its chunk. Scattered chords are passed
            // over here, as they take on the length of the chord that they join.
            const bool isCut = piece.end - piece.start < piece.chunk->GetLength(true) - Tolerance;
            if (voice == PasteContext::LeftOut || isScattered[piece.chunk->GetVoice()] || !isCut || IsRest(piece))
                continue;
            std::vector<TimedValue> values = ListValuesBetween(piece.start, piece.end);
            // The chord takes the first value itself and rests stand for the others. If its part
            // needs two values, the chord gets the first and one rest the second. A part that is
            // held over has no chord in this measure, so all its values become rests.
            if (!event.isHeldOver && !values.empty()) {
                shortened[piece.chunk->GetId()] = values.front();
                values.erase(values.begin());
            }
            for (const TimedValue& value : values)
                rests.push_back(
                    {&GetSlot(value.start), voice, value.durationCode, false, value.dots, piece.chunk->GetId()});
        }
    }
}

/// The voices go on as far as the music did that was there.
void MergePlan::Target::PlanRests(int32_t musicEnd)
{
    for (int voice = 0; voice < VoiceCount; ++voice) {
        // A copy is sorted, because pieces of the copy were appended behind those of the measure
        // and the gaps only show in order of time.
        Voices line = lines[voice];
        const bool isOwn = std::all_of(line.begin(), line.end(),
                                       [&](const TimedVoice& piece) { return piece.chunk->GetMeasure() == &measure; });
        // If a voice holds only what was there and the measure has a duration error, its gaps are
        // left as they are instead of being filled up.
        if (line.empty() || (isOwn && measure.HasDurationError()))
            continue;
        std::sort(line.begin(), line.end(), [](const TimedVoice& a, const TimedVoice& b) { return a.start < b.start; });
        int32_t end = 0;
        // For pieces from 0 to 240 and from 480 to 960 and music that ended at 1440, rests come
        // from 240 to 480 and from 960 to 1440. Where pieces touch or overlap, the span passed on
        // has no length or a negative one.
        for (const TimedVoice& piece : line) {
            PlanRests(voice, end, piece.start);
            end = std::max(end, piece.end);
        }
        PlanRests(voice, end, musicEnd);
    }
}

void MergePlan::Target::PlanRests(int voice, int32_t start, int32_t end)
{
    // What stands beside another voice only keeps it in time, unless it stands for a rest that was there.
    const bool isFilled = std::any_of(copied.begin(), copied.end(), [&](const CopiedEvent& event) {
        return std::any_of(event.voices.begin(), event.voices.end(), [&](const TimedVoice& piece) {
            return fills[piece.chunk->GetVoice()] && newVoices[piece.chunk->GetVoice()] == voice;
        });
    });
    // Rests are hidden only if there are at least two lines and no copied voice goes between the
    // notes of this one.
    const bool isHidden = CountLines() > 1 && !isFilled;
    for (const RestValue& value : SplitIntoRests(start, end))
        rests.push_back({&GetSlot(value.start), voice, value.durationCode, isHidden});
}

int MergePlan::Target::CountLines() const
{
    return static_cast<int>(
        std::count_if(lines.begin(), lines.end(), [](const Voices& line) { return !line.empty(); }));
}

// Edits

void MergePlan::Target::MakeRoom(CEditTransaction& transaction) const
{
    if (addedVoice != PasteContext::LeftOut)
        BindSpannersToTheirVoice(transaction, measure);
    for (CDurationChunk* rest : going) {
        // The event is looked up before the rest is deleted, because it has to be checked
        // afterwards and goes too if nothing is left in it.
        CVerticalEventChunk& event = *rest->GetVerticalEvent();
        rest->DeleteWithUndo(transaction);
        if (!event.IsNonEmpty())
            event.DeleteWithUndo(transaction);
    }
}

void MergePlan::Target::FillGaps(CEditTransaction& transaction, PasteContext& context) const
{
    // The ids are those of the copy, and the context finds the pasted chord for them. Chords are
    // shortened before the rests behind them are written, and an id without a pasted chord is
    // passed over.
    for (const auto& [id, value] : shortened) {
        if (auto* chord = context.Find<CDurationChunk>(id))
            SetValueWithUndo(transaction, *chord, value);
    }
    for (const NewRest& rest : rests) {
        // Several rests can share a slot, or a pasted event may stand there already, so a new
        // event is inserted only if none is found.
        CVerticalEventChunk* event = measure.FindVerticalEventAtPosition(rest.slot->position, true, false);
        if (event == nullptr)
            event = &InsertVerticalEvent(transaction, measure, rest.slot->position);
        CRestChunk* written = InsertRest(transaction, *event, rest.voice, rest.durationCode);
        if (written == nullptr)
            continue;
        written->ChangeDots(transaction, rest.dots, false);
        if (rest.isHidden)
            written->HideWithUndo(transaction, true);
        // Zero marks an ordinary rest. The others are noted under the id of their chord, as paths
        // instead of pointers, so that chords can take their place later.
        if (rest.heldChord == 0)
            continue;
        context.heldOver[rest.heldChord].push_back(ScoreIdPath::To(*written));
    }
    SpreadVoices(transaction);
}

/// Where there was one voice and now are two, the stems of the higher one point up and those of the other one down, and
/// their rests make room for each other.
void MergePlan::Target::SpreadVoices(CEditTransaction& transaction) const
{
    constexpr int RestDistance = 4; // steps from the middle line
    if (CountLines() != 2 || addedVoice == PasteContext::LeftOut)
        return;
    std::array<std::vector<CStemChunk*>, 2> stems;
    std::array<std::vector<CRestChunk*>, 2> restsThere;
    std::array<double, 2> heights = {};
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (CDurationChunk* chunk : event->IsGrace() ? std::vector<CDurationChunk*>() : event->CollectVoices()) {
            // Index 1 is the added voice and index 0 the other one. Grace events are passed over,
            // so their stems neither count nor turn.
            const size_t which = chunk->GetVoice() == addedVoice ? 1 : 0;
            if (auto* stem = dynamic_cast<CStemChunk*>(chunk)) {
                stems[which].push_back(stem);
                heights[which] += StepOf(stem->GetTopNotePosition()) + StepOf(stem->GetBottomNotePosition());
            }
            else if (auto* rest = dynamic_cast<CRestChunk*>(chunk);
                     rest != nullptr && rest->GetPitch() == NotePositionAt(4)) {
                restsThere[which].push_back(rest);
            }
        }
    }
    if (stems[0].empty() || stems[1].empty())
        return;
    // Top and bottom steps are added up, so each side is twice the mean height, which does not
    // change the comparison. If the one added stem has 6 and 8 and the other 2 and 4, 14 is
    // greater than 6: the added voice points up and the other one down. On a tie the added voice
    // is the lower one.
    const bool addedIsHigher = heights[1] / double(stems[1].size()) > heights[0] / double(stems[0].size());
    for (const size_t which : {0, 1}) {
        const bool down = addedIsHigher == (which == 0);
        for (CStemChunk* stem : stems[which]) {
            if (stem->IsStemDown() != down && stem->IsAllOnOwnStaff())
                stem->FlipStem(transaction);
        }
        // With the middle line at step 4, rests of the lower voice go to step 0 and those of the
        // higher one to step 8.
        for (CRestChunk* rest : restsThere[which])
            rest->SetRestPositionWithUndo(transaction, NotePositionAt(4 + (down ? -RestDistance : RestDistance)));
    }
}

// The plan

MergePlan::MergePlan(PasteContext& context) : context(context) {}

// Target is complete only in this source file, and destroying the targets needs its definition.
MergePlan::~MergePlan() = default;

MergePlan::Target& MergePlan::GetTarget(CMeasure& measure, bool isWhole)
{
    // There is one target for each measure, so everything that goes there is settled together and
    // competes for the same voices.
    const auto found =
        std::find_if(targets.begin(), targets.end(), [&](const auto& target) { return &target->measure == &measure; });
    return found != targets.end() ? **found : *targets.emplace_back(std::make_unique<Target>(measure, isWhole));
}

void MergePlan::Add(const CMeasure& source, CMeasure& target)
{
    for (const CopiedEvent& event : TimeEvents(source, context))
        GetTarget(target, true).Add(event, 0);
}

void MergePlan::AddAt(const CMeasure& source, MeasureTime start)
{
    context.AddTimeAssociation(source.GetId(), start);
    for (const CopiedEvent& event : TimeEvents(source, context)) {
        if (const std::optional<MeasureTime> place = context.FindPastedTime(source, event.time))
            AddEvent(event, *place);
        else
            context.PlanEvent(*event.source, {{nullptr, 0}, {}});
    }
}

/// What lasts beyond its bar ends with that, and goes on in the next one.
void MergePlan::AddEvent(const CopiedEvent& event, MeasureTime place)
{
    CopiedEvent before = event, behind = event;
    behind.isHeldOver = true;
    behind.time = 0;
    behind.voices.clear();
    // The part behind the barline starts at 0 in the next measure. Nothing is divided if there is
    // no next measure, nor for grace events or on tablature.
    const int32_t length = CPasteAssociationsMap::GetLengthInTime(*place.measure);
    CMeasure* next = place.measure->GetNextSystemMeasure();
    const bool isDivided = next != nullptr && !event.source->IsGrace() && !place.measure->GetStaff().IsTablature();
    before.voices.erase(std::remove_if(before.voices.begin(), before.voices.end(),
                                       [&](TimedVoice& piece) {
                                           // This is how far the piece reaches past the bar. With
                                           // a bar of 960, an event at 240 pasted at 720 and a
                                           // piece that ends at 720, it is 720 + 720 - 240 - 960 =
                                           // 240. The piece then ends at 480, which Add shifts to
                                           // 960, and 0 to 240 goes on behind the barline.
                                           const int32_t rest = place.time + piece.end - event.time - length;
                                           if (!isDivided || rest <= Tolerance)
                                               return false;
                                           if (CanBeHeldOver(*piece.chunk)) {
                                               behind.voices.push_back({piece.chunk, 0, rest});
                                               piece.end -= rest;
                                           }
                                           // A rest that crosses the barline is dropped, and
                                           // PlanRests writes new ones where they are needed.
                                           // Notes that cannot be held over stay whole.
                                           return IsRest(piece);
                                       }),
                        before.voices.end());
    GetTarget(*place.measure, false).Add(before, place.time - event.time);
    // Something is left only if there is a next measure, so that is not null here. If the
    // remainder is longer than that measure too, it is divided again, until it ends within a bar.
    if (!behind.voices.empty())
        AddEvent(behind, {next, 0});
}

void MergePlan::Settle(bool replaces)
{
    for (const auto& target : targets)
        target->Settle(context, replaces);
}

std::pair<MeasurePosition, MeasurePosition> MergePlan::GetStretch() const
{
    // This needs at least one target, and Settle has to come first, since it sets the ranges. The
    // first and last targets are those added first and last.
    return {{&targets.front()->measure, targets.front()->from}, {&targets.back()->measure, targets.back()->to}};
}

void MergePlan::MakeRoom(CEditTransaction& transaction) const
{
    // All repeat signs go before any target deletes its rests.
    for (auto target = targets.rbegin(); target != targets.rend();
         ++target) { // What stands behind them keeps its sound.
        if ((*target)->measure.RepeatsLast())
            DeleteRepeatSign(transaction, (*target)->measure);
    }
    for (const auto& target : targets)
        target->MakeRoom(transaction);
}

void MergePlan::FillGaps(CEditTransaction& transaction) const
{
    for (const auto& target : targets)
        target->FillGaps(transaction, context);
}

} // namespace vx

/*
 * Carries selected MIDI events from a part or a track into a clipboard and from there into the
 * same or another document, and deletes selected events. Copying stores values with times relative
 * to the start of the copied span, together with the sound and the tempo that applied there, so
 * that a paste does not need the source any more. A paste scales these times, finds a target for
 * the copied tracks, makes room or clears the range, writes the events, and then restores tempo
 * and channel states for the music behind. Edits go through the transaction of the document. As an
 * edit can replace other objects of the model, events and measures are remembered as id paths and
 * looked up again. Deleting and pasting also refill the list of touched measures.
 */
#include "MIDI/MidiClipboard.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/ChannelSetter.h"
#include "MIDI/Operations/MidiEventOperations.h"
#include "MIDI/Transcription/CopiedNotation.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <tuple>

namespace vx {

namespace {

using Span = MidiClipboard::Span;

/// When an event lies as it is written; a note from the start to the end of its tie chain.
Span SpanOf(CMidiTrackEvent& event)
{
    // An event that is not a note has no length: its span starts and ends on the same tick.
    const CMidiNote* note = AsNote(&event);
    if (note == nullptr)
        return {event.GetOriginalAbsoluteTime(), event.GetOriginalAbsoluteTime()};
    // The start comes from the first note of the chain, so a tied note further on reports where
    // the whole chain begins and not its own place.
    const int32_t start = note->GetFirstTiedNote().GetOriginalAbsoluteTime();
    return {start, start + note->GetTiedDuration(ValueMode::Original)};
}

/// Whether it stands for itself, and is not there for another event, for a chord, for a group, or for its track.
bool IsOwnEvent(const CMidiTrackEvent& event)
{
    const auto* note = dynamic_cast<const CMidiNote*>(&event);
    // The end of a track belongs to the track, so it is not copied, deleted or moved as an event;
    // EndTracksAt shifts it where a part gets shorter.
    return !event.IsDependent() && event.GetGeneratingGroup() == nullptr && !event.IsMeta(meta::EndOfTrack) &&
           (note == nullptr || !note->IsGrace());
}

/// The grace notes of a chord go with all of it, and stay with what stays.
bool IsWholeChordSelected(const CDurationChunk& chord)
{
    for (const CNoteBaseChunk* head = chord.GetFirstNote(); head != nullptr; head = chord.GetNextNote(head)) {
        // A head without a MIDI partner does not count against the chord. A tied note is judged by
        // the selection of the first note of its chain.
        const auto* note = static_cast<const CMidiNote*>(head->GetPartner());
        if (note != nullptr && !note->GetFirstTiedNote().GetSavedSelection())
            return false;
    }
    return true;
}

/// Whether the selection of a measure that repeats another one takes in a note that is heard there.
bool IsSelectedIn(const CMidiMeasure& measure, const CMidiTrackEvent& note)
{
    // The note lies in the measure that is repeated, but its offset is compared with the range
    // selected in the one that repeats it. The end is exclusive, and a negative end means there is
    // no limit: a range from 480 to 960 takes in a note at 480, but not one at 960.
    return measure.GetSavedSelection() && note.GetKind() == status::NoteOn &&
           note.GetTimeOffset() >= measure.GetRangeStart() &&
           (measure.GetRangeEnd() < 0 || note.GetTimeOffset() < measure.GetRangeEnd());
}

/// Measures of a score that repeat others have no events of their own. Those in a range get their notes before that is
/// edited, and so does the one behind it.
void WriteOutRepeats(CEditTransaction& transaction, const CMidiTrack& track, Span range)
{
    // Walks back from the system at the end of the range and stops at the first one that ends at
    // or before its start. For a range that starts at 1920, the system that ends at 1920 is no
    // longer visited.
    for (const CMidiSystem* system = track.GetPart().FindSystemAt(range.end);
         system != nullptr && system->GetEndTime() > range.start; system = system->GetPrevious()) {
        if (CMeasure* measure = system->GetTrackMeasure(track)->GetScoreMeasure())
            WriteOutRepeat(transaction, *measure);
    }
    // Writing out changes the score. The MIDI model has to follow before its events are collected,
    // or the new notes would be missed.
    track.GetMidi().FlushChanges();
}

/// Clears what the selected measures repeat. What repeats them keeps its notes.
void DeleteRepeatSigns(CEditTransaction& transaction, const CMidiTrack& track)
{
    const auto& measures = track.GetMeasures();
    // Goes from back to front, so that a selected measure that repeats is dealt with before the
    // measures ahead of it from which it may draw its notes.
    for (auto each = measures.rbegin(); each != measures.rend(); ++each) {
        CMeasure* measure = (*each)->GetSavedSelection() ? (*each)->GetScoreMeasure() : nullptr;
        // A measure that is no repeat is about to lose its own events, so a repeat behind it gets
        // its notes written out first. A measure without a counterpart in a score is passed over.
        if (measure != nullptr && measure->RepeatsLast())
            DeleteRepeatSign(transaction, *measure);
        else if (measure != nullptr)
            WriteOutRepeatBehind(transaction, *measure);
    }
    track.GetMidi().FlushChanges();
}

// This is stricter than IsOwnEvent, which is what copying and deleting ask for: making room and
// clearing for a paste leave pinned events alone.
bool IsMovable(const CMidiTrackEvent& event) { return IsOwnEvent(event) && !event.IsPinned(); }

/// What names a track, or holds for all that comes after it. Whoever clears bars means the music in them.
bool IsSetting(const CMidiTrackEvent& event)
{
    // Delete spares such events if they are selected together with their measure, and IsClearedIn
    // spares them on the first tick of its range.
    return SetsParameter(event) || event.GetKind() == status::SysEx || event.IsConductorEvent() ||
           event.IsMeta(meta::KeySignature) || event.IsMeta(meta::TrackName) || event.IsMeta(meta::InstrumentName) ||
           event.Is(status::ControlChange, controller::Bank);
}

std::vector<CMidiTrack*> CollectTracks(const CMidiPart& part)
{
    std::vector<CMidiTrack*> tracks;
    for (const auto& track : part.GetTracks())
        tracks.push_back(track.get());
    return tracks;
}

/// Returns where the bars lie that are selected as such, and not only events in them. Nothing when there are none, or
/// one of them only in part.
template <class Track>
std::optional<Span> FindSelectedBars(const std::vector<Track*>& tracks)
{
    std::optional<Span> bars;
    for (const CMidiTrack* track : tracks) {
        for (const auto& measure : track->GetMeasures()) {
            if (!measure->GetSavedSelection())
                continue;
            // A measure is whole if its range begins at its start and either has no end or reaches
            // its duration. A single measure selected in part rules out bars for all the tracks
            // passed in, even if the others are whole.
            if (measure->GetRangeStart() > 0 ||
                (measure->GetRangeEnd() >= 0 && measure->GetRangeEnd() < measure->GetDuration()))
                return std::nullopt;
            const Span bar = {measure->GetSystem().GetStartTime(), measure->GetSystem().GetEndTime()};
            // The result is one span without gaps. If the first and the third bar are selected, it
            // runs from the start of the first to the end of the third and takes in the second.
            bars = bars ? Span{std::min(bars->start, bar.start), std::max(bars->end, bar.end)} : bar;
        }
    }
    return bars;
}

/// Whether a note that is cut there goes on behind. Played notes often end late, and struck anew for the rest they
/// would only be wrong; so would any drum. Notation is exact.
bool IsHeldBehind(CMidiTrackEvent& note, int32_t time)
{
    // Half a quarter note is the least that counts as held without a score. At a division of 480,
    // a note with 240 ticks left behind the cut is struck anew, and one with 239 is not.
    constexpr int32_t PartOfQuarter = 2;
    const int32_t rest = SpanOf(note).end - time;
    const CMidi& midi = *note.GetMidi();
    const bool isDrum = note.GetInstrument() != nullptr && note.GetInstrument()->IsDrum();
    // In a score any remainder counts, even a single tick, and drums are not treated differently.
    return midi.GetScore() != nullptr ? rest > 0 : !isDrum && rest >= midi.GetDivision() / PartOfQuarter;
}

/// Edits each event of the track that passes the test. An edit may take other events with it, or make the model follow
/// its score, so all are chosen first and then found again one by one.
template <class Test, class Edit>
void EditEvents(CMidiTrack& track, Test test, Edit edit)
{
    // Paths are kept instead of pointers, because an edit or a flush may replace the events chosen
    // before.
    std::vector<MidiIdPath> chosen;
    for (CMidiTrackEvent* event : track.CollectEvents()) {
        if (test(*event))
            chosen.push_back(MidiIdPath::To(*event));
    }
    CMidi& midi = track.GetMidi();
    // A path that no longer leads to an event is passed over, as an earlier edit took that event
    // along. The flush after each edit makes sure that the next path is looked up in a model that
    // is up to date.
    for (auto path = chosen.rbegin(); path != chosen.rend(); ++path) {
        if (CMidiTrackEvent* event = path->FindEvent(midi))
            edit(*event);
        midi.FlushChanges();
    }
}

void CopyNoteTo(CEditTransaction& transaction, const CMidiNote& note, int32_t time, int32_t duration)
{
    // Time is absolute, while the copy wants an offset from the start of its system, hence the
    // subtraction. If there is no measure for that time, nothing is copied.
    if (CMidiMeasure* measure = note.GetTrack()->FindMeasureAt(transaction, time))
        note.CopyToMeasureWithDuration(transaction, *measure, time - measure->GetSystem().GetStartTime(), duration);
}

/// Takes away what a note sounds within the range. It keeps what it has before, and is struck anew if it is held
/// behind.
void CutNote(CEditTransaction& transaction, CMidiNote& note, Span range)
{
    // Measured before the edits below, which change the times of the note.
    const Span span = SpanOf(note);
    const bool isHeldBehind = IsHeldBehind(note, range.end);
    // A note that begins within the range has nothing to keep in front of it, so it is moved to
    // the end of the range or deleted. In a score, a note from 100 to 900 and a range from 0 to
    // 480 leave a note at 480 with 420 ticks.
    if (!note.IsMeantBefore(range.start)) {
        if (isHeldBehind)
            note.SetTimeAndTiedDurationWithUndo(transaction, range.end, span.end - range.end);
        else
            note.DeleteWithUndo(transaction);
        return;
    }
    // The part behind is copied before the note is shortened. In a score, a note from 0 to 1920
    // and a range from 480 to 960 give a new note at 960 with 960 ticks, while the old one keeps
    // its first 480.
    if (isHeldBehind)
        CopyNoteTo(transaction, note, range.end, span.end - range.end);
    note.SetTiedDuration(transaction, range.start - span.start);
}

/// Whether the event goes when its track is cleared there. Programs, metres and parameters stay where they are, and so
/// do the settings with which the range begins: what is pasted may have none.
bool IsClearedIn(Span range, CMidiTrackEvent& event)
{
    // Settings such as a key signature or a name stay only on the first tick of the range and go
    // if they come later in it. The others named here stay wherever they lie.
    const bool stays = !IsMovable(event) || event.GetKind() == status::ProgramChange ||
                       event.IsMeta(meta::TimeSignature) || event.GetKind() == status::SysEx || SetsParameter(event) ||
                       (IsSetting(event) && event.GetOriginalAbsoluteTime() == range.start);
    // What goes either begins within the range or begins before it and sounds into it. A note that
    // ends exactly where the range starts is left alone.
    return !stays && event.IsMeantBefore(range.end) &&
           (!event.IsMeantBefore(range.start) || SpanOf(event).end > range.start);
}

void ClearTrackRange(CEditTransaction& transaction, CMidiTrack& track, Span range, const LastingControls& lasting)
{
    // Whatever is in the lasting set stays, even if it lies in the range and IsClearedIn would let
    // it go.
    const auto isCleared = [&](CMidiTrackEvent& event) {
        return lasting.count(&event) == 0 && IsClearedIn(range, event);
    };
    EditEvents(track, isCleared, [&](CMidiTrackEvent& event) {
        // Notes are cut and not simply deleted, since they may sound before or behind the range,
        // and that has to survive.
        if (CMidiNote* note = AsNote(&event))
            CutNote(transaction, *note, range);
        else
            event.DeleteWithUndo(transaction);
    });
}

/// Moves all that comes later. A note that sounds at that time is cut there, and goes on behind the room.
///
/// The room is made of new bars, so that the others take along whatever belongs to them. As much as these bars are
/// longer or shorter than the room, the events are moved by themselves.
class RoomMaker
{
public:
    // This only calculates. Index, count and room are worked out from the bars as they are before
    // the first edit, and Run relies on them after the bars have changed.
    RoomMaker(CEditTransaction& transaction, CMidiPart& part, int32_t start, int32_t wantedRoom, bool byWholeBars)
        : transaction(transaction), part(part), start(start), room(wantedRoom)
    {
        // The first bar of a file stays, with the settings of the whole piece. That of a score hands them on.
        const CMidiSystem& system = *part.FindSystemAt(start);
        const bool isOnBarline =
            start == system.GetStartTime() && (system.GetIndex() > 0 || part.GetScorePart() != nullptr);
        // On a barline the new bars go in front of the bar that begins there, otherwise behind the
        // bar that holds the start. From the end of the part on, they are appended.
        index = start < part.GetEndTime() ? system.GetIndex() + (isOnBarline ? 0 : 1) : part.GetSystemCount();
        // New bars have the length of the metre, also behind an upbeat.
        const int32_t barTicks =
            part.GetSystem(std::max(index - 1, 0))->GetMetre().GetBarTicks(part.GetMidi().GetDivision());
        // Whole bars are rounded up, and the room grows with them: 2000 ticks in bars of 1920
        // become 2 bars and 3840 ticks. Otherwise the count is rounded to the nearest bar and the
        // room stays as wanted: 1000 ticks give 1 bar, 900 give none.
        count = byWholeBars ? (room + barTicks - 1) / barTicks : (room + barTicks / 2) / barTicks;
        room = byWholeBars ? count * barTicks : room;
        // This can hold for single events too, if the room they need happens to be a multiple of
        // the bar.
        hasWholeBars = count * barTicks == room;
    }

    // The order matters. Repeats are written out first, so that there are notes to cut. Followers
    // are collected while the old times still hold, and are moved only when the new bars are in.
    int32_t Run() ///< Returns how far it has moved them.
    {
        // If the new bars fill the room exactly, the bars behind move as they are, and only the
        // place of the cut needs notes of its own. Otherwise events are moved one by one up to the
        // end, and a repeat has none to move.
        for (const auto& track : part.GetTracks())
            WriteOutRepeats(transaction, *track, {start, hasWholeBars ? start : part.GetEndTime()});
        for (const auto& track : part.GetTracks()) {
            if (track->IsEditable())
                CutNotes(*track);
        }
        CollectFollowers();
        InsertMidiSystemsOp(transaction, part, index, count);
        for (auto follower = followers.rbegin(); follower != followers.rend(); ++follower)
            Move(*follower);
        // This can be more than was wanted, as the room may have been rounded up. The caller has
        // to take the end of its range from here.
        return room;
    }

private:
    // An event that still has to be moved, with a path that is valid once the new bars are in.
    struct Follower
    {
        MidiIdPath path;
        Span place; ///< Where it belongs.
    };

    void CutNotes(CMidiTrack& track)
    {
        const auto isCut = [&](CMidiTrackEvent& event) {
            return IsMovable(event) && event.IsMeantBefore(start) && SpanOf(event).end > start;
        };
        EditEvents(track, isCut, [&](CMidiTrackEvent& event) {
            // The range is empty, so nothing is silenced: the note is split at the start. What is
            // held behind begins there for now and is collected as a follower afterwards. If too
            // little is left to be struck anew, the note just ends at the start.
            CutNote(transaction, *AsNote(&event), {start, start});
        });
    }

    bool HasToMove(CMidiTrackEvent& event) const
    {
        // Settings on the first tick of the piece stay there even if room is made in front of the
        // music. Notes and words on that tick do move.
        const bool beginsPiece =
            event.GetOriginalAbsoluteTime() == 0 && AsNote(&event) == nullptr && !event.IsMeta(meta::Lyric);
        // Bars from the index on are pushed back by exactly the room in this case, and their
        // events with them. Moving these again would shift them twice, so only events in the bar
        // ahead of the new ones are left to move.
        const bool goesWithBar = hasWholeBars && event.GetMeasure()->GetSystem().GetIndex() >= index;
        return IsMovable(event) && !event.IsMeta(meta::TimeSignature) && !event.IsMeantBefore(start) && !beginsPiece &&
               !goesWithBar;
    }

    void CollectFollowers()
    {
        for (const auto& track : part.GetTracks()) {
            for (CMidiTrackEvent* event : track->CollectEvents()) {
                if (!track->IsEditable() || !HasToMove(*event))
                    continue;
                const Span span = SpanOf(*event);
                // The times are read before the bars are inserted, so the place is the old span
                // plus the room.
                followers.push_back({MidiIdPath::To(*event), {span.start + room, span.end + room}});
                // Inserting renumbers the systems from the index on, and a path made before has to
                // follow. With index 4 and 2 new bars, a path to system 5 must lead to system 7.
                if (event->GetMeasure()->GetSystem().GetIndex() >= index)
                    followers.back().path.systemIndex += count;
            }
        }
    }

    void Move(const Follower& follower)
    {
        CMidiTrackEvent* event = follower.path.FindEvent(part.GetMidi());
        // The place is absolute, so it does not matter how far the new bars have already carried
        // the event. With a room of 1000 and one new bar of 1920, an event at 4000 in a later bar
        // is carried to 5920 and then set to 5000.
        const Span& place = follower.place;
        if (CMidiNote* note = AsNote(event)) // New bars have made it longer if it sounds across them.
            note->SetTimeAndTiedDurationWithUndo(transaction, place.start, place.end - place.start);
        else if (event != nullptr)
            event->SetAbsoluteTime(transaction, place.start);
        part.GetMidi().FlushChanges();
    }

    CEditTransaction& transaction;
    CMidiPart& part;
    const int32_t start;
    int32_t room;
    int index; ///< Of the first new bar.
    int count;
    // The new bars take up exactly the room, so the bars behind them need no correction.
    bool hasWholeBars;
    std::vector<Follower> followers;
};

int32_t GetTempoAt(const CMidiPart& part, int32_t time)
{
    // The search is for the last tempo before the next tick, so one that lies on the given tick
    // counts as well. Without any, the default applies.
    const CMidiTrackEvent* tempo = part.GetFirstTrack().FindLastEventBefore(time + 1, status::Meta, meta::Tempo);
    return tempo == nullptr ? CMidiTempo::DefaultMicroseconds
                            : static_cast<const CMidiTempo*>(tempo)->GetMicroseconds();
}

/// How the music behind pasted bars is played. They may bring another tempo, programs, pedals and bends.
class MusicBehind
{
public:
    // The states are taken when the object is made, so it has to be made before the paste clears,
    // moves or writes anything at that time.
    MusicBehind(const CMidiPart& part, int32_t time)
        : tempo(GetTempoAt(part, time)), states(GetChannelStatesAt(part, time)), early(FindEarlyPlayers(part, time)),
          earlyStates(GetChannelStatesAt(part, time, early))
    {}

    void ResumeTempo(CEditTransaction& transaction, const CMidiPart& part, int32_t time) const
    {
        const CMidiSystem& system = *part.FindSystemAt(time);
        // Behind the last contents there is nothing to play, so no tempo is restored there.
        // Otherwise one is inserted only if the paste has left a different one in force.
        if (time < part.GetContentsEnd() && GetTempoAt(part, time) != tempo)
            CMidiTempo::InsertWithUndo(transaction, system.GetFirstMeasure(), time - system.GetStartTime(), tempo);
    }

    void ResumeChannels(ChannelSetter& setter, int32_t start, int32_t time) const
    {
        setter.ResumeEarly(time, earlyStates, early);
        setter.Resume(start, time, states);
    }

private:
    int32_t tempo;
    ChannelStates states;
    EarlyPlayers early;
    // This is calculated from the early players, so it has to stay declared behind them: members
    // are initialised in the order of their declaration.
    ChannelStates earlyStates;
};

bool HasTrackCalled(const CMidiPart& part, const CMidiMetaText& name)
{
    const auto& tracks = part.GetTracks();
    // The event holds encoded text, which has to be decoded before it can be compared with the
    // name of a track.
    const CString text(DecodeMidiText(name.GetString()));
    return std::any_of(tracks.begin(), tracks.end(), [&](const auto& track) { return track->GetName() == text; });
}

/// No paste brings a time signature back, so a cut must not take it away.
void SpareMetres(const CMidiTrack& track)
{
    // Delete goes by the selection, so taking these events out of it is enough. This has to happen
    // after copying, which reads the selection too.
    for (CMidiTrackEvent* event : track.CollectEvents()) {
        if (event->IsMeta(meta::TimeSignature))
            event->SetSavedSelection(false);
    }
}

} // namespace

// Copying

MidiClipboard::CopiedTrack MidiClipboard::CopySelected(const CMidiTrack& track, const std::optional<Span>& bars)
{
    CopiedTrack copied;
    std::vector<const CMidiNote*> notes;
    // The last argument is the distance from a repeated measure to the one that repeats it, and 0
    // for an event in its own measure.
    const auto add = [&](CMidiTrackEvent& event, int32_t ticksLater) {
        const Span span = SpanOf(event);
        CopiedEvent& copy = copied.events.emplace_back(CopiedEvent{event.CopyValues(), span.start + ticksLater});
        if (CMidiNote* note = AsNote(copy.event.get())) {
            notes.push_back(AsNote(&event));
            // The copy stands for the whole tie chain as a single note, so it gets the length of
            // the whole chain.
            note->SetDurations(span.end - span.start, span.end - span.start);
            copy.writtenVelocity = AsNote(&event)->GetWrittenVelocity();
            const CNoteBaseChunk* head = AsNote(&event)->GetNoteChunk();
            // A note heard in a repeating measure counts as part of a whole chord without a test:
            // there the measure carries the selection, not the heads.
            note->SetCopiedNotation(CopyNotation(
                *AsNote(&event), head != nullptr && (ticksLater != 0 || IsWholeChordSelected(*head->GetStem()))));
        }
        // The sound is stored by value, so that a paste still knows it when the instrument has
        // been changed since.
        if (const CMidiInstrument* played = event.GetInstrument()) {
            copy.instrument = {{played->GetProgram(), played->GetPortIndex(), played->GetChannel(), played->IsDrum()},
                               played->GetVoice(),
                               played->GetTranspose()};
        }
    };
    for (const auto& measure : track.GetMeasures()) {
        for (const auto& event : measure->GetEvents()) {
            // If whole bars are copied, a note that only sounds into them from before is left out.
            if (event->GetSavedSelection() && IsOwnEvent(*event) && !(bars && event->IsMeantBefore(bars->start)))
                add(*event, 0);
        }
        // A measure that repeats nothing sounds itself and adds nothing here. If a measure at 3840
        // repeats one at 0, the notes are taken from the latter and stored 3840 ticks later.
        const CMidiMeasure& sounding = measure->GetSounding();
        for (const auto& event : sounding.GetEvents()) {
            if (&sounding != measure.get() && IsSelectedIn(*measure, *event) && IsOwnEvent(*event))
                add(*event, measure->GetSystem().GetStartTime() - sounding.GetSystem().GetStartTime());
        }
    }
    if (!notes.empty())
        copied.player = CopyPlayer(track, notes);
    const auto& measures = track.GetMeasures();
    // A special track without notes is chosen only through its events. If its selected bars were
    // enough, pasting them in replace mode would clear its tempos.
    const bool isOnlyForTempos = track.IsSpecial() && track.GetNoteRange().lowest < 0;
    // Other tracks are chosen by selected bars even if these are empty, since silence can replace
    // music as well.
    copied.isChosen = !copied.events.empty() || (bars && !isOnlyForTempos &&
                                                 std::any_of(measures.begin(), measures.end(), [](const auto& measure) {
                                                     return measure->GetSavedSelection();
                                                 }));
    return copied;
}

bool MidiClipboard::Keep(std::vector<CopiedTrack> copied, int firstIndex, const CMidiPart& from,
                         const std::optional<Span>& bars)
{
    // Without bars, the span grows from these extremes with each event. If there are no events
    // either, the start stays behind the end, and the clipboard keeps what it had before.
    int32_t start = bars ? bars->start : INT32_MAX;
    int32_t end = bars ? bars->end : 0;
    for (const CopiedTrack& track : copied) {
        for (const CopiedEvent& copy : track.events) {
            const CMidiNote* note = AsNote(copy.event.get());
            start = bars ? start : std::min(start, copy.time);
            end = bars ? end : std::max(end, copy.time + (note == nullptr ? 0 : note->GetDuration()));
        }
    }
    if (start > end)
        return false;
    holdsBars = bars.has_value();
    tracks = std::move(copied);
    for (CopiedTrack& track : tracks) {
        // A note of the first bar that was played early gets a negative time: with a start at
        // 1920, one at 1910 is stored at -10.
        for (CopiedEvent& copy : track.events)
            copy.time -= start;
    }
    firstTrack = firstIndex;
    length = end - start;
    division = from.GetMidi().GetDivision();
    // This does not keep the source document alive. If it is gone by the time of the paste, the
    // target counts as another document.
    source = from.GetMidi().identity;
    tempoBefore = GetTempoAt(from, start);
    // The states are taken one tick ahead of the bars, as what the bars set themselves comes along
    // with their events. Single events carry no states.
    statesBefore = bars ? GetChannelStatesAt(from, start - 1) : ChannelStates();
    earlyStates = bars ? GetChannelStatesAt(from, start, FindEarlyPlayers(from, start)) : ChannelStates();
    return true;
}

bool MidiClipboard::CopyPart(const CMidiPart& part)
{
    const std::optional<Span> bars = FindSelectedBars(CollectTracks(part));
    std::vector<CopiedTrack> copied;
    int firstIndex = 1;
    for (const auto& track : part.GetTracks()) {
        CopiedTrack copy = CopySelected(*track, bars);
        // The special track is stored first, chosen or not. Until another one is chosen, tracks
        // are skipped and the index of the first goes up. Later gaps are kept, so the tracks hold
        // their distance. If tracks 2 and 4 of 0 to 5 are chosen, then 0, 2, 3 and 4 are stored
        // and the index is 2.
        if (copied.size() == 1 && !copy.isChosen)
            ++firstIndex;
        else
            copied.push_back(std::move(copy));
    }
    while (copied.size() > 1 && !copied.back().isChosen)
        copied.pop_back();
    // Worked out ahead, because the list is moved away in the call. Without any normal track, the
    // index has merely counted those skipped, and 0 is the right one.
    const bool hasOnlySpecialTrack = copied.size() == 1;
    return Keep(std::move(copied), hasOnlySpecialTrack ? 0 : firstIndex, part, bars);
}

bool MidiClipboard::CopyTrack(const CMidiTrack& track)
{
    // A normal track gets an empty entry in front of it, since the first entry stands for the
    // special track wherever the clipboard is read.
    std::vector<CopiedTrack> copied(track.IsSpecial() ? 0 : 1);
    const std::optional<Span> bars = FindSelectedBars(std::vector{&track});
    copied.push_back(CopySelected(track, bars));
    return Keep(std::move(copied), track.GetIndex(), track.GetPart(), bars);
}

// Deleting

namespace {

/// Whether all tracks lose their last bars. Nothing has to be silent then, nor last, for what would come behind.
bool ShortensPart(const CMidiPart& part, size_t trackCount, const std::optional<Span>& bars)
{
    // Each of these rules it out: no whole bars, bars from the very start, a score, or tracks that
    // are not part of the deletion.
    if (!bars || bars->start == 0 || part.GetScorePart() != nullptr || trackCount < part.GetTracks().size())
        return false;
    for (const auto& track : part.GetTracks()) {
        for (CMidiTrackEvent* event : track->CollectEvents()) {
            // A note that stays at or behind the start of the bars still needs its place, so the
            // part must keep its length.
            if (AsNote(event) != nullptr && !event->IsMeantBefore(bars->start) && !event->GetSavedSelection())
                return false;
        }
    }
    return true;
}

void EndTracksAt(CEditTransaction& transaction, const CMidiPart& part, int32_t time)
{
    for (const auto& track : part.GetTracks()) {
        const CMidiTrackEvent* end = track->GetEndOfTrack();
        const CMidiTrackEvent* last = end == nullptr ? nullptr : track->GetPreviousEvent(end);
        // The end may not come before an event that is left. With a time of 3840, a last event at
        // 4000 and an end at 7680, the end moves to 4000.
        const int32_t trackEnd = std::max(time, last == nullptr ? 0 : last->GetAbsoluteTime());
        // Ends are only moved forward in time, towards the start. On a barline, the end goes into
        // the bar that closes there and not into the one behind.
        if (end != nullptr && trackEnd < end->GetAbsoluteTime())
            transaction.Run<COpMidiEventTimeChg>(*end, *part.FindSystemAt(trackEnd, AtBarline::Earlier), trackEnd);
    }
}

} // namespace

void MidiClipboard::CutPart(CMidiPart& part)
{
    // Copying has to come first, as the next steps change the selection and then remove the
    // events.
    CopyPart(part);
    SpareMetres(part.GetFirstTrack());
    DeletePart(part);
}

void MidiClipboard::CutTrack(CMidiTrack& track)
{
    CopyTrack(track);
    SpareMetres(track);
    DeleteTrack(track);
}

void MidiClipboard::DeletePart(CMidiPart& part) { Delete(CollectTracks(part)); }

void MidiClipboard::DeleteTrack(CMidiTrack& track) { Delete({&track}); }

// The list must not be empty: transaction and part are taken from its first track. Tracks that are
// not editable may be in it and are left as they are.
void MidiClipboard::Delete(const std::vector<CMidiTrack*>& from)
{
    CEditTransaction& transaction = from.front()->GetMidi().GetEditTransaction();
    const EditLevel level(transaction, undo::Cut);
    touched.clear();
    const std::optional<Span> bars = FindSelectedBars(from);
    // Such a note keeps what it sounds before the bars, so it is cut below and not deleted.
    const auto soundsIntoBars = [&](CMidiTrackEvent& event) { return bars && event.IsMeantBefore(bars->start); };
    const auto isGoing = [&](const CMidiTrackEvent& event) {
        return event.GetSavedSelection() && event.GetTrack()->IsEditable() &&
               std::find(from.begin(), from.end(), event.GetTrack()) != from.end();
    };
    // The difference matters for settings: one that is selected by itself goes, while one that is
    // selected along with its measure stays.
    const auto isChosenWithBar = [&](const CMidiTrackEvent& event) {
        return isGoing(event) && event.GetMeasure()->GetSavedSelection();
    };
    // This has to come before events are chosen, because a measure that repeats another one has
    // none of its own to choose.
    for (const CMidiTrack* track : from) {
        if (bars && track->IsEditable())
            DeleteRepeatSigns(transaction, *track);
    }
    const CMidiPart& part = from.front()->GetPart();
    // Finds where notes sound that are not deleted. The controls on which these depend must last,
    // even if they are selected with their bars.
    const SoundingBars sounding = FindSoundingBars(part, [&](const CMidiTrackEvent& note) { return !isGoing(note); });
    const LastingControls lasting = FindLastingControls(part, sounding, isChosenWithBar);
    const bool shortens = ShortensPart(part, from.size(), bars);
    const auto isChosen = [&](CMidiTrackEvent& event) {
        // A program change that follows its instrument is not deleted, even if the part gets
        // shorter.
        const bool namesInstrument =
            event.GetKind() == status::ProgramChange && static_cast<CMidiProgramChange&>(event).FollowsInstrument();
        // If the part gets shorter, these exceptions do not apply: no music is left behind the
        // bars for which a setting or a control would have to hold.
        const bool stays = (isChosenWithBar(event) && IsSetting(event)) || lasting.count(&event) != 0;
        return event.GetSavedSelection() && IsOwnEvent(event) && !namesInstrument && (shortens || !stays);
    };
    for (CMidiTrack* track : from) {
        if (!track->IsEditable())
            continue;
        EditEvents(*track, isChosen, [&](CMidiTrackEvent& event) {
            // Noted before the edit, while the event still has its old span.
            Touch(*track, SpanOf(event).start, SpanOf(event).end);
            if (soundsIntoBars(event))
                CutNote(transaction, *AsNote(&event), *bars);
            else
                event.DeleteWithUndo(transaction);
        });
    }
    // This has to come last, because the new end depends on the last event that is left in each
    // track.
    if (shortens)
        EndTracksAt(transaction, part, bars->start);
}

// Pasting

/// Documents divide a quarter note differently, and it is the note values that a paste keeps.
int32_t MidiClipboard::ToTicksOf(const CMidi& target, int32_t copiedTicks) const
{
    // Calculated as a floating-point number, so that the product cannot overflow, and capped
    // before it is converted back. From a division of 480 to one of 960, 480 ticks become 960.
    const double ticks = std::round(double(copiedTicks) * target.GetDivision() / division);
    return static_cast<int32_t>(std::min<double>(ticks, INT32_MAX));
}

bool MidiClipboard::Paste(CMidiPart& part, const PasteOptions& options)
{
    const int32_t step = ToTicksOf(part.GetMidi(), length);
    // Without a length all repetitions would fall on the same tick, so at most one is pasted.
    const int repetitions = step == 0 ? std::min(options.repetitions, 1) : options.repetitions;
    // Many repetitions can exceed 32 bits. The value is narrowed further down, only after the part
    // has confirmed that it can reach the end.
    const int64_t wantedRoom = int64_t{repetitions} * step;
    const bool makesRoom = options.mode == PasteMode::MakeRoom;
    // Making room pushes the present end back, while otherwise only the pasted range has to fit.
    // For 1920 ticks at 3840 in a part that ends at 7680, that is 9600 or 5760.
    const int64_t wantedEnd = (makesRoom ? std::max(part.GetEndTime(), options.time) : options.time) + wantedRoom;
    if (IsEmpty() || repetitions < 1 || options.time < 0 || !part.CanReach(wantedEnd))
        return false;
    const auto room = static_cast<int32_t>(wantedRoom);

    CEditTransaction& transaction = part.GetMidi().GetEditTransaction();
    const EditLevel level(transaction, undo::Paste);
    // This may already create tracks, so it runs within the transaction and before the steps that
    // can still fail and cancel it.
    const std::vector<CMidiTrack*> targets = MapTracks(part, options);
    // The room brings its own bars, so in that case the part only has to reach the time of the
    // paste.
    const int32_t neededEnd = makesRoom ? options.time : options.time + room;
    if (part.EnsureSystemAt(transaction, neededEnd, AtBarline::Earlier) == nullptr ||
        part.SplitRepeatedSystems(transaction, options.time, makesRoom ? 0 : room) == nullptr) {
        transaction.CancelOperation();
        return false;
    }

    // If room is made, RoomMaker writes out the repeats itself.
    for (const CMidiTrack* target : targets) {
        if (target != nullptr && !makesRoom)
            WriteOutRepeats(transaction, *target, {options.time, options.time + room});
    }
    touched.clear();
    const bool isFree = part.GetScorePart() == nullptr;
    const MusicBehind musicBehind(part, makesRoom ? options.time : options.time + room);
    Span range = {options.time, options.time + room};
    if (makesRoom)
        range.end = options.time + RoomMaker(transaction, part, options.time, room, holdsBars).Run();

    const SoundingBars sounding = ClearForPaste(part, targets, range, options.mode);
    PastedSounds sounds = DescribeSounds(part, sounding, options);
    ChannelSetter setter(transaction, part, targets);
    if (makesRoom && isFree)
        setter.LiftPedals(range.start);
    PasteRepetitions(part, targets, range, repetitions, setter, sounds);
    if (makesRoom && isFree)
        setter.PressBehindLifts();
    if (isFree && holdsBars && targets.front() != nullptr) {
        // Each repetition needs its opening tempo, as the one before may have ended with another.
        // The tempo for the music behind comes after them, when it is clear what the last one has
        // left.
        for (int repetition = 0; repetition < repetitions; ++repetition)
            OpenWithTempo(part, range.start + repetition * step);
        musicBehind.ResumeTempo(transaction, part, range.end);
    }
    if (isFree && HoldsMusic())
        musicBehind.ResumeChannels(setter, range.start, range.end);
    return true;
}

/// Takes out what the paste replaces. Returns where the notes sound that stay in its range.
SoundingBars MidiClipboard::ClearForPaste(CMidiPart& part, const std::vector<CMidiTrack*>& targets, Span range,
                                          PasteMode mode)
{
    const bool replaces = mode == PasteMode::Replace, makesRoom = mode == PasteMode::MakeRoom;
    const auto isTarget = [&](const CMidiTrack& track) {
        return track.IsEditable() && std::find(targets.begin(), targets.end(), &track) != targets.end();
    };
    // Notes that are about to be cleared do not count as staying. In the modes that replace
    // nothing, the notes of the target tracks count as well.
    const SoundingBars sounding = FindSoundingBars(part, [&](const CMidiTrackEvent& note) {
        const bool isCleared = replaces && isTarget(*note.GetTrack());
        return !isCleared && !note.IsMeantBefore(range.start) && note.IsMeantBefore(range.end);
    });
    LastingControls lasting;
    // Only replacing clears anything, so in the other modes the set stays empty.
    if (replaces) {
        lasting = FindLastingControls(part, sounding, [&](CMidiTrackEvent& event) {
            return isTarget(*event.GetTrack()) && IsClearedIn(range, event);
        });
    }
    for (const auto& track : part.GetTracks()) {
        if (!track->IsEditable() || !(isTarget(*track) || makesRoom))
            continue;
        if (replaces)
            ClearTrackRange(part.GetMidi().GetEditTransaction(), *track, range, lasting);
        // If room is made, all editable tracks have moved up to the end of the part, not just the
        // targets. Otherwise only the pasted range of the targets has changed.
        Touch(*track, range.start, makesRoom ? part.GetEndTime() : range.end);
    }
    return sounding;
}

MidiClipboard::PastedSounds MidiClipboard::DescribeSounds(const CMidiPart& part, const SoundingBars& sounding,
                                                          const PasteOptions& options) const
{
    const bool isForeign = source.lock() != part.GetMidi().identity;
    PastedSounds sounds;
    // New tracks count as foreign even within the same document, so that the notes bring their
    // copied sound along.
    sounds.areForeign = isForeign || options.createTracks;
    sounds.inNewTracks = options.createTracks;
    // PasteTrack leaves out the controls of guests on channels where other notes stay, since they
    // would change how those sound.
    sounds.areGuests = isForeign || options.mode == PasteMode::Replace;
    for (const auto& [bar, channel] : sounding)
        sounds.settledChannels.insert(channel);
    for (const CopiedTrack& track : tracks) {
        for (const CopiedEvent& copy : track.events) {
            // Collects the different programs for each copied channel. If there are two or more,
            // the copied music switches sounds there, and MapInstrument does not let it share a
            // channel on which other notes stay.
            if (AsNote(copy.event.get()) != nullptr && copy.instrument)
                sounds.programs[copy.instrument->settings.channel].insert(copy.instrument->settings.program);
        }
    }
    return sounds;
}

void MidiClipboard::PasteRepetitions(const CMidiPart& part, const std::vector<CMidiTrack*>& targets, Span range,
                                     int repetitions, ChannelSetter& setter, PastedSounds& sounds)
{
    // Stays empty for single events and in scores, which makes the steps for opening channels do
    // nothing.
    std::vector<ChannelEntrance> entrances;
    if (part.GetScorePart() == nullptr && holdsBars)
        entrances = CollectEntrances(targets, sounds);
    for (const ChannelEntrance& entrance : entrances)
        setter.Clear(*entrance.instrument, range.start, range.end);
    EarlyPlayers early;
    // The time of an entrance is 0 or negative. Its negation says how many ticks ahead of the
    // start the channel is needed: a first note at -10 gives 10.
    for (const ChannelEntrance& entrance : entrances)
        early[GetOutputOf(*entrance.instrument)] = -entrance.time;
    ChannelStates now;
    ChannelStates earlier;
    for (int repetition = 0; repetition < repetitions; ++repetition) {
        // The scaled length is multiplied, just as in Paste, so that the repetitions begin exactly
        // where their tempos are set.
        const int32_t start = range.start + repetition * ToTicksOf(part.GetMidi(), length);
        if (repetition < 2 && !entrances.empty()) { // All later ones begin as the second does.
            // The states are read again for the second repetition, because the first one has left
            // its own programs and controls behind.
            now = GetChannelStatesAt(part, start);
            earlier = GetChannelStatesAt(part, start, early);
        }
        for (const ChannelEntrance& entrance : entrances) {
            const CMidiInstrument::PortAndChannel channel = GetOutputOf(*entrance.instrument);
            setter.Open(entrance, start, now[channel], earlier[channel]);
        }
        for (size_t index = 0; index < targets.size(); ++index) {
            if (targets[index] != nullptr && targets[index]->IsEditable())
                PasteTrack(tracks[index], *targets[index], start, sounds);
        }
    }
    // This waits until everything is pasted, because only then is it known which instruments have
    // notes. Channels with other notes and those opened by an entrance already have their program.
    // In a score the map is empty.
    for (const auto& [sound, instrument] : sounds.instruments) {
        const bool isSet = sounds.settledChannels.count(GetOutputOf(*instrument)) != 0 ||
                           std::any_of(entrances.begin(), entrances.end(), [own = instrument](const auto& entrance) {
                               return entrance.instrument->SameOutput(*own);
                           });
        if (instrument->GetProgram() != 0 && instrument->GetNoteCount() > 0 && !isSet)
            instrument->StateProgramWithUndo(part.GetMidi().GetEditTransaction());
    }
}

/// Single events are pasted for what they set. With notes, it only holds for these.
bool MidiClipboard::HoldsMusic() const
{
    return holdsBars || std::any_of(tracks.begin(), tracks.end(), [](const CopiedTrack& track) {
               return std::any_of(track.events.begin(), track.events.end(),
                                  [](const CopiedEvent& copy) { return AsNote(copy.event.get()) != nullptr; });
           });
}

/// Lists the channels on which the copied bars have notes, but for those on which other notes play as well.
std::vector<ChannelEntrance> MidiClipboard::CollectEntrances(const std::vector<CMidiTrack*>& targets,
                                                             PastedSounds& sounds) const
{
    using Channel = CMidiInstrument::PortAndChannel;
    // This is the channel as it was copied. Where it leads in the target is settled later by
    // MapInstrument.
    const auto channelOf = [](const CopiedEvent& copy) {
        return Channel(copy.instrument->settings.port, copy.instrument->settings.channel);
    };
    std::map<Channel, std::pair<const CopiedEvent*, CMidiTrack*>> firstNotes;
    std::map<Channel, ChannelState> openings;
    for (size_t index = 0; index < targets.size(); ++index) {
        for (const CopiedEvent& copy : tracks[index].events) {
            if (targets[index] == nullptr || !targets[index]->IsEditable() || !copy.instrument)
                continue;
            if (AsNote(copy.event.get()) == nullptr) {
                // Controls at or before the start of the bars become part of the state with which
                // the channel opens. Later ones are simply pasted in their place.
                if (copy.time <= 0)
                    openings[channelOf(copy)].Follow(*copy.event);
                continue;
            }
            auto& [first, target] = firstNotes[channelOf(copy)];
            // The comparison is strict, so among notes at the same time the one found first is
            // kept. A new entry starts out with null pointers.
            if (first == nullptr || copy.time < first->time) {
                first = &copy;
                target = targets[index];
            }
        }
    }

    std::vector<ChannelEntrance> entrances;
    for (const auto& [channel, note] : firstNotes) {
        const auto& [first, target] = note;
        // This may already create the instrument. It is remembered in the sounds, so PasteTrack
        // gets the same one for these notes later.
        CMidiInstrument* player = MapInstrument(*first, *target, sounds);
        if (player == nullptr || sounds.settledChannels.count(GetOutputOf(*player)) != 0)
            continue;
        const int copiedProgram = first->instrument->settings.program;
        const auto stateIn = [&, own = channel](const ChannelStates& states) {
            const auto found = states.find(own);
            ChannelState state = found == states.end() ? ChannelState() : found->second;
            if (!sounds.areForeign && player->GetProgram() != copiedProgram && state.GetProgram() == copiedProgram)
                state.SetProgram(player->GetProgram()); // chosen since the copy
            return state;
        };
        entrances.push_back(
            {std::min(first->time, 0), target, player, stateIn(statesBefore), stateIn(earlyStates), openings[channel]});
    }
    return entrances;
}

/// The staff of a new track in a score is for who has played the notes. In a MIDI file they bring their sound
/// themselves.
CMidiTrack* MidiClipboard::CreateTrack(CMidiPart& part, const std::optional<CopiedPlayer>& player)
{
    CEditTransaction& transaction = part.GetMidi().GetEditTransaction();
    CMidiTrack* track = InsertMidiTrackOp(transaction, part, part.GetTrackCount(), {});
    if (CStaff* staff = track->GetStaff(); staff != nullptr && player) {
        GiveStaffToPlayer(transaction, *staff, *player);
        // Giving the staff to a player can make the model follow the score, so the track is
        // fetched again from the staff instead of using the old pointer.
        part.GetMidi().FlushChanges();
        track = static_cast<CMidiTrack*>(staff->GetPartner());
    }
    return track;
}

/// Returns the target of each copied track; null for one that has none. The special track is a target only when the
/// clipboard has something for it, so that pasting notes replaces no tempos. Silence needs no new track.
std::vector<CMidiTrack*> MidiClipboard::MapTracks(CMidiPart& part, const PasteOptions& options) const
{
    // Targets and copied tracks share their indices, so an entry is added for each copied track,
    // if only a null one.
    std::vector<CMidiTrack*> targets = {tracks.front().isChosen ? &part.GetFirstTrack() : nullptr};
    while (targets.size() < tracks.size()) {
        const CopiedTrack& copied = tracks[targets.size()];
        const bool needsTarget = options.createTracks ? !copied.events.empty() : copied.isChosen;
        // If all go to one track, the first normal one settles the target, and the rest use it
        // again. Otherwise the tracks keep their distance: with a track index of 3, the first two
        // normal ones go to tracks 3 and 4.
        if (!needsTarget && !options.allToOneTrack)
            targets.push_back(nullptr);
        else if (options.allToOneTrack && targets.size() > 1)
            targets.push_back(targets.back());
        else if (options.createTracks)
            targets.push_back(CreateTrack(part, copied.player));
        else
            targets.push_back(part.GetTrack(options.trackIndex + static_cast<int>(targets.size()) - 1));
    }
    return targets;
}

/// What is pasted into its own tracks again is played as they are now. New tracks and other files get the sound with
/// the notes, on a channel of its own while there is one.
CMidiInstrument* MidiClipboard::MapInstrument(const CopiedEvent& copied, CMidiTrack& target, PastedSounds& sounds)
{
    if (!copied.instrument)
        return nullptr;
    CMidi& midi = target.GetMidi();
    if (midi.GetScore() != nullptr) {
        CStaff* staff = target.GetStaff();
        // In a score the staff decides who plays. A note without a valid voice gets the first one.
        return staff == nullptr ? nullptr : &staff->GetVoiceInstrument(std::max(copied.instrument->voice, 0));
    }
    const CMidiInstrumentList& list = midi.GetInstrumentList();
    MidiInstrumentSettings settings = copied.instrument->settings;
    // This is a reference into the map, so whatever is assigned below is remembered. Later events
    // with the same copied channel and program get the same instrument.
    CMidiInstrument*& pasted = sounds.instruments[{settings.channel, settings.program}];
    if (pasted != nullptr)
        return pasted;
    pasted = list.FindByChannel(settings.channel, settings.program);
    // A channel on which other notes stay can be shared only if the copied music uses a single
    // program on it.
    const bool canShare = pasted != nullptr && (sounds.settledChannels.count(GetOutputOf(*pasted)) == 0 ||
                                                sounds.programs[settings.channel].size() < 2);
    const bool soundsSame = canShare && pasted->GetProgram() == settings.program && !sounds.inNewTracks;
    if (sounds.areForeign && !settings.drum) {
        // Each copied channel is given its place once per paste, and its other programs follow to
        // the same one.
        const auto [known, isFirst] = sounds.channels.try_emplace(settings.channel, settings.channel);
        if (isFirst && !soundsSame) {
            std::set<int> given; // Nothing plays on these yet.
            // The entry that was just added still holds the copied channel, and a negative one
            // found no place. Neither is taken yet, so the drum channel goes in instead, which is
            // not to be given away anyway.
            for (const auto& [from, to] : sounds.channels)
                given.insert(from == known->first || to < 0 ? DrumChannel : to);
            known->second = list.FindFreeChannel(settings.channel, given);
        }
        // If no channel is free, the copied one is kept. The existing instrument is also kept if
        // it sounds the same and the channel does not change.
        if (known->second >= 0 && (!soundsSame || known->second != settings.channel)) {
            settings.channel = known->second;
            pasted = nullptr;
        }
    }
    if (pasted == nullptr)
        pasted = &InsertMidiInstrumentOp(midi.GetEditTransaction(), settings);
    return pasted;
}

void MidiClipboard::PasteTrack(const CopiedTrack& copied, CMidiTrack& target, int32_t time, PastedSounds& sounds)
{
    CEditTransaction& transaction = target.GetMidi().GetEditTransaction();
    const bool isScore = target.GetMidi().GetScore() != nullptr;
    for (const CopiedEvent& copy : copied.events) {
        // A staff has its own name and instruments, and only a staff has notes and words.
        const bool staysOutOfScore =
            copy.event->GetKind() == status::ProgramChange || copy.event->IsMeta(meta::TrackName) ||
            copy.event->IsMeta(meta::InstrumentName) ||
            ((copy.event->IsChannelEvent() || copy.event->IsMeta(meta::Lyric)) && target.GetStaff() == nullptr);
        const bool wouldRename = copy.event->IsMeta(meta::TrackName) &&
                                 (!target.GetName().IsEmpty() ||
                                  HasTrackCalled(target.GetPart(), static_cast<const CMidiMetaText&>(*copy.event)));
        // In the middle of the music, system messages such as a reset would take the sounds of all channels.
        const bool wouldReset = holdsBars && time > 0 && copy.event->GetKind() == status::SysEx;
        if (copy.event->IsMeta(meta::TimeSignature) || wouldRename || wouldReset || (isScore && staysOutOfScore))
            continue;
        // The offset may be negative, but not so far that the event would lie before the piece:
        // with a paste at 4 and a copied time of -10, it becomes -4.
        const int32_t offset = std::max(ToTicksOf(target.GetMidi(), copy.time), -time); // early notes lie before
        CMidiMeasure* measure = target.FindMeasureAt(transaction, time + offset);
        if (measure == nullptr)
            return;
        // The clipboard keeps its own event unchanged, as it may be pasted again, with other times
        // and sounds.
        const std::unique_ptr<CMidiTrackEvent> model = copy.event->CopyValues();
        if (model->GetKind() == status::ProgramChange)
            static_cast<CMidiProgramChange&>(*model).SetFollowsInstrument(false); // it brings its own program
        if (CMidiNote* note = AsNote(model.get()); note != nullptr && note->GetDuration() > 0) {
            // The end is scaled, not the length, so that notes that touch still do after rounding.
            // From a division of 480 to 96, a note at 2 with 241 ticks ends at 49, just where the
            // next one at 243 begins; the length by itself would give 48. At least one tick is
            // left.
            const int32_t ticks = std::max(ToTicksOf(target.GetMidi(), copy.time + note->GetDuration()) - offset, 1);
            note->SetDurations(ticks, ticks);
        }
        if (CMidiNote* note = AsNote(model.get()); note != nullptr && isScore)
            note->SetVelocities(copy.writtenVelocity, copy.writtenVelocity, false);
        CMidiInstrument* player = MapInstrument(copy, target, sounds);
        // A control would change the sound of the notes that stay on this channel, so it is left
        // out. Notes are pasted all the same.
        if (sounds.areGuests && player != nullptr && AsNote(model.get()) == nullptr &&
            sounds.settledChannels.count(GetOutputOf(*player)) != 0)
            continue;
        // The sum of pitch and transposition stays the same: pitch 62 with a transposition of -2
        // becomes 60 for a player with none. The pitch of a drum selects its sound and must not be
        // shifted.
        if (CMidiNote* note = AsNote(model.get()); note != nullptr && isScore && player != nullptr && copy.instrument &&
                                                   !player->IsDrum() && !copy.instrument->settings.drum)
            note->SetPitch(note->GetPitch() + copy.instrument->transposition - player->GetTranspose());
        model->SetInstrument(player);
        model->CopyToMeasure(transaction, *measure, time + offset - measure->GetSystem().GetStartTime());
        touched.push_back(MidiIdPath::To(*measure)); // an event without length may lie behind the last barline
    }
}

void MidiClipboard::OpenWithTempo(const CMidiPart& part, int32_t time) const
{
    bool changesTempo = false;
    for (const CopiedEvent& copy : tracks.front().events) {
        if (!copy.event->IsMeta(meta::Tempo))
            continue;
        // Bars with a tempo on their first barline bring their own start and need no other.
        if (copy.time <= 0)
            return;
        changesTempo = true;
    }
    const CMidiSystem& system = *part.FindSystemAt(time);
    // Only bars that change the tempo further in need this. Without it, their beginning would be
    // played at whatever tempo is in force in the target. Bars without a tempo follow the target
    // throughout.
    if (changesTempo && GetTempoAt(part, time) != tempoBefore)
        CMidiTempo::InsertWithUndo(part.GetMidi().GetEditTransaction(), system.GetFirstMeasure(),
                                   time - system.GetStartTime(), tempoBefore);
}

// Touched measures

void MidiClipboard::Touch(const CMidiTrack& track, int32_t start, int32_t end)
{
    // There has to be a measure at the start. It is added in any case, even for a span without
    // length; the following ones are added as long as they begin before the end.
    const CMidiMeasure* measure = track.GetMeasureInSystem(start);
    do {
        touched.push_back(MidiIdPath::To(*measure));
        measure = measure->GetNext();
    } while (measure != nullptr && measure->GetSystem().GetStartTime() < end);
}

std::vector<CMidiMeasure*> MidiClipboard::GetTouchedMeasures(const CMidi& midi) const
{
    std::vector<CMidiMeasure*> measures;
    for (const MidiIdPath& path : touched) {
        // A path to a measure that no longer exists leads nowhere and is left out.
        if (CMidiMeasure* measure = path.FindMeasure(midi))
            measures.push_back(measure);
    }
    const auto placeOf = [](const CMidiMeasure* measure) {
        return std::pair(measure->GetSystem().GetIndex(), measure->GetTrack().GetIndex());
    };
    // The order is by system and then by track. It also brings duplicates together, which the next
    // step needs to remove them: a measure is added anew for each event that touches it.
    std::sort(measures.begin(), measures.end(), [&](const auto* a, const auto* b) { return placeOf(a) < placeOf(b); });
    measures.erase(std::unique(measures.begin(), measures.end()), measures.end());
    return measures;
}

} // namespace vx

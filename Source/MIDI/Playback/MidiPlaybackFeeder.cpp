/*
 * Turns a session's model into timed sequencer messages and follows them until they have been
 * sent. Open makes the iterator, Prepare queues the state in force at the start, and Refill goes
 * on from there. A queued message enters waiting and inFlight under one serial number, and
 * PutWaiting moves it into the circular buffer as room allows. OnEventTaken gets the number back
 * as a cookie and passes the news on. Notes that are struck but not yet ended stay in sounding,
 * from which their ends are queued. Scrubbing bypasses inFlight: FillWindow puts its events
 * straight into waiting.
 */
#include "MIDI/Playback/MidiPlaybackFeeder.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/JumpControls.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "MIDI/Playback/PlayHints.h"
#include "Score/PlayOrder.h"
#include "Score/ScoreDocument.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace vx {

namespace {

constexpr uint32_t BufferCapacity = 4096;
// Sounds nothing. It is queued where only the time or the report counts, as in place of a note end
// that must not be sent.
constexpr uint32_t Marker = 0;

/// Port, status and first data byte: the key of a note, or the number of a controller.
uint32_t TargetOf(uint32_t message) { return message & 0xFF00FFFF; }

bool IsTempo(uint32_t message) { return message >> 24 == sequencer::SetTempo; }

/// Equal for messages that overrule each other. 0 for those that leave nothing behind.
uint32_t SettingOf(uint32_t message)
{
    // Only the command byte counts, so two tempos with different operands have the same key, and
    // the later one overrules the earlier.
    if (sequencer::IsCommand(message))
        return message & 0xFF000000;
    switch (MessageKind(message)) {
    case status::ControlChange:
        // The numbers from AllSoundOff up are momentary orders, not values that stay in force, so
        // they get 0.
        return FirstData(message) < controller::AllSoundOff ? TargetOf(message) : 0;
    case status::ProgramChange:
    case status::PitchBend:
        // A channel has one program and one bend, so the data bytes are left out of the key.
        return message & 0xFF0000FF;
    default:
        return 0;
    }
}

/// To the end of its ties.
int32_t LengthFrom(const CMidiNote& note)
{
    // A note at 480 that is tied to a last one at 960 with a duration of 240 gives 960 + 240 - 480
    // = 720. The result is never negative.
    const CMidiNote& last = note.GetLastTiedNote();
    return std::max(last.GetAbsoluteTime() + last.GetDuration() - note.GetAbsoluteTime(), 0);
}

/// The note in which a sounding one goes on when the music jumps from one bar to another; null for none.
const CMidiNote* FindHeldNote(const CMidiNote& sounding, const CMidiSystem& left, const CMidiSystem& entered)
{
    const std::vector<CMidiNote*> notes = entered.GetTrackMeasure(*sounding.GetTrack())->GetSounding().CollectNotes();
    // The sounding note may have been struck several bars ago. So its ties are followed to the
    // note that stands in the bar being left, and only from there may the tie reach a note at the
    // very start of the entered bar.
    for (const CMidiNote* last = &sounding; last != nullptr; last = last->GetNextTiedNote()) {
        const auto goesOn = [&](const CMidiNote* next) {
            return next->GetTimeOffset() == 0 && last->IsTiedOverJumpTo(*next);
        };
        const auto next = std::find_if(notes.begin(), notes.end(), goesOn);
        if (&last->GetMeasure()->GetSystem() == &left && next != notes.end())
            return *next;
    }
    return nullptr;
}

} // namespace

const CMidiNote* CMidiPlaybackFeeder::SoundingNote::GetNote() const
{
    // heldAs goes first: behind a jump, the end that the walk will meet belongs to the ties of
    // that note and no longer to those of the struck one.
    return heldAs != nullptr ? heldAs : AsNote(reference.event);
}

CMidiPlaybackFeeder::CMidiPlaybackFeeder(CMidiPlaybackSession& session)
    : session(session), buffer(AllocCircularBuffer16(BufferCapacity))
{}

CMidiPlaybackFeeder::~CMidiPlaybackFeeder() { FreeCircularBuffer16(buffer); }

// Starting and stopping

void CMidiPlaybackFeeder::Reset()
{
    // lastSerial runs on across a reset. A late report on an old message thus carries a number
    // below all new ones, and takes nothing from the new list. highlighted is kept too, because
    // the views show those notes until ClearHighlights tells them.
    ClearCircularBuffer16(buffer);
    CBufSetDir16(buffer, 1);
    iterator.reset();
    finished = false;
    loopState.reset();
    waiting.clear();
    inFlight.clear();
    sounding.clear();
}

void CMidiPlaybackFeeder::Open()
{
    Reset();
    iterator = std::make_unique<CMidiFlatIterator>(true, session.GetMidi(), !session.IsScrubbing());
}

void CMidiPlaybackFeeder::Prepare()
{
    const int32_t start = session.GetPlayPosition();
    // Here only the iterator is placed. The window is filled later, by ScrubTo or Refill.
    if (session.IsScrubbing()) {
        scrubPosition = start;
        return StartAt(start);
    }
    Queue(start, Marker);
    for (const uint32_t message : CollectStateAt(start))
        Queue(start, message);
    // CollectStateAt has moved the iterator, so it is placed anew here, after the state has been
    // queued. The state must stand before the first notes, or they would sound with the wrong
    // program or volume.
    BeginAt(start);
    FillForward();
}

void CMidiPlaybackFeeder::StartAt(int32_t time)
{
    // Seek only sets the place; Next then steps onto the first thing there.
    iterator->Seek(ValueMode::Current, time);
    iterator->Next();
}

void CMidiPlaybackFeeder::BeginAt(int32_t time)
{
    const CMidi& midi = session.GetMidi();
    // In a file without a score, a note meant for the barline may stand a little before it. The
    // walk begins one division early, at 1440 for a start at 1920 and a division of 480. A note at
    // 1910 that does not count as meant before 1920 is struck at 1920.
    if (midi.GetScore() == nullptr && time > 0) {
        for (StartAt(std::max(time - midi.GetDivision(), 0)); iterator->GetCurrentTime() < time; iterator->Next()) {
            const MidiEventRef reference = iterator->GetReference();
            if (AsNote(reference.event) != nullptr && IsPlayed(reference) && !reference.event->IsMeantBefore(time))
                QueueEvent(reference, time);
        }
    }
    StartAt(time);
}

/// The tempo, metre, programs and controllers that the music before a time leaves in force, in their order.
std::vector<uint32_t> CMidiPlaybackFeeder::CollectStateAt(int32_t time)
{
    // The first tempo leads the list, so the state holds a tempo even when no tempo event comes
    // before the time.
    std::vector<uint32_t> messages = {sequencer::Command(sequencer::SetTempo, session.GetFirstTempo())};
    // The end of a fermata or a pedal may stand on the barline, in the bar that is over there.
    const auto isInBarBefore = [&] {
        const CMidiTrackIterator& current = *iterator->GetCurrent();
        return current.GetPlayOrder() != nullptr && current.GetPlayIndex() < current.GetPlayOrder()->IndexAtTime(time);
    };
    // Walks from the very beginning through repeats and jumps, as playing would, because what is
    // in force depends on the way taken. It moves the iterator, so a caller must place it again.
    for (StartAt(0); !iterator->IsAtEnd() && iterator->GetCurrentTime() <= time; iterator->Next()) {
        const MidiEventRef reference = iterator->GetReference();
        if (reference.IsJump()) {
            for (const CMidiTrackEvent* change : FindSettingsBehindJump())
                messages.push_back(change->GetMessage(1));
            const std::vector<uint32_t> controls = FindControlsBehindJump();
            messages.insert(messages.end(), controls.begin(), controls.end());
        }
        // A jump has no event, which must be ruled out before IsPlayed looks at it. Notes leave no
        // state. What stands exactly at the time is left to the walk that starts there, except for
        // events of the bar before, which that walk would miss.
        if (reference.event == nullptr || reference.event->GetKind() <= status::NoteOn || !IsPlayed(reference) ||
            (iterator->GetCurrentTime() == time && !isInBarBefore()))
            continue;
        for (int message = 1; message <= reference.event->GetMessageCount(); ++message)
            messages.push_back(reference.event->GetMessage(message));
    }
    // Only the last message of each setting is kept, at its own place in the order. Volume 100,
    // program 5, volume 80 becomes program 5, volume 80.
    std::unordered_map<uint32_t, size_t> last;
    for (size_t index = 0; index < messages.size(); ++index)
        last[SettingOf(messages[index])] = index;
    std::vector<uint32_t> state;
    for (size_t index = 0; index < messages.size(); ++index) {
        if (const uint32_t setting = SettingOf(messages[index]); setting != 0 && last[setting] == index)
            state.push_back(messages[index]);
    }
    return state;
}

// Filling

bool CMidiPlaybackFeeder::Refill()
{
    // There is no iterator after Reset, and so nothing to fill from.
    if (iterator == nullptr)
        return false;
    if (session.IsScrubbing())
        return FillWindow();
    FillForward();
    // An empty buffer is not yet the end: there is more as long as a queued message has not been
    // reported as taken.
    return !inFlight.empty();
}

void CMidiPlaybackFeeder::FillForward()
{
    // PutWaiting comes first in the condition, so the walk takes a step only when all before it
    // has found room, and what the last step queued is still put after finished has been set.
    while (PutWaiting() && !finished)
        QueueNext();
}

bool CMidiPlaybackFeeder::PutWaiting()
{
    // An event leaves the queue only once the buffer has taken it. When the buffer is full it
    // stays in front, and the order is kept.
    while (!waiting.empty() && PutEvent16(buffer, waiting.front()))
        waiting.pop_front();
    return waiting.empty();
}

void CMidiPlaybackFeeder::Queue(int32_t time, uint32_t message, const MidiEventRef& reference)
{
    // Both lists grow together and the serial numbers rise, so that a single cookie can answer for
    // all messages up to its own.
    inFlight.push_back({++lastSerial, reference, message});
    waiting.push_back({time, message, Marker, lastSerial, 0});
}

void CMidiPlaybackFeeder::QueueNext()
{
    // The end is exclusive: an event at endTime is no longer played. When the events run out
    // sooner, the music still lasts until endTime, so a closing rest is kept.
    const int32_t time = iterator->GetCurrentTime();
    if (iterator->IsAtEnd() || time >= session.endTime)
        return QueueEnd(session.endTime);

    // The walk has missed the ends of these: an edit has moved them, or a repeated measure leads past them.
    EndNotes(time, [&](const SoundingNote& note) { return note.end < time; });

    const MidiEventRef reference = iterator->GetReference();
    if (reference.IsJump()) {
        const int part = reference.measure->GetTrack().GetPart().GetIndex();
        // This must come first. It sets heldAs anew, by which the next line tells the notes that
        // go on from those that are cut off here. Only the part that jumps is concerned.
        HoldOverJump(reference.measure->GetSystem(), time);
        EndNotes(time, [&](const SoundingNote& note) { return note.part == part && note.heldAs == nullptr; });
        for (CMidiTrackEvent* change : FindSettingsBehindJump())
            QueueEvent({nullptr, change, 1}, time);
        for (const uint32_t message : FindControlsBehindJump())
            Queue(time, message);
    }
    else if (IsPlayed(reference) && !IsMeantBehindEnd(*reference.event)) {
        QueueEvent(reference, time);
    }
    // The iterator may move on only now, since the calls above read the jump on which it stands.
    iterator->Next();
}

/// The tempo, and the programs of all tracks of the part in which the walk has come to a jump.
std::vector<CMidiTrackEvent*> CMidiPlaybackFeeder::FindSettingsBehindJump() const
{
    // Valid only while the iterator stands on a jump: the preceding system is the bar just left,
    // and the reference names the one entered.
    const CMidiSystem& left = *iterator->GetCurrent()->GetPrecedingSystem();
    const CMidiSystem& entered = iterator->GetReference().measure->GetSystem();
    std::vector<CMidiTrackEvent*> changes;
    if (CMidiTempo* tempo = session.GetMidi().FindTempoBehindJump(left, entered))
        changes.push_back(tempo);
    for (const auto& track : entered.GetPart().GetTracks()) {
        const std::vector<CMidiProgramChange*> ofTrack = track->FindProgramsBehindJump(left, entered);
        changes.insert(changes.end(), ofTrack.begin(), ofTrack.end());
    }
    return changes;
}

std::vector<uint32_t> CMidiPlaybackFeeder::FindControlsBehindJump() const
{
    const CMidiSystem& left = *iterator->GetCurrent()->GetPrecedingSystem();
    const CMidiSystem& entered = iterator->GetReference().measure->GetSystem();
    std::vector<uint32_t> messages;
    for (const auto& track : entered.GetPart().GetTracks()) {
        // Only the messages are handed on. They are queued without a reference, so nobody is told
        // when they are taken.
        for (const auto& event : MakeControlsBehindJump(*track, left, entered))
            messages.push_back(event->GetMessage(1));
    }
    return messages;
}

bool CMidiPlaybackFeeder::IsPlayed(const MidiEventRef& reference) const
{
    // The reference must have an event; callers rule out jumps first.
    CMidiTrackEvent& event = *reference.event;
    // Tempo events count only in the first track.
    if (event.IsMeta(meta::Tempo) && event.GetTrack() != session.GetMidi().GetFirstTrack())
        return false;
    const CMidiNote* note = AsNote(&event);
    return event.CanEdit(ValueMode::Current) && (note == nullptr || !IsHeldOver(*note));
}

/// A range ends before the notes of the next bar, also where they are struck a little early.
bool CMidiPlaybackFeeder::IsMeantBehindEnd(const CMidiTrackEvent& event) const
{
    const CMidi& midi = session.GetMidi();
    // The counterpart of BeginAt. With a range that ends at 1920, a note at 1910 that is meant for
    // 1920 is left out here, and BeginAt strikes it when a range starts there. In a loop it would
    // otherwise sound just before the jump back.
    return midi.GetScore() == nullptr && !midi.playRange.wholePiece && event.GetKind() == status::NoteOn &&
           !event.IsMeantBefore(session.endTime);
}

/// Finds out which notes go on in the bar that the music jumps to.
void CMidiPlaybackFeeder::HoldOverJump(const CMidiSystem& entered, int32_t time)
{
    const CMidiSystem& left = *iterator->GetCurrent()->GetPrecedingSystem();
    for (SoundingNote& sound : sounding) {
        if (sound.part != entered.GetPart().GetIndex())
            continue;
        const CMidiNote* note = sound.GetNote();
        // Found anew at each jump. A note that was held over an earlier jump gets null when it
        // does not go on over this one, and is then ended by the caller.
        sound.heldAs = note == nullptr ? nullptr : FindHeldNote(*note, left, entered);
        // The end moves with the music: for a jump at 7680 into a held note of 480 ticks, it
        // becomes 8160.
        if (sound.heldAs != nullptr)
            sound.end = time + LengthFrom(*sound.heldAs);
    }
}

/// A tied note is struck anew only when the music comes to it from somewhere else than the note before it.
bool CMidiPlaybackFeeder::IsHeldOver(const CMidiNote& note) const
{
    // This note already sounds, as the continuation of one struck before the jump, and must not be
    // struck a second time.
    if (std::any_of(sounding.begin(), sounding.end(), [&](const SoundingNote& sound) { return sound.heldAs == &note; }))
        return true;
    const CMidiNote* before = note.GetPrevTiedNote();
    if (before == nullptr || before->GetMeasure() == nullptr)
        return false;
    // The tie holds when both notes share a bar, or when the bar played just before is the one the
    // tie comes from. If a repeat leads into the bar from elsewhere, the earlier note has not just
    // sounded, and this one is struck.
    return session.IsScrubbing() || note.IsAddedByMark() || before->GetMeasure() == note.GetMeasure() ||
           &before->GetMeasure()->GetSystem() == iterator->GetCurrent()->GetPrecedingSystem();
}

void CMidiPlaybackFeeder::QueueEvent(const MidiEventRef& reference, int32_t time)
{
    CMidiTrackEvent& event = *reference.event;
    if (event.GetKind() == status::NoteOff) {
        // Notes are matched by the last note of their ties. So the end of a note in the middle of
        // a tie ends nothing, and the end of the last one ends the sound wherever it was struck.
        CMidiNote& last = *AsNote(&static_cast<CMidiDurationEndEvent&>(event).GetStartEvent());
        EndNotes(time, [&](const SoundingNote& sound) {
            const CMidiNote* note = sound.GetNote();
            return note != nullptr && &note->GetLastTiedNote() == &last;
        });
        return;
    }

    // An edit may bring an instrument into use while the music plays.
    if (CMidiInstrument* instrument = event.GetInstrument();
        event.IsChannelEvent() && instrument != nullptr && !instrument->IsRegistered())
        GetMidiOutputManager().RegisterInstrument(*instrument);
    // Only the first message carries the reference, so that an event of several messages is
    // reported once.
    for (int message = 1; message <= event.GetMessageCount(); ++message)
        Queue(time, event.GetMessage(message), message == 1 ? reference : MidiEventRef());

    // The end message is taken down now, because the note may be deleted before its end comes. The
    // end is counted from the time in play, which differs from the note's own time after a repeat.
    if (const CMidiNote* note = AsNote(&event)) {
        sounding.push_back({reference, note->GetLastTiedNote().GetMessage(-1), time + LengthFrom(*note),
                            note->GetTrack()->GetPart().GetIndex()});
    }
}

/// Ends the sounding notes that pass the test, each at its own time unless that is later than the latest.
template <class Test>
void CMidiPlaybackFeeder::EndNotes(int32_t latest, Test test)
{
    // Takes the earliest end each time, since messages must be queued in the order of their times.
    // Ends at 480 and 240 with a latest of 960 are queued as 240, then 480.
    for (;;) {
        auto first = sounding.end();
        for (auto note = sounding.begin(); note != sounding.end(); ++note) {
            if (test(*note) && (first == sounding.end() || note->end < first->end))
                first = note;
        }
        if (first == sounding.end())
            return;
        // Copied and erased first, so that the search below does not compare the note with itself.
        SoundingNote ended = *first;
        sounding.erase(first);

        // Its instrument may have moved to another channel since.
        if (const CMidiNote* note = AsNote(ended.reference.event))
            ended.endMessage = (ended.endMessage & 0x00FFFF00) | note->GetStatus(-1);
        // Another note on the same port, channel and key may last longer, and a note end would
        // silence it too. If they end at 480 and 960, a Marker goes out at 480 and the real end at
        // 960. The Marker still carries the reference, so the first note's highlight goes out on
        // time.
        const bool keyStaysDown = std::any_of(sounding.begin(), sounding.end(), [&](const SoundingNote& other) {
            return TargetOf(other.endMessage) == TargetOf(ended.endMessage) && other.end > ended.end;
        });
        Queue(std::min(ended.end, latest), keyStaysDown ? Marker : ended.endMessage, ended.reference);
    }
}

void CMidiPlaybackFeeder::QueueEnd(int32_t time)
{
    EndNotes(time, [](const SoundingNote&) { return true; });
    const int32_t start = session.startTime;
    // A range without length must not loop: the walk would come back to its end without any time
    // passing.
    finished = !session.loop || start >= time;
    if (finished)
        return;
    // Queued at the old time, as the last thing before the clock goes back. Whatever follows is
    // counted from the start again.
    Queue(time, sequencer::Command(sequencer::Locate, start));
    // A start above MostOperand does not fit into the command, so it is also given as the time of
    // an event of its own.
    if (start > sequencer::MostOperand)
        Queue(start, SequencerEvent::Rebase);
    // Collected once and used for each further pass, because it takes a walk from the beginning of
    // the piece. Reset drops it.
    if (!loopState)
        loopState = CollectStateAt(start);
    for (const uint32_t message : *loopState)
        Queue(start, message);
    BeginAt(start);
}

// Scrubbing

void CMidiPlaybackFeeder::ScrubTo(int32_t time)
{
    // On a turn, what still waits belongs to the old direction. It is cleared before SeekClock,
    // which would play it at once.
    if (const bool forward = time > scrubPosition; time != scrubPosition && forward != iterator->IsForward()) {
        waiting.clear();
        ClearCircularBuffer16(buffer);
        GetMidiPlayback().SeekClock(scrubPosition);
        CBufSetDir16(buffer, forward ? 1 : -1);
        iterator->SetDirection(forward);
        // Going backward from 960 starts at 961, so that the events at 960, which have been
        // played, are met again and taken back first.
        StartAt(forward ? scrubPosition : scrubPosition + 1);
    }
    scrubPosition = time;
    FillWindow();
}

bool CMidiPlaybackFeeder::FillWindow()
{
    const auto isInWindow = [&](int32_t time) {
        return iterator->IsForward() ? time <= scrubPosition : time >= scrubPosition;
    };
    // PutWaiting is tested before the window, so the events of the last step reach the buffer even
    // when the next one lies outside.
    for (; PutWaiting() && iterator->IsValid() && isInWindow(iterator->GetCurrentTime()); iterator->Next()) {
        const MidiEventRef reference = iterator->GetReference();
        const CMidiTrackEvent* event = reference.event;
        if (event == nullptr || event->GetKind() == status::Meta || !IsPlayed(reference))
            continue;
        // Each event goes in with its message and with the one that undoes it, for moving
        // backward. They get no serial number.
        for (int message = 1; message <= event->GetMessageCount(); ++message)
            waiting.push_back({iterator->GetCurrentTime(), event->GetMessage(message), event->GetMessage(-message)});
    }
    return !IsBufEmpty16(buffer);
}

// What has been sent

// A view that hears of one may stop the music, and so empty the list.
void CMidiPlaybackFeeder::OnEventTaken(uint64_t cookie)
{
    SetPending_WM_TAKENEVENT16(buffer, false);
    // One report may stand for several messages: with 5, 6 and 7 in flight, cookie 6 takes 5 and
    // 6. Each entry is copied and removed before it is applied, so that the list may change
    // meanwhile.
    while (!inFlight.empty() && inFlight.front().serial <= cookie) {
        const InFlight taken = inFlight.front();
        inFlight.pop_front();
        ApplyTakenEvent(taken);
    }
}

void CMidiPlaybackFeeder::ApplyTakenEvent(const InFlight& taken)
{
    // Comes before the look at the event, because a tempo from the collected state has no
    // reference and must still reach the session.
    if (IsTempo(taken.message))
        return session.OnTempoPlayed(taken.message & sequencer::MostOperand);
    CMidiTrackEvent* event = taken.reference.event;
    // Whatever is not a note-on puts the highlight out, including the Marker that stands for a
    // withheld end.
    if (AsNote(event) != nullptr)
        return Highlight(taken.reference, MessageKind(taken.message) == status::NoteOn);

    CMidiInstrument* instrument = event == nullptr ? nullptr : event->GetInstrument();
    // Messages queued without a reference, and those whose event has been deleted, end here.
    if (instrument == nullptr)
        return;
    CMidiOutputManager& output = GetMidiOutputManager();
    if (event->GetKind() == status::ProgramChange)
        output.SetChannelProgram(FirstData(taken.message), *instrument);
    else if (event->Is(status::ControlChange, controller::Volume) && !instrument->IsVolumeSet())
        output.SetChannelVolume(SecondData(taken.message), *instrument);
    else if (event->Is(status::ControlChange, controller::Pan) && !instrument->IsPanSet())
        output.SetChannelPan(SecondData(taken.message), *instrument);
}

void CMidiPlaybackFeeder::Highlight(const MidiEventRef& reference, bool on)
{
    const auto lit = std::find_if(highlighted.begin(), highlighted.end(),
                                  [&](const MidiEventRef& own) { return own.event == reference.event; });
    // A note played twice at once may be in the list twice; each end removes one entry. An end
    // that finds none, as after ClearHighlights, tells the views nothing.
    if (on)
        highlighted.push_back(reference);
    else if (lit != highlighted.end())
        highlighted.erase(lit);
    else
        return;
    CPlayHighlight hint(reference, *AsNote(reference.event), on);
    session.GetMidi().GetDocument().UpdateMidiViews({MidiHint::PlayHighlight, nullptr, nullptr, &hint});
}

void CMidiPlaybackFeeder::ClearHighlights()
{
    // Highlight gets a copy, because it erases the entry and then still uses the reference for its
    // hint.
    while (!highlighted.empty())
        Highlight(MidiEventRef(highlighted.back()), false);
}

// Changes of the model

void CMidiPlaybackFeeder::AddTrack(CMidiTrack& track)
{
    // Without an iterator there is nothing to do; the next Open makes one from the model as it is
    // then.
    if (iterator != nullptr)
        iterator->AddTrack(track);
}

void CMidiPlaybackFeeder::OnTrackRemoved(CMidiTrack& track)
{
    if (iterator != nullptr)
        iterator->RemoveTrack(track);
    if (!inFlight.empty() || !highlighted.empty()) {
        for (CMidiTrackEvent* event : track.CollectEvents())
            OnEventDeleted(*event);
    }
}

void CMidiPlaybackFeeder::OnEventDeleted(CMidiTrackEvent& event)
{
    const auto isIt = [&](const MidiEventRef& reference) { return reference.event == &event; };
    highlighted.erase(std::remove_if(highlighted.begin(), highlighted.end(), isIt), highlighted.end());
    // The entry stays and only its reference is emptied. Its message is still in the buffer, and
    // its serial number must be counted when it is taken.
    for (InFlight& entry : inFlight) {
        if (isIt(entry.reference))
            entry.reference = {};
    }
    // The note stays in the list as well: endMessage is enough to release the key when its end
    // comes.
    for (SoundingNote& note : sounding) {
        if (isIt(note.reference))
            note.reference = {};
        if (note.heldAs == &event)
            note.heldAs = nullptr;
    }
    if (iterator != nullptr)
        iterator->EventRemoved(event);
}

} // namespace vx

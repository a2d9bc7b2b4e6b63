/*
 * Keeps the range, position and tempo of one model's playback, and translates between model time
 * and play time, in which repeated bars count each time they are played. A start goes through
 * PrepareStart, which opens the feeder, reads the range, sends the timing and fills the buffer;
 * the sequencer's reports then move the position and refill the buffer. Finish lets go of the
 * buffer and shows the stop, unless unshownStop marks it as one to be shown later. When the music
 * ends, PreparePlayRange stops it and rewinds.
 */
#include "MIDI/Playback/MidiPlaybackSession.h"

#include "Framework/Threads/GuiTasks.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "MIDI/Playback/MidiPlaybackFeeder.h"
#include "MIDI/Playback/PlayHints.h"
#include "MIDI/Timer/Timer16.h"
#include "Score/PlayOrder.h"
#include "Score/ScoreDocument.h"

#include <algorithm>

namespace vx {

CMidiPlaybackSession::CMidiPlaybackSession(CMidi& midi)
    : midi(midi), feeder(std::make_unique<CMidiPlaybackFeeder>(*this))
{
    // The order matters: the range gives startTime, the position is derived from that, and the
    // tempo is looked up at the position.
    ReadRange();
    SetPositions(startTime);
    tempo = FindTempoAtPosition();
}

CMidiPlaybackSession::~CMidiPlaybackSession()
{
    // While this is set, Finish does not call ShowStop. Replacing it also lets go of the pointer
    // that a task posted by StopForEdit watches, so that task will do nothing.
    unshownStop = std::make_shared<CMidiPlaybackSession*>(this); // there is nobody left to show it to
    if (CMidiPlayback* playback = FindMidiPlayback(); playback != nullptr && playback->GetSession() == this)
        playback->SetSession(nullptr);
}

bool CMidiPlaybackSession::IsPlaying() const
{
    // Asks with FindMidiPlayback, so that the mere question does not create the player.
    const CMidiPlayback* playback = FindMidiPlayback();
    return playback != nullptr && playback->GetSession() == this && playback->IsPlaying();
}

void CMidiPlaybackSession::Tell(MidiHint::Code code) const { midi.GetDocument().UpdateMidiViews({code}); }

// The two kinds of ticks

std::shared_ptr<const PlayOrder> CMidiPlaybackSession::GetPlayOrder(int partIndex) const
{
    const CMidiPart* part = midi.GetPart(partIndex);
    if (part == nullptr || scrubbing)
        return nullptr;
    // Once the feeder is open, its own order is used, so that positions and the walk count the
    // same bars even if an edit changes the order meanwhile. Otherwise the order is made afresh.
    // An empty order counts as none, and scrubbing has none.
    const CMidiFlatIterator* iterator = feeder->GetIterator();
    std::shared_ptr<const PlayOrder> order =
        iterator != nullptr ? iterator->GetPlayOrder(*part) : part->CreatePlayOrder();
    return order == nullptr || order->IsEmpty() ? nullptr : order;
}

int32_t CMidiPlaybackSession::GetPartLength(int partIndex) const
{
    const auto order = GetPlayOrder(partIndex);
    // The part must exist: without an order it is asked for its end without a check.
    return order != nullptr ? order->TotalTicks() : midi.GetPart(partIndex)->GetEndTime();
}

// A time in a bar that is not played stands for the start of the nearest bar that is, or for its end.
int32_t CMidiPlaybackSession::MapTimeToPlayOrder(int partIndex, int32_t time) const
{
    const auto order = GetPlayOrder(partIndex);
    if (time < 0 || order == nullptr)
        return std::max(time, 0);
    const CMidiSystem* wanted = midi.GetPart(partIndex)->FindSystemAt(time);
    if (wanted == nullptr || wanted->GetScoreSystem() == nullptr)
        return 0;
    // With bars of 1920 ticks and the first one repeated, time 2000 lies in the second bar, which
    // is played third: 3840 ticks before it and 80 within give 3920. The clamp serves a bar that
    // stands in for one not played: an earlier time gives its start, a later one its end.
    const int index = order->IndexOfBar(*wanted->GetScoreSystem(), true, true);
    const CMidiSystem* played = order->MidiSystemAt(index);
    if (played == nullptr)
        return 0;
    return order->TicksBefore(index) + std::clamp(time - played->GetStartTime(), 0, played->GetDuration());
}

int32_t CMidiPlaybackSession::MapPlayOrderToTime(int partIndex, int32_t playTime) const
{
    const auto order = GetPlayOrder(partIndex);
    if (order == nullptr)
        return playTime;
    // The way back: 3920 is in the third bar played, so 3920 - 3840 + 1920 = 2000. With a repeat
    // it is not one to one: play times 80 and 2000 both give 80.
    const int index = order->IndexAtTime(playTime);
    const CMidiSystem* played = order->MidiSystemAt(index);
    return played == nullptr ? 0 : playTime - order->TicksBefore(index) + played->GetStartTime();
}

// The range and the position

void CMidiPlaybackSession::ReadRange()
{
    rangeStart = std::max(midi.GetPlayRangeStart(), 0);
    startTime = midi.playRange.wholePiece ? 0 : MapTimeToPlayOrder(0, rangeStart);
    endTime = 0;
    // The longest part decides. This end stays in force for the whole piece and for selected
    // measures, and limits the fallback below.
    for (int part = 0; part < midi.GetPartCount(); ++part)
        endTime = std::max(endTime, GetPartLength(part));
    if (midi.playRange.wholePiece)
        return;

    const int32_t rangeEnd = midi.GetPlayRangeEnd();
    // When no bar of the range is played, everything that is played is taken from its beginning,
    // rather than nothing.
    if (PlaysSelection() || !HasBarsInRange(rangeEnd)) {
        rangeStart = startTime = 0;
        return;
    }
    if (FindWholeRange(rangeEnd))
        return;
    // Where the bar behind the range is played before it, as after a jump, the range ends with its own last bar.
    const int32_t behind = MapTimeToPlayOrder(0, rangeEnd);
    // Mapping the last tick inside the range and adding one finds the end of its own last bar.
    // With rangeEnd 3840, tick 3839 is mapped, not the start of the bar behind.
    endTime = behind > startTime ? behind : std::min(MapTimeToPlayOrder(0, rangeEnd - 1) + 1, endTime);
}

/// Selected measures are played alone, wherever the range lies.
bool CMidiPlaybackSession::PlaysSelection() const
{
    const CMidiPart* part = midi.GetPart(0);
    return !scrubbing && part != nullptr && part->HasSelectedMeasures();
}

/// Without an order of its own, the music is played as it stands.
bool CMidiPlaybackSession::HasBarsInRange(int32_t rangeEnd) const
{
    const auto order = GetPlayOrder(0);
    bool hasAny = order == nullptr;
    for (int index = 0; !hasAny && index < order->GetCount(); ++index) {
        const CMidiSystem* bar = order->MidiSystemAt(index);
        hasAny =
            bar != nullptr && bar->GetStartTime() < rangeEnd && bar->GetStartTime() + bar->GetDuration() > rangeStart;
    }
    return hasAny;
}

/// Where a repeat or a jump leads out of the range, the start may be played several times before its end follows.
bool CMidiPlaybackSession::FindWholeRange(int32_t rangeEnd)
{
    const auto order = GetPlayOrder(0);
    // Tries each playing of the bar that holds the start, and takes the first from which the end
    // is reached. Take bars of 1920 ticks, a range from 1920 to 5760, and the order 1 2 1 2 3.
    // From the first bar 2 the music returns to bar 1, outside the range. From the second, bar 3
    // follows, so startTime is 5760 and endTime 9600.
    for (int index = 0; order != nullptr && index < order->GetCount(); ++index) {
        const CMidiSystem* first = order->MidiSystemAt(index);
        // A missing bar gives -1, which ends the test below before the bar is asked for its
        // duration.
        const int32_t within = first == nullptr ? -1 : rangeStart - first->GetStartTime();
        if (within < 0 || within >= first->GetDuration())
            continue;
        if (const int32_t end = FindEndWithinRange(index, rangeEnd); end > 0) {
            startTime = order->TicksBefore(index) + within;
            endTime = end;
            return true;
        }
    }
    return false;
}

int32_t CMidiPlaybackSession::FindEndWithinRange(int firstIndex, int32_t rangeEnd) const
{
    const auto order = GetPlayOrder(0);
    int32_t end = 0;
    // Goes on after the end has been reached, so a repeat that stays within the range is played in
    // full and moves the end back. The result is 0 when the music leaves the range before reaching
    // its end.
    for (int index = firstIndex; index < order->GetCount(); ++index) {
        const CMidiSystem* bar = order->MidiSystemAt(index);
        if (bar == nullptr || (index > firstIndex && bar->GetStartTime() < rangeStart) ||
            bar->GetStartTime() >= rangeEnd)
            break;
        if (bar->GetStartTime() + bar->GetDuration() >= rangeEnd)
            end = order->TicksBefore(index + 1);
    }
    return end;
}

void CMidiPlaybackSession::PreparePlayRange()
{
    if (IsPlaying())
        GetMidiPlayback().Stop();
    // A stop for an edit may still be unshown. It is shown before the positions change, so that
    // the views see where the music stopped.
    if (unshownStop != nullptr)
        ShowStop();
    ReadRange();
    SetPositions(startTime);
    // rewound lets the next start begin at the startTime read then, not at the position of today.
    prepared = rewound = true;
    if (!userTempo)
        tempo = FindTempoAtPosition();
    Tell(MidiHint::PlayStateChanged);
}

void CMidiPlaybackSession::SetPositions(int32_t playTime)
{
    playPosition = std::max(playTime, 0);
    partPositions.resize(midi.GetPartCount());
    for (int part = 0; part < midi.GetPartCount(); ++part) {
        // Parts may differ in length. One that is over is marked as ended, while the others go on
        // in their own play orders.
        const bool hasEnded = !scrubbing && playPosition > GetPartLength(part);
        partPositions[part] = hasEnded ? CPlayTimeHint::PartEnded : MapPlayOrderToTime(part, playPosition);
    }
    position = MapPlayOrderToTime(0, playPosition);
}

const CMidiSystem* CMidiPlaybackSession::GetCurrentSystem() const
{
    return midi.GetPartCount() == 0 ? nullptr : midi.GetPart(0)->FindSystemAt(position);
}

void CMidiPlaybackSession::Seek(int32_t time)
{
    // The range is left alone while the music plays, because the feeder walks towards its endTime.
    if (!IsPlaying())
        ReadRange();
    SetPosition(MapTimeToPlayOrder(0, std::max(time, rangeStart)));
}

void CMidiPlaybackSession::SetPosition(int32_t playTime)
{
    // Remembered first, since the stop changes the answer. The move itself is made between a stop
    // and a new start, which fills the buffer from the new position.
    const bool wasPlaying = IsPlaying();
    if (wasPlaying)
        GetMidiPlayback().Stop();
    if (unshownStop != nullptr)
        ShowStop();
    // Otherwise PrepareStart would go back to the start of the range and lose the new position.
    rewound = false;
    SetPositions(playTime);
    ShowPosition();
    if (wasPlaying)
        GetMidiPlayback().Play();
}

void CMidiPlaybackSession::SkipMeasures(int count)
{
    const CMidiPart* part = midi.GetPart(0);
    if (part == nullptr || part->GetSystemCount() == 0)
        return;
    const auto order = GetPlayOrder(0);
    // With a play order this is a place in the order, so a repeated bar counts each time and a
    // skip can go from its first playing to its second.
    const int from = order != nullptr ? order->IndexAtTime(playPosition) : part->FindSystemAt(playPosition)->GetIndex();
    const int last = (order != nullptr ? order->GetCount() : part->GetSystemCount()) - 1;
    if (const int to = std::clamp(from + count, 0, last); to != from)
        SetPosition(order != nullptr ? order->TicksBefore(to) : part->GetSystem(to)->GetStartTime());
}

void CMidiPlaybackSession::ShowPosition(bool goesOn)
{
    CPlayTimeHint hint(midi);
    hint.partPositions = partPositions;
    hint.playPosition = playPosition;
    hint.playing = goesOn;
    hint.scrubbing = scrubbing;
    hint.forward = feeder->GetIterator() == nullptr || feeder->GetIterator()->IsForward();
    midi.GetDocument().UpdateMidiViews({MidiHint::PlayTime, nullptr, nullptr, &hint});
}

// Starting and stopping

// The range is read anew: bars may have come, or been selected, since it was prepared.
void CMidiPlaybackSession::PrepareStart()
{
    if (unshownStop != nullptr)
        ShowStop();
    // Must come before ReadRange: from here on GetPlayOrder answers with the iterator's orders, so
    // the range is measured in those that will be walked.
    feeder->Open();
    ReadRange();
    SetPositions(rewound ? startTime : playPosition);
    prepared = rewound = false;
    loop = midi.playRange.loop;

    CMidiOutputManager& output = GetMidiOutputManager();
    EnableSound16(output.GetPortMask());
    if (!userTempo)
        tempo = FindTempoAtPosition();
    SendTiming();
    output.UnregisterModelInstruments(midi);
    output.RegisterModelInstruments(midi);
    // Comes last, since it needs the range, the position and the registered instruments.
    feeder->Prepare();
}

void CMidiPlaybackSession::ShowStart()
{
    for (const MidiHint::Code code : {MidiHint::ModelChanged, MidiHint::TempoChanged, MidiHint::PlayStateChanged})
        Tell(code);
}

void CMidiPlaybackSession::Finish()
{
    // The highlights survive the reset, and ShowStop puts them out.
    feeder->Reset();
    StopPreviewNote();
    GetMidiOutputManager().UnregisterModelInstruments(midi);
    if (unshownStop == nullptr)
        ShowStop();
}

void CMidiPlaybackSession::ShowStop()
{
    // Cleared first, which also makes a task that still waits from StopForEdit do nothing: its
    // stop is shown now.
    unshownStop = nullptr;
    feeder->ClearHighlights();
    ShowPosition(false);
    Tell(MidiHint::PlayStateChanged);
}

// The score is half changed when this is called, so the views hear of the stop only from the event loop.
void CMidiPlaybackSession::StopForEdit()
{
    if (!IsPlaying())
        return;
    // Set before the stop, so that Finish finds it and leaves the views alone.
    unshownStop = std::make_shared<CMidiPlaybackSession*>(this);
    GetMidiPlayback().Stop();
    prepared = rewound = true;
    // The task holds only a weak pointer. If the session is gone, or the stop has been shown by
    // another call, it finds nothing and ends.
    PostTask([weak = std::weak_ptr(unshownStop)] {
        if (const auto session = weak.lock())
            (*session)->PreparePlayRange();
    });
}

// What the sequencer reports

void CMidiPlaybackSession::OnPeriod(int32_t tick)
{
    SetPending_WM_PERIOD16(feeder->GetBuffer(), false);
    // The clock may run a little past the end before it is stopped. Scrubbing is not bound to the
    // range.
    SetPositions(scrubbing ? tick : std::min(tick, endTime));
    ShowPosition();
}

void CMidiPlaybackSession::OnBufferEmpty()
{
    // When scrubbing, the refilled window is played at once up to the scrub position. Otherwise
    // nothing more means that the music is over, so it is stopped and rewound.
    const bool hasMore = feeder->Refill();
    SetPending_WM_BUFFEREMPTY16(feeder->GetBuffer(), false);
    if (scrubbing && hasMore)
        GetMidiPlayback().SeekClock(feeder->GetScrubPosition());
    else if (!scrubbing && !hasMore)
        PreparePlayRange();
}

void CMidiPlaybackSession::OnTempoPlayed(int32_t microseconds)
{
    // A tempo set by the user outlasts the tempo events of the piece.
    if (userTempo || microseconds == tempo)
        return;
    tempo = microseconds;
    Tell(MidiHint::TempoChanged);
}

// Tempo and set-up

// A MIDI file that names no tempo has the one that the standard gives it.
int32_t CMidiPlaybackSession::GetFirstTempo() const
{
    return midi.GetScore() != nullptr ? midi.GetTempoEvent().GetMicroseconds() : CMidiTempo::DefaultMicroseconds;
}

int32_t CMidiPlaybackSession::FindTempoAtPosition() const
{
    // One tick further, so that a tempo standing exactly at the position counts.
    const CMidiTempo* event = midi.FindTempoAt(position + 1);
    return event != nullptr ? event->GetMicroseconds() : GetFirstTempo();
}

void CMidiPlaybackSession::SetTempo(int32_t microseconds)
{
    tempo = std::clamp(microseconds, sequencer::LeastTempo, CMidiTempo::MostMicroseconds);
    // Set before SendTempo, which then sends the tempo as effective now instead of at the play
    // position.
    userTempo = true;
    if (IsPlaying())
        SendTempo();
    Tell(MidiHint::TempoChanged);
}

void CMidiPlaybackSession::SendTempoAt()
{
    tempo = FindTempoAtPosition();
    userTempo = false;
    if (IsPlaying()) {
        MidiMessage16(sequencer::Command(sequencer::ClearFilters, 0), 0); // the only way to end the user's tempo
        SendTempo();
        // The mixer states go out again after ClearFilters, but only for instruments that are
        // registered with the output.
        for (const auto& instrument : midi.GetInstrumentList().GetInstruments()) {
            if (instrument->IsRegistered())
                instrument->SendMixerState();
        }
    }
    Tell(MidiHint::TempoChanged);
}

void CMidiPlaybackSession::SendTempo()
{
    MidiMessage16(sequencer::Command(sequencer::SetTempo, tempo), userTempo ? sequencer::Now : playPosition);
}

void CMidiPlaybackSession::SendTiming()
{
    // First, so that it does not undo the settings that follow.
    MidiMessage16(sequencer::Command(sequencer::ClearFilters, 0), 0);
    // Four divisions make a whole note: a division of 480 gives 1920.
    SetResolution16(midi.GetDivision() * 4);
    SendTempo();
    // The transposition is sent as one signed byte, so -2 becomes 0xFE.
    MidiMessage16(
        sequencer::Command(sequencer::SetTransposition, sequencer::EveryChannel | (midi.GetMasterTranspose() & 0xFF)),
        0);
}

// Our next start sends it all anyway.
void CMidiPlaybackSession::ResendSetup()
{
    // This also ends a tempo set by the user.
    SendTempoAt();
    midi.GetInstrumentList().ReadMixerStateAt(position);
    if (!midi.HasTheOutput())
        return;
    SendTiming();
    midi.GetInstrumentList().SendAllSetups();
    GetMidiOutputManager().SendPortVolumes(midi);
}

// Scrubbing

void CMidiPlaybackSession::SetScrubMode(bool on)
{
    if (on == scrubbing)
        return;
    // Stopped before the switch, because the feeder's walk and the mapping of times were set up
    // for the old mode.
    if (IsPlaying())
        GetMidiPlayback().Stop();
    scrubbing = on;
    // The place in the model is kept and its play time found anew. Where the first bar of 1920
    // ticks is repeated, 2000 stays 2000 for scrubbing and becomes 3920 after it.
    SetPositions(MapTimeToPlayOrder(0, position));
}

void CMidiPlaybackSession::ScrubTo(int32_t time)
{
    if (!IsPlaying() || !scrubbing)
        return;
    // The feeder fills the window first; SeekClock then plays what the buffer holds. The other way
    // round, the new events would have to wait for the next call.
    feeder->ScrubTo(std::max(time, 0));
    GetMidiPlayback().SeekClock(std::max(time, 0));
}

// Changes of the model

void CMidiPlaybackSession::AddTrack(CMidiTrack& track) { feeder->AddTrack(track); }

void CMidiPlaybackSession::OnTrackRemoved(CMidiTrack& track) { feeder->OnTrackRemoved(track); }

void CMidiPlaybackSession::OnEventDeleted(CMidiTrackEvent& event) { feeder->OnEventDeleted(event); }

} // namespace vx

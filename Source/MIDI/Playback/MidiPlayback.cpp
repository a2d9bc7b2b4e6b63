/*
 * Runs the sound system's life cycle, the clock of the current session and single preview sounds.
 * Play prepares the session and starts the sequencer with this object as its listener; the
 * sequencer's calls are passed on to the session for as long as playback lasts. Stopping ends the
 * clock before the session finishes. Listeners are told through posted tasks, and previews bypass
 * the session, with a timer to end them.
 */
#include "MIDI/Playback/MidiPlayback.h"

#include "Framework/Threads/GuiTasks.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/NativeSounds/NativeSoundsPlayer.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "MIDI/Playback/MidiPlaybackFeeder.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "MIDI/Timer/Timer16.h"

#include <QTimer>

#include <algorithm>
#include <chrono>
#include <future>
#include <utility>

namespace vx {

namespace {

CMidiPlayback* instance = nullptr;
// Comes from std::async, so giving it a new value waits until the earlier opening has ended.
std::future<void> opening;

void DeleteMidiPlayback()
{
    delete instance;
    instance = nullptr;
}

} // namespace

CMidiPlayback& GetMidiPlayback()
{
    if (instance == nullptr)
        instance = new CMidiPlayback;
    return *instance;
}

CMidiPlayback* FindMidiPlayback() { return instance; }

void StartSoundSystem()
{
    // Makes a second start a clean restart: whatever was there is taken down first.
    StopSoundSystem();
    NativeSoundsInit();
    GetMidiOutputManager();
}

// A plug-in wants to be loaded by the GUI thread, so it comes first.
void OpenSoundDevicesAhead()
{
    // Read on the calling thread, so that the worker needs only a number and not the manager.
    const uint32_t mask = GetMidiOutputManager().GetPortMask();
    EnableSound16(mask & CMidiOutPort(VstDevice).MaskBit());
    opening = std::async(std::launch::async, EnableSound16, mask);
}

bool AreSoundDevicesOpening()
{
    // A wait of zero seconds only asks for the state. Before the first opening, and after a stop,
    // there is no state to ask for.
    return opening.valid() && opening.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
}

void StopSoundSystem()
{
    opening = {}; // waits for it
    // The playback goes before the manager, whose preview instrument it releases in its
    // destructor. The devices close last, because the messages that end the sounds still go to
    // them.
    DeleteMidiPlayback();
    DeleteMidiOutputManager();
    CloseAllNativeDevices();
}

CMidiPlayback::CMidiPlayback() : previewTimer(std::make_unique<QTimer>())
{
    previewTimer->setSingleShot(true);
    QObject::connect(previewTimer.get(), &QTimer::timeout, [this] { StopPreviewEvent(); });
}

CMidiPlayback::~CMidiPlayback()
{
    Stop();
    StopPreviewEvent();
}

// The session

void CMidiPlayback::SetSession(CMidiPlaybackSession* newSession)
{
    // Stopping calls the session's Finish, so it has to happen while the old session is still set.
    Stop();
    session = newSession;
}

CMidi* CMidiPlayback::GetMidi() const { return session == nullptr ? nullptr : &session->GetMidi(); }

void CMidiPlayback::Play()
{
    if (session == nullptr || playing)
        return;
    // Releases the channels held for a preview before the session prepares its own start.
    StopPreviewEvent();
    // Set before the clock starts, because the sequencer's calls are ignored without it, and Stop
    // would do nothing after a failed start.
    playing = true;
    session->PrepareStart();
    // The clock begins one tick early, though not below 0: position 480 starts at 479, and 0 at 0.
    // Scrubbing sets up the sequencer without its timer.
    if (StartClock(std::max(session->GetPlayPosition() - 1, 0), !session->IsScrubbing()))
        return session->ShowStart();
    Stop();
    session->PreparePlayRange();
}

void CMidiPlayback::Stop()
{
    if (!playing)
        return;
    // This also clears the playing flag, so a call to Stop from within Finish returns at once.
    StopClock();
    session->Finish();
}

void CMidiPlayback::Panic()
{
    Stop();
    StopPreviewEvent();
    AllNotesOff16();
}

void CMidiPlayback::OnPeriod(int32_t tick)
{
    if (playing)
        session->OnPeriod(tick);
}

void CMidiPlayback::OnTakenEvent(int32_t, uint64_t cookie)
{
    if (playing)
        session->feeder->OnEventTaken(cookie);
}

void CMidiPlayback::OnBufferEmpty()
{
    if (playing)
        session->OnBufferEmpty();
}

// The clock

bool CMidiPlayback::StartClock(int32_t tick, bool withTimer)
{
    CMidiOutputManager& output = GetMidiOutputManager();
    ClockSettings settings;
    // Without a current bar the metronome intervals keep their defaults.
    if (const CMidiSystem* bar = session->GetCurrentSystem()) {
        settings.primaryInterval = GetMidi()->TicksToMilliseconds(bar->GetLength());
        settings.secondaryInterval = GetMidi()->TicksToMilliseconds(bar->GetBeatTicks());
    }
    settings.startTick = tick;
    settings.listener = this;
    settings.buffer = session->feeder->GetBuffer();
    settings.portMask = output.GetPortMask();
    output.SendPortVolumes(*GetMidi());
    // Listeners hear nothing of a start without the timer, which also counts as a success.
    if (!withTimer) {
        SetTimerData16(settings);
        return true;
    }
    const bool started = StartTimer16(settings);
    TellListeners([started](CMidiPlaybackListener& listener) { listener.OnPlaybackStarted(started); });
    return started;
}

void CMidiPlayback::StopClock()
{
    // The timer stops first, as it could otherwise start a new note after the others were
    // silenced.
    StopTimer16();
    AllNotesOff16();
    playing = false;
    TellListeners([](CMidiPlaybackListener& listener) { listener.OnPlaybackStopped(); });
}

void CMidiPlayback::SeekClock(int32_t tick)
{
    if (playing)
        GoToTime16(tick, this, session->feeder->GetBuffer());
}

// Listeners

void CMidiPlayback::AddListener(CMidiPlaybackListener* listener) { listeners.push_back(listener); }

void CMidiPlayback::RemoveListener(CMidiPlaybackListener* listener)
{
    listeners.erase(std::remove(listeners.begin(), listeners.end(), listener), listeners.end());
}

template <class Call>
void CMidiPlayback::TellListeners(Call call)
{
    for (CMidiPlaybackListener* listener : listeners) {
        PostTask([listener, call] {
            // By the time the task runs, the playback may be gone or the listener removed. The
            // pointer is only compared until it is found in the list, so a removed listener is not
            // touched.
            if (instance != nullptr && std::count(instance->listeners.begin(), instance->listeners.end(), listener) > 0)
                call(*listener);
        });
    }
}

// Single messages

void CMidiPlayback::SendToPorts(uint32_t message) { MidiMessage16(message, GetMidiOutputManager().GetPortMask()); }

void CMidiPlayback::PlayPreviewEvent(const CMidiTrackEvent& event, bool hold)
{
    EndPreviewSound();
    // Messages count from 1, and the negative number gives the one that ends it. With two
    // messages, 1 and 2 are sent now, while -1 and -2 are kept for the end.
    for (int message = 1; message <= event.GetMessageCount(); ++message) {
        SendToPorts(event.GetMessage(message));
        previewEnd.push_back(event.GetMessage(-message));
    }
    if (hold)
        return;
    const int32_t ticks = event.HasDuration() ? static_cast<const CMidiDurationEvent&>(event).GetDuration() : 0;
    const CMidiInstrument* instrument = event.GetInstrument();
    // The instrument's own model sets the tempo, or else the session's; with neither, the default
    // division and tempo apply. An event without a duration has 0 ticks.
    CMidi* midi = instrument != nullptr && instrument->GetMidi() != nullptr ? instrument->GetMidi() : GetMidi();
    const int64_t length = midi != nullptr
                               ? midi->TicksToMilliseconds(ticks)
                               : TicksToMillisecondsAt(CMidi::DefaultDivision, ticks, CMidiTempo::DefaultMicroseconds);
    // The timer takes an int, so a longer time is cut to the largest one.
    previewTimer->start(static_cast<int>(std::min<int64_t>(length, INT32_MAX)));
}

void CMidiPlayback::EndPreviewSound()
{
    previewTimer->stop();
    // The list is emptied as it is taken, so each end is sent once even if this is called again.
    for (const uint32_t message : std::exchange(previewEnd, {}))
        SendToPorts(message);
}

void CMidiPlayback::StopPreviewEvent()
{
    // The sound ends before the instrument gives up its channel. The manager is only looked for,
    // so a late stop does not make a new one.
    EndPreviewSound();
    if (CMidiOutputManager* output = FindMidiOutputManager())
        output->ReleasePreviewInstrument();
}

bool CMidiPlayback::StartEcho() { return StartEcho16(0, GetMidiOutputManager().GetPortMask()); }

void CMidiPlayback::StopEcho() { StopEcho16(); }

} // namespace vx

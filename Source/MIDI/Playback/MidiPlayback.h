#pragma once

#include "MIDI/Timer/SequencerListener.h"

#include <cstdint>
#include <memory>
#include <vector>

class QTimer;

namespace vx {

class CMidi;
class CMidiPlaybackSession;
class CMidiTrackEvent;

/// Hears when playback starts and stops, from the event loop: after the call that did it has returned. A move while
/// the music plays is a stop and a start.
class CMidiPlaybackListener
{
public:
    virtual ~CMidiPlaybackListener() = default;
    virtual void OnPlaybackStarted(bool started) = 0; ///< false when the clock could not be started
    virtual void OnPlaybackStopped() = 0;
};

/// The program's one player. It runs the sequencer's clock for the active session, hands it the sequencer's
/// notifications, and sounds single events for previews. Only the GUI thread uses it.
class CMidiPlayback : private ISequencerListener
{
public:
    CMidiPlayback();
    ~CMidiPlayback() override;

    // The active session. To play a model, call CMidi::Play.
    void SetSession(CMidiPlaybackSession* newSession); ///< stops the one before; does not own it
    CMidiPlaybackSession* GetSession() const { return session; }
    CMidi* GetMidi() const; ///< null without a session
    bool IsPlaying() const { return playing; }
    void Play();
    void Stop();
    void SeekClock(int32_t tick); ///< plays at once all that the session's buffer holds

    void AddListener(CMidiPlaybackListener* listener);
    void RemoveListener(CMidiPlaybackListener* listener); ///< it hears nothing more, not even what is on its way

    /// Sends a short message or a sequencer command at once.
    void SendToPorts(uint32_t message);
    /// Ends the preview before it and sends the event. It is taken back after its duration, or with hold by
    /// StopPreviewEvent. The event need not live that long.
    void PlayPreviewEvent(const CMidiTrackEvent& event, bool hold);
    void StopPreviewEvent();

    // MIDI thru
    bool StartEcho();
    void StopEcho();

    void Panic(); ///< stops, and silences every channel of every port

private:
    void OnPeriod(int32_t tick) override;
    void OnTakenEvent(int32_t tick, uint64_t cookie) override;
    void OnBufferEmpty() override;

    bool StartClock(int32_t tick, bool withTimer);
    void StopClock();
    void EndPreviewSound();
    template <class Call>
    void TellListeners(Call call);

    bool playing = false;
    CMidiPlaybackSession* session = nullptr;
    std::vector<CMidiPlaybackListener*> listeners;
    std::vector<uint32_t> previewEnd; ///< the messages that take the preview back
    std::unique_ptr<QTimer> previewTimer;
};

CMidiPlayback& GetMidiPlayback();  ///< made when first asked for
CMidiPlayback* FindMidiPlayback(); ///< null before that

/// The application calls these at its start and its end. Before the first, as in tools, there are no devices, and the
/// only port is a silent one.
void StartSoundSystem();
void StopSoundSystem();
void OpenSoundDevicesAhead(); ///< on a thread of its own, so that the first note need not wait for the soundfonts
bool AreSoundDevicesOpening();

} // namespace vx

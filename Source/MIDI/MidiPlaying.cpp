// The model's side of playback: what is played, and the way to its session.

#include "MIDI/Midi.h"

#include "MIDI/MidiInstrumentList.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "MIDI/Timer/Timer16.h"

#include <algorithm>

namespace vx {

// In semitones, up or down.
constexpr int MostMasterTranspose = 24;

// Gives 0 for the whole piece and -1 when there are no bars to choose from.
int32_t CMidi::GetPlayRangeStart() const
{
    if (playRange.wholePiece || parts.empty())
        return 0;
    const int barCount = GetMeasureCount();
    if (barCount == 0)
        return -1;
    // The two bars of the range may come in either order and may lie outside the piece. With 10
    // bars, 7 and 3 play from the start of bar 3 to the start of bar 8, counted from 0.
    return MeasureBeatTickToTime({std::clamp(std::min(playRange.firstBar, playRange.lastBar), 0, barCount - 1)});
}

int32_t CMidi::GetPlayRangeEnd() const
{
    // One tick past the end, where a range of bars ends on the barline behind its last bar.
    if (playRange.wholePiece)
        return GetEndTime() + 1;
    const int barCount = GetMeasureCount();
    if (barCount == 0)
        return -1;
    return MeasureBeatTickToTime({std::clamp(std::max(playRange.firstBar, playRange.lastBar), 0, barCount - 1) + 1});
}

// The session is made at first use, so the other methods must expect a model without one.
CMidiPlaybackSession& CMidi::GetPlaybackSession()
{
    if (session == nullptr)
        session = std::make_unique<CMidiPlaybackSession>(*this);
    return *session;
}

bool CMidi::IsPlaying() const { return session != nullptr && session->IsPlaying(); }

bool CMidi::IsPlayingFromView() const { return IsPlaying() && session->IsScrubbing(); }

// False as well when there is no session yet.
bool CMidi::IsPlaybackIdle() const { return session != nullptr && !session->IsPlaying() && !session->IsPrepared(); }

// Playback is shared between models; this is false only while it plays another one.
bool CMidi::HasTheOutput() const
{
    const CMidiPlayback* playback = FindMidiPlayback();
    return playback == nullptr || !playback->IsPlaying() || playback->GetMidi() == this;
}

void CMidi::Play() { StartPlaying(false); }

void CMidi::PlayFromView() { StartPlaying(true); }

void CMidi::StartPlaying(bool scrubbing)
{
    // Must come first, as it creates the session used below. The mode is then set between stopping
    // and starting, never during playback.
    ActivatePlaybackSession();
    GetMidiPlayback().Stop();
    session->SetScrubMode(scrubbing);
    GetMidiPlayback().Play();
}

void CMidi::ActivatePlaybackSession()
{
    FlushChangesAfterLayout();
    // The comparison also creates the session if needed, so the pointer passed on is not null.
    if (GetMidiPlayback().GetSession() != &GetPlaybackSession())
        GetMidiPlayback().SetSession(session.get());
}

void CMidi::StopPlayback()
{
    // Asks its own session first, so that it does not stop another model's playback.
    if (IsPlaying())
        GetMidiPlayback().Stop();
}

void CMidi::ResetPlayback()
{
    StopPlayback();
    if (session != nullptr)
        session->PreparePlayRange();
    // Sustain is left alone while another model is using the output.
    if (GetOpenPorts16() != 0 && HasTheOutput())
        GetInstrumentList().ReleaseAllSustain();
}

// Called before edits such as CMidiPart::MoveBarlines; does nothing for a model that has no
// session.
void CMidi::StopForEdit()
{
    if (session != nullptr)
        session->StopForEdit();
}

void CMidi::SetMasterTranspose(int semitones)
{
    masterTranspose = std::clamp(semitones, -MostMasterTranspose, MostMasterTranspose);
}

// A port outside the range reads as 0, and the setters ignore it.
uint32_t CMidi::GetPortVolumeA(int port) const { return port >= 0 && port < PortCount ? portVolumes[port].left : 0; }

uint32_t CMidi::GetPortVolumeB(int port) const { return port >= 0 && port < PortCount ? portVolumes[port].right : 0; }

void CMidi::SetPortVolumeA(uint32_t volume, int port)
{
    if (port >= 0 && port < PortCount)
        portVolumes[port].left = volume;
}

void CMidi::SetPortVolumeB(uint32_t volume, int port)
{
    if (port >= 0 && port < PortCount)
        portVolumes[port].right = volume;
}

} // namespace vx

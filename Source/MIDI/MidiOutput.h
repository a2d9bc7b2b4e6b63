#pragma once

#include <cstdint>
#include <memory>

namespace vx {

class CMidi;
class CMidiInstrument;
class CMidiTrack;
class CMidiTrackEvent;

/// The playing of one model, as the model sees it. The model owns it.
class IMidiSession
{
public:
    virtual ~IMidiSession() = default;

    virtual bool IsPlaying() const = 0;
    virtual bool IsPrepared() const = 0;  ///< it stands at the start of its range and has not played since
    virtual bool IsScrubbing() const = 0; ///< it follows the pointer in a view, not the clock

    virtual void Activate() = 0; ///< makes it the one session that the program plays, without starting it
    virtual void Play(bool scrubbing) = 0;
    virtual void Stop() = 0;
    virtual void PreparePlayRange() = 0;
    /// Parts, tracks or bars are about to come, go or change their lengths. It stops and lets go of its place in them.
    virtual void StopForEdit() = 0;

    virtual void AddTrack(CMidiTrack& track) = 0;
    virtual void OnTrackRemoved(CMidiTrack& track) = 0;
    virtual void OnEventDeleted(CMidiTrackEvent& event) = 0; ///< called while the event is still in its measure
};

/// The program's sound output, as the MIDI model sees it. The application installs one. Without it, as in tools and
/// tests, a model is complete but silent.
class IMidiOutput
{
public:
    virtual ~IMidiOutput() = default;

    static IMidiOutput& Get();
    static void Install(IMidiOutput* output); ///< does not own it; null brings back the silent one

    virtual std::unique_ptr<IMidiSession> CreateSession(CMidi&) { return nullptr; }

    // Ports and channels
    virtual int GetFirstPortIndex() const { return 0; } ///< the lowest enabled port; -1 when there is none
    virtual bool IsDrumChannel(int port, int channel) const;
    virtual bool IsRegistered(const CMidiInstrument&) const { return false; } ///< it holds its channel right now
    virtual bool KeepsChannelsFixed() const { return false; }                 ///< as a plug-in instrument needs them
    /// Gives each instrument that the model uses a port and a channel. Returns false when they do not fit.
    virtual bool AssignInstruments(CMidi& midi);

    /// The program, pan, volume or transposition of an instrument that is in use has changed.
    virtual void WriteToChannel(CMidiInstrument&) {}

    /// Sends a short message or a sequencer command at once.
    virtual void Send(uint32_t) {}
};

} // namespace vx

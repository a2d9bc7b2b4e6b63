#pragma once

#include <cstdint>
#include <memory>

namespace vx {

class CMidi;
class CMidiInstrument;
class CMidiTrack;
class CMidiTrackEvent;

/// The program's sound output, as the MIDI model sees it. The application installs one. Without it, as in tools and
/// tests, a model is complete but silent.
class IMidiOutput
{
public:
    virtual ~IMidiOutput() = default;

    static IMidiOutput& Get();
    static void Install(IMidiOutput* output); ///< does not own it; null brings back the silent one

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

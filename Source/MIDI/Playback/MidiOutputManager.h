#pragma once

#include "MIDI/MidiHint.h"
#include "MIDI/Playback/MidiOutPort.h"

#include <map>

namespace vx {

class CMidi;
class CMidiInstrument;

/// The output ports, which of them are enabled, and which instruments hold their channels.
///
/// It belongs to the GUI thread. Only its const functions may also be called by a thread that builds a document.
class CMidiOutputManager
{
public:
    CMidiOutputManager(); ///< with the ports that the user has chosen; they open when they are first needed
    ~CMidiOutputManager();

    // Ports
    const std::vector<CMidiOutPort>& GetPorts() const { return ports; }
    CMidiOutPort* GetPort(int index); ///< null outside the list
    uint32_t GetPortMask() const { return portMask; }
    int GetFirstPortIndex() const; ///< the lowest enabled one
    bool IsDrumChannel(int port, int channel) const;
    /// Stops playback and opens the devices anew, with the settings that they have now. Returns false when one of them
    /// does not open.
    bool ApplyPortSelection(std::vector<CMidiOutPort> newPorts, uint32_t mask);
    void SendPortVolumes(const CMidi& midi); ///< Gives the ports the volumes that the model has for them.

    /// Gives each instrument that the model uses a port and a channel. Returns false when they do not fit.
    bool AssignInstruments(CMidi& midi) const;
    /// Also while it sounds, and as a step of its document. Returns false when there is no such port or channel.
    bool MoveInstrument(CMidiInstrument& instrument, int port, int channel);
    bool PlaceInstrument(CMidiInstrument& instrument, int port, int channel); ///< the same, without undo

    // An instrument is registered while it may sound. It holds its channel then, which has been sent its set-up.
    bool IsRegistered(const CMidiInstrument& instrument) const;
    void RegisterInstrument(CMidiInstrument& instrument); ///< counts; each call wants its UnregisterInstrument
    void UnregisterInstrument(CMidiInstrument& instrument);
    bool RegisterModelInstruments(CMidi& midi); ///< returns false when they do not fit
    void UnregisterModelInstruments(CMidi& midi);
    void ForgetInstrument(CMidiInstrument& instrument); ///< for a registered one that is about to go

    // What is in effect on the instrument's channel. All that share the channel take it over; nothing is sent.
    void SetChannelProgram(int program, CMidiInstrument& instrument);
    void SetChannelVolume(int32_t volume, CMidiInstrument& instrument);
    void SetChannelPan(int32_t pan, CMidiInstrument& instrument);
    void SetChannelTranspose(int32_t semitones, CMidiInstrument& instrument);

    // For previews: registers the instrument with the others of its model, and lets them go again.
    void HoldPreviewInstrument(CMidiInstrument& instrument);
    void ReleasePreviewInstrument();

private:
    using Place = std::pair<int, int>; ///< port and channel

    CMidiOutChannel* FindChannel(const CMidiInstrument& instrument);
    void AttachToChannel(Place place, CMidiInstrument& instrument);
    void LeaveChannel(CMidiInstrument& instrument);
    void RefreshChannel(CMidiInstrument& changed, MidiHint::Code what);

    std::vector<CMidiOutPort> ports;
    uint32_t portMask = 1;
    std::multimap<Place, CMidiInstrument*> occupancy;
    CMidiInstrument* previewInstrument = nullptr;
};

CMidiOutputManager& GetMidiOutputManager();  ///< made when first asked for
CMidiOutputManager* FindMidiOutputManager(); ///< null before that
void DeleteMidiOutputManager();

/// Sounds one note at once, in place of the one before: for so many ticks, or with hold until StopPreviewNote.
void PlayPreviewNote(int key, int32_t duration, CMidiInstrument* instrument, bool hold = false);
void StopPreviewNote();

} // namespace vx

/*
 * Lists the ports that sound can go to and turns the user's choice of them into a bit mask and
 * back. The profile keeps that choice by name, so that a device may change its number between two
 * runs and still be found. Enumeration therefore makes the names differ, and saving and loading
 * both rely on the names it has made.
 */
#include "MIDI/Playback/MidiOutPort.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/SplitString.h"
#include "Framework/Threads/WinApp.h"
#include "MIDI/NativeSounds/NativeSoundsPlayer.h"
#include "MIDI/Timer/Timer16.h"

#include <algorithm>
#include <map>

namespace vx {

namespace {

constexpr char ProfileSection[] = "Midi Devs";
constexpr char ProfileKey[] = "OutDevNames";

} // namespace

CMidiOutPort::CMidiOutPort(int32_t deviceNumber) : deviceNumber(deviceNumber)
{
    if (deviceNumber == Mapper)
        caps.name = "MIDI Mapper";
    else if (MidiOutGetDevCapsA16(deviceNumber, caps) != MidiSuccess)
        caps = {};
}

bool CMidiOutPort::IsDrumChannel(int channel) const
{
    // The range check comes first because the channel is an index into the array. The shift binds
    // tighter than the "and", so this tests the channel's own bit in the map that the channel
    // refers to.
    return channel >= 0 && channel < ChannelCount &&
           (channelMaps[channels[channel].mapIndex].drumMask >> channel & 1) != 0;
}

void CMidiOutPort::SendVolume() const
{
    // The louder side sets the scale: 0xFFFF gives 100, and 0x8000 on one side with 0 on the other
    // gives 50.
    const int32_t percent = std::max(leftVolume, rightVolume) * 100 / FullVolume;
    MidiMessage16(sequencer::PortCommand(sequencer::SetLeftVolume, Index(), leftVolume), 0);
    MidiMessage16(sequencer::PortCommand(sequencer::SetRightVolume, Index(), rightVolume), 0);
    MidiMessage16(sequencer::PortCommand(sequencer::SetVelocityScale, Index(), percent), 0);
}

std::vector<CMidiOutPort> EnumerateMidiOutPorts()
{
    // The mapper takes index 0, which leaves one place fewer for the devices.
    const int deviceCount = std::min<int>(MidiOutGetNumDevs16(), SequencerPortCount - 1);
    std::vector<CMidiOutPort> ports;
    std::map<std::string, int> namesakes; // ports are remembered by their names, so these must differ
    for (int device = CMidiOutPort::Mapper; device < deviceCount; ++device) {
        std::string& name = ports.emplace_back(device).caps.name;
        // The count is kept under the unaltered name, so a second "Synth" becomes "Synth (2)" and
        // a third "Synth (3)". Empty names stay empty, and loading passes over them.
        if (const int count = ++namesakes[name]; count > 1 && !name.empty())
            name += " (" + std::to_string(count) + ")";
    }
    return ports;
}

uint32_t LoadOutputDeviceMask(const std::vector<CMidiOutPort>& ports)
{
    std::vector<std::string> names;
    if (const CWinApp* application = GetApplication())
        names = SplitString(application->ReadProfileString(ProfileSection, ProfileKey).ToStdString(), '\n');
    if (names.empty())
        names = DefaultOutputDeviceNames();

    uint32_t mask = 0;
    for (const std::string& name : names) {
        const auto port =
            std::find_if(ports.begin(), ports.end(), [&](const auto& own) { return own.caps.name == name; });
        if (port != ports.end() && !name.empty())
            mask |= port->MaskBit();
    }
    // When none of the names is found, the last port is taken. The list must not be empty, which
    // the mapper ensures for an enumerated one.
    return mask != 0 ? mask : ports.back().MaskBit();
}

void SaveOutputDeviceMask(const std::vector<CMidiOutPort>& ports, uint32_t mask)
{
    std::string names;
    for (const CMidiOutPort& port : ports) {
        if (port.IsEnabled(mask))
            names += port.caps.name + "\n";
    }
    GetApplication()->WriteProfileString(ProfileSection, ProfileKey, names.c_str());
}

} // namespace vx

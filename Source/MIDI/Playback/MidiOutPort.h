#pragma once

#include "MIDI/MidiTypes.h"
#include "MIDI/Timer/MidiOutCaps.h"

#include <array>
#include <vector>

namespace vx {

struct CMidiChannelMap
{
    uint16_t drumMask = 1 << DrumChannel; ///< a bit for each channel that plays percussion
};

/// What is in effect on one channel.
struct CMidiOutChannel
{
    static constexpr uint8_t Unused = 255;

    uint16_t mapIndex = 0;
    uint8_t program = Unused; ///< while no instrument holds the channel
    int32_t volume = 100;
    int32_t pan = 64;
    int8_t transposition = 0;
};

/// Where sound can go: one of the program's synthesisers, a MIDI port of the system, or the mapper, which is silent.
class CMidiOutPort
{
public:
    static constexpr int32_t Mapper = -1;
    static constexpr int32_t FullVolume = 0xFFFF;

    explicit CMidiOutPort(int32_t deviceNumber);

    int Index() const { return deviceNumber + 1; } ///< in the list of ports, in masks and in messages
    uint32_t MaskBit() const { return 1u << Index(); }
    bool IsEnabled(uint32_t mask) const { return (mask & MaskBit()) != 0; }
    bool IsDrumChannel(int channel) const;
    void SendVolume() const;

    int32_t deviceNumber;
    tagMIDIOUTCAPSA caps;
    int32_t leftVolume = FullVolume;
    int32_t rightVolume = FullVolume;
    std::vector<CMidiChannelMap> channelMaps = {{}};
    std::array<CMidiOutChannel, ChannelCount> channels;
};

std::vector<CMidiOutPort> EnumerateMidiOutPorts(); ///< the mapper first; at most 32

/// The ports that the user has chosen, kept by their names in the profile. Loading never gives an empty mask.
uint32_t LoadOutputDeviceMask(const std::vector<CMidiOutPort>& ports);
void SaveOutputDeviceMask(const std::vector<CMidiOutPort>& ports, uint32_t mask);

} // namespace vx

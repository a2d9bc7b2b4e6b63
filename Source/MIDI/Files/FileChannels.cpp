#include "MIDI/Files/FileChannels.h"

#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiTypes.h"

#include <algorithm>

namespace vx {

namespace {

/// Instruments that are set up alike can play on one channel.
bool SoundAlike(const CMidiInstrument& a, const CMidiInstrument& b)
{
    return a.GetProgram() == b.GetProgram() && a.GetTranspose() == b.GetTranspose() && a.GetPan() == b.GetPan() &&
           a.GetVolume() == b.GetVolume() && a.IsSilenced() == b.IsSilenced();
}

/// The channels of General MIDI files, numbered through all the files, and who has them.
class ChannelOwners
{
public:
    explicit ChannelOwners(int portCount) : owners(portCount * ChannelCount) {}

    void Take(CMidiInstrument& instrument, int channel)
    {
        instrument.SetChannel(static_cast<uint8_t>(channel % ChannelCount));
        owners[channel] = &instrument;
        ports[&instrument] = channel / ChannelCount;
    }

    /// The first channel but those of the drums whose owner, or null for a free one, passes the test; else -1.
    template <class Test>
    int Find(Test test) const
    {
        for (int channel = 0; channel < static_cast<int>(owners.size()); ++channel) {
            if (channel % ChannelCount != DrumChannel && test(owners[channel]))
                return channel;
        }
        return -1;
    }

    std::map<const CMidiInstrument*, int> ports;

private:
    std::vector<const CMidiInstrument*> owners;
};

} // namespace

FileChannels::FileChannels(const CMidiInstrumentList& list, int portCount)
{
    ChannelOwners channels(portCount);
    std::map<int32_t, int> fixedPorts; // the file for each output port that instruments are fixed to
    std::vector<CMidiInstrument*> waiting;
    for (const auto& instrument : list.GetInstruments()) {
        if (instrument->GetEventCount() == 0)
            continue;
        former.emplace_back(instrument.get(), instrument->GetChannel());
        if (instrument->HasFixedAssignment()) {
            const int port = fixedPorts.emplace(instrument->GetPortIndex(), fixedPorts.size()).first->second;
            channels.Take(*instrument, port % portCount * ChannelCount + instrument->GetChannel() % ChannelCount);
        }
        else if (instrument->IsDrum())
            channels.Take(*instrument, DrumChannel);
        else
            waiting.push_back(instrument.get());
    }

    const auto place = [&](bool acrossStaves) {
        ChannelOwners tried = channels;
        bool fits = true;
        for (CMidiInstrument* instrument : waiting) {
            int channel = tried.Find([&](const CMidiInstrument* owner) {
                return owner != nullptr && SoundAlike(*owner, *instrument) &&
                       (acrossStaves || owner->GetStaff() == instrument->GetStaff());
            });
            if (channel < 0)
                channel = tried.Find([](const CMidiInstrument* owner) { return owner == nullptr; });
            if (channel >= 0)
                tried.Take(*instrument, channel);
            else
                fits = false;
        }
        ports = std::move(tried.ports);
        return fits;
    };
    if (!place(false))
        place(true);
}

int FileChannels::GetUsedPortCount() const
{
    int count = 1;
    for (const auto& [instrument, port] : ports)
        count = std::max(count, port + 1);
    return count;
}

int FileChannels::GetPort(const CMidiInstrument* instrument) const
{
    const auto found = ports.find(instrument);
    return found == ports.end() ? 0 : found->second;
}

FileChannels::~FileChannels()
{
    for (const auto& [instrument, channel] : former)
        instrument->SetChannel(channel);
}

} // namespace vx

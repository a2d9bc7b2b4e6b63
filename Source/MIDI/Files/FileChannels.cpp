#include "MIDI/Files/FileChannels.h"

#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiTypes.h"

namespace vx {

namespace {

/// Instruments that are set up alike can play on one channel.
bool SoundAlike(const CMidiInstrument& a, const CMidiInstrument& b)
{
    return a.GetProgram() == b.GetProgram() && a.GetTranspose() == b.GetTranspose() && a.GetPan() == b.GetPan() &&
           a.GetVolume() == b.GetVolume();
}

/// The sixteen channels of a General MIDI file, and who has them.
class ChannelOwners
{
public:
    void Take(CMidiInstrument& instrument, int channel)
    {
        instrument.SetChannel(static_cast<uint8_t>(channel));
        owners[channel % ChannelCount] = &instrument;
    }

    /// The first channel but that of the drums whose owner, or null for a free one, passes the test; else -1.
    template <class Test>
    int Find(Test test) const
    {
        for (int channel = 0; channel < ChannelCount; ++channel) {
            if (channel != DrumChannel && test(owners[channel]))
                return channel;
        }
        return -1;
    }

private:
    const CMidiInstrument* owners[ChannelCount] = {};
};

} // namespace

FileChannels::FileChannels(const CMidiInstrumentList& list)
{
    ChannelOwners channels;
    std::vector<CMidiInstrument*> waiting;
    for (const auto& instrument : list.GetInstruments()) {
        if (instrument->GetEventCount() == 0)
            continue;
        former.emplace_back(instrument.get(), instrument->GetChannel());
        if (instrument->HasFixedAssignment())
            channels.Take(*instrument, instrument->GetChannel());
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
        return fits;
    };
    if (!place(false))
        place(true);
}

FileChannels::~FileChannels()
{
    for (const auto& [instrument, channel] : former)
        instrument->SetChannel(channel);
}

} // namespace vx

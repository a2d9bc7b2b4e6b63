/*
 * Gives instruments the channels of one or more MIDI files for a while and puts their old ones
 * back at the end. The constructor notes the former channels, places fixed instruments and drums
 * first, and then fits the others around them in up to three attempts, each more willing to share
 * than the last. GetPort and GetUsedPortCount read the outcome of the last attempt. The destructor
 * writes to the instruments through plain pointers, so they must outlive this object.
 */
#include "MIDI/Files/FileChannels.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiTrack.h"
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

/// When the music gives instruments other programs, and which.
using ProgramChanges = std::map<const CMidiInstrument*, std::vector<std::pair<int32_t, int32_t>>>;

ProgramChanges FindProgramChanges(const CMidiInstrumentList& list)
{
    ProgramChanges changes;
    for (const CMidiTrack* track : list.GetMidi()->CollectTracks()) {
        for (const CMidiTrackEvent* event : track->CollectEvents()) {
            const CMidiInstrument* instrument = event->GetInstrument();
            if (event->GetKind() != status::ProgramChange || instrument == nullptr)
                continue;
            auto& own = changes[instrument];
            const int32_t program = static_cast<const CMidiProgramChange*>(event)->GetProgram();
            // Repeats are left out. For an instrument with program 5, the events 5, 7, 7, 5 leave
            // two entries, the first 7 and the last 5. Lists compare equal only if both times and
            // programs agree.
            if (program != (own.empty() ? instrument->GetProgram() : own.back().second))
                own.emplace_back(event->GetAbsoluteTime(), program);
        }
    }
    return changes;
}

/// The channels of General MIDI files, numbered through all the files, and who has them.
class ChannelOwners
{
public:
    explicit ChannelOwners(int portCount) : owners(portCount * ChannelCount) {}

    // Channel 19 is channel 3 of the file with number 1.
    void Take(CMidiInstrument& instrument, int channel)
    {
        instrument.SetChannel(static_cast<uint8_t>(channel % ChannelCount));
        // Replaces an earlier owner, so later candidates are compared with the latest one. The
        // earlier one keeps its entry in ports.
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
        // Must come before Take, which overwrites the channel.
        former.emplace_back(instrument.get(), instrument->GetChannel());
        if (instrument->HasFixedAssignment()) {
            // Output ports are numbered as they first turn up: ports 5, 2, 5 become 0, 1, 0, since
            // a known key keeps its number.
            const int port = fixedPorts.emplace(instrument->GetPortIndex(), fixedPorts.size()).first->second;
            // With more output ports than files, the numbers wrap round and instruments may meet
            // on one channel.
            channels.Take(*instrument, port % portCount * ChannelCount + instrument->GetChannel() % ChannelCount);
        }
        else if (instrument->IsDrum())
            channels.Take(*instrument, DrumChannel);
        else
            waiting.push_back(instrument.get());
    }

    enum class Sharing
    {
        WithinStaves,
        AcrossStaves,
        DespiteChanges ///< Better a wrong program in some bars than no channel.
    };
    ProgramChanges changes = FindProgramChanges(list);
    const auto place = [&](Sharing sharing) {
        // Works on a copy, so that each attempt starts with just the fixed instruments and drums
        // in place.
        ChannelOwners tried = channels;
        bool fits = true;
        for (CMidiInstrument* instrument : waiting) {
            // Sharing is tried before a free channel is taken, even while there are some left.
            int channel = tried.Find([&](const CMidiInstrument* owner) {
                // Looking up an instrument without changes adds an empty list, which equals that
                // of any other without changes.
                return owner != nullptr && SoundAlike(*owner, *instrument) &&
                       (sharing != Sharing::WithinStaves || owner->GetStaff() == instrument->GetStaff()) &&
                       (sharing == Sharing::DespiteChanges || changes[owner] == changes[instrument]);
            });
            if (channel < 0)
                channel = tried.Find([](const CMidiInstrument* owner) { return owner == nullptr; });
            if (channel >= 0)
                tried.Take(*instrument, channel);
            else
                fits = false;
        }
        // Replaces the result of a failed attempt before it.
        ports = std::move(tried.ports);
        return fits;
    };
    // An attempt runs only when the one before it left an instrument without a channel.
    if (!place(Sharing::WithinStaves) && !place(Sharing::AcrossStaves))
        place(Sharing::DespiteChanges);
}

int FileChannels::GetUsedPortCount() const
{
    // Counts up to the highest file in use, including unused ones below it, and is 1 even without
    // instruments.
    int count = 1;
    for (const auto& [instrument, port] : ports)
        count = std::max(count, port + 1);
    return count;
}

int FileChannels::GetPort(const CMidiInstrument* instrument) const
{
    const auto found = ports.find(instrument);
    // Instruments without events were never placed and get 0 as well.
    return found == ports.end() ? 0 : found->second;
}

FileChannels::~FileChannels()
{
    for (const auto& [instrument, channel] : former)
        instrument->SetChannel(channel);
}

} // namespace vx

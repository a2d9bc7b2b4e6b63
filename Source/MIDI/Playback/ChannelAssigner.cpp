/*
 * Gives each instrument that has events a MIDI port and channel, in one run for melodic
 * instruments and one for drums. Instruments with a fixed assignment first reserve their places,
 * and the remaining channels of the enabled ports form the free list. The others are lent channels
 * from that list in order, one each if possible. If there are too few, they share by steps that
 * get coarser. The result tells whether all instruments with notes found a place.
 */
#include "MIDI/Playback/ChannelAssigner.h"

#include "MIDI/MidiInstrumentList.h"
#include "Score/Staff.h"

#include <algorithm>
#include <map>
#include <set>

namespace vx {

namespace {

using Place = std::pair<int, int>; // port and channel
using Instruments = std::vector<CMidiInstrument*>;
using Grouping = std::map<std::pair<int, int>, Instruments>;

// Instruments without a staff in the normal order are told apart by program: program 40 gives the
// key -40.
int GetStaffKey(const CMidiInstrument& instrument)
{
    const int index = instrument.GetStaff() == nullptr ? -1 : instrument.GetStaff()->GetNormalIndex();
    return index >= 0 ? index : -instrument.GetProgram();
}

/// Places the instruments of one kind.
class ChannelAssigner
{
public:
    ChannelAssigner(const CMidiInstrumentList& list, const std::vector<CMidiOutPort>& ports, uint32_t portMask,
                    bool drums)
        : ports(ports), portMask(portMask), drums(drums)
    {
        // All instruments must be taken before the free list is built, since it leaves out the
        // reserved places.
        for (const auto& instrument : list.GetInstruments()) {
            if (instrument->GetEventCount() > 0 && instrument->IsDrum() == drums)
                Take(*instrument);
        }
        for (const CMidiOutPort& port : ports) {
            for (int channel = 0; channel < ChannelCount; ++channel) {
                const Place place = {port.Index(), channel};
                if (port.IsEnabled(portMask) && port.IsDrumChannel(channel) == drums && reserved.count(place) == 0)
                    free.push_back(place);
            }
        }
    }

    bool Assign()
    {
        // Example with 12 free channels: 10 instruments with notes and 5 without are too many for
        // one each, but 10 + 1 fit, so the 5 share a channel.
        if (movable.size() <= free.size()) {
            for (CMidiInstrument* instrument : movable)
                GiveChannelTo({instrument});
            return true;
        }
        if (withNotes.size() + (withoutNotes.empty() ? 0 : 1) <= free.size()) {
            for (CMidiInstrument* instrument : withNotes)
                GiveChannelTo({instrument});
            // This list cannot be empty here: without such instruments the first test would have
            // held as well.
            return GiveChannelTo(withoutNotes);
        }
        return drums ? ShareOneChannel() : PackMelodic();
    }

private:
    void Take(CMidiInstrument& instrument)
    {
        if (instrument.HasFixedAssignment())
            return Reserve(instrument);
        movable.push_back(&instrument);
        (instrument.GetNoteCount() > 0 ? withNotes : withoutNotes).push_back(&instrument);
    }

    void Reserve(CMidiInstrument& instrument)
    {
        const auto isEnabled = [&](const CMidiOutPort& port) { return port.IsEnabled(portMask); };
        const auto index = static_cast<size_t>(instrument.GetPortIndex());
        // A negative index turns into a huge one by the cast and is caught by the same test. At
        // least one port must be enabled, as the search result is used at once. The port is
        // settled before the channel, which is chosen from it.
        if (index >= ports.size() || !isEnabled(ports[index]))
            instrument.SetPortIndex(std::find_if(ports.begin(), ports.end(), isEnabled)->Index());
        if (instrument.GetChannel() >= ChannelCount)
            instrument.SetChannel(FindFirstChannel(ports[instrument.GetPortIndex()]));
        reserved.insert({instrument.GetPortIndex(), instrument.GetChannel()});
    }

    uint8_t FindFirstChannel(const CMidiOutPort& port) const
    {
        for (uint8_t channel = 0; channel < ChannelCount; ++channel) {
            if (port.IsDrumChannel(channel) == drums)
                return channel;
        }
        return drums ? DrumChannel : 0;
    }

    static void Put(const Instruments& instruments, Place place)
    {
        for (CMidiInstrument* instrument : instruments)
            instrument->LendChannel({place.first, static_cast<uint8_t>(place.second)});
    }

    // Uses up one free channel for the whole group. When none is left it changes nothing and
    // returns false.
    bool GiveChannelTo(const Instruments& instruments)
    {
        if (given == free.size())
            return false;
        Put(instruments, free[given++]);
        return true;
    }

    bool ShareOneChannel()
    {
        if (reserved.empty())
            return GiveChannelTo(movable);
        // The set is sorted, so this is the fixed drum place with the lowest port and channel.
        Put(movable, *reserved.begin());
        return true;
    }

    template <class KeyOf>
    Grouping GroupBy(KeyOf keyOf) const
    {
        Grouping groups;
        for (CMidiInstrument* instrument : withNotes)
            groups[keyOf(*instrument)].push_back(instrument);
        return groups;
    }

    /// The first way to group them that needs no more channels than there are; or the finest one, when none does.
    Grouping ChooseGrouping() const
    {
        const Grouping byProgram = GroupBy([](auto& one) { return std::pair(one.GetProgram(), 0); });
        // Tells how many channels each program may have. With 15 free channels and 4 programs it
        // is 3, so staff keys from 0 up fall into 3 classes, which gives at most 12 groups. Both
        // inner and outer maximum keep zero out of a division, here and in the remainder below.
        const int shares = std::max<int>(free.size() / std::max<size_t>(byProgram.size(), 1), 1);
        const Grouping ways[] = {
            GroupBy([](auto& one) { return std::pair(GetStaffKey(one), one.GetProgram()); }),
            GroupBy([&](auto& one) { return std::pair(GetStaffKey(one) % shares, one.GetProgram()); }),
            GroupBy([](auto& one) { return std::pair(GetStaffKey(one), 0); }),
            GroupBy([](auto& one) { return std::pair(one.GetProgram(), one.GetTranspose()); }),
            byProgram,
        };
        for (const Grouping& way : ways) {
            if (way.size() <= free.size())
                return way;
        }
        // With more groups than channels, the first in key order get one, and PackMelodic reports
        // that the rest did not fit.
        return ways[0];
    }

    // Instruments without notes must not set up the channel of others: when none is left they go to the silent port.
    bool PackMelodic()
    {
        bool fits = true;
        for (const auto& [key, group] : ChooseGrouping())
            fits = GiveChannelTo(group) && fits;
        if (!GiveChannelTo(withoutNotes))
            Put(withoutNotes, {0, 0});
        return fits;
    }

    const std::vector<CMidiOutPort>& ports;
    const uint32_t portMask;
    const bool drums;
    Instruments movable;
    Instruments withNotes; ///< the movable ones, in two lists
    Instruments withoutNotes;
    std::set<Place> reserved;
    std::vector<Place> free;
    size_t given = 0; ///< of the free channels
};

} // namespace

bool AssignChannels(const CMidiInstrumentList& list, const std::vector<CMidiOutPort>& ports, uint32_t portMask)
{
    const bool melodicFit = ChannelAssigner(list, ports, portMask, false).Assign();
    // The drum run stands on the left of the operator, so it takes place even if the melodic
    // instruments did not fit.
    return ChannelAssigner(list, ports, portMask, true).Assign() && melodicFit;
}

} // namespace vx

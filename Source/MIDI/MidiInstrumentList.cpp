/*
 * Creates, finds and removes the instruments of a document. The vector holds shared pointers while
 * an instrument points back through its list member, so adding or removing one must keep both in
 * step. The solo and drum members refer to entries of the same vector and are cleared when Delete
 * takes out the one they name. Changes gather as flags on the instruments, until
 * UpdatePortAssignment sorts the list and has ports and channels given out, which it puts off
 * while an instrument is registered with the output.
 */
#include "MIDI/MidiInstrumentList.h"

#include "MIDI/Events/MidiTrackEvent.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiEventOrder.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Resources/ResourceTables.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <algorithm>
#include <array>

namespace vx {

// Shared owners may keep an instrument alive beyond this point, and its back pointer would dangle.
CMidiInstrumentList::~CMidiInstrumentList()
{
    for (const auto& instrument : instruments)
        instrument->list = nullptr;
}

CMidiInstrument* CMidiInstrumentList::FindById(int32_t id) const
{
    const auto found =
        std::find_if(instruments.begin(), instruments.end(), [&](const auto& own) { return own->GetId() == id; });
    return found == instruments.end() ? nullptr : found->get();
}

std::shared_ptr<CMidiInstrument> CMidiInstrumentList::NewInstrument()
{
    return instruments.emplace_back(std::make_shared<CMidiInstrument>(document.NextObjectId(), this));
}

CMidiInstrument& CMidiInstrumentList::NewChannelInstrument(int channel, int port)
{
    CMidiInstrument& instrument = *NewInstrument();
    instrument.program = 0;
    instrument.transposition = 0;
    instrument.port = port;
    instrument.channel = static_cast<uint8_t>(channel);
    instrument.drum = channel == DrumChannel;
    instrument.fixedAssignment = true;
    return instrument;
}

// The fallback is the first match in list order, which the sort in UpdatePortAssignment may
// change. With programs 5 and 40 on the channel, asking for 40 gives the second and asking for 7
// gives the first.
CMidiInstrument* CMidiInstrumentList::FindByChannel(int channel, int preferredProgram) const
{
    CMidiInstrument* first = nullptr;
    for (const auto& instrument : instruments) {
        if (instrument->channel != channel)
            continue;
        if (instrument->GetProgram() == preferredProgram)
            return instrument.get();
        if (first == nullptr)
            first = instrument.get();
    }
    return first;
}

int CMidiInstrumentList::FindFreeChannel(int preferred, const std::set<int>& except) const
{
    std::array<bool, ChannelCount> isTaken = {};
    isTaken[DrumChannel] = true;
    for (const int channel : except)
        isTaken[channel % ChannelCount] = true;
    // Ports are not looked at: an instrument with events blocks its channel on whichever port it
    // is. With 0, 1 and 3 taken and 2 free, a preferred 3 yields 2.
    for (const auto& instrument : instruments)
        isTaken[instrument->channel % ChannelCount] |= instrument->eventCount > 0;
    if (preferred >= 0 && preferred < ChannelCount && !isTaken[preferred])
        return preferred;
    const auto free = std::find(isTaken.begin(), isTaken.end(), false);
    return free == isTaken.end() ? -1 : static_cast<int>(free - isTaken.begin());
}

int CMidiInstrumentList::GetNameTable() const { return document.GetScore().instrumentTable.instrumentNameSet; }

void CMidiInstrumentList::Add(std::shared_ptr<CMidiInstrument> instrument)
{
    if (instrument->list == this)
        return;
    instrument->list = this;
    if (instrument->GetId() == CMidiObject::NoId)
        instrument->SetId(document.NextObjectId());
    instruments.push_back(std::move(instrument));
}

void CMidiInstrumentList::Delete(CMidiInstrument& instrument)
{
    const auto found =
        std::find_if(instruments.begin(), instruments.end(), [&](const auto& own) { return own.get() == &instrument; });
    if (found == instruments.end())
        return;
    if (midi != nullptr && instrument.eventCount + instrument.nameCount > 0) {
        for (const CMidiTrack* track : midi->CollectTracks()) {
            // Use counts can rule out a track only while nameCount is 0; otherwise the events of
            // the track are searched in any case.
            if (instrument.nameCount == 0 && track->GetInstrumentUseCount(instrument) == 0)
                continue;
            for (CMidiTrackEvent* event : track->CollectEvents()) {
                if (event->GetInstrument() == &instrument)
                    event->SetInstrument(nullptr);
            }
        }
    }
    instrument.LeaveOutput();
    if (solo == &instrument)
        solo = nullptr;
    if (drumInstrument.get() == &instrument)
        drumInstrument = nullptr;
    // The vector still owns the instrument here. The erase may destroy it, so nothing may touch
    // the reference afterwards.
    instrument.list = nullptr;
    instruments.erase(found);
}

const std::shared_ptr<CMidiInstrument>& CMidiInstrumentList::GetDrumInstrument()
{
    // Also true after Delete has dropped the former drum instrument, so the next request makes
    // another with a new id.
    if (drumInstrument == nullptr) {
        drumInstrument = NewInstrument();
        CString name;
        name.LoadById(DrumInstrumentName);
        drumInstrument->SetName(name);
        drumInstrument->SetDrum(true);
        drumInstrument->SetProgramValue(0);
        drumInstrument->SetTranspose(0);
    }
    return drumInstrument;
}

void CMidiInstrumentList::SetSolo(CMidiInstrument* instrument)
{
    if (instrument == nullptr || instrument->list == this)
        solo = instrument;
}

bool CMidiInstrumentList::UpdatePortAssignment()
{
    if (midi == nullptr ||
        std::none_of(instruments.begin(), instruments.end(), [](const auto& own) { return own->changed; }))
        return true;
    // The changed flags stay set on this way out, so a call after playing has ended tries again.
    if (std::any_of(instruments.begin(), instruments.end(), [](const auto& own) { return own->IsRegistered(); }))
        return false;
    for (const auto& instrument : instruments)
        instrument->changed = false;
    // Entries that compare equal keep their order, and pointers to instruments stay valid, since
    // just the shared pointers move.
    std::stable_sort(instruments.begin(), instruments.end(),
                     [](const auto& a, const auto& b) { return InstrumentOrderLess(*a, *b); });
    return GetMidiOutputManager().AssignInstruments(*midi);
}

void CMidiInstrumentList::MarkAllChanged()
{
    for (const auto& instrument : instruments)
        instrument->changed = true;
}

} // namespace vx

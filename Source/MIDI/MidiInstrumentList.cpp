#include "MIDI/MidiInstrumentList.h"

#include "Resources/ResourceTables.h"
#include "Score/ScoreDocument.h"

#include <algorithm>

namespace vx {

constexpr TextId DrumInstrumentName = 63037;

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
    if (solo == &instrument)
        solo = nullptr;
    if (drumInstrument.get() == &instrument)
        drumInstrument = nullptr;
    instrument.list = nullptr;
    instruments.erase(found);
}

const std::shared_ptr<CMidiInstrument>& CMidiInstrumentList::GetDrumInstrument()
{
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

} // namespace vx

/*
 * Keeps the pointers of a score object and its MIDI object in agreement: SetPartner sets both,
 * CScoreSyncObject::Unlink clears both, and the MIDI half passes its calls on to these.
 */
#include "Score/ScoreSyncObject.h"

#include "MIDI/MidiSyncObject.h"

#include <utility>

namespace vx {

void CScoreSyncObject::SetPartner(CMidiSyncObject* midiObject)
{
    if (midiObject == partner)
        return;
    Unlink();
    if (midiObject == nullptr)
        return;
    // Frees the MIDI object from an earlier score object, which would otherwise still point to it.
    midiObject->Unlink();
    partner = midiObject;
    midiObject->partner = this;
}

CMidiSyncObject* CScoreSyncObject::Unlink()
{
    if (partner != nullptr)
        partner->partner = nullptr;
    return std::exchange(partner, nullptr);
}

void CMidiSyncObject::SetPartner(CScoreSyncObject* scoreObject)
{
    if (scoreObject != nullptr)
        scoreObject->SetPartner(this);
    else
        Unlink();
}

CScoreSyncObject* CMidiSyncObject::Unlink()
{
    CScoreSyncObject* former = partner;
    if (former != nullptr)
        former->Unlink();
    return former;
}

} // namespace vx

#pragma once

namespace vx {

class CMidiSyncObject;

/// The score half of the link between a score object and the MIDI object that plays it; see CMidiSyncObject.
class CScoreSyncObject
{
public:
    CScoreSyncObject() = default;
    CScoreSyncObject(const CScoreSyncObject&) = delete;
    CScoreSyncObject& operator=(const CScoreSyncObject&) = delete;
    virtual ~CScoreSyncObject() { Unlink(); }

    CMidiSyncObject* GetPartner() const { return partner; }
    void SetPartner(CMidiSyncObject* midiObject); ///< Both objects lose the partners that they had. Null only unlinks.
    CMidiSyncObject* Unlink();                    ///< Returns the partner that it had.

private:
    friend class CMidiSyncObject;

    CMidiSyncObject* partner = nullptr;
};

} // namespace vx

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
    void SetPartner(CMidiSyncObject* midiObject); ///< both lose the partners they had; null only unlinks
    CMidiSyncObject* Unlink();                    ///< the partner it had

private:
    friend class CMidiSyncObject;

    CMidiSyncObject* partner = nullptr;
};

} // namespace vx

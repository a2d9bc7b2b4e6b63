#pragma once

namespace vx {

class CScoreSyncObject;

/// The MIDI half of the link between a score object and the MIDI object that plays it. A link is always one to one and
/// known to both; it ends with either of them.
class CMidiSyncObject
{
public:
    CMidiSyncObject() = default;
    CMidiSyncObject(const CMidiSyncObject&) = delete;
    CMidiSyncObject& operator=(const CMidiSyncObject&) = delete;
    virtual ~CMidiSyncObject() { Unlink(); }

    CScoreSyncObject* GetPartner() const { return partner; }
    void SetPartner(CScoreSyncObject* scoreObject); ///< both lose the partners they had; null only unlinks
    CScoreSyncObject* Unlink();                     ///< the partner it had

private:
    friend class CScoreSyncObject;

    CScoreSyncObject* partner = nullptr;
};

} // namespace vx

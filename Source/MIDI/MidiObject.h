#pragma once

#include "MIDI/MidiSyncObject.h"

#include <cstdint>

namespace vx {

/// Whatever a MIDI model is made of. What plays a score object has its partner's id.
class CMidiObject : public CMidiSyncObject
{
public:
    static constexpr int32_t NoId = -1;

    explicit CMidiObject(int32_t id = NoId) : id(id) {}

    int32_t GetId() const { return id; }
    void SetId(int32_t newId) { id = newId; } ///< once, when an object without one joins a document

    virtual bool GetMark() const { return marked; }
    virtual void SetMark() { marked = true; }
    virtual void ClearMark() { marked = false; }

    virtual bool IsSelected() const { return selected; }
    virtual void Select() { selected = true; }
    virtual void Deselect() { selected = false; }

    // The selection as it was before the user began to change it
    virtual bool GetSavedSelection() const { return savedSelection; }
    virtual void SetSavedSelection(bool on) { savedSelection = on; }
    bool SaveSelection(); ///< what was saved

private:
    int32_t id;
    bool marked = false;
    bool selected = false;
    bool savedSelection = false;
};

} // namespace vx

/*
 * Stores an object's current selection through accessors that subclasses may override.
 */
#include "MIDI/MidiObject.h"

namespace vx {

bool CMidiObject::SaveSelection()
{
    SetSavedSelection(IsSelected());
    return GetSavedSelection();
}

} // namespace vx

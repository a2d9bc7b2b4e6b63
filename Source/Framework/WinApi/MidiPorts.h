#pragma once

#include "Framework/Core/String.h"
#include "Framework/Platform/MidiPortManager.h"

namespace vx {

// The system's MIDI ports, through the program's MidiPortManager. Without one every function answers MidiError, and
// there are no ports. Any thread may call them.

struct MidiOutCaps
{
    CString name; ///< the same from one run to the next
};

int32_t GetMidiOutDeviceCount();
MidiResult GetMidiOutDeviceCaps(int32_t number, MidiOutCaps& caps);
int32_t GetMidiInDeviceCount();

// Who opens a port closes it
MidiResult OpenMidiOutPort(MidiPort*& opened, int32_t number);
MidiResult OpenMidiInPort(MidiPort*& opened, int32_t number, MidiInCallback callback, uintptr_t value);
MidiResult CloseMidiPort(MidiPort* port);

/// The word has the status byte in bits 0 to 7 and the data bytes above.
MidiResult SendMidiShortMessage(MidiPort* port, uint32_t word);
MidiResult ResetMidiPort(MidiPort* port); ///< nothing to do: the sequencer ends its notes itself

// The callback gets messages between these two
MidiResult StartMidiInPort(MidiPort* port);
MidiResult StopMidiInPort(MidiPort* port);

// The system's ports have no volume of their own: both answer MidiNotSupported
MidiResult GetMidiOutVolume(MidiPort* port, uint32_t& volume);
MidiResult SetMidiOutVolume(MidiPort* port, uint32_t volume);

} // namespace vx

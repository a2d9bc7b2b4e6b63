#pragma once

namespace vx {

// The one lock of the sequencer, its buffers and its devices. A thread that holds it may take it again.
//
// The clock's thread only ever tries it: whoever stops the clock holds the lock while waiting for that thread to end.
void LockMidi();
void UnlockMidi();
bool TryLockMidi();

/// Holds the lock for as long as it lives.
class MidiLock
{
public:
    MidiLock() { LockMidi(); }
    ~MidiLock() { UnlockMidi(); }
    MidiLock(const MidiLock&) = delete;
    MidiLock& operator=(const MidiLock&) = delete;
};

} // namespace vx

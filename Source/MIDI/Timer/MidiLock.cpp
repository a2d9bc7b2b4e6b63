#include "MIDI/Timer/MidiLock.h"

#include <mutex>

namespace vx {

namespace {

std::recursive_mutex midiMutex;

} // namespace

void LockMidi() { midiMutex.lock(); }

void UnlockMidi() { midiMutex.unlock(); }

bool TryLockMidi() { return midiMutex.try_lock(); }

} // namespace vx

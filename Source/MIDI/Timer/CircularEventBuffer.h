#pragma once

#include <cstdint>
#include <functional>
#include <optional>

/// The rings through which timed messages reach the sequencer's clock, and recorded ones leave it. A ring has a
/// direction. What has been taken stays on its other side for a while, and can be taken again after a turn.
///
/// Any thread may call these functions; each holds the MIDI lock.
namespace vx {

struct SequencerEvent
{
    /// As a message: the clock goes on from this event's time at once.
    static constexpr uint32_t Rebase = 0x80000000;

    int32_t time = 0;            ///< in ticks
    uint32_t forwardMessage = 0; ///< a short message or a command, see MidiTypes.h; 0 only marks a time
    uint32_t backwardMessage = 0;
    uint64_t forwardCookie = 0; ///< handed to the listener when the event is taken
    uint64_t backwardCookie = 0;
};

struct CircularEventBuffer;

/// Each side takes a quarter of the capacity, and a third of it is kept of what has been taken.
CircularEventBuffer* AllocCircularBuffer16(uint32_t capacity);
void FreeCircularBuffer16(CircularEventBuffer* buffer);  ///< the sequencer forgets it
void ClearCircularBuffer16(CircularEventBuffer* buffer); ///< keeps its direction and what is pending

bool PutEvent16(CircularEventBuffer* buffer, const SequencerEvent& event); ///< returns false when there is no room
std::optional<SequencerEvent> GetEvent16(CircularEventBuffer* buffer);
std::optional<SequencerEvent> PeekEvent16(const CircularEventBuffer* buffer); ///< what GetEvent16 would take
std::optional<SequencerEvent> GetLastPutEvent16(const CircularEventBuffer* buffer);
int32_t
GetLastPutTime16(const CircularEventBuffer* buffer); ///< without an event, the time at which the direction begins
void ChangeStoredEvents16(CircularEventBuffer* buffer, const std::function<void(SequencerEvent&)>& change);

// Of the side that lies ahead
int32_t CountEventsAhead16(const CircularEventBuffer* buffer);
bool IsBufEmpty16(const CircularEventBuffer* buffer);
bool IsBufFull16(const CircularEventBuffer* buffer);

// Positive is forwards, negative backwards. With 0 the clock takes nothing.
int32_t CBufGetDir16(const CircularEventBuffer* buffer);
void CBufSetDir16(CircularEventBuffer* buffer, int32_t direction);
void ChangeDir16(CircularEventBuffer* buffer); ///< steps over one event and turns round

// Notifications that are on their way: that few events lie ahead (BUFFEREMPTY), where the clock is (PERIOD), and
// that something was played in (INPUTEVENT). The sequencer sets these when it posts one, and posts no other of that
// kind until the listener has cleared it.
bool IsPending_WM_BUFFEREMPTY16(const CircularEventBuffer* buffer);
void SetPending_WM_BUFFEREMPTY16(CircularEventBuffer* buffer, bool pending);
bool IsPending_WM_PERIOD16(const CircularEventBuffer* buffer);
void SetPending_WM_PERIOD16(CircularEventBuffer* buffer, bool pending);
bool IsPending_WM_INPUTEVENT16(const CircularEventBuffer* buffer);
void SetPending_WM_INPUTEVENT16(CircularEventBuffer* buffer, bool pending);
// Taken events are all posted, and counted up and down. Pending means that the listener has fallen far behind.
bool IsPending_WM_TAKENEVENT16(const CircularEventBuffer* buffer);
void SetPending_WM_TAKENEVENT16(CircularEventBuffer* buffer, bool oneMore);
void ClearAllPending16(CircularEventBuffer* buffer);

} // namespace vx

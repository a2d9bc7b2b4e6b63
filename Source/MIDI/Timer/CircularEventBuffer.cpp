#include "MIDI/Timer/CircularEventBuffer.h"

#include "MIDI/Timer/MidiLock.h"
#include "MIDI/Timer/Sequencer.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

constexpr int32_t TakenEventsThatThrottle = 30;
constexpr int32_t TakenEventsThatRelease = 20;

} // namespace

// Places count on without end in both directions; At folds them into the ring.
struct CircularEventBuffer
{
    struct Side
    {
        int step;
        int64_t write = 0; ///< where its next event goes
        int32_t count = 0;
    };

    struct Pending
    {
        bool bufferEmpty = false;
        bool period = false;
        bool input = false;
        bool throttled = false;
        int32_t takenEvents = 0;
    };

    explicit CircularEventBuffer(uint32_t capacity) : ring(capacity) {}

    int32_t GetCapacity() const { return static_cast<int32_t>(ring.size()); }
    int32_t GetThreshold() const { return GetCapacity() / 4; }
    int32_t GetHistoryLimit() const { return GetCapacity() / 3; }

    size_t IndexOf(int64_t place) const { return (place % GetCapacity() + GetCapacity()) % GetCapacity(); }
    SequencerEvent& At(int64_t place) { return ring[IndexOf(place)]; }
    const SequencerEvent& At(int64_t place) const { return ring[IndexOf(place)]; }

    Side& Ahead() { return direction > 0 ? forward : backward; }
    const Side& Ahead() const { return direction > 0 ? forward : backward; }
    Side& Behind() { return direction > 0 ? backward : forward; }
    const Side& Behind() const { return direction > 0 ? backward : forward; }
    int64_t GetNextPlace() const { return current.value_or(Behind().write) + Ahead().step; }

    bool Put(Side& side, const SequencerEvent& event)
    {
        if (side.count >= GetThreshold())
            return false;
        At(side.write) = event;
        side.write += side.step;
        ++side.count;
        return true;
    }

    std::vector<SequencerEvent> ring;
    Side forward = {+1};
    Side backward = {-1};
    std::optional<int64_t> current; ///< the event that was taken last
    int32_t direction = 1;
    Pending pending;
};

CircularEventBuffer* AllocCircularBuffer16(uint32_t capacity)
{
    return capacity == 0 ? nullptr : new CircularEventBuffer(capacity);
}

void FreeCircularBuffer16(CircularEventBuffer* buffer)
{
    const MidiLock lock;
    TheSequencer().ForgetBuffer(buffer);
    delete buffer;
}

void ClearCircularBuffer16(CircularEventBuffer* buffer)
{
    const MidiLock lock;
    buffer->forward = {+1};
    buffer->backward = {-1};
    buffer->current.reset();
}

// The first event of an empty ring counts on both sides.
bool PutEvent16(CircularEventBuffer* buffer, const SequencerEvent& event)
{
    const MidiLock lock;
    if (buffer->forward.write == buffer->backward.write)
        return buffer->Put(buffer->forward, event) && buffer->Put(buffer->backward, event);
    return buffer->direction != 0 && buffer->Put(buffer->Ahead(), event);
}

std::optional<SequencerEvent> GetEvent16(CircularEventBuffer* buffer)
{
    const MidiLock lock;
    if (IsBufEmpty16(buffer))
        return std::nullopt;
    buffer->current = buffer->GetNextPlace();
    --buffer->Ahead().count;
    CircularEventBuffer::Side& history = buffer->Behind();
    const int32_t dropped = std::max(++history.count - buffer->GetHistoryLimit(), 0);
    history.count -= dropped;
    history.write -= dropped * history.step;
    return buffer->At(*buffer->current);
}

std::optional<SequencerEvent> PeekEvent16(const CircularEventBuffer* buffer)
{
    const MidiLock lock;
    if (IsBufEmpty16(buffer))
        return std::nullopt;
    return buffer->At(buffer->GetNextPlace());
}

std::optional<SequencerEvent> GetLastPutEvent16(const CircularEventBuffer* buffer)
{
    const MidiLock lock;
    if (IsBufEmpty16(buffer))
        return std::nullopt;
    return buffer->At(buffer->Ahead().write - buffer->Ahead().step);
}

int32_t GetLastPutTime16(const CircularEventBuffer* buffer)
{
    const MidiLock lock;
    const std::optional<SequencerEvent> last = GetLastPutEvent16(buffer);
    return last ? last->time : buffer->direction > 0 ? 0 : INT32_MAX;
}

void ChangeStoredEvents16(CircularEventBuffer* buffer, const std::function<void(SequencerEvent&)>& change)
{
    const MidiLock lock;
    for (int64_t place = buffer->backward.write + 1; place < buffer->forward.write; ++place)
        change(buffer->At(place));
}

int32_t CountEventsAhead16(const CircularEventBuffer* buffer)
{
    const MidiLock lock;
    return buffer->Ahead().count;
}

bool IsBufEmpty16(const CircularEventBuffer* buffer) { return CountEventsAhead16(buffer) == 0; }

bool IsBufFull16(const CircularEventBuffer* buffer) { return CountEventsAhead16(buffer) >= buffer->GetThreshold(); }

int32_t CBufGetDir16(const CircularEventBuffer* buffer)
{
    const MidiLock lock;
    return buffer->direction;
}

void CBufSetDir16(CircularEventBuffer* buffer, int32_t direction)
{
    const MidiLock lock;
    buffer->direction = direction;
}

void ChangeDir16(CircularEventBuffer* buffer)
{
    const MidiLock lock;
    GetEvent16(buffer);
    buffer->direction = -buffer->direction;
}

// Notifications

bool IsPending_WM_BUFFEREMPTY16(const CircularEventBuffer* buffer)
{
    const MidiLock lock;
    return buffer->pending.bufferEmpty;
}

void SetPending_WM_BUFFEREMPTY16(CircularEventBuffer* buffer, bool pending)
{
    const MidiLock lock;
    buffer->pending.bufferEmpty = pending;
}

bool IsPending_WM_PERIOD16(const CircularEventBuffer* buffer)
{
    const MidiLock lock;
    return buffer->pending.period;
}

void SetPending_WM_PERIOD16(CircularEventBuffer* buffer, bool pending)
{
    const MidiLock lock;
    buffer->pending.period = pending;
}

bool IsPending_WM_INPUTEVENT16(const CircularEventBuffer* buffer)
{
    const MidiLock lock;
    return buffer->pending.input;
}

void SetPending_WM_INPUTEVENT16(CircularEventBuffer* buffer, bool pending)
{
    const MidiLock lock;
    buffer->pending.input = pending;
}

bool IsPending_WM_TAKENEVENT16(const CircularEventBuffer* buffer)
{
    const MidiLock lock;
    return buffer->pending.throttled;
}

void SetPending_WM_TAKENEVENT16(CircularEventBuffer* buffer, bool oneMore)
{
    const MidiLock lock;
    CircularEventBuffer::Pending& pending = buffer->pending;
    pending.takenEvents += oneMore ? 1 : -1;
    if (pending.takenEvents >= TakenEventsThatThrottle)
        pending.throttled = true;
    else if (pending.takenEvents <= TakenEventsThatRelease)
        pending.throttled = false;
}

void ClearAllPending16(CircularEventBuffer* buffer)
{
    const MidiLock lock;
    buffer->pending = {};
}

} // namespace vx

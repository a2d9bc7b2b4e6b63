#include "MIDI/Timer/SequencerClock.h"

#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/Timers.h"
#include "MIDI/Timer/CircularEventBuffer.h"
#include "MIDI/Timer/MidiLock.h"
#include "MIDI/Timer/Sequencer.h"
#include "MIDI/Timer/SequencerListener.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <utility>

namespace vx {

namespace {

constexpr int64_t Millisecond = 1000;
constexpr uint32_t LeastPeriod = 10; // milliseconds
constexpr int64_t LeastClickDistance = 5 * Millisecond;
constexpr int32_t FewEvents = 256; // in the buffer: enough to play on while the GUI thread finds time to add more
constexpr uint32_t MostTempoMultiplier = 3;
constexpr int32_t MostMetreExponent = 15;

class SystemTimer : public ISequencerTimer
{
public:
    int64_t GetMicroseconds() override
    {
        using namespace std::chrono;
        return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
    }

    bool Start(uint32_t period) override
    {
        const auto tick = [](CMultimediaTimer*, uint32_t, uintptr_t, uintptr_t, uintptr_t) { SequencerTick(); };
        timer.reset(SetMultimediaTimer(std::max(period, LeastPeriod), 0, tick, 0, CMultimediaTimer::Periodic));
        return timer != nullptr;
    }

    void Stop() override { timer.reset(); }

private:
    std::unique_ptr<CMultimediaTimer> timer;
};

} // namespace

// Starting and stopping

ISequencerTimer& SequencerClock::GetTimer() const
{
    static SystemTimer system;
    return ownTimer != nullptr ? *ownTimer : system;
}

bool SequencerClock::Start(const ClockSettings& newSettings)
{
    if (running)
        Stop();
    if (newSettings.period == 0 || newSettings.buffer == nullptr)
        return false;
    ResetBases();
    Configure(newSettings);
    if (CBufGetDir16(settings.buffer) != 0)
        CBufSetDir16(settings.buffer, 1);

    const std::optional<SequencerEvent> first = PeekEvent16(settings.buffer);
    const int64_t start = TicksToTime(first ? first->time : settings.startTick);
    for (Beat* beat : {&primary, &secondary}) {
        beat->next = TicksToTime(settings.startTick);
        if (countInBars == 0)
            beat->AlignTo(start);
    }
    lastClick.reset();
    previousTime = start;
    SetTime(start);
    running = HasFlag(clock_flag::ExternalSync) || GetTimer().Start(settings.period);
    return running;
}

void SequencerClock::Configure(const ClockSettings& newSettings)
{
    if (!output.IsEnabled() || output.GetMask() != newSettings.portMask)
        output.Enable(newSettings.portMask);
    SetTarget(newSettings.listener, newSettings.buffer);
    settings = newSettings;
    primary.interval = settings.primaryInterval * Millisecond;
    secondary.interval = settings.secondaryInterval * Millisecond;
    previousTime = TicksToTime(settings.startTick);
}

void SequencerClock::Stop()
{
    if (std::exchange(running, false))
        GetTimer().Stop();
    EndRun();
}

void SequencerClock::SetTarget(ISequencerListener* listener, CircularEventBuffer* buffer)
{
    if (listener != settings.listener || buffer != settings.buffer)
        EndRun();
    settings.listener = listener;
    settings.buffer = buffer;
}

void SequencerClock::EndRun()
{
    ++run;
    if (settings.buffer != nullptr)
        ClearAllPending16(settings.buffer);
}

void SequencerClock::Notify(std::function<void(ISequencerListener&)> call) const
{
    if (settings.listener == nullptr)
        return;
    const auto findListener = [this, postedIn = run] {
        const MidiLock lock;
        return postedIn == run ? settings.listener : nullptr;
    };
    PostTask([findListener, call = std::move(call)] {
        if (ISequencerListener* listener = findListener())
            call(*listener);
    });
}

// Ticks

void SequencerClock::Tick()
{
    if (running)
        RunTick(true);
}

void SequencerClock::TickAt(int64_t time)
{
    SetTime(time);
    RunTick(false);
}

void SequencerClock::Pulse()
{
    Tick();
    externalTime += settings.externalPulse * Millisecond;
}

void SequencerClock::RunTick(bool onlyDue)
{
    if (settings.buffer == nullptr || std::exchange(ticking, true))
        return;
    const int64_t now = GetTime();
    ReportPosition(now);
    previousTime = now;
    if (onlyDue)
        ClickMetronome(now);
    TakeEvents(now, onlyDue);
    ticking = false;
}

void SequencerClock::ReportPosition(int64_t now)
{
    const int32_t position = TimeToTicks(now);
    const bool moved = std::abs(int64_t{position} - reportedPosition) > 1 || std::abs(now - previousTime) > Millisecond;
    if (!moved || IsPending_WM_PERIOD16(settings.buffer))
        return;
    reportedPosition = position;
    SetPending_WM_PERIOD16(settings.buffer, true);
    Notify([position](ISequencerListener& listener) { listener.OnPeriod(position); });
}

void SequencerClock::ClickMetronome(int64_t now)
{
    if (now <= secondary.next || (lastClick && std::abs(now - *lastClick) < LeastClickDistance))
        return;
    const bool beginsBar = now > primary.next;
    secondary.next = (beginsBar ? primary.next : secondary.next) + secondary.interval;
    if (beginsBar)
        primary.next += primary.interval;
    const bool accented = beginsBar && HasFlag(clock_flag::PrimaryClick);
    if (accented || HasFlag(clock_flag::SecondaryClick)) {
        output.Click(accented);
        lastClick = now;
    }
}

void SequencerClock::TakeEvents(int64_t now, bool onlyDue)
{
    CircularEventBuffer* buffer = settings.buffer;
    while (CBufGetDir16(buffer) != 0) {
        const bool forward = CBufGetDir16(buffer) > 0;
        const std::optional<SequencerEvent> event = PeekEvent16(buffer);
        if (!event)
            break;
        if ((forward ? event->forwardMessage : event->backwardMessage) == SequencerEvent::Rebase) {
            GetEvent16(buffer);
            CBufSetDir16(buffer, 1);
            ResetBases();
            SetTime(previousTime = now = TicksToTime(event->time));
            continue;
        }
        const int64_t lateness = (now - TicksToTime(event->time)) * (forward ? 1 : -1);
        if (onlyDue && lateness < 0)
            break;
        GetEvent16(buffer);
        const int64_t formerOffset = offset;
        Carry(*event, forward);
        if (offset != formerOffset) {
            offset -= onlyDue ? lateness : 0; // or a loop would lose up to a period in each round
            previousTime = now = GetTime();
        }
    }
    AskForEvents();
}

void SequencerClock::Carry(const SequencerEvent& event, bool forward)
{
    SetPending_WM_TAKENEVENT16(settings.buffer, true);
    Notify([time = event.time, cookie = forward ? event.forwardCookie : event.backwardCookie](
               ISequencerListener& listener) { listener.OnTakenEvent(time, cookie); });
    const uint32_t message = forward ? event.forwardMessage : event.backwardMessage;
    if (sequencer::IsCommand(message))
        TheSequencer().Execute(message, static_cast<uint32_t>(event.time));
    else
        output.Play(message);
}

void SequencerClock::AskForEvents()
{
    if (CountEventsAhead16(settings.buffer) > FewEvents || IsPending_WM_BUFFEREMPTY16(settings.buffer))
        return;
    SetPending_WM_BUFFEREMPTY16(settings.buffer, true);
    Notify([](ISequencerListener& listener) { listener.OnBufferEmpty(); });
}

// Time

int64_t SequencerClock::GetSourceTime() const
{
    return HasFlag(clock_flag::ExternalSync) ? externalTime : GetTimer().GetMicroseconds();
}

int64_t SequencerClock::TicksToTime(int32_t ticks) const
{
    return timeBase + std::llround((double(ticks) - tickBase) * tickLength);
}

int32_t SequencerClock::TimeToTicks(int64_t time) const
{
    const double ticks = tickBase + double(time - timeBase) / tickLength;
    return static_cast<int32_t>(std::llround(std::clamp<double>(ticks, INT32_MIN, INT32_MAX)));
}

void SequencerClock::ResetBases()
{
    tickBase = 0;
    timeBase = 0;
}

void SequencerClock::Locate(int32_t tick)
{
    SetTime(previousTime = TicksToTime(tick));
    output.AllNotesOff();
}

void SequencerClock::SetFlags(uint16_t flags)
{
    settings.flags = static_cast<uint16_t>((flags & flagsMask) | (settings.flags & ~flagsMask));
    flagsMask = 0;
}

// Tempo and metre

void SequencerClock::SetRate(int32_t ticksPerSecond, bool fixed)
{
    tickLength = 1e6 / std::max(ticksPerSecond, 1);
    rateFixed = fixed;
}

void SequencerClock::SetResolution(int32_t ticks, bool fixedRate)
{
    ticksPerWhole = std::max(ticks, 1);
    rateFixed = fixedRate;
}

void SequencerClock::SetTempo(uint32_t value, uint32_t where)
{
    const bool fromBuffer = (where & sequencer::ByUser) == 0;
    if (value <= MostTempoMultiplier)
        tempoMultiplier = std::max<int32_t>(value, 1);
    else if (fromBuffer && tempoLocked)
        return;
    else {
        tempo = static_cast<int32_t>(value);
        tempoLocked = !fromBuffer;
    }
    ApplyTempo(where);
}

void SequencerClock::SetTempoScale(int32_t numerator, int32_t denominator, uint32_t where)
{
    tempoScale = double(std::max(numerator, 1)) / std::max(denominator, 1);
    ApplyTempo(where);
}

void SequencerClock::ApplyTempo(uint32_t where)
{
    const int32_t tick =
        where == sequencer::Now ? TimeToTicks(previousTime) : static_cast<int32_t>(where & ~sequencer::ByUser);
    timeBase = TicksToTime(tick);
    tickBase = tick;

    const double wholeLength = 4.0 * tempo * tempoMultiplier * tempoScale;
    if (rateFixed)
        ticksPerWhole = static_cast<int32_t>(std::clamp<double>(wholeLength / tickLength, 1, INT32_MAX));
    else
        tickLength = wholeLength / ticksPerWhole;
    primary.ChangeInterval(GetBarLength(), timeBase);
    secondary.ChangeInterval(GetBarLength() / beatsPerBar, timeBase);
}

void SequencerClock::SetMetre(int32_t numerator, int32_t denominatorExponent)
{
    beatsPerBar = std::max(numerator, 1);
    beatsPerWhole = 1 << std::min(denominatorExponent, MostMetreExponent);
    primary.interval = GetBarLength();
    secondary.interval = GetBarLength() / beatsPerBar;
    const bool justClicked = lastClick && std::abs(previousTime - *lastClick) < LeastClickDistance;
    for (Beat* beat : {&primary, &secondary})
        beat->next = previousTime + (justClicked ? beat->interval : 0);
}

int64_t SequencerClock::GetBarLength() const
{
    return std::llround(tickLength * ticksPerWhole * beatsPerBar / beatsPerWhole);
}

void SequencerClock::Beat::AlignTo(int64_t time)
{
    if (interval <= 0)
        return;
    if (next < time)
        next += interval * ((time - next) / interval + 1);
    if (time < next - interval)
        next -= interval * ((next - time) / interval);
}

// No more than one interval lies between a change and the next beat, except after a jump of the clock.
void SequencerClock::Beat::ChangeInterval(int64_t newInterval, int64_t at)
{
    if (interval != 0)
        next = at + std::llround(std::clamp(double(next - at) / interval, -1.0, 1.0) * newInterval);
    interval = newInterval;
}

} // namespace vx

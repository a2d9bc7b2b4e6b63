#pragma once

#include "MIDI/Timer/Timer16.h"

#include <functional>
#include <optional>

namespace vx {

class SequencerOutput;
struct SequencerEvent;

/// Keeps the sequencer's time, and plays the events of the buffer when they fall due. Its times are microseconds, so
/// that thousands of tempo changes do not add up their roundings.
class SequencerClock
{
public:
    explicit SequencerClock(SequencerOutput& output) : output(output) {}

    void SetTimer(ISequencerTimer* newTimer) { ownTimer = newTimer; }
    bool Start(const ClockSettings& newSettings);
    void Configure(const ClockSettings& newSettings);
    void Stop();
    bool IsRunning() const { return running; }
    const ClockSettings& GetSettings() const { return settings; }
    void SetTarget(ISequencerListener* listener, CircularEventBuffer* buffer);
    /// Calls the listener on the GUI thread, unless the clock has stopped or got another buffer by then.
    void Notify(std::function<void(ISequencerListener&)> call) const;

    void Tick();               ///< of the timer
    void TickAt(int64_t time); ///< sets the clock, and plays all events
    void Pulse();              ///< of an external clock: plays what is due, and moves on
    void RewindExternal() { externalTime = 0; }

    // Time
    int64_t GetSourceTime() const; ///< the timer's, or that of the external clock
    int64_t GetTime() const { return GetSourceTime() - offset; }
    void SetTime(int64_t time) { offset = GetSourceTime() - time; }
    int64_t TicksToTime(int32_t ticks) const;
    int32_t TimeToTicks(int64_t time) const;
    void ResetBases();

    // Commands. Where a tempo changes is given as namespace sequencer describes it.
    void SetRate(int32_t ticksPerSecond, bool fixed);
    void SetResolution(int32_t ticks, bool fixedRate);
    void SetTempo(uint32_t value, uint32_t where);
    void SetTempoScale(int32_t numerator, int32_t denominator, uint32_t where);
    void ReleaseTempoLock() { tempoLocked = false; }
    void SetMetre(int32_t numerator, int32_t denominatorExponent);
    void Locate(int32_t tick);
    void SetFlags(uint16_t flags);
    bool HasFlag(uint16_t flag) const { return (settings.flags & flag) != 0; }
    uint16_t flagsMask = 0; ///< which flags the next SetFlags changes
    int countInBars = 2;    ///< without any, the metronome falls into step with the first event

private:
    /// Bars or beats of the metronome.
    struct Beat
    {
        void AlignTo(int64_t time);
        void ChangeInterval(int64_t newInterval, int64_t at);

        int64_t interval = 0;
        int64_t next = 0;
    };

    ISequencerTimer& GetTimer() const;
    void EndRun();
    void RunTick(bool onlyDue);
    void ReportPosition(int64_t now);
    void ClickMetronome(int64_t now);
    void TakeEvents(int64_t now, bool onlyDue);
    void Carry(const SequencerEvent& event, bool forward);
    void AskForEvents();
    void ApplyTempo(uint32_t where);
    int64_t GetBarLength() const;

    SequencerOutput& output;
    ISequencerTimer* ownTimer = nullptr; ///< null for the system's
    ClockSettings settings;
    bool running = false;
    bool ticking = false;
    uint64_t run = 0; ///< counts up whenever the notifications that are on their way lose their meaning

    int64_t offset = 0;
    int64_t externalTime = 0;
    int64_t previousTime = 0; ///< of the last tick
    int32_t reportedPosition = 0;

    int32_t tickBase = 0; ///< where the tempo last changed
    int64_t timeBase = 0;
    double tickLength = 1e6 / 96;
    int32_t ticksPerWhole = 96;
    bool rateFixed = false; ///< a tempo changes the resolution, not the length of a tick
    int32_t tempo = 500000;
    int32_t tempoMultiplier = 1;
    double tempoScale = 1;
    bool tempoLocked = false; ///< the tempos in the buffer are ignored

    int32_t beatsPerBar = 4;
    int32_t beatsPerWhole = 4;
    Beat primary;
    Beat secondary;
    std::optional<int64_t> lastClick;
};

} // namespace vx

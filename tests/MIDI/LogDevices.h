/*
 * Lets a test run the sequencer by hand and read what it sends, with no synthesiser behind it.
 * ManualTimer takes the place of the sequencer's timer and calls SequencerTick as its own clock
 * advances. LogDevices registers two output devices whose send function appends to the entries of
 * the current log, stamped with the ManualTimer's time or, without one, with the steady clock. The
 * log keeps a plain pointer to the timer, so the timer must be created first and outlive it.
 * EventLoop supplies the application object through which Pass delivers queued notifications.
 */
#pragma once

#include "MIDI/MidiTypes.h"
#include "MIDI/NativeSounds/NativeSoundsDevice.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "MIDI/Timer/MidiLock.h"
#include "MIDI/Timer/Timer16.h"

#include <QCoreApplication>

#include <chrono>
#include <set>
#include <vector>

namespace vx {

/// While it lives, the sequencer's time moves only when it is told to.
class ManualTimer : public ISequencerTimer
{
public:
    // In milliseconds. Pass moves in whole periods and rounds up: a duration of 25 gives three
    // ticks and 30 ms, and 0 gives none.
    static constexpr int Period = 10;

    ManualTimer() { SetSequencerTimer16(this); }
    ~ManualTimer() override
    {
        // Stopped before it is taken out, so that no running timer is left with a pointer to this
        // object.
        StopTimer16();
        SetSequencerTimer16(nullptr);
    }

    int64_t GetMicroseconds() override { return milliseconds * 1000; }
    // The period asked for is ignored, as ticks come from Pass alone.
    bool Start(uint32_t) override { return true; }
    void Stop() override {}

    /// Without events, it is as if the GUI thread were busy.
    void Pass(int duration, bool withEvents = true)
    {
        for (int passed = 0; passed < duration; passed += Period) {
            // The clock moves first, so the tick already sees the new time.
            milliseconds += Period;
            SequencerTick();
            if (withEvents)
                QCoreApplication::processEvents();
        }
    }

    int64_t milliseconds = 0;
};

/// Stands in for the program's synthesisers: ports 1 and 2, which write down each message with its time.
class LogDevices
{
public:
    struct Entry
    {
        double time;      ///< in milliseconds
        uint32_t message; ///< with the port
    };

    explicit LogDevices(ManualTimer* timer = nullptr) : timer(timer)
    {
        // Static because its address is handed over and used after the constructor returns. The
        // functions can't capture anything, which is why they reach the log through current.
        static constexpr CustomMidiOutProcs procs = {
            [] { return 2u; },
            [](uint32_t device, tagMIDIOUTCAPSA& caps) {
                caps.name = device == 0 ? "Soundfont A" : "Soundfont B";
                return MidiSuccess;
            },
            [](CNativeSoundsDevice*& opened, uint32_t device) {
                opened = new Device(device);
                return MidiSuccess;
            },
            [](CNativeSoundsDevice* device) {
                delete device;
                return MidiSuccess;
            },
            [](CNativeSoundsDevice*) { return MidiSuccess; },
            [](CNativeSoundsDevice* device, uint32_t message) {
                // The port goes into the top byte, one above the device's index: device 0 turns
                // 0x403C90 into 0x01403C90.
                current->entries.push_back({current->GetTime(), message | (device->GetIndex() + 1) << 24});
                return MidiSuccess;
            },
            [](CNativeSoundsDevice*, uint32_t&) { return MidiNotSupported; },
            [](CNativeSoundsDevice*, uint32_t) { return MidiNotSupported; },
        };
        // The sound system is stopped before the log and the functions are exchanged, and enabled
        // once both are in place.
        StopSoundSystem();
        current = this;
        RegisterCustomMidiOutProcs16(&procs);
        EnableSound16(GetMidiOutputManager().GetPortMask());
    }
    ~LogDevices() { StopSoundSystem(); }

    /// Forgets what has been sent, and counts the time from now.
    void Clear()
    {
        const MidiLock lock;
        entries.clear();
        // GetTime has already taken off the old origin, so adding it gives the clock's own time:
        // with the clock at 500 and an origin of 200, 300 is added and the count starts at 0.
        origin += GetTime();
    }

    // Without kinds, it gives all messages.
    std::vector<Entry> Get(const std::set<int32_t>& kinds = {}) const
    {
        const MidiLock lock;
        std::vector<Entry> found;
        for (const Entry& entry : entries) {
            if (kinds.empty() || kinds.count(MessageKind(entry.message)) != 0)
                found.push_back(entry);
        }
        return found;
    }

    /// The keys that are down.
    std::vector<int> GetSounding() const
    {
        std::set<std::tuple<int, int, int>> down;
        for (const auto& [time, message] : Get()) {
            const int port = MessagePort(message);
            const int channel = MessageChannel(message);
            if (MessageKind(message) == status::NoteOn)
                down.insert({port, channel, FirstData(message)});
            if (MessageKind(message) == status::NoteOff)
                down.erase({port, channel, FirstData(message)});
            // The set is sorted by port, channel and key, so the keys of one channel lie together
            // and go as one range.
            if (MessageKind(message) == status::ControlChange && FirstData(message) == controller::AllSoundOff)
                down.erase(down.lower_bound({port, channel, 0}), down.lower_bound({port, channel, KeyCount}));
        }
        std::vector<int> keys;
        for (const auto& [port, channel, key] : down)
            keys.push_back(key);
        return keys;
    }

private:
    // Sending does nothing here, because the log is written by the registered function.
    struct Device : CNativeSoundsDevice
    {
        using CNativeSoundsDevice::CNativeSoundsDevice;
        bool Open() override { return true; }
        bool Close() override { return true; }
        bool Reset() override { return true; }
        std::optional<uint32_t> GetVolume() const override { return {}; }
        bool SetVolume(uint32_t) override { return false; }
        bool SendEvent(uint32_t) override { return true; }
    };

    double GetTime() const
    {
        const std::chrono::duration<double, std::milli> real = std::chrono::steady_clock::now().time_since_epoch();
        return (timer != nullptr ? double(timer->milliseconds) : real.count()) - origin;
    }

    // The log made last receives the messages.
    static inline LogDevices* current = nullptr;
    ManualTimer* timer;
    double origin = 0;
    std::vector<Entry> entries;
};

/// An event loop for the sequencer's notifications.
class EventLoop
{
    // QCoreApplication keeps referring to the count and the arguments, so they are members and
    // stand before it.
    int count = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    QCoreApplication application{count, arguments};
};

} // namespace vx

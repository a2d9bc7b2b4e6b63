/*
 * Builds a Standard MIDI File in memory from chained calls that give times in ticks. Track() opens
 * a track, and the event calls after it store raw bytes with an absolute time in the newest track.
 * Nothing is encoded until Finish(), which orders each track by time, turns the times into deltas
 * and adds the chunk headers. Band() makes longer pieces with the same calls and a seeded
 * generator.
 */
#pragma once

#include "MIDI/MidiTypes.h"

#include <algorithm>
#include <random>
#include <string>
#include <vector>

namespace vx {

/// Puts MIDI files together byte by byte, without any of the code under test.
class MidiComposer
{
public:
    explicit MidiComposer(int format = 1, int division = 120) : format(format), division(division) {}

    MidiComposer& Track()
    {
        tracks.emplace_back();
        return *this;
    }

    /// Events of a track may come in any order. Those of one time keep theirs.
    MidiComposer& At(int64_t time, const std::vector<int>& bytes)
    {
        // Track() has to come first, as back() needs a track. The ints lose all but their low
        // eight bits here, which Tempo() relies on: 400000 is 0x061A80 and is written as 06 1A 80.
        tracks.back().push_back({time, MidiBytes(bytes.begin(), bytes.end())});
        return *this;
    }

    MidiComposer& Note(int64_t time, int length, int key, int channel = 0, int velocity = 90)
    {
        return At(time, {0x90 + channel, key, velocity}).At(time + length, {0x80 + channel, key, 40});
    }

    MidiComposer& Text(int64_t time, int type, const std::string& text)
    {
        std::vector<int> bytes = {0xFF, type, static_cast<int>(text.size())};
        bytes.insert(bytes.end(), text.begin(), text.end());
        return At(time, bytes);
    }

    // The denominator is given as a power of two: 3 and 3 make 3/8.
    MidiComposer& Metre(int64_t time, int numerator, int exponent)
    {
        return At(time, {0xFF, 0x58, 4, numerator, exponent, 24, 8});
    }
    MidiComposer& Tempo(int64_t time, int micro) { return At(time, {0xFF, 0x51, 3, micro >> 16, micro >> 8, micro}); }

    MidiBytes Finish() const
    {
        MidiBytes file = {'M', 'T', 'h', 'd', 0, 0, 0, 6};
        for (const size_t value : {size_t(format), tracks.size(), size_t(division)})
            Append(file, value, 2);
        for (std::vector<Event> events : tracks) {
            // This sorts a copy, so the composer stays as it was. Stability keeps a Note Off that
            // was added first ahead of a Note On at the same tick.
            std::stable_sort(events.begin(), events.end(),
                             [](const Event& a, const Event& b) { return a.time < b.time; });
            MidiBytes body;
            int64_t now = 0;
            for (const Event& event : events) {
                // Writes the delta in groups of seven bits, highest first, with bit 7 set on all
                // but the last. Leading empty groups are left out: 480 is 3 * 128 + 96 and becomes
                // 83 60.
                for (int shift = 28; shift > 0; shift -= 7) {
                    if ((event.time - now) >> shift != 0)
                        body.push_back(static_cast<uint8_t>((event.time - now) >> shift | 0x80));
                }
                body.push_back((event.time - now) & 0x7F);
                body.insert(body.end(), event.bytes.begin(), event.bytes.end());
                now = event.time;
            }
            body.insert(body.end(), {0, 0xFF, 0x2F, 0});
            file.insert(file.end(), {'M', 'T', 'r', 'k'});
            Append(file, body.size(), 4);
            file.insert(file.end(), body.begin(), body.end());
        }
        return file;
    }

    /// A conductor track with a new metre and tempo every few bars, and tracks of notes, controllers and programs.
    static MidiBytes Band(int trackCount, int barCount, int notesInBar = 3, unsigned seed = 1)
    {
        std::mt19937 random(seed);
        const auto below = [&](int count) { return static_cast<int>(random() % count); };
        MidiComposer file;
        file.Track().Text(0, 3, "Band");
        int end = 0;
        for (int bar = 0, beats = 4; bar < barCount; ++bar, end += beats * 120) {
            if (bar % 7 == 0)
                file.Metre(end, beats = 2 + below(4), 2).Tempo(end + below(100), 400000 + below(300000));
        }
        for (int channel = 0; channel < trackCount - 1; ++channel) {
            file.Track().Text(0, 3, "Player " + std::to_string(channel)).At(0, {0xC0 + channel, channel * 3});
            file.At(end / 2, {0xC0 + channel, channel * 3 + 1});
            // Holds for each key the tick from which it is free again. A note whose key still
            // sounds is dropped, so a Note Off can belong to only one Note On.
            std::vector<int> silentFrom(KeyCount);
            const int step = end / (barCount * notesInBar);
            // The longest note has 1200 ticks, so one that starts before end - 1300 is over before
            // the last bar ends.
            for (int time = 0; time < end - 1300; time += 1 + below(2 * step)) {
                const int key = 30 + below(70);
                const int length = below(12) == 0 ? 1 + below(1200) : 1 + below(200);
                if (silentFrom[key] <= time) {
                    file.Note(time, length, key, channel, 1 + below(127));
                    silentFrom[key] = time + length;
                }
                if (below(6) == 0)
                    file.At(time, {(below(2) == 0 ? 0xB0 : 0xE0) + channel, 64 + below(30), below(128)});
            }
        }
        return file.Finish();
    }

private:
    struct Event
    {
        int64_t time;
        MidiBytes bytes;
    };

    static void Append(MidiBytes& bytes, size_t value, int count)
    {
        while (count-- > 0)
            bytes.push_back(static_cast<uint8_t>(value >> 8 * count));
    }

    int format;
    int division;
    std::vector<std::vector<Event>> tracks;
};

} // namespace vx

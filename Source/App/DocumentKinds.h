#pragma once

#include <cstdint>

namespace vx {

/// The kinds of document windows, each with its template. They are bits, so that several can be asked for at once.
namespace window_kind {

constexpr uint32_t Score = 0x01;
constexpr uint32_t MidiOverview = 0x02;
constexpr uint32_t PianoRoll = 0x04;
constexpr uint32_t EventList = 0x08;
constexpr uint32_t Karaoke = 0x10;
constexpr uint32_t Image = 0x20;
constexpr uint32_t AnyMidi = MidiOverview | PianoRoll | EventList | Karaoke;

} // namespace window_kind

/// The bits of CVexmora4App::modeFlags.
namespace mode {

constexpr uint32_t Silent = 0x400; ///< Opening and saving ask nothing and leave the recent files alone.
constexpr uint32_t ScannerAvailable = 0x1000;
constexpr uint32_t ConvertOpenedMidi = 0x80000; ///< The next MIDI file that is opened becomes notation at once.

} // namespace mode

} // namespace vx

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

/// The bits of CVexmora4App::modeFlags. Most say what the next new or opened document is to become: a command sets one
/// just before it asks for the document, and the document clears it.
namespace mode {

constexpr uint32_t Recognize = 0x1;
constexpr uint32_t FromMidi = 0x2;
constexpr uint32_t SystemManagerAtWork = 0x10;
constexpr uint32_t Silent = 0x400; ///< Opening and saving ask nothing and leave the recent files alone.
constexpr uint32_t ScannerAvailable = 0x1000;
constexpr uint32_t FromScoreStructure = 0x2000;
constexpr uint32_t Recovery = 0x10000;
constexpr uint32_t NewMidi = 0x20000;
constexpr uint32_t WithPianoRoll = 0x40000;
constexpr uint32_t ConvertOpenedMidi = 0x80000;
constexpr uint32_t DrumTemplate = 0x100000;
constexpr uint32_t DrumMidi = 0x200000;

} // namespace mode

} // namespace vx

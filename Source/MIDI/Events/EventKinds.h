/*
 * Gives each kind of event a bit of its own, so that a set of kinds fits into one number, and
 * finds the bit for a status byte.
 */
#pragma once

#include "MIDI/MidiTypes.h"

/// Sets of kinds of events, as bits: for choosing which are listed or offered.
namespace vx::kinds {

constexpr uint16_t NotesOn = 0x1;
constexpr uint16_t NotesOff = 0x2;
constexpr uint16_t ControlChanges = 0x4;
constexpr uint16_t MetaEvents = 0x8;
constexpr uint16_t SystemMessages = 0x10;
constexpr uint16_t ProgramChanges = 0x20;
constexpr uint16_t KeyPressures = 0x40;
constexpr uint16_t ChannelPressures = 0x80;
constexpr uint16_t PitchBends = 0x100;
constexpr uint16_t Controls = ControlChanges | ProgramChanges | KeyPressures | ChannelPressures | PitchBends;
constexpr uint16_t All = NotesOn | NotesOff | Controls | MetaEvents | SystemMessages;

// For 0x90 the index is 9 & 7 = 1, so NotesOn; the channel in the low four bits does not matter.
// Meta is tested first, as by its high bits it would count as a system message.
constexpr uint16_t OfStatus(int32_t kind)
{
    constexpr uint16_t ByHighBits[] = {NotesOff,       NotesOn,          KeyPressures, ControlChanges,
                                       ProgramChanges, ChannelPressures, PitchBends,   SystemMessages};
    return kind == status::Meta ? MetaEvents : ByHighBits[kind >> 4 & 7];
}

} // namespace vx::kinds

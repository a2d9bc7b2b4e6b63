#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CMidi;
class CMidiInstrument;
class CMidiTrack;
class CString;

/// What the controls of the playback console do to a model and to the output. Instruments on one port and channel
/// share volume, balance, transposition and mute.
namespace mixer {

struct Channel
{
    CMidiTrack* track;
    CMidiInstrument* instrument;

    bool operator==(const Channel& other) const { return track == other.track && instrument == other.instrument; }
};

/// One for each instrument that a track uses, track by track.
std::vector<Channel> ListChannels(const CMidi& midi);

enum class Fader
{
    Volume,
    Balance
};

int GetLevel(const CMidiInstrument& instrument, Fader fader);       ///< 0 to 127
void SetLevel(CMidiInstrument& instrument, Fader fader, int level); ///< It is heard at once, and not kept.
/// Writes the level that it has now into the start of the music, as one step, and lets all that the music sets later
/// follow. Undo goes back to `before`.
void WriteLevel(CMidiInstrument& instrument, Fader fader, int before);
/// Instruments for which the music begins with no level keep their own. In a MIDI file, faders that were moved while it
/// played let the music set the levels again.
void ReadStartLevels(const CMidi& midi);

// What is silent is no part of the music: these two leave all levels as they are.
void SetMute(CMidiInstrument& instrument, bool on); ///< A solo is turned into mutes of all the others first.
void SetSolo(CMidiInstrument& instrument, bool on);
void SetProgram(CMidiInstrument& instrument, int program);
void SetTransposition(CMidiInstrument& instrument, int semitones);
void SetLocked(CMidiInstrument& instrument, bool on); ///< Freeing one frees all.

/// A staff that is named like an instrument of the score's table, or like another staff, also takes its sounds.
void Rename(CMidiTrack& track, const CString& name);

int GetMasterVolume(const CMidi& midi); ///< That of its loudest port, in percent.
void SetMasterVolume(CMidi& midi, int percent);
void SetMasterTransposition(CMidi& midi, int semitones);
void RestoreDefaults(CMidi& midi); ///< Assigns the channels anew, and goes back to the levels that the music has.

// Where playback begins

void ForgetCursor(CMidi& midi);       ///< Playback would otherwise begin where the user last clicked into a MIDI view.
void Seek(CMidi& midi, int32_t time); ///< It also forgets the cursor.

} // namespace mixer

} // namespace vx

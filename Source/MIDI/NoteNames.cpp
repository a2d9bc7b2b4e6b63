#include "MIDI/NoteNames.h"

namespace vx {

CString MidiNoteName(int key)
{
    constexpr int KeysInOctave = 12;
    constexpr const char* Names[KeysInOctave] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
    CString name;
    name.Format("%s-%d", Names[key % KeysInOctave], key / KeysInOctave);
    return name;
}

} // namespace vx

#include "MIDI/NoteNames.h"

#include <QCoreApplication>

namespace vx {

CString MidiNoteName(int key)
{
    constexpr int KeysInOctave = 12;
    constexpr const char* Names[KeysInOctave] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
    constexpr int KeyOfB = 11;
    const int keyInOctave = key % KeysInOctave;
    const QString letter =
        keyInOctave == KeyOfB ? QCoreApplication::translate("NoteNames", "B") : QString::fromLatin1(Names[keyInOctave]);
    return CString(QStringLiteral("%1-%2").arg(letter).arg(key / KeysInOctave));
}

} // namespace vx

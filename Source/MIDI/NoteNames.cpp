/*
 * Names a MIDI key by its letter and its octave, which counts from 0 at key 0: key 60 is "C-5".
 */
#include "MIDI/NoteNames.h"

#include "Score/ScoreUnits.h"

#include <QCoreApplication>

namespace vx {

CString MidiNoteName(int key)
{
    constexpr const char* Names[SemitonesInOctave] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
    constexpr int KeyOfB = 11;
    // The key must not be negative, or this would index before the names.
    const int keyInOctave = key % SemitonesInOctave;
    const QString letter =
        keyInOctave == KeyOfB ? QCoreApplication::translate("NoteNames", "B") : QString::fromLatin1(Names[keyInOctave]);
    return CString(QStringLiteral("%1-%2").arg(letter).arg(key / SemitonesInOctave));
}

} // namespace vx

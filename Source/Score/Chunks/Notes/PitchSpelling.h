#pragma once

#include "Score/ScoreUnits.h"

namespace vx {

/// Returns the MIDI key of a diatonic step without accidental. Steps count from the C of key 0: middle C is 35.
int KeyOfDiatonicStep(int diatonicStep);

/// How a MIDI key is written.
struct SpelledPitch
{
    int octave;     ///< Of the letter: middle C is in octave 5, and the B sharp that sounds like it in octave 4.
    int step;       ///< The letter: 0 is C, 6 is B.
    int alteration; ///< In semitones, -2 to 2.
};

/// Writes the key with this letter.
SpelledPitch SpellWithLetter(int key, int step);

/// Returns the usual spelling in a key signature of so many sharps (above 0) or flats (below 0).
SpelledPitch SpellPitch(int key, int keyValue);

} // namespace vx

#pragma once

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

namespace vx {

constexpr int StepsInOctave = 7;
constexpr int SemitonesInOctave = 12;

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

/// Spells the notes of a bar as its harmony suggests. In E major a C natural is a C in a C major chord, and a B sharp
/// where it leads to C sharp. Notes of the scale keep their names.
class BarSpelling
{
public:
    using Notes = std::vector<std::pair<int32_t, int>>; ///< When they begin, and their keys.

    /// The notes of the bars beside it say something of its harmony, too.
    BarSpelling(int keyValue, const Notes& bar, const Notes& before, const Notes& after);

    SpelledPitch Spell(int32_t start, int key) const;

private:
    bool IsInScale(int key) const;
    bool LeadsUpwards(int32_t start, int key) const;

    std::map<int32_t, std::vector<int>> chords; ///< The keys of the bar and of the next one, by when they begin.
    // Places in the circle of fifths
    int middleOfScale;
    int middleOfBar = 0; ///< The one to which the names of the bar's notes lie nearest.
};

} // namespace vx

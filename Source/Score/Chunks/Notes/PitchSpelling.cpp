#include "Score/Chunks/Notes/PitchSpelling.h"

#include <algorithm>
#include <string_view>

namespace vx {

int KeyOfDiatonicStep(int diatonicStep)
{
    constexpr int Semitones[StepsInOctave] = {0, 2, 4, 5, 7, 9, 11};
    const int letter = (diatonicStep % StepsInOctave + StepsInOctave) % StepsInOctave;
    return (diatonicStep - letter) / StepsInOctave * SemitonesInOctave + Semitones[letter];
}

SpelledPitch SpellWithLetter(int key, int step)
{
    // The letter may lie in the octave before or after the key's own.
    constexpr int HalfOctave = SemitonesInOctave / 2;
    const int aboveLetter = key - KeyOfDiatonicStep(step);
    const int octave = (aboveLetter + HalfOctave + SemitonesInOctave) / SemitonesInOctave - 1;
    return {octave, step, aboveLetter - octave * SemitonesInOctave};
}

SpelledPitch SpellPitch(int key, int keyValue)
{
    constexpr int MostAccidentals = 7;
    constexpr int HighestKey = 127;
    // For each key of the octave its letter, from seven flats to seven sharps. The accidental follows from the letter.
    // Notes outside the scale are written as in the chords that lead to its steps, and with the fewest accidentals.
    constexpr std::string_view Letters[SemitonesInOctave] = {
        "CCCCCCCCCCCBBBB", //
        "DDDDDDCCCCCCCCC", //
        "DDDDDDDDDDDDDCD", //
        "EEEEEEEEDDDDDDD", //
        "FFFEEEEEEEEEEEE", //
        "FFFFFFFFFFEEEEE", //
        "GGGGGFFFFFFFFFF", //
        "GGGGGGGGGGGGFGF", //
        "AAAAAAAGGGGGGGG", //
        "AAAAAAAAAAAAAAG", //
        "BBBBBBBBBAAAAAA", //
        "CCCCBBBBBBBBBBB", //
    };
    key = std::clamp(key, 0, HighestKey);
    const int column = MostAccidentals + std::clamp(keyValue, -MostAccidentals, MostAccidentals);
    const int step = static_cast<int>(std::string_view("CDEFGAB").find(Letters[key % SemitonesInOctave][column]));
    return SpellWithLetter(key, step);
}

} // namespace vx

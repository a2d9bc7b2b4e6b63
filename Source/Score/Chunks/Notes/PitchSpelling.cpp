#include "Score/Chunks/Notes/PitchSpelling.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <numeric>
#include <set>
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

// In the circle of fifths C has the place 0, G 1 and F -1. B sharp has the place 12, although it sounds like C.

namespace {

constexpr int MiddleOfCMajor = 2; // from F to B
constexpr int HalfScale = 3;

/// Returns the place, among those of the names that the key can have, that is nearest to another one.
int PlaceNearest(int key, int middle)
{
    constexpr int FifthsInSemitone = 7;
    constexpr int FurthestBelow = 5;
    const int above = (key * FifthsInSemitone - middle + FurthestBelow) % SemitonesInOctave;
    return middle - FurthestBelow + (above + SemitonesInOctave) % SemitonesInOctave;
}

int LetterAt(int place)
{
    constexpr int StepsInFifth = 4;
    return (place * StepsInFifth % StepsInOctave + StepsInOctave) % StepsInOctave;
}

} // namespace

BarSpelling::BarSpelling(int keyValue, const Notes& bar, const Notes& before, const Notes& after)
    : middleOfScale(MiddleOfCMajor + keyValue)
{
    for (const Notes* notes : {&bar, &after}) {
        for (const auto& [start, key] : *notes)
            chords[start].push_back(key);
    }

    // The key signature has the weight of one note, and a note beside the bar half of that.
    constexpr int FurthestModulation = 5;
    const auto distance = [](const Notes& notes, int middle) {
        return std::accumulate(notes.begin(), notes.end(), 0, [&](int sum, const auto& note) {
            return sum + std::abs(PlaceNearest(note.second, middle) - middle);
        });
    };
    int least = std::numeric_limits<int>::max();
    for (int away = 0; away <= FurthestModulation; ++away) {
        for (const int middle : {middleOfScale - away, middleOfScale + away}) {
            const int sum = 2 * (away + distance(bar, middle)) + distance(before, middle) + distance(after, middle);
            if (sum < least) {
                least = sum;
                middleOfBar = middle;
            }
        }
    }
}

bool BarSpelling::IsInScale(int key) const
{
    return std::abs(PlaceNearest(key, middleOfScale) - middleOfScale) <= HalfScale;
}

/// A chord has its harmony's names, also where one of its notes rises by a semitone.
bool BarSpelling::LeadsUpwards(int32_t start, int key) const
{
    constexpr size_t NotesOfChord = 3;
    std::set<int> together = {key % SemitonesInOctave};
    if (const auto chord = chords.find(start); chord != chords.end()) {
        for (const int other : chord->second)
            together.insert(other % SemitonesInOctave);
    }
    const auto next = chords.upper_bound(start);
    return together.size() < NotesOfChord && IsInScale(key + 1) && next != chords.end() &&
           std::find(next->second.begin(), next->second.end(), key + 1) != next->second.end();
}

SpelledPitch BarSpelling::Spell(int32_t start, int key) const
{
    if (IsInScale(key))
        return SpellWithLetter(key, LetterAt(PlaceNearest(key, middleOfScale)));
    if (LeadsUpwards(start, key))
        return SpellWithLetter(key,
                               (LetterAt(PlaceNearest(key + 1, middleOfScale)) + StepsInOctave - 1) % StepsInOctave);
    return SpellWithLetter(key, LetterAt(PlaceNearest(key, middleOfBar)));
}

} // namespace vx

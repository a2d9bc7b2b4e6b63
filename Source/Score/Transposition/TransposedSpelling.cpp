/*
 * Works out how far music moves when its key or instrument changes, and how the moved notes and
 * chord roots are then spelled. Moves between keys and instruments are counted in fifths, one for
 * each sharp, and brought back by whole octaves, so that steps and semitones stay in agreement.
 * The free functions keep nothing between calls. PitchState does: it starts from the key, and a
 * note that it writes or keeps changes what later ones on the same step need.
 */
#include "Score/Transposition/TransposedSpelling.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"
#include "Score/ScoreUnits.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace vx {

namespace {

constexpr int MostSigns = 7;
constexpr TransposeInterval Fifth = {4, 7};
constexpr int LargestAlteration = 2;

// Not negative for a positive divisor, unlike %: -4 by 7 gives 3.
int Modulo(int value, int divisor) { return (value % divisor + divisor) % divisor; }

TransposeInterval Shifted(TransposeInterval interval, int octaves)
{
    return {interval.steps + octaves * StepsInOctave, interval.semitones + octaves * SemitonesInOctave};
}

uint8_t AccidentalCode(int alteration)
{
    // Ordered from -2 to 2, so an alteration beyond that would read outside the table.
    // TransposePitch sees to it; for Keep, the caller must.
    constexpr uint8_t Codes[] = {CNoteChunk::DoubleFlat, CNoteChunk::Flat, CNoteChunk::Natural, CNoteChunk::Sharp,
                                 CNoteChunk::DoubleSharp};
    return Codes[alteration + LargestAlteration];
}

} // namespace

int NormalizeKey(int key)
{
    // Twelve fifths lead back to the same sound: 8 sharps become 4 flats.
    while (std::abs(key) > MostSigns)
        key += key < 0 ? SemitonesInOctave : -SemitonesInOctave;
    return key;
}

TransposeInterval IntervalBetweenKeys(int fromKey, int toKey, MoveNotes direction)
{
    if (direction == MoveNotes::Not)
        return {};
    // Each sharp more is a fifth up. The result is brought within the octave above.
    const int fifths = NormalizeKey(toKey) - fromKey;
    const int steps = fifths * Fifth.steps;
    // From C to G is one fifth, {4, 7}. From C to F it is {-4, -7}, which an octave more turns
    // into {3, 5}.
    const TransposeInterval upward =
        Shifted({steps, fifths * Fifth.semitones}, (Modulo(steps, StepsInOctave) - steps) / StepsInOctave);
    switch (direction) {
    case MoveNotes::Up:
        // With no steps to go, up means a whole octave, even between equal keys.
        return Shifted(upward, upward.steps == 0 ? 1 : 0);
    case MoveNotes::Down:
        return Shifted(upward, -1);
    default:
        // More than half an octave up is nearer from the other side: {4, 7} becomes {-3, -5}.
        return Shifted(upward, upward.steps > StepsInOctave / 2 || upward.semitones > SemitonesInOctave / 2 ? -1 : 0);
    }
}

TransposeInterval IntervalOfSemitones(int semitones)
{
    constexpr int Steps[SemitonesInOctave + 1] = {0, 0, 1, 2, 2, 3, 3, 4, 5, 5, 6, 6, 7};
    semitones = std::clamp(semitones, -SemitonesInOctave, SemitonesInOctave);
    return {semitones < 0 ? -Steps[-semitones] : Steps[semitones], semitones};
}

int KeyForInstrument(int key, int semitones)
{
    // Without this, 7 sharps would come back as 5 flats.
    if (semitones == 0)
        return key;
    // Seven semitones are a fifth, and so a sharp. The same goes the other way round, within an octave.
    const int sharps = Modulo(key + semitones * Fifth.semitones, SemitonesInOctave);
    const int flats = sharps - SemitonesInOctave;
    // Three semitones up from C give 9 sharps or 3 flats, so 3 flats. At six of either, the old
    // key's side decides.
    return sharps < -flats || (sharps == -flats && key >= 0) ? sharps : flats;
}

TransposeInterval IntervalForInstrument(int semitones, int fromKey, int toKey)
{
    // Many counts of fifths, 12 apart, sound alike; the one closest to the change of key gives the
    // steps. One semitone up is {1, 1} from C to 5 flats, but {0, 1} from C to 7 sharps.
    int fifths = Modulo(semitones * Fifth.semitones, SemitonesInOctave);
    while (fifths - (toKey - fromKey) > SemitonesInOctave / 2)
        fifths -= SemitonesInOctave;
    while (fifths - (toKey - fromKey) < -SemitonesInOctave / 2)
        fifths += SemitonesInOctave;
    // Divides without remainder, since 7 times 7 is one more than a multiple of 12.
    return Shifted({fifths * Fifth.steps, fifths * Fifth.semitones},
                   (semitones - fifths * Fifth.semitones) / SemitonesInOctave);
}

uint8_t TransposeRoot(uint8_t root, TransposeInterval interval, int key)
{
    constexpr uint8_t Sharp = CGuitarChunkData::Sharp;
    constexpr uint8_t Flat = CGuitarChunkData::Flat;
    constexpr uint8_t WithSharps[SemitonesInOctave] = {1,         1 | Sharp, 2,         2 | Sharp, 3,         4,
                                                       4 | Sharp, 5,         5 | Sharp, 6,         6 | Sharp, 7};
    constexpr uint8_t WithFlats[SemitonesInOctave] = {1,        2 | Flat, 2,        3 | Flat, 3,        4,
                                                      5 | Flat, 5,        6 | Flat, 6,        7 | Flat, 7};
    const int letter = root & ~(Sharp | Flat);
    // An interval of nothing also returns here, so that an unusual name such as B sharp is kept.
    if (letter < 1 || letter > StepsInOctave || (interval.steps == 0 && interval.semitones == 0))
        return root;
    constexpr std::pair<int, uint8_t> OnlyInFlatKeys[] = {{11, 1 | Flat}, {4, 4 | Flat}}; // C flat and F flat
    const int alteration = ((root & Sharp) != 0 ? 1 : 0) - ((root & Flat) != 0 ? 1 : 0);
    const int semitone = Modulo(KeyOfDiatonicStep(letter - 1) + alteration + interval.semitones, SemitonesInOctave);
    const auto movedLetter = static_cast<uint8_t>(Modulo(letter - 1 + interval.steps, StepsInOctave) + 1);
    for (const uint8_t name : {WithSharps[semitone], WithFlats[semitone]}) {
        if ((name & ~(Sharp | Flat)) == movedLetter)
            return name;
    }
    // F moved by {4, 6} lands on the letter C at the sound of B: C flat in a flat key, otherwise
    // B.
    for (const auto& [pitch, name] : OnlyInFlatKeys) {
        if (key < 0 && pitch == semitone && (name & ~Flat) == movedLetter)
            return name;
    }
    return (key < 0 ? WithFlats : WithSharps)[semitone];
}

PitchState::PitchState(int key) : key(key)
{
    constexpr int PlaceAmongSharps[StepsInOctave] = {1, 3, 5, 0, 2, 4, 6}; // flats come in the opposite order
    for (int step = 0; step < StepCount; ++step) {
        // Sharps begin with F, at 0, and flats with B, at 6. The key holds in every octave, while
        // a later accidental changes just its own step.
        const int place = PlaceAmongSharps[step % StepsInOctave];
        alterations[step] = place < key ? 1 : StepsInOctave - 1 - place < -key ? -1 : 0;
    }
}

std::optional<PitchState::Spelling> PitchState::TransposePitch(int step, int alteration, TransposeInterval interval,
                                                               SpellingStrategy strategy)
{
    if (!IsKnown(step))
        return std::nullopt;
    const int pitch = KeyOfDiatonicStep(step) + alteration + interval.semitones;
    step += interval.steps;
    // F double sharp moved by {0, 1} would need three sharps, so it goes on to G sharp.
    while (IsKnown(step) && std::abs(pitch - KeyOfDiatonicStep(step)) > LargestAlteration)
        step += pitch > KeyOfDiatonicStep(step) ? 1 : -1;
    if (!IsKnown(step))
        return std::nullopt;
    if (strategy == SpellingStrategy::LinkAccidentals)
        step = FindBetterStep(step, pitch).value_or(step);
    // The state changes only here, so a note that is turned down leaves it as it was.
    return Write(step, pitch - KeyOfDiatonicStep(step));
}

/// Double accidentals go, and so do E sharp and its like, and sharps in flat keys and flats in sharp keys.
std::optional<int> PitchState::FindBetterStep(int step, int pitch) const
{
    const int needed = pitch - KeyOfDiatonicStep(step);
    const int neighbour = step + (needed > 0 ? 1 : -1);
    if (needed == 0 || needed == alterations[step] || !IsKnown(neighbour))
        return std::nullopt;
    const int there = pitch - KeyOfDiatonicStep(neighbour);
    // A single accidental on the key's own side stays, unless the neighbour needs none: C sharp
    // stays in C major, but E sharp becomes F. D flat in D major goes on to C sharp, which the key
    // already has.
    if (std::abs(needed) == 1 && there != 0 && needed * key >= 0)
        return std::nullopt;
    return there == alterations[neighbour] || there * key >= 0 ? std::optional(neighbour) : std::nullopt;
}

PitchState::Spelling PitchState::Write(int step, int alteration)
{
    const bool isInForce = alterations[step] == alteration;
    alterations[step] = alteration;
    return {step, isInForce ? uint8_t(CNoteChunk::NoAccidental) : AccidentalCode(alteration), alteration};
}

uint8_t PitchState::Keep(int step, int alteration, uint8_t accidental)
{
    // Write also runs when the note's own accidental is returned, because later notes depend on
    // what this one puts in force.
    const uint8_t needed = IsKnown(step) ? Write(step, alteration).accidental : 0;
    return needed != CNoteChunk::NoAccidental && !CNoteChunk::AlterationOf(accidental) ? needed : accidental;
}

} // namespace vx

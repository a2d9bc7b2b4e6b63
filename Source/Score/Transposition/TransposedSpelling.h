#pragma once

#include <array>
#include <cstdint>
#include <optional>

/// The arithmetic of transposing. A key is its number of sharps; flats count below 0. Steps are diatonic, seven to
/// the octave, and middle C is 35.
namespace vx {

struct TransposeInterval
{
    int steps = 0;
    int semitones = 0;
};

/// Where the notes go when the key changes. The settings keep these numbers.
enum class MoveNotes : int32_t
{
    Down = -1,
    Not,
    Up,
    Closest
};

enum class SpellingStrategy : int32_t
{
    KeepLineSpace,  ///< A note moves by the interval's steps, whatever accidental that takes.
    LinkAccidentals ///< It takes the next step when that suits the key better.
};

int NormalizeKey(int key); ///< One with more than seven signs becomes the one that sounds the same.
TransposeInterval IntervalBetweenKeys(int fromKey, int toKey, MoveNotes direction);
TransposeInterval IntervalOfSemitones(int semitones); ///< From -12 to 12.

// For music that goes from one transposing instrument to another, and is written so many semitones higher there
int KeyForInstrument(int key, int semitones); ///< The one with the fewest signs.
TransposeInterval IntervalForInstrument(int semitones, int fromKey, int toKey);

/// For the root or bass of a chord symbol, as CGuitarChunkData has it. It moves by the interval's steps, as a note
/// does. Where that gives no usual name, flat keys get a flat, and all others a sharp.
uint8_t TransposeRoot(uint8_t root, TransposeInterval interval, int key);

/// Writes the notes of one measure, in their order: it knows what the key and the accidentals so far make of each step.
class PitchState
{
public:
    struct Spelling
    {
        int step;
        uint8_t accidental; ///< A CNoteChunk::Accidental.
        int alteration;     ///< In semitones, whether it is written or not.
    };

    explicit PitchState(int key);

    /// Returns nothing for a note that is, or would be, beyond the ten octaves that it knows.
    std::optional<Spelling> TransposePitch(int step, int alteration, TransposeInterval interval,
                                           SpellingStrategy strategy);
    /// For a note that stays. Returns the accidental that it has, or one that it now needs to sound as before.
    uint8_t Keep(int step, int alteration, uint8_t accidental);

private:
    static constexpr int StepCount = 70;
    static bool IsKnown(int step) { return step >= 0 && step < StepCount; }
    std::optional<int> FindBetterStep(int step, int pitch) const;
    Spelling Write(int step, int alteration);

    int key;
    std::array<int, StepCount> alterations;
};

} // namespace vx

#pragma once

#include "Score/Files/RecordTags.h"
#include "Score/Layout/NoteExtents.h"

#include <iterator>

namespace vx {

constexpr int32_t GapBetweenSigns = Steps(1.5); ///< and between a sign and the notes

constexpr int32_t HeightOfPedalHook = Steps(3); ///< at the ends of a new pedal line

constexpr int32_t HalfOfAccidental = Steps(3); ///< in a key signature, from its place

constexpr int32_t HookOfTuplet = Steps(2); ///< from its bracket towards the notes
/// From the notes to the bracket of a tuplet, or to its number where it has none.
constexpr int32_t GapOfTuplet(bool hasBracket) { return (hasBracket ? HookOfTuplet : 0) + Steps(0.5); }

// Numbers have no height of their own.
constexpr Extent NumberOfBar = {Steps(4), Steps(1)}; ///< over the top line of the upper staff
constexpr Extent NumberOfLongRest = {HeightAt(14), HeightAt(9)};

// The rhythm of a tablature stands beside its lines: so far from the outer ones.
constexpr int32_t BeamOfTablature = Steps(5);
constexpr int32_t RhythmOfTablature = Steps(5.5); ///< with the beams
/// Beyond the frets on the outer line: over the staff for its first voice, under it for the others.
constexpr Extent RhythmBeside(Extent lines, bool above)
{
    return above ? Extent{lines.top + RhythmOfTablature, lines.top + Steps(1)}
                 : Extent{lines.bottom - Steps(1), lines.bottom - RhythmOfTablature};
}

// The diagram of a chord symbol is as large on all staves: in layout units, at its usual size.
constexpr int32_t StringSpacing = 408;
constexpr int32_t FretSpacing = 454;

namespace tags {
constexpr RecordTag Fermata = MakeTag("ferm"); ///< Never stored: it is a value of its chord.
}

/// How far a kind of sign reaches from its height, and how many staff spaces it takes at least.
struct Sign
{
    RecordTag tag;
    int32_t above;
    int32_t below;
    int width;
};

/// All that stands around a staff, from its notes outwards: each kind keeps clear of those in the rows before it. The
/// slurs and ties come first of all, the words that are sung last. A new kind of sign is a row here.
constexpr Sign SignTable[] = {
    {tags::Breath, Steps(2), 0, 1},
    {tags::Tuplet, Steps(4), 0, 0}, // beyond its bracket
    {tags::Trill, Steps(3), Steps(1), 2},
    {tags::Fermata, Steps(4), 0, 0}, // beyond the marks of its chord
    {tags::OctaveLine, Steps(3.75), Steps(1.5), 4},
    {tags::Hairpin, Steps(2), Steps(2), 0}, // or as far as the user has opened it
    {tags::Crescendo, Steps(3.75), Steps(1), 0},
    {tags::Dynamic, Steps(3), Steps(1.5), 3},
    {tags::GuitarChord, 0, 0, 0}, // as large as its diagram and its name
    {tags::Expression, Steps(4), Steps(1), 0},
    {tags::Text, 0, 0, 0}, // as large as its letters
    {tags::Pedal, Steps(3.5), Steps(1), 3},
    {tags::PedalLine, 0, 0, 0},      // as high as its hooks
    {tags::Barline, Steps(8), 0, 0}, // the brackets of endings
    {tags::Accelerando, Steps(3.75), Steps(1), 0},
    {tags::TempoSymbol, Steps(4), Steps(2), 9},
    {tags::TempoMark, Steps(6), Steps(1), 9},
    {tags::TempoRubato, Steps(6), Steps(1), 9},
    {tags::Jump, Steps(3.5), Steps(0.5), 0},
    {tags::Rehearsal, 0, 0, 0}, // as large as its frame; also the names of movements
};

/// For kinds that are in the table.
constexpr const Sign& SignOf(RecordTag tag)
{
    const Sign* sign = std::begin(SignTable);
    while (sign->tag != tag)
        ++sign;
    return *sign;
}

/// Returns from where to where a sign of this kind reaches that stands at the height.
constexpr Extent ExtentOfSign(RecordTag tag, int32_t height)
{
    return {height + SignOf(tag).above, height - SignOf(tag).below};
}

} // namespace vx

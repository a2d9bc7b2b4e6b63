#pragma once

#include "Score/Chunks/Signs/ClefKinds.h"

#include <array>
#include <optional>

namespace vx {

constexpr int MostKeyAccidentals = 7;

/// Where the accidentals of a key signature stand, in their order, as steps down from the top line.
using KeySteps = std::array<int, MostKeyAccidentals>;

struct KeyPositions
{
    KeySteps sharps, flats;
};

/// Those of the score, which counts from the bottom line.
constexpr KeyPositions KeysOf(const ClefKind& clef)
{
    KeyPositions keys{};
    for (size_t i = 0; clef.HasPitches() && i < MostKeyAccidentals; ++i)
        keys.sharps[i] = 8 - clef.keys->sharps[i], keys.flats[i] = 8 - clef.keys->flats[i];
    return keys;
}

// The clefs whose keys are also looked for by themselves
constexpr KeyPositions TrebleKeys = KeysOf(GetClefKind(CClefChunk::Treble));
constexpr KeyPositions BassKeys = KeysOf(GetClefKind(CClefChunk::Bass));
constexpr KeyPositions TenorKeys = KeysOf(GetClefKind(CClefChunk::Tenor));
constexpr KeyPositions AltoKeys{{1, 4, 0, 3, 6, 2, 5}, {5, 2, 6, 3, 7, 4, 8}}; // as most printers have its sharps
constexpr KeyPositions SopranoKeys{{5, 1, 4, 0, 3, -1, 2}, {2, 6, 3, 7, 4, 8, 5}};
constexpr KeyPositions BaritoneKeys{{4, 0, 3, -1, 2, 5, 1}, {1, 5, 2, 6, 3, 7, 4}};

/// Those under a ClefCode; none for a clef that takes no key signature.
std::optional<KeyPositions> KeySignaturePositions(int clefKind);

enum class KeyAccidental
{
    Sharp,
    Flat,
    Natural
};

} // namespace vx

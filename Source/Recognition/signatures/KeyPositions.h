#pragma once

#include <array>

namespace vx {

constexpr int MostKeyAccidentals = 7;

/// Where the accidentals of a key signature stand, in their order, as steps down from the top line.
using KeySteps = std::array<int, MostKeyAccidentals>;

struct KeyPositions
{
    KeySteps sharps, flats;
};

constexpr KeyPositions TrebleKeys{{0, 3, -1, 2, 5, 1, 4}, {4, 1, 5, 2, 6, 3, 7}};
constexpr KeyPositions BassKeys{{2, 5, 1, 4, 7, 3, 6}, {6, 3, 7, 4, 8, 5, 9}};
constexpr KeyPositions SopranoKeys{{5, 1, 4, 0, 3, -1, 2}, {2, 6, 3, 7, 4, 8, 5}};
constexpr KeyPositions MezzoSopranoKeys{{3, 6, 2, 5, 1, 4, 0}, {7, 4, 8, 5, 2, -1, 3}};
constexpr KeyPositions AltoKeys{{1, 4, 0, 3, 6, 2, 5}, {5, 2, 6, 3, 7, 4, 8}};
constexpr KeyPositions TenorKeys{{6, 2, 5, 1, 4, 0, 3}, {3, 0, 4, 1, 5, 2, 6}};

/// Those under a ClefCode; null for a clef that takes no key signature.
const KeyPositions* KeySignaturePositions(int clefKind);

enum class KeyAccidental
{
    Sharp,
    Flat,
    Natural
};

} // namespace vx

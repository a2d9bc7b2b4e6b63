#pragma once

#include "Recognition/localisation/StaveParams.h"

#include <array>
#include <optional>

namespace vx {

namespace trevakin {
class Trevakin;
}

enum class KeyAccidental
{
    Sharp,
    Flat,
    Natural
};

constexpr int MostKeyAccidentals = 7;

/// Where the accidentals of a key signature stand, in their order, as steps down from the top line.
using KeySteps = std::array<int, MostKeyAccidentals>;

/// Those of the sharps or of the flats under a kind of clef; null for a clef that takes no key signature.
const KeySteps* KeySignaturePositions(int clefKind, bool flats);

/// Reads rows of accidentals on one five-line staff. Each is known by its upright strokes at the place where the key
/// demands it, and confirmed by the network.
class KeySignatureRecognizer
{
public:
    KeySignatureRecognizer(const StaveParams& staff, const trevakin::Trevakin& engine)
        : image(*staff.image), staff(staff), engine(engine), s(staff.Space())
    {}

    /// The accidentals that follow each other at the steps from one index on, the first of them beginning within a
    /// range of columns. Under a C clef, engravers do not agree on the octave of some.
    std::vector<XYWHRect> ReadRow(KeyAccidental kind, const KeySteps& steps, int firstIndex, Span starts,
                                  bool mayChangeOctave) const;

    /// Whether a head follows so closely that the accidental is the note's.
    bool BelongsToNote(const XYWHRect& accidental, KeyAccidental kind) const;

private:
    class Place;

    std::optional<XYWHRect> FindAt(KeyAccidental kind, int step, Span starts) const;

    const CRunLengthImage& image;
    const StaveParams& staff;
    const trevakin::Trevakin& engine;
    const int s;
};

} // namespace vx

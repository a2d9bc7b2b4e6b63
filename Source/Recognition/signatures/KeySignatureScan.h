#pragma once

#include "Recognition/localisation/StaveParams.h"
#include "Recognition/signatures/AccidentalSpotter.h"
#include "Recognition/signatures/KeyPositions.h"

#include <map>
#include <optional>
#include <tuple>

namespace vx {

namespace trevakin {
class Trevakin;
}

/// Reads rows of accidentals on one five-line staff, for one thread. Each is looked for only at the place where the key
/// demands it.
class KeySignatureScan
{
public:
    KeySignatureScan(const StaveParams& staff, const trevakin::Trevakin& engine)
        : image(*staff.image), staff(staff), engine(engine), s(staff.Space())
    {}

    /// The accidentals that follow each other at the steps from one index on, the first of them beginning within a
    /// range of columns. Under a C clef, engravers do not agree on the octave of some.
    std::vector<XYWHRect> ScanAccidentalRow(KeyAccidental kind, const KeySteps& steps, int firstIndex, Span starts,
                                            bool mayChangeOctave) const;

    /// Whether a head follows so closely that the accidental is the note's.
    bool BelongsToNote(const XYWHRect& accidental, KeyAccidental kind) const;
    /// More than there is between an accidental and its note.
    bool HasSpaceBehind(const CRect& signs) const;

    /// Whether the network sees anything of that kind in a box that was found in another way.
    bool IsConfirmed(KeyAccidental kind, const XYWHRect& box) const;

private:
    class Place;

    std::optional<XYWHRect> TestAccidentalAt(KeyAccidental kind, int step, Span starts, bool mayStandHigh) const;
    /// What the network sees in a row. Keys of several kinds and clefs begin in the same rows.
    const AccidentalSpotter::Row& SpottedAlong(int y, Span middles) const;
    std::optional<XYWHRect> FindByShape(KeyAccidental kind, int step, Span starts) const;
    std::optional<XYWHRect> LocateFlat(Span columns, int step) const;
    bool StandsInColumnsOfChord(const XYWHRect& accidental) const;
    std::optional<XYWHRect> LocateSharp(Span columns, int step) const;
    bool HasStemBelow(const XYWHRect& flat) const;
    bool HasStemBeside(Span columns, Span glyphRows, int leastHeight) const;

    const CRunLengthImage& image;
    const StaveParams& staff;
    const trevakin::Trevakin& engine;
    const int s;
    mutable std::map<std::tuple<int, int, int>, AccidentalSpotter::Row> known; ///< by the row and its columns
};

} // namespace vx

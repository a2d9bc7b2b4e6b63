#include "Score/Chords/ChordDiagrams.h"

#include "Score/ScoreUnits.h"

#include <algorithm>
#include <array>
#include <set>

namespace vx {

namespace {

constexpr std::array UkuleleStrings = {7, 0, 4, 9}; // G C E A, in semitones above C

std::set<int> TonesOnUkulele(const CGuitarChunkData& chord)
{
    std::set<int> tones;
    for (size_t string = 0; string < UkuleleStrings.size(); ++string) {
        const auto [row, mark] = chord.GetStringFret(string);
        if (mark != CGuitarChunkData::Muted) {
            const int fret = row == 0 ? 0 : std::max(chord.GetFirstFret(), 1) + row - 1;
            tones.insert((UkuleleStrings[string] + fret) % SemitonesInOctave);
        }
    }
    return tones;
}

/// Four strings have no room for another bass.
CGuitarChunkData WithoutBass(CGuitarChunkData chord)
{
    chord.bass = 0;
    return chord;
}

} // namespace

ChordDiagrams::ChordDiagrams() : overBass(":/basses.dat"), ukulele(":/ukulele.dat")
{
    for (CGuchLibrary* each : {&library, &overBass, &ukulele})
        each->Load();
}

bool ChordDiagrams::Take(CGuitarChunkData& chord, const CGuitarChunkData& former) const
{
    if (library.TakeDiagram(chord) >= 0 || (!chord.IsForOtherInstrument() && overBass.TakeDiagram(chord) >= 0))
        return true;
    CGuitarChunkData found = WithoutBass(chord);
    if (!IsOnUkulele(former) || ukulele.TakeDiagram(found) < 0)
        return false;
    found.bass = chord.bass;
    chord = found;
    return true;
}

/// Banjos, mandolins and basses have four strings, too, but other tones under the same fingers.
bool ChordDiagrams::IsOnUkulele(const CGuitarChunkData& chord) const
{
    CGuitarChunkData usual = WithoutBass(chord);
    if (chord.GetStringCount() != UkuleleStrings.size() || ukulele.TakeDiagram(usual) < 0)
        return false;
    const std::set<int> tones = TonesOnUkulele(chord), usualTones = TonesOnUkulele(usual);
    return std::includes(usualTones.begin(), usualTones.end(), tones.begin(), tones.end());
}

} // namespace vx

/*
 * Finds a diagram for a renamed chord by asking several libraries in turn, from the most exact
 * match to the loosest. Take tries the name as written first, then its usual spelling, and at last
 * the ukulele's shapes without a bass. That last step is open only to a chord whose former diagram
 * IsOnUkulele recognises. The libraries are loaded once by the constructor, and searching leaves
 * them unchanged.
 */
#include "Score/Chords/ChordDiagrams.h"

#include "Score/ScoreUnits.h"

#include <algorithm>
#include <array>
#include <set>
#include <string>
#include <string_view>
#include <utility>

namespace vx {

namespace {

constexpr std::array UkuleleStrings = {7, 0, 4, 9}; // G C E A, in semitones above C

std::set<int> TonesOnUkulele(const CGuitarChunkData& chord)
{
    std::set<int> tones;
    for (size_t string = 0; string < UkuleleStrings.size(); ++string) {
        const auto [row, mark] = chord.GetStringFret(string);
        if (mark != CGuitarChunkData::Muted) {
            // Row 0 is the open string. Other rows count from the first fret, so row 2 with first
            // fret 5 is fret 6. A first fret of 0 counts as 1.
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

/// Charts spell some chords in several ways, such as "Dsus" for "Dsus4".
CGuitarChunkData WithUsualSuffix(const CGuitarChunkData& chord)
{
    // Each pair is the extension and the alteration with a bar between them, and must match as a
    // whole.
    constexpr std::pair<std::string_view, std::string_view> Suffixes[] = {
        {"|sus", "|sus4"}, {"7|sus", "7|sus4"}, {"9|sus", "9|sus4"}, {"7|-5", "7|b5"},   {"7|-9", "7|b9"},
        {"9+|", "9|#5"},   {"9|+", "9|#5"},     {"69|", "6|add9"},   {"6/9|", "6|add9"}, {"6|9", "6|add9"}};
    std::string suffix = std::string(chord.extension) + '|' + chord.alteration;
    // Brackets are dropped before comparing, so "7|(-5)" is found as "7|-5" and becomes "7|b5".
    suffix.erase(std::remove_if(suffix.begin(), suffix.end(), [](char c) { return c == '(' || c == ')'; }),
                 suffix.end());
    for (const auto& [written, usual] : Suffixes) {
        if (suffix == written) {
            suffix = usual;
            break;
        }
    }
    // A seventh chord with a raised fifth and no kind of its own is looked up as kind "aug" with
    // extension "7".
    const bool isAugmented = (suffix == "7|#5" || suffix == "7|+5") && chord.kind[0] == '\0';
    // The bar is always found: it was put in above, and each replacement has one, too.
    const size_t bar = suffix.find('|');
    CGuitarChunkData usual = chord;
    usual.SetChordName(chord.root, chord.bass, isAugmented ? "aug" : chord.kind, suffix.substr(0, bar).c_str(),
                       isAugmented ? "" : suffix.substr(bar + 1).c_str());
    return usual;
}

// Copies the diagram alone, so the chord keeps its name as the user spelled it.
void TakeDiagramOf(const CGuitarChunkData& other, CGuitarChunkData& chord)
{
    chord.stringsAndRows = other.stringsAndRows;
    chord.firstFret = other.firstFret;
    chord.strings = other.strings;
}

} // namespace

ChordDiagrams::ChordDiagrams() : rarer(":/rarer.dat"), overBass(":/basses.dat"), ukulele(":/ukulele.dat")
{
    for (CGuchLibrary* each : {&library, &rarer, &overBass, &ukulele})
        each->Load();
}

bool ChordDiagrams::Take(CGuitarChunkData& chord, const CGuitarChunkData& former) const
{
    // TakeDiagram leaves the chord alone when it fails, so the next library can be tried on the
    // same one.
    if (library.TakeDiagram(chord) >= 0 || (!chord.IsForOtherInstrument() && overBass.TakeDiagram(chord) >= 0))
        return true;
    // The respelled name lives in a copy. Only its diagram reaches the chord at the end.
    CGuitarChunkData found = WithUsualSuffix(chord);
    if (library.TakeDiagram(found) < 0 && (chord.IsForOtherInstrument() || rarer.TakeDiagram(found) < 0)) {
        found = WithoutBass(found);
        if (!IsOnUkulele(former) || ukulele.TakeDiagram(found) < 0)
            return false;
    }
    TakeDiagramOf(found, chord);
    return true;
}

/// Banjos, mandolins and basses have four strings, too, but other tones under the same fingers.
bool ChordDiagrams::IsOnUkulele(const CGuitarChunkData& chord) const
{
    CGuitarChunkData usual = WithoutBass(chord);
    // The former name is looked up to learn which tones it has on a ukulele. Without an entry
    // there is nothing to compare with.
    if (chord.GetStringCount() != UkuleleStrings.size() || ukulele.TakeDiagram(usual) < 0)
        return false;
    const std::set<int> tones = TonesOnUkulele(chord), usualTones = TonesOnUkulele(usual);
    // The drawn tones may be fewer than the usual ones, but none may be foreign. For C, with tones
    // 0, 4 and 7, a shape that sounds 0 and 4 passes and one that sounds 2 does not.
    return std::includes(usualTones.begin(), usualTones.end(), tones.begin(), tones.end());
}

} // namespace vx

#pragma once

#include <string>
#include <vector>

namespace vx {

class CScore;
struct CGuitarChunkData;

/// The rows of its strings, and its barres by row and strings: "x13331 1:2-6".
std::string DiagramText(const CGuitarChunkData& chord);

/// All that has come into a score from words, staff by staff of its first part. Staves and bars count from 1.
struct WordListing
{
    static WordListing Of(const CScore& score);
    std::string AsText() const;
    /// One for each chord, text, expression and bar of a verse, so that two of them can be compared.
    std::vector<std::string> AsSortedLines() const;

    /// Such as "1: Sing a- long | . now": the staff, then a syllable or a dot for each note. Bars without any are
    /// empty.
    std::vector<std::string> verses;
    // Such as "2.5 Am": the staff and the bar
    std::vector<std::string> chords;
    std::vector<std::string> texts;
    std::vector<std::string> expressions; ///< by their kinds, such as "jump 11"
    std::vector<std::string> diagrams;    ///< for each chord
};

} // namespace vx

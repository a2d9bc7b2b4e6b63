#pragma once

namespace vx {

/// What the user wants looked for. A new one has what the program's settings say.
struct RecognitionOptions
{
    RecognitionOptions();

    bool text;
    bool lyricsOutsideSystems; ///< also under the last staff of a system
    bool suppressLyrics;
    bool suppressChordSymbols;
    bool chordNamesOnly; ///< chord symbols do not show their diagrams
    int fretboardStrings;
    bool tuplets;
    bool pedals;
    bool bowingMarks;
    bool hymnalFonts;
    bool ossias;
    bool specialStaves; ///< tablature, percussion and split systems
    bool fourLinesArePercussion;
    bool suppressFingerings;

    double mostSeconds = 300; ///< of the processor for one page; the largest ones take twenty
};

} // namespace vx

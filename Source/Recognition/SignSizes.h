#pragma once

/// How large the signs of printed music are, and how far apart, in spaces of their staff: all that several passes go
/// by. What only one of them asks stands at the top of its file.
namespace vx::sizes {

// Staves
constexpr double WidestBarline = 0.4;  ///< the stems of letters are wider
constexpr int TabClefReach = 2;        ///< from the start of a tablature: its letters look like rests and arpeggios
constexpr int WidestGapBeforeTime = 2; ///< behind a key
constexpr int WidestCourtesySigns = 8; ///< at the end of a line

// Notes
constexpr double WidestGapInStem = 0.35; ///< in worn print
constexpr double ThinnestBeam = 0.2;     ///< of small notes and tablatures
constexpr double WidestGapOfBeams = 0.6; ///< of one stem
constexpr int MostFlags = 5;             ///< of notes and rests alike

// Signs
constexpr double WidestAccent = 2.7;                  ///< a hairpin is wider
constexpr double LowestDigit = 0.9, HighestDigit = 3; ///< of tuplets and long rests

// Slurs and ties
constexpr double MostBulgeOfLine = 0.22; ///< an arc bends more
constexpr double DeepestDent = 0.1;      ///< of an arc that was traced
constexpr double ThickestArc = 0.75;     ///< in thicknesses of a beam

// Texts
constexpr int TallestLetter = 4;        ///< of a word among the notes
constexpr double WidestDotInText = 0.5; ///< behind the note of a tempo
constexpr int MostSpecksPerSpace = 6;   ///< one pixel of dirt for so many of a space

} // namespace vx::sizes

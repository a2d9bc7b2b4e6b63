#pragma once

#include <array>
#include <cstddef>
#include <limits>
#include <vector>

namespace vx {

/// What rehearsal marks stand in.
enum class FrameShape
{
    None,
    Rectangle,
    Circle
};

/// What the user is told about the systems that were recognised, and what decides how the whole score is printed.
struct RecogSummary
{
    /// The systems that have the most, or the fewest, staves.
    struct Extreme
    {
        int staves = 0;
        int systems = 0;
        int firstPage = 0; ///< counted from 1
    };

    void AddSystem(int staves);                 ///< of the page that has not been counted yet
    void Append(const RecogSummary& following); ///< its pages come behind these

    int systems = 0;
    int pages = 0;
    int bracketedTuplets = 0;
    int plainTuplets = 0;                ///< with only their number, or with a slur
    std::vector<int> lyricSizes;         ///< of the lines of all verses, as in their text style
    std::array<int, 3> rehearsalMarks{}; ///< by the shapes of their frames
    int chordNames = 0;
    int chordDiagrams = 0;
    int longKinds = 0; ///< chords with "min" or "maj"
    int shortKinds = 0;
    Extreme largest;
    Extreme smallest{std::numeric_limits<int>::max()};
};

} // namespace vx

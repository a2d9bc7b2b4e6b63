#pragma once

#include "Score/Chunks/Notes/PitchSpelling.h"

#include <cstdint>
#include <map>
#include <set>
#include <utility>
#include <vector>

namespace vx {

/// Names the notes of one staff in one bar as the harmony suggests. In E major a C natural is a C in a C major chord,
/// and a B sharp where it leads to C sharp. A key that is soon struck again keeps its name.
class BarSpelling
{
public:
    struct Note
    {
        int32_t start; // in ticks
        int32_t end;
        int key;    ///< As this staff would write it.
        bool isOwn; ///< The notes of other staves only tell the harmony.
    };
    using Notes = std::vector<Note>;

    /// The notes of the bars beside it say something of its harmony, too.
    BarSpelling(int keyValue, int32_t quarter, const Notes& bar, const Notes& before, const Notes& after);

    SpelledPitch Spell(int32_t start, int key) const; ///< For a note of the staff in this bar.

private:
    using Chord = std::set<int>; ///< Keys of one octave.

    int FindMiddleOfBar(const Notes& bar, const Notes& before, const Notes& after) const;
    bool HasOwnScale(const Notes& bar) const;
    Chord OwnChordAt(int32_t start) const;
    int ChoosePlace(int32_t start, int key, const Chord& sounding) const;
    bool IsInScale(int key) const;
    bool LeadsUpwards(int32_t start, int key) const;
    void UniteRepeatedKeys(int32_t longestGap);

    std::map<int32_t, std::set<int>> ownKeys; ///< Of the staff, in this bar and the next one, by when they begin.
    // Places in the circle of fifths
    std::map<std::pair<int, int32_t>, int> places; ///< By the keys and beginnings of the staff's notes.
    const int middleOfSignature;
    int middleOfBar;
    int middleOfScale; ///< The signature's, or that of the bar if it has its own.
};

} // namespace vx

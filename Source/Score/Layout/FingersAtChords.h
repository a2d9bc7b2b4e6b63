#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace vx {

class CPart;

/// Remembers how the numbers of fingers stand above and below their chords, and puts them there again when an edit has
/// moved the notes or turned the stems. Those outside the lines of the staff stay outside.
class FingersAtChords
{
public:
    explicit FingersAtChords(const CPart& part);
    void PutBack(const CPart& part) const; ///< This writes straight into the score.

private:
    enum Obstacle
    {
        Heads,
        Chord, ///< with its stems and marks
        Lines,
        ObstacleCount
    };
    /// The numbers on one side of a chord move as one.
    struct Group
    {
        bool below;
        /// From each obstacle to the first number; nothing for what that stands beside or within.
        std::array<std::optional<int64_t>, ObstacleCount> gaps;
    };
    struct Finger
    {
        size_t group;
        int64_t distance; ///< of its height from the inner edge of the first number
    };

    std::vector<Group> groups;
    std::map<int32_t, Finger> fingers; ///< by their ids
};

} // namespace vx

#pragma once

#include "Score/Layout/SignTable.h"
#include "Score/ScoreObject.h"

#include <array>
#include <cstdint>
#include <functional>
#include <utility>
#include <vector>

namespace vx {

class CLongChunkData;
class CMeasure;
class CMeasureChunk;
class CStaff;
class StaffLine;

/// What a staff has above and below its lines so far. SignPlacement puts each further symbol beyond that.
class StaffObstacles
{
public:
    explicit StaffObstacles(const CStaff& staff);
    /// Begins with the notes that are known of the staff.
    StaffObstacles(const CStaff& staff, const StaffObstacles& knownNotes);

    // While lines are tried out, most measures keep their notes as they are. These need not be looked at again.
    void NotesAreKnown(const CMeasure& measure);
    void ForgetNotes(const CMeasure& measure);
    bool HasNotes(const CMeasure& measure) const; ///< Returns false when its staff has another size now.

    // From one position to another; a spanner takes all that lies between its markers.
    void Add(const CMeasure& measure, int32_t from, int32_t to, Extent extent);
    void Add(const CLongChunkData& spanner, Extent extent);
    void Reserve(const CMeasure& measure, size_t count); ///< for so many that will be added there

    // These return at least the extent of the staff's lines.
    Extent Find(const CMeasure& measure, int32_t from = INT32_MIN, int32_t to = INT32_MAX) const;
    Extent Find(const CLongChunkData& spanner) const;
    Extent Find(const StaffLine& line) const;

    /// How far the contents of a bar reach beyond the lines of the staff, in heights, from its left edge to its right.
    using Profile = std::array<int32_t, 64>;
    Profile GetProfile(const CMeasure& measure, bool below) const;

    /// Calls the function with each measure of a spanner and the two positions between which it lies there. Of a word
    /// only its letters count: the line to its end is not printed.
    static void ForEachStretch(const CLongChunkData& spanner,
                               const std::function<void(const CMeasure&, int32_t, int32_t)>& function);

    static int32_t WidthOfWord(const CLongChunkData& word); ///< in staff spaces: a letter is about as wide as one
    /// Returns by how much the words of a tempo begin earlier, so that they end with their line.
    static int32_t FindExcessOfWord(const CLongChunkData& word);
    static int32_t AsPositions(const CMeasure& measure, int32_t length);
    /// Returns the height of a sign that keeps its distance from what is there already.
    static int32_t HeightBeyond(Extent taken, const Sign& sign, bool below);
    /// Returns the positions from which and to which the sign reaches.
    static std::pair<int32_t, int32_t> ReachOf(const CMeasureChunk& chunk, const Sign& sign);

private:
    struct Obstacle
    {
        int32_t from; ///< Positions.
        int32_t to;
        Extent extent;
    };
    static constexpr int32_t Unknown = -1;

    std::vector<std::vector<Obstacle>> obstacles; ///< By bar; without what lies between the lines of the staff.
    std::vector<int32_t> knownFor;                ///< By bar: the staff space for which its notes are known.
};

} // namespace vx

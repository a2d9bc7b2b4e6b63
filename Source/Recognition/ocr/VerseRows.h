#pragma once

#include "Recognition/ocr/OcrResults.h"

#include <map>

namespace vx {

/// A printed line of lyrics.
struct VerseLine
{
    int staff;    ///< the one above it, by its place in its system
    int number;   ///< that of the same staff on the page
    int distance; ///< of its baseline from the lowest line of the staff, in pixels
    const LineResult* words;
};

/// The rows in which the verses of a page stand. A verse keeps its row in all systems, also where a verse above it is
/// silent. Lines come from the top down.
class VerseRows
{
public:
    void Learn(const VerseLine& line); ///< for each line that reads like a verse, before any is placed

    bool IsEmpty() const { return lines.empty(); }
    bool IsSung(int staff) const { return staves.count(staff) > 0; }
    bool HasRowNear(const VerseLine& line, int tolerance) const; ///< give or take so many pixels
    /// Fewer verses have been placed below its staff than some other system has. A verse that was learned has its room.
    bool HasRoomFor(const VerseLine& line) const;
    int Pitch() const { return pitch; } ///< from one verse to the next; 0 on a page without two below each other

    /// The lines below the same staff of the next system that has any.
    std::vector<const LineResult*> LinesOfNextSystem(const VerseLine& line) const;

    bool IsPieceOfLast(const VerseLine& line) const; ///< stands beside the last one that was placed below its staff
    bool IsOnlyOneOfSeveral(const VerseLine& line) const; ///< all but one are silent in its system
    /// Those that are silent between the last one that was placed and the line. The room is what is free above the
    /// line, because low notes push all verses down.
    int CountSilentAbove(const VerseLine& line, int room) const;
    void Place(const VerseLine& line, int verse);

private:
    int CountHere(const VerseLine& line) const;
    int CountMissing(const VerseLine& line) const;

    /// Of the staves with the same place in their systems
    struct Staff
    {
        int first; ///< the least distance of a verse
        int last;
        int verses = 0; ///< in the system that has most of them
    };

    struct Found
    {
        int verses = 0;
        VerseLine last{0, 0, 0, nullptr};
    };

    std::map<int, Staff> staves;
    Staff widest{0, 0};                   ///< of all of them: in a choir, all sing the same verses
    std::map<int, Found> learned, placed; ///< by the number of the staff; those placed include silent ones
    std::vector<VerseLine> lines;         ///< all that were learned
    int pitch = 0;
};

/// Of the words without a letter that reaches below it. When all have one, a quarter of their height is below.
int BaselineOf(const LineResult& line);

} // namespace vx

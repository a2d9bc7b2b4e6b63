#pragma once

#include "Recognition/page/RunLengthImage.h"
#include "Recognition/staves/StaffTable.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"

#include <optional>

namespace vx {

struct ChordDiagram
{
    CRect box; ///< with the marks above its strings
    CGuitarChunkData chord;
};

/// Reads the grid in a box above a staff, whose strings stand about so far apart: the finger dots, the marks of open
/// and muted strings, and a barre. Nothing when it is no chord diagram.
std::optional<ChordDiagram> ReadChordDiagram(const CRunLengthImage& image, const StaffTable& staves, int staff,
                                             const CRect& box, int spacing);

/// Sorts distances into groups of nearly equal ones.
struct DistanceClusters
{
    struct Cluster
    {
        int value; ///< the mean
        int members;
    };

    explicit DistanceClusters(int tolerance) : tolerance(tolerance) {}
    void Add(int distance);

    const int tolerance;
    std::vector<Cluster> all;
};

} // namespace vx

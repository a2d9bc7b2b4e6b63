#pragma once

#include "Score/Chords/GuchLibrary.h"

namespace vx {

/// The chords of instruments with other strings than a guitar. The chord library has them only if the user has drawn
/// them; those of the ukulele are built in.
class OtherFretboards
{
public:
    OtherFretboards();

    /// Gives a chord that had the former name and diagram the diagram of its new name, for the same instrument. Returns
    /// false, and leaves it alone, when nobody knows one.
    bool TakeDiagram(CGuitarChunkData& chord, const CGuitarChunkData& former) const;

private:
    bool IsOnUkulele(const CGuitarChunkData& chord) const;

    CGuchLibrary library;
    CGuchLibrary ukulele; ///< One diagram for each name
};

} // namespace vx

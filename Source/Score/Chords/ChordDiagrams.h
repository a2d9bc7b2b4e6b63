#pragma once

#include "Score/Chords/GuchLibrary.h"

namespace vx {

/// Finds the diagram that goes with the name of a chord. What the user's library lacks may be built in: rarer chords,
/// those over another bass, and those of the ukulele.
class ChordDiagrams
{
public:
    ChordDiagrams();

    /// Gives a chord that had the former name and diagram the diagram of its new name, for the same instrument. Returns
    /// false, and leaves it alone, when nobody knows one.
    bool Take(CGuitarChunkData& chord, const CGuitarChunkData& former) const;

private:
    bool IsOnUkulele(const CGuitarChunkData& chord) const;

    CGuchLibrary library;
    // One diagram for each name
    CGuchLibrary rarer;
    CGuchLibrary overBass;
    CGuchLibrary ukulele;
};

} // namespace vx

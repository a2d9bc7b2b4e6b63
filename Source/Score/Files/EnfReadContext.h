#pragma once

#include "Score/Instruments/DrumSetMap.h"

#include <cstddef>

namespace vx {

class CScoreDocument;

/// What the readers of records need besides the bytes. One for each file or copy that is read.
struct EnfReadContext
{
    CScoreDocument* document = nullptr; ///< The document whose score is read. Small tools and tests leave it null.

    /// Files before version 576 have one percussion map for all staves.
    DrumSetMap drumSetMap;

    /// Counts the records of a kind that this program does not know. A score saved without them would lose them.
    size_t skippedRecords = 0;
};

} // namespace vx

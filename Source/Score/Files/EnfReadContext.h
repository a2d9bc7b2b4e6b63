#pragma once

#include "Score/Instruments/DrumSetMap.h"

#include <cstddef>

namespace vx {

class CScoreDocument;

/// What the readers of records need besides the bytes. One for each file or copy that is read.
struct EnfReadContext
{
    CScoreDocument* document = nullptr; ///< whose score is read; null in small tools and tests

    /// Files before version 576 have one percussion map for all staves.
    DrumSetMap drumSetMap;

    /// Records of a kind that this program does not know. A score saved without them would lose them.
    size_t skippedRecords = 0;
};

} // namespace vx

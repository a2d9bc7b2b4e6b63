#pragma once

#include "Recognition/signatures/TimeSignatureNumbers.h"
#include "Recognition/staves/StaffTable.h"

#include <optional>
#include <vector>

namespace vx {

class CLocMgrSet;

// Reads by its shape the time signature that follows a clef, a key signature or a barline on a staff of five lines.

struct ScannedTime : TimeReading
{
    Rect16 box;
};

constexpr int LeastShareOfStaves = 4; ///< A time signature is seen on at least this part of its system's staves.

std::optional<ScannedTime> TimeSignatureAt(const StaveParams& staff, int behind);

/// Whether what has been taken for an accidental of a key signature is the beginning of a time signature.
bool TimeSignatureInKeyScan(const StaveParams& staff, const Rect16& accidental);

/// Scans each staff of a system behind its column. What most of them agree on stands on each; or else there is none.
std::vector<ScannedTime> FindTimeSignatures(const CLocMgrSet& set, const StaffRange& system,
                                            const std::vector<int>& behind);

} // namespace vx

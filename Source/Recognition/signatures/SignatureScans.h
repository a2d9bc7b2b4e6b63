#pragma once

#include "Recognition/staves/BarlineTable.h"

namespace vx {

class CLocMgrSet;

/// Reads the key and time signatures where they are expected: behind the first clef of every staff, and behind every
/// barline. Needs the clefs and the swept time signatures, and adds the time signatures that the sweep has missed.
void ScanSignatures(CLocMgrSet& set, const BarlineTable& barlines);

} // namespace vx

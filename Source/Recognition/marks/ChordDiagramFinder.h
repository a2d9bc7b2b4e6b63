#pragma once

namespace vx {

class CLocMgrSet;

/// Finds the guitar chord diagrams above the staves by their strings, and leaves them in the set's guitarChords and
/// their boxes in its guitarBoxes, from which the stems keep away.
void FindChordDiagrams(CLocMgrSet& set);

} // namespace vx

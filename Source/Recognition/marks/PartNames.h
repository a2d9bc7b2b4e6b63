#pragma once

namespace vx {

class CLocMgrSet;
class CScoreBuilder;

/// Gives the staves of the score the names that are printed before them. One that stands between two staves is that of
/// both, and goes before their own, as "Violins" before "I" and "II". What later systems say is their abbreviation.
void ReadPartNames(const CLocMgrSet& set, CScoreBuilder& builder);

} // namespace vx

#pragma once

namespace vx {

class CEditTransaction;
class CScore;
struct CScrStrucDoc;

/// Lays out a score whose parts have been put together from those of other scores.
/// @param hasOwnLines The program has chosen the lines of all sources, and may choose others for fewer staves.
void LayOutBuiltScore(CEditTransaction& building, CScore& score, const CScrStrucDoc& record, bool hasOwnLines);

} // namespace vx

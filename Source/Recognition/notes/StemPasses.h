#pragma once

#include "Recognition/staves/BarlineTable.h"

namespace vx {

class CLocMgrSet;

// The passes that take the stems of all staves from strokes to notes, in their order

void FindStems(CLocMgrSet& set, const BarlineTable& bars);
void ShareStemsWithNeighbours(CLocMgrSet& set); ///< a staff into which one reaches gets a copy (SharedStems.cpp)
void DropStrokesOfSignatures(CLocMgrSet& set);
void TraceAllEndStrokes(CLocMgrSet& set); ///< along their beams
void CensusStemWidths(CLocMgrSet& set);
void LocaliseAllNotes(CLocMgrSet& set);
void FindGraceNotes(CLocMgrSet& set);     ///< and takes their heads from the stems (GraceNotes.cpp)
void ResolveSharedStems(CLocMgrSet& set); ///< one of the staves keeps each (SharedStems.cpp)

} // namespace vx

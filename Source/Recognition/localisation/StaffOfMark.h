#pragma once

#include "Framework/Core/Geometry.h"

namespace vx {

class CLocMgrSet;
struct StaffLocData;

// Whose a mark is that stands between two staves

StaffLocData* StaffOfWord(const CLocMgrSet& page, const CRect& word); ///< the nearer one, with its notes

/// Of "Chorus" and other upright words. Between two systems, those close below a verse belong to its staff.
StaffLocData* StaffOfText(const CLocMgrSet& page, const CRect& words);

/// Also of a hairpin. Players have theirs below their staff, singers above it.
StaffLocData* StaffOfDynamic(const CLocMgrSet& page, const CRect& mark);

/// Of "cresc." and its like. Between two systems, they belong to the nearer one.
StaffLocData* StaffOfDynamicWord(const CLocMgrSet& page, const CRect& words);

/// Of slanted words and changes of tempo. Players have most of them below their staff, like dynamics.
StaffLocData* StaffOfDirection(const CLocMgrSet& page, const CRect& words);

/// Of words such as "Allegro" or "Meno mosso", which stand above the system that they are for.
StaffLocData* StaffOfTempo(const CLocMgrSet& page, const CRect& words);

/// Of "pizz." and its like, which stand above the player's staff unless they cling to the other one.
StaffLocData* StaffOfTechnique(const CLocMgrSet& page, const CRect& words);

StaffLocData* StaffOfTrill(const CLocMgrSet& page, const CRect& mark); ///< which stands above its staff, as a rule

// Passes, when the notes and the lyrics are known

void GiveDynamicsToStaves(CLocMgrSet& page);
void DropAccentsOnBows(CLocMgrSet& page); ///< An up-bow of the next staff looks like an accent below.

} // namespace vx

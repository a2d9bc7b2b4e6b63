#pragma once

#include "Framework/Core/Geometry.h"

namespace vx {

class CLocMgrSet;

// Print looks alike: what was found as a sign may be a part of a word, and what was read as a word may be signs. These
// passes decide when both are known.

void DropMarksInText(CLocMgrSet& page);     ///< The foot of a 2 looks like a tenuto, an A like a strong accent.
void DropDynamicsInWords(CLocMgrSet& page); ///< and trills: many letters look like them
void DropWordsOfSigns(CLocMgrSet& page);    ///< The engine reads letters into marks, stems and ledger lines, too.

bool IsWordOfSigns(const CLocMgrSet& page, const CRect& word); ///< for one that is read after DropWordsOfSigns

} // namespace vx

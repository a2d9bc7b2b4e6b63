#pragma once

#include "Score/Layout/SymbolSides.h"

namespace vx {

class CEditTransaction;
class CMeasure;

/// Puts the rests of a measure where they touch nothing of the other voices, nor the notes that visit its staff.
void PlaceRests(const CMeasure& measure, const SymbolSides& sides);

/// After an edit: does the same for the rests that lie on notes of another voice. The others stay where they are.
void MoveRestsOffNotes(CEditTransaction& transaction, const CMeasure& measure);

} // namespace vx

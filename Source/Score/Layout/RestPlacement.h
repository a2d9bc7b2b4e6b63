#pragma once

#include "Score/Layout/FirstLayout.h"

namespace vx {

class CMeasure;

/// Puts the rests of a measure where they touch nothing of the other voices, nor the notes that visit its staff.
void PlaceRests(const CMeasure& measure, const SymbolSides& sides);

} // namespace vx

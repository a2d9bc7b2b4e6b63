#pragma once

#include "Framework/Core/Geometry.h"
#include "Resources/ResourceTables.h"

namespace vx {

// Entries of the program's settings profile that are described in the string table: section, key and default number,
// each on a line. The writers answer whether the value was written.

int ReadProfileIntById(TextId entry);
bool WriteProfileIntById(TextId entry, int value);

/// Leaves the rectangle alone, and answers false, when the profile has none.
bool ReadProfileRectById(TextId entry, CRect& rect);
bool WriteProfileRectById(TextId entry, const CRect& rect); ///< sides up to 32767

} // namespace vx

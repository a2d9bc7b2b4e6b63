#pragma once

#include "Recognition/neural/TextSymbols.h"

namespace vx::trevakin {

/// Makes one symbol each of quotation marks, colons, semicolons, exclamation marks and letters with two dots, whose
/// parts were read as characters of their own.
void JoinTextMarks(TextSymbols& symbols);

} // namespace vx::trevakin

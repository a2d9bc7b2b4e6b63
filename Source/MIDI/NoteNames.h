#pragma once

#include "Framework/Core/String.h"

namespace vx {

/// "C#-5" for key 61. Some languages have another letter for B.
CString MidiNoteName(int key);

} // namespace vx

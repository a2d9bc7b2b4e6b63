#pragma once

#include "Framework/Core/String.h"

namespace vx {

/// "C#-5" for key 61
CString MidiNoteName(int key);

} // namespace vx

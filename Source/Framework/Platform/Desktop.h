#pragma once

#include "Framework/Core/String.h"

namespace vx {

/// Opens a local file with the program that the user's desktop has for it. Returns false when it has none.
bool OpenExternalUrl(const CString& path);

} // namespace vx

#pragma once

#include "Framework/Core/String.h"

namespace vx {

/// Opens a local file with the program that the user's desktop has for it. A failure is only logged.
void OpenExternalUrl(const CString& path);

} // namespace vx

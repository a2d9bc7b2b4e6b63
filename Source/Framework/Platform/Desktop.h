#pragma once

#include "Framework/Core/String.h"

#include <functional>

namespace vx {

/// Opens a local file with the program that the user's desktop has for it. When it has none, that is found out a moment
/// later, and the function is called.
void OpenExternalFile(const CString& path, const std::function<void()>& onFailure);

} // namespace vx

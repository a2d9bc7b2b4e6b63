#pragma once

#include "Framework/Core/String.h"

namespace vx {

enum class ScoreLoadResult;

/// Tells the user that a file was not loaded, and why. A result that is no failure is silent.
void TellOfFailedLoad(ScoreLoadResult result, const CString& path);

} // namespace vx

#pragma once

namespace vx {

/// Tells on the standard error stream that a feature is missing, with the place that reports it. The environment
/// variable VX_NOT_IMPLEMENTED silences it with "ignore" or "ignore_assert". The text may be null.
void WarnNotImplemented(const char* text, const char* source, int line);

/// Tells the user in a message box that there is no such thing here. Call it once for what the user asked for.
void ShowNotImplementedWarning();

} // namespace vx

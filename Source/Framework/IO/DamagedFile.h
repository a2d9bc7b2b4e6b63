#pragma once

#include <QString>

#include <functional>

namespace vx {

/// For a file of the user's that could not be read whole. Renames it to "NAME.damaged", or to that with a number, and
/// lets the function write a new one. Returns false, with the old file back in its place, when either fails.
bool ReplaceDamagedFile(const QString& path, const std::function<bool()>& writeNewFile);

} // namespace vx

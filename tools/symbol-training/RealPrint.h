#pragma once

#include <string>

namespace vx::training {

/// Asks the networks about windows of real print that somebody has labelled, and returns a table of how often each is
/// right, with the share of all in its first line. The folder has `windows.png`, and `windows.tsv` with a heading and a
/// row for each window: network, x, y, width, height, and the codes that count as right. In place of those,
/// "not stored" stands for any code that the program throws away.
std::string CheckOnRealPrint(const std::string& folder, const std::string& weightsFolder);

} // namespace vx::training

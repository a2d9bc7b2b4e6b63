#pragma once

#include "Samples.h"

#include <string>

namespace vx::training {

/// How sure the character network has to be of each character before its answer may replace another reading: the
/// least score of the first candidate and the highest of the second with which enough answers are right.
std::string TextLimits(const std::vector<float>& table, const SampleSet& samples);

} // namespace vx::training

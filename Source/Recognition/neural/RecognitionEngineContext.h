#pragma once

#include <random>
#include <string>

namespace vx::trevakin {

/// What all engines of the program share. Made once at the start, only read afterwards.
struct RecognitionEngineContext
{
    std::string dataDirectory; // with a slash at its end
    std::mt19937 random;
};

/// Replaces the present context, if there is one. Not while pages are being recognised.
void CreateRecognitionEngineContext(const std::string& dataDirectory);

} // namespace vx::trevakin

#include "MIDI/NativeSounds/PeakLimiter.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

constexpr float Recovery = 1 / 22050.f; // of the missing gain, for each sample: about half a second

} // namespace

void PeakLimiter::Process(float* left, float* right, int frames)
{
    for (int frame = 0; frame < frames; ++frame) {
        const float peak = std::max(std::abs(left[frame]), std::abs(right[frame]));
        gain += (1 - gain) * Recovery;
        if (peak * gain > Ceiling)
            gain = Ceiling / peak;
        left[frame] *= gain;
        right[frame] *= gain;
    }
}

} // namespace vx

#pragma once

namespace vx {

/// Lets chamber music be loud without a big band being clipped. It turns the sound down at once when a sample would be
/// too large, and up again slowly.
class PeakLimiter
{
public:
    static constexpr float Ceiling = 0.95f; ///< leaves room for what the MP3 encoder makes of a peak

    void Process(float* left, float* right, int frames);

private:
    float gain = 1;
};

} // namespace vx

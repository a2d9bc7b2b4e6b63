#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

/// Sound output: a queue of buffers that a thread hands to the system's default sound device. Where that does not open,
/// or fails later, the buffers go nowhere, but take the time that they would take to be heard.
namespace vx {

struct WaveFormat
{
    int channels; ///< each with samples of sixteen bits, in the machine's byte order
    int samplesPerSecond;
};

struct WaveHeader
{
    const int16_t* samples = nullptr;
    size_t frames = 0;
};

constexpr uint32_t WaveOutDone = 957; ///< the message that a header may be used again
/// Called on the output's thread.
using WaveOutCallback = void (*)(uint32_t message, void* instance, const WaveHeader* header);

class WaveOut;
void waveOutClose(WaveOut* output); ///< what is still queued is dropped, without a message
using WaveOutHandle = std::unique_ptr<WaveOut, decltype(&waveOutClose)>;

WaveOutHandle waveOutOpen(const WaveFormat& format, WaveOutCallback callback, void* instance);
void waveOutWrite(WaveOut& output, const WaveHeader& header); ///< header and samples must stay until they are done

} // namespace vx

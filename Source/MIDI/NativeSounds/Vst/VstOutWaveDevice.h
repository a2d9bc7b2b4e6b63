#pragma once

#include "MIDI/NativeSounds/Vst/WaveOut.h"

#include <array>
#include <atomic>
#include <mutex>
#include <vector>

namespace vx {

class CWaveFileWriter;

/// Takes the blocks that the engine renders to the sound output, through a ring of buffers, and to a file while one is
/// being written. The render thread writes; the GUI thread does the rest.
class CVstOutWaveDevice
{
public:
    static constexpr int BufferCount = 10;

    void Open();
    void Close();

    /// Returns false when all buffers are queued. The block is then not heard, but a file gets it all the same.
    bool WriteSamples(const float* left, const float* right, int frames);
    int CountBusyBuffers() const;

    void SetFileWriter(CWaveFileWriter* newWriter); ///< does not own it; the one before is not used after this call

private:
    struct Buffer
    {
        WaveHeader header;
        std::vector<int16_t> samples;
        std::atomic<bool> queued = false;
    };

    static void WaveOutProc(uint32_t message, void* instance, const WaveHeader* header);
    void OnDone(const WaveHeader* header);

    std::array<Buffer, BufferCount> buffers;
    std::vector<int16_t> converted;
    WaveOutHandle output = {nullptr, waveOutClose};
    std::mutex writerMutex;
    CWaveFileWriter* writer = nullptr;
};

} // namespace vx

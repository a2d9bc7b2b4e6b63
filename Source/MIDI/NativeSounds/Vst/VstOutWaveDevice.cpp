/*
 * Converts rendered blocks from floating point to interleaved 16-bit stereo and passes them to the
 * file writer, if there is one, and to a free buffer of the sound output. A buffer is marked as
 * queued when it is handed over, and the output's callback frees it again.
 */
#include "MIDI/NativeSounds/Vst/VstOutWaveDevice.h"

#include "MIDI/AudioFiles/WaveFileWriter.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

/// 1 and all above it become 32767, -1 becomes -32768, and 0 stays 0.
int16_t ToSixteenBits(float sample)
{
    // The cast cuts off towards zero, which the factor and the offset allow for: 1 gives 32767.006
    // and so 32767, -1 gives -32768.006 and so -32768, and 0 gives -0.5 and so 0. Clamping would
    // let NaN through, and its conversion to an integer is undefined.
    return std::isnan(sample) ? 0 : static_cast<int16_t>(std::clamp(sample, -1.0f, 1.0f) * 32767.505859375 - 0.5);
}

} // namespace

void CVstOutWaveDevice::Open()
{
    Close();
    output = waveOutOpen({AudioChannelCount, AudioSampleRate}, WaveOutProc, this);
}

void CVstOutWaveDevice::Close()
{
    output.reset();
    for (Buffer& buffer : buffers)
        buffer.queued = false;
}

bool CVstOutWaveDevice::WriteSamples(const float* left, const float* right, int frames)
{
    converted.clear();
    for (int frame = 0; frame < frames; ++frame)
        converted.insert(converted.end(), {ToSixteenBits(left[frame]), ToSixteenBits(right[frame])});
    if (const std::lock_guard<std::mutex> lock(writerMutex); writer != nullptr)
        writer->QueueChunk(converted);

    const auto free = std::find_if(buffers.begin(), buffers.end(), [](const Buffer& own) { return !own.queued; });
    if (output == nullptr || free == buffers.end())
        return false;
    // Swapping leaves the buffer's old memory in `converted` for the next block, which saves an
    // allocation.
    free->samples.swap(converted);
    free->header = {free->samples.data(), static_cast<size_t>(frames)};
    // Set before the write: the block may be done before waveOutWrite returns, and a later mark
    // would then keep the buffer busy for good.
    free->queued = true;
    waveOutWrite(*output, free->header);
    return true;
}

int CVstOutWaveDevice::CountBusyBuffers() const
{
    return static_cast<int>(
        std::count_if(buffers.begin(), buffers.end(), [](const Buffer& own) { return own.queued.load(); }));
}

void CVstOutWaveDevice::WaveOutProc(uint32_t message, void* instance, const WaveHeader* header)
{
    if (message == WaveOutDone)
        static_cast<CVstOutWaveDevice*>(instance)->OnDone(header);
}

void CVstOutWaveDevice::OnDone(const WaveHeader* header)
{
    for (Buffer& buffer : buffers) {
        if (&buffer.header == header)
            buffer.queued = false;
    }
}

void CVstOutWaveDevice::SetFileWriter(CWaveFileWriter* newWriter)
{
    const std::lock_guard<std::mutex> lock(writerMutex);
    writer = newWriter;
}

} // namespace vx

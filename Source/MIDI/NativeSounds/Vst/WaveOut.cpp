/*
 * Plays buffers in the order in which they are queued, on a thread of its own, and reports each
 * finished one through the callback. Queue adds a header under the mutex, and Run takes it out,
 * writes it to the ALSA device or, without a device, waits for about as long as it would sound.
 * The device is opened before the thread starts and from then on belongs to that thread, so it
 * needs no lock. Closing wakes the thread from its waits and joins it.
 */
#include "MIDI/NativeSounds/Vst/WaveOut.h"

#include "Framework/Platform/Log.h"

#include <alsa/asoundlib.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace vx {

class WaveOut
{
public:
    WaveOut(const WaveFormat& format, WaveOutCallback callback, void* instance)
        : format(format), callback(callback), instance(instance)
    {
        OpenDevice();
        thread = std::thread([this] { Run(); });
    }

    ~WaveOut()
    {
        {
            // The flag is atomic, but without the mutex it could change just after the thread has
            // tested it and before it sleeps, and the wake-up would be lost.
            const std::lock_guard<std::mutex> lock(mutex);
            closing = true;
        }
        changed.notify_all();
        thread.join();
    }

    void Queue(const WaveHeader& header)
    {
        const std::lock_guard<std::mutex> lock(mutex);
        queue.push_back(&header);
        changed.notify_all();
    }

private:
    using Clock = std::chrono::steady_clock;

    /// Microseconds. The device starts when it has so much, which covers the gaps of a busy machine.
    static constexpr unsigned Latency = 80000;
    static constexpr int LongestWait = 100; // milliseconds; a device that hangs must not hold up the closing

    void OpenDevice()
    {
        snd_pcm_t* opened = nullptr;
        int result = snd_pcm_open(&opened, "default", SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK);
        if (result >= 0) {
            // Owned from here on, so that the device is closed also when setting its parameters
            // fails.
            device.reset(opened);
            result = snd_pcm_set_params(opened, SND_PCM_FORMAT_S16, SND_PCM_ACCESS_RW_INTERLEAVED, format.channels,
                                        format.samplesPerSecond, 1, Latency);
        }
        if (result < 0)
            GiveUpDevice(result);
    }

    void GiveUpDevice(int error)
    {
        VX_LOG(Warning) << "There is no sound output: " << snd_strerror(error);
        device.reset();
    }

    void Run()
    {
        while (const WaveHeader* header = TakeNext()) {
            if (device != nullptr)
                Play(*header);
            else
                KeepTime(*header);
            // A buffer that closing or a device error cuts short is reported too. No lock is held,
            // so the callback may queue the next one, but it must not close the output: the thread
            // would join itself.
            callback(WaveOutDone, instance, header);
        }
    }

    const WaveHeader* TakeNext()
    {
        std::unique_lock<std::mutex> lock(mutex);
        changed.wait(lock, [this] { return closing || !queue.empty(); });
        // Closing goes before the queue, so what still waits there is not played.
        if (closing)
            return nullptr;
        const WaveHeader* header = queue.front();
        queue.pop_front();
        return header;
    }

    void Play(const WaveHeader& header)
    {
        for (size_t done = 0; done < header.frames && !closing;) {
            // The device may take fewer frames than offered, so the loop goes on from there: with
            // 2 channels and 100 frames done, at sample 200.
            const snd_pcm_sframes_t result =
                snd_pcm_writei(device.get(), header.samples + done * format.channels, header.frames - done);
            // A full device is waited for in short spells, so that closing is noticed. After an
            // underrun snd_pcm_recover readies the device and the same frames are written again.
            if (result > 0)
                done += result;
            else if (result == 0 || result == -EAGAIN)
                snd_pcm_wait(device.get(), LongestWait);
            else if (snd_pcm_recover(device.get(), static_cast<int>(result), 1) < 0)
                return GiveUpDevice(static_cast<int>(result));
        }
    }

    void KeepTime(const WaveHeader& header)
    {
        const std::chrono::microseconds length(header.frames * 1000000 / format.samplesPerSecond);
        // The clock may lag behind by the latency, as a device takes that much before it holds
        // back. With buffers of 10 ms, the first eight pass at once and the ninth waits.
        heardUntil = std::max(heardUntil, Clock::now() - std::chrono::microseconds(Latency)) + length;
        std::unique_lock<std::mutex> lock(mutex);
        changed.wait_until(lock, heardUntil, [this] { return closing.load(); });
    }

    const WaveFormat format;
    const WaveOutCallback callback;
    void* const instance;
    std::unique_ptr<snd_pcm_t, int (*)(snd_pcm_t*)> device = {nullptr, snd_pcm_close};
    Clock::time_point heardUntil;

    std::mutex mutex;
    std::condition_variable changed;
    std::deque<const WaveHeader*> queue;
    std::atomic<bool> closing = false;
    std::thread thread;
};

WaveOutHandle waveOutOpen(const WaveFormat& format, WaveOutCallback callback, void* instance)
{
    return {new WaveOut(format, callback, instance), waveOutClose};
}

void waveOutWrite(WaveOut& output, const WaveHeader& header) { output.Queue(header); }

void waveOutClose(WaveOut* output) { delete output; }

} // namespace vx

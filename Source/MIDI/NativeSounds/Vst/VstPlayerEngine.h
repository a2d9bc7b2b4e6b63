#pragma once

#include "MIDI/NativeSounds/Vst/PluginInterface.h"
#include "MIDI/NativeSounds/Vst/VstOutWaveDevice.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <optional>
#include <thread>

namespace vx {

class CMultimediaTimer;
class CVstEffect;

/// Renders one block at a time, so that a slow plug-in does not hold up the timer.
class CVstRenderThread
{
public:
    explicit CVstRenderThread(std::function<void(int64_t time)> render);
    ~CVstRenderThread(); ///< waits for the block that is being rendered

    bool Post(int64_t time); ///< false while the block before is not done

private:
    void Run();

    const std::function<void(int64_t time)> render;
    std::mutex mutex;
    std::condition_variable wake;
    std::optional<int64_t> request; ///< stays until it has been rendered
    bool stopping = false;
    std::thread thread;
};

/// Turns MIDI messages into sound as they come. Each is stamped with its time; whenever the time of a block has passed,
/// the plug-in renders that block with the messages at their places in it. The host owns it.
///
/// Nothing on the render side takes the MIDI lock: whoever closes the device holds that, and waits for the rendering.
class CVstPlayerEngine
{
public:
    CVstPlayerEngine();
    ~CVstPlayerEngine();

    void Start(CVstEffect* instrument); ///< null plays silence; it must stay until Release
    void Release();                     ///< lets what is queued be heard first
    bool StartClock();
    void StopClock();

    bool SendEvent(uint32_t message); ///< on any thread; false when too many are waiting
    void SetFileWriter(CWaveFileWriter* writer) { waveDevice.SetFileWriter(writer); }
    const VxTimeInfo& GetTimeInfo() const { return timeInfo; }

private:
    struct TimedMessage
    {
        uint32_t message;
        int64_t time; ///< milliseconds, as all times here
    };

    void OnTick();
    void Render(int64_t time);
    void TakeEvents(int64_t time);
    void UpdateTimeInfo();

    CVstEffect* effect = nullptr;
    CVstOutWaveDevice waveDevice;

    std::mutex pendingMutex;
    std::deque<TimedMessage> pending;

    // The render thread's
    VxTimeInfo timeInfo;
    std::vector<VxMidiEvent> events;
    VxEventList eventList = {};

    int64_t nextBlockTime = 0; ///< the timer's
    std::unique_ptr<CVstRenderThread> renderThread;
    std::unique_ptr<CMultimediaTimer> timer;
};

} // namespace vx

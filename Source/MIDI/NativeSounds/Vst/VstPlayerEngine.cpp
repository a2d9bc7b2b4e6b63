/*
 * Messages are stamped and queued on the caller's thread, a timer decides when a block is due, and
 * a render thread takes the messages of that block, calls the plug-in and writes the sound out. A
 * block covers a span of time that has already passed, so its messages are known when it is
 * rendered. Start must come before StartClock, since the ticks post to the render thread.
 */
#include "MIDI/NativeSounds/Vst/VstPlayerEngine.h"

#include "Framework/Threads/MultimediaTimer.h"
#include "Framework/WinApi/Time.h"
#include "MIDI/AudioFiles/AudioFileWriter.h"
#include "MIDI/NativeSounds/Vst/VstPlugin.h"

#include <QtEndian>

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

// All in milliseconds
constexpr int BlockPeriod = 20;
constexpr int TickPeriod = 10;   // shorter than a block, so that blocks that came late can be made up for
constexpr int LongestLag = 2000; // more is not made up for: the machine slept, or the plug-in is too slow for it
constexpr int LongestDrain = 1000;

// 882 at 44100 frames a second.
constexpr int BlockFrames = AudioSampleRate * BlockPeriod / 1000;
constexpr int32_t SmpteRate25 = 1;
constexpr int SmpteStepsPerSecond = 25 * 80;

// The host does not tell the tempo and the metre of the music, and the flags say so.
constexpr VxTimeInfo FirstTimeInfo = {0, AudioSampleRate, 0, 0, 120, 0, 0, 0, 4, 4, 0, SmpteRate25, 0, 0};

} // namespace

CVstRenderThread::CVstRenderThread(std::function<void(int64_t time)> render)
    : render(std::move(render)), thread([this] { Run(); })
{}

CVstRenderThread::~CVstRenderThread()
{
    {
        const std::lock_guard<std::mutex> lock(mutex);
        // Set under the lock; otherwise it could fall between the thread's check and its wait, and
        // the wake-up would be lost.
        stopping = true;
    }
    wake.notify_one();
    thread.join();
}

bool CVstRenderThread::Post(int64_t time)
{
    const std::lock_guard<std::mutex> lock(mutex);
    if (request)
        return false;
    request = time;
    wake.notify_one();
    return true;
}

void CVstRenderThread::Run()
{
    std::unique_lock<std::mutex> lock(mutex);
    while (true) {
        wake.wait(lock, [this] { return stopping || request; });
        // Looked at before the request, so a block that was posted but not begun is dropped.
        if (stopping)
            return;
        const int64_t time = *request;
        // Unlocked while rendering, so that Post can refuse at once instead of holding up the
        // timer.
        lock.unlock();
        render(time);
        lock.lock();
        // Cleared only now, because Post takes a request that is still there to mean that the
        // thread is busy.
        request.reset();
    }
}

// Starting and stopping

CVstPlayerEngine::CVstPlayerEngine() : timeInfo(FirstTimeInfo) { events.reserve(VxMostEvents); }

CVstPlayerEngine::~CVstPlayerEngine() { Release(); }

void CVstPlayerEngine::Start(CVstEffect* instrument)
{
    Release();
    effect = instrument;
    waveDevice.Open();
    renderThread = std::make_unique<CVstRenderThread>([this](int64_t time) { Render(time); });
}

void CVstPlayerEngine::Release()
{
    // The ticks use the render thread, so the clock stops before that thread is deleted.
    StopClock();
    if (renderThread == nullptr)
        return;
    renderThread.reset();
    // Gives up after 100 waits of 10 ms, in case the output never returns its buffers.
    for (int waited = 0; waited < LongestDrain && waveDevice.CountBusyBuffers() > 0; waited += TickPeriod)
        SleepMilliseconds(TickPeriod);
    waveDevice.Close();
    effect = nullptr;
    timeInfo = FirstTimeInfo;
    const std::lock_guard<std::mutex> lock(pendingMutex);
    pending.clear();
}

bool CVstPlayerEngine::StartClock()
{
    // True if the clock is running already, false if Start has not made a render thread.
    if (timer != nullptr || renderThread == nullptr)
        return timer != nullptr;
    const auto tick = [](CMultimediaTimer*, uint32_t, uintptr_t engine, uintptr_t, uintptr_t) {
        reinterpret_cast<CVstPlayerEngine*>(engine)->OnTick();
    };
    nextBlockTime = GetMillisecondTime();
    timer = std::make_unique<CMultimediaTimer>();
    if (!timer->Start(TickPeriod, tick, reinterpret_cast<uintptr_t>(this), CMultimediaTimer::Periodic))
        timer.reset();
    return timer != nullptr;
}

void CVstPlayerEngine::StopClock() { timer.reset(); }

// Playing

bool CVstPlayerEngine::SendEvent(uint32_t message)
{
    const std::lock_guard<std::mutex> lock(pendingMutex);
    if (pending.size() >= VxMostEvents)
        return false;
    pending.push_back({message, GetMillisecondTime()});
    return true;
}

// With the next block at 1000, a tick at 1020 posts it and moves on to 1020. When late, each tick
// can post one block of 20 ms in 10 ms of time, so the lag shrinks. If the thread is busy the time
// stays, and the next tick tries the same block again.
void CVstPlayerEngine::OnTick()
{
    const int64_t now = GetMillisecondTime();
    // After a long gap, a single block is due at once and the rest is skipped.
    if (now - nextBlockTime > LongestLag)
        nextBlockTime = now - BlockPeriod;
    if (now - nextBlockTime >= BlockPeriod && renderThread->Post(nextBlockTime))
        nextBlockTime += BlockPeriod;
}

void CVstPlayerEngine::Render(int64_t time)
{
    static constexpr float Silence[BlockFrames] = {};
    TakeEvents(time);
    UpdateTimeInfo();
    const auto [left, right] =
        effect != nullptr ? effect->Process(eventList, BlockFrames) : std::array<const float*, 2>{Silence, Silence};
    waveDevice.WriteSamples(left, right, BlockFrames);
    // Counts even when no output buffer was free, so the plug-in's time runs on without a gap.
    timeInfo.samplePosition += BlockFrames;
}

// What came too late for its block stands at the start of this one, so that the order is kept.
void CVstPlayerEngine::TakeEvents(int64_t time)
{
    events.clear();
    eventList.count = 0;
    const std::lock_guard<std::mutex> lock(pendingMutex);
    // For the block at 1000, a message at 1005 gets frame 220 at 44100 frames a second, one at 990
    // gets frame 0, and one at 1020 waits for the next block.
    for (; !pending.empty() && pending.front().time < time + BlockPeriod; pending.pop_front()) {
        // The list points into this vector, so it must not grow beyond what was reserved. It
        // cannot: SendEvent lets no more than VxMostEvents wait, and the lock keeps new ones out
        // during the loop.
        VxMidiEvent& event = events.emplace_back();
        event.type = VxEventMidi;
        event.size = sizeof event;
        event.frame = static_cast<int32_t>(std::max<int64_t>(pending.front().time - time, 0) * AudioSampleRate / 1000);
        event.flags = VxEventRealTime;
        // Puts the lowest byte first on any machine: 0x643C90 becomes 90 3C 64 00, with the status
        // in front.
        qToLittleEndian(pending.front().message, event.bytes);
        eventList.events[eventList.count++] = &event;
    }
}

// Derives the other positions from the sample position. At sample 66150 and 44100 a second that is
// 1.5 seconds: 3 quarters at tempo 120, and an offset of 1000 from the half second left over.
void CVstPlayerEngine::UpdateTimeInfo()
{
    const double seconds = timeInfo.samplePosition / timeInfo.sampleRate;
    timeInfo.nanoseconds = static_cast<double>(GetMillisecondTime()) * 1e6;
    timeInfo.quarterPosition = seconds * timeInfo.tempo / 60;
    timeInfo.smpteOffset = static_cast<int32_t>((seconds - std::floor(seconds)) * SmpteStepsPerSecond);
}

} // namespace vx

#pragma once

#include "Framework/Core/String.h"
#include "MIDI/AudioFiles/AudioFileWriter.h"
#include "MIDI/Playback/MidiPlayback.h"

#include <QTimer>

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <vector>

namespace vx {

class CFile;

/// Records into a WAV file what a device sounds while a model is played once through its range. The silence before the
/// first sound is left out, and half a second is added at the end. No file remains of a recording that was cut short.
class CWaveFileWriter : public CAudioFileWriter, private CMidiPlaybackListener
{
public:
    explicit CWaveFileWriter(const CString& path) : path(path) {}
    ~CWaveFileWriter() override; ///< ends a job that runs, and waits for it

    bool Start(CMidi& midi) override; ///< rewinds and plays; the event loop must run for the music to go on
    bool Run(CProgressInterface& progress) override;
    void Stop(CMidi& midi) override;

    // On any thread
    void QueueChunk(const std::vector<int16_t>& samples); ///< left and right in turn
    void Finish(bool isComplete);                         ///< only the first call counts

private:
    void OnPlaybackStarted(bool started) override;
    void OnPlaybackStopped() override;

    bool WriteBody(CFile& file, CProgressInterface& progress);

    const CString path;

    // The GUI thread's
    CMidi* played = nullptr;
    bool wasLooping = false;
    QTimer progressTimer;

    std::atomic<int> progressStep = 0;
    std::mutex jobMutex; ///< held for as long as the job runs
    std::mutex mutex;    ///< guards the rest
    std::condition_variable delivered;
    std::vector<int16_t> waiting;
    bool hasSounded = false;
    std::optional<bool> outcome; ///< set when nothing more comes
};

} // namespace vx

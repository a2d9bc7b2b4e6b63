/*
 * Turns live playback into a file by way of a queue. Start plays the model and listens to the
 * player, QueueChunk collects the samples as they come, and Run takes them out and writes them
 * until an outcome is set. The first call of Finish sets that outcome, whether it comes from the
 * player or from the destructor. Stop gives the model its loop setting back.
 */
#include "MIDI/AudioFiles/WaveFileWriter.h"

#include "Framework/Dialogs/ProgressRange.h"
#include "Framework/IO/MirrorFile.h"
#include "MIDI/Midi.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Resources/ResourceTables.h"

#include <QDataStream>
#include <QtEndian>

#include <algorithm>
#include <chrono>
#include <utility>

namespace vx {

namespace {

constexpr TextId SavingAsWave = 63067;
constexpr int ProgressSteps = 1000;
constexpr std::chrono::milliseconds ProgressPeriod(100);
// 12 bytes up to "WAVE", 24 for the format and 8 before the samples.
constexpr uint32_t WaveHeaderSize = 44;
constexpr size_t ClosingSilence = 45864; // samples: 0.52 seconds

void WriteHeader(CFile& file, uint32_t dataBytes)
{
    constexpr uint16_t Uncompressed = 1;
    constexpr uint16_t FrameSize = AudioChannelCount * sizeof(int16_t);
    QByteArray header;
    QDataStream stream(&header, QIODevice::WriteOnly);
    stream.setByteOrder(QDataStream::LittleEndian);
    stream.writeRawData("RIFF", 4);
    // This size leaves out the first 8 bytes, so it is 36 more than the data. The limit in Run
    // keeps the sum within 32 bits.
    stream << uint32_t{WaveHeaderSize - 8 + dataBytes};
    stream.writeRawData("WAVEfmt ", 8);
    stream << uint32_t{16} << Uncompressed << uint16_t{AudioChannelCount} << uint32_t{AudioSampleRate}
           << uint32_t{AudioSampleRate * FrameSize} << FrameSize << uint16_t{16};
    stream.writeRawData("data", 4);
    stream << dataBytes;
    file.Seek(0, CFile::Begin);
    file.Write(header.constData(), header.size());
}

void WriteSamples(CFile& file, std::vector<int16_t> samples)
{
    if (samples.empty())
        return;
    // Converts in place, which is why the samples are taken by value.
    qToLittleEndian<int16_t>(samples.data(), samples.size(), samples.data());
    file.Write(samples.data(), samples.size() * sizeof(int16_t));
}

} // namespace

CWaveFileWriter::~CWaveFileWriter()
{
    if (CMidiPlayback* playback = FindMidiPlayback())
        playback->RemoveListener(this);
    Finish(false);
    // Finish has woken the job; the lock is only free once Run has returned, and the members it
    // uses must live until then.
    const std::lock_guard<std::mutex> job(jobMutex);
}

// Playing

bool CWaveFileWriter::Start(CMidi& midi)
{
    GetMidiPlayback().Stop();
    midi.ResetPlayback();
    played = &midi;
    // A looping range would never come to its end.
    wasLooping = std::exchange(midi.playRange.loop, false);
    GetMidiPlayback().AddListener(this);
    midi.Play();

    QObject::connect(&progressTimer, &QTimer::timeout, [this] {
        const int64_t position = played->GetPlaybackSession().GetPosition();
        // Position 480 of 1920 gives step 250. An empty range counts as 1, so nothing is divided
        // by zero.
        progressStep = static_cast<int>(position * ProgressSteps / std::max(played->GetPlayRangeEnd(), 1));
    });
    progressTimer.start(ProgressPeriod);
    return midi.IsPlaying();
}

void CWaveFileWriter::Stop(CMidi& midi)
{
    if (std::exchange(played, nullptr) == nullptr)
        return;
    progressTimer.stop();
    // Must come before the reset: OnPlaybackStopped uses `played`, which is null by now.
    GetMidiPlayback().RemoveListener(this);
    midi.playRange.loop = wasLooping;
    midi.ResetPlayback();
}

void CWaveFileWriter::OnPlaybackStarted(bool started)
{
    if (!started)
        Finish(false);
}

// Music that has reached its end is rewound. Otherwise something else has taken over the player.
void CWaveFileWriter::OnPlaybackStopped() { Finish(played->GetPlaybackSession().IsPrepared()); }

// Writing

void CWaveFileWriter::QueueChunk(const std::vector<int16_t>& samples)
{
    const std::lock_guard<std::mutex> lock(mutex);
    auto first = samples.begin();
    if (!hasSounded) {
        first = std::find_if(samples.begin(), samples.end(), [](int16_t sample) { return sample != 0; });
        hasSounded = first != samples.end();
        // Goes back to the start of the frame, or left and right would change places: a first
        // sound at index 5 is kept from index 4.
        first -= (first - samples.begin()) % AudioChannelCount;
    }
    if (!outcome)
        waiting.insert(waiting.end(), first, samples.end());
    delivered.notify_one();
}

void CWaveFileWriter::Finish(bool isComplete)
{
    const std::lock_guard<std::mutex> lock(mutex);
    if (!outcome)
        outcome = isComplete;
    delivered.notify_one();
}

bool CWaveFileWriter::Run(CProgressInterface& progress)
{
    const std::lock_guard<std::mutex> job(jobMutex);
    progress.SetProgressTextById(SavingAsWave);
    return CatchFileErrors(failure, [&] {
        CMirrorFile file;
        if (!file.Open(path, CFile::Create | CFile::ForWriting))
            return false;
        // Holds the place until the size is known.
        WriteHeader(file, 0);
        if (!WriteBody(file, progress) || file.Position() > UINT32_MAX)
            return false;
        WriteHeader(file, static_cast<uint32_t>(file.Position() - WaveHeaderSize));
        file.Close();
        return true;
    });
}

bool CWaveFileWriter::WriteBody(CFile& file, CProgressInterface& progress)
{
    const ProgressRange range(progress, ProgressSteps);
    std::optional<bool> end;
    while (!end && !progress.IsProgressCancelled()) {
        std::unique_lock<std::mutex> lock(mutex);
        // The time limit lets a cancellation be noticed even when no samples arrive.
        delivered.wait_for(lock, ProgressPeriod, [this] { return outcome || !waiting.empty(); });
        std::vector<int16_t> samples = std::exchange(waiting, {});
        // Read under the same lock as the samples. Nothing is queued once it is set, so these are
        // the last ones. Writing then happens without the lock, so that QueueChunk needn't wait
        // for the disk.
        end = outcome;
        lock.unlock();
        WriteSamples(file, std::move(samples));
        progress.SetProgressStep(progressStep);
    }
    WriteSamples(file, std::vector<int16_t>(ClosingSilence));
    return end.value_or(false) && !progress.IsProgressCancelled();
}

} // namespace vx

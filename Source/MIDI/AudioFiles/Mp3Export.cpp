/*
 * Exports in two jobs: the music is first rendered into a file in a temporary folder, then encoded
 * from there to the caller's path. The chosen device decides who renders, either a soundfont
 * writer made here or the writer that the device hands out. Both go through the same Start, Run
 * and Stop. An AudioFileInfo carries the path, the kind and the start of the samples from the
 * first job to the second.
 */
#include "MIDI/AudioFiles/Mp3Export.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/IO/UnfinishedFile.h"
#include "MIDI/AudioFiles/AudioFileInfo.h"
#include "MIDI/AudioFiles/FluidSynthFileWriter.h"
#include "MIDI/AudioFiles/MP3Encoder.h"
#include "MIDI/NativeSounds/NativeSoundsDevice.h"
#include "MIDI/NativeSounds/NativeSoundsPlayer.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "MIDI/Timer/Timer16.h"

#include <QCoreApplication>
#include <QTemporaryDir>

namespace vx {

namespace {

bool RunExportJob(const CProgressInterface::Job& job)
{
    CProgressInterface progress([&](CProgressInterface& running) {
        // Set first, so a job may replace it with a text of its own, as CWaveFileWriter::Run does.
        running.SetProgressText(QCoreApplication::translate("CVexmora4View", "Exporting to MP3"));
        return job(running);
    });
    return progress.RunProgressJob();
}

void Tell(CString* reason, const CString& failure)
{
    if (reason != nullptr && !failure.IsEmpty())
        *reason = failure;
}

bool RenderWith(CAudioFileWriter& writer, CMidi& midi, CString* reason)
{
    const bool rendered =
        writer.Start(midi) && RunExportJob([&](CProgressInterface& progress) { return writer.Run(progress); });
    // Needed after a failed start as well, because a writer may have changed the model by then:
    // CWaveFileWriter turns looping off before it knows whether the music plays.
    writer.Stop(midi);
    Tell(reason, writer.failure);
    return rendered;
}

bool RenderThroughDevice(CNativeSoundsDevice& device, CMidi& midi, const CString& path, CString* reason)
{
    device.BeginFileRendering(path);
    CAudioFileWriter* writer = device.GetFileWriter();
    const bool rendered = writer != nullptr && RenderWith(*writer, midi, reason);
    // RenderWith has stopped the writer by now, and the pointer isn't used after this.
    device.EndFileRendering();
    return rendered;
}

// It need not be open: without a sound card no soundfont player is, and the user's choice counts all the same.
int FindChosenDevice()
{
    const uint32_t mask = GetMidiOutputManager().GetPortMask();
    for (const CMidiOutPort& port : GetMidiOutputManager().GetPorts()) {
        if (port.IsEnabled(mask) && port.deviceNumber >= 0 && port.deviceNumber < NativeDeviceCount)
            return port.deviceNumber;
    }
    return 0;
}

/// Tells in `sound` where the samples are. Of a file without a header it has only the path.
bool Render(CMidi& midi, const CString& path, AudioFileInfo& sound, CString* reason)
{
    sound.path = path;
    const int number = FindChosenDevice();
    if (number != VstDevice) {
        CFluidSynthFileWriter writer(FluidSynthProperties[number], path);
        return RenderWith(writer, midi, reason);
    }
    EnableSound16(GetMidiOutputManager().GetPortMask());
    CNativeSoundsDevice* device = GetNativeDevice(number);
    return device != nullptr && RenderThroughDevice(*device, midi, path, reason) && ReadAudioFileInfo(sound, path);
}

} // namespace

bool ExportMp3(CMidi& midi, const CString& path, CString* reason)
{
    QTemporaryDir folder;
    folder.setAutoRemove(false);
    // Declared before the encoding begins, so it lives until the encoder has read the samples.
    const UnfinishedFile unfinished(folder.path());
    AudioFileInfo sound;
    if (!folder.isValid() || !Render(midi, folder.filePath(QStringLiteral("nativeAudioFile")), sound, reason))
        return false;
    // AIFF stores the high byte of each sample first.
    MP3Encoder encoder(sound.kind != AudioFileInfo::Aiff);
    const bool encoded = ConfigureMP3Encoder(encoder) && RunExportJob([&](CProgressInterface& progress) {
                             return encoder.Encode(progress, sound.path, path, sound.dataStart);
                         });
    Tell(reason, encoder.failure);
    return encoded;
}

} // namespace vx

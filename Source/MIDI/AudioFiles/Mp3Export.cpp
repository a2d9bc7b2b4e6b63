#include "MIDI/AudioFiles/Mp3Export.h"

#include "Framework/Dialogs/ProgressInterface.h"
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
        running.SetProgressText(QCoreApplication::translate("CVexmora4View", "Exporting to MP3"));
        return job(running);
    });
    return progress.RunProgressJob();
}

bool RenderWith(CAudioFileWriter& writer, CMidi& midi)
{
    const bool rendered =
        writer.Start(midi) && RunExportJob([&](CProgressInterface& progress) { return writer.Run(progress); });
    writer.Stop(midi);
    return rendered;
}

bool RenderThroughDevice(CNativeSoundsDevice& device, CMidi& midi, const CString& path)
{
    device.BeginFileRendering(path);
    CAudioFileWriter* writer = device.GetFileWriter();
    const bool rendered = writer != nullptr && RenderWith(*writer, midi);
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
bool Render(CMidi& midi, const CString& path, AudioFileInfo& sound)
{
    sound.path = path;
    const int number = FindChosenDevice();
    if (number != VstDevice) {
        CFluidSynthFileWriter writer(FluidSynthProperties[number], path);
        return RenderWith(writer, midi);
    }
    EnableSound16(GetMidiOutputManager().GetPortMask());
    CNativeSoundsDevice* device = GetNativeDevice(number);
    return device != nullptr && RenderThroughDevice(*device, midi, path) && ReadAudioFileInfo(sound, path);
}

} // namespace

bool ExportMp3(CMidi& midi, const CString& path)
{
    const QTemporaryDir folder;
    AudioFileInfo sound;
    if (!folder.isValid() || !Render(midi, folder.filePath(QStringLiteral("nativeAudioFile")), sound))
        return false;
    MP3Encoder encoder(sound.kind != AudioFileInfo::Aiff);
    return ConfigureMP3Encoder(encoder) && RunExportJob([&](CProgressInterface& progress) {
               return encoder.Encode(progress, sound.path, path, sound.dataStart);
           });
}

} // namespace vx

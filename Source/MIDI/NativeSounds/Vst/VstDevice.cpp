/*
 * Puts the sequencer's device calls through to the plug-in host and its engine. Opening starts the
 * host and then its clock; closing stops both. The file writer belongs to this device, while the
 * engine merely borrows its address.
 */
#include "MIDI/NativeSounds/Vst/VstDevice.h"

#include "MIDI/AudioFiles/WaveFileWriter.h"
#include "MIDI/NativeSounds/NativeSoundsPlayer.h"
#include "MIDI/NativeSounds/Vst/VstEditorWnd.h"

namespace vx {

CVstDevice::CVstDevice() : CNativeSoundsDevice(VstDevice) {}

CVstDevice::~CVstDevice() { CVstDevice::Close(); }

bool CVstDevice::Open()
{
    // Open editors refer to the plug-in that host.Start() is about to replace.
    CloseEditors();
    return host.Start() && host.GetEngine().StartClock();
}

bool CVstDevice::Close()
{
    CloseEditors();
    host.Stop();
    // The render thread has ended by now, so no chunk can follow the end of the file.
    if (writer != nullptr)
        writer->Finish(false);
    return true;
}

bool CVstDevice::Reset()
{
    host.GetEngine().StopClock();
    return host.GetEngine().StartClock();
}

void CVstDevice::BeginFileRendering(const CString& path)
{
    EndFileRendering();
    if (HasInstrument())
        writer = std::make_unique<CWaveFileWriter>(path);
    host.GetEngine().SetFileWriter(writer.get());
}

CAudioFileWriter* CVstDevice::GetFileWriter() const { return writer.get(); }

void CVstDevice::EndFileRendering()
{
    // Withdrawn before the writer is deleted, since the render thread may still be running.
    host.GetEngine().SetFileWriter(nullptr);
    writer.reset();
}

std::unique_ptr<CWnd> CVstDevice::CreateEditorWindow(uint32_t key)
{
    if (key != 0 || !HasInstrument())
        return nullptr;
    auto window = std::make_unique<CVstEditorWnd>(*host.GetEffect());
    return window->AttachEditor() ? std::move(window) : nullptr;
}

CVstDevice* FindPlayingInstrument()
{
    auto* device = static_cast<CVstDevice*>(GetNativeDevice(VstDevice));
    return device != nullptr && device->HasInstrument() ? device : nullptr;
}

} // namespace vx

#pragma once

#include "MIDI/NativeSounds/NativeSoundsDevice.h"
#include "MIDI/NativeSounds/Vst/VstHost.h"

namespace vx {

/// The output device behind which an instrument plug-in plays. It loads the selected one whenever it is opened. Only
/// the GUI thread opens and closes it: plug-ins expect that.
class CVstDevice : public CNativeSoundsDevice
{
public:
    CVstDevice();
    ~CVstDevice() override;

    bool HasInstrument() const { return host.GetEffect() != nullptr; }

    bool Open() override;
    bool Close() override;
    bool Reset() override; ///< keeps the plug-in as it is
    std::optional<uint32_t> GetVolume() const override { return std::nullopt; }
    bool SetVolume(uint32_t) override { return true; }

    void BeginFileRendering(const CString& path) override; ///< there is no writer without an instrument
    CAudioFileWriter* GetFileWriter() const override;
    void EndFileRendering() override;

private:
    bool SendEvent(uint32_t message) override { return host.GetEngine().SendEvent(message); }
    std::unique_ptr<CWnd> CreateEditorWindow(uint32_t key) override;

    std::unique_ptr<CWaveFileWriter> writer;
    CVstHost host;
};

CVstDevice* FindPlayingInstrument(); ///< null unless the device is open and has loaded a plug-in

} // namespace vx

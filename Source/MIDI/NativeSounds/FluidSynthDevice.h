#pragma once

#include "MIDI/NativeSounds/FluidSynthStores.h"
#include "MIDI/NativeSounds/NativeSoundsDevice.h"

namespace vx {

/// A soundfont player: a FluidSynth synthesiser and the audio driver that takes its sound to the sound card. It reads
/// its settings and soundfonts whenever it is opened.
class CFluidSynthDevice : public CNativeSoundsDevice
{
public:
    CFluidSynthDevice(int index, FluidSynthPropertyIds properties);
    ~CFluidSynthDevice() override;

    bool Open() override; ///< a soundfont that does not load is only logged
    bool Close() override;
    bool Reset() override { return Open(); }
    std::optional<uint32_t> GetVolume() const override { return std::nullopt; }
    bool SetVolume(uint32_t) override { return false; }
    bool SendShortMessage(uint32_t message) override { return SendEvent(message); }

private:
    struct Engine;

    bool SendEvent(uint32_t message) override;
    bool StartDriver(bool driverIsChosen);
    void LoadSoundfonts();

    const FluidSynthPropertyIds properties;
    std::unique_ptr<Engine> engine; ///< null while it is closed
};

} // namespace vx

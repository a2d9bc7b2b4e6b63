/*
 * Offers the program's own synthesisers as MIDI output devices, through a table of functions in
 * the style of a system MIDI driver. NativeSoundsInit registers that table; opening a device
 * number then creates the matching synthesiser, and later calls get its pointer back as their
 * handle. The slots of openDevices own the open devices, and GetNativeDevice lends them out by
 * number. CloseAllNativeDevices undoes all of this and is also the first step of a new start.
 */
#include "MIDI/NativeSounds/NativeSoundsPlayer.h"

#include "Framework/Platform/Log.h"
#include "MIDI/NativeSounds/FluidSynthDevice.h"
#include "MIDI/NativeSounds/FluidSynthLibrary.h"
#include "MIDI/NativeSounds/FluidSynthStores.h"
#include "MIDI/NativeSounds/Vst/VstDevice.h"
#include "MIDI/Timer/MidiLock.h"
#include "MIDI/Timer/Timer16.h"

#include <array>
#include <atomic>

namespace vx {

namespace {

struct NativeDeviceNames
{
    const char* port;
    const char* log;
};

// The position is the device number, which also selects the slot in openDevices and, for the
// soundfont players, the entry in FluidSynthProperties.
constexpr NativeDeviceNames Names[NativeDeviceCount] = {
    {"Soundfont A", "FluidSynth Device"},
    {"Soundfont B", "FluidSynth Device 2"},
    {"Soundfont C", "FluidSynth Device 3"},
    {"Soundfont D", "FluidSynth Device 4"},
    {"VST", "VST Device"},
};

constexpr uint32_t FluidSynthSupport = 5;

/// Owns them. It is read without the MIDI lock, which is held for as long as a soundfont takes to load.
std::array<std::atomic<CNativeSoundsDevice*>, NativeDeviceCount> openDevices;
std::unique_ptr<MidiPortManager> portManager;

uint32_t NativeOutGetNumDevs() { return NativeDeviceCount; }

MidiResult NativeOutGetDevCaps(uint32_t device, tagMIDIOUTCAPSA& caps)
{
    if (device >= NativeDeviceCount)
        return MidiBadDevice;
    caps = {Names[device].port, tagMIDIOUTCAPSA::SoftwareSynthesiser, device == VstDevice ? 0 : FluidSynthSupport};
    return MidiSuccess;
}

MidiResult NativeOutOpen(CNativeSoundsDevice*& opened, uint32_t number)
{
    if (number >= NativeDeviceCount)
        return MidiBadDevice;
    std::unique_ptr<CNativeSoundsDevice> device;
    if (number == VstDevice)
        device = std::make_unique<CVstDevice>();
    else
        device = std::make_unique<CFluidSynthDevice>(number, FluidSynthProperties[number]);
    // A device that fails to open is destroyed on return, and the slot keeps what it held before.
    if (!device->Open()) {
        VX_LOG(Error) << Names[number].log << " initialization failed";
        return MidiOpenFailed;
    }
    VX_LOG(Info) << Names[number].log << " was successfully initialized";
    opened = device.release();
    // From here the slot owns the device. The new pointer is in place before a previous device of
    // the same number is destroyed.
    delete openDevices[number].exchange(opened);
    return MidiSuccess;
}

MidiResult NativeOutClose(CNativeSoundsDevice* device)
{
    // Read now, because the number is still needed for the log after the device is deleted.
    const int number = device->GetIndex();
    if (!device->Close()) {
        VX_LOG(Error) << Names[number].log << " cannot be finalized";
        // The device stays in its slot, so the caller's handle remains valid.
        return MidiCloseFailed;
    }
    delete openDevices[number].exchange(nullptr);
    VX_LOG(Info) << Names[number].log << " was successfully closed";
    return MidiSuccess;
}

MidiResult NativeOutReset(CNativeSoundsDevice* device)
{
    if (!device->Reset())
        return MidiOpenFailed;
    VX_LOG(Info) << Names[device->GetIndex()].log << " was successfully reset";
    return MidiSuccess;
}

MidiResult NativeOutShortMsg(CNativeSoundsDevice* device, uint32_t message)
{
    return device->SendShortMessage(message) ? MidiSuccess : MidiMessageRefused;
}

MidiResult NativeOutGetVolume(CNativeSoundsDevice* device, uint32_t& volume)
{
    const std::optional<uint32_t> own = device->GetVolume();
    // A device without a volume of its own leaves the caller's variable untouched.
    if (!own)
        return MidiNotSupported;
    volume = *own;
    return MidiSuccess;
}

MidiResult NativeOutSetVolume(CNativeSoundsDevice* device, uint32_t volume)
{
    return device->SetVolume(volume) ? MidiSuccess : MidiNotSupported;
}

constexpr CustomMidiOutProcs NativeProcs = {NativeOutGetNumDevs, NativeOutGetDevCaps, NativeOutOpen,
                                            NativeOutClose,      NativeOutReset,      NativeOutShortMsg,
                                            NativeOutGetVolume,  NativeOutSetVolume};

} // namespace

void NativeSoundsInit()
{
    CloseAllNativeDevices();
    // Comes before the port manager sets up its clients, since it changes the environment, which
    // other threads may read later.
    PrepareFluidSynthLibrary();
    portManager = std::make_unique<MidiPortManager>();
    // Without its clients the port manager is dropped, but the synthesisers are registered all the
    // same.
    if (!portManager->SetupClients())
        portManager.reset();
    RegisterCustomMidiOutProcs16(&NativeProcs);
}

void CloseAllNativeDevices()
{
    InitializeDll16();
    // The sequencer calls devices under this lock, so it cannot be inside one while they are
    // destroyed. The functions are withdrawn first, and the lock is held until the port manager is
    // gone too.
    const MidiLock lock;
    RegisterCustomMidiOutProcs16(nullptr);
    for (auto& device : openDevices)
        delete device.exchange(nullptr);
    portManager.reset();
}

CNativeSoundsDevice* GetNativeDevice(int device)
{
    // Null stands both for a number out of range and for a device that is not open.
    return device >= 0 && device < NativeDeviceCount ? openDevices[device].load() : nullptr;
}

std::vector<std::string> DefaultOutputDeviceNames() { return {Names[0].port, Names[1].port}; }

} // namespace vx

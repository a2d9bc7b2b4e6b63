#pragma once

#include <string>
#include <vector>

/// The program's own synthesisers as output devices 0 to 4 of the sequencer: four soundfont players and the plug-in
/// host.
namespace vx {

class CNativeSoundsDevice;

constexpr int NativeDeviceCount = 5;
constexpr int VstDevice = 4;

/// Connects to the system's MIDI ports, if it has any, and makes them and the native devices known to the sequencer.
void NativeSoundsInit();
void CloseAllNativeDevices(); ///< undoes that; the sequencer has no devices afterwards

CNativeSoundsDevice* GetNativeDevice(int device); ///< null unless it is open
std::vector<std::string> DefaultOutputDeviceNames();

} // namespace vx

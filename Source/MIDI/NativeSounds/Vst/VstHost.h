#pragma once

#include "MIDI/NativeSounds/Vst/VstPlayerEngine.h"
#include "MIDI/NativeSounds/Vst/VstPlugin.h"

namespace vx {

/// Runs the plug-in that the user has selected, and answers its questions. There is at most one; the device owns it.
class CVstHost
{
public:
    CVstHost();
    ~CVstHost();
    CVstHost(const CVstHost&) = delete;
    CVstHost& operator=(const CVstHost&) = delete;

    /// Loads the plug-in and starts the engine, but not its clock. A file that does not load is only logged, and
    /// silence is played. One that loads and is no plug-in makes it fail.
    bool Start();
    void Stop();

    CVstEffect* GetEffect() const { return plugin == nullptr ? nullptr : plugin->GetEffect(); }
    CVstPlayerEngine& GetEngine() { return engine; }

private:
    void LoadSelectedPlugins();
    void InitialisePlugins();

    std::unique_ptr<CVstPluginImpl> plugin;
    CVstPlayerEngine engine;
};

// What plug-ins call, on any thread and also from inside the host's calls to them. No lock is held while the plug-in is
// called back: it has locks of its own, which its other threads may hold while they ask the host.
intptr_t VstHostCallback(VxPlugin* descriptor, int32_t opcode, int32_t index, intptr_t value, void* pointer,
                         float number);
/// For a plug-in that is only asked for its name.
intptr_t VstProbeCallback(VxPlugin* descriptor, int32_t opcode, int32_t index, intptr_t value, void* pointer,
                          float number);

} // namespace vx

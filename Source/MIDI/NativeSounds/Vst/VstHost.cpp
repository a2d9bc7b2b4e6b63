/*
 * Loads the selected plug-in, brings it into a running state and hands it to the engine. Calls
 * from the plug-in arrive at a plain function that gets no host as an argument, so the current
 * host is kept in a global pointer. The engine must start after the plug-in has been set up and be
 * released before it is deleted, because the render thread calls the plug-in.
 */
#include "MIDI/NativeSounds/Vst/VstHost.h"

#include "Framework/Core/ProductTitle.h"
#include "Framework/Platform/Log.h"
#include "MIDI/AudioFiles/AudioFileWriter.h"
#include "MIDI/NativeSounds/VstPluginsModel.h"

#include <algorithm>
#include <cstring>
#include <string_view>

namespace vx {

namespace {

constexpr int FirstBlockSize = 11025; // frames; some plug-ins notice the real size only as a change
constexpr int HostBlockSize = 4410;
constexpr char VendorName[] = "Ostinex Corporation";
constexpr intptr_t VendorVersion = 11050085;

/// Questions about what this host does not have. All others that it has no answer to are acknowledged with 1.
constexpr std::pair<int32_t, int32_t> OpcodesAnsweredWithZero[] = {
    {2, 2},   // the id of a plug-in within a collection
    {10, 13}, // a tempo map, automated parameters, changing inputs and outputs
    {18, 24}, // latencies, neighbours in a chain, the state of processing and automation
    {28, 29}, // offline passes
    {31, 31}, // loudspeakers
    {35, 35}, // extensions
    {39, 39}, // further windows
    {41, 41}, // the plug-in's folder
    {45, 46}, // file dialogs
    {49, 49}, // loudspeakers
};

constexpr std::string_view Abilities[] = {"sendVstEvents", "sendVstMidiEvent", "sendVstTimeInfo",
                                          "sizeWindow",    "openFileSelector", "closeFileSelector"};

// Atomic because plug-ins may call on any thread while a host comes or goes.
std::atomic<CVstHost*> theHost = nullptr;

bool CanDo(const char* word)
{
    // The entries are string views, so the text is compared and not the address. Null has to be
    // ruled out first: a view cannot be made from it.
    return word != nullptr && std::count(std::begin(Abilities), std::end(Abilities), word) > 0;
}

bool CopyName(const char* name, void* buffer)
{
    // Nothing limits the length here. The smallest buffer in the interface has 64 bytes, and a
    // name must fit with its terminator; the vendor's takes 20.
    if (buffer != nullptr)
        std::strcpy(static_cast<char*>(buffer), name);
    return buffer != nullptr;
}

} // namespace

CVstHost::CVstHost() { theHost = this; }

CVstHost::~CVstHost()
{
    Stop();
    CVstHost* self = this;
    // Clears the pointer only if it still means this host, so that one constructed later stays
    // reachable.
    theHost.compare_exchange_strong(self, nullptr);
}

bool CVstHost::Start()
{
    Stop();
    LoadSelectedPlugins();
    if (plugin != nullptr && !plugin->Instantiate(VstHostCallback)) {
        VX_LOG(Error) << "1st plugin is not a valid plugin";
        // Unlike a file that cannot be loaded, this one already has an object in `plugin`, which
        // must go before the device reports failure.
        Stop();
        return false;
    }
    InitialisePlugins();
    // Last, because from here on the render thread may call the plug-in. Without one, the engine
    // gets null.
    engine.Start(GetEffect());
    return true;
}

void CVstHost::Stop()
{
    // Ends the render thread, which holds a bare pointer to the effect, before the plug-in is
    // deleted.
    engine.Release();
    plugin.reset();
}

void CVstHost::LoadSelectedPlugins()
{
    CVstPluginsModel selected(SelectedPluginsProperty);
    selected.Load();
    if (selected.GetPlugins().empty())
        return;
    if (selected.GetPlugins().size() > 1)
        VX_LOG(Warning) << "Only one plugin is available at the same time";
    const std::string& path = selected.GetPlugins().front().path;
    plugin = std::make_unique<CVstPluginImpl>();
    if (!plugin->LoadLibrary(path)) {
        VX_LOG(Warning) << "Plugin " << path << " was not loaded";
        // With the object gone GetEffect() returns null, and Start goes on as if nothing had been
        // selected.
        plugin.reset();
    }
}

void CVstHost::InitialisePlugins()
{
    CVstEffect* effect = GetEffect();
    if (effect == nullptr)
        return;
    effect->Open();
    effect->SetSampleRate(AudioSampleRate);
    effect->SetBlockSize(FirstBlockSize);
    effect->Resume();
    effect->Suspend();
    // Changed while the plug-in is suspended. This is the most frames it is told to expect at a
    // time, so it must not be less than the engine's block: 882 frames at 44100 a second.
    effect->SetBlockSize(HostBlockSize);
    effect->Resume();
}

intptr_t VstHostCallback(VxPlugin* descriptor, int32_t opcode, int32_t index, intptr_t value, void* pointer,
                         float number)
{
    CVstHost* host = theHost;
    if (host == nullptr)
        return 0;
    // May be null, so the cases that need an effect check for it.
    CVstEffect* effect = CVstEffect::Find(descriptor);
    switch (opcode) {
    case VxHostAutomate:
        if (effect != nullptr)
            effect->Automate(index, number);
        return 1;
    case VxHostGetVersion:
        return VxHostInterfaceVersion;
    case VxHostGetTime:
        return reinterpret_cast<intptr_t>(&host->GetEngine().GetTimeInfo());
    case VxHostSizeWindow:
        return effect != nullptr && effect->GetEditor().Resize({index, static_cast<int>(value)});
    case VxHostGetSampleRate:
        return AudioSampleRate;
    case VxHostGetBlockSize:
        return HostBlockSize;
    case VxHostGetVendorName:
        return CopyName(VendorName, pointer);
    case VxHostGetProductName:
        return CopyName(ProductTitle, pointer);
    case VxHostGetVendorVersion:
        return VendorVersion;
    case VxHostCanDo:
        return CanDo(static_cast<const char*>(pointer));
    default:
        // Opcode 12 lies in the run from 10 to 13 and gives 0; opcode 9 lies in no run and gives
        // 1.
        return std::none_of(std::begin(OpcodesAnsweredWithZero), std::end(OpcodesAnsweredWithZero),
                            [&](const auto& run) { return opcode >= run.first && opcode <= run.second; });
    }
}

// Does not look at the current host, so a plug-in can be probed whether or not the device is open.
intptr_t VstProbeCallback(VxPlugin*, int32_t opcode, int32_t, intptr_t, void*, float)
{
    return opcode == VxHostGetVersion ? VxHostInterfaceVersion : 0;
}

} // namespace vx

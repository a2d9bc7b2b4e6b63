#pragma once

#include "MIDI/NativeSounds/Vst/PluginInterface.h"

#include <QRect>

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

namespace vx {

/// The panel that a plug-in draws into a window of ours. Only Resize may be called by other threads than the GUI's.
class CVstEditor
{
public:
    explicit CVstEditor(VxPlugin& descriptor) : descriptor(descriptor) {}

    std::optional<QRect> GetRect() const; ///< nothing when the plug-in has no editor
    using Resizer = std::function<void(QSize size)>;
    void Open(uintptr_t nativeWindow, Resizer resizeWindow);
    void Idle() { Dispatch(VxPluginEditorIdle); }
    void Close();
    bool Resize(QSize size); ///< false while it is not open

private:
    void Dispatch(int32_t opcode, void* pointer = nullptr) const;
    Resizer ExchangeResizer(Resizer newResizer);

    VxPlugin& descriptor;
    std::mutex resizerMutex;
    Resizer resizer; ///< empty while it is closed
};

/// One instance of a plug-in. It is opened by Open and closed when it goes; its library must outlive it.
///
/// The render thread calls Process, the GUI thread the rest. What the instance asks of the host comes on any thread.
class CVstEffect
{
public:
    static constexpr int MostFrames = 24000; ///< that the buffers hold

    explicit CVstEffect(VxPlugin& descriptor);
    ~CVstEffect();
    CVstEffect(const CVstEffect&) = delete;
    CVstEffect& operator=(const CVstEffect&) = delete;

    static CVstEffect* Find(const VxPlugin* descriptor); ///< null also while its entry function still runs

    void Open() { Dispatch(VxPluginOpen); }
    void SetSampleRate(float rate) { Dispatch(VxPluginSetSampleRate, 0, 0, nullptr, rate); }
    void SetBlockSize(int frames) { Dispatch(VxPluginSetBlockSize, 0, frames); }
    void Resume();
    void Suspend();

    std::string GetEffectName() const { return AskForText(VxPluginGetName, 0); }
    std::string GetParamName(int index) const { return AskForText(VxPluginGetParameterName, index); }
    intptr_t GetPlugCategory() const { return Dispatch(VxPluginGetCategory); }

    /// Renders a block. Returns its left and right side, which hold until the next call.
    std::array<const float*, 2> Process(VxEventList& events, int frames);

    /// The user has changed a parameter in the editor. That matters only for the one called "Bypass".
    void Automate(int index, float value);

    CVstEditor& GetEditor() { return editor; }

private:
    /// Silent buffers, and the row of pointers to them that a plug-in takes.
    struct CVstBuffers
    {
        explicit CVstBuffers(int count);
        void Clear(int frames);

        std::vector<std::vector<float>> samples;
        std::vector<float*> pointers;
    };

    intptr_t Dispatch(int32_t opcode, int32_t index = 0, intptr_t value = 0, void* pointer = nullptr,
                      float number = 0) const;
    std::string AskForText(int32_t opcode, int32_t index) const;
    void ProcessEvents(VxEventList& events) { Dispatch(VxPluginProcessEvents, 0, 0, &events); }
    bool CanBypass() const;
    void SetBypass(bool on) { Dispatch(VxPluginSetBypass, 0, on); }

    VxPlugin& descriptor;
    CVstBuffers inputs;
    CVstBuffers outputs;
    bool running = false;
    std::atomic<int> bypassParameter = -1;
    std::atomic<bool> bypassed = false; ///< by the host, for a plug-in that cannot do it itself
    CVstEditor editor;
};

/// A plug-in's file in memory, with its one instance.
class CVstPluginImpl
{
public:
    bool LoadLibrary(const std::string& path); ///< false also when it has no entry function
    bool Instantiate(VxPluginCall host);       ///< false when the library gives no usable descriptor
    CVstEffect* GetEffect() const { return effect.get(); }

private:
    struct Unloader
    {
        void operator()(void* handle) const;
    };

    std::unique_ptr<void, Unloader> library;
    VxPluginEntry entry = nullptr;
    std::unique_ptr<CVstEffect> effect;
};

} // namespace vx

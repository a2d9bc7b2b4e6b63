/*
 * Loads a plug-in from a shared library, makes its one instance and talks to it through the
 * function pointers of its descriptor. CVstPluginImpl finds the entry function, which must happen
 * before it can instantiate, and wraps the descriptor that comes back in a CVstEffect. The effect
 * enters itself in a map under that descriptor, so that Find leads from the descriptor back to the
 * object. To render, it clears its buffers, sends the block's events and then lets the plug-in
 * fill the outputs.
 */
#include "MIDI/NativeSounds/Vst/VstPlugin.h"

#include <QFileInfo>

#include <dlfcn.h>
#include <strings.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <utility>

namespace vx {

namespace {

constexpr int MostPins = 1024; // inputs or outputs; a descriptor that states more is garbage
constexpr char BypassWord[] = "bypass";

std::mutex effectMapMutex;
std::map<const VxPlugin*, CVstEffect*> vstEffectMap;

// Either function serves Process: the outputs are cleared before, so adding to them gives the same
// as replacing them.
VxPluginProcess GetProcessFunction(const VxPlugin& plugin)
{
    return (plugin.flags & VxPluginCanReplace) != 0 ? plugin.processReplacing : plugin.processAdding;
}

bool IsUsable(const VxPlugin* plugin)
{
    const auto isPinCount = [](int32_t count) { return count >= 0 && count <= MostPins; };
    // The magic number is compared before the other fields are read. Counts of 0 and 1024 pass, -1
    // and 1025 do not.
    return plugin != nullptr && plugin->magic == VxPluginMagic && plugin->dispatch != nullptr &&
           GetProcessFunction(*plugin) != nullptr && isPinCount(plugin->inputCount) && isPinCount(plugin->outputCount);
}

} // namespace

// The pointers are taken once, so the sample vectors must keep their size from here on.
CVstEffect::CVstBuffers::CVstBuffers(int count) : samples(count, std::vector<float>(MostFrames))
{
    for (std::vector<float>& buffer : samples)
        pointers.push_back(buffer.data());
}

// The caller keeps frames between 0 and MostFrames; nothing is checked here.
void CVstEffect::CVstBuffers::Clear(int frames)
{
    for (std::vector<float>& buffer : samples)
        std::fill_n(buffer.begin(), frames, 0.0f);
}

// A plug-in without outputs still gets one buffer, so that Process has something to return.
CVstEffect::CVstEffect(VxPlugin& descriptor)
    : descriptor(descriptor), inputs(descriptor.inputCount), outputs(std::max(descriptor.outputCount, 1)),
      editor(descriptor)
{
    const std::lock_guard<std::mutex> lock(effectMapMutex);
    vstEffectMap[&descriptor] = this;
}

CVstEffect::~CVstEffect()
{
    // The editor closes and the sound stops while the effect can still be found, in case the
    // plug-in calls the host meanwhile.
    editor.Close();
    if (running)
        Suspend();
    {
        const std::lock_guard<std::mutex> lock(effectMapMutex);
        vstEffectMap.erase(&descriptor);
    }
    // This goes last, since the steps before still call the plug-in. The lock is released by now,
    // so a call of Find from within does not block.
    Dispatch(VxPluginClose);
}

CVstEffect* CVstEffect::Find(const VxPlugin* descriptor)
{
    // The lock covers the look-up alone. The caller must see to it that the effect lives while the
    // pointer is used.
    const std::lock_guard<std::mutex> lock(effectMapMutex);
    const auto found = vstEffectMap.find(descriptor);
    return found == vstEffectMap.end() ? nullptr : found->second;
}

intptr_t CVstEffect::Dispatch(int32_t opcode, int32_t index, intptr_t value, void* pointer, float number) const
{
    return descriptor.dispatch(&descriptor, opcode, index, value, pointer, number);
}

std::string CVstEffect::AskForText(int32_t opcode, int32_t index) const
{
    char text[VxPluginTextSize] = {};
    Dispatch(opcode, index, 0, text);
    // A plug-in that fills the whole buffer may leave no final zero, so the length is capped. One
    // that writes nothing yields an empty string.
    return {text, strnlen(text, sizeof text)};
}

void CVstEffect::Resume()
{
    running = true;
    Dispatch(VxPluginSetRunning, 0, 1);
}

void CVstEffect::Suspend()
{
    running = false;
    Dispatch(VxPluginSetRunning, 0, 0);
}

// A plug-in that the host bypasses goes on playing unheard, so that it misses the end of no note.
std::array<const float*, 2> CVstEffect::Process(VxEventList& events, int frames)
{
    inputs.Clear(frames);
    outputs.Clear(frames);
    // The events must arrive before the block in which they sound is rendered.
    ProcessEvents(events);
    GetProcessFunction(descriptor)(&descriptor, inputs.pointers.data(), outputs.pointers.data(), frames);
    if (bypassed)
        outputs.Clear(frames);
    // With a single output both sides are the same buffer; outputs beyond the second are not
    // returned.
    return {outputs.samples[0].data(), outputs.samples[outputs.samples.size() > 1 ? 1 : 0].data()};
}

void CVstEffect::Automate(int index, float value)
{
    // Names are asked for only until the parameter is found, in upper or lower case. After that
    // its index is enough.
    if (bypassParameter < 0 && index >= 0 && strcasecmp(GetParamName(index).c_str(), BypassWord) == 0)
        bypassParameter = index;
    if (index < 0 || index != bypassParameter)
        return;
    // Only exactly 1 switches the bypass on; 0.5 switches it off.
    if (CanBypass())
        SetBypass(value == 1);
    else
        bypassed = value == 1;
}

bool CVstEffect::CanBypass() const
{
    std::string word = BypassWord;
    return Dispatch(VxPluginCanDo, 0, 0, word.data()) == 1;
}

// The editor

void CVstEditor::Dispatch(int32_t opcode, void* pointer) const
{
    descriptor.dispatch(&descriptor, opcode, 0, 0, pointer, 0);
}

std::optional<QRect> CVstEditor::GetRect() const
{
    VxEditorRect* rect = nullptr;
    if ((descriptor.flags & VxPluginHasEditor) != 0)
        Dispatch(VxPluginGetEditorRect, &rect);
    if (rect == nullptr)
        return std::nullopt;
    // The sides become a size: left 10 and right 410 give a width of 400.
    return QRect(rect->left, rect->top, rect->right - rect->left, rect->bottom - rect->top);
}

CVstEditor::Resizer CVstEditor::ExchangeResizer(Resizer newResizer)
{
    const std::lock_guard<std::mutex> lock(resizerMutex);
    return std::exchange(resizer, std::move(newResizer));
}

void CVstEditor::Open(uintptr_t nativeWindow, Resizer resizeWindow)
{
    // The resizer is in place before the plug-in opens its panel, so a size that it asks for while
    // opening already gets through. It must not be empty, or Close would take the editor for
    // closed.
    ExchangeResizer(std::move(resizeWindow));
    Dispatch(VxPluginOpenEditor, reinterpret_cast<void*>(nativeWindow));
}

void CVstEditor::Close()
{
    // Taking the resizer out first makes Resize return false from here on, and a second Close do
    // nothing.
    if (ExchangeResizer(nullptr))
        Dispatch(VxPluginCloseEditor);
}

bool CVstEditor::Resize(QSize size)
{
    // Held while the resizer runs, so that Close waits for it. The resizer itself must therefore
    // not call Open, Close or Resize.
    const std::lock_guard<std::mutex> lock(resizerMutex);
    if (resizer)
        resizer(size);
    return resizer != nullptr;
}

// The library

void CVstPluginImpl::Unloader::operator()(void* handle) const { dlclose(handle); }

// The path is made absolute, or a bare name would be looked for among the system's libraries.
bool CVstPluginImpl::LoadLibrary(const std::string& path)
{
    const QByteArray file = QFileInfo(QString::fromStdString(path)).absoluteFilePath().toUtf8();
    // RTLD_NOW makes a library with missing symbols fail here and not while it plays; RTLD_LOCAL
    // keeps its symbols from serving other libraries.
    library.reset(path.empty() ? nullptr : dlopen(file.constData(), RTLD_NOW | RTLD_LOCAL));
    for (const char* name : {VX_PLUGIN_ENTRY, VX_PLUGIN_OLDER_ENTRY}) {
        if (library != nullptr && entry == nullptr)
            entry = reinterpret_cast<VxPluginEntry>(dlsym(library.get(), name));
    }
    return entry != nullptr;
}

bool CVstPluginImpl::Instantiate(VxPluginCall host)
{
    if (VxPlugin* descriptor = entry == nullptr ? nullptr : entry(host); IsUsable(descriptor))
        effect = std::make_unique<CVstEffect>(*descriptor);
    return effect != nullptr;
}

} // namespace vx

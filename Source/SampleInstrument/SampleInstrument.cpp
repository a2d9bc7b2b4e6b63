// The instrument plug-in that comes with the program, and the shortest example of how to write one.

#include "Editor.h"
#include "MIDI/NativeSounds/Vst/PluginInterface.h"
#include "Synthesiser.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <optional>
#include <utility>

namespace sample_instrument {

namespace {

constexpr char Name[] = "Vexmora Sample Instrument";
constexpr int32_t BypassParameter = 0;

// The host knows this object only through descriptor, whose function pointers find their way back
// through its instance field. The object must therefore stay at one address for its whole life,
// from the new in VSTPluginMain to the delete in Dispatch.
class Instrument
{
public:
    explicit Instrument(VxPluginCall host) : host(host)
    {
        descriptor.magic = VxPluginMagic;
        descriptor.dispatch = [](VxPlugin* plugin, int32_t opcode, int32_t, intptr_t value, void* pointer,
                                 float number) { return Of(plugin).Dispatch(opcode, value, pointer, number); };
        descriptor.processReplacing = [](VxPlugin* plugin, float**, float** outputs, int32_t frames) {
            Of(plugin).Process(outputs[0], outputs[1], frames);
        };
        // With a single parameter the index can be ignored. The switch travels as a number: 0.5
        // and above is on, and getParameter gives back just 0 or 1.
        descriptor.setParameter = [](VxPlugin* plugin, int32_t, float value) { Of(plugin).bypassed = value >= 0.5f; };
        descriptor.getParameter = [](VxPlugin* plugin, int32_t) { return Of(plugin).bypassed ? 1.0f : 0.0f; };
        descriptor.parameterCount = 1;
        descriptor.outputCount = 2;
        descriptor.flags = VxPluginHasEditor | VxPluginCanReplace | VxPluginIsInstrument;
        descriptor.instance = this;
    }

    VxPlugin descriptor = {};

private:
    static Instrument& Of(VxPlugin* plugin) { return *static_cast<Instrument*>(plugin->instance); }

    intptr_t Dispatch(int32_t opcode, intptr_t value, void* pointer, float number)
    {
        switch (opcode) {
        // The descriptor is a member, so the host's pointer to it dies here as well. Nothing may
        // touch the object after the delete, and the return uses none of it.
        case VxPluginClose:
            delete this;
            return 1;
        case VxPluginGetName:
            std::strcpy(static_cast<char*>(pointer), Name);
            return 1;
        case VxPluginGetParameterName:
            std::strcpy(static_cast<char*>(pointer), "Bypass");
            return 1;
        case VxPluginGetCategory:
            return VxCategorySynthesiser;
        case VxPluginCanDo:
            return std::strcmp(static_cast<const char*>(pointer), "bypass") == 0;
        case VxPluginSetBypass:
            bypassed = value != 0;
            return 1;
        case VxPluginSetSampleRate:
            synthesiser.SetSampleRate(number);
            return 1;
        // Only the pointer is kept, so the host's list has to stay alive until the next Process,
        // which reads it.
        case VxPluginProcessEvents:
            events = static_cast<const VxEventList*>(pointer);
            return 1;
        // The host receives a pointer to a member, valid as long as the instrument is.
        case VxPluginGetEditorRect:
            *static_cast<VxEditorRect**>(pointer) = &editorRect;
            return 1;
        case VxPluginOpenEditor:
            editor.emplace(reinterpret_cast<uintptr_t>(pointer));
            return 1;
        case VxPluginCloseEditor:
            editor.reset();
            return 1;
        case VxPluginEditorIdle:
            UpdateEditor();
            return 1;
        default:
            return 0;
        }
    }

    // The block is rendered in pieces that end where events begin, so that a note starts at its
    // own frame and not at the start of the block.
    void Process(float* left, float* right, int frames)
    {
        const auto clear = [&] {
            std::fill_n(left, frames, 0.0f);
            std::fill_n(right, frames, 0.0f);
        };
        int done = 0;
        const auto renderUpTo = [&](int frame) {
            // The clamp keeps a piece inside the buffers and never goes back. With 256 frames and
            // 100 done, an event at frame 40 renders nothing more and one at 300 renders the
            // remaining 156.
            const int count = std::clamp(frame, done, frames) - done;
            synthesiser.Render(left + done, right + done, count);
            done += count;
        };

        // Render adds to the buffers, so they must start at zero.
        clear();
        // Taking the list away keeps a block without new events from playing the old ones again.
        const VxEventList* list = std::exchange(events, nullptr);
        for (int index = 0; list != nullptr && index < list->count; ++index) {
            if (const VxMidiEvent& event = *list->events[index]; event.type == VxEventMidi) {
                renderUpTo(event.frame);
                synthesiser.Handle(event.bytes);
            }
        }
        renderUpTo(frames);
        // Bypassing silences the output only after rendering, so notes, pedals and envelopes go on
        // and are right when it is switched off.
        if (bypassed)
            clear();

        float peak = 0;
        for (int frame = 0; frame < frames; ++frame)
            peak = std::max({peak, std::abs(left[frame]), std::abs(right[frame])});
        level = peak;
    }

    void UpdateEditor()
    {
        if (!editor)
            return;
        if (editor->TakeClick()) {
            bypassed = !bypassed;
            // A click changes the switch here and not through setParameter, so the host has to be
            // told the new value.
            host(&descriptor, VxHostAutomate, BypassParameter, 0, nullptr, bypassed ? 1 : 0);
        }
        // The root lifts quiet levels on the meter: a peak of 0.25 shows as 0.5.
        editor->Show(Name, std::sqrt(level.load()), bypassed);
    }

    const VxPluginCall host;
    VxEditorRect editorRect = {0, 0, Editor::Height, Editor::Width};
    std::optional<Editor> editor;

    // The render thread's
    Synthesiser synthesiser;
    const VxEventList* events = nullptr;

    // Shared with the editor
    std::atomic<bool> bypassed = false;
    std::atomic<float> level = 0;
};

} // namespace

} // namespace sample_instrument

// The instrument is owned by nobody here. It lives until the host sends VxPluginClose.
extern "C" VxPlugin* VSTPluginMain(VxPluginCall host) { return &(new sample_instrument::Instrument(host))->descriptor; }

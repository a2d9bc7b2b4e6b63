/* Plug-ins for tests: an instrument of the oldest kind, and with the switches below three things that are none.
 *
 * The instrument has one output and only adds to it. Whatever key is down, it sounds the B above middle C. Its editor
 * has no size, asks for one when it opens, and switches the bypass on whenever it is idle. */

#include "MIDI/NativeSounds/Vst/PluginInterface.h"

#include <math.h>
#include <stdlib.h>
#include <string.h>

#ifdef WITHOUT_ENTRY
#define VSTPluginMain SomethingElse
#endif

typedef struct
{
    VxPlugin plugin;
    VxPluginCall host;
    VxEditorRect rect;
    int sounding;
} Instance;

static intptr_t Dispatch(VxPlugin* plugin, int32_t opcode, int32_t index, intptr_t value, void* pointer, float number)
{
    Instance* self = plugin->instance;
    const VxEventList* list = pointer;
    (void)value, (void)number;
    switch (opcode) {
    case VxPluginClose:
        free(self);
        return 1;
    case VxPluginGetName:
        strcpy(pointer, "One;Tone|");
        return 1;
    case VxPluginGetParameterName:
        strcpy(pointer, index == 3 ? "ByPass" : "Other");
        return self->host(plugin, VxHostGetSampleRate, 0, 0, NULL, 0);
    case VxPluginGetCategory:
#ifdef EFFECT
        return VxCategoryEffect;
#else
        return VxCategorySynthesiser;
#endif
    case VxPluginGetEditorRect:
        *(VxEditorRect**)pointer = &self->rect;
        return 1;
    case VxPluginOpenEditor:
        return self->host(plugin, VxHostSizeWindow, 210, 130, NULL, 0);
    case VxPluginEditorIdle:
        return self->host(plugin, VxHostAutomate, 3, 0, NULL, 1);
    case VxPluginProcessEvents:
        for (int at = 0; at < list->count; ++at) {
            if ((list->events[at]->bytes[0] & 0xE0) == 0x80)
                self->sounding = (list->events[at]->bytes[0] & 0x10) != 0;
        }
        return 1;
    default:
        return 0;
    }
}

static void Process(VxPlugin* plugin, float** inputs, float** outputs, int32_t frames)
{
    const Instance* self = plugin->instance;
    const VxTimeInfo* time = (const VxTimeInfo*)self->host(plugin, VxHostGetTime, 0, 0, NULL, 0);
    for (int frame = 0; frame < frames && self->sounding; ++frame)
        outputs[0][frame] += inputs[0][frame] + 0.5f * (float)sin(2 * M_PI * 493.88 * (time->samplePosition + frame) / time->sampleRate);
}

VxPlugin* VSTPluginMain(VxPluginCall host)
{
    if (host(NULL, VxHostGetVersion, 0, 0, NULL, 0) != VxHostInterfaceVersion ||
        host(NULL, VxHostGetVendorName, 0, 0, NULL, 0) != 0 || host(NULL, VxHostCanDo, 0, 0, NULL, 0) != 0)
        return NULL;
#ifdef WRONG_MAGIC
    static VxPlugin nothing;
    return &nothing;
#endif
    Instance* self = calloc(1, sizeof(Instance));
    self->host = host;
    self->plugin = (VxPlugin){.magic = VxPluginMagic,
                              .dispatch = Dispatch,
                              .processAdding = Process,
                              .inputCount = 1,
                              .outputCount = 1,
                              .flags = VxPluginHasEditor,
                              .instance = self};
    return &self->plugin;
}

/* What the program and an instrument plug-in know of each other. This is plain C, for whoever writes a plug-in.
 *
 * A plug-in is a shared library with an entry function, which makes one instance and returns its descriptor. The host
 * then talks to the instance through the descriptor's functions, and the instance to the host through the callback.
 * The order and the widths of all fields are part of the interface. */

#pragma once

#include <stdint.h>

#define VX_PLUGIN_ENTRY "VSTPluginMain"
#define VX_PLUGIN_OLDER_ENTRY "main"

typedef struct VxPlugin VxPlugin;

/* Both the dispatcher of a plug-in and the callback of the host. The opcode says what the other arguments mean. */
typedef intptr_t (*VxPluginCall)(VxPlugin* plugin, int32_t opcode, int32_t index, intptr_t value, void* pointer,
                                 float number);
typedef void (*VxPluginProcess)(VxPlugin* plugin, float** inputs, float** outputs, int32_t frames);
typedef VxPlugin* (*VxPluginEntry)(VxPluginCall host);

enum
{
    VxPluginMagic = 0x56737450,
    VxHostInterfaceVersion = 2400,
    VxPluginTextSize = 256, /* bytes in each buffer that the host hands out for a name */

    VxPluginHasEditor = 1 << 0, /* flags of the descriptor */
    VxPluginCanReplace = 1 << 4,
    VxPluginIsInstrument = 1 << 8,

    VxCategoryEffect = 1,
    VxCategorySynthesiser = 2,

    VxEventMidi = 1,    /* a type of event */
    VxEventRealTime = 1 /* a flag of an event */
};

struct VxPlugin
{
    int32_t magic;
    VxPluginCall dispatch;
    VxPluginProcess processAdding; /* adds to what the outputs hold */
    void (*setParameter)(VxPlugin* plugin, int32_t index, float value);
    float (*getParameter)(VxPlugin* plugin, int32_t index);
    int32_t programCount;
    int32_t parameterCount;
    int32_t inputCount;
    int32_t outputCount;
    int32_t flags;
    intptr_t forHost[2];
    int32_t delayFrames;
    int32_t unused[3];
    void* instance; /* the plug-in's own */
    void* user;
    int32_t id;
    int32_t version;
    VxPluginProcess processReplacing; /* only with VxPluginCanReplace */
    char reserved[64];
};

/* What the host asks of a plug-in */
enum
{
    VxPluginOpen = 0,
    VxPluginClose = 1,            /* the instance deletes itself */
    VxPluginGetParameterName = 8, /* index; pointer: a text buffer */
    VxPluginSetSampleRate = 10,   /* number */
    VxPluginSetBlockSize = 11,    /* value: the most frames that are processed at a time */
    VxPluginSetRunning = 12,      /* value: 1 resumes, 0 suspends */
    VxPluginGetEditorRect = 13,   /* pointer: where to store a pointer to a VxEditorRect */
    VxPluginOpenEditor = 14,      /* pointer: the id of the X11 window in which it is to stand */
    VxPluginCloseEditor = 15,
    VxPluginEditorIdle = 19,
    VxPluginProcessEvents = 25, /* pointer: a VxEventList, which holds until the next block has been processed */
    VxPluginGetCategory = 35,
    VxPluginSetBypass = 44, /* value */
    VxPluginGetName = 45,   /* pointer: a text buffer */
    VxPluginCanDo = 51      /* pointer: a word; 1 means yes */
};

/* What a plug-in asks of the host */
enum
{
    VxHostAutomate = 0, /* the user has set parameter `index` to `number` */
    VxHostGetVersion = 1,
    VxHostGetTime = 7,     /* returns the address of a VxTimeInfo */
    VxHostSizeWindow = 15, /* index: the editor's new width; value: its height */
    VxHostGetSampleRate = 16,
    VxHostGetBlockSize = 17,
    VxHostGetVendorName = 32,  /* pointer: a buffer of 64 bytes */
    VxHostGetProductName = 33, /* likewise */
    VxHostGetVendorVersion = 34,
    VxHostCanDo = 37 /* pointer: a word */
};

typedef struct
{
    int32_t type;
    int32_t size;  /* of this record */
    int32_t frame; /* in the next block */
    int32_t flags;
    int32_t noteLength;
    int32_t noteOffset;
    uint8_t bytes[4]; /* status and data */
    int8_t detune;
    uint8_t noteOffVelocity;
    uint8_t reserved[2];
} VxMidiEvent;

enum
{
    VxMostEvents = 1000 /* in one block */
};

typedef struct
{
    int32_t count;
    intptr_t reserved;
    VxMidiEvent* events[VxMostEvents]; /* in the order of their frames */
} VxEventList;

typedef struct
{
    double samplePosition;
    double sampleRate;
    double nanoseconds;
    double quarterPosition;
    double tempo;
    double barStart;
    double cycleStart;
    double cycleEnd;
    int32_t numerator;
    int32_t denominator;
    int32_t smpteOffset; /* in eightieths of a film frame */
    int32_t smpteRate;
    int32_t samplesToNextClock;
    int32_t flags;
} VxTimeInfo;

typedef struct
{
    int16_t top;
    int16_t left;
    int16_t bottom;
    int16_t right;
} VxEditorRect;

#pragma once

#include "Framework/Core/String.h"

#include <cstdint>

namespace vx {

/// What the header of an audio file says.
struct AudioFileInfo
{
    enum Kind
    {
        Unknown,
        Wave, ///< its samples are little-endian
        Aiff  ///< big-endian
    };

    Kind kind = Unknown;
    int channels = 0;
    int sampleRate = 0;
    int bitsPerSample = 0;
    int bytesPerSample = 0;
    int bytesPerFrame = 0;
    int64_t dataStart = 0; ///< the samples lie between these two offsets, which are inside the file
    int64_t dataEnd = 0;
    CString path;
};

/// Only uncompressed files of 44,100 Hz are accepted. After a refusal the info has nothing but the path.
bool ReadAudioFileInfo(AudioFileInfo& info, const CString& path);

} // namespace vx

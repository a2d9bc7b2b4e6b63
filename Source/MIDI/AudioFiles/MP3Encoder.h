#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <memory>

struct lame_global_struct;

namespace vx {

class CFile;
class CProgressInterface;

struct MP3EncoderParams
{
    enum Mode
    {
        Stereo = 0,
        JointStereo = 1,
        Mono = 3
    };

    int channels; ///< of the input: one or two
    int sampleRate;
    int bitRate; ///< kbit/s
    Mode mode;
    int quality;      ///< from 0, the best, to 9, the fastest
    double scale = 1; ///< by which the samples are multiplied
};

/// Makes one MP3 file of a file of 16-bit samples, with the LAME library.
class MP3Encoder
{
public:
    explicit MP3Encoder(bool isLittleEndian);

    bool SetParameters(const MP3EncoderParams& params);
    /// Encodes the input from the offset to its end. When that fails or is cancelled, the result is false and a file
    /// that was at the output path is as it was.
    bool Encode(CProgressInterface& progress, const CString& inputPath, const CString& outputPath, int64_t dataOffset);

    CString failure; ///< What the system says after Encode has failed, and of which file; empty when it says nothing.

private:
    bool EncodeSamples(CProgressInterface& progress, CFile& input, CFile& output);
    bool WriteEndAndTags(CFile& output);

    const std::unique_ptr<lame_global_struct, int (*)(lame_global_struct*)> lame;
    const bool isLittleEndian;
};

bool ConfigureMP3Encoder(MP3Encoder& encoder); ///< as the user's preferences say

} // namespace vx

/*
 * Encodes a file of raw 16-bit samples as MP3 with LAME. SetParameters has to succeed before
 * Encode, and ConfigureMP3Encoder calls it with values from the program settings. Encode opens
 * both files, has EncodeSamples work through the input in blocks and then has WriteEndAndTags
 * finish the output. File errors are thrown and end up in the failure text through
 * CatchFileErrors.
 */
#include "MIDI/AudioFiles/MP3Encoder.h"

#include "Framework/Core/Exception.h"
#include "Framework/Dialogs/ProgressRange.h"
#include "Framework/IO/MirrorFile.h"
#include "MIDI/AudioFiles/AudioFileWriter.h"
#include "Score/ProgramSettings.h"

#include <QtEndian>

#include <lame/lame.h>

#include <vector>

namespace vx {

namespace {

constexpr int BlockFrames = 8192;
// For 8192 frames this is 10240 + 7200 = 17440.
constexpr int EncodedBlockSize = BlockFrames * 5 / 4 + 7200; // bytes; the most that LAME makes of a block
constexpr double NeutralGain = 0.4; // the preference with which the file is as loud as playback

template <class Value, size_t Count>
Value ChosenValue(uint32_t settingId, const Value (&choices)[Count], Value otherwise)
{
    // As an unsigned number a negative setting becomes huge, so the one comparison covers both
    // ends. For the bit rate, 1 gives 224 and 7 gives the fallback of 64.
    const auto choice = static_cast<size_t>(ProgramSettings().GetPageInt(settingId));
    return choice < Count ? choices[choice] : otherwise;
}

} // namespace

MP3Encoder::MP3Encoder(bool isLittleEndian) : lame(lame_init(), lame_close), isLittleEndian(isLittleEndian) {}

bool MP3Encoder::SetParameters(const MP3EncoderParams& params)
{
    if (lame == nullptr || lame_set_num_channels(lame.get(), params.channels) < 0)
        return false;
    lame_set_in_samplerate(lame.get(), params.sampleRate);
    lame_set_brate(lame.get(), params.bitRate);
    lame_set_mode(lame.get(), static_cast<MPEG_mode>(params.mode));
    lame_set_quality(lame.get(), params.quality);
    lame_set_scale(lame.get(), static_cast<float>(params.scale));
    // Puts the values above into effect, so it has to come after all of them.
    return lame_init_params(lame.get()) >= 0;
}

bool MP3Encoder::Encode(CProgressInterface& progress, const CString& inputPath, const CString& outputPath,
                        int64_t dataOffset)
{
    return CatchFileErrors(failure, [&] {
        CFile input(inputPath, CFile::ForReading);
        input.Seek(dataOffset, CFile::Begin);
        CMirrorFile output;
        CFileException error;
        // Open reports its error in an object; throwing it sends it the same way as the errors of
        // reading and writing.
        if (!output.Open(outputPath, CFile::Create | CFile::ForWriting, &error))
            ThrowFileExceptionCause(error.cause, error.osError, outputPath);
        if (!EncodeSamples(progress, input, output) || !WriteEndAndTags(output))
            return false;
        output.Close();
        return true;
    });
}

bool MP3Encoder::EncodeSamples(CProgressInterface& progress, CFile& input, CFile& output)
{
    const int channels = lame_get_num_channels(lame.get());
    const size_t frameSize = channels * sizeof(int16_t);
    std::vector<int16_t> block(BlockFrames * channels);
    std::vector<int16_t> sides[2] = {std::vector<int16_t>(BlockFrames), std::vector<int16_t>(BlockFrames)};
    std::vector<uint8_t> encoded(EncodedBlockSize);

    // The extra step stands for the last, partly filled block. A stereo file of 1,000,000 bytes
    // has 30 full blocks of 32768 bytes, which gives 31 steps.
    const ProgressRange range(progress, static_cast<int>(input.Length() / (BlockFrames * frameSize)) + 1);
    // An incomplete frame at the end is dropped by the division, and a read of no whole frame ends
    // the loop.
    while (const int frames = static_cast<int>(input.Read(block.data(), BlockFrames * frameSize) / frameSize)) {
        // Takes the interleaved samples apart: in stereo, index 5 goes to sides[1][2]. There are
        // two sides, so channels must be 1 or 2; with one, the second side stays zero.
        for (int index = 0; index < frames * channels; ++index)
            sides[index % channels][index / channels] =
                isLittleEndian ? qFromLittleEndian(block[index]) : qFromBigEndian(block[index]);
        const int size =
            lame_encode_buffer(lame.get(), sides[0].data(), sides[1].data(), frames, encoded.data(), EncodedBlockSize);
        if (size < 0 || progress.IsProgressCancelled())
            return false;
        output.Write(encoded.data(), size);
        progress.AdvanceProgress(1);
    }
    // Catches a cancel that came after the check in the last round.
    return !progress.IsProgressCancelled();
}

// LAME has left room at the start for what it knows only now. Players learn the exact length from that.
bool MP3Encoder::WriteEndAndTags(CFile& output)
{
    std::vector<uint8_t> bytes(EncodedBlockSize);
    const auto writeTag = [&](auto getTag) {
        const size_t size = getTag(lame.get(), bytes.data(), bytes.size());
        // A size beyond the buffer means that LAME wrote nothing and only tells what it needs. An
        // absent tag has size 0 and counts as written.
        return size <= bytes.size() && output.Write(bytes.data(), size) == size;
    };

    // LAME holds samples back until a frame is full; this fetches what is left.
    const int rest = lame_encode_flush(lame.get(), bytes.data(), EncodedBlockSize);
    if (rest < 0)
        return false;
    output.Write(bytes.data(), rest);
    // This tag belongs at the very end of the file, so it is written before going back to the
    // start.
    if (!writeTag(lame_get_id3v1_tag))
        return false;
    output.Seek(0, CFile::Begin);
    // The order is that of the file: the second tag stands first, and the LAME frame follows
    // directly behind it.
    return writeTag(lame_get_id3v2_tag) && writeTag(lame_get_lametag_frame);
}

bool ConfigureMP3Encoder(MP3Encoder& encoder)
{
    using Params = MP3EncoderParams;
    // In LAME a lower quality number means better and slower, so the choices run from 7 down to 2.
    // A scale preference of 0.8 gives 0.8 / 0.4 = 2, which doubles the samples.
    return encoder.SetParameters({
        AudioChannelCount,
        AudioSampleRate,
        ChosenValue(app_setting::Mp3BitRate, {192, 224, 256}, 64),
        ChosenValue(app_setting::Mp3ChannelMode, {Params::Mono, Params::Stereo, Params::JointStereo}, Params::Stereo),
        ChosenValue(app_setting::Mp3Quality, {7, 5, 2}, 5),
        ProgramSettings().GetPageDouble(app_setting::Mp3Scale) / NeutralGain,
    });
}

} // namespace vx

/*
 * Finds out where the samples of an AIFF or WAVE file lie and how they are laid out.
 * ReadAudioFileInfo tries AIFF and then WAVE on the same open file. Both readers look up their
 * chunks through ChunkFile, which is told the byte order, and let TakeFormat fill in and check the
 * sample format. Each read seeks to its own absolute offset, so the readers do not depend on where
 * the last one stopped.
 */
#include "MIDI/AudioFiles/AudioFileInfo.h"

#include "Framework/IO/File.h"
#include "MIDI/AudioFiles/AudioFileWriter.h"

#include <QtEndian>

#include <algorithm>
#include <optional>
#include <string>

namespace vx {

namespace {

constexpr int64_t FileHeadSize = 12;
constexpr int64_t ChunkHeadSize = 8;
constexpr int MostBitsPerSample = 128;
constexpr uint32_t UncompressedWave = 1;
// The exponent 0x400E stands for 2 to the power of 15, and 0xAC44 is 44,100 itself at the top of
// the mantissa.
constexpr uint32_t AiffSampleRate = 0x400EAC44; // how 44,100 begins as a floating-point number of 80 bits

/// Both formats are a row of chunks, each with a name and a size.
class ChunkFile
{
public:
    struct Chunk
    {
        int64_t start; ///< of its body
        int64_t size;  ///< as stated
    };

    ChunkFile(CFile& file, bool isBigEndian) : file(file), isBigEndian(isBigEndian) {}

    int64_t Length() const { return file.Length(); }
    bool Has(int64_t offset, const std::string& name) const { return ReadAt(offset, name.size()) == name; }

    /// What lies behind the end of the file reads as zeros.
    template <class Number>
    Number Read(int64_t offset) const
    {
        const std::string bytes = ReadAt(offset, sizeof(Number));
        return isBigEndian ? qFromBigEndian<Number>(bytes.data()) : qFromLittleEndian<Number>(bytes.data());
    }

    /// The first chunk of that name, if the file holds so many bytes of it.
    std::optional<Chunk> Find(const std::string& name, int64_t leastSize) const
    {
        // Only the room left in the file is compared with leastSize, not the stated size. Each
        // round moves on by at least 8 bytes, because sizes are unsigned and added in 64 bits, so
        // the loop ends even on a damaged file.
        for (int64_t head = FileHeadSize; head + ChunkHeadSize + leastSize <= Length();) {
            const Chunk chunk = {head + ChunkHeadSize, Read<uint32_t>(head + 4)};
            if (Has(head, name))
                return chunk;
            // A chunk at offset 12 with size 19 has its body at 20, and the next one begins at 20
            // + 19 + 1 = 40.
            head = chunk.start + chunk.size + chunk.size % 2; // chunks begin at even offsets
        }
        return std::nullopt;
    }

    /// Programs that were interrupted leave a size that is too large, or none.
    int64_t EndOf(const Chunk& chunk) const
    {
        // With a length of 1000 and a body at 44, a size of 0 gives 1000, and so does a size of
        // 5000.
        return chunk.size < ChunkHeadSize ? Length() : std::min(chunk.start + chunk.size, Length());
    }

private:
    std::string ReadAt(int64_t offset, size_t count) const
    {
        // Bytes that the read does not reach keep these zeros, so a name beyond the end simply
        // does not match.
        std::string bytes(count, '\0');
        file.Seek(offset, CFile::Begin);
        file.Read(bytes.data(), count);
        return bytes;
    }

    CFile& file;
    const bool isBigEndian;
};

bool TakeFormat(AudioFileInfo& info, int channels, int bitsPerSample)
{
    info.channels = channels;
    info.sampleRate = AudioSampleRate;
    info.bitsPerSample = bitsPerSample;
    // Rounds up to whole bytes: 12 bits take 2.
    info.bytesPerSample = (bitsPerSample + 7) / 8;
    info.bytesPerFrame = channels * info.bytesPerSample;
    // The fields are already filled when this refuses; both callers then drop the info.
    return bitsPerSample >= 1 && bitsPerSample <= MostBitsPerSample &&
           ((channels >= 1 && channels <= 4) || channels == 6);
}

std::optional<AudioFileInfo> ReadAiffHeader(CFile& source)
{
    const ChunkFile file(source, true);
    if (!file.Has(0, "FORM") || !file.Has(8, "AIFF"))
        return std::nullopt;
    const auto common = file.Find("COMM", 18);
    const auto sound = file.Find("SSND", 8);
    if (!common || !sound)
        return std::nullopt;

    AudioFileInfo info;
    info.kind = AudioFileInfo::Aiff;
    // The sound chunk begins with an offset and a block size of 4 bytes each. The samples follow
    // after these 8 bytes and the offset.
    info.dataStart = sound->start + 8 + file.Read<uint32_t>(sound->start);
    info.dataEnd = file.EndOf(*sound);
    const uint32_t frameCount = file.Read<uint32_t>(common->start + 2);
    // The offset comes from the file and could point past the data, so the start is checked
    // against the end.
    if (frameCount == 0 || file.Read<uint32_t>(common->start + 8) != AiffSampleRate || info.dataStart > info.dataEnd ||
        !TakeFormat(info, file.Read<uint16_t>(common->start), file.Read<uint16_t>(common->start + 6)))
        return std::nullopt;
    return info;
}

std::optional<AudioFileInfo> ReadWaveHeader(CFile& source)
{
    const ChunkFile file(source, false);
    if (!file.Has(0, "RIFF") || !file.Has(8, "WAVE"))
        return std::nullopt;
    const auto format = file.Find("fmt ", 16);
    const auto data = file.Find("data", 0);
    if (!format || !data)
        return std::nullopt;

    AudioFileInfo info;
    info.kind = AudioFileInfo::Wave;
    info.dataStart = data->start;
    info.dataEnd = file.EndOf(*data);
    if (file.Read<uint16_t>(format->start) != UncompressedWave ||
        file.Read<uint32_t>(format->start + 4) != AudioSampleRate ||
        !TakeFormat(info, file.Read<uint16_t>(format->start + 2), file.Read<uint16_t>(format->start + 14)))
        return std::nullopt;
    // The frame size stated in the file replaces the product that TakeFormat worked out.
    info.bytesPerFrame = file.Read<uint16_t>(format->start + 12);
    return info;
}

} // namespace

bool ReadAudioFileInfo(AudioFileInfo& info, const CString& path)
{
    std::optional<AudioFileInfo> found;
    CString failure;
    // A file that cannot be read gives the same false as an unknown format; the text of the
    // failure is not passed on.
    const bool isRead = CatchFileErrors(failure, [&] {
        CFile file(path, CFile::ForReading);
        found = ReadAiffHeader(file);
        if (!found)
            found = ReadWaveHeader(file);
        return found.has_value();
    });
    info = found.value_or(AudioFileInfo());
    info.path = path;
    return isRead;
}

} // namespace vx

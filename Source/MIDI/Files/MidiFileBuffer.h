#pragma once

#include "MIDI/MidiTypes.h"

#include <cstddef>
#include <string_view>
#include <utility>

namespace vx {

/// The bytes of a whole MIDI file, in the forms that such files have. Numbers stand with their most significant byte
/// first. Reading moves a position on; writing appends.
class CMidiFileBuffer
{
public:
    /// Thrown by every read that would pass the end.
    struct UnexpectedEnd
    {};

    CMidiFileBuffer() = default;
    explicit CMidiFileBuffer(MidiBytes contents) : bytes(std::move(contents)) {}

    const MidiBytes& GetBytes() const { return bytes; }
    MidiBytes TakeBytes() { return std::move(bytes); }
    size_t GetPosition() const { return position; }
    void SetPosition(size_t newPosition); ///< at most to the end
    size_t GetRemaining() const { return bytes.size() - position; }

    uint8_t PeekByte() const;
    uint8_t ReadByte();
    uint32_t ReadNumber(int byteCount);
    uint32_t ReadUInt32LE();
    /// Seven bits from each byte, up to one whose top bit is clear. A number that 32 bits cannot hold is UINT32_MAX.
    uint32_t ReadVarLen();
    MidiBytes ReadBytes(size_t count);
    std::string_view ReadChunkId(); ///< four characters; the view holds as long as nothing is written

    void WriteByte(uint32_t value) { bytes.push_back(static_cast<uint8_t>(value)); }
    void WriteNumber(uint32_t value, int byteCount);
    void WriteVarLen(uint32_t value);
    void WriteBytes(const MidiBytes& more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
    /// Writes the head of a chunk and returns what EndChunk needs to fill in the length.
    size_t BeginChunk(std::string_view id);
    void EndChunk(size_t start);

private:
    const uint8_t* Take(size_t count);

    MidiBytes bytes;
    size_t position = 0;
};

} // namespace vx

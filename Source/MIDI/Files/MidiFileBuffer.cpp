/*
 * Reads and writes the number forms of MIDI files on one array of bytes. Reads go through Take or
 * PeekByte, which check the end before they touch anything, and writes append without moving the
 * reading position. A chunk is written by BeginChunk, its contents and then EndChunk, which fills
 * in the length.
 */
#include "MIDI/Files/MidiFileBuffer.h"

#include <algorithm>

namespace vx {

constexpr uint8_t MoreFollows = 0x80;
constexpr size_t IdSize = 4;
constexpr int LengthSize = 4;

void CMidiFileBuffer::SetPosition(size_t newPosition) { position = std::min(newPosition, bytes.size()); }

const uint8_t* CMidiFileBuffer::Take(size_t count)
{
    // Compares with what remains, as position + count could overflow for a huge count.
    if (count > GetRemaining())
        throw UnexpectedEnd();
    position += count;
    return bytes.data() + position - count;
}

uint8_t CMidiFileBuffer::PeekByte() const
{
    if (GetRemaining() == 0)
        throw UnexpectedEnd();
    return bytes[position];
}

uint8_t CMidiFileBuffer::ReadByte() { return *Take(1); }

uint32_t CMidiFileBuffer::ReadNumber(int byteCount)
{
    uint32_t value = 0;
    // The bytes 01 E0 give 480.
    for (int i = 0; i < byteCount; ++i)
        value = value << 8 | ReadByte();
    return value;
}

uint32_t CMidiFileBuffer::ReadUInt32LE()
{
    uint32_t value = 0;
    for (int shift = 0; shift < 32; shift += 8)
        value |= uint32_t{ReadByte()} << shift;
    return value;
}

uint32_t CMidiFileBuffer::ReadVarLen()
{
    uint64_t value = 0;
    uint8_t byte;
    do {
        byte = ReadByte();
        // Limiting at each step keeps the value from outgrowing 64 bits, however many bytes
        // follow. The bytes 81 48 give 1 * 128 + 72 = 200.
        value = std::min<uint64_t>(value << 7 | (byte & ~MoreFollows), UINT32_MAX);
    } while ((byte & MoreFollows) != 0);
    return static_cast<uint32_t>(value);
}

MidiBytes CMidiFileBuffer::ReadBytes(size_t count)
{
    const uint8_t* first = Take(count);
    return {first, first + count};
}

std::string_view CMidiFileBuffer::ReadChunkId() { return {reinterpret_cast<const char*>(Take(IdSize)), IdSize}; }

void CMidiFileBuffer::WriteNumber(uint32_t value, int byteCount)
{
    for (int i = byteCount - 1; i >= 0; --i)
        WriteByte(value >> 8 * i);
}

void CMidiFileBuffer::WriteVarLen(uint32_t value)
{
    // Leading groups of zeros are left out: 200 becomes 81 48, and 0 the single byte 00. Starting
    // at 28 covers all 32 bits in five bytes.
    for (int shift = 28; shift > 0; shift -= 7) {
        if (value >> shift != 0)
            WriteByte(value >> shift | MoreFollows);
    }
    WriteByte(value & (MoreFollows - 1));
}

size_t CMidiFileBuffer::BeginChunk(std::string_view id)
{
    for (const char character : id)
        WriteByte(character);
    // Holds the place of the length until EndChunk knows it.
    WriteNumber(0, LengthSize);
    return bytes.size();
}

void CMidiFileBuffer::EndChunk(size_t start)
{
    const size_t length = bytes.size() - start;
    // Goes backwards from the last byte before the contents: a length of 300 puts 2C there and 01
    // before it.
    for (int i = 0; i < LengthSize; ++i)
        bytes[start - 1 - i] = static_cast<uint8_t>(length >> 8 * i);
}

} // namespace vx

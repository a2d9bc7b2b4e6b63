#pragma once

#include "Framework/Core/String.h"

#include <QtEndian>

#include <cstdint>
#include <cstring>
#include <limits>
#include <type_traits>
#include <vector>

namespace vx {

/// The bytes of an ENF file while it is being made: a header, then one record after the other. Numbers are stored most
/// significant byte first. The bytes reach the disk in SaveFile, or go on as a CEnfInStream.
class CEnfOutStream
{
public:
    static constexpr uint32_t Magic = 0x454E4620; // "ENF "

    /// Without a file name the stream is only a place in memory.
    explicit CEnfOutStream(const char* fileName = nullptr) : fileName(fileName) {}

    void WriteFileHeader();

    /// A record: its tag (four letters, the first one highest), its length and the object's id, then what is written
    /// until EndRecord. Records never contain each other.
    void BeginRecord(uint32_t tag, uint32_t id);
    void EndRecord();

    /// One number, as wide as the type that the caller names: Write<uint16_t>(count).
    template <class T>
    void Write(std::common_type_t<T> value)
    {
        static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
        typename QIntegerForSizeof<T>::Unsigned stored;
        std::memcpy(&stored, &value, sizeof stored);
        stored = qToBigEndian(stored);
        std::memcpy(Extend(sizeof stored), &stored, sizeof stored);
    }
    void WriteRaw(const void* bytes, size_t size); ///< the bytes in their order

    /// How many things follow. Readers could not find their way behind a number that was cut, so one that is too large
    /// fails the stream.
    template <class T = uint16_t>
    void WriteCount(size_t count)
    {
        if (count > std::numeric_limits<T>::max())
            FailCount(count);
        Write<T>(static_cast<T>(count));
    }

    // With their length in front: at most 65535 bytes. A longer text is cut, a longer block fails the stream.
    void WriteString(const CString& text);
    void WriteStringBytes(const char* bytes, size_t size);
    void WriteData(const void* bytes, size_t size);

    void Append(const CEnfOutStream& records); ///< Adds the records of another stream, which has no header.

    /// Puts everything into the file in one step, or leaves the old file as it is and answers false.
    bool SaveFile();

    const std::vector<uint8_t>& GetBytes() const { return bytes; } ///< not within a record
    bool HasFailed() const { return failed; }

private:
    static constexpr size_t NoRecord = static_cast<size_t>(-1);

    /// Returns the place of so many more bytes.
    uint8_t* Extend(size_t size)
    {
        if (room < size)
            MakeRoom(size);
        uint8_t* place = bytes.data() + (bytes.size() - room);
        room -= size;
        return place;
    }
    void MakeRoom(size_t size);
    void FailCount(size_t count);

    CString fileName;
    std::vector<uint8_t> bytes;
    size_t room = 0; ///< at their end, for more of the record
    size_t recordStart = NoRecord;
    bool failed = false;
};

} // namespace vx

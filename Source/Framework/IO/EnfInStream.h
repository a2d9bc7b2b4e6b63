#pragma once

#include "Framework/Core/String.h"

#include <QtEndian>

#include <cstdint>
#include <cstring>
#include <memory>
#include <type_traits>
#include <vector>

namespace vx {

class CEnfOutStream;

/// What the readers of a score need besides the bytes: they define it.
struct EnfReadContext;

/// An ENF file in memory, read from front to back. Numbers are stored most significant byte first.
///
/// Reading is safe whatever the bytes are: beyond the last byte everything is 0 and the stream has failed, which it
/// stays. Readers need not check each field; who loads the file asks HasFailed at the end and refuses it.
class CEnfInStream
{
public:
    /// A file, still to be loaded: on disk, or built into the program when its name begins with ":".
    explicit CEnfInStream(const char* fileName, std::shared_ptr<EnfReadContext> context = {});
    /// A copy of what was written so far, as a file of the current version without its header.
    explicit CEnfInStream(const CEnfOutStream& written, std::shared_ptr<EnfReadContext> context = {});

    bool LoadFile(); ///< false when the file cannot be read whole
    const CString& GetFileName() const { return fileName; }

    /// The magic word and the version stand at the front of every file.
    void ReadHeader();
    uint32_t GetMagic() const { return magic; }
    uint16_t GetVersion() const { return version; } ///< every reader asks it which fields there are

    // Numbers
    /// One number, as wide as the type that the caller names: Read<int16_t>(). A bool is a byte other than 0.
    template <class T>
    T Read()
    {
        static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
        if constexpr (std::is_same_v<T, bool>) {
            return Read<uint8_t>() != 0;
        }
        else {
            T value{};
            if (const uint8_t* source = Take(sizeof value)) {
                const auto stored = qFromBigEndian<typename QIntegerForSizeof<T>::Unsigned>(source);
                std::memcpy(&value, &stored, sizeof value);
            }
            return value;
        }
    }
    void ReadRaw(void* bytes, size_t size); ///< the bytes in their order

    // Texts, always given in UTF-8. A stored text ends at its first NUL, if it has one.
    CString ReadString();
    /// For a fixed field: cut between two characters so that the text and its NUL fit. The rest of the field is 0.
    void ReadStringToBuffer(char* buffer, size_t size);

    // Blocks with their length in front
    size_t ReadData(void* buffer, size_t size); ///< what does not fit is skipped; the stored length
    std::vector<uint8_t> ReadByteVector();
    std::vector<int32_t> ReadIntArray();

    // Records
    struct Record
    {
        size_t start;
        uint32_t tag;
        uint16_t storedLength;
        uint32_t id;
    };
    /// The next record's head. False at the end of the file, and for a damaged one, which fails the stream.
    bool BeginRecord(Record& record);
    /// Goes on to the next record, however much of this one was read.
    void EndRecord(const Record& record);

    // The place in the bytes
    size_t GetSize() const { return bytes.size(); }
    size_t GetPosition() const { return position; }
    void SetPosition(size_t newPosition); ///< fails beyond the end
    size_t GetBytesLeft() const { return bytes.size() - position; }

    // Damage
    bool HasFailed() const { return failed; }
    void Fail() { failed = true; }
    /// For a count read from the file, before making room for so many: false, and the stream fails, when the bytes
    /// that are left cannot hold them.
    bool CanHold(uint64_t count, size_t bytesEach);

    const std::shared_ptr<EnfReadContext> context;

private:
    /// Null when there are fewer bytes.
    const uint8_t* Take(size_t size)
    {
        if (size > GetBytesLeft()) {
            position = bytes.size();
            failed = true;
            return nullptr;
        }
        const uint8_t* taken = bytes.data() + position;
        position += size;
        return taken;
    }

    CString fileName;
    std::vector<uint8_t> bytes;
    size_t position = 0;
    uint32_t magic = 0;
    uint16_t version = 0;
    bool failed = false;
};

} // namespace vx

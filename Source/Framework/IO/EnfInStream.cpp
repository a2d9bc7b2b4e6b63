/*
 * Takes its bytes from a file or from an output stream and hands them out through Take, which
 * moves the position and notes a failure. A loaded file needs ReadHeader first, since the version
 * decides how texts are read. Records are then read in pairs of BeginRecord and EndRecord, the
 * second of which finds the next record from the start and length that the first one noted.
 */
#include "Framework/IO/EnfInStream.h"

#include "Framework/Core/Exception.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/EnfVersion.h"
#include "Framework/IO/File.h"
#include "Framework/IO/TextEncoding.h"

#include <algorithm>
#include <cstring>

namespace vx {

constexpr uint16_t FirstVersionWithEncodings = 583;
constexpr size_t LengthModulus = 0x10000; // a record stores only 16 bits of its length

CEnfInStream::CEnfInStream(const char* fileName, std::shared_ptr<EnfReadContext> context)
    : context(std::move(context)), fileName(fileName)
{}

// The magic word and the version are set here because these bytes have none; ReadHeader would take
// the first record's tag for them.
CEnfInStream::CEnfInStream(const CEnfOutStream& written, std::shared_ptr<EnfReadContext> context)
    : context(std::move(context)), bytes(written.GetBytes()), magic(CEnfOutStream::Magic), version(CurrentEnfVersion)
{}

bool CEnfInStream::LoadFile()
{
    try {
        CFile file;
        if (!file.Open(fileName, CFile::ForReading))
            return false;
        bytes.resize(static_cast<size_t>(file.Length()));
        position = 0;
        // This sets the flag anew, so loading again clears an earlier failure.
        failed = file.Read(bytes.data(), bytes.size()) < bytes.size();
        return !failed;
    }
    catch (CException* exception) {
        exception->Discard();
        return false;
    }
}

void CEnfInStream::ReadHeader()
{
    magic = Read<uint32_t>();
    version = Read<uint16_t>();
}

void CEnfInStream::ReadRaw(void* destination, size_t size)
{
    if (const uint8_t* source = Take(size))
        std::copy_n(source, size, static_cast<uint8_t*>(destination));
    else
        std::fill_n(static_cast<uint8_t*>(destination), size, uint8_t{0});
}

CString CEnfInStream::ReadString()
{
    // Before version 583 a text has no encoding field and begins with its length.
    const auto encoding = version >= FirstVersionWithEncodings ? Read<EnfTextEncoding>() : EnfTextEncoding::Latin1;
    const size_t length = Read<uint16_t>();
    const auto* text = reinterpret_cast<const char*>(Take(length));
    return text == nullptr ? CString() : DecodeText({text, strnlen(text, length)}, encoding);
}

void CEnfInStream::ReadStringToBuffer(char* buffer, size_t size)
{
    const CString text = ReadString();
    // The size must be at least 1, or the subtraction wraps. A field of 8 bytes keeps at most 7 of
    // text.
    const std::string_view kept = CutText(std::string_view(text), size - 1);
    std::fill_n(buffer, size, '\0');
    kept.copy(buffer, kept.size());
}

size_t CEnfInStream::ReadData(void* buffer, size_t size)
{
    const size_t length = Read<uint16_t>();
    if (const uint8_t* source = Take(length))
        std::copy_n(source, std::min(length, size), static_cast<uint8_t*>(buffer));
    // This may be more than size, which tells the caller that the block was cut.
    return length;
}

std::vector<uint8_t> CEnfInStream::ReadByteVector()
{
    const size_t length = Read<uint16_t>();
    const uint8_t* source = Take(length);
    return source == nullptr ? std::vector<uint8_t>() : std::vector<uint8_t>(source, source + length);
}

std::vector<int32_t> CEnfInStream::ReadIntArray()
{
    const size_t count = Read<uint16_t>();
    // The count is checked before memory is taken: 1000 numbers with 40 bytes left fail the stream
    // and give an empty list.
    std::vector<int32_t> values(CanHold(count, sizeof(int32_t)) ? count : 0);
    for (int32_t& value : values)
        value = Read<int32_t>();
    return values;
}

bool CEnfInStream::BeginRecord(Record& record)
{
    if (GetBytesLeft() == 0)
        return false;
    record.start = position;
    record.tag = Read<uint32_t>();
    record.storedLength = Read<uint16_t>();
    record.id = Read<uint32_t>();
    // With a length of 0, EndRecord would go back to this record's start and a loop over the
    // records would not end.
    if (record.storedLength == 0)
        Fail();
    return !failed;
}

void CEnfInStream::EndRecord(const Record& record)
{
    // A record of 65536 bytes or more stores its length without the higher bits. When that much was read, the record
    // ends at the next place that agrees with the length.
    size_t end = record.start + record.storedLength;
    if (position - record.start >= LengthModulus) {
        // A record of 70000 bytes at 100 has the stored length 4464. Read to its end at 70100, it
        // gives 4564 first and then 70100.
        while (end < position)
            end += LengthModulus;
    }
    // A length that points beyond the bytes ends at the last one, so GetBytesLeft cannot wrap
    // below 0.
    position = std::min(end, bytes.size());
}

void CEnfInStream::SetPosition(size_t newPosition)
{
    if (newPosition > bytes.size())
        Fail();
    position = std::min(newPosition, bytes.size());
}

bool CEnfInStream::CanHold(uint64_t count, size_t bytesEach)
{
    // Dividing the bytes left, rather than multiplying the count, keeps a huge count from
    // overflowing. bytesEach must not be 0.
    if (count <= GetBytesLeft() / bytesEach)
        return true;
    Fail();
    return false;
}

} // namespace vx

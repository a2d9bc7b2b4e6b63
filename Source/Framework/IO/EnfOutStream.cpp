/*
 * Collects the bytes of a file in one vector, where Extend gives each field its place. Within a
 * record the vector is kept longer than its contents, and EndRecord cuts off the spare room and
 * fills in the length. A failure is only noted while writing goes on; SaveFile then refuses to
 * touch the file.
 */
#include "Framework/IO/EnfOutStream.h"

#include "Framework/Core/Exception.h"
#include "Framework/IO/EnfVersion.h"
#include "Framework/IO/MirrorFile.h"
#include "Framework/IO/TextEncoding.h"
#include "Framework/Platform/Log.h"

#include <algorithm>
#include <utility>

namespace vx {

constexpr size_t LongestField = 0xFFFF;
constexpr size_t LengthOffset = 4; // of the record's length, behind the tag

void CEnfOutStream::WriteFileHeader()
{
    Write<uint32_t>(Magic);
    Write<uint16_t>(CurrentEnfVersion);
}

void CEnfOutStream::BeginRecord(uint32_t tag, uint32_t id)
{
    recordStart = bytes.size();
    Write<uint32_t>(tag);
    Write<uint16_t>(0); // the length: EndRecord knows it
    Write<uint32_t>(id);
}

void CEnfOutStream::MakeRoom(size_t size)
{
    constexpr size_t SeveralFields = 64;
    // In a record, 4 bytes asked for make room for 68, so the next small fields need no resizing.
    // Outside one the room is exact, and GetBytes shows nothing unused.
    const size_t added = recordStart == NoRecord ? size : size + SeveralFields;
    // Room that was left is replaced, not added to, so the new field follows the last one without
    // a gap.
    bytes.resize(bytes.size() - room + added);
    room = added;
}

void CEnfOutStream::EndRecord()
{
    // Spare room must go before the length is taken, or it would count as contents.
    bytes.resize(bytes.size() - std::exchange(room, 0));
    // Only 16 bits of the length are stored. Readers find the end of a longer record all the same, but take a length
    // of 0 for damage.
    if ((bytes.size() - recordStart) % 0x10000 == 0)
        bytes.push_back(0);
    const size_t length = bytes.size() - recordStart;
    // The casts drop what is above 16 bits: 70000 is 0x11170 and is stored as 0x1170, which is
    // 4464.
    bytes[recordStart + LengthOffset] = static_cast<uint8_t>(length >> 8);
    bytes[recordStart + LengthOffset + 1] = static_cast<uint8_t>(length);
    recordStart = NoRecord;
}

void CEnfOutStream::WriteRaw(const void* source, size_t size)
{
    std::copy_n(static_cast<const uint8_t*>(source), size, Extend(size));
}

void CEnfOutStream::WriteString(const CString& text)
{
    const std::string_view whole(text, static_cast<size_t>(text.GetLength()));
    // The length in front has 16 bits, so a text keeps at most 65535 bytes.
    const std::string_view stored = CutText(whole, LongestField);
    if (stored.size() < whole.size())
        VX_LOG(Warning) << "a text of " << whole.size() << " bytes was cut to " << stored.size();
    WriteStringBytes(stored.data(), stored.size());
}

void CEnfOutStream::WriteStringBytes(const char* text, size_t size)
{
    Write<EnfTextEncoding>(EnfTextEncoding::Utf8);
    WriteData(text, size);
}

void CEnfOutStream::WriteData(const void* source, size_t size)
{
    if (size > LongestField) {
        VX_LOG(Error) << "a data block of " << size << " bytes cannot be stored";
        failed = true;
        // An empty block is written instead, so that the length still agrees with what follows.
        size = 0;
    }
    Write<uint16_t>(static_cast<uint16_t>(size));
    WriteRaw(source, size);
}

void CEnfOutStream::FailCount(size_t count)
{
    VX_LOG(Error) << count << " things of a kind cannot be stored";
    failed = true;
}

void CEnfOutStream::Append(const CEnfOutStream& records)
{
    WriteRaw(records.bytes.data(), records.bytes.size());
    // A failed part fails the whole, or SaveFile would store it with pieces missing.
    failed |= records.failed;
}

bool CEnfOutStream::SaveFile()
{
    if (failed)
        return false;
    try {
        return CMirrorFile::Replace(fileName, bytes.data(), bytes.size());
    }
    catch (CException* exception) {
        CString reason;
        exception->ErrorText(reason);
        exception->Discard();
        VX_LOG(Warning) << fileName << ": " << reason;
        return false;
    }
}

} // namespace vx

/*
 * Moves numbers, counts and objects through a CFile in one direction; a call against it fails
 * before the file is touched. A list turns numbers into objects for loading, a map turns objects
 * into numbers for storing, and both begin with null as 0. Storing and loading must make objects
 * known in the same order, or the numbers mean different objects.
 */
#include "Framework/IO/Archive.h"

#include "Framework/IO/File.h"

namespace vx {

namespace {

constexpr uint16_t LongCount = 0xFFFF;        // a 32-bit count follows
constexpr uint16_t LongObjectNumber = 0x7FFF; // a 32-bit number follows

// From here on a number names a class
constexpr uint32_t FirstClass = 0x8000;
constexpr uint32_t FirstLongClass = 0x80000000;

constexpr size_t MaxObjects = 0x3FFFFFFE;

} // namespace

CArchive::CArchive(CFile& file, Direction direction, CDocument* document)
    : file(file), direction(direction), document(document)
{}

void CArchive::Fail(ArchiveCause cause) const { ThrowArchiveException(cause, file.FullPath()); }

size_t CArchive::Read(void* buffer, size_t count)
{
    if (!IsLoading())
        Fail(ArchiveCause::ReadWhileStoring);
    return file.Read(buffer, count);
}

void CArchive::Write(const void* buffer, size_t count)
{
    if (IsLoading())
        Fail(ArchiveCause::WriteWhileLoading);
    file.Write(buffer, count);
}

uint32_t CArchive::ReadCount()
{
    const auto count = ReadNumber<uint16_t>();
    return count == LongCount ? ReadNumber<uint32_t>() : count;
}

void CArchive::WriteCount(uint32_t count)
{
    // 65535 itself takes the long form, as its 16 bits are the mark: it is stored as 0xFFFF and
    // then 32 bits.
    if (count < LongCount) {
        WriteNumber(static_cast<uint16_t>(count));
        return;
    }
    WriteNumber(LongCount);
    WriteNumber(count);
}

uint32_t CArchive::ReadCountToAllocate()
{
    const uint32_t count = ReadCount();
    // Counts below 65535 pass unchecked, as they ask for little. A larger one needs at least one
    // byte in the file for each thing.
    if (count >= LongCount && count > file.Length() - file.Position())
        Fail(ArchiveCause::EndOfFile);
    return count;
}

void CArchive::MapObject(CObject* object)
{
    if (object == nullptr)
        return;
    if (objects.size() >= MaxObjects)
        Fail(ArchiveCause::BadIndex);
    // The size before the push is the new number, so the first object gets 1.
    numbers.emplace(object, objects.size());
    objects.push_back(object);
}

void CArchive::WriteObject(CObject* object)
{
    const auto known = numbers.find(object);
    if (known != numbers.end()) {
        // 32766 is the last number in the short form; 32767 is the mark for the long one.
        if (known->second < LongObjectNumber) {
            WriteNumber(static_cast<uint16_t>(known->second));
            return;
        }
        WriteNumber(LongObjectNumber);
        WriteNumber(known->second);
        return;
    }
    // The number is given before the contents are written, so an object that leads back to itself
    // is found in the map and does not recurse without end.
    MapObject(object);
    object->Serialize(*this);
}

CObject* CArchive::ReadObject(const RuntimeClassRecord* expectedClass)
{
    uint32_t number = ReadNumber<uint16_t>();
    // The highest bit of a number marks a class, and where that bit is depends on the width.
    uint32_t firstClass = FirstClass;
    if (number == LongObjectNumber) {
        number = ReadNumber<uint32_t>();
        firstClass = FirstLongClass;
    }
    if (number >= firstClass)
        Fail(ArchiveCause::BadClass); // none is ever stored
    if (number >= objects.size())
        Fail(ArchiveCause::BadIndex);
    CObject* object = objects[number];
    if (object != nullptr && expectedClass != nullptr && !object->IsOfClass(expectedClass))
        Fail(ArchiveCause::BadClass);
    return object;
}

} // namespace vx

#pragma once

#include "Framework/Core/Exception.h"

#include <QtEndian>

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace vx {

class CDocument;
class CFile;

/// Numbers, counts and objects on their way into a file or out of it; numbers are stored least significant byte first.
/// An object that is written twice stands in the file once. What fails throws a CArchiveException, or the file's own
/// exception. The file buffers, and reports in its Close what could not be written.
class CArchive
{
public:
    enum Direction
    {
        Storing,
        Loading
    };
    CArchive(CFile& file, Direction direction, CDocument* document = nullptr);

    bool IsLoading() const { return direction == Loading; }
    CDocument* GetDocument() const { return document; } ///< the one that is stored or loaded, or null

    size_t Read(void* buffer, size_t count); ///< fewer bytes than asked at the end of the file
    void Write(const void* buffer, size_t count);

    template <class Number>
    Number ReadNumber()
    {
        Number number;
        if (Read(&number, sizeof number) < sizeof number)
            Fail(ArchiveCause::EndOfFile);
        return qFromLittleEndian(number);
    }
    template <class Number>
    void WriteNumber(Number number)
    {
        number = qToLittleEndian(number);
        Write(&number, sizeof number);
    }

    // Counts: 16 bits when they fit
    uint32_t ReadCount();
    void WriteCount(uint32_t count);

    /// The count of what is to be allocated at once: one that no file of this length can mean is refused.
    uint32_t ReadCountToAllocate();

    /// Writes the object's own data the first time, then its number. Nothing tells its class.
    void WriteObject(CObject* object);

    /// An object that the archive knows by its number, or null; of the expected class when there is one. As the file
    /// tells no classes, new objects are made and read by their owner, who makes them known with MapObject.
    CObject* ReadObject(const RuntimeClassRecord* expectedClass = nullptr);

    /// Gives the object the next number, from 1 on. Null changes nothing.
    void MapObject(CObject* object);

private:
    [[noreturn]] void Fail(ArchiveCause cause) const;

    CFile& file;
    Direction direction;
    CDocument* document;
    std::vector<CObject*> objects{nullptr}; ///< by their numbers; 0 is null
    std::unordered_map<const CObject*, uint32_t> numbers{{nullptr, 0}};
};

} // namespace vx

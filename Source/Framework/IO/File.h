#pragma once

#include "Framework/Core/Object.h"
#include "Framework/Core/String.h"
#include "Framework/Core/TimeValue.h"

#include <cstdint>
#include <cstdio>
#include <memory>

class QFile;

namespace vx {

class CFileException;

/// Opens a file of Qt's that the user or a document has named. Like CFile it refuses folders, pipes and devices:
/// reading those might never end.
bool OpenForReading(QFile& file, const char* path);

/// What is known of a file.
struct FileStatusRecord
{
    TimeValue creationTime;
    TimeValue modificationTime;
    TimeValue accessTime;
    int64_t size = 0;
    uint32_t attributes = 0; ///< those of FindData
    CString fullPath;
};

/// Tells whether a file has been written since. Files on a network may get other inodes without any change, so these do
/// not count.
struct FileVersion
{
    int64_t size = -1; ///< when there is no such file
    int64_t nanoseconds = 0;

    static FileVersion Of(const char* path);
    bool operator==(const FileVersion& other) const { return size == other.size && nanoseconds == other.nanoseconds; }
};

/// A file on disk, or one that is built into the program (a path that begins with ":", only for reading). Whatever
/// fails after the opening throws a CFileException.
class CFile : public CObject
{
    VX_CLASS(CFile, CObject)

public:
    /// How to open a file: one kind of access and further bits. Any other bit is ignored.
    enum OpenFlags : uint32_t
    {
        ForReading = 0,
        ForWriting = 1,          ///< empties the file
        ForReadingAndAdding = 2, ///< writing goes to the end of the file
        AccessMask = 3,
        Create = 0x1000,       ///< makes or empties the file, for reading and writing
        KeepContents = 0x2000, ///< with Create: what is there stays, and writing goes to its end
        Private = 0x4000       ///< with Create: nobody else can read a new CMirrorFile
    };
    enum SeekOrigin
    {
        Begin,
        Current,
        End
    };

    CFile();
    CFile(const char* path, uint32_t flags); ///< throws when the file cannot be opened
    ~CFile() override;                       ///< closes and reports nothing

    /// False when the file cannot be opened; the error, where a place is given, tells why.
    virtual bool Open(const char* path, uint32_t flags, CFileException* error = nullptr);
    /// Throws when the system did not take all that was written.
    virtual void Close();
    /// Gives up: closes and reports nothing.
    virtual void CloseQuietly();
    bool IsOpen() const { return stream != nullptr; }

    /// A file that reads and writes at the same position of the same stream. The last of them closes it.
    std::unique_ptr<CFile> Clone() const;

    // Contents. Reading gives fewer bytes than asked at the end of the file; writing gives all or throws.
    size_t Read(void* buffer, size_t count);
    size_t Write(const void* buffer, size_t count);
    size_t ReadReversed(void* buffer, size_t count); ///< for a number stored most significant byte first
    size_t WriteReversed(const void* buffer, size_t count);
    void Flush();

    int64_t Position() const;
    int64_t Length() const;
    int64_t Seek(int64_t offset, SeekOrigin origin); ///< answers the offset

    // Paths and what is known of them
    const CString& FullPath() const { return path; } ///< empty when closed
    void SetPath(const char* newPath);
    bool GetStatus(FileStatusRecord& status) const;
    static bool QueryStatus(const char* path, FileStatusRecord& status); ///< false when there is no such file
    static void DeletePath(const char* path);
    static void RenamePath(const char* from, const char* to);

protected:
    class Stream;

    /// The open stream; throws when there is none.
    std::FILE* GetStream() const;

    std::shared_ptr<Stream> stream; ///< shared with clones; null when closed
    CString path;
};

} // namespace vx

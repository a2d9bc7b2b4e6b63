/*
 * Opens files as stdio streams, reads and writes through them, and turns system errors into the
 * framework's file exceptions. Open goes through a POSIX descriptor, so that the kind of file can
 * be checked before a stream is made of it; paths that begin with a colon are read from Qt
 * resources into memory instead. The stream is shared: clones use the same one, and only the last
 * owner's Close really closes it. GetStream throws when nothing is open, so the methods that go
 * through it need no check of their own.
 */
#include "Framework/IO/File.h"

#include "Framework/Core/Exception.h"
#include "Framework/Core/Paths.h"
#include "Framework/IO/FileStream.h"
#include "Framework/Platform/ErrorCodes.h"
#include "Framework/WinApi/Files.h"

#include <QFile>
#include <QFileInfo>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace vx {

namespace {

/// A pipe that nobody else has open would hold up the opening for good.
int OpenWithoutWaiting(const char* path, int mode)
{
    const int descriptor = open(path, mode | O_NONBLOCK | O_CLOEXEC, 0666);
    // The flag served only for the opening. Left on, later reads and writes would return with
    // EAGAIN instead of waiting.
    if (descriptor >= 0)
        fcntl(descriptor, F_SETFL, fcntl(descriptor, F_GETFL) & ~O_NONBLOCK);
    return descriptor;
}

/// Returns a descriptor for reading, or -1. Only files in the narrow sense have an end that can be relied on.
int OpenOrdinaryFile(const char* path)
{
    const int descriptor = OpenWithoutWaiting(path, O_RDONLY);
    // Zeroed so that a failing fstat leaves no file type behind and ends as EBADF below.
    struct stat status = {};
    if (descriptor < 0 || (fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode)))
        return descriptor;
    close(descriptor);
    // Set after close, which may change errno itself. A directory can be opened for reading, so it
    // has to be refused here.
    errno = S_ISDIR(status.st_mode) ? EISDIR : EBADF;
    return -1;
}

struct OpenMode
{
    int system;
    const char* stdio;
};

OpenMode ModeOf(uint32_t flags)
{
    // With O_APPEND each write goes to the end of the file, wherever the position was before.
    constexpr OpenMode Adding = {O_RDWR | O_CREAT | O_APPEND, "a+"};
    // Create is looked at first, and the access bits do not matter with it: the file is opened for
    // reading and writing, and emptied unless KeepContents is set.
    if ((flags & CFile::Create) != 0)
        return (flags & CFile::KeepContents) != 0 ? Adding : OpenMode{O_RDWR | O_CREAT | O_TRUNC, "w+"};
    switch (flags & CFile::AccessMask) {
    case CFile::ForReading:
        return {O_RDONLY, "r"};
    case CFile::ForWriting:
        return {O_WRONLY | O_CREAT | O_TRUNC, "w"};
    case CFile::ForReadingAndAdding:
        return Adding;
    default:
        // Any other access gets an empty mode, which fdopen refuses, so the opening fails.
        return {O_RDONLY, ""};
    }
}

std::FILE* OpenStream(const char* path, OpenMode mode)
{
    // Only plain reading insists on an ordinary file; the other modes also accept devices and
    // pipes.
    const int descriptor = mode.system == O_RDONLY ? OpenOrdinaryFile(path) : OpenWithoutWaiting(path, mode.system);
    std::FILE* file = descriptor < 0 ? nullptr : fdopen(descriptor, mode.stdio);
    if (file == nullptr && descriptor >= 0) {
        // The caller reports errno, and close could overwrite the reason why fdopen failed.
        const int reason = errno;
        close(descriptor);
        errno = reason;
    }
    return file;
}

} // namespace

bool OpenForReading(QFile& file, const char* path)
{
    const int descriptor = OpenOrdinaryFile(path);
    // AutoCloseHandle makes the QFile close the descriptor, which nobody else keeps.
    return descriptor >= 0 && file.open(descriptor, QFile::ReadOnly, QFile::AutoCloseHandle);
}

FileVersion FileVersion::Of(const char* path)
{
    struct stat status;
    // A path that cannot be examined gives the default version, not an error.
    if (stat(path, &status) != 0)
        return {};
    constexpr int64_t NanosecondsPerSecond = 1000000000;
    // Seconds and nanoseconds become one number: 2 s and 5 ns give 2000000005. Two changes within
    // the same second can so be told apart.
    return {status.st_size, status.st_mtim.tv_sec * NanosecondsPerSecond + status.st_mtim.tv_nsec};
}

CFile::CFile() = default;

CFile::CFile(const char* path, uint32_t flags)
{
    CFileException error;
    // Open reports through the record, and the constructor throws what it finds there, so no CFile
    // is made without an open file.
    if (!CFile::Open(path, flags, &error))
        ThrowFileExceptionCause(error.cause, error.osError, error.fileName);
}

CFile::~CFile() = default;

bool CFile::Open(const char* requested, uint32_t flags, CFileException* error)
{
    const CString newPath = requested; // it may be this file's own path, which goes now
    // The old stream is let go before anything is tried, so after a failed Open the object has no
    // file at all.
    stream.reset();
    path.Clear();

    // Fills in the caller's record, if there is one, from an errno value. The cause is derived
    // from the converted code, so that one is set first.
    const auto fail = [&](int reason) {
        if (error != nullptr) {
            error->osError = ErrorCodeOfErrno(reason);
            error->cause = FileCauseOfOsError(error->osError);
            error->fileName = newPath;
        }
        return false;
    };
    if (newPath.IsEmpty())
        return fail(ENOENT);

    if (*newPath == ':') {
        QFile resource(QString::fromUtf8(newPath));
        // Resources cannot be changed: anything but plain reading is answered like a read-only
        // file system.
        if ((flags & (Create | AccessMask)) != ForReading)
            return fail(EROFS);
        if (!resource.open(QFile::ReadOnly))
            return fail(ENOENT);
        QByteArray contents = resource.readAll();
        // fmemopen reads from the given buffer without copying it, so the bytes must live as long
        // as the stream; they are handed to it for that.
        std::FILE* file = fmemopen(contents.data(), static_cast<size_t>(contents.size()), "r");
        if (file == nullptr)
            return fail(errno);
        stream = std::make_shared<Stream>(file, contents);
        path = newPath;
        return true;
    }

    const CString fullPath = FullPathName(newPath);
    std::FILE* file = OpenStream(fullPath, ModeOf(flags));
    if (file == nullptr)
        return fail(errno);
    stream = std::make_shared<Stream>(file);
    path = fullPath;
    return true;
}

void CFile::Close()
{
    // Copied because CloseQuietly clears the path before the exception that names it is thrown.
    const CString closedPath = path;
    std::FILE* file = GetStream();
    // While clones share the stream it is only flushed, which still brings write errors to light
    // here.
    const bool last = stream.use_count() == 1;
    const bool closed = last ? stream->Close() : std::fflush(file) == 0;
    // Taken at once, before letting go of the stream can change the last error.
    const int32_t code = closed ? 0 : GetLastErrorCode();
    // The object gives up its file even when closing failed, so a caller who catches the exception
    // has nothing left to close.
    CFile::CloseQuietly();
    if (!closed)
        ThrowFileException(code, closedPath);
}

void CFile::CloseQuietly()
{
    stream.reset();
    path.Clear();
}

std::unique_ptr<CFile> CFile::Clone() const
{
    auto clone = std::make_unique<CFile>();
    // Both have one stream and so one position: reading through the clone moves the original too.
    // The clone's path stays empty.
    clone->stream = stream;
    return clone;
}

std::FILE* CFile::GetStream() const
{
    if (stream == nullptr)
        ThrowFileException(ErrorCodeOfErrno(EBADF), path);
    return stream->Get();
}

// Contents

size_t CFile::Read(void* buffer, size_t count) { return std::fread(buffer, 1, count, GetStream()); }

size_t CFile::Write(const void* buffer, size_t count)
{
    if (std::fwrite(buffer, 1, count, GetStream()) < count)
        stream->Fail(path);
    return count;
}

size_t CFile::ReadReversed(void* buffer, size_t count)
{
    const size_t read = Read(buffer, count);
    auto* bytes = static_cast<uint8_t*>(buffer);
    // Only what arrived is turned round: if 4 bytes are asked for and 1 2 3 come, the buffer
    // begins with 3 2 1.
    std::reverse(bytes, bytes + read);
    return read;
}

size_t CFile::WriteReversed(const void* buffer, size_t count)
{
    const auto* bytes = static_cast<const uint8_t*>(buffer);
    // The caller's bytes are const, so a copy is reversed.
    std::string reversed(bytes, bytes + count);
    std::reverse(reversed.begin(), reversed.end());
    return Write(reversed.data(), count);
}

void CFile::Flush()
{
    if (std::fflush(GetStream()) != 0)
        stream->Fail(path);
}

int64_t CFile::Position() const
{
    const off_t position = ftello(GetStream());
    if (position < 0)
        stream->Fail(path);
    return position;
}

int64_t CFile::Length() const
{
    const int64_t length = GetStreamFileSize(GetStream());
    if (length < 0)
        stream->Fail(path);
    return length;
}

int64_t CFile::Seek(int64_t offset, SeekOrigin origin)
{
    const int whence = origin == Begin ? SEEK_SET : origin == End ? SEEK_END : SEEK_CUR;
    if (fseeko(GetStream(), offset, whence) != 0)
        stream->Fail(path);
    return offset;
}

// Paths and what is known of them

void CFile::SetPath(const char* newPath)
{
    if (newPath != nullptr)
        path = newPath;
}

bool CFile::GetStatus(FileStatusRecord& status) const
{
    status = {};
    status.fullPath = path;
    // Without an open file the path alone is told, and that counts as success.
    if (!IsOpen())
        return true;
    if (!QueryStatus(path, status))
        return false;
    // It has to come after QueryStatus, which fills in the size found by path.
    status.size = GetStreamFileSize(stream->Get()); // counts what is not on the disk yet
    return status.size >= 0;
}

bool CFile::QueryStatus(const char* path, FileStatusRecord& status)
{
    status = {};
    const QFileInfo file(QString::fromUtf8(path));
    // The null test stands before the look at the first character. An empty path counts as a
    // missing file.
    if (path == nullptr || *path == '\0' || !file.exists())
        return false;
    const FindData found = DescribeFile(file);
    // Resource names are kept as they are, since they are no paths on the disk to be completed.
    status.fullPath = *path == ':' ? CString(path) : FullPathName(path);
    status.creationTime = TimeValue::FromQDateTime(found.creationTime);
    status.modificationTime = TimeValue::FromQDateTime(found.lastWriteTime);
    status.accessTime = TimeValue::FromQDateTime(found.lastAccessTime);
    status.size = found.size;
    status.attributes = found.attributes & ~AttributePlainFile;
    return true;
}

void CFile::DeletePath(const char* path)
{
    // The C function also removes an empty directory on POSIX systems.
    if (std::remove(path) != 0)
        ThrowFileException(GetLastErrorCode(), path);
}

void CFile::RenamePath(const char* from, const char* to)
{
    // On POSIX an existing file at the new path is replaced without asking. The exception names
    // the old path.
    if (std::rename(from, to) != 0)
        ThrowFileException(GetLastErrorCode(), from);
}

} // namespace vx

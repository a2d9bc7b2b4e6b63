#include "Framework/IO/MirrorFile.h"

#include "Framework/Core/Exception.h"
#include "Framework/Core/Paths.h"
#include "Framework/IO/FileStream.h"
#include "Framework/IO/UnfinishedFile.h"
#include "Framework/Platform/ErrorCodes.h"
#include "Framework/WinApi/Files.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <memory>
#include <vector>

namespace vx {

namespace {

/// The file that a path leads to when it is a symbolic link, which may name a file that does not exist yet.
std::filesystem::path FollowLinks(std::filesystem::path path)
{
    std::error_code error;
    for (int links = 0; links < 40 && std::filesystem::is_symlink(path, error); ++links)
        path = path.parent_path() / std::filesystem::read_symlink(path, error);
    return path;
}

/// A new file in place of an old one: nobody else can read it before it has the old one's owner and rights. Without an
/// old file it has these rights, less what the user's mask takes away.
int CreateInPlaceOf(const struct stat* old, const CString& path, mode_t rights)
{
    const int descriptor = open(path, O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, old == nullptr ? rights : 0600);
    if (descriptor >= 0 && old != nullptr) {
        // Only root gives files away; a group is kept by its members.
        const bool sameGroup =
            fchown(descriptor, old->st_uid, old->st_gid) == 0 || fchown(descriptor, geteuid(), old->st_gid) == 0;
        fchmod(descriptor, old->st_mode & (sameGroup ? 0777 : 0707));
    }
    return descriptor;
}

/// Whether another file may take the old one's place. Not every folder lets those who may write its files do so.
bool MayReplaceIn(const std::filesystem::path& folder, const struct stat& old)
{
    struct stat status;
    if (access(folder.c_str(), W_OK | X_OK) != 0 || stat(folder.c_str(), &status) != 0)
        return false;
    const uid_t user = geteuid();
    return (status.st_mode & S_ISVTX) == 0 || user == 0 || user == old.st_uid || user == status.st_uid;
}

/// Makes a rename last through a power cut.
void SyncFolder(const std::filesystem::path& folder)
{
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor >= 0) {
        fsync(descriptor);
        close(descriptor);
    }
}

/// Copies so many bytes from the beginning of one file to that of another. Returns how many it has written.
off_t CopyBytes(int from, int to, off_t count)
{
    std::vector<char> buffer(size_t(std::clamp<off_t>(count, 1, 1 << 20)));
    off_t done = 0;
    while (done < count) {
        const ssize_t got =
            pread(from, buffer.data(), size_t(std::min<off_t>(count - done, off_t(buffer.size()))), done);
        const ssize_t put = got <= 0 ? got : pwrite(to, buffer.data(), size_t(got), done);
        if (put <= 0)
            break;
        done += put;
    }
    return done;
}

/// Gives a file new contents. When the disk does not take them, the file has its old ones again. Returns whether all
/// went well; errno has the reason otherwise.
bool Overwrite(const char* path, int newContents)
{
    struct Descriptor
    {
        const int number;
        ~Descriptor() { close(number); }
    };
    const std::unique_ptr<std::FILE, decltype(&std::fclose)> oldContents(std::tmpfile(), &std::fclose);
    if (oldContents == nullptr)
        return false;
    const Descriptor file{open(path, O_RDWR | O_CLOEXEC)};
    struct stat now, wanted;
    if (file.number < 0 || fstat(file.number, &now) != 0 || fstat(newContents, &wanted) != 0 ||
        CopyBytes(file.number, fileno(oldContents.get()), now.st_size) < now.st_size)
        return false;

    int reason = wanted.st_size > now.st_size ? posix_fallocate(file.number, 0, wanted.st_size) : 0;
    off_t written = 0;
    if (reason == 0) {
        written = CopyBytes(newContents, file.number, wanted.st_size);
        if (written == wanted.st_size && ftruncate(file.number, wanted.st_size) == 0 && fsync(file.number) == 0)
            return true;
        reason = errno;
    }
    // What was not written over is still there.
    CopyBytes(fileno(oldContents.get()), file.number, std::min(written, now.st_size));
    if (ftruncate(file.number, now.st_size) == 0)
        fsync(file.number);
    errno = reason;
    return false;
}

constexpr char TemporaryPrefix[] = "MFC";

} // namespace

CMirrorFile::CMirrorFile() = default;
CMirrorFile::~CMirrorFile() { CMirrorFile::CloseQuietly(); }

bool CMirrorFile::Replace(const char* path, const void* contents, size_t size, const std::function<bool()>& isWanted,
                          uint32_t flags)
{
    CMirrorFile file;
    CFileException error;
    if (!file.Open(path, flags, &error))
        ThrowFileExceptionCause(error.cause, error.osError, error.fileName);
    file.Write(contents, size);
    if (isWanted) {
        file.Sync();
        if (!isWanted())
            return false;
    }
    file.Close();
    return true;
}

bool CMirrorFile::WritesOver(const char* path)
{
    const std::filesystem::path target = FollowLinks(FullPathName(path).ToStdString());
    struct stat old;
    return stat(target.c_str(), &old) == 0 && S_ISREG(old.st_mode) && !MayReplaceIn(target.parent_path(), old);
}

bool CMirrorFile::IsTemporaryName(const CString& name)
{
    return name.ToQString().contains(
        QRegularExpression(QStringLiteral("^%1\\d+_\\d+$").arg(QLatin1String(TemporaryPrefix))));
}

bool CMirrorFile::Open(const char* requested, uint32_t flags, CFileException* error)
{
    const CString newPath = requested;
    CloseQuietly();
    if (newPath.IsEmpty() || *newPath == ':' || (flags & (Create | KeepContents)) != Create)
        return CFile::Open(newPath, flags, error);

    const CString fullPath = FullPathName(newPath);
    const std::filesystem::path target = FollowLinks(fullPath.ToStdString());
    struct stat old;
    const bool exists = stat(target.c_str(), &old) == 0;
    // A device or pipe is written to, never replaced.
    if (exists && !S_ISREG(old.st_mode))
        return CFile::Open(newPath, flags, error);

    std::unique_ptr<UnfinishedFile> unfinished;
    std::FILE* file = nullptr;
    if (exists && !IsWritableFile(QFileInfo(QString::fromUtf8(target.c_str())))) {
        errno = EACCES;
    }
    else if (exists && !MayReplaceIn(target.parent_path(), old)) {
        file = std::tmpfile();
    }
    else {
        unfinished = std::make_unique<UnfinishedFile>(MakeTempFileName(target.parent_path().c_str(), TemporaryPrefix));
        const int descriptor =
            CreateInPlaceOf(exists ? &old : nullptr, unfinished->GetPath(), (flags & Private) != 0 ? 0600 : 0666);
        file = descriptor < 0 ? nullptr : fdopen(descriptor, "w+");
    }
    if (file == nullptr) {
        if (error != nullptr) {
            error->osError = GetLastErrorCode();
            error->cause = FileCauseOfOsError(error->osError);
            error->fileName = newPath;
        }
        return false;
    }
    stream = std::make_shared<Stream>(file);
    path = fullPath;
    temporary = std::move(unfinished);
    replacedPath = target.c_str();
    return true;
}

void CMirrorFile::ThrowEarlierFailure() const
{
    if (stream != nullptr && stream->firstError != 0)
        ThrowFileException(stream->firstError, path);
}

/// Writes all of it to the disk.
void CMirrorFile::Sync()
{
    std::FILE* file = GetStream();
    ThrowEarlierFailure();
    // An error flag stands for an earlier write that failed, even if nobody looked.
    errno = 0;
    if (std::ferror(file) != 0 || std::fflush(file) != 0 || fsync(fileno(file)) != 0)
        ThrowFileException(GetLastErrorCode(), path);
}

void CMirrorFile::Close()
{
    if (replacedPath.IsEmpty()) {
        CFile::Close();
        return;
    }
    const CString target = path;
    try {
        Sync();
        errno = 0;
        const bool saved = temporary == nullptr
                               ? Overwrite(replacedPath, fileno(GetStream()))
                               : stream->Close() && std::rename(temporary->GetPath(), replacedPath) == 0;
        if (!saved)
            ThrowFileException(GetLastErrorCode(), target);
    }
    catch (CException*) {
        CloseQuietly();
        throw;
    }
    if (temporary != nullptr)
        SyncFolder(std::filesystem::path(replacedPath.ToStdString()).parent_path());
    CloseQuietly();
}

void CMirrorFile::CloseQuietly()
{
    CFile::CloseQuietly();
    temporary.reset();
    replacedPath.Clear();
}

} // namespace vx

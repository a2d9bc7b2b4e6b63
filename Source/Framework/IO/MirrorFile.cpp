#include "Framework/IO/MirrorFile.h"

#include "Framework/Core/Exception.h"
#include "Framework/Core/Paths.h"
#include "Framework/IO/FileStream.h"
#include "Framework/Platform/ErrorCodes.h"
#include "Framework/WinApi/Files.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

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
/// old file it has the rights of any new file.
int CreateInPlaceOf(const struct stat* old, const CString& path)
{
    const int descriptor = open(path, O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, old == nullptr ? 0666 : 0600);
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

constexpr char TemporaryPrefix[] = "MFC";

} // namespace

bool CMirrorFile::Replace(const char* path, const void* contents, size_t size)
{
    try {
        CMirrorFile file;
        if (!file.Open(path, Create | ForWriting))
            return false;
        file.Write(contents, size);
        file.Close();
        return true;
    }
    catch (CException* exception) {
        exception->Discard();
        return false;
    }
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
    if (exists && (!S_ISREG(old.st_mode) || !MayReplaceIn(target.parent_path(), old)))
        return CFile::Open(newPath, flags, error);

    const CString temporary = MakeTempFileName(target.parent_path().c_str(), TemporaryPrefix);
    int descriptor = -1;
    if (exists && !IsWritableFile(QFileInfo(QString::fromUtf8(target.c_str()))))
        errno = EACCES;
    else
        descriptor = CreateInPlaceOf(exists ? &old : nullptr, temporary);
    std::FILE* file = descriptor < 0 ? nullptr : fdopen(descriptor, "w+");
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
    temporaryPath = temporary;
    replacedPath = target.c_str();
    return true;
}

void CMirrorFile::Close()
{
    if (temporaryPath.IsEmpty()) {
        CFile::Close();
        return;
    }
    std::FILE* file = GetStream();
    // An error flag stands for an earlier write that failed, even if nobody looked.
    errno = 0;
    const bool saved = std::ferror(file) == 0 && std::fflush(file) == 0 && fsync(fileno(file)) == 0 &&
                       stream->Close() && std::rename(temporaryPath, replacedPath) == 0;
    if (!saved) {
        const int32_t code = GetLastErrorCode();
        const CString target = path;
        CloseQuietly();
        ThrowFileException(code, target);
    }
    SyncFolder(std::filesystem::path(replacedPath.ToStdString()).parent_path());
    temporaryPath.Clear();
    CFile::CloseQuietly();
}

void CMirrorFile::CloseQuietly()
{
    CFile::CloseQuietly();
    if (!temporaryPath.IsEmpty())
        RemoveFile(temporaryPath);
    temporaryPath.Clear();
}

} // namespace vx

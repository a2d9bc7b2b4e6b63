/*
 * Searches folders, describes and changes files, and picks places for temporary ones, with Qt,
 * std::filesystem and POSIX calls. FindFilesFirst collects the matching names once; FindFilesNext
 * then describes one file for each call, and FindFilesClose deletes the search. DescribeFile fills
 * the results of searches and of GetFileTimes, and IsWritableFile decides what counts as read-only
 * both there and in GetFileReadOnlyState.
 */
#include "Framework/WinApi/Files.h"

#include "Framework/Platform/Log.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QStandardPaths>

#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>

namespace vx {

FindData DescribeFile(const QFileInfo& file)
{
    FindData found;
    found.attributes = file.isDir() ? AttributeFolder : AttributePlainFile;
    if (file.isHidden())
        found.attributes |= AttributeHidden;
    if (!IsWritableFile(file))
        found.attributes |= AttributeReadOnly;
    // This is when the file's metadata last changed, so a change of permissions moves it too.
    found.creationTime = file.metadataChangeTime().toUTC();
    found.lastAccessTime = file.lastRead().toUTC();
    found.lastWriteTime = file.lastModified().toUTC();
    found.size = file.size();
    found.name = file.fileName();
    return found;
}

// Searching a folder

struct FileSearch
{
    QString folder; // ends in "/"
    QStringList names;
    int next = 0;
};

FileSearch* FindFilesFirst(const char* pattern, FindData* found)
{
    const QString path = QString::fromUtf8(pattern);
    const int separator = path.lastIndexOf(QLatin1Char('/'));
    if (separator < 0)
        return nullptr;

    auto search = std::make_unique<FileSearch>();
    // "/a/b*.wav" is split into the folder "/a/" and the name pattern "b*.wav"; the kept "/" lets
    // FindFilesNext simply append a name.
    search->folder = path.left(separator + 1);
    const QByteArray namePattern = path.mid(separator + 1).toUtf8();
    for (const QString& name : QDir(search->folder).entryList()) {
        if (MatchFileNamePattern(name.toUtf8().constData(), namePattern.constData()))
            search->names.append(name);
    }
    // The caller owns the search only if a first file was found. Otherwise it is deleted here, and
    // there is nothing to close.
    return FindFilesNext(search.get(), found) ? search.release() : nullptr;
}

bool FindFilesNext(FileSearch* search, FindData* found)
{
    if (search == nullptr || found == nullptr)
        return false;
    while (search->next < search->names.size()) {
        // The index moves on before the file is tested, so a vanished file is skipped and not
        // tried again.
        const QFileInfo file(search->folder + search->names[search->next++]);
        if (file.exists()) { // else it has vanished since the search began
            *found = DescribeFile(file);
            return true;
        }
    }
    return false;
}

bool FindFilesClose(FileSearch* search)
{
    delete search;
    return search != nullptr;
}

bool MatchFileNamePattern(const char* name, const char* pattern)
{
    // In UTF-32 a "?" takes a whole code point; in UTF-8 it would take only one byte of an "ä".
    const std::u32string text = QString::fromUtf8(name).toStdU32String();
    std::u32string wanted = QString::fromUtf8(pattern).toStdU32String();
    if (text == U"." || text == U"..")
        return false;
    // Taken literally, "*.*" would miss names without a dot, such as "README".
    if (wanted == U"*.*")
        return true;

    // Where the last "*" stood and how much of the name it has taken: a mismatch lets it take one character more.
    size_t at = 0, in = 0, star = std::u32string::npos, taken = 0;
    // With the name "aab" and the pattern "*ab", the star first takes nothing and "a" matches, but
    // then "b" meets the second "a". The star now takes one character, matching resumes at the
    // second "a", and "ab" fits. Only the last star is ever retried.
    while (at < text.size()) {
        if (in < wanted.size() && wanted[in] == U'*') {
            star = in++;
            taken = at;
        }
        else if (in < wanted.size() && (wanted[in] == U'?' || wanted[in] == text[at])) {
            ++in;
            ++at;
        }
        else if (star != std::u32string::npos) {
            in = star + 1;
            at = ++taken;
        }
        else {
            return false;
        }
    }
    // The name is used up, so the rest of the pattern may hold nothing but stars: "a**" matches
    // "a", "a?" does not.
    return wanted.find_first_not_of(U'*', in) == std::u32string::npos;
}

// Single files and folders

bool CreateFolder(const char* path)
{
    if (path == nullptr)
        return false;
    std::error_code error;
    return std::filesystem::create_directory(path, error);
}

void CreateFolderPath(const char* path)
{
    std::error_code ignored;
    if (path != nullptr)
        std::filesystem::create_directories(path, ignored);
}

bool RemoveFile(const char* path)
{
    if (path == nullptr)
        return false;
    std::error_code error;
    // A missing file gives false without an error and is not logged. An empty folder is removed as
    // well.
    const bool removed = std::filesystem::remove(path, error);
    if (error)
        VX_LOG(Warning) << "cannot remove " << path << ": " << error.message();
    return removed;
}

bool IsWritableFile(const QFileInfo& file)
{
    constexpr QFile::Permissions AnyWrite = QFile::WriteOwner | QFile::WriteGroup | QFile::WriteOther;
    return file.isWritable() && (file.permissions() & AnyWrite) != 0;
}

int32_t GetFileReadOnlyState(const char* path)
{
    const QFileInfo file(QString::fromUtf8(path));
    if (!file.exists() || !file.isReadable())
        return -1;
    return IsWritableFile(file) ? 0 : 1;
}

bool GetFileTimes(const char* path, QDateTime* creation, QDateTime* lastAccess, QDateTime* lastWrite)
{
    const QFileInfo file(QString::fromUtf8(path));
    if (!file.exists())
        return false;
    const FindData found = DescribeFile(file);
    if (creation != nullptr)
        *creation = found.creationTime;
    if (lastAccess != nullptr)
        *lastAccess = found.lastAccessTime;
    if (lastWrite != nullptr)
        *lastWrite = found.lastWriteTime;
    return true;
}

int64_t GetStreamFileSize(std::FILE* stream)
{
    if (stream == nullptr)
        return -1;
    // The position is kept so that it can be restored after the jump to the end. A stream that
    // cannot seek, such as a pipe, gives -1.
    const off_t position = ftello(stream);
    if (position < 0 || fseeko(stream, 0, SEEK_END) != 0)
        return -1;
    const off_t size = ftello(stream);
    return fseeko(stream, position, SEEK_SET) == 0 ? size : -1;
}

// The program's own places

CString GetModulePath()
{
    // Qt knows the path only while there is an application object.
    return QCoreApplication::instance() != nullptr ? QCoreApplication::applicationFilePath()
                                                   : QFileInfo(QStringLiteral("/proc/self/exe")).canonicalFilePath();
}

CString GetAppTempFolder()
{
    const QString place = QStandardPaths::writableLocation(QStandardPaths::TempLocation);
    // The user id in the name gives each user of a shared temporary place a separate folder.
    const CString folder =
        QStringLiteral("%1/%2-%3").arg(place, QCoreApplication::applicationName(), QString::number(geteuid()));

    struct stat status;
    // mkdir comes first because testing beforehand would leave a gap in which someone else could
    // make the folder. What is already there must be a real folder of this user; lstat does not
    // follow a link, so a link is refused. Other permissions are then set to 0700.
    const bool usable = (mkdir(folder, 0700) == 0 || errno == EEXIST) && lstat(folder, &status) == 0 &&
                        S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
                        ((status.st_mode & 0777) == 0700 || chmod(folder, 0700) == 0);
    if (usable)
        return folder;
    VX_LOG(Warning) << "no folder for temporary files: " << folder << " is not this user's own";
    return CString();
}

CString MakeTempFileName(const char* folder, const char* prefix)
{
    // Shared by all threads, so calls running at the same time get different numbers. Only a name
    // is chosen here; creating the file is up to the caller.
    static std::atomic<uint32_t> counter{0};
    QString path;
    do {
        // All at once: a folder may be called "%2C".
        path = QStringLiteral("%1/%2%3_%4")
                   .arg(QString::fromUtf8(folder), QString::fromUtf8(prefix), QString::number(++counter),
                        QString::number(QRandomGenerator::system()->generate()));
    } while (QFileInfo::exists(path));
    return path;
}

} // namespace vx

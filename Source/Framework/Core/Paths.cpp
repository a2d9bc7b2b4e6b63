/*
 * Splits paths at their last slash and dot, compares them in absolute form, and makes file names
 * from titles. Both comparisons build on FullPathName, while the splitting functions work on the
 * text alone and never ask the disk.
 */
#include "Framework/Core/Paths.h"

#include <QRegularExpression>

#include <algorithm>
#include <cstring>
#include <filesystem>

namespace vx {

namespace {

const char* FileNameOf(const char* path)
{
    const char* slash = std::strrchr(path, '/');
    return slash != nullptr ? slash + 1 : path;
}

} // namespace

CString FullPathName(const char* path)
{
    if (path == nullptr || *path == 0)
        return {};
    std::error_code error;
    std::filesystem::path full = std::filesystem::absolute(path, error);
    // What lies above a symbolic link is above the folder it leads to: only the disk can tell.
    if (!error && std::find(full.begin(), full.end(), "..") != full.end())
        full = std::filesystem::weakly_canonical(full, error);
    return error ? CString() : CString(full.lexically_normal().string());
}

bool SamePath(const char* first, const char* second)
{
    const CString path = FullPathName(first);
    // A path that cannot be resolved comes back empty; without this test two such paths would
    // count as the same.
    return !path.IsEmpty() && path == FullPathName(second);
}

bool SameFile(const char* first, const char* second)
{
    std::error_code error;
    // With the error argument a failed comparison gives false instead of throwing.
    return SamePath(first, second) ||
           std::filesystem::equivalent(FullPathName(first).ToStdString(), FullPathName(second).ToStdString(), error);
}

CString PathDirectoryPart(const char* path, bool keepSlash)
{
    const char* slash = std::strrchr(path, '/');
    // For "/a/b.txt" the length is 2, or 3 with the slash kept.
    return slash != nullptr ? CString(path, static_cast<int>(slash - path) + keepSlash) : CString();
}

CString PathFileNamePart(const char* path) { return FileNameOf(path); }

CString BaseNameOf(const char* path)
{
    const char* name = FileNameOf(path);
    // "a.tar.gz" gives "a" here, whereas FileTitleOf gives "a.tar".
    return {name, static_cast<int>(std::strcspn(name, "."))};
}

CString FileTitleOf(const char* path)
{
    const char* name = FileNameOf(path);
    const char* extension = FileExtensionOf(path);
    // The subtraction is valid only while the extension points into the same text as the name,
    // which an empty one does not.
    return *extension != 0 ? CString(name, static_cast<int>(extension - name)) : CString(name);
}

CString FileNameForTitle(const CString& title)
{
    QString name = title.ToQString();
    name.replace(QRegularExpression(QStringLiteral(R"([/\\|])")), QStringLiteral("-"));
    name.remove(QRegularExpression(QStringLiteral(R"([:*?"<>]|\p{Cc})")));
    constexpr int LongestName = 200; // in bytes; file systems take 255 with the extension and what stands before it
    // A character outside the basic plane takes two units, and both must go together.
    while (name.toUtf8().size() > LongestName)
        name.chop(name.at(name.size() - 1).isLowSurrogate() ? 2 : 1);
    // Runs after the shortening, which can leave a space or dot at the end.
    name.remove(QRegularExpression(QStringLiteral(R"([ .]+$)")));
    return CString(name.simplified());
}

const char* FileExtensionOf(const char* path)
{
    // Searching only the file name keeps a dot in a folder, as in "a.b/c", from counting.
    const char* dot = std::strrchr(FileNameOf(path), '.');
    return dot != nullptr ? dot : "";
}

} // namespace vx

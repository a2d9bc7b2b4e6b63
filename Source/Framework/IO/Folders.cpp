/*
 * Builds paths from folders that Qt, the program's own location or its temporary folder supply,
 * and lists the files in a folder. The listing goes depth first, with one result list and one set
 * of searched folders handed down through the recursion.
 */
#include "Framework/IO/Folders.h"

#include "Framework/Core/Paths.h"
#include "Framework/IO/FileFind.h"
#include "Framework/WinApi/Files.h"

#include <QFileInfo>
#include <QSet>
#include <QStandardPaths>

namespace vx {

namespace {

CString PathInLocation(QStandardPaths::StandardLocation location, const CString& name)
{
    // Qt lists the writable location first if it can determine one; value(0) gives an empty text
    // when the list is empty.
    const CString folder = QStandardPaths::standardLocations(location).value(0);
    return name.IsEmpty() ? folder : folder + "/" + name;
}

void CollectFiles(const CString& folder, bool recursive, QSet<QString>& searched, std::vector<CString>& files)
{
    // Links are resolved here, so a link back to a folder above is recognised and cannot make the
    // recursion endless.
    const QString place = QFileInfo(folder.ToQString()).canonicalFilePath();
    if (searched.contains(place))
        return;
    searched.insert(place);
    CFileFind find;
    for (bool more = find.StartSearch(folder + "/*.*"); more;) {
        // Asked before the match is used, as the answer concerns the one after it: a single file
        // gives false and is still added.
        more = find.NextMatch();
        if (!find.IsFolder())
            files.push_back(find.MatchPath());
        else if (recursive)
            CollectFiles(find.MatchPath(), recursive, searched, files);
    }
}

} // namespace

CString AppDataFilePath(const CString& name) { return PathInLocation(QStandardPaths::AppDataLocation, name); }
// No slash is added, so the directory part has to end with one.
CString AppFolderFilePath(const CString& name) { return PathDirectoryPart(GetModulePath(), true) + name; }
CString ResourcesFolderPath() { return AppFolderFilePath("resources"); }

CString StandardFolderFilePath(const CString& name, StandardFolder kind)
{
    switch (kind) {
    case StandardFolder::Pictures:
        return PathInLocation(QStandardPaths::PicturesLocation, name);
    case StandardFolder::Music:
        return PathInLocation(QStandardPaths::MusicLocation, name);
    case StandardFolder::Home:
        return PathInLocation(QStandardPaths::HomeLocation, name);
    default:
        return PathInLocation(QStandardPaths::DocumentsLocation, name);
    }
}

CString MakeTempFilePath(const CString& extension)
{
    const CString folder = GetAppTempFolder();
    return folder.IsEmpty() ? folder : MakeTempFileName(folder, extension) + "." + extension;
}

std::vector<CString> CollectFolderFiles(const CString& folder, bool recursive)
{
    std::vector<CString> files;
    QSet<QString> searched;
    CollectFiles(folder, recursive, searched, files);
    return files;
}

} // namespace vx

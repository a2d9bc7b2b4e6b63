#pragma once

#include "Framework/Core/String.h"

#include <vector>

namespace vx {

// Paths of the program's and the user's folders. With a name: of that file or folder inside.

CString AppDataFilePath(const CString& name = {});   ///< what the program keeps for the user
CString AppFolderFilePath(const CString& name = {}); ///< beside the program itself
CString ResourcesFolderPath();                       ///< data that comes with the program

enum class StandardFolder
{
    Documents,
    Pictures,
    Music,
    Home
};
CString StandardFolderFilePath(const CString& name, StandardFolder kind);

/// A file with this extension (without its dot) that does not exist yet, in the program's folder for temporary files.
/// Empty when there is no such folder.
CString MakeTempFilePath(const CString& extension);

/// The paths of all files in the folder, and in the folders below it when asked. Links to folders are followed, but no
/// folder is searched twice.
std::vector<CString> CollectFolderFiles(const CString& folder, bool recursive);

} // namespace vx

#pragma once

#include "Framework/Core/String.h"

namespace vx {

/// The absolute form of a path; a relative one begins at the current folder. Empty when there is none.
CString FullPathName(const char* path);

/// Whether both are the same path, letter by letter: "A.enf" and "a.enf" are two files. An empty path is no file's.
bool SamePath(const char* first, const char* second);

/// Whether both lead to the same file or folder, also through linked folders. What does not exist is known by its path.
bool SameFile(const char* first, const char* second);

/// The folder of a path, up to its last "/"; empty when there is none.
CString PathDirectoryPart(const char* path, bool keepSlash = false);

/// What follows the last "/": the file name.
CString PathFileNamePart(const char* path);

/// The file name up to its first dot.
CString BaseNameOf(const char* path);

/// The file name without its folder and extension.
CString FileTitleOf(const char* path);

/// A title as the name of a file that any disk takes: a USB stick refuses some signs.
CString FileNameForTitle(const CString& title);

/// The extension with its dot, within the given text: what follows the file name's last dot. "" when it has none.
const char* FileExtensionOf(const char* path);

} // namespace vx

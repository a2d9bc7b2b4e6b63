#pragma once

#include "Framework/Core/String.h"

namespace vx {

/// A file that is only there while the program works on it, or a folder with such files. It goes with the object. A
/// program that is killed leaves it behind; a note in the user's data folder tells the next start, which removes it.
class UnfinishedFile
{
public:
    explicit UnfinishedFile(const CString& path); ///< It need not exist yet.
    ~UnfinishedFile();
    UnfinishedFile(const UnfinishedFile&) = delete;
    UnfinishedFile& operator=(const UnfinishedFile&) = delete;

    const CString& GetPath() const { return path; }

    /// Removes those of programs that have ended. It also makes the folder for the notes, without which there are none:
    /// tools leave the user's folders alone.
    static void ClearLeftOvers();

private:
    const CString path;
    const CString note;
    int lock = -1; ///< On the note: it dies with the process.
};

} // namespace vx

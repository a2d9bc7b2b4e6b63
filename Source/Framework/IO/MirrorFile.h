#pragma once

#include "Framework/IO/File.h"

namespace vx {

/// The file that documents are saved through. A file that it creates is written beside the target and takes the
/// target's place in one step when Close finds everything safely on the disk; until then, and after any failure, the
/// old file is there as it was. The new file has the old one's rights, and a symbolic link stays a link. In a folder
/// that takes no other file in its place, the old one is overwritten.
/// Destroying the object without closing it gives the new file up.
class CMirrorFile : public CFile
{
    VX_CLASS(CMirrorFile, CFile)

public:
    CMirrorFile() = default;
    ~CMirrorFile() override { CMirrorFile::CloseQuietly(); }

    /// A read-only target cannot be opened for creating.
    bool Open(const char* path, uint32_t flags, CFileException* error = nullptr) override;
    void Close() override;
    void CloseQuietly() override;

    /// Makes a file of these bytes, in place of the one that may be there. Returns false when that fails.
    static bool Replace(const char* path, const void* contents, size_t size);

    static bool IsTemporaryName(const CString& name); ///< Whether it is one that files have while they are written.

private:
    CString temporaryPath; ///< empty when the target itself is open
    CString replacedPath;  ///< the target, behind all links
};

} // namespace vx

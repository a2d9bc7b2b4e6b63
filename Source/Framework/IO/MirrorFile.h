#pragma once

#include "Framework/IO/File.h"

#include <functional>

namespace vx {

class UnfinishedFile;

/// The file that documents are saved through. A file that it creates is written beside the target and takes the
/// target's place in one step when Close finds everything safely on the disk; until then, and after any failure, the
/// old file is there as it was. The new file has the old one's rights, and a symbolic link stays a link. In a folder
/// that takes no other file in its place, Close writes over the old one, which gets its contents back if that fails.
/// Destroying the object without closing it gives the new file up.
class CMirrorFile : public CFile
{
    VX_CLASS(CMirrorFile, CFile)

public:
    CMirrorFile();
    ~CMirrorFile() override;

    /// A read-only target cannot be opened for creating.
    bool Open(const char* path, uint32_t flags, CFileException* error = nullptr) override;
    void Close() override;
    void CloseQuietly() override;

    /// Throws again what has been thrown first. Libraries that write through the file only tell that they failed.
    void ThrowEarlierFailure() const;

    /// Makes a file of these bytes, in place of the one that may be there, or throws a CFileException. When all is on
    /// the disk, which may have taken long, it asks whether the new file is still wanted, and returns the answer.
    static bool Replace(const char* path, const void* contents, size_t size,
                        const std::function<bool()>& isWanted = nullptr, uint32_t flags = Create);

    /// Whether the file that is there would be written over. A program that is killed meanwhile leaves neither the old
    /// contents nor the new ones.
    static bool WritesOver(const char* path);

    static bool IsTemporaryName(const CString& name); ///< Whether it is one that files have while they are written.

private:
    void Sync();

    CString replacedPath;                      ///< the target, behind all links; empty when it is open itself
    std::unique_ptr<UnfinishedFile> temporary; ///< null when the new contents wait in a file without a name
};

} // namespace vx

#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

namespace vx {

/// A name in the autosave folder that this program holds. No other program writes, offers or deletes the file for as
/// long as the object lives; the claim dies with the process. The file itself need not exist, and outlives the object.
class AutosaveFile
{
public:
    ~AutosaveFile();
    AutosaveFile(const AutosaveFile&) = delete;
    AutosaveFile& operator=(const AutosaveFile&) = delete;

    static std::unique_ptr<AutosaveFile> ClaimNextNumber(); ///< Null when all numbers are taken.
    /// The files that nobody holds, by name: those of programs that have ended abnormally.
    static std::vector<std::unique_ptr<AutosaveFile>> ClaimLeftOverFiles();
    static bool AnyExists(); ///< whoever holds it

    const CString& GetPath() const { return path; }
    void Write(const std::vector<uint8_t>& contents) const; ///< Throws a CFileException.
    void Remove() const;
    /// Into the folder "Damaged" below, where it is kept but not offered again. Returns its path there.
    CString MoveAside() const;

private:
    AutosaveFile(CString filePath, int lockFile) : path(std::move(filePath)), lock(lockFile) {}
    static std::unique_ptr<AutosaveFile> Claim(const CString& name);

    CString path;
    int lock; ///< A file descriptor, or -1.
};

/// What changes the files of open documents runs on a thread of its own, since disks can take long: one task after the
/// other, in the order in which they came.
void RunOnAutosaveThread(std::function<void()> task);
void WaitForAutosaves();

/// With a "/" at its end, and created; nobody else can look into it. It lies in the folder that TEMP names if only the
/// user can write there, otherwise in the program's data folder.
CString AutosaveFolder();

} // namespace vx

#pragma once

#include "Framework/Core/Object.h"
#include "Framework/Core/String.h"

#include <cstdint>

namespace vx {

/// A failure on its way to whoever can report it. Made by the functions below and thrown as a pointer; whoever catches
/// it and does not throw it on calls Discard:
///
///     catch (CException* exception) {
///         ...
///         exception->Discard();
///     }
class CException : public CObject
{
    VX_CLASS(CException, CObject)
public:
    /// For the user: what went wrong. False, and an empty text, when there is nothing to say. The help context is
    /// the number of the text.
    virtual bool ErrorText(CString& text, uint32_t* helpContext = nullptr) const;

    /// Deletes the exception, unless it was not made for throwing.
    void Discard();

    bool autoDelete = true; ///< false for one that lives on the stack or in another object

protected:
    CException() = default;
};

enum class FileCause : int32_t
{
    None,
    Generic,
    FileNotFound,
    BadPath,
    TooManyOpenFiles,
    AccessDenied,
    InvalidFile,
    Unknown,
    DirectoryFull,
    BadSeek,
    HardwareError,
    SharingViolation,
    LockViolation,
    DiskFull,
    EndOfFile
};

/// The cause that belongs to an error code of GetLastErrorCode.
FileCause FileCauseOfOsError(int32_t osError);

class CFileException : public CException
{
    VX_CLASS(CFileException, CException)
public:
    bool ErrorText(CString& text, uint32_t* helpContext = nullptr) const override;

    FileCause cause = FileCause::None;
    int32_t osError = -1; ///< -1 when the system reported none
    CString fileName;
};

enum class ArchiveCause : int32_t
{
    WriteWhileLoading = 2,
    EndOfFile,
    ReadWhileStoring,
    BadIndex,
    BadClass
};

class CArchiveException : public CException
{
    VX_CLASS(CArchiveException, CException)
public:
    bool ErrorText(CString& text, uint32_t* helpContext = nullptr) const override;

    ArchiveCause cause = ArchiveCause::EndOfFile;
    CString fileName;
};

/// Ends an operation that has already told the user why: nobody reports it again.
class CUserException : public CException
{
    VX_CLASS(CUserException, CException)
};

[[noreturn]] void ThrowFileExceptionCause(FileCause cause, int32_t osError, const char* fileName);

/// For a call that has failed: the cause follows from the error code.
[[noreturn]] void ThrowFileException(int32_t osError, const char* fileName);
[[noreturn]] void ThrowArchiveException(ArchiveCause cause, const char* fileName = nullptr);
[[noreturn]] void ThrowUserException();

} // namespace vx

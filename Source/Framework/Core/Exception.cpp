/*
 * Turns failures into thrown exceptions and exceptions into texts for the user. A throw function
 * allocates the exception, fills in its cause and file name and throws the pointer; system error
 * codes are first mapped to a cause by a table. Whoever catches it can ask ErrorText, which finds
 * the string table entry from the cause, and ends with Discard, which frees the object.
 */
#include "Framework/Core/Exception.h"

#include "Framework/Core/StringTable.h"
#include "Resources/ResourceTables.h"

#include <algorithm>
#include <initializer_list>

namespace vx {

namespace {

// Texts stand in the string table by their cause, from here on
constexpr TextId FileTexts = 61856;
constexpr TextId ArchiveTexts = 61872;
constexpr TextId UnnamedFileText = 61446;

// Adds nothing of its own about the failure: the caller has already computed the text number,
// which also serves as the help context.
bool TextOfCause(CString& text, uint32_t id, const CString& fileName, uint32_t* helpContext)
{
    if (helpContext != nullptr)
        *helpContext = id;
    // The text has a place for a file name, so an exception without one gets a substitute from the
    // string table.
    text = FormatStringById1(id, fileName.IsEmpty() ? StringTableText(UnnamedFileText) : fileName);
    return true;
}

struct ErrorsOfCause
{
    FileCause cause;
    std::initializer_list<int32_t> osErrors;
};

// The first row that holds a code decides. Code 32 gives SharingViolation; a code in no row
// becomes Generic.
constexpr ErrorsOfCause FileCauses[] = {
    {FileCause::None, {0}},
    {FileCause::FileNotFound, {2, 6, 18, 107}},
    {FileCause::BadPath, {3, 15, 17, 34, 52, 53, 55, 67, 70, 85, 111, 123, 124, 125, 144, 154, 161, 206, 208, 267}},
    {FileCause::TooManyOpenFiles, {4, 36, 68, 113}},
    {FileCause::AccessDenied, {5, 12, 19, 29, 54, 58, 64, 65, 71, 80, 82, 86, 170, 183, 999}},
    {FileCause::InvalidFile, {11, 26, 60, 66, 114, 182, 191, 193}},
    {FileCause::Unknown, {16, 145}},
    {FileCause::DirectoryFull, {62}},
    {FileCause::BadSeek, {24, 25, 27, 30, 131, 132}},
    {FileCause::HardwareError, {20, 21, 22, 23, 57, 59, 88, 117, 995, 996, 997}},
    {FileCause::SharingViolation, {32}},
    {FileCause::LockViolation, {33, 108, 167}},
    {FileCause::DiskFull, {39, 112}},
    {FileCause::EndOfFile, {38}},
};

} // namespace

bool CException::ErrorText(CString& text, uint32_t* helpContext) const
{
    if (helpContext != nullptr)
        *helpContext = 0;
    text.Clear();
    return false;
}

void CException::Discard()
{
    // After this the pointer may be dangling, so it must be the catcher's last use of it.
    if (autoDelete)
        delete this;
}

bool CFileException::ErrorText(CString& text, uint32_t* helpContext) const
{
    // The enumerators serve as offsets, so their order must match the string table: FileNotFound
    // is 2 and gives text 61858.
    return TextOfCause(text, FileTexts + static_cast<uint32_t>(cause), fileName, helpContext);
}

bool CArchiveException::ErrorText(CString& text, uint32_t* helpContext) const
{
    return TextOfCause(text, ArchiveTexts + static_cast<uint32_t>(cause), fileName, helpContext);
}

FileCause FileCauseOfOsError(int32_t osError)
{
    for (const auto& [cause, osErrors] : FileCauses) {
        if (std::find(osErrors.begin(), osErrors.end(), osError) != osErrors.end())
            return cause;
    }
    return FileCause::Generic;
}

void ThrowFileExceptionCause(FileCause cause, int32_t osError, const char* fileName)
{
    auto* exception = new CFileException;
    exception->cause = cause;
    exception->osError = osError;
    exception->fileName = fileName;
    throw exception;
}

void ThrowFileException(int32_t osError, const char* fileName)
{
    // A call that fails without an error code has failed all the same.
    ThrowFileExceptionCause(osError != 0 ? FileCauseOfOsError(osError) : FileCause::Generic, osError, fileName);
}

void ThrowArchiveException(ArchiveCause cause, const char* fileName)
{
    auto* exception = new CArchiveException;
    exception->cause = cause;
    exception->fileName = fileName;
    throw exception;
}

void ThrowUserException() { throw new CUserException; }

} // namespace vx

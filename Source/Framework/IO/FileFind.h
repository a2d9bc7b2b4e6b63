#pragma once

#include "Framework/Core/Object.h"
#include "Framework/Core/TimeValue.h"
#include "Framework/WinApi/Files.h"

#include <memory>

namespace vx {

/// Walks through the files and folders that match a pattern:
///
///     CFileFind find;
///     bool more = find.StartSearch("/home/ann/scores/*.enf");
///     while (more) {
///         more = find.NextMatch();
///         ... find.MatchPath() ...
///     }
class CFileFind : public CObject
{
    VX_CLASS(CFileFind, CObject)

public:
    /// Whether anything matches. The pattern begins with a folder; its last part is one of FindFilesFirst.
    bool StartSearch(const char* pattern);
    /// Goes to the next match, after StartSearch to the first; false when it is the last.
    bool NextMatch();

    const CString& SearchFolder() const { return folder; }

    // The current match: empty texts, 0 and false before the first one
    const CString& MatchName() const { return current.name; }
    CString MatchPath() const;
    CString MatchUrl() const; ///< as an address that begins with "file://"
    bool HasAttributes(uint32_t mask) const { return (current.attributes & mask) != 0; }
    bool IsFolder() const { return HasAttributes(AttributeFolder); }
    bool IsDotEntry() const;
    TimeValue CreationTime() const { return TimeOf(current.creationTime); }
    TimeValue LastAccessTime() const { return TimeOf(current.lastAccessTime); }
    TimeValue LastWriteTime() const { return TimeOf(current.lastWriteTime); }

private:
    static TimeValue TimeOf(const QDateTime& time);

    struct EndSearch
    {
        void operator()(FileSearch* search) const { FindFilesClose(search); }
    };
    std::unique_ptr<FileSearch, EndSearch> search;
    CString folder;
    FindData current;
    FindData next;
};

} // namespace vx

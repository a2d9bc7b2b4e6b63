#pragma once

#include "Framework/Core/String.h"

#include <QDateTime>

#include <cstdint>
#include <cstdio>

class QFileInfo;

namespace vx {

// All paths are UTF-8 with "/" between folders.

enum FileAttributes : uint32_t
{
    AttributeReadOnly = 0x01,
    AttributeHidden = 0x02,
    AttributeFolder = 0x10,
    AttributePlainFile = 0x80,
};

/// What a search tells of one file or folder. Times are in universal time.
struct FindData
{
    uint32_t attributes = 0;
    QDateTime creationTime;
    QDateTime lastAccessTime;
    QDateTime lastWriteTime;
    int64_t size = 0;
    CString name; ///< without its folder
};

FindData DescribeFile(const QFileInfo& file);

// Searching a folder. The last part of the pattern may hold "?" for any one character and "*" for any number of them;
// "*.*" means every name. Names come in alphabetical order, without hidden ones. A search that found something is
// ended by FindFilesClose.
struct FileSearch;
FileSearch* FindFilesFirst(const char* pattern, FindData* found); ///< null when nothing matches
bool FindFilesNext(FileSearch* search, FindData* found);          ///< false at the end
bool FindFilesClose(FileSearch* search);
bool MatchFileNamePattern(const char* name, const char* pattern); ///< "." and ".." never match

// Single files and folders
bool CreateFolder(const char* path); ///< one level; true when it was made, false when it was there or cannot be made
void CreateFolderPath(const char* path);    ///< every level that is missing
bool RemoveFile(const char* path);          ///< true when a file was removed; a failure is logged
bool IsWritableFile(const QFileInfo& file); ///< a file that all are forbidden to write is not writable for root either
int32_t GetFileReadOnlyState(const char* path); ///< 1 read-only, 0 writable, -1 missing or unreadable
bool GetFileTimes(const char* path, QDateTime* creation, QDateTime* lastAccess, QDateTime* lastWrite);
int64_t GetStreamFileSize(std::FILE* stream); ///< -1 when it cannot be told; the stream stays where it is

// The program's own places
CString GetModulePath(); ///< the running program's file

/// The user's own folder for temporary files of this program, made when missing: nobody else can look into it or
/// put files there. Empty when there is no such folder.
CString GetAppTempFolder();

/// A path in the folder that does not exist yet: the prefix, a running number, "_" and a number nobody can guess.
CString MakeTempFileName(const char* folder, const char* prefix);

} // namespace vx

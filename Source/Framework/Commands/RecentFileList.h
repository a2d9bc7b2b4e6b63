#pragma once

#include "Framework/Core/String.h"

#include <cstddef>
#include <vector>

class QAction;

namespace vx {

class CCmdUI;

/// The files opened or saved last, newest first. Each change goes into the settings profile at once, for the next run.
/// They are shown in the menu that holds the first recent-file command.
class CRecentFileList
{
public:
    explicit CRecentFileList(int size); ///< reads the list

    CString GetPath(int index) const;  ///< empty when there is none
    void Add(const CString& path);     ///< throws CFileException for a path that no file can have
    void AddLast(const CString& path); ///< pushes no other out: a full list stays as it is
    void Remove(const CString& path);

    /// Brings the menu up to date; called as the update handler of the first recent-file command. Touches only what has
    /// changed.
    void UpdateMenu(CCmdUI* ui);

private:
    void TakeOut(const CString& path);
    void WriteList() const;

    size_t size;
    std::vector<CString> paths;
    QString emptyText; ///< of the first item while there are no files
    QString firstText; ///< what this list has given the first item
};

} // namespace vx

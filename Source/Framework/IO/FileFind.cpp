/*
 * Stays one match ahead: StartSearch fetches the first into next, then NextMatch moves it to
 * current and looks for its successor, so its answer can tell whether more follow.
 */
#include "Framework/IO/FileFind.h"

#include <QUrl>

namespace vx {

bool CFileFind::StartSearch(const char* pattern)
{
    current = {};
    search.reset(FindFilesFirst(pattern, &next));
    if (search == nullptr)
        return false;
    folder = pattern;
    folder = folder.Left(folder.FindLast('/'));
    return true;
}

bool CFileFind::NextMatch()
{
    if (search == nullptr)
        return false;
    current = next;
    // With no successor the search ends here, but current stays readable.
    if (!FindFilesNext(search.get(), &next))
        search.reset();
    return search != nullptr;
}

CString CFileFind::MatchPath() const { return folder + "/" + current.name; }

CString CFileFind::MatchUrl() const
{
    return QUrl::fromLocalFile(MatchPath().ToQString()).toString(QUrl::FullyEncoded);
}

bool CFileFind::IsDotEntry() const { return IsFolder() && (current.name == "." || current.name == ".."); }

TimeValue CFileFind::TimeOf(const QDateTime& time)
{
    return time.isValid() ? TimeValue::FromQDateTime(time) : TimeValue();
}

} // namespace vx

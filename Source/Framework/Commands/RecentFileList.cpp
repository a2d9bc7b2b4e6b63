/*
 * Keeps a bounded list of paths, backed by numbered keys in the profile, and mirrors it into
 * consecutive menu commands. The constructor reads the profile; Add, AddLast and Remove work on
 * the list in memory and then rewrite the whole section. UpdateMenu works from the list alone and
 * leaves the profile untouched.
 */
#include "Framework/Commands/RecentFileList.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/IO/MacPreferences.h"
#include "Framework/Threads/WinApp.h"

#include <QMenu>

#include <algorithm>

namespace vx {

namespace {

constexpr char Section[] = "Recent File List";

CString KeyOf(size_t index)
{
    CString key;
    // Keys count from 1: index 0 is File1.
    key.Format("File%d", static_cast<int>(index + 1));
    return key;
}

/// The number is also the key that opens the file from the menu.
QString MenuTextOf(size_t index, const CString& path)
{
    // Index 0 with /A&B becomes "&1 /A&&B", where the doubled ampersand shows as one. The path
    // goes in last, so a %1 inside it stays as it is.
    return QStringLiteral("&%1 %2").arg(index + 1).arg(path.ToQString().replace(QLatin1Char('&'), QLatin1String("&&")));
}

/// Puts the action behind the other one, or takes it out of the menu.
void ShowInMenu(QMenu* menu, QAction* action, QAction* behind, bool shown)
{
    const QList<QAction*> items = menu->actions();
    // If behind is not in the menu, indexOf gives -1 and the place is 0. Past the end value gives
    // null, and insertAction appends.
    const int place = items.indexOf(behind) + 1;
    if (shown && items.value(place) != action)
        menu->insertAction(items.value(place), action);
    else if (!shown && items.contains(action))
        menu->removeAction(action);
}

} // namespace

CRecentFileList::CRecentFileList(int size) : size(size)
{
    // Empty entries are skipped, so a gap in the numbering closes up.
    for (int i = 0; i < size; ++i)
        if (const CString path = GetApplication()->ReadProfileString(Section, KeyOf(i)); !path.IsEmpty())
            paths.push_back(path);
}

void CRecentFileList::WriteList() const
{
    const ProfileBatch batch;
    // A list that has become shorter would otherwise leave its old last keys behind.
    GetApplication()->DeleteProfileSection(Section);
    for (size_t i = 0; i < paths.size(); ++i)
        GetApplication()->WriteProfileString(Section, KeyOf(i), paths[i]);
}

CString CRecentFileList::GetPath(int index) const
{
    return index >= 0 && index < static_cast<int>(paths.size()) ? paths[index] : CString();
}

void CRecentFileList::Add(const CString& path)
{
    const CString fullPath = FullPathName(path);
    if (fullPath.IsEmpty())
        ThrowFileExceptionCause(FileCause::BadPath, -1, path);
    // With size 3 and the list A B C, adding C gives C A B, and adding D gives D A B.
    TakeOut(fullPath);
    paths.insert(paths.begin(), fullPath);
    if (paths.size() > size)
        paths.resize(size);
    WriteList();
}

void CRecentFileList::AddLast(const CString& path)
{
    const CString fullPath = FullPathName(path);
    const auto same = [&](const CString& each) { return SamePath(each, fullPath); };
    if (fullPath.IsEmpty() || paths.size() >= size || std::any_of(paths.begin(), paths.end(), same))
        return;
    paths.push_back(fullPath);
    WriteList();
}

void CRecentFileList::Remove(const CString& path)
{
    TakeOut(path);
    WriteList();
}

void CRecentFileList::TakeOut(const CString& path)
{
    const auto same = [&](const CString& each) { return SamePath(each, path); };
    paths.erase(std::remove_if(paths.begin(), paths.end(), same), paths.end());
}

void CRecentFileList::UpdateMenu(CCmdUI* ui)
{
    QAction* first = ui->action;
    if (!first)
        return;
    // A menu that is built anew gives the item its own text back.
    if (first->text() != firstText)
        emptyText = first->text();
    firstText = paths.empty() ? emptyText : MenuTextOf(0, paths.front());
    first->setText(firstText);
    ui->SetEnabled(!paths.empty());

    QMenu* menu = FindActionMenu(*first).menu;
    QAction* last = first;
    for (size_t i = 1; i < size; ++i) {
        // The ids follow that of the first command: ui->id + 1 belongs to the second file.
        QAction* action = GetAcceleratorManager().FindAction(static_cast<int>(ui->id + i));
        if (!action)
            break;
        if (i < paths.size())
            action->setText(MenuTextOf(i, paths[i]));
        // With 3 paths and size 5, i = 1 and 2 are shown, 3 and 4 taken out.
        if (menu)
            ShowInMenu(menu, action, last, i < paths.size());
        last = action;
    }
}

} // namespace vx

/*
 * Keeps the rows of pages and parts in order and turns them into the list for recognition. Indices
 * that come in must be valid, ascending and without duplicates, because removing, moving and
 * grouping all rely on that order. Saving replaces the rows by the pages of the file just written.
 */
#include "UI/Dialogs/Recognition/RecognitionRows.h"

#include "Framework/Core/Paths.h"
#include "ImageEditor/Gear.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"

#include <QCoreApplication>

#include <algorithm>

namespace vx {

void RecognitionRows::AddPages(const CString& path, int pageCount)
{
    // Pages count from 1. Only files of several pages show the number.
    for (int number = 1; number <= pageCount; ++number) {
        CString page;
        if (pageCount > 1)
            page = QCoreApplication::translate("CRecognitionDlg", " p %1").arg(number, 2);
        rows.push_back({PathFileNamePart(path) + page, {{path, number}}, std::nullopt});
    }
}

void RecognitionRows::Remove(const Indices& removed)
{
    // Goes from the back, since erasing a row shifts those behind it.
    for (auto index = removed.rbegin(); index != removed.rend(); ++index)
        rows.erase(rows.begin() + *index);
}

bool RecognitionRows::CanMove(const Indices& moved, int step) const
{
    return !moved.empty() && moved.front() + step >= 0 && moved.back() + step < Count();
}

void RecognitionRows::Move(Indices& moved, int step)
{
    if (!CanMove(moved, step))
        return;
    for (size_t i = 0; i < moved.size(); ++i) {
        // The row that leads the movement goes first, so selected rows never swap with each other.
        // Moving {1, 2} up in A B C gives B A C, then B C A, and the indices become {0, 1}.
        int& index = moved[step < 0 ? i : moved.size() - 1 - i];
        std::swap(rows[index], rows[index + step]);
        index += step;
    }
}

bool RecognitionRows::CanGroup(const Indices& grouped) const
{
    return !grouped.empty() &&
           std::none_of(grouped.begin(), grouped.end(), [&](int index) { return rows[index].partName.has_value(); });
}

CString RecognitionRows::ProposePartName(int row) const { return FileTitleOf(rows[row].pages.front().path); }

void RecognitionRows::Group(const Indices& grouped, const CString& name)
{
    Row part{CString(QCoreApplication::translate("CRecognitionDlg", "PART: ")) + name, {}, name};
    for (const int index : grouped)
        part.pages.push_back(rows[index].pages.front());
    Remove(grouped);
    rows.insert(rows.begin() + grouped.front(), std::move(part));
}

bool RecognitionRows::CanBegin() const
{
    return !rows.empty() && std::all_of(rows.begin(), rows.end(), [&](const Row& row) {
        return row.partName.has_value() == rows.front().partName.has_value();
    });
}

CRecogList RecognitionRows::MakeList() const
{
    CRecogList list;
    for (const Row& row : rows) {
        // Each part opens its own entry; pages all join one, named after the file of the first
        // row.
        if (row.partName || list.parts.empty())
            list.parts.push_back({row.partName.value_or(ProposePartName(0)), {}});
        std::vector<CRecogItem>& pages = list.parts.back().pages;
        pages.insert(pages.end(), row.pages.begin(), row.pages.end());
    }
    return list;
}

bool RecognitionRows::SaveAs(const CString& path, int format, CString* reason)
{
    ImageList images;
    for (const Row& row : rows)
        for (const CRecogItem& page : row.pages) {
            CGear holder;
            if (holder.LoadPage(page.path, page.pageNumber) != 0)
                return false;
            InvertImage(images.emplace_back(std::move(holder.GetPage()))); // in a file a set bit is ink
        }
    // All pages are in memory by now, and the rows change only after the file has been written.
    if (WriteImageList(path, images, format, reason) != ImageOk)
        return false;
    rows.clear();
    AddPages(path, int(images.size()));
    return true;
}

} // namespace vx

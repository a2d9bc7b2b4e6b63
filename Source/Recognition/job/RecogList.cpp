/*
 * Turns an image file into a list of its pages, numbered from 1, under one part. A file whose
 * pages cannot be counted gives an empty list, for which CRecogManager::Run returns false.
 */
#include "Recognition/job/RecogList.h"

#include "Framework/Core/Paths.h"
#include "ImageEditor/ImageFiles.h"

namespace vx {

CString CRecogItem::Label() const
{
    CString label;
    label.Format("%s, p. %i", static_cast<const char*>(PathFileNamePart(path)), pageNumber);
    return label;
}

CRecogList CRecogList::OfFile(const CString& path)
{
    int count = 0;
    if (GetImageFilePageCount(path, count) != 0)
        return {};
    // The part takes its name from the file title, and MergePageScores later gives that name to
    // the part of the score.
    RecogPart part{FileTitleOf(path), {}};
    for (int number = 1; number <= count; ++number)
        part.pages.push_back({path, number});
    return {{part}};
}

int CRecogList::CountItems() const
{
    int count = 0;
    for (const RecogPart& part : parts)
        count += int(part.pages.size());
    return count;
}

} // namespace vx

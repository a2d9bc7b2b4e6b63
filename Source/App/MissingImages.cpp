#include "App/MissingImages.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "ImageEditor/Gear.h"
#include "Score/Part.h"
#include "Score/Score.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>

#include <algorithm>
#include <vector>

namespace vx {

namespace {

std::vector<PageImage*> ListMissingImages(CScore& score)
{
    std::vector<PageImage*> missing;
    for (const auto& part : score.GetParts())
        for (PageImage& image : part->pageImages)
            if (!image.path.IsEmpty() && !QFileInfo(image.path.ToQString()).isFile())
                missing.push_back(&image);
    return missing;
}

/// The path may have been written on a system that parts folders with backslashes.
QFileInfo OldFileOf(const PageImage& image)
{
    return {image.path.ToQString().replace(QLatin1Char('\\'), QLatin1Char('/'))};
}

/// That system may also have paid no heed to the case of letters.
bool IsSameName(const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) == 0; }

/// The file that has exactly this name comes first.
QFileInfo FindFile(const QDir& folder, const QString& name)
{
    if (const QFileInfo exact(folder, name); exact.isFile())
        return exact;
    for (const QFileInfo& file : folder.entryInfoList(QDir::Files))
        if (IsSameName(file.fileName(), name))
            return file;
    return {};
}

bool TakeIfItHasThePage(PageImage& image, const QFileInfo& file)
{
    const CString path = file.absoluteFilePath();
    if (CGear().LoadPage(path, image.page + 1) != 0)
        return false;
    image.path = path;
    return true;
}

} // namespace

bool FindImagesBesideDocument(CScore& score, const CString& documentPath)
{
    const QFileInfo document(documentPath.ToQString());
    const QStringList pictures = {QStringLiteral("*.tif"), QStringLiteral("*.tiff"), QStringLiteral("*.bmp")};
    for (PageImage* image : ListMissingImages(score)) {
        if (const QFileInfo moved = FindFile(document.dir(), OldFileOf(*image).fileName()); moved.isFile()) {
            image->path = moved.absoluteFilePath();
            continue;
        }
        for (const QFileInfo& file : document.dir().entryInfoList(pictures, QDir::Files))
            if (IsSameName(file.completeBaseName(), document.completeBaseName()) && TakeIfItHasThePage(*image, file))
                break;
    }
    return ListMissingImages(score).empty();
}

bool SearchImagesBelow(CScore& score, const CString& folder, CProgressInterface& progress)
{
    std::vector<PageImage*> missing = ListMissingImages(score);
    QDirIterator files(folder.ToQString(), QDir::Files, QDirIterator::Subdirectories);
    while (!missing.empty() && files.hasNext() && !progress.IsProgressCancelled()) {
        const QFileInfo file(files.next());
        const auto isFound = [&](PageImage* image) {
            return IsSameName(OldFileOf(*image).completeBaseName(), file.completeBaseName()) &&
                   TakeIfItHasThePage(*image, file);
        };
        missing.erase(std::remove_if(missing.begin(), missing.end(), isFound), missing.end());
    }
    return missing.empty();
}

} // namespace vx

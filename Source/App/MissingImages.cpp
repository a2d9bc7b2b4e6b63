#include "App/MissingImages.h"

#include "Framework/Core/Paths.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Pdf/PdfConversion.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Part.h"
#include "Score/Score.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>

#include <algorithm>
#include <functional>
#include <map>
#include <vector>

namespace vx {

namespace {

bool IsPdf(const QString& path) { return path.endsWith(QLatin1String(".pdf"), Qt::CaseInsensitive); }

/// Pages cannot be shown out of a PDF file.
bool IsMissing(const PageImage& image)
{
    const QString path = image.path.ToQString();
    return !path.isEmpty() && (IsPdf(path) || !QFileInfo(path).isFile());
}

std::vector<PageImage*> ListMissingImages(CScore& score)
{
    std::vector<PageImage*> missing;
    for (const auto& part : score.GetParts())
        for (PageImage& image : part->pageImages)
            if (IsMissing(image))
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

using PdfConverter = std::function<bool(const CString& pdf, const CString& tiff)>;

/// Files that may have the missing pages. Each is looked into once, however many pages it has.
class CandidateFiles
{
public:
    explicit CandidateFiles(PdfConverter convertPdf) : convertPdf(std::move(convertPdf)) {}

    bool TakeIfItHasThePage(PageImage& image, const QFileInfo& file)
    {
        const QString path = file.absoluteFilePath();
        auto known = files.find(path);
        if (known == files.end())
            known = files.emplace(path, LookInto(path)).first;
        if (image.page >= known->second.pageCount)
            return false;
        image.path = known->second.path;
        return true;
    }

private:
    struct Pages
    {
        CString path;
        int pageCount = 0;
    };

    /// The pages of a PDF file are those of the TIFF file beside it, which is made when it is not there.
    Pages LookInto(const CString& path) const
    {
        Pages pages = {path};
        if (IsPdf(path.ToQString())) {
            pages.path = WithTiffExtension(path);
            if (!QFileInfo::exists(pages.path.ToQString()) && !convertPdf(path, pages.path))
                return pages;
        }
        GetImageFilePageCount(pages.path, pages.pageCount);
        return pages;
    }

    const PdfConverter convertPdf;
    std::map<QString, Pages> files;
};

bool ConvertBehindDialog(const CString& pdf, const CString& tiff)
{
    return CProgressInterface([&](CProgressInterface& progress) { return RunPdfConverter(pdf, tiff, progress); })
        .RunProgressJob();
}

} // namespace

bool FindImagesBesideDocument(CScore& score, const CString& documentPath, const PdfQuestion& mayConvert)
{
    const QFileInfo document(documentPath.ToQString());
    const QStringList pictures = {QStringLiteral("*.tif"), QStringLiteral("*.tiff"), QStringLiteral("*.bmp")};
    const QStringList pdfs = {QStringLiteral("*.pdf")};
    CandidateFiles candidates([&](const CString& pdf, const CString& tiff) {
        return SameFile(PathDirectoryPart(pdf), document.absolutePath().toUtf8()) && mayConvert(pdf) &&
               ConvertBehindDialog(pdf, tiff);
    });
    const auto takes = [&](PageImage& image, const QFileInfo& file) {
        return file.isFile() && !PagePrinter::HasWrittenPdf(file.filePath()) && // the score itself, saved as a PDF file
               candidates.TakeIfItHasThePage(image, file);
    };
    const auto takeFrom = [&](PageImage& image) {
        const QFileInfo old = OldFileOf(image);
        if (old.isFile() && candidates.TakeIfItHasThePage(image, old))
            return;
        for (const QString& name : {old.fileName(), old.completeBaseName() + QLatin1String(".pdf")})
            if (takes(image, FindFile(document.dir(), name)))
                return;
        for (const QStringList& kind : {pictures, pdfs})
            for (const QFileInfo& file : document.dir().entryInfoList(kind, QDir::Files))
                if (IsSameName(file.completeBaseName(), document.completeBaseName()) && takes(image, file))
                    return;
    };
    for (PageImage* image : ListMissingImages(score))
        takeFrom(*image);
    return ListMissingImages(score).empty();
}

bool SearchImagesBelow(CScore& score, const CString& folder, CProgressInterface& progress,
                       const PdfQuestion& mayConvert)
{
    std::vector<PageImage*> missing = ListMissingImages(score);
    CandidateFiles candidates([&](const CString& pdf, const CString& tiff) {
        return mayConvert(pdf) && RunPdfConverter(pdf, tiff, progress);
    });
    QDirIterator files(folder.ToQString(), QDir::Files, QDirIterator::Subdirectories);
    while (!missing.empty() && files.hasNext() && !progress.IsProgressCancelled()) {
        const QFileInfo file(files.next());
        const auto isFound = [&](PageImage* image) {
            return IsSameName(OldFileOf(*image).completeBaseName(), file.completeBaseName()) &&
                   candidates.TakeIfItHasThePage(*image, file);
        };
        missing.erase(std::remove_if(missing.begin(), missing.end(), isFound), missing.end());
    }
    return missing.empty();
}

} // namespace vx

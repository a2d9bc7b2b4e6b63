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
#include <set>
#include <utility>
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

/// Scanners call the first page of each piece alike. The right one lies among the other pages of its piece, or in a
/// folder that is called like the old one.
class FilesOfSameNames
{
public:
    explicit FilesOfSameNames(const std::vector<PageImage*>& missing)
    {
        for (const PageImage* image : missing)
            namesOfFolders[OldFileOf(*image).path()].insert(NameOf(OldFileOf(*image)));
    }

    void Add(const QFileInfo& file)
    {
        const auto isMissing = [&](const auto& folder) { return folder.second.count(NameOf(file)) > 0; };
        if (std::any_of(namesOfFolders.begin(), namesOfFolders.end(), isMissing))
            files[file.path()].push_back(file);
    }

    std::vector<QFileInfo> ListLikeliestFirst(const PageImage& image) const
    {
        const QFileInfo old = OldFileOf(image);
        std::vector<std::pair<std::pair<size_t, int>, QFileInfo>> ranked;
        for (const auto& [folder, inFolder] : files) {
            std::set<QString> pages;
            for (const QFileInfo& file : inFolder) {
                if (namesOfFolders.at(old.path()).count(NameOf(file)) > 0)
                    pages.insert(NameOf(file));
            }
            for (const QFileInfo& file : inFolder) {
                if (NameOf(file) == NameOf(old))
                    ranked.push_back({{pages.size(), CountSameFolders(old.path(), folder)}, file});
            }
        }
        std::stable_sort(ranked.begin(), ranked.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
        std::vector<QFileInfo> sorted;
        for (const auto& each : ranked)
            sorted.push_back(each.second);
        return sorted;
    }

private:
    static QString NameOf(const QFileInfo& file) { return file.completeBaseName().toCaseFolded(); }

    /// Returns how many folders above the file have the same names.
    static int CountSameFolders(const QString& a, const QString& b)
    {
        const QStringList ofA = a.split(QLatin1Char('/')), ofB = b.split(QLatin1Char('/'));
        const auto firstOther = std::mismatch(ofA.rbegin(), ofA.rend(), ofB.rbegin(), ofB.rend(), &IsSameName).first;
        return static_cast<int>(firstOther - ofA.rbegin());
    }

    std::map<QString, std::set<QString>> namesOfFolders; ///< of the missing pages, by the folders in which they were
    std::map<QString, std::vector<QFileInfo>> files;     ///< by their folders
};

bool ConvertBehindDialog(const CString& pdf, const CString& tiff)
{
    return CProgressInterface([&](CProgressInterface& progress) { return RunPdfConverter(pdf, tiff, progress); })
        .RunProgressJob();
}

} // namespace

bool FindImagesBesideDocument(CScore& score, const CString& documentPath, FoundPages wanted,
                              const PdfQuestion& mayConvert)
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
    std::vector<std::pair<PageImage*, CString>> formerPaths;
    for (PageImage* image : ListMissingImages(score)) {
        formerPaths.emplace_back(image, image->path);
        takeFrom(*image);
    }
    const bool areFound = ListMissingImages(score).empty();
    for (const auto& [image, path] : formerPaths) {
        if (!areFound && wanted == FoundPages::AllOrNone)
            image->path = path;
    }
    return areFound;
}

bool SearchImagesBelow(CScore& score, const CString& folder, CProgressInterface& progress,
                       const PdfQuestion& mayConvert)
{
    const std::vector<PageImage*> missing = ListMissingImages(score);
    FilesOfSameNames found(missing);
    for (QDirIterator files(folder.ToQString(), QDir::Files, QDirIterator::Subdirectories);
         !missing.empty() && files.hasNext() && !progress.IsProgressCancelled();)
        found.Add(QFileInfo(files.next()));
    CandidateFiles candidates([&](const CString& pdf, const CString& tiff) {
        return mayConvert(pdf) && RunPdfConverter(pdf, tiff, progress);
    });
    std::vector<std::vector<QFileInfo>> filesOfImages; // before any image has a new path
    for (const PageImage* image : missing)
        filesOfImages.push_back(found.ListLikeliestFirst(*image));
    for (size_t i = 0; i < missing.size(); ++i) {
        for (const QFileInfo& file : filesOfImages[i]) {
            if (candidates.TakeIfItHasThePage(*missing[i], file))
                break;
        }
    }
    return ListMissingImages(score).empty();
}

} // namespace vx

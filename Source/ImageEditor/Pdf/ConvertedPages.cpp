#include "ImageEditor/Pdf/ConvertedPages.h"

#include "Framework/Core/Paths.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>

#include <map>

namespace vx {

namespace {

struct ConvertedPages
{
    CString pdfPath;
    QDateTime written;
    qint64 size = 0;
};

std::map<QString, ConvertedPages>& AllConvertedPages()
{
    static std::map<QString, ConvertedPages> all;
    return all;
}

QString KeyOf(const CString& path) { return FullPathName(path).ToQString(); }

bool IsUnchanged(const QString& tiffPath, const ConvertedPages& pages)
{
    const QFileInfo file(tiffPath);
    return file.isFile() && file.lastModified() == pages.written && file.size() == pages.size;
}

} // namespace

void NoteConvertedPages(const CString& pdfPath, const CString& tiffPath)
{
    const QFileInfo file(KeyOf(tiffPath));
    AllConvertedPages()[KeyOf(tiffPath)] = {FullPathName(pdfPath), file.lastModified(), file.size()};
}

CString PdfOfConvertedPages(const CString& tiffPath)
{
    const auto found = AllConvertedPages().find(KeyOf(tiffPath));
    return found != AllConvertedPages().end() && IsUnchanged(found->first, found->second) ? found->second.pdfPath
                                                                                          : CString();
}

void KeepConvertedPages(const CString& tiffPath) { AllConvertedPages().erase(KeyOf(tiffPath)); }

void RemoveConvertedPages()
{
    for (const auto& [tiffPath, pages] : AllConvertedPages())
        if (IsUnchanged(tiffPath, pages) && QFileInfo::exists(pages.pdfPath.ToQString()))
            QFile::remove(tiffPath);
    AllConvertedPages().clear();
}

} // namespace vx

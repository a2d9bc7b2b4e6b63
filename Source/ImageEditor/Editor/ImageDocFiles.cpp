// Opening and saving the pages of the image editor.

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/Dialogs/SaveFileDialog.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/WinApi/MessageBox.h"
#include "ImageEditor/Editor/ImageDoc.h"
#include "ImageEditor/Editor/PleaseWait.h"
#include "ImageEditor/Gear.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageSettings.h"
#include "ImageEditor/Pdf/ConvertedPages.h"
#include "ImageEditor/Pdf/PdfConversion.h"
#include "Resources/ResourceTables.h"

#include <QFileInfo>

#include <algorithm>

namespace vx {

namespace {

enum Text : TextId
{
    CannotOpenImage = 63052,
    CompressedBitmap = 63057,
    GreyPageInGroup4 = 63058,
    SeveralPagesInBitmap = 63059
};

// Pairs a filter of the save dialog with the format that it writes. The filters are joined with |
// when they are offered, so each needs bits of its own.
struct SaveType
{
    uint32_t filter;
    int format;
};

// CanSaveTo accepts no format but these. The first filter is the one selected when saveFormat
// matches none of them.
constexpr SaveType SaveTypes[] = {
    {file_type::TiffUncompressed, TiffUncompressed},
    {file_type::TiffPackbits, TiffPackBits},
    {file_type::TiffGroup4, TiffGroup4},
    {file_type::Bitmap, BmpFormat},
};

/// A name that has the right extension is kept with all its dots, as "Op. 10 No. 3.tif" is.
CString ForceImageExtension(const CString& path, int format)
{
    const QFileInfo file(path.ToQString());
    const QString wanted = QLatin1String(format == BmpFormat ? "bmp" : "tif"), given = file.suffix().toLower();
    if (given == wanted || given == QLatin1String("tiff"))
        return file.absoluteFilePath();
    // baseName ends at the first dot: for a TIFF format, "score.v2.png" becomes "score.tif".
    return file.absolutePath() + QLatin1Char('/') + file.baseName() + QLatin1Char('.') + wanted;
}

/// Other programs take the resolution in a BMP file for true pixels per metre.
int WriteBitmap(const CString& path, const ToolkitImage& page, CString* reason)
{
    // Works on a copy so that the page keeps its own resolution values. At 300 dpi the file gets
    // about 11811 pixels per metre.
    ImageList copy(1);
    if (const int result = CopyImage(copy.front(), page); result != ImageOk)
        return result;
    SetImagePelsPerMeter(copy.front(), DpiToPelsPerMeter(GetImageResolutionX(page)),
                         DpiToPelsPerMeter(GetImageResolutionY(page)));
    return WriteImageList(path, copy, BmpFormat, reason);
}

void TellOfOverlongFile(const CString& path)
{
    const QString text = QCoreApplication::translate(
        "CImageDoc",
        "%1 has more than %2 pages. Only the first %2 are open, and they can only be saved under another name.");
    // Both arguments are filled in by one call, so a "%2" inside the file name stays as it is.
    MessageBoxText(CString(text.arg(PathFileNamePart(path).ToQString(), QString::number(CImageDoc::MaxPages))),
                   box::Information);
}

} // namespace

// Opening

void CImageDoc::ClearContents()
{
    pages.clear();
    currentPage = 0;
    overlongFile.Clear();
    undoImage = {};
    redoImage = {};
    SetSelectionImage({});
}

bool CImageDoc::OnOpenDocument(const CString& openPath)
{
    if (TextEqualsIgnoreCase(FileExtensionOf(openPath), ".pdf")) {
        CString tiffPath = WithTiffExtension(openPath);
        // The PDF itself never becomes the document, so this open answers false, and a posted task
        // opens the TIFF instead. The task holds a copy of the path, because the local one ends
        // with this call.
        if (ConvertPdfToTiff(openPath, tiffPath))
            PostTask([tiffPath] { GetApplication()->OpenDocumentPath(tiffPath); });
        return false;
    }
    if (!CDocument::OnOpenDocument(openPath))
        return false;
    UseConvertedPages(openPath);

    ImageList read;
    int error = 0;
    bool hasMore = false;
    CProgressInterface job([&](CProgressInterface& progress) {
        progress.PushProgressRange(MaxPages);
        // The callback answers whether to go on: at a count of 127 it does, at 128 it sets hasMore
        // and asks to stop.
        error = OpenImageFilePages(openPath, read, saveFormat, [&](int count) {
            progress.SetProgressStep(count);
            hasMore = count == MaxPages;
            return !hasMore && !progress.IsProgressCancelled();
        });
        return true;
    });
    if (!job.RunProgressJob() || job.IsProgressCancelled())
        return false;
    // Once a page is refused, error keeps the rest from being appended, and the block below
    // empties the document again, so that no half-read one is left.
    for (ToolkitImage& page : read)
        if (error == 0 && !AppendPage(std::move(page)))
            error = ImageFileNotReadable;
    if (error != 0) {
        ClearContents();
        const TextId reason = error == ImageFileCompressedBmp ? CompressedBitmap : CannotOpenImage;
        MessageBoxText(StringTableText(reason) + "\n" + openPath, box::Warning);
        return false;
    }
    if (hasMore) {
        // Kept so that CanSaveTo can refuse this path: saving there would replace the file by its
        // first 128 pages alone.
        overlongFile = FullPathName(openPath);
        TellOfOverlongFile(openPath);
    }
    isTransparent = IsSelectionTransparent();
    return true;
}

// Saving

bool CImageDoc::SaveAs(const CString& givenPath, bool replace)
{
    CString savePath = givenPath;
    if (savePath.IsEmpty())
        saveFormat = DefaultSaveFormat();
    // Runs until path and format will do or the user cancels. An empty path goes straight to the
    // dialog. With the BMP format and three pages, CanSaveTo first tells why not and picks a TIFF
    // format, which the dialog then proposes.
    while (!CanSaveTo(savePath))
        if (!AskSaveFile(savePath, replace))
            return false;
    if (!MayWriteFile(savePath))
        return false;
    if (!OnSaveDocument(savePath)) {
        TellOfFailedSave(savePath, saveFailure);
        return false;
    }
    if (replace) {
        SetPathName(savePath, true);
        RememberFile(savePath);
    }
    return true;
}

bool CImageDoc::OnSaveDocument(const CString& savePath)
{
    if (pages.empty())
        return false;
    DropSelection(); // or the file would have a hole where it was lifted
    const PleaseWait wait;
    saveFailure.Clear();
    const int result = saveFormat == BmpFormat ? WriteBitmap(savePath, pages.front(), &saveFailure)
                                               : WriteImageList(savePath, pages, saveFormat, &saveFailure);
    // DropSelection may have marked the document modified. The mark goes only when the file has
    // been written.
    if (result == ImageOk)
        SetModified(false);
    return result == ImageOk;
}

// Group 4 codes bilevel pixels only, so a single grey page is enough to choose PackBits for the
// whole file.
int CImageDoc::DefaultSaveFormat() const { return AllPagesBilevel() ? TiffGroup4 : TiffPackBits; }

/// When the path or the format will not do, it tells the user why, and proposes a format that will.
bool CImageDoc::CanSaveTo(const CString& savePath)
{
    if (savePath.IsEmpty())
        return false;
    if (!overlongFile.IsEmpty() && QFileInfo(savePath.ToQString()) == QFileInfo(overlongFile.ToQString()))
        TellOfOverlongFile(savePath);
    else if (saveFormat == TiffGroup4 && !AllPagesBilevel())
        MessageBoxById(GreyPageInGroup4);
    else if (saveFormat == BmpFormat && GetPageCount() > 1)
        MessageBoxById(SeveralPagesInBitmap);
    else if (std::any_of(std::begin(SaveTypes), std::end(SaveTypes),
                         [&](SaveType type) { return type.format == saveFormat; }))
        return true;
    // Also reached without a message, when the format is not among SaveTypes, as that of an opened
    // file may be.
    saveFormat = DefaultSaveFormat();
    return false;
}

bool CImageDoc::AskSaveFile(CString& savePath, bool replace)
{
    CString name = FileTitleOf(savePath.IsEmpty() ? path : savePath);
    if (name.IsEmpty() && replace) {
        name = title;
        name.TrimStart();
    }
    uint32_t offered = 0, selected = SaveTypes[0].filter, chosen = 0;
    for (const SaveType type : SaveTypes) {
        offered |= type.filter;
        selected = type.format == saveFormat ? type.filter : selected;
    }

    IPropertiesOwner& settings = ImageSettings();
    const CString typed =
        AskSaveFileName(offered, selected, settings.GetString(app_setting::ImageFolder) + "/" + name, &chosen);
    if (typed.IsEmpty())
        return false;
    settings.SetString(app_setting::ImageFolder, PathDirectoryPart(typed));
    saveFormat = 0;
    for (const SaveType type : SaveTypes)
        saveFormat = type.filter == chosen ? type.format : saveFormat;

    savePath = ForceImageExtension(typed, saveFormat);
    // Typing "song" gives "song.tif", which may be another file than the one the dialog knew. A
    // refusal empties the path but still answers true, which makes the loop in SaveAs ask again;
    // only a cancelled dialog answers false.
    if (!MayWriteInstead(savePath.ToQString(), typed.ToQString()))
        savePath.Clear(); // he is asked again
    return true;
}

} // namespace vx

/*
 * Turns a PDF file into a TIFF file of many pages by running a separate converter program.
 * ConvertPdfToTiff first settles which path to use, with the help of the notes on converted pages
 * and, where there is none, by asking the user. RunPdfConverter then lets the converter write
 * under a temporary name, while ProgressFollower reads its output for progress and damaged pages.
 * The result gets its final name only after it has been checked, and only then is it noted as
 * converted.
 */
#include "ImageEditor/Pdf/PdfConversion.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/IO/Folders.h"
#include "Framework/IO/UnfinishedFile.h"
#include "Framework/Platform/Log.h"
#include "Framework/WinApi/Files.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Pdf/ConvertedPages.h"
#include "ImageEditor/Pdf/PartialFile.h"
#include "ImageEditor/Pdf/PdfDialogs.h"
#include "ImageEditor/TiffStream.h"
#include "Resources/ResourceTables.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QRegularExpression>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

namespace vx {

namespace {

constexpr TextId ConversionFailed = 63044;
constexpr int WaitStep = 100; // milliseconds between two looks at Cancel

/// Shows how far the converter is, and keeps the damaged pages. Its output comes in pieces that may end in the middle
/// of a line.
class ProgressFollower
{
public:
    explicit ProgressFollower(CProgressInterface& progress) : progress(progress) {}
    // The range is pushed with the first progress line, so a converter that fails before that
    // leaves nothing to pop.
    ~ProgressFollower()
    {
        if (hasRange)
            progress.PopProgressRange();
    }

    // Reads whole lines and holds back the rest. If "Processing page 3 of 1" arrives first and "2"
    // with the line break later, nothing is parsed until both are joined; otherwise the count
    // would be taken for 1 instead of 12.
    void Take(const QByteArray& output)
    {
        unread += output;
        const int wholeLines = unread.lastIndexOf('\n') + 1;
        const QString lines = QString::fromUtf8(unread.left(wholeLines));
        unread.remove(0, wholeLines);
        for (const int page : ParseDamagedPages(lines))
            damagedPages.push_back(page);
        const ConverterProgress reached = ParseConverterProgress(lines);
        // Page 0 means that these lines held no progress.
        if (reached.page == 0)
            return;
        if (!std::exchange(hasRange, true))
            progress.PushProgressRange(reached.count);
        progress.SetProgressStep(reached.page);
    }

    // Counted from 0, as ParseDamagedPages returns them.
    std::vector<int> damagedPages;

private:
    CProgressInterface& progress;
    QByteArray unread;
    bool hasRange = false;
};

// Runs the converter to its end and returns its exit code as a ConverterFault: 0 is None, 2 is
// NeedsPassword. The order of that enumeration is thus an agreement between two programs. The
// damaged pages are handed over unless it could not be started.
ConverterFault RunProcess(const CString& pdfPath, const CString& tiffPath, CProgressInterface& progress,
                          std::vector<int>& damagedPages)
{
    QProcess converter;
    converter.setWorkingDirectory(QCoreApplication::applicationDirPath());
    converter.setStandardErrorFile(QProcess::nullDevice()); // a damaged file brings complaints without end
    converter.start(AppFolderFilePath(ConverterName).ToQString(),
                    {QStringLiteral("-r"), QStringLiteral("350"), QStringLiteral("-gray"), QStringLiteral("-multipage"),
                     FullPathName(pdfPath).ToQString(), FullPathName(tiffPath).ToQString()});
    if (!converter.waitForStarted())
        return ConverterFault::Other;

    ProgressFollower follower(progress);
    while (converter.state() != QProcess::NotRunning) {
        // After the kill the loop goes on until the process has really ended, so its files are no
        // longer being written when the caller cleans up.
        if (progress.IsProgressCancelled())
            converter.kill();
        converter.waitForFinished(WaitStep);
        // Read after the wait, so that the last round still gets what the converter wrote just
        // before it ended.
        follower.Take(converter.readAllStandardOutput());
    }
    damagedPages = follower.damagedPages;
    // A killed or crashed process has no meaningful exit code and counts as Other.
    return converter.exitStatus() == QProcess::NormalExit ? ConverterFault(converter.exitCode())
                                                          : ConverterFault::Other;
}

/// A file that is damaged all over would bring a window for each page.
void ReportDamage(const CString& pdfPath, const std::vector<int>& pages)
{
    constexpr size_t Most = 3;
    for (size_t i = 0; onRowsLost && i < std::min(pages.size(), Most); ++i)
        onRowsLost(pdfPath, pages[i]);
}

// The fault may also be None, when the converter succeeded but its file could not be read or
// renamed. Like Other, it is told without a reason.
void TellFault(const CString& pdfPath, ConverterFault fault)
{
    QString reason;
    if (fault == ConverterFault::NeedsPassword)
        reason = QCoreApplication::translate("QObject", "The PDF file is protected by a password.");
    else if (fault == ConverterFault::CannotWrite)
        reason = QCoreApplication::translate("QObject", "The pages cannot be stored beside the PDF file. The folder is "
                                                        "write-protected, or the disk is full.");
    CString text;
    text.LoadById(ConversionFailed);
    text += "\n" + pdfPath;
    if (!reason.isEmpty())
        text += "\n" + CString(reason);
    MessageBoxText(text, box::Error);
}

/// With a number behind its name, a file that already has the pages of this PDF file, or one that does not exist yet.
CString FindOtherPlace(const CString& tiffPath, const CString& pdfPath)
{
    const QFileInfo file(tiffPath.ToQString());
    const QString pattern = QStringLiteral("%1 %2.%3");
    for (int number = 2;; ++number) {
        // For "scan.tif" the names are "scan 2.tif", "scan 3.tif" and so on. All parts go into a
        // single call of arg, because chained calls would take a "%2" in the file name for a
        // placeholder.
        const QString name = pattern.arg(file.completeBaseName(), QString::number(number), file.suffix());
        const CString place = file.dir().filePath(name);
        if (!file.dir().exists(name) || ArePagesOfPdf(place, pdfPath))
            return place;
    }
}

} // namespace

// The last match wins, since one piece of output may report several pages. Without a match both
// numbers stay 0, which Take relies on.
ConverterProgress ParseConverterProgress(const QString& output)
{
    static const QRegularExpression line(QStringLiteral("Processing page ([0-9]+) of ([0-9]+)..."));
    ConverterProgress reached;
    for (auto matches = line.globalMatch(output); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        reached = {match.captured(1).toInt(), match.captured(2).toInt()};
    }
    return reached;
}

std::vector<int> ParseDamagedPages(const QString& output)
{
    static const QRegularExpression line(QStringLiteral("Page ([0-9]+) is damaged"));
    std::vector<int> pages;
    // The converter counts pages from 1, the result from 0: "Page 1 is damaged" gives 0.
    for (auto matches = line.globalMatch(output); matches.hasNext();)
        pages.push_back(matches.next().captured(1).toInt() - 1);
    return pages;
}

bool RunPdfConverter(const CString& pdfPath, const CString& tiffPath, CProgressInterface& progress,
                     ConverterFault* fault)
{
    progress.SetProgressText(QCoreApplication::translate("QObject", "Converting PDF pages to TIFF pages"));
    // Only a file that has been checked takes the place of the user's. Nobody can have put a link under its name.
    const UnfinishedFile file(MakeTempFileName(PathDirectoryPart(FullPathName(tiffPath)), "pdf"));
    const CString& unchecked = file.GetPath();
    // When it is killed, the converter cannot clear away its partial file, so that name is put in
    // the care of an UnfinishedFile as well.
    const UnfinishedFile partial(PartialFileOf(unchecked.ToStdString()).c_str());
    int pages = 0;
    std::vector<int> damagedPages;
    const ConverterFault found = RunProcess(pdfPath, unchecked, progress, damagedPages);
    if (fault != nullptr)
        *fault = found;
    // The order matters: the rename comes last, so a cancelled or unreadable result leaves an
    // existing file at the target untouched. The temporary file is made in the target's folder
    // because rename does not work across file systems.
    const bool converted = found == ConverterFault::None && !progress.IsProgressCancelled() &&
                           GetImageFilePageCount(unchecked, pages) == 0 && std::rename(unchecked, tiffPath) == 0;
    if (converted)
        ReportDamage(pdfPath, damagedPages);
    else
        VX_LOG(Warning) << pdfPath << " was not converted";
    return converted;
}

CString WithTiffExtension(const CString& path) { return PathDirectoryPart(path, true) + FileTitleOf(path) + ".tif"; }

// False as well for a file that cannot be opened, is no TIFF file or lacks the software tag. The
// string belongs to the TIFF handle, so it is compared while the stream is open.
bool IsWrittenByConverter(const CString& tiffPath)
{
    CFile file;
    if (!file.Open(tiffPath, CFile::ForReading))
        return false;
    const TiffStream stream(file, "r");
    const char* software = nullptr;
    return stream.IsOpen() && TIFFGetField(stream.Get(), TIFFTAG_SOFTWARE, &software) == 1 &&
           std::strcmp(software, ConverterName) == 0;
}

// Returns true when the pages are ready at tiffPath, which may have been changed to a numbered
// name; callers must go on with the new value. False means that the user declined or cancelled, or
// that the conversion failed.
bool ConvertPdfToTiff(const CString& pdfPath, CString& tiffPath)
{
    if (!PdfOfConvertedPages(tiffPath).IsEmpty()) {
        // Scanners like to write one name again and again. A score may still show the pages of the former file.
        if (!ArePagesOfPdf(tiffPath, pdfPath))
            tiffPath = FindOtherPlace(tiffPath, pdfPath);
    }
    else if (QFileInfo::exists(tiffPath.ToQString())) {
        // Without a note, as in a folder that was copied. Only an older PDF file can have these pages.
        const bool isConverted = IsWrittenByConverter(tiffPath);
        const bool isFormer = isConverted && QFileInfo(tiffPath.ToQString()).lastModified() <
                                                 QFileInfo(pdfPath.ToQString()).lastModified();
        CPdfToTiffFileExistDlg question(tiffPath, isConverted && !isFormer);
        if (isFormer)
            question.choice = CPdfToTiffFileExistDlg::ConvertAgain;
        if (question.RunModal() != answer::Ok)
            return false;
        // No note is written for this file, so it counts as the user's own and is not removed at
        // the end.
        if (question.choice == CPdfToTiffFileExistDlg::UseExistingFile)
            return true;
        tiffPath = FindOtherPlace(tiffPath, pdfPath);
    }
    // Reached with the original path or one from FindOtherPlace. Either may already hold the pages
    // of this very PDF file, which spares a second conversion.
    if (ArePagesOfPdf(tiffPath, pdfPath)) {
        UseConvertedPages(tiffPath);
        return true;
    }

    CPDFtoTIFFDlg notice(pdfPath, tiffPath);
    notice.CreateForm(CWnd::GetActiveWnd());
    notice.ShowWindow(show::Show);
    ConverterFault fault = ConverterFault::None;
    // The job's result tells only success or failure, so the reason comes back through the
    // captured fault.
    CProgressInterface job(
        [&](CProgressInterface& progress) { return RunPdfConverter(pdfPath, tiffPath, progress, &fault); });
    const bool converted = job.RunProgressJob();
    notice.ShowWindow(show::Hide);
    // Must follow the rename in RunPdfConverter, as the note records time and size of the finished
    // file.
    if (converted)
        NoteConvertedPages(pdfPath, tiffPath);
    // A cancelled converter was killed and reports Other, which would otherwise bring up an error
    // message for the user's own decision.
    if (!converted && !job.IsProgressCancelled())
        TellFault(pdfPath, fault);
    return converted;
}

} // namespace vx

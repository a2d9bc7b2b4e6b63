/*
 * Prints a view page by page, to a printer or into a file. PrintDocument() sets up the job and
 * lets the view prepare it, which may bring in RunPrintDialog(); then PrintedFile turns file
 * output to a temporary place, PrintPages() calls the view's steps for each page, and Save() puts
 * the finished file where the user wants it. The job carries the page range, the current page and
 * the wish to continue between these steps. Failures after the preparation end in one message.
 */
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Document/PrintJobInfo.h"
#include "Framework/Document/View.h"
#include "Framework/GDI/DC.h"
#include "Framework/IO/MirrorFile.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/WinApi/MessageBox.h"
#include "Resources/ResourceTables.h"

#include <QFile>
#include <QFileInfo>
#include <QPainter>
#include <QPrintDialog>
#include <QSpinBox>
#include <QStorageInfo>
#include <QTemporaryDir>

#include <algorithm>
#include <utility>

namespace vx {

namespace {

constexpr TextId NotAvailable = 61705;
constexpr TextId DiskFull = 61730;
constexpr TextId CannotSave = 61733;
constexpr TextId PrintingFailed = 61734;

CRect GetPrintableRect(const QPrinter& printer)
{
    // Unless the view asked for the full page, the painter's corner is that of the printable part
    const CRect printable = CRect::FromQRect(printer.pageLayout().paintRectPixels(printer.resolution()));
    return printer.fullPage() ? printable : CRect(CPoint(), printable.GetSize());
}

/// The dialog hands back a range only forwards. Its fields know which way round the user has entered it.
void ReadPageRange(const QPrintDialog& dialog, PrintJobInfo& job)
{
    // Looks the fields up by the object names that Qt's dialog gives them; if one is not found,
    // the dialog's own, sorted value serves. A range entered as 7 to 3 thus stays 7 to 3, and
    // PrintPages() counts down.
    const auto read = [&](const QString& field, int otherwise) {
        const auto* box = dialog.findChild<const QSpinBox*>(field);
        return box ? box->value() : otherwise;
    };
    const bool isRange = dialog.printRange() == QPrintDialog::PageRange;
    job.firstPage = isRange ? read(QStringLiteral("from"), dialog.fromPage()) : 1;
    job.lastPage = isRange ? read(QStringLiteral("to"), dialog.toPage()) : job.pageCount;
    if (job.printer.pageOrder() == QPrinter::LastPageFirst && job.pageCount != PrintJobInfo::UnknownPageCount)
        std::swap(job.firstPage, job.lastPage);
}

/// The dialog knows only the usual papers, and takes A4 for any other unless the user has looked at its properties.
void KeepUnusualPaper(const QPrintDialog& dialog, const QPageLayout& wanted, QPrinter& printer)
{
    // The properties dialog is a child of the print dialog, and its result is Accepted only if the
    // user has confirmed it. In that case the paper chosen there stands.
    const QList<QDialog*> dialogs = dialog.findChildren<QDialog*>();
    const bool isChosen = std::any_of(dialogs.begin(), dialogs.end(), [](const QDialog* each) {
        return each->inherits("QPrintPropertiesDialog") && each->result() == QDialog::Accepted;
    });
    if (wanted.pageSize().id() == QPageSize::Custom && !isChosen)
        printer.setPageLayout(wanted);
}

bool HasRoomBeside(const QString& path)
{
    constexpr qint64 Next = 1 << 16; // bytes that are written at a time, or less
    return QStorageInfo(QFileInfo(path).path()).bytesAvailable() >= Next;
}

/// A job that goes into a file is printed elsewhere first, and what the user has there stays until the new one is
/// whole.
class PrintedFile
{
public:
    // The path is taken before the printer is turned to the temporary file. An empty path means a
    // real printer, whose settings stay untouched.
    explicit PrintedFile(QPrinter& printer) : path(printer.outputFileName())
    {
        if (IsWanted())
            printer.setOutputFileName(GetTemporaryPath());
    }

    bool IsWanted() const { return !path.isEmpty(); }
    const QString& GetPath() const { return path; }

    /// Returns 0, or the text that says why not.
    TextId Save() const
    {
        QFile file(GetTemporaryPath());
        const QByteArray pdf = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        // A complete PDF ends with this mark, so it is looked for in the last 32 bytes. A file
        // that could not be opened gives an empty array and fails here too. The free space only
        // decides which message is shown.
        if (!pdf.right(Tail).contains("%%EOF")) // The painter does not tell when the disk was full.
            return HasRoomBeside(GetTemporaryPath()) ? CannotSave : DiskFull;
        try {
            CMirrorFile::Replace(CString(path), pdf.constData(), size_t(pdf.size()));
            return 0;
        }
        catch (CFileException* exception) {
            const bool isFull = exception->cause == FileCause::DiskFull;
            exception->Discard();
            return isFull ? DiskFull : CannotSave;
        }
    }

private:
    static constexpr int Tail = 32;
    QString GetTemporaryPath() const { return folder.filePath(QStringLiteral("printed.pdf")); }

    const QString path;
    // Deletes the folder and the printed file in it when this object goes, so Save() has to come
    // before that.
    const QTemporaryDir folder;
};

bool PrintPages(CView& view, PrintJobInfo& job, QPainter& painter)
{
    const auto pageOr = [&job](int chosen, int otherwise) {
        // A page of 0 means that none was chosen. With 10 pages, 0 to 15 becomes 1 to 10.
        return std::clamp(chosen != 0 ? chosen : otherwise, 1, job.pageCount);
    };
    const int first = pageOr(job.firstPage, 1);
    const int last = pageOr(job.lastPage, job.pageCount);
    const int step = first <= last ? 1 : -1;
    for (int page = first; page != last + step; page += step) {
        job.currentPage = page;
        view.BeforePrintPage(job);
        CDC context(nullptr, painter);
        context.SetPrinting(true);
        if (page == first) {
            // The rectangle is set before BeginPrinting(), so that the view can lay out its pages
            // by it.
            job.drawRect = GetPrintableRect(job.printer);
            view.BeginPrinting(context, job);
        }
        view.PrepareContext(context, &job);
        // PrepareContext() has just decided this. Ending here counts as success, and as newPage()
        // comes later, no blank sheet is left behind. The first page needs no newPage(), since the
        // painter begins on one.
        if (!job.continuePrinting)
            break;
        if (page != first && !job.printer.newPage())
            return false;
        view.OnPrintPage(context, job);
    }
    return true;
}

} // namespace

bool CView::RunPrintDialog(PrintJobInfo& job)
{
    if (IsDirectFilePrint()) {
        const CString path = GetPrintFilePath();
        job.printer.setOutputFileName(path.ToQString());
        return !path.IsEmpty();
    }
    QPrintDialog dialog(&job.printer, GetWidget());
    dialog.setMinMax(1, job.pageCount);
    dialog.setFromTo(1, job.pageCount);
    // Copied before the dialog runs, because the dialog changes the printer's own layout.
    const QPageLayout wanted = job.printer.pageLayout();
    if (dialog.exec() != QDialog::Accepted)
        return false;
    KeepUnusualPaper(dialog, wanted, job.printer);
    ReadPageRange(dialog, job);
    return true;
}

void CView::PrintDocument()
{
    PrintJobInfo job;
    if (const CWinApp* application = GetApplication())
        application->ApplyPrintSetup(job.printer);
    if (!PreparePrinting(job))
        return;
    BeforePrintPage(job);
    // Has to stand between the preparation, in which the output file is chosen, and the painter's
    // begin(), after which Qt no longer lets it be changed.
    const PrintedFile file(job.printer);
    bool printed = false;
    if (QPainter painter; painter.begin(&job.printer)) {
        printed = PrintPages(*this, job, painter);
        // end() comes first in the condition, so that the painter is finished even when a page has
        // failed.
        printed = painter.end() && printed;
        EndPrinting(job);
    }
    // Into a file, Save() runs only after all went well; otherwise what the user had under that
    // name is left alone.
    if (!file.IsWanted()) {
        if (!printed)
            MessageBoxText(FormatStringById1(PrintingFailed, CString(job.printer.printerName())), box::Warning);
    }
    else if (const TextId reason = printed ? file.Save() : CannotSave; reason != 0) {
        MessageBoxText(FormatStringById1(reason, CString(file.GetPath())), box::Warning);
    }
}

void CView::PrintPreview() { MessageBoxById(NotAvailable); }

} // namespace vx

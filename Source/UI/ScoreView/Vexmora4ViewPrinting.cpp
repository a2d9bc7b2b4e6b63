// Printing, PDF and MP3 files, the print preview, and the page setup in front of it.

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Document/PrintJobInfo.h"
#include "Framework/GDI/DC.h"
#include "Framework/WinApi/MessageBox.h"
#include "ImageEditor/Pdf/PdfConversion.h"
#include "MIDI/AudioFiles/Mp3Export.h"
#include "Resources/Commands.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/EMFSplitter.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"
#include "UI/ScoreView/ViewCommands.h"
#include "UI/ScoreView/ViewOutputState.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QPainter>

#include <algorithm>

namespace vx {

namespace {

constexpr int PrintResolution = 7200; // dots per inch: nothing is rounded that anybody could see
constexpr uint32_t WholeModeWord = ~0u;

/// Without margins, because the score's pages have their own. Qt knows the usual papers by their sizes.
QPageLayout PageLayoutOf(const ScorePage& page)
{
    const QSizeF millimetres = QSizeF(page.GetSize().ToQSize()) / UnitsPerMillimetre;
    const bool isWide = millimetres.width() > millimetres.height();
    return {QPageSize(isWide ? millimetres.transposed() : millimetres, QPageSize::Millimeter),
            isWide ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF()};
}

ViewCommand OutputCommand(CommandId command, void (CVexmora4View::*action)(), ContextTest isEnabled = {})
{
    return OptionCommand(
        command, [=](ScoreContext& editing) { (editing.GetView().*action)(); }, {}, std::move(isEnabled));
}

} // namespace

void RegisterOutputCommands()
{
    using View = CVexmora4View;
    const auto isEditing = [](ScoreContext& editing) { return !editing.IsPrintPreview(); };
    const auto isSilent = [](ScoreContext& editing) { return !editing.IsPlaying(); };
    RegisterCommandTable<View>(CommandTarget::View,
                               {
                                   OutputCommand(commands::Print, &View::PrintDocument),
                                   OutputCommand(commands::PrintDirect, &View::PrintDocument),
                                   OutputCommand(commands::SaveAsPdf, &View::SaveAsPdf, isSilent),
                                   OutputCommand(commands::SaveAsMp3, &View::OnSaveAsMp3),
                                   OutputCommand(commands::PrintPreview, &View::PrintPreview, isEditing),
                                   OutputCommand(commands::PrintPreviewFromMenu, &View::PrintPreview, isEditing),
                                   OutputCommand(commands::MainView, &View::ClosePrintPreview),
                                   OutputCommand(commands::PageSetup, &View::PageSetupCommand),
                               });
}

// Printing

bool CVexmora4View::PreparePrinting(PrintJobInfo& job)
{
    const CPart& part = GetContext()->GetActivePart();
    {
        const PaperLayout paper(GetScore());
        job.pageCount = int(GetScore().GetPages().size());
        job.printer.setFullPage(true);
        job.printer.setPageLayout(PageLayoutOf(*part.GetPages().front()));
    }
    job.printer.setResolution(PrintResolution);
    job.printer.setDocName(GetScoreDocument().GetTitle().ToQString());
    return RunPrintDialog(job);
}

void CVexmora4View::BeginPrinting(CDC&, PrintJobInfo& job)
{
    printedPages = std::make_unique<PrintedPages>(GetScore(), job.printer.resolution());
}

/// The user may have chosen other paper in the print dialog, and a part may have pages of its own size: what is too
/// large for the sheet is made smaller.
void CVexmora4View::OnPrintPage(CDC& device, PrintJobInfo& job)
{
    constexpr double Rounding = 0.99; // no two systems agree on the size of a paper to the last dot
    const int index = job.currentPage - 1;
    const QSizeF sheet = job.printer.pageLayout().fullRectPixels(job.printer.resolution()).size();
    const QSizeF page = printedPages->printer.GetPageSize(index).ToQSize();
    const double fitting = std::min(sheet.width() / page.width(), sheet.height() / page.height());
    QPainter& painter = *device.GetPainter();
    painter.save();
    if (fitting < Rounding) {
        const QSizeF margins = (sheet - page * fitting) / 2;
        painter.translate(margins.width(), margins.height());
        painter.scale(fitting, fitting);
    }
    printedPages->printer.Print(device, index);
    painter.restore();
}

void CVexmora4View::EndPrinting(PrintJobInfo&)
{
    printedPages.reset();
    NotifyAllViews();
}

/// Its pages lie beside it under its name, perhaps with a number behind.
static bool IsReadFrom(CScore& score, const CString& pdf)
{
    const QFileInfo file(pdf.ToQString());
    const auto showsIt = [&](const PageImage& image) {
        const QFileInfo pages(image.path.ToQString());
        const QString name = pages.completeBaseName();
        return pages.dir() == file.dir() &&
               (name == file.completeBaseName() || name.startsWith(file.completeBaseName() + QLatin1Char(' '))) &&
               IsWrittenByConverter(image.path);
    };
    return std::any_of(score.GetParts().begin(), score.GetParts().end(), [&](const auto& part) {
        return std::any_of(part->pageImages.begin(), part->pageImages.end(), showsIt);
    });
}

void CVexmora4View::SaveAsPdf()
{
    // The name may be that of the scan that the score was read from, or of a page by another program: only what this
    // one has printed of a score is offered to be written over.
    const CString proposed = ProposeSavePath(GetScoreDocument().DefaultSaveName(), ".pdf", [&](const CString& pdf) {
        return PagePrinter::HasWrittenPdf(pdf.ToQString()) && !IsReadFrom(GetScore(), pdf);
    });
    const CString path = AskSaveFileName(file_type::Pdf, file_type::Pdf, proposed);
    if (path.IsEmpty())
        return;
    CString reason;
    const bool written = PrintedPages(GetScore(), PrintResolution).printer.WritePdf(path.ToQString(), &reason);
    NotifyAllViews();
    if (!written)
        TellOfFailedSave(path, reason);
}

void CVexmora4View::OnSaveAsMp3()
{
    const CString path = AskSaveFileName(file_type::Mp3, file_type::Mp3, GetScoreDocument().DefaultSaveName() + ".mp3");
    CString reason = path;
    if (!path.IsEmpty() && !ExportMp3(GetScoreDocument().GetMidi(), path, &reason))
        MessageBoxText(CString(QCoreApplication::translate("CVexmora4View", "Exporting to MP3 failed")) + "\n" +
                       reason);
}

// The preview

void CVexmora4View::PrintPreview()
{
    if (previewState)
        return;
    CEMFSplitter& splitter = GetSplitter();
    CFrameWnd& frame = *FindParentFrame();
    const int page = GetContext()->GetPageIndex();
    previewState = std::make_unique<PreviewRestoreState>(
        PreviewRestoreState{splitter.GetPaneSizes(), frame.IsMaximized(), GetZoomFactor(), GetScore().GetViewMode(),
                            Palette().GetModeWord(), GetDeviceScrollPosition(), page});

    context->showsPrintPreview = true;
    Palette().SetModeBits(WholeModeWord, editmode::Hand);
    TheApp().GetFrame()->SetViewMode(CMainFrame::ViewMode::PrintPreview);
    splitter.ShowPanes(CEMFSplitter::Panes::ScoreOnly);
    frame.ShowWindow(show::Maximized);
    OnZoomCommand(commands::Zoom50);
    GetScore().SetViewMode(CScore::HorizontalView);
    NotifyAllViews();
    GoToPage(page);
}

void CVexmora4View::ClosePrintPreview()
{
    const std::unique_ptr<PreviewRestoreState> before = LeavePreviewMode();
    if (!before)
        return;
    if (!before->wasMaximized)
        FindParentFrame()->ShowWindow(show::Restore);
    GetSplitter().SetPaneSizes(before->paneSizes);
    SetZoomFactor(before->zoom);
    NotifyAllViews();
    GoToPage(before->page);
    ScrollKeepingPlace(before->scrollPosition);
}

/// Gives back what concerns other windows too: the tool, the ribbon, and how the score's pages are arranged.
std::unique_ptr<PreviewRestoreState> CVexmora4View::LeavePreviewMode()
{
    if (previewState) {
        context->showsPrintPreview = false;
        Palette().SetModeBits(WholeModeWord, previewState->modeWord);
        TheApp().GetFrame()->SetViewMode(CMainFrame::ViewMode::Score, true);
        GetScore().SetViewMode(previewState->viewMode);
    }
    return std::move(previewState);
}

void CVexmora4View::PageSetupCommand()
{
    PrintPreview();
    EditPageSetup(*GetContext());
    ClosePrintPreview();
}

} // namespace vx

// From the scanner to recognition or to the image editor.

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Dialogs/SaveFileDialog.h"
#include "ImageEditor/Editor/ImageDoc.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageSettings.h"
#include "ImageEditor/PageLight.h"
#include "ImageEditor/Pdf/PdfConversion.h"
#include "ImageEditor/Scanning/PostScanDlg.h"
#include "ImageEditor/Scanning/ScanDlg.h"
#include "ImageEditor/Scanning/ScanSelectSourceDlg.h"
#include "Resources/Commands.h"

namespace vx {

namespace {

bool UsesScannersOwnDialog()
{
    return (TheApp().GetDword(app_setting::ScanOptions) & app_setting::UseScannersOwnDialog) != 0;
}

// Both commands share one bit of ScanOptions. Each is checked while the bit matches its
// isScannersOwn, so exactly one of the two has the mark.
CommandDefinition<CVexmora4App> ScanDialogCommand(CommandId command, bool isScannersOwn)
{
    const auto choose = [=](CVexmora4App* app) {
        // The other bits of ScanOptions must survive. If the flag were 4 and the options 7, others
        // would be 3, and the stored result 7 or 3.
        const uint32_t others = app->GetDword(app_setting::ScanOptions) & ~app_setting::UseScannersOwnDialog;
        app->SetDword(app_setting::ScanOptions, isScannersOwn ? others | app_setting::UseScannersOwnDialog : others);
    };
    return {int(command), choose,
            [=](CVexmora4App*, CCmdUI* ui) { ui->SetChecked(UsesScannersOwnDialog() == isScannersOwn); }};
}

/// Whoever has chosen one is not asked again by the first scan.
void ChooseScanner(CVexmora4App* app)
{
    if (SelectScanner())
        app->SetBool(app_setting::SelectScannerFirst, false);
}

/// The scanner is free for other programs again when this returns.
ImageList RunScanDialog()
{
    CScanDlg dialog;
    // The pages are moved out, because the dialog ends with this function. Any answer but Ok gives
    // an empty list, with which OnAcquire has nothing to do.
    return dialog.RunModal() == answer::Ok ? std::move(dialog.pages) : ImageList();
}

/// In black and white. The more frequent of the two counts as the paper.
bool WriteScannedPages(const CString& path, const ImageList& pages, int format, CString& reason)
{
    const BusyState busy;
    ImageList bilevel;
    // The work is done on copies, since the grey pages must outlive a failed save for OnAcquire to
    // offer them again. Writing begins only when all pages are converted, so a failure in this
    // loop leaves an existing file untouched.
    for (const ToolkitImage& grey : pages) {
        ToolkitImage& page = bilevel.emplace_back();
        if (CopyImage(page, grey) != ImageOk)
            return false;
        // The shadows go first, because the threshold is measured on the page without them, and
        // ConvertToBilevel leaves no grey to work on.
        TakeShadowsFromPage(page);
        if (ConvertToBilevel(page, FindAutoThreshold(page)) != ImageOk)
            return false;
        // A page that is 0.7 black becomes 0.3 black; one at exactly 0.5 is inverted too.
        if (BlackRatio(page) >= 0.5)
            InvertImage(page);
    }
    return WriteImageList(path, bilevel, format, &reason) == ImageOk;
}

} // namespace

void CVexmora4App::RegisterScanCommands()
{
    const auto needsScanner = [](CVexmora4App* app, CCmdUI* ui) {
        ui->SetEnabled((app->modeFlags & mode::ScannerAvailable) != 0);
    };
    RegisterCommandTable<CVexmora4App>(CommandTarget::Application,
                                       {
                                           {commands::Scan, &CVexmora4App::OnAcquire, needsScanner},
                                           {commands::SelectScanner, &ChooseScanner, needsScanner},
                                           ScanDialogCommand(commands::UseOwnScanDialog, false),
                                           ScanDialogCommand(commands::UseScannerDialog, true),
                                       });
}

void CVexmora4App::OnAcquire()
{
    if (GetBool(app_setting::SelectScannerFirst)) {
        // The setting is cleared before the question, so a user who cancels it is not asked by the
        // next scan either.
        SetBool(app_setting::SelectScannerFirst, false);
        if (!SelectScanner())
            return;
    }
    if (UsesScannersOwnDialog()) {
        MessageBoxText(
            CString(QObject::tr("Scan interface is not available.\n"
                                "Please choose Vexmora's interface in File > Scan Music > Select Scanner...")),
            box::Error);
        return;
    }
    // Pages that could not be saved are still there, and the user chooses again.
    for (ImageList pages = RunScanDialog(); !pages.empty();) {
        // Only an empty list ends the loop. A way on that leaves pages behind, or a refused
        // discard, leads back to this question.
        const int choice = CPostScanDlg().RunModal();
        if (choice == CPostScanDlg::SaveAndRecognise)
            SaveScannedPagesAndRecognise(pages);
        else if (choice == CPostScanDlg::OpenInImageEditor)
            OpenScannedPagesInImageEditor(pages);
        else if (MayDiscardScannedPages(pages.size()))
            pages.clear();
    }
}

void CVexmora4App::SaveScannedPagesAndRecognise(ImageList& pages)
{
    uint32_t chosen = 0;
    const CString typed = AskSaveFileName(file_type::TiffUncompressed | file_type::TiffGroup4, file_type::TiffGroup4,
                                          GetString(app_setting::ImageFolder) + "/", &chosen);
    const CString path = WithTiffExtension(typed);
    // Returning with the pages untouched brings the user back to the choice in OnAcquire.
    // MayWriteInstead gets both names, because the extension may lead to another file than the one
    // typed.
    if (typed.IsEmpty() || !MayWriteInstead(path.ToQString(), typed.ToQString()))
        return;
    SetString(app_setting::ImageFolder, PathDirectoryPart(path));
    CString reason;
    if (!WriteScannedPages(path, pages, chosen == file_type::TiffUncompressed ? TiffUncompressed : TiffGroup4, reason))
        return TellOfFailedSave(path, reason);
    // The file holds the pages now, so OnAcquire is done with them even if recognition yields no
    // score.
    pages.clear();
    AddRecentFile(path);
    RecogniseImageFile(path);
}

void CVexmora4App::OpenScannedPagesInImageEditor(ImageList& pages)
{
    while (!pages.empty()) {
        auto* document = static_cast<CImageDoc*>(NewDocument(window_kind::Image));
        if (document == nullptr)
            return;
        // Each round fills one document. Were MaxPages 10, 23 scanned pages would go into
        // documents of 10, 10 and 3.
        const auto rest = pages.begin() + std::min(int(pages.size()), CImageDoc::MaxPages);
        for (auto page = pages.begin(); page != rest; ++page)
            document->AppendPage(std::move(*page));
        // The moved pages are erased at once, so if the next NewDocument returns null, the list
        // holds exactly the pages that no document has.
        pages.erase(pages.begin(), rest);
        document->SetModified(true);
        document->SetCurrentPage(0);
        document->SetModeAndRefresh(ImageTool::Select);
    }
}

} // namespace vx

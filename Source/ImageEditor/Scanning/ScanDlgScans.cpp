// The previews and final scans of the scan dialog, and the questions between them.

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Framework/IO/PropertiesOwner.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageRotation.h"
#include "ImageEditor/ImageSettings.h"
#include "ImageEditor/PageLight.h"
#include "ImageEditor/Scanning/FaintStaves.h"
#include "ImageEditor/Scanning/PostScanDlg.h"
#include "ImageEditor/Scanning/ScanDlg.h"
#include "ImageEditor/Scanning/ScannerDeviceManager.h"
#include "ImageEditor/Scanning/StaffMeasurement.h"
#include "Resources/ResourceTables.h"
#include "forms/ui_CScanDlg.h"

#include <QMessageBox>

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

enum Text : TextId
{
    BetterResolution = 306,
    ScanningCaption = 333,
    IgnoreButton = 24600,
    InitializingScanner = 24624,
    ScannerNotReady = 24633,
    Prescanning = 24635,
    Deskewing = 24685,
    ResetButton = 24748
};

constexpr int PreviewResolution = 100;
constexpr int BrightnessLimit = 100;
constexpr int HarmlessResolutionError = 10; // dots per inch
constexpr int MostRescansInARow = 2;        // the scanner may not have the resolution that is asked for

CScannerDeviceManager& Scanner() { return CScannerDeviceManager::Instance(); }

/// In grey; empty when the scan has failed or was cancelled.
ToolkitImage ScanGreyPage()
{
    ToolkitImage page = Scanner().ScanImage().Detach();
    return ConvertToGrey(page) == ImageOk ? std::move(page) : ToolkitImage();
}

/// With set bits for ink; empty when there is no memory for it.
ToolkitImage InBlackAndWhite(const ToolkitImage& grey)
{
    const BusyState busy;
    ToolkitImage page;
    if (CopyImage(page, grey) != ImageOk)
        return {};
    TakeShadowsFromPage(page);
    return ConvertToBilevel(page, FindAutoThreshold(page)) == ImageOk ? std::move(page) : ToolkitImage();
}

/// With the reason, when the scanner has given one.
CString NotReadyMessage()
{
    const CString& reason = Scanner().GetFailureReason();
    return reason.IsEmpty() ? StringTableText(ScannerNotReady) : StringTableText(ScannerNotReady) + "\n" + reason;
}

} // namespace

void CScanDlg::PushScanSettings(int dpi)
{
    ScanSettings settings = Scanner().GetScanSettings();
    settings.bitDepth = ImageSettings().GetInt(app_setting::ScanBitsPerPixel);
    if (settings.bitDepth > 1)
        settings.colourMode = ScannerColourMode::Greyscale;
    settings.xResolution = settings.yResolution = float(dpi);
    settings.brightness = float(std::clamp(brightness, -BrightnessLimit, BrightnessLimit));
    settings.contrast = 0;
    settings.lowerLimit = -BrightnessLimit;
    settings.upperLimit = BrightnessLimit;
    Scanner().SetScanSettings(settings);
    Scanner().ApplyScanSettings();
}

// Previews

/// Both the scanner's being ready and the dialog's showing ask for one, and may do so together.
void CScanDlg::StartAutomaticPreview()
{
    if (form->autoPreviewBox->isChecked() && !std::exchange(isPreviewPosted, true))
        PostGuardedCall(&CScanDlg::OnPreview);
}

void CScanDlg::OnPreview()
{
    if (!Scanner().IsConnected()) {
        ClearPreview();
        MessageBoxById(ScannerNotReady, box::Information);
        return EnableButtons(true);
    }
    ShowStatus(StringTableText(Prescanning));
    PushScanSettings(PreviewResolution);
    if (const ToolkitImage scanned = ScanGreyPage(); !scanned.IsEmpty())
        ShowPreviewImage(scanned);
    else if (!Scanner().WasScanCancelled())
        MessageBoxText(NotReadyMessage(), box::Information);
}

void CScanDlg::ShowPreviewImage(const ToolkitImage& grey)
{
    rawPreview = InBlackAndWhite(grey);
    InvertImage(rawPreview);
    StaffGeometry staves = MeasureFaintStaves(grey).value_or(StaffGeometry());
    if (staves.spacing == 0) // they may have four lines only
        staves.deskewAngle = MeasureStaffLines(rawPreview, staves.spacing);
    CopyImage(processedPreview, rawPreview);
    if (staves.deskewAngle != 0)
        ShearRotate(processedPreview, staves.deskewAngle);

    const int estimate = SuggestScanResolution(rawPreview, staves.spacing);
    const bool hasSuggestion = estimate != GetImageResolutionY(rawPreview);
    suggestedResolution = hasSuggestion ? estimate : resolution;
    form->autoResolutionBox->setEnabled(hasSuggestion);
    // An empty glass only switches it off until the next preview.
    if (form->autoResolutionBox->isChecked() || awaitsSuggestion) {
        awaitsSuggestion = !hasSuggestion;
        form->autoResolutionBox->setChecked(hasSuggestion);
        OnAutoResolutionChanged();
    }

    RenderPreview();
    OnCroppingChanged();
}

// Final scans

void CScanDlg::OnFinalScan()
{
    if (!Scanner().IsConnected())
        return OnScanFailed(false);
    ShowStatus(StringTableText(InitializingScanner));
    PushScanSettings(resolution);
    AcquirePage();
}

void CScanDlg::AcquirePage()
{
    ToolkitImage page = ScanGreyPage();
    if (page.IsEmpty())
        return OnScanFailed(Scanner().WasScanCancelled());
    if (!form->autoResolutionBox->isChecked())
        manualResolution = resolution;

    // The page is measured anew: there may be no preview, or one of the sheet before.
    ToolkitImage measured = InBlackAndWhite(page);
    NormalizeBilevelPalette(measured);
    int spacing = 0;
    const double deskewAngle = MeasureStaffLines(measured, spacing);
    if (WantsOtherResolution(GetImageResolutionY(measured), SuggestScanResolution(measured, spacing)))
        return; // the user scans it again

    ClearPreview();
    CorrectPage(page, deskewAngle);
    pages.push_back(std::move(page));
    if (isMultiPage)
        AskForNextPage();
    else
        Finish();
}

/// Asks when the page's staves call for another resolution, and sets that if the user agrees.
bool CScanDlg::WantsOtherResolution(int used, int better)
{
    if (std::abs(better - used) <= HarmlessResolutionError || suggestionsAccepted >= MostRescansInARow) {
        suggestionsAccepted = 0;
        return false;
    }
    CString question;
    question.FormatById(BetterResolution, better);
    if (CCheckedMessageBox(this).ShowYesNo(ScanningCaption, question, ResetButton, IgnoreButton) != answer::Yes)
        return false;
    ++suggestionsAccepted;
    SetResolution(better);
    return true;
}

void CScanDlg::CorrectPage(ToolkitImage& page, double deskewAngle)
{
    const BusyState busy;
    if (form->deskewBox->isChecked() && deskewAngle != 0) {
        ShowStatus(StringTableText(Deskewing));
        form->labelStatus->repaint();
        ShearRotate(page, deskewAngle);
        ShowStatus({});
    }
    if (form->invertBox->isChecked())
        InvertImage(page);
}

/// The pages that were scanned before are kept, whatever has happened to this one.
void CScanDlg::OnScanFailed(bool wasCancelled)
{
    if (!wasCancelled && MessageBoxText(NotReadyMessage(), box::RetryCancel | box::Information) == answer::Retry)
        PostGuardedCall(&CScanDlg::OnFinalScan);
    else if (pages.empty())
        EndWithResult(answer::Cancel);
    else
        AskForNextPage();
}

void CScanDlg::AskForNextPage()
{
    const QString text =
        QCoreApplication::translate("CScanDlg", "Place next page into scanner.\nNumber of pages scanned: %1");
    QMessageBox question(QMessageBox::Warning, QCoreApplication::translate("CScanDlg", "Scan"), text.arg(pages.size()),
                         QMessageBox::NoButton, GetWidget());
    QPushButton* next =
        question.addButton(QCoreApplication::translate("CScanDlg", "Next Page"), QMessageBox::AcceptRole);
    QPushButton* finish =
        question.addButton(QCoreApplication::translate("CScanDlg", "Finish"), QMessageBox::ActionRole);
    QPushButton* cancel =
        question.addButton(QCoreApplication::translate("CScanDlg", "Cancel"), QMessageBox::RejectRole);
    question.setEscapeButton(finish); // closing the box must not cost the pages
    do
        question.exec();
    while (question.clickedButton() == cancel && !MayDiscardScannedPages(pages.size()));

    ShowStatus({});
    if (question.clickedButton() == next)
        StartAutomaticPreview();
    else if (question.clickedButton() == cancel)
        pages.clear();
    else
        Finish();
}

void CScanDlg::Finish()
{
    SaveScanSettings();
    EndWithResult(answer::Ok);
}

} // namespace vx

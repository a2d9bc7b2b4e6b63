#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "ImageEditor/PreviewWnd.h"
#include "ImageEditor/Scanning/ScanAreaSelection.h"

namespace Ui {
class CScanDlg;
}

namespace vx {

/// Scans pages of music one after the other. A quick preview of each tells which resolution it needs.
/// The scanner is connected for as long as this object lives.
class CScanDlg : public CDialog
{
    VX_CLASS(CScanDlg, CDialog)

public:
    explicit CScanDlg(CWnd* parentWindow = nullptr);
    ~CScanDlg() override;

    ImageList pages; ///< In grey and in the order of their scanning. Empty unless the dialog has ended with OK.

    // The dialog and its options: ScanDlg.cpp
    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void Cancel() override; ///< Asks what is to become of the pages, if there are any.
    void OnShowWindow(bool shown, uint32_t reason) override;
    void OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar) override;
    void OnTimer(uint32_t id) override;

    // The preview and the frame on it: ScanDlgPreview.cpp. These events are those of the preview control.
    void OnSize(uint32_t kind, int width, int height) override;
    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnMouseMove(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;

private:
    using Action = void (CScanDlg::*)();

    // ScanDlg.cpp
    void RunAlone(Action action);
    void PostGuardedCall(Action action);
    void ConnectScannerSignals();
    bool SelectStoredScanner();
    void OnSelectScanner();
    void OnScannerReady();
    void UpdateDeviceLabel(const QString& id);
    void ShowDeviceName(const CString& name);
    void ShowStatus(const CString& text);
    void EnableButtons(bool on);

    void LoadScanSettings();
    void SaveScanSettings();
    void OnResetToDefault();
    void OnAutoResolutionChanged();
    void SetResolution(int dpi);

    // ScanDlgPreview.cpp
    bool HasPreview() const { return !rawPreview.IsEmpty(); }
    void RenderPreview();
    void ClearPreview();
    void OnDeskewChanged();
    void OnInvertChanged();
    void OnCroppingChanged();
    void ShowSelection();
    CPoint ToPreviewPoint(CPoint point) const;

    // Scanning: ScanDlgScans.cpp
    void PushScanSettings(int dpi);
    void StartAutomaticPreview();
    void OnPreview();
    void ShowPreviewImage(const ToolkitImage& grey);
    void OnFinalScan();
    void AcquirePage();
    bool WantsOtherResolution(int used, int better);
    void CorrectPage(ToolkitImage& page, double deskewAngle);
    void OnScanFailed(bool wasCancelled);
    void AskForNextPage();
    void Finish();

    Ui::CScanDlg* form = nullptr; ///< Lives as long as the window.
    CPreviewWnd preview;
    bool isAtWork = false; ///< See RunAlone.
    bool isPreviewPosted = false;
    bool isFirstShow = true;

    int resolution = 0;            ///< Of the next final scan, in dots per inch.
    int manualResolution = 0;      ///< The last one that was used while it was not automatic.
    int suggestedResolution = 0;   ///< By the last preview; 0 before the first.
    bool awaitsSuggestion = false; ///< The user wants one, but the last preview had none.
    int suggestionsAccepted = 0;   ///< How often in a row the user has agreed to scan a page again.
    int brightness = 0;
    bool isMultiPage = true; ///< Otherwise the dialog ends with its first page.

    // The last preview, with set bits for paper
    ToolkitImage rawPreview;
    ToolkitImage processedPreview; ///< Straightened.
    ScanAreaSelection selection;
};

} // namespace vx

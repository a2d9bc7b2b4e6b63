/*
 * Sets up the scan dialog, connects it to the scanner and keeps its options. Button clicks and
 * posted calls pass through RunAlone, which lets one action run at a time and drops the others. A
 * scanner that becomes ready enables the buttons and asks for a preview, as does the first showing
 * of the dialog. The options go from the settings into the boxes and members when the dialog
 * opens, and back when it finishes with its pages.
 */
#include "ImageEditor/Scanning/ScanDlg.h"

#include "Framework/Controls/ScrollInfo.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Framework/Threads/GuiTasks.h"
#include "ImageEditor/ImageSettings.h"
#include "ImageEditor/Scanning/ScanSelectSourceDlg.h"
#include "ImageEditor/Scanning/ScannerDeviceManager.h"
#include "ImageEditor/Scanning/StaffMeasurement.h"
#include "ImageEditor/Scanning/TrailingDots.h"
#include "forms/ui_CScanDlg.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace vx {

namespace {

constexpr int PreviewControl = 1088;
constexpr int DotsTimer = 8;
constexpr int DefaultResolution = 300;
constexpr int DefaultBrightness = -25;
constexpr int ResolutionPage = 25; // a click beside the handle goes to the next multiple of this

// Loading and saving both walk this table, so a new option with a box needs just one more row.
constexpr std::pair<uint32_t, QCheckBox * Ui::CScanDlg::*> OptionBoxes[] = {
    {app_setting::ScanDeskews, &Ui::CScanDlg::deskewBox},
    {app_setting::ScanPreviewsAutomatically, &Ui::CScanDlg::autoPreviewBox},
    {app_setting::ScanFindsArea, &Ui::CScanDlg::croppingBox},
    {app_setting::ScanInverts, &Ui::CScanDlg::invertBox},
    {app_setting::ScanFindsResolution, &Ui::CScanDlg::autoResolutionBox},
};

int ResolutionAfterScroll(int dpi, uint32_t code, int position)
{
    switch (code) {
    case scroll::PageUp:
        // The 1 taken off makes a multiple move on: 300 gives 299 / 25 * 25 = 275, while 310 gives
        // 300. Going up needs no such step: 300 and 310 both give 325. SetResolution clamps what
        // leaves the range.
        return (dpi - 1) / ResolutionPage * ResolutionPage;
    case scroll::PageDown:
        return (dpi / ResolutionPage + 1) * ResolutionPage;
    default:
        return position;
    }
}

} // namespace

CScanDlg::CScanDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CScanDlg>(*this, [this](Ui::CScanDlg& made) {
        form = &made;
        // The box for automatic previews has no action, because it is read when the next preview
        // is asked for.
        const std::pair<QAbstractButton*, Action> buttons[] = {
            {form->finalScanButton, &CScanDlg::OnFinalScan},
            {form->previewButton, &CScanDlg::OnPreview},
            {form->resetButton, &CScanDlg::OnResetToDefault},
            {form->selectScanner, &CScanDlg::OnSelectScanner},
            {form->deskewBox, &CScanDlg::OnDeskewChanged},
            {form->croppingBox, &CScanDlg::OnCroppingChanged},
            {form->invertBox, &CScanDlg::OnInvertChanged},
            {form->autoResolutionBox, &CScanDlg::OnAutoResolutionChanged},
        };
        // The action is copied into the lambda, since the table is gone by the time of a click.
        for (const auto& [button, action] : buttons)
            connect(button, &QAbstractButton::clicked, this, [this, run = action] { RunAlone(run); });
    });
}

CScanDlg::~CScanDlg() { CScannerDeviceManager::Instance().DisconnectDevice(); }

void CScanDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    // Without tracking, Qt reports moves only while a button is held, and the cursor could not
    // change over the edges of the frame.
    form->previewFrame->setMouseTracking(true);
    RouteQtEvents({QEvent::MouseButtonPress, QEvent::MouseButtonRelease, QEvent::MouseMove, QEvent::Resize},
                  form->previewFrame);
    RouteQtEvents({QEvent::Show});
    StartTimer(DotsTimer, DotsInterval);

    form->resolutionBar->setRange(LeastScanResolution, MostScanResolution);
    // The two handlers after this read the boxes and manualResolution, so the settings must be
    // loaded first. The range of the bar is set even earlier, because a Qt slider cuts its value
    // to the range it has.
    LoadScanSettings();
    OnAutoResolutionChanged();
    OnInvertChanged();
    ClearPreview();
    EnableButtons(false);

    // Comes before the connecting, so that a ready signal sent during it is not missed, and after
    // the buttons are disabled, so that they are not switched off again.
    ConnectScannerSignals();
    if (!SelectStoredScanner())
        RunAlone(&CScanDlg::OnSelectScanner);
}

void CScanDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, PreviewControl, preview);
}

void CScanDlg::OnShowWindow(bool shown, uint32_t reason)
{
    CDialog::OnShowWindow(shown, reason);
    // A preview that was posted before the dialog became visible may have been dropped, so the
    // first showing asks again.
    if (shown && std::exchange(isFirstShow, false))
        StartAutomaticPreview();
}

void CScanDlg::Cancel()
{
    if (isAtWork)
        return;
    // The question may finish the dialog, ask for another page or clear the pages. Only cleared
    // pages lead on to the real cancelling below.
    if (!pages.empty())
        RunAlone(&CScanDlg::AskForNextPage);
    if (pages.empty())
        CDialog::Cancel();
}

/// Scans and questions run event loops of their own, in which clicks and posted calls still arrive. None of those may
/// begin a second scan or end the dialog: they are dropped.
void CScanDlg::RunAlone(Action action)
{
    if (isAtWork)
        return;
    // The flag is reset when the action returns or throws; otherwise the dialog would ignore every
    // later click and could not be cancelled.
    const QScopedValueRollback whileAtWork(isAtWork, true);
    (this->*action)();
}

/// Runs the action from the event loop, if the dialog is still open then.
void CScanDlg::PostGuardedCall(Action action)
{
    // An action cannot start another through RunAlone while it is running itself. Posting lets it
    // return first, as the retry after a failed scan needs.
    PostTask([this, action, alive = WndPointer(this)] {
        if (!alive)
            return;
        // Cleared before the test for visibility, so that a dropped preview does not block later
        // ones.
        isPreviewPosted = false;
        if (IsVisible())
            RunAlone(action);
    });
}

// The scanner

void CScanDlg::ConnectScannerSignals()
{
    const CScannerSignals* scanner = CScannerDeviceManager::Instance().GetSignals();
    if (scanner == nullptr)
        return;
    connect(scanner, &CScannerSignals::status, this, &CScanDlg::ShowStatus);
    connect(scanner, &CScannerSignals::ready, this, &CScanDlg::OnScannerReady);
    // Passing this as the context makes Qt cut the connection when the dialog is destroyed; the
    // lambda would otherwise use a dead pointer.
    connect(scanner, &CScannerSignals::unready, this, [this] { EnableButtons(false); });
    connect(scanner, &CScannerSignals::deviceChanged, this, &CScanDlg::UpdateDeviceLabel);
}

// Returns false when no scanner is stored or it cannot be connected; OnInitDialog then lets the
// user choose one.
bool CScanDlg::SelectStoredScanner()
{
    const ScannerDeviceInfo stored = LoadSelectedScanner();
    if (stored.id.IsEmpty())
        return false;
    const BusyState busy;
    ShowStatus(QCoreApplication::translate("CScanDlg", "Selecting device..."));
    const bool isConnected = CScannerDeviceManager::Instance().ConnectDevice(stored.id);
    ShowDeviceName(isConnected ? stored.name : CString());
    return isConnected;
}

void CScanDlg::OnSelectScanner()
{
    // The dialog cannot be the parent before it is shown, as when OnInitDialog calls this. A
    // choice that fails to connect just leaves the name empty, and the user is not asked again.
    if (SelectScanner(IsVisible() ? this : nullptr))
        SelectStoredScanner();
}

void CScanDlg::OnScannerReady()
{
    EnableButtons(true);
    StartAutomaticPreview();
}

void CScanDlg::UpdateDeviceLabel(const QString& id)
{
    const auto& devices = CScannerDeviceManager::Instance().GetDeviceList();
    const auto found = std::find_if(devices.begin(), devices.end(),
                                    [&](const ScannerDeviceInfo& device) { return device.id == CString(id); });
    ShowDeviceName(found != devices.end() ? found->name : CString());
}

void CScanDlg::ShowDeviceName(const CString& name)
{
    QLabel& label = *form->labelDevice;
    // Cut to the minimum width, so that a long name does not need a wider label; the tooltip has
    // it in full.
    label.setText(label.fontMetrics().elidedText(name.ToQString(), Qt::ElideRight, label.minimumWidth()));
    label.setToolTip(name.ToQString());
}

void CScanDlg::ShowStatus(const CString& text)
{
    if (GetWidget() != nullptr) // that of a scan comes from another thread, and may be late
        form->labelStatus->setText(text.ToQString());
}

// The label's own text is the state of the animation: each tick reads it and writes back the next
// step.
void CScanDlg::OnTimer(uint32_t) { ShowStatus(AnimateTrailingDots(form->labelStatus->text())); }

/// Cancel is not among them: the user must be able to leave a dialog that has no scanner.
void CScanDlg::EnableButtons(bool on)
{
    for (QPushButton* button : {form->previewButton, form->finalScanButton, form->resetButton})
        button->setEnabled(on);
}

// The options

void CScanDlg::LoadScanSettings()
{
    const IPropertiesOwner& settings = ImageSettings();
    manualResolution = settings.GetInt(app_setting::ScanResolution);
    brightness = settings.GetInt(app_setting::ScanBrightness);
    const uint32_t options = settings.GetDword(app_setting::ScanOptions);
    for (const auto& [bit, box] : OptionBoxes)
        (form->*box)->setChecked((options & bit) != 0);
    // This option has no box, so it is read apart from the table.
    isMultiPage = (options & app_setting::ScanTakesSeveralPages) != 0;
}

void CScanDlg::SaveScanSettings()
{
    IPropertiesOwner& settings = ImageSettings();
    settings.SetInt(app_setting::ScanResolution, manualResolution);
    settings.SetInt(app_setting::ScanBrightness, brightness);
    // Starts from the stored bits, so that options without a box keep theirs.
    uint32_t options = settings.GetDword(app_setting::ScanOptions);
    for (const auto& [bit, box] : OptionBoxes)
        options = (form->*box)->isChecked() ? options | bit : options & ~bit;
    // A preview without a suggestion has unchecked the box, not the user, so the wish for an
    // automatic resolution is saved all the same.
    if (awaitsSuggestion)
        options |= app_setting::ScanFindsResolution;
    settings.SetDword(app_setting::ScanOptions, options);
}

void CScanDlg::OnResetToDefault()
{
    manualResolution = DefaultResolution;
    brightness = DefaultBrightness;
    isMultiPage = true;
    form->deskewBox->setChecked(true);
    form->croppingBox->setChecked(true);
    // In Qt, setChecked does not emit clicked, so the handlers must be called here. The cropping
    // handler also replaces a frame that the user has drawn.
    OnDeskewChanged();
    OnCroppingChanged();
    OnAutoResolutionChanged();
}

void CScanDlg::OnAutoResolutionChanged()
{
    const bool isAutomatic = form->autoResolutionBox->isChecked();
    // Before the first preview the suggestion is 0, and the manual value stands in even when the
    // box is checked.
    SetResolution(isAutomatic && suggestedResolution > 0 ? suggestedResolution : manualResolution);
    form->resolutionBar->setEnabled(!isAutomatic);
    form->resolutionLabel->setEnabled(!isAutomatic);
}

void CScanDlg::OnHorizontalScroll(uint32_t code, int position, CWnd*)
{
    // Leaves manualResolution as it is; a final scan takes the new value over when the box is not
    // checked.
    SetResolution(ResolutionAfterScroll(resolution, code, position));
}

void CScanDlg::SetResolution(int dpi)
{
    resolution = std::clamp(dpi, LeastScanResolution, MostScanResolution);
    form->resolutionBar->setValue(resolution);
    form->resolutionLabel->setText(QStringLiteral("%1 dpi").arg(resolution));
}

} // namespace vx

/*
 * Shows the scanners known to CScannerDeviceManager and stores the one chosen with OK in the
 * settings. The list is filled at once from the devices already known, and again when
 * deviceListRefreshed reports that a background search has ended; the selection is carried over
 * from one filling to the next. Opening the dialog starts a search only when the known devices are
 * stale. No device is connected here.
 */
#include "ImageEditor/Scanning/ScanSelectSourceDlg.h"

#include "Framework/IO/PropertiesOwner.h"
#include "ImageEditor/ImageSettings.h"
#include "ImageEditor/Scanning/ScannerDeviceManager.h"
#include "ImageEditor/Scanning/TrailingDots.h"
#include "forms/ui_CScanSelectSourceDlg.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int StatusLabel = 1094;
constexpr int DotsTimer = 8;
constexpr int GreyBitsPerPixel = 8;

} // namespace

CScanSelectSourceDlg::CScanSelectSourceDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CScanSelectSourceDlg>(*this, [this](Ui::CScanSelectSourceDlg& form) {
        list = form.listWidget;
        refreshButton = form.btnRefresh;
        connect(refreshButton, &QPushButton::clicked, this, &CScanSelectSourceDlg::StartRefresh);
    });
}

void CScanSelectSourceDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    StartTimer(DotsTimer, DotsInterval);
    const CScannerDeviceManager& scanners = CScannerDeviceManager::Instance();
    if (const CScannerSignals* scanner = scanners.GetSignals())
        connect(scanner, &CScannerSignals::deviceListRefreshed, this, &CScanSelectSourceDlg::OnRefreshed);
    // The search runs in the background, so the filling below does not wait for it: it shows the
    // devices of the last search until OnRefreshed replaces them.
    if (scanners.IsDeviceListStale())
        StartRefresh();
    FillDeviceList();
}

void CScanSelectSourceDlg::StartRefresh()
{
    SetDialogItemText(StatusLabel,
                      CString(QCoreApplication::translate("CScanSelectSourceDlg", "Refreshing device list.")));
    refreshButton->setEnabled(false);
    CScannerDeviceManager::Instance().RefreshDeviceList();
}

void CScanSelectSourceDlg::OnRefreshed()
{
    // A search can outlast the window, and its signal may then find no widgets to fill.
    if (GetWidget() == nullptr)
        return;
    FillDeviceList();
    if (list->selectedItems().isEmpty())
        list->setCurrentRow(0);
    const CString status = list->count() > 0
                               ? QCoreApplication::translate("CScanSelectSourceDlg", "Device list refreshed")
                               : QCoreApplication::translate("CScanSelectSourceDlg", "No scanner was found");
    SetDialogItemText(StatusLabel, status);
    refreshButton->setEnabled(true);
}

void CScanSelectSourceDlg::FillDeviceList()
{
    const CScannerDeviceManager& scanners = CScannerDeviceManager::Instance();
    // The user may have chosen one already while the list was being refreshed.
    const QListWidgetItem* chosen = list->selectedItems().value(0);
    // The row selected now comes before the connected device, and that before the stored scanner.
    // The id is copied here because clear() below deletes the item that chosen points to.
    CString selectedId =
        chosen != nullptr ? CString(chosen->data(Qt::UserRole).toString()) : scanners.GetConnectedDeviceId();
    if (selectedId.IsEmpty())
        selectedId = LoadSelectedScanner().id;

    list->clear();
    const auto& devices = scanners.GetDeviceList();
    for (const ScannerDeviceInfo& device : devices) {
        // A device counts itself, so only a count above 1 means a shared name. Two entries
        // "Flatbed" with the ids a:1 and b:1 become "Flatbed (a:1)" and "Flatbed (b:1)".
        const bool hasTwin = std::count_if(devices.begin(), devices.end(), [&](const ScannerDeviceInfo& other) {
                                 return other.name == device.name;
                             }) > 1; // or one device has two drivers
        const QString name = device.name.ToQString();
        auto* item =
            new QListWidgetItem(hasTwin ? QStringLiteral("%1 (%2)").arg(name, device.id.ToQString()) : name, list);
        item->setData(Qt::UserRole, device.id.ToQString());
        item->setToolTip(device.description.ToQString());
        if (device.id == selectedId)
            list->setCurrentItem(item);
    }
}

void CScanSelectSourceDlg::OnOK()
{
    // Without a selection the first row is taken. An empty list gives null, and the stored scanner
    // stays as it was.
    if (const QListWidgetItem* item = list->selectedItems().value(0, list->item(0)))
        StoreSelectedScanner({item->data(Qt::UserRole).toString(), item->text(), item->toolTip()});
    CDialog::OnOK();
}

void CScanSelectSourceDlg::OnTimer(uint32_t)
{
    SetDialogItemText(StatusLabel, AnimateTrailingDots(GetDialogItemText(StatusLabel)));
}

bool SelectScanner(CWnd* parentWindow)
{
    ImageSettings().SetInt(app_setting::ScanBitsPerPixel, GreyBitsPerPixel);
    return CScanSelectSourceDlg(parentWindow).RunModal() == answer::Ok;
}

} // namespace vx

/*
 * Keeps the list of scanners and runs scans, leaving the device work to a replaceable service. A
 * refresh lists the devices on a worker thread and posts the result back, so that devices and
 * isRefreshing change on the GUI thread alone. A scan first has the device handed over, then runs
 * as a progress job, whose receivers turn the service's signals into progress steps, cancellation
 * and failureReason.
 */
#include "ImageEditor/Scanning/ScannerDeviceManager.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Framework/Platform/Log.h"
#include "Framework/Threads/GuiTasks.h"
#include "ImageEditor/ImageSettings.h"
#include "ImageEditor/Scanning/ScannerDeviceManagerPimplSane.h"

#include <thread>

namespace vx {

namespace {

constexpr std::chrono::milliseconds RefreshDelay(500); // long enough to see that something happens
constexpr std::chrono::seconds DeviceListLife(120);

} // namespace

CScannerDeviceManager& CScannerDeviceManager::Instance()
{
    static CScannerDeviceManager manager;
    return manager;
}

CScannerDeviceManager::CScannerDeviceManager() : implementation(std::make_unique<CScannerDeviceManagerPimplSane>()) {}

void CScannerDeviceManager::SetImplementation(std::unique_ptr<CScannerDeviceManagerPimpl> service)
{
    // The worker holds a reference to the old service, which must therefore outlive it. A result
    // already posted is dropped in RefreshTask when it finds isRefreshing false.
    if (pendingRefresh.valid())
        pendingRefresh.wait();
    isRefreshing = false;
    devices.clear();
    implementation = std::move(service);
}

CScannerSignals* CScannerDeviceManager::GetSignals() const
{
    return implementation ? &implementation->GetSignals() : nullptr;
}

// The devices

bool CScannerDeviceManager::IsDeviceListStale() const
{
    // An empty list is stale whatever its age, so a search that found nothing does not count as
    // fresh. A filled one is good for 120 seconds, counted from the start of its search.
    return devices.empty() || Clock::now() - lastRefresh > DeviceListLife;
}

void CScannerDeviceManager::RefreshDeviceList()
{
    if (!implementation)
        return;
    if (std::exchange(isRefreshing, true)) {
        VX_LOG(Info) << "Refreshing device list still in progress";
        return;
    }
    lastRefresh = Clock::now();
    pendingRefresh = std::async(std::launch::async, [this, &service = *implementation] { RefreshTask(service); });
}

void CScannerDeviceManager::RefreshTask(CScannerDeviceManagerPimpl& service)
{
    std::this_thread::sleep_for(RefreshDelay);
    // ListDevices is called while the capture is initialised, so still on the worker thread; only
    // the body waits for the GUI thread.
    PostTask([this, found = service.ListDevices()] {
        if (!std::exchange(isRefreshing, false))
            return; // the service has ended meanwhile
        devices = found;
        emit GetSignals()->deviceListRefreshed();
    });
}

// The connection

bool CScannerDeviceManager::ConnectDevice(const CString& id)
{
    if (!implementation || !implementation->ConnectDevice(id))
        return false;
    emit GetSignals()->deviceChanged(id.ToQString());
    return true;
}

void CScannerDeviceManager::DisconnectDevice()
{
    if (implementation)
        implementation->DisconnectDevice();
}

CString CScannerDeviceManager::GetConnectedDeviceId() const
{
    return implementation ? implementation->GetConnectedDeviceId() : CString();
}

// Scanning

void CScannerDeviceManager::ApplyScanSettings()
{
    if (implementation)
        implementation->ApplyScanSettings(scanSettings);
}

CImage CScannerDeviceManager::ScanImage()
{
    failureReason.Clear();
    if (!implementation)
        return {};
    CImage page;
    CProgressInterface job([&](CProgressInterface& progress) {
        // Scan emits on this same thread, so Qt calls the lambdas directly. A queued call could
        // not hand cancelled back to the transfer that waits for it.
        const QObject receiver; // of this thread, and as long as the scan
        QObject::connect(GetSignals(), &CScannerSignals::progress, &receiver,
                         [&](bool, float percent, bool& cancelled) {
                             progress.SetProgressStep(int(percent));
                             cancelled = progress.IsProgressCancelled();
                         });
        QObject::connect(GetSignals(), &CScannerSignals::failed, &receiver,
                         [this](const QString& reason) { failureReason = reason; });
        // With a range of 100 the percentage serves as the step: 42.7 sets step 42.
        progress.PushProgressRange(100);
        page.Attach(implementation->Scan());
        progress.PopProgressRange();
        return !page.IsEmpty();
    });
    // Each scan needs its own hand-over, made before the job calls Scan, which uses it up.
    implementation->MarshalForThread();
    job.RunProgressJob();
    scanCancelled = job.IsProgressCancelled();
    return page;
}

bool CScannerDeviceManager::WasScanCancelled() const
{
    // A scan can be cancelled in the progress dialog or at the device, and the service knows of
    // the latter.
    return implementation && (scanCancelled || implementation->WasCancelled());
}

// The scanner that the user has chosen

ScannerDeviceInfo LoadSelectedScanner()
{
    const IPropertiesOwner& settings = ImageSettings();
    return {settings.GetString(app_setting::ScannerId), settings.GetString(app_setting::ScannerName),
            settings.GetString(app_setting::ScannerDescription)};
}

// LoadSelectedScanner reads the same three keys, so a change to them has to be made in both.
void StoreSelectedScanner(const ScannerDeviceInfo& scanner)
{
    IPropertiesOwner& settings = ImageSettings();
    settings.SetString(app_setting::ScannerId, scanner.id);
    settings.SetString(app_setting::ScannerName, scanner.name);
    settings.SetString(app_setting::ScannerDescription, scanner.description);
}

} // namespace vx

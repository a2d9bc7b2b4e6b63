#pragma once

#include "ImageEditor/Image.h"
#include "ImageEditor/Scanning/ScannerDeviceManagerPimpl.h"

#include <chrono>
#include <future>
#include <memory>
#include <vector>

namespace vx {

/// The program's one way to scanners. It owns the scanning service, remembers its devices, and scans behind a progress
/// dialog. For the GUI thread only. Without a service it has no device and does nothing.
class CScannerDeviceManager
{
public:
    static CScannerDeviceManager& Instance(); ///< The first call starts SANE, but looks for no device.

    /// Ends the service that there is and takes this one. No dialog may be open.
    void SetImplementation(std::unique_ptr<CScannerDeviceManagerPimpl> service);
    /// For the end of the program: waits for a refresh that is running, and ends the service.
    void WaitPendingTask() { SetImplementation(nullptr); }

    CScannerSignals* GetSignals() const; ///< Null without a service.
    bool IsReady() const { return implementation && implementation->IsReady(); }

    // The devices
    const std::vector<ScannerDeviceInfo>& GetDeviceList() const { return devices; } ///< As of the last refresh.
    bool IsDeviceListStale() const;
    void RefreshDeviceList(); ///< In the background; deviceListRefreshed tells when it is done.

    // The connection
    bool ConnectDevice(const CString& id);
    void DisconnectDevice();
    CString GetConnectedDeviceId() const;
    bool IsConnected() const { return implementation && implementation->IsConnected(); }
    bool IsDeviceSelected() const { return implementation && implementation->IsDeviceSelected(); }

    // Scanning
    const ScanSettings& GetScanSettings() const { return scanSettings; }
    void SetScanSettings(const ScanSettings& settings) { scanSettings = settings; }
    void ApplyScanSettings(); ///< Sends them to the device.
    CImage ScanImage();       ///< Empty when the scan has failed or was cancelled.
    bool WasScanCancelled() const;
    const CString& GetFailureReason() const { return failureReason; } ///< Of the last scan; may be empty.

private:
    using Clock = std::chrono::steady_clock;

    CScannerDeviceManager();
    void RefreshTask(CScannerDeviceManagerPimpl& service);

    std::unique_ptr<CScannerDeviceManagerPimpl> implementation;
    ScanSettings scanSettings;
    bool scanCancelled = false;
    CString failureReason;

    std::vector<ScannerDeviceInfo> devices;
    Clock::time_point lastRefresh;
    bool isRefreshing = false; ///< Until the result has reached the GUI thread.
    std::future<void> pendingRefresh;
};

/// Whether scanning is possible at all. It does not say that there is a device.
inline bool IsScannerAvailable() { return CScannerDeviceManager::Instance().IsReady(); }

// The scanner that the user has chosen, in the program's settings
ScannerDeviceInfo LoadSelectedScanner();
void StoreSelectedScanner(const ScannerDeviceInfo& scanner);

} // namespace vx

#pragma once

#include "ImageEditor/Scanning/ScannerDeviceManagerPimpl.h"

#include <atomic>
#include <memory>
#include <mutex>

namespace vx {

class SaneDevice;

/// Scanning through SANE, which runs as long as this object lives: there must be only one at a time.
///
/// SANE is not thread-safe, so all calls into it take one lock. The questions about the state do without it, and are
/// answered at once also while devices are being listed.
class CScannerDeviceManagerPimplSane : public CScannerDeviceManagerPimpl
{
public:
    CScannerDeviceManagerPimplSane();
    ~CScannerDeviceManagerPimplSane() override;

    bool IsReady() const override { return hasStarted; }
    std::vector<ScannerDeviceInfo> ListDevices() override;

    bool ConnectDevice(const CString& id) override;
    void DisconnectDevice() override;
    CString GetConnectedDeviceId() const override { return deviceId; }
    bool IsConnected() const override { return device != nullptr; }

    void ApplyScanSettings(const ScanSettings& settings) override;
    void MarshalForThread() override { isHandedOver = IsConnected(); }
    ToolkitImage Scan() override;
    bool WasCancelled() const override { return isCancelled; }

protected:
    std::unique_ptr<SaneDevice> device; ///< Changed only on the GUI thread, under the lock.

private:
    enum class Connection
    {
        Made,
        Failed,
        NotFound
    };
    Connection OpenDevice(const CString& id);
    bool OnTransferProgress(bool done, float percent);

    const bool hasStarted;
    std::mutex saneLock;
    CString deviceId;
    std::atomic<bool> isHandedOver = false;
    std::atomic<bool> isCancelled = false;
};

} // namespace vx

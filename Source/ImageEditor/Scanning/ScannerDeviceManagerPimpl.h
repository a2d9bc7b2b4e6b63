#pragma once

#include "Framework/Core/String.h"
#include "ImageEditor/ToolkitImage.h"

#include <QObject>

#include <vector>

namespace vx {

struct ScannerDeviceInfo
{
    CString id; ///< What the device is connected by.
    CString name;
    CString description;
};

enum class ScannerColourMode
{
    BlackAndWhite,
    Greyscale,
    Colour
};

/// What is asked of a device. It gets the nearest that it can do, and nothing that it has no setting for.
struct ScanSettings
{
    ScannerColourMode colourMode = ScannerColourMode::BlackAndWhite;
    int bitDepth = 0; ///< Of a whole pixel.
    float threshold = 0;
    float brightness = 0;
    float contrast = 0;
    float xResolution = 0; ///< In dots per inch.
    float yResolution = 0;

    // The brightness and contrast that stand for the two ends of the device's own scales
    float lowerLimit = 0;
    float upperLimit = 0;
};

/// What scanning reports. During a scan the signals come from its worker thread.
class CScannerSignals : public QObject
{
    Q_OBJECT

signals:
    void status(const QString& statusMessage);
    /// Connect it directly: a receiver stops the transfer by setting `cancelled`.
    void progress(bool done, float percentProgress, bool& cancelled);
    void failed(const QString& reason); ///< Why a scan gave no page, in words for the user.
    void ready();                       ///< A device has been connected.
    void unready();                     ///< It could not be connected.
    void deviceChanged(const QString& id);
    void deviceListRefreshed();
};

/// The system's scanning service, as CScannerDeviceManager sees it. ListDevices and Scan are called on worker threads,
/// all else on the GUI thread.
class CScannerDeviceManagerPimpl
{
public:
    virtual ~CScannerDeviceManagerPimpl() = default;

    virtual bool IsReady() const = 0;                         ///< The service has started; it may have no devices.
    virtual std::vector<ScannerDeviceInfo> ListDevices() = 0; ///< May take seconds.

    /// The device that was connected before stays so when there is none with this id.
    virtual bool ConnectDevice(const CString& id) = 0;
    virtual void DisconnectDevice() = 0;
    virtual CString GetConnectedDeviceId() const = 0; ///< Empty without a device.
    virtual bool IsConnected() const = 0;
    virtual bool IsDeviceSelected() const { return IsConnected(); }

    virtual void ApplyScanSettings(const ScanSettings& settings) = 0;
    /// Hands the connected device to the thread that will call Scan, for one scan.
    virtual void MarshalForThread() = 0;
    /// Returns an empty image when the scan fails or is cancelled, or when no device was handed over.
    virtual ToolkitImage Scan() = 0;
    virtual bool WasCancelled() const = 0; ///< Answers for the last scan.

    CScannerSignals& GetSignals() { return scannerSignals; }

protected:
    CScannerSignals scannerSignals;
};

} // namespace vx

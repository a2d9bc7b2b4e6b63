/*
 * Lists, connects and scans with SANE under one lock. ConnectDevice opens a device and reports the
 * outcome by signals; MarshalForThread then permits a single Scan, which transfers a page on a
 * worker thread, stamps its resolution and keeps a copy on disk. Progress goes out through a
 * signal whose receivers can set a flag, and that flag travels back to the transfer as the order
 * to stop. How a scan ended is derived from the SANE status alone.
 */
#include "ImageEditor/Scanning/ScannerDeviceManagerPimplSane.h"

#include "Framework/IO/Folders.h"
#include "Framework/Platform/Log.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Scanning/SaneDevice.h"
#include "ImageEditor/Scanning/SaneTransfer.h"

namespace vx {

namespace {

bool StartSane()
{
    SANE_Int version = 0;
    return sane_init(&version, nullptr) == SANE_STATUS_GOOD;
}

QString ReasonOfFailure(SANE_Status status)
{
    switch (status) {
    case SANE_STATUS_JAMMED:
        return CScannerSignals::tr("The paper is jammed.");
    case SANE_STATUS_NO_DOCS:
        return CScannerSignals::tr("There is no paper in the feeder.");
    case SANE_STATUS_COVER_OPEN:
        return CScannerSignals::tr("The scanner's cover is open.");
    case SANE_STATUS_DEVICE_BUSY:
        return CScannerSignals::tr("The scanner is busy.");
    case SANE_STATUS_ACCESS_DENIED:
        return CScannerSignals::tr("You are not allowed to use this scanner.");
    case SANE_STATUS_NO_MEM:
        return CScannerSignals::tr("The page is too large. Try a lower resolution.");
    default:
        return CScannerSignals::tr("The page could not be read from the scanner.");
    }
}

/// Leaves a copy of the page in the user's data folder. The scan is good also when that fails.
void KeepAsLastScan(const ToolkitImage& page)
{
    // Stays empty for a page that is not RGB or cannot be copied, and then the page itself is
    // written. The conversion needs a copy because Scan still returns the page in colour.
    ToolkitImage grey;
    if (ImageType(page) == PixelType::Rgb && CopyImage(grey, page) == ImageOk)
        ConvertToGrey(grey);
    WriteTiffImage(AppDataFilePath("ScanImage.tif"), grey.IsEmpty() ? page : grey, TiffUncompressed, false);
}

} // namespace

CScannerDeviceManagerPimplSane::CScannerDeviceManagerPimplSane() : hasStarted(StartSane()) {}

CScannerDeviceManagerPimplSane::~CScannerDeviceManagerPimplSane()
{
    // The device has to go first, since no SANE handle may be used after sane_exit.
    device.reset();
    if (hasStarted)
        sane_exit();
}

std::vector<ScannerDeviceInfo> CScannerDeviceManagerPimplSane::ListDevices()
{
    const std::lock_guard lock(saneLock);
    // SANE owns this array, which ends with a null pointer and is valid only until the next such
    // call or sane_exit. Its entries are therefore taken over while the lock is held.
    const SANE_Device** found = nullptr;
    if (!hasStarted || sane_get_devices(&found, SANE_FALSE) != SANE_STATUS_GOOD)
        return {};
    std::vector<ScannerDeviceInfo> devices;
    for (; *found != nullptr; ++found)
        devices.push_back({(*found)->name, CString((*found)->vendor) + " " + (*found)->model, (*found)->type});
    return devices;
}

// The connection

bool CScannerDeviceManagerPimplSane::ConnectDevice(const CString& id)
{
    // A device that fails to open also ends the connection there was, whereas an unknown id leaves
    // a connection to another device alone.
    switch (OpenDevice(id)) {
    case Connection::Made:
        emit scannerSignals.status(CScannerSignals::tr("Device is ready"));
        emit scannerSignals.ready();
        return true;
    case Connection::Failed:
        DisconnectDevice();
        emit scannerSignals.status(CScannerSignals::tr("Failed to connect to device"));
        emit scannerSignals.unready();
        return false;
    default:
        emit scannerSignals.unready();
        emit scannerSignals.status(CScannerSignals::tr("Device not found"));
        return false;
    }
}

/// Asks the device's own driver: looking for the id in the list of all devices would take seconds.
CScannerDeviceManagerPimplSane::Connection CScannerDeviceManagerPimplSane::OpenDevice(const CString& id)
{
    if (!hasStarted || id.IsEmpty()) // SANE would take the first device that it finds
        return Connection::NotFound;
    // This has to come before the lock below: DisconnectDevice takes the same mutex, which is not
    // recursive, and the thread would wait for itself.
    if (id == deviceId)
        DisconnectDevice(); // it can be open only once
    const std::lock_guard lock(saneLock);
    SANE_Handle handle = nullptr;
    if (const SANE_Status status = sane_open(id, &handle); status != SANE_STATUS_GOOD) {
        VX_LOG(Warning) << "Scanner " << id << ": " << sane_strstatus(status);
        return status == SANE_STATUS_INVAL ? Connection::NotFound : Connection::Failed;
    }
    // The earlier device is replaced only now that the new one is open, so a failed sane_open has
    // not touched it.
    device = std::make_unique<SaneDevice>(handle);
    deviceId = id;
    return Connection::Made;
}

void CScannerDeviceManagerPimplSane::DisconnectDevice()
{
    if (!IsConnected())
        return;
    const std::lock_guard lock(saneLock);
    device.reset();
    deviceId.Clear();
}

// Scanning

void CScannerDeviceManagerPimplSane::ApplyScanSettings(const ScanSettings& settings)
{
    if (!IsConnected())
        return;
    const std::lock_guard lock(saneLock);
    device->ApplySettings(settings);
}

ToolkitImage CScannerDeviceManagerPimplSane::Scan()
{
    // Held for the whole scan, signals included. A receiver that is called directly must not call
    // a method here that takes this lock, or it would never return.
    const std::lock_guard lock(saneLock);
    // The exchange comes first, so the hand-over is used up even when no device is connected. A
    // second Scan without a new MarshalForThread returns an empty image.
    if (!isHandedOver.exchange(false) || !IsConnected())
        return {};
    isCancelled = false;
    emit scannerSignals.status(CScannerSignals::tr("Scanning..."));

    ToolkitImage page;
    const SANE_Status status =
        TransferPage(device->GetHandle(), page, [this](float percent) { return OnTransferProgress(false, percent); });
    // The status decides, not the flag set by a receiver: a cancel that comes too late to stop the
    // transfer still counts as a completed scan.
    isCancelled = status == SANE_STATUS_CANCELLED; // also with the button on the device
    if (status == SANE_STATUS_GOOD) {
        device->StampResolution(page);
        KeepAsLastScan(page);
        VX_LOG(Info) << "Scanning: Image(" << ImageWidth(page) << "x" << ImageHeight(page) << ")";
        emit scannerSignals.status(CScannerSignals::tr("Scanning completed"));
    }
    else if (isCancelled) {
        emit scannerSignals.status(CScannerSignals::tr("Scanning cancelled"));
    }
    else {
        VX_LOG(Error) << "Scanning failed. [" << status << "] - " << sane_strstatus(status);
        emit scannerSignals.status(CScannerSignals::tr("Scanning failed"));
        emit scannerSignals.failed(ReasonOfFailure(status));
    }
    // Sent after success, cancellation and failure alike, so that receivers learn of the end. The
    // answer no longer matters.
    OnTransferProgress(true, 100);
    return page;
}

/// Returns whether the transfer is to go on.
bool CScannerDeviceManagerPimplSane::OnTransferProgress(bool done, float percent)
{
    // Stays false when no receiver sets it, and the transfer goes on. The value is read right
    // after the signal, so a receiver has to set it during the call.
    bool cancelled = false;
    emit scannerSignals.progress(done, percent, cancelled);
    return !cancelled;
}

} // namespace vx

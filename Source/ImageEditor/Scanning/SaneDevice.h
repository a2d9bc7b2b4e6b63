#pragma once

#include "ImageEditor/Scanning/AllowedValues.h"
#include "ImageEditor/Scanning/ScannerDeviceManagerPimpl.h"

#include <sane/sane.h>

#include <optional>
#include <string>
#include <vector>

namespace vx {

/// An open SANE device and its options; it is closed when this object goes. The caller holds the lock on SANE.
///
/// Setting one option may bring others, take them away or change what they allow. So an option is looked up by its name
/// each time, and one that is missing or not active is left alone.
class SaneDevice
{
public:
    explicit SaneDevice(SANE_Handle openHandle) : handle(openHandle) {}
    ~SaneDevice() { sane_close(handle); }
    SaneDevice(const SaneDevice&) = delete;
    SaneDevice& operator=(const SaneDevice&) = delete;

    SANE_Handle GetHandle() const { return handle; }

    void ApplySettings(const ScanSettings& settings); ///< Also sets the scan area to the whole bed.
    void StampResolution(ToolkitImage& page) const;   ///< Gives the page the resolution that the device is set to.

    // Single options. Setting returns whether the device has taken the value.
    std::optional<double> GetNumber(const char* name) const;
    bool SetNumber(const char* name, double value); ///< Sets the nearest value that is allowed; for switches too.
    bool SetText(const char* name, const std::string& text);

private:
    struct Option
    {
        SANE_Int index;
        const SANE_Option_Descriptor& descriptor;
    };

    std::optional<Option> FindOption(const char* name) const;
    std::optional<AllowedValues::Range> GetBounds(const char* name) const;
    std::vector<std::string> GetChoices(const char* name) const;

    void SetColourMode(ScannerColourMode mode);
    void SetResolution(const ScanSettings& settings);
    void SetScaled(const char* name, double value, const ScanSettings& settings);
    void SelectWholeBed();

    const SANE_Handle handle;
};

} // namespace vx

#pragma once

#include "ImageEditor/ToolkitImage.h"

#include <sane/sane.h>

#include <functional>

namespace vx {

/// Is told again and again how much of the page has come; always 0 when its height is unknown. Returns false to cancel.
using TransferProgress = std::function<bool(float percent)>;

/// Scans one page with the settings that the device has, into a bilevel, grey or colour image without a resolution.
/// The page is only set when the result is SANE_STATUS_GOOD. The caller holds the lock on SANE.
SANE_Status TransferPage(SANE_Handle device, ToolkitImage& page, const TransferProgress& onProgress);

} // namespace vx

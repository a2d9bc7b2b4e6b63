#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <vector>

namespace vx {

/// The scanned page behind a page of the part. The path is empty for a page that was not scanned.
struct PageImage
{
    CString path;
    uint16_t page = 0; ///< The index of the page in that file.
};

using PageImageList = std::vector<PageImage>;

} // namespace vx

#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <vector>

namespace vx {

/// The scanned page behind a page of the part. Without a path there is none.
struct PageImage
{
    CString path;
    uint16_t page = 0; ///< in that file, counted from 0
};

using PageImageList = std::vector<PageImage>;

} // namespace vx

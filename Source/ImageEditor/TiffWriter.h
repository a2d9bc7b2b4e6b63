#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

class CFile;

/// Adds bilevel and grey pages to a TIFF file or, when the file is empty, begins one. The compression is 1 (none),
/// 4 (CCITT Group 4, only for bilevel pages), 5 (LZW) or 32773 (PackBits).
int WriteTiffPages(CFile& file, const ToolkitImage* pages, size_t count, int compression);

} // namespace vx

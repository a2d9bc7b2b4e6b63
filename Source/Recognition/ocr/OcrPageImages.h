#pragma once

namespace vx {

struct DibHeader;
struct ToolkitImage;

/// One page as the text engines read it: straightened, as the recogniser sees it. The images stay with the caller.
struct OcrPageImages
{
    const DibHeader* bitmap = nullptr;  ///< bilevel, a clear bit is ink; without it nothing is read
    const ToolkitImage* grey = nullptr; ///< the same page in 8 bits, if it was scanned so
    int resolution = 300;               ///< dots per inch
};

} // namespace vx

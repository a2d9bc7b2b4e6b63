#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

class CFile;

struct BmpPicture
{
    ToolkitImage image;        ///< empty when it can't be read
    bool isBmp = false;        ///< false when the file is of another kind
    bool isCompressed = false; ///< such files are not read
};

BmpPicture ReadBmp(CFile& file);

int WriteBmp(CFile& file, const ToolkitImage& image);

} // namespace vx

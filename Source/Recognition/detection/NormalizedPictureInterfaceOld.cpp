#include "Recognition/detection/NormalizedPictureInterfaceOld.h"

namespace vx {

int CNormalizedPictureInterfaceOld::GetPixel(int x, int y) const
{
    return normalized ? GetGridPixel(grid, x, y) : GetRawPixel(x, y);
}

void CNormalizedPictureInterfaceOld::Attach(const CImage* newImage)
{
    SetRectangle(newImage, 0, 0, newImage ? newImage->Width() : 0, newImage ? newImage->Height() : 0);
    Prepare();
}

bool CNormalizedPictureInterfaceOld::Prepare()
{
    StretchTo(grid);
    return true;
}

} // namespace vx

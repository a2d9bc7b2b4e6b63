/*
 * Fits a whole image to the grid as soon as it is attached; without an image the rectangle is
 * empty.
 */
#include "Recognition/detection/NormalizedPictureInterfaceOld.h"

namespace vx {

void CNormalizedPictureInterfaceOld::Attach(const CImage* newImage)
{
    SetRectangle(newImage, 0, 0, newImage ? newImage->Width() : 0, newImage ? newImage->Height() : 0);
    Prepare();
}

bool CNormalizedPictureInterfaceOld::Prepare()
{
    Stretch();
    return true;
}

} // namespace vx

#pragma once

#include "Recognition/detection/PictureInterface.h"

namespace vx {

/// A whole image stretched to the grid, whatever its proportions: how the linear classifiers see a cut-out glyph.
class CNormalizedPictureInterfaceOld : public GridPicture
{
public:
    virtual void Attach(const CImage* newImage);
    bool Prepare() override;
};

} // namespace vx

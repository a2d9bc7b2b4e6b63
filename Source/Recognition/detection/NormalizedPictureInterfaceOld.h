#pragma once

#include "Recognition/detection/PictureInterface.h"

namespace vx {

/// A whole image stretched to the grid, whatever its proportions: how the linear classifiers see a cut-out glyph.
class CNormalizedPictureInterfaceOld : public CPictureInterface
{
public:
    virtual void Attach(const CImage* newImage);
    bool Prepare() override;

    void SetNormalized(bool value) { normalized = value; }
    int GetPixel(int x, int y) const override;
    int Width() const override { return normalized ? GlyphGridSize : RawWidth(); }
    int Height() const override { return normalized ? GlyphGridSize : RawHeight(); }

private:
    GlyphGrid grid{};
    bool normalized = true;
};

} // namespace vx

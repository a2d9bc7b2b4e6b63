#pragma once

#include "Recognition/detection/PictureInterface.h"
#include "Recognition/detection/Vector.h"

namespace vx {

/// Describes a glyph by 183 whole numbers: its proportions, the lengths and directions of its strokes, where its ink
/// and its white margins are. The trained classifiers hold a coefficient for each, in this order, so that neither the
/// order nor a single rounding may change.
///
/// For one glyph: attach it to the picture, Compute, BuildFeatureVector.
class GlyphFeatureExtractor
{
public:
    static constexpr int FeatureCount = 183;

    void SetPicture(GridPicture* newPicture) { picture = newPicture; } ///< stays the caller's

    void Compute(); ///< measures the grid of the picture

    /// Writes the first features, one more than the limit says where there are as many, and the glyph's size in the
    /// image. The picture shows its grid afterwards.
    void BuildFeatureVector(int limit, CVector& features, int& rawWidth, int& rawHeight) const;

private:
    GridPicture* picture = nullptr;
    CVector measured{FeatureCount}; // all but the first
};

} // namespace vx

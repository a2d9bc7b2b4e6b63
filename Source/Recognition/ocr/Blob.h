#pragma once

#include "ImageEditor/Image.h"

#include <climits>
#include <memory>
#include <optional>
#include <vector>

namespace vx {

/// One connected piece of ink, or a letter together with its dot. Copies share the image.
struct CBlob
{
    static constexpr int NoUmlaut = -1, UmlautDots = 0;

    int Right() const { return x + width; }   ///< the column after the last one
    int Bottom() const { return y + height; } ///< the row after the last one
    CRect Box() const { return {x, y, Right(), Bottom()}; }

    void SetImage(CImage newImage); ///< the size follows it; the ink is not counted
    void Merge(const CBlob& other);

    // In the image that it was cut from
    int x = 0, y = 0, width = 0, height = 0;

    int gapLeft = INT_MAX;        ///< to a much higher neighbour
    int gapBelow = INT_MAX;       ///< to the nearest blob that is at least as wide
    std::optional<bool> dotState; ///< whether it is a solid dot, once somebody has asked
    int umlautOffset = NoUmlaut;  ///< above 0: so far above its top begin the two dots of an umlaut

    std::shared_ptr<const CImage> image; ///< its own ink alone, as set bits
    int pixelCount = 0;
};

/// The pieces of ink whose pixels touch at a side or a corner, in the order of their first pixels; none that is too
/// large for a character. Ink is set, and is gone from the image afterwards.
std::vector<CBlob> ExtractBlobs(CImage& image);

constexpr int LeastBlobArea = 9; ///< pixels of the box; anything less is a speck
bool IsTinyBlob(const CBlob& blob);

/// The set pixels of the image in a box. What lies outside the image counts as paper.
int CountInk(const CImage& image, CRect box);

} // namespace vx

#pragma once

#include "Framework/Core/Geometry.h"
#include "ImageEditor/ToolkitImage.h"

namespace vx {

/// Owns one image and answers for its single pixels. The pixel operations are for bilevel images that are not empty;
/// the caller keeps the places inside the image.
class CImage
{
public:
    CImage() = default;
    explicit CImage(ToolkitImage image) : image(std::move(image)) {}
    CImage(int width, int height) : image(NewBilevelImage(height, width)) {} ///< all pixels clear

    bool IsEmpty() const { return image.IsEmpty(); }
    int Width() const { return ImageWidth(image); }
    int Height() const { return ImageHeight(image); }

    int GetPixel(int x, int y) const { return ImageRow(image, y)[x / 8] >> (7 - x % 8) & 1; }
    void SetPixel(int x, int y, int value);
    uint8_t* RowPointer(int y) { return ImageRow(image, y); }
    const uint8_t* RowPointer(int y) const { return ImageRow(image, y); }
    ptrdiff_t RowStep() const { return ImageRowStep(image); } ///< to the row below: a step back in memory

    int Fill(int value);                                 ///< sets or clears every pixel
    void Paste(int left, int top, const CImage& source); ///< what lies outside this image is left out
    CImage GetSubImage(const CRect& rect) const;         ///< the whole image when all four sides are 0

    // The image itself, for the functions of the toolkit
    ToolkitImage& GetImage() { return image; }
    const ToolkitImage& GetImage() const { return image; }
    ToolkitImage Detach() { return std::exchange(image, {}); }
    void Attach(ToolkitImage newImage) { image = std::move(newImage); }

private:
    ToolkitImage image;
};

} // namespace vx

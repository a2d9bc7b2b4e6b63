#include "Recognition/ocr/Blob.h"

#include "Recognition/ocr/BilevelImageIterator.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int WidestBlob = 350, HighestBlob = 250; // pixels; keeps out staves, beams and frames

/// Takes the ink that hangs together with the seed out of the image, and returns its box.
CRect TakeComponent(CImage& image, CPoint seed, std::vector<CPoint>& pixels)
{
    const int width = image.Width(), height = image.Height();
    CBilevelImageIterator pixel(image);
    pixel.MoveTo(seed.x, seed.y);
    pixel.SetValue(CBilevelImageIterator::Paper);
    pixels.assign(1, seed);
    CRect box(seed, CSize(1, 1));
    for (size_t next = 0; next < pixels.size(); ++next) {
        const CPoint point = pixels[next];
        box = {std::min(box.left, point.x), box.top, std::max(box.right, point.x + 1),
               std::max(box.bottom, point.y + 1)};
        const int left = std::max(0, point.x - 1), right = std::min(point.x + 2, width);
        for (int y = std::max(0, point.y - 1); y < std::min(point.y + 2, height); ++y) {
            pixel.MoveTo(left, y);
            for (int x = left; x < right; ++x, pixel.NextX())
                if (pixel.Value() == CBilevelImageIterator::Ink) {
                    pixel.SetValue(CBilevelImageIterator::Paper);
                    pixels.emplace_back(x, y);
                }
        }
    }
    return box;
}

CBlob BlobOf(const std::vector<CPoint>& pixels, const CRect& box)
{
    CImage image(box.Width(), box.Height());
    for (const CPoint& point : pixels)
        image.SetPixel(point.x - box.left, point.y - box.top, 1);
    CBlob blob;
    blob.SetImage(std::move(image));
    blob.x = box.left;
    blob.y = box.top;
    blob.pixelCount = int(pixels.size());
    return blob;
}

} // namespace

void CBlob::SetImage(CImage newImage)
{
    width = newImage.Width();
    height = newImage.Height();
    pixelCount = -1;
    image = std::make_shared<const CImage>(std::move(newImage));
}

void CBlob::Merge(const CBlob& other)
{
    CRect box;
    box.Union(Box(), other.Box());
    CImage both(box.Width(), box.Height());
    both.Paste(x - box.left, y - box.top, *image);
    both.Paste(other.x - box.left, other.y - box.top, *other.image);

    const int ink = pixelCount + other.pixelCount;
    SetImage(std::move(both));
    pixelCount = ink;
    x = box.left;
    y = box.top;
}

std::vector<CBlob> ExtractBlobs(CImage& image)
{
    std::vector<CBlob> blobs;
    std::vector<CPoint> pixels;
    const int width = image.Width(), height = image.Height();
    for (int y = 0; y < height; ++y) {
        const uint8_t* row = image.RowPointer(y);
        for (int x = 0; x < width; ++x)
            if (row[x / 8] == 0) {
                x |= 7;
            }
            else if (image.GetPixel(x, y)) {
                const CRect box = TakeComponent(image, {x, y}, pixels);
                if (box.Width() <= WidestBlob && box.Height() <= HighestBlob)
                    blobs.push_back(BlobOf(pixels, box));
            }
    }
    return blobs;
}

bool IsTinyBlob(const CBlob& blob) { return blob.width * blob.height < LeastBlobArea; }

int CountInk(const CImage& image, CRect box)
{
    box.IntersectWith({0, 0, image.Width(), image.Height()});
    int ink = 0;
    for (int y = box.top; y < box.bottom; ++y)
        for (int x = box.left; x < box.right; ++x)
            ink += image.GetPixel(x, y);
    return ink;
}

} // namespace vx

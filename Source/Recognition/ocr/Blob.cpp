/*
 * Cuts a bilevel image into its connected pieces of ink, and lets those pieces be merged and
 * measured. ExtractBlobs scans for the first ink that is left, TakeComponent erases all that hangs
 * together with it while noting the runs, and BlobOf draws these runs into an image of their own.
 * Erasing is what marks ink as visited, so the scan uses up the image it is given.
 */
#include "Recognition/ocr/Blob.h"

#include "ImageEditor/BitRow.h"
#include "Recognition/page/Profile.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int WidestBlob = 350, HighestBlob = 250; // pixels; keeps out staves, beams and frames

/// Pixels of one row that follow each other.
struct InkRun
{
    int y;
    Span columns;
};

// The highest bit of a byte is its leftmost pixel: x = 10 is bit 5 of byte 1.
bool IsInk(const uint8_t* row, int x) { return row[x / 8] >> (7 - x % 8) & 1; }

/// Takes the ink to both sides of a pixel out of the image.
InkRun TakeRun(CImage& image, int x, int y)
{
    constexpr uint8_t AllInk = 0xFF; // eight pixels at once, of beams and staff lines
    const uint8_t* const row = image.RowPointer(y);
    Span columns{x, x + 1};
    while (columns.first > 0 && IsInk(row, columns.first - 1))
        columns.first -= columns.first % 8 == 0 && row[columns.first / 8 - 1] == AllInk ? 8 : 1;
    // A whole byte is taken only if it ends within the image: from column 16 of 20, the last four
    // go one by one.
    while (columns.end < image.Width() && IsInk(row, columns.end))
        columns.end +=
            columns.end % 8 == 0 && columns.end + 8 <= image.Width() && row[columns.end / 8] == AllInk ? 8 : 1;
    SetImageBits(image.GetImage(), columns.first, y, columns.Length(), 1, false);
    return {y, columns};
}

/// Takes the ink that hangs together with the seed out of the image, and returns its box.
CRect TakeComponent(CImage& image, CPoint seed, std::vector<InkRun>& runs)
{
    runs.assign(1, TakeRun(image, seed.x, seed.y));
    CRect box(seed, CSize(1, 1));
    // The list doubles as the queue: runs found next to this one are appended, and the loop ends
    // when none adds another.
    for (size_t next = 0; next < runs.size(); ++next) {
        // A copy, since appending below may move the list's storage.
        const InkRun run = runs[next];
        // The top stays, because the scan from above meets the highest row of a piece first.
        box = {std::min(box.left, run.columns.first), box.top, std::max(box.right, run.columns.end),
               std::max(box.bottom, run.y + 1)};
        // One column further on either side, so that ink touching at a corner counts.
        const int right = std::min(run.columns.end + 1, image.Width());
        for (const int y : {run.y - 1, run.y + 1}) {
            if (y < 0 || y >= image.Height())
                continue;
            const uint8_t* const row = image.RowPointer(y);
            for (int x = std::max(run.columns.first - 1, 0); x < right; ++x)
                if (row[x / 8] == 0)
                    x |= 7;
                else if (IsInk(row, x))
                    x = runs.emplace_back(TakeRun(image, x, y)).columns.end;
        }
    }
    return box;
}

CBlob BlobOf(const std::vector<InkRun>& runs, const CRect& box)
{
    CImage image(box.Width(), box.Height());
    CBlob blob;
    int ink = 0;
    for (const auto& [y, columns] : runs) {
        SetImageBits(image.GetImage(), columns.first - box.left, y - box.top, columns.Length(), 1, true);
        ink += columns.Length();
    }
    blob.SetImage(std::move(image));
    blob.x = box.left;
    blob.y = box.top;
    blob.pixelCount = ink;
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

    // Summed before SetImage resets the count; right as long as the two share no pixel.
    const int ink = pixelCount + other.pixelCount;
    SetImage(std::move(both));
    pixelCount = ink;
    x = box.left;
    y = box.top;
}

std::vector<CBlob> ExtractBlobs(CImage& image)
{
    std::vector<CBlob> blobs;
    std::vector<InkRun> runs;
    const int width = image.Width(), height = image.Height();
    for (int y = 0; y < height; ++y) {
        const uint8_t* row = image.RowPointer(y);
        for (int x = 0; x < width; ++x)
            if (row[x / 8] == 0) {
                x |= 7;
            }
            else if (IsInk(row, x)) {
                const CRect box = TakeComponent(image, {x, y}, runs);
                // A piece that is too large has been erased as well, so no part of it turns up
                // later.
                if (box.Width() <= WidestBlob && box.Height() <= HighestBlob)
                    blobs.push_back(BlobOf(runs, box));
            }
    }
    return blobs;
}

// A box of 3 by 3 passes, one of 2 by 4 is tiny, however much ink they hold.
bool IsTinyBlob(const CBlob& blob) { return blob.width * blob.height < LeastBlobArea; }

int CountInk(const CImage& image, CRect box)
{
    // Keeps the row pointers and columns below within the image.
    box.IntersectWith({0, 0, image.Width(), image.Height()});
    int ink = 0;
    for (int y = box.top; y < box.bottom; ++y)
        ink += CountBits(image.RowPointer(y), box.left, box.right);
    return ink;
}

} // namespace vx

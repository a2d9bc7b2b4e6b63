#pragma once

#include "Recognition/ocr/Blob.h"

#include <vector>

namespace vx {

/// The blobs of one line of text, from left to right.
using BlobLine = std::vector<CBlob>;

/// Cuts an image into the blobs that may be characters, and sorts them into lines. Serves one reading.
class BlobLineFinder
{
public:
    /// Only blobs within the rows of these rectangles are kept; they are listed from the top down. Without any, all
    /// are.
    void SetRegions(std::vector<CRect> newRegions) { regions = std::move(newRegions); }
    void SetImage(CImage newImage) { image = std::move(newImage); } ///< ink is set

    void Run();
    const std::vector<BlobLine>& Lines() const { return lines; } ///< from the top down

private:
    void KeepBlobsInRegions();
    int FindRowBetween(const CBlob& tall) const;
    void CutBetweenRows();
    void GroupDiacritics();
    void MeasureGapsBelow();
    void JoinNearestPart(size_t index);
    bool IsDotPair(CBlob& upper, CBlob& lower) const;
    void MarkUmlautBelow(const CBlob& dots, size_t first);
    bool IsOneCharacter(CBlob& upper, CBlob& lower) const;
    bool IsSolidDot(CBlob& blob) const;
    BlobLine NextLine(int meanHeight); ///< empty when there is none

    CImage image;
    std::vector<CBlob> blobs; // by their tops; those that no line has taken yet
    std::vector<BlobLine> lines;
    std::vector<CRect> regions;
};

} // namespace vx

#include "Recognition/PageOrientation.h"

#include "ImageEditor/ImageRotation.h"
#include "Recognition/page/PagePreparation.h"
#include "Recognition/signatures/ClefDetection.h"
#include "Recognition/staves/StaffDetector.h"

#include <algorithm>
#include <cstddef>

namespace vx {

namespace {

struct StartsOfStaves
{
    std::ptrdiff_t staves;
    std::ptrdiff_t clefs;
};

StartsOfStaves CountStarts(const ToolkitImage& page)
{
    CRunLengthImage image;
    if (!image.Rebuild(PageBitmapInfo::OfDib(page.Header())))
        return {};
    image.SetScale(PageScale(ResolutionOfPage(page.Header())));
    CStaffDetector detector(image, StaffMetrics::Of(image));
    if (!detector.Detect())
        return {};
    StaffTable table;
    detector.FillStaffTable(table);
    const std::vector<StaffRecord>& staves = table.staves;
    return {table.Count(), std::count_if(staves.begin(), staves.end(), [&](const StaffRecord& staff) {
                return DetectStartClef(image, staff).kind != ClefCode::None;
            })};
}

} // namespace

bool LiesUpsideDown(const ToolkitImage& page)
{
    const StartsOfStaves now = CountStarts(page);
    ToolkitImage turned;
    if (2 * now.clefs >= now.staves || CopyImage(turned, page) != ImageOk || RotateImageInPlace(turned, 180) != ImageOk)
        return false;
    // Some pages have clefs only on their first staves. And where there is none, a few notes may look like one.
    const StartsOfStaves then = CountStarts(turned);
    return then.clefs > 2 * now.clefs && 3 * then.clefs >= then.staves;
}

} // namespace vx

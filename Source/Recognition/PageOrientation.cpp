/*
 * Tells from the clefs at the starts of the staves whether a page stands on its head. The quick
 * question counts them on staves that the caller already knows. The thorough one finds the staves
 * itself, turns a copy by 180 degrees only if clefs are scarce, and compares the two counts.
 */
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

StartsOfStaves CountStarts(const CRunLengthImage& page, const StaffTable& table)
{
    const std::vector<StaffRecord>& staves = table.staves;
    return {table.Count(), std::count_if(staves.begin(), staves.end(), [&](const StaffRecord& staff) {
                return DetectStartClef(page, staff).kind != ClefCode::None;
            })};
}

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
    return CountStarts(image, table);
}

// Half is enough: 5 clefs on 10 staves pass, 4 do not. A page without staves lacks nothing, so it
// is not turned.
bool LackClefs(const StartsOfStaves& starts) { return 2 * starts.clefs < starts.staves; }

} // namespace

bool MayLieUpsideDown(const CRunLengthImage& page, const StaffTable& staves)
{
    return LackClefs(CountStarts(page, staves));
}

bool LiesUpsideDown(const ToolkitImage& page)
{
    const StartsOfStaves now = CountStarts(page);
    ToolkitImage turned;
    if (!LackClefs(now) || CopyImage(turned, page) != ImageOk || RotateImageInPlace(turned, 180) != ImageOk)
        return false;
    // Some pages have clefs only on their first staves. And where there is none, a few notes may look like one.
    const StartsOfStaves then = CountStarts(turned);
    // With 1 clef before and 10 staves after, 3 clefs are too few (9 < 10) and 4 suffice.
    return then.clefs > 2 * now.clefs && 3 * then.clefs >= then.staves;
}

} // namespace vx

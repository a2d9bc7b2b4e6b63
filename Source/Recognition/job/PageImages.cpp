/*
 * Loads a page as a bilevel image, with a grey one beside it where the greys tell more, and has it
 * recognised. Recognize acts on the outcome of each reading: it enlarges, turns, straightens or
 * thresholds the page anew and reads again. Both images must go through the same changes of shape,
 * because the bilevel one may later be made afresh from the grey one.
 */
#include "Recognition/job/PageImages.h"

#include "ImageEditor/Gear.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageImport.h"
#include "ImageEditor/ImageRotation.h"
#include "ImageEditor/PageLight.h"
#include "Recognition/PageOrientation.h"
#include "Recognition/job/RecogList.h"
#include "Recognition/page/FaintStrokes.h"
#include "Recognition/page/PagePreparation.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vx {

namespace {

// How far apart staff lines stand, in pixels
constexpr int UsualSpacing = 21; // at 300 dpi
constexpr int LeastSpacing = 16; // at 225 dpi

constexpr double MostPixels = 20e6; // of an enlarged page, where fine dots of print pass for lines

bool IsBlackAndWhite(const ToolkitImage& grey)
{
    for (int y = 0; y < ImageHeight(grey); ++y) {
        const uint8_t* row = ImageRow(grey, y);
        if (!std::all_of(row, row + ImageWidth(grey), [](uint8_t pixel) { return pixel == 0 || pixel == 255; }))
            return false;
    }
    return true;
}

} // namespace

bool PageImages::LoadImages(const CRecogItem& item)
{
    ToolkitImage loaded;
    if (OpenImageFilePage(item.path, item.pageNumber - 1, loaded) != 0)
        return false;
    if (ImageBitCount(loaded) == 1) {
        bilevel = std::move(loaded);
        NormalizeBilevelPalette(bilevel);
        EraseBlackRims(bilevel);
        return true;
    }
    grey = std::move(loaded);
    if (ConvertToGrey(grey) != ImageOk)
        return false;
    TakeShadowsFromPage(grey);
    DarkenPaleInk(grey);
    if (!MakeBilevel())
        return false;
    // A page of pure black and white gains nothing from its greys. Without them, Recognize neither
    // enlarges it nor tries a higher threshold. This has to follow MakeBilevel, which reads the
    // grey page.
    if (IsBlackAndWhite(grey))
        grey = {};
    return true;
}

// With pale ink the threshold moves halfway to white, so a usual 155 becomes 205 and lighter
// strokes turn black. The grey page is only read, which lets this be called again.
bool PageImages::MakeBilevel(bool withPaleInk)
{
    constexpr int White = 255;
    const int usual = FindAutoThreshold(grey), threshold = withPaleInk ? (usual + White) / 2 : usual;
    if (ThresholdImage(bilevel, grey, threshold) != ImageOk)
        return false;
    InkFaintStrokes(bilevel, grey, threshold);
    NormalizeBilevelPalette(bilevel);
    EraseBlackRims(bilevel);
    return true;
}

/// Gives the staff lines their usual distance, or as much of it as there is room for. The greys tell where edges run
/// between the pixels, so the larger page shows more in black and white. A failure leaves the page as it was.
void PageImages::EnlargeLines(int spacing)
{
    const double pixels = double(ImageWidth(grey)) * ImageHeight(grey);
    // The root is there because the factor applies to both directions. A spacing of 14 asks for 21
    // / 14 = 1.5, but a page of 10 million pixels gets no more than the root of 2, about 1.41.
    const double factor = std::min(double(UsualSpacing) / spacing, std::sqrt(MostPixels / pixels));
    ToolkitImage enlarged;
    if (factor <= 1 || CopyImage(enlarged, grey) != ImageOk || EnlargeGrey(enlarged, factor) != ImageOk)
        return;
    // After the swap, enlarged holds the former grey page, so a second swap brings it back.
    std::swap(grey, enlarged);
    if (!MakeBilevel())
        std::swap(grey, enlarged);
}

PageOutcome PageImages::Recognize(CPageRecognizer& recognizer, RecogPageRequest& request, CProgressInterface& progress)
{
    const auto succeeds = [&](auto change) {
        return change(bilevel) == ImageOk && (grey.IsEmpty() || change(grey) == ImageOk);
    };
    const auto turnRound = [](ToolkitImage& page) { return RotateImageInPlace(page, 180); };
    const auto read = [&](bool turningAllowed) {
        request.bitmap = &bilevel.Header();
        request.grey = grey.IsEmpty() ? nullptr : &grey;
        request.turningAllowed = turningAllowed;
        return recognizer.ProcessPage(request, progress);
    };
    // One attempt: changes both images, then reads. If the page may lie upside down, it is turned
    // where the bilevel image says so, and read again in either case, this time with turning
    // forbidden.
    const auto readAfter = [&](auto change) {
        if (!succeeds(change))
            return PageOutcome::TooLarge;
        if (const PageOutcome outcome = read(true); outcome != PageOutcome::MayLieUpsideDown)
            return outcome;
        return LiesUpsideDown(bilevel) && !succeeds(turnRound) ? PageOutcome::TooLarge : read(false);
    };
    request.deskewAllowed = request.straighteningAllowed = true;
    // A page without greys cannot be enlarged, so no least spacing is asked of it.
    request.leastSpacing = grey.IsEmpty() ? 0 : LeastSpacing;
    PageOutcome outcome = readAfter(StretchToSquarePixels);
    if (outcome == PageOutcome::Coarse) {
        EnlargeLines(request.spacing);
        // Cleared even if the enlargement failed or was cut short, so the page is then read at the
        // spacing it has.
        request.leastSpacing = 0;
        outcome = readAfter([](ToolkitImage&) { return ImageOk; });
    }
    // These tests follow one another without else, so a page that was enlarged can still be turned
    // and then unbent. Each step withdraws its permission first, which keeps the same correction
    // from being asked for again.
    if (outcome == PageOutcome::Askew) {
        request.deskewAllowed = false;
        outcome =
            readAfter([angle = DeskewAngle(request.skew)](ToolkitImage& page) { return ShearRotate(page, angle); });
    }
    if (outcome == PageOutcome::Bent) {
        request.deskewAllowed = request.straighteningAllowed = false;
        outcome = readAfter([bend = request.bend](ToolkitImage& page) { return Straighten(page, bend); });
    }
    // On a soft scan, thin staff lines may be hardly darker than the paper.
    if (outcome == PageOutcome::NoStaves && !grey.IsEmpty() && MakeBilevel(true))
        outcome = readAfter([](ToolkitImage&) { return ImageOk; });
    return outcome;
}

} // namespace vx

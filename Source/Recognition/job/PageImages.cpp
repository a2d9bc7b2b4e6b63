#include "Recognition/job/PageImages.h"

#include "ImageEditor/Gear.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageImport.h"
#include "ImageEditor/ImageRotation.h"
#include "Recognition/PageOrientation.h"
#include "Recognition/job/RecogList.h"
#include "Recognition/page/PagePreparation.h"

namespace vx {

bool PageImages::LoadImages(const CRecogItem& item)
{
    ToolkitImage loaded;
    if (OpenImageFilePage(item.path, item.pageNumber - 1, loaded) != 0)
        return false;
    if (ImageBitCount(loaded) == 1) {
        bilevel = std::move(loaded);
    }
    else {
        grey = std::move(loaded);
        if (ConvertToGrey(grey) != ImageOk || ThresholdImage(bilevel, grey, FindAutoThreshold(grey)) != ImageOk)
            return false;
    }
    NormalizeBilevelPalette(bilevel);
    return true;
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
    const auto readAfter = [&](auto change) {
        if (!succeeds(change))
            return PageOutcome::TooLarge;
        if (const PageOutcome outcome = read(true); outcome != PageOutcome::MayLieUpsideDown)
            return outcome;
        return LiesUpsideDown(bilevel) && !succeeds(turnRound) ? PageOutcome::TooLarge : read(false);
    };
    request.deskewAllowed = request.straighteningAllowed = true;
    PageOutcome outcome = readAfter(StretchToSquarePixels);
    if (outcome == PageOutcome::Askew) {
        request.deskewAllowed = false;
        outcome =
            readAfter([angle = DeskewAngle(request.skew)](ToolkitImage& page) { return ShearRotate(page, angle); });
    }
    if (outcome == PageOutcome::Bent) {
        request.deskewAllowed = request.straighteningAllowed = false;
        outcome = readAfter([bend = request.bend](ToolkitImage& page) { return Straighten(page, bend); });
    }
    return outcome;
}

} // namespace vx

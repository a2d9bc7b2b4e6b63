/*
 * Takes one page at a time from its bitmap to staves and barlines, and then hands it to the symbol
 * passes. On the way, several checks may end the reading with an outcome that asks the caller to
 * change the page and come again. The scale starts from the resolution that the file states and is
 * corrected by the height of the staves, so whatever measures by it has to come later. Image,
 * staves, barlines and symbols are members that belong to the current page and are emptied however
 * it ends.
 */
#include "Recognition/PageRecognizer.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/Threads/SharedWork.h"
#include "Recognition/PageOrientation.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/neural/ImageOperations.h"
#include "Recognition/neural/PageImage.h"
#include "Recognition/page/PagePreparation.h"
#include "Recognition/page/RegionFill.h"
#include "Recognition/staves/OssiaDetection.h"
#include "Recognition/staves/StaffDetector.h"
#include "Recognition/staves/StaffGrouping.h"
#include "Recognition/staves/classic/ClassicStaffFinder.h"

#include <QScopeGuard>

#include <cmath>

namespace vx {

namespace {

// The height of a printed five-line staff, in millimetres
constexpr double LowestStaff = 4, UsualStaff = 7, HighestStaff = 10;
constexpr double MillimetresPerInch = 25.4;
constexpr double LongestPaper = 17; // inches; that of A3

constexpr int LinesOfTablature = 6, LinesOfBassTablature = 4;
constexpr double SpaceOfTablature = 1.5; // of the space in other staves

/// In pixels, as if all staves had five lines. Tablatures only count where there is nothing else. Four lines may be one
/// for a bass, or percussion.
double MedianStaffHeight(const StaffTable& table)
{
    std::vector<double> heights, tablatures;
    for (const StaffRecord& staff : table.staves) {
        const StaffSegment& lines = staff.segments[staff.segmentCount / 2];
        // Scales the height to four spaces. Six lines that are 75 pixels high give 4 * 75 / 5 =
        // 60, and then 60 / 1.5 = 40 as a tablature. A single line has no height, so its staff's
        // space has to serve.
        const double height = lines.lineCount > 1 ? 4.0 * lines.Height() / (lines.lineCount - 1) : 4.0 * staff.space;
        if (lines.lineCount == LinesOfTablature)
            tablatures.push_back(height / SpaceOfTablature);
        else if (lines.lineCount == LinesOfBassTablature)
            tablatures.push_back(height);
        else
            heights.push_back(height);
    }
    if (heights.empty())
        heights = std::move(tablatures);
    std::sort(heights.begin(), heights.end());
    // The table must hold at least one staff. Of an even number of heights this takes the upper
    // middle one.
    return heights[heights.size() / 2];
}

/// The page as the networks want it: dark ink on white paper.
trevakin::Image EngineImage(const RecogPageRequest& request, const CRunLengthImage& runs)
{
    trevakin::Image image = request.grey ? trevakin::ImageOfPage(*request.grey) : MakePageInkImage(runs);
    // Only a grey picture can be the wrong way round; in the bitmap a clear bit is ink by
    // agreement.
    if (request.grey && trevakin::IsPageMostlyDark(image))
        trevakin::InvertGreyImage(image);
    return image;
}

} // namespace

PageOutcome CPageRecognizer::ProcessPage(RecogPageRequest& request, CProgressInterface& progress)
{
    // Runs on each way out, exceptions included. The answers survive because they are in the
    // request.
    const auto release = qScopeGuard([this] { ReleasePage(); });
    request.skew = 0;
    symbols.BeginPage(progress);
    try {
        return ReadPage(request, progress);
    }
    catch (const CLocMgrSet::Cancelled&) {
        return PageOutcome::Cancelled;
    }
}

PageOutcome CPageRecognizer::ReadPage(RecogPageRequest& request, CProgressInterface& progress)
{
    if (!image.Rebuild(PageBitmapInfo::OfDib(*request.bitmap)))
        return PageOutcome::TooLarge;
    image.SetScale(PageScale(ResolutionOfPage(*request.bitmap)));
    image.SetWatch(PageWatch([this] { symbols.StopIfCancelled(); }));

    const StaffMetrics metrics = StaffMetrics::Of(image);
    request.spacing = metrics.spacing;
    // A spacing of 0 was not measured and must not count as coarse, or the caller would enlarge in
    // vain. A leastSpacing of 0 switches the question off.
    if (metrics.spacing > 0 && metrics.spacing < request.leastSpacing)
        return PageOutcome::Coarse;
    // Stores the skew as it tests it, so the caller finds the value that goes with the outcome.
    const auto isAskew = [&](int skew) { return (request.skew = skew) != 0; };
    if (request.deskewAllowed && isAskew(MeasureSkewOfLines(image, metrics)))
        return PageOutcome::Askew;
    if (request.straighteningAllowed && !(request.bend = PageBend::Of(image, metrics)).IsFlat())
        return PageOutcome::Bent;
    // The work holds the request and the image by reference, so both have to outlive it.
    std::future<trevakin::Image> picture = WorkAhead([&] { return EngineImage(request, image); });
    if (!FindStaves(metrics))
        return PageOutcome::NoStaves;
    if (request.turningAllowed && MayLieUpsideDown(image, staves))
        return PageOutcome::MayLieUpsideDown;
    // A second look, now by the staves: when deskewing is allowed, the lines alone have shown no
    // skew above.
    if (request.deskewAllowed && isAskew(staves.pageSkew))
        return PageOutcome::Askew;
    PassDone("staves");
    request.tooManyStaves = staves.overflowed;
    FindBarlines();
    if (request.builder != nullptr) {
        // The tiny staves of an orchestra seem to lie on a page that is larger than any paper.
        const int stated = ResolutionOfPage(*request.bitmap), corrected = image.Scale().dpi;
        // Stated 300 and corrected 150, a side of 4200 pixels would be 28 inches long, more than
        // 17. So the stated 300 is kept, which makes it 14. A correction upwards stands in either
        // case.
        const bool isPaper = std::max(image.Width(), image.Height()) <= LongestPaper * corrected;
        const int dpi = isPaper || corrected > stated ? corrected : stated;
        PageFormat format;
        format.SetSizeFromPixels(image.Width(), image.Height(), dpi);
        request.builder->BeginPage(request.source, format, dpi);
        request.builder->BuildSystems(staves);
    }
    if (symbols.options.ossias)
        AddOssias(request);
    FindSymbols(request, std::move(picture), progress);
    if (request.builder != nullptr)
        request.builder->EndPage();
    return PageOutcome::Recognized;
}

bool CPageRecognizer::FindStaves(const StaffMetrics& metrics)
{
    if (symbols.options.specialStaves) {
        const CRunLengthImage mended = metrics.areLinesDotted ? MendDottedLines(image, metrics) : CRunLengthImage();
        CStaffDetector detector(metrics.areLinesDotted ? mended : image, metrics);
        if (!detector.Detect())
            return false;
        detector.FillStaffTable(staves);
        for (const CRect& ossia : TakeOutOssias(staves)) // at once, or one between two staves would part their system
            if (!symbols.options.ossias)
                symbols.trash.AddRect(0, ossia);
        // Has to come before the next two steps, which get the scale or the image that carries it.
        CorrectResolution(MedianStaffHeight(staves));
        staves.pageSkew = EstimatePageSkew(staves, image.Scale());
        GroupStaves(image, staves);
    }
    else {
        if (metrics.spacing > 0)
            CorrectResolution(4 * metrics.spacing); // first, because all of this finder's limits follow from it
        if (!ClassicFindStaves(image, metrics, staves))
            return false;
    }
    return true;
}

/// Files often state no resolution or a false one. The height of the staves, in pixels, shows it.
void CPageRecognizer::CorrectResolution(double staffHeight)
{
    // 80 pixels at 72 dpi would be 28 mm, far above the highest staff, so the scale becomes 80 / 7
    // * 25.4, about 290 dpi. At 300 dpi they are 6.8 mm, and the file is believed. One pixel of
    // doubt counts in its favour.
    const double millimetres = staffHeight / image.Scale().dpi * MillimetresPerInch;
    const double error = MillimetresPerInch / image.Scale().dpi; // of a pixel
    if (millimetres + error < LowestStaff || millimetres - error > HighestStaff)
        image.SetScale(PageScale(std::max(1, int(std::lround(staffHeight / UsualStaff * MillimetresPerInch)))));
}

void CPageRecognizer::FindBarlines()
{
    barlines = vx::FindBarlines(image, staves);
    PassDone("strokes");
    for (const TypedBarline& barline : TypeSystemBarlines(staves, image.Scale(), barlines.onStaves))
        symbols.barlines.AddSorted(barline.staff, {barline.x, 0, 0, 0}, false, barline.style);
    MarkBarlineStrokes();
}

/// Tells the later passes where barlines stand, on the staves and between them.
void CPageRecognizer::MarkBarlineStrokes()
{
    const int tolerance = 2 * image.Scale().unit;
    for (int staff = 0; staff < staves.Count(); ++staff)
        for (const BarlineEntry& barline : barlines.onStaves[staff]) {
            symbols.barlines.AddSorted(staff, barline.Rect(), true, BarlineStyle::Single);
            // A stroke belongs to the barline if it starts near its left edge or within its width.
            // With a tolerance of 16 and a barline from 100 to 104, that is from 84 to 116.
            for (const BarlineEntry& stroke : barlines.inGaps[staff])
                if (stroke.x0 >= barline.x0 - tolerance && stroke.x0 <= std::max(barline.x1, barline.x0 + tolerance))
                    symbols.barlines.AddSorted(staff, stroke.Rect(), true, BarlineStyle::Single);
        }
}

void CPageRecognizer::AddOssias(const RecogPageRequest& request)
{
    // The barlines were filed before the ossias became staves, so their numbers move up past each
    // new row. Each row meets numbers that earlier rows have already moved: after rows 1 and 3,
    // staff 2 has become 4.
    for (const int row : RecognizeOssias(image, staves, barlines))
        for (int i = 0; i < symbols.barlines.GetCount(); ++i)
            symbols.barlines.GetAt(i).staff += symbols.barlines.GetAt(i).staff >= row;
    if (request.builder != nullptr)
        request.builder->AddOssiaStaves(staves);
}

void CPageRecognizer::ReleasePage()
{
    // The symbols were built upon the image and the staves, so they are reset before those are
    // emptied.
    symbols.ResetPage();
    barlines = {};
    staves = {};
    image.Clear();
}

void CPageRecognizer::PassDone(const char* pass) const
{
    if (onPassDone)
        onPassDone(pass);
}

} // namespace vx

/*
 * Times work on page images: reading and counting the pages of a TIFF file, thresholding, turning,
 * straightening and reducing. The pages are drawn before the timed loops, either grey or converted
 * to two levels with a threshold found from the page itself. The two file benchmarks share a
 * fixture that writes the book during its setup. Calls on files give 0 for success, and anything
 * else ends the program or marks the benchmark as failed.
 */
#include "ImageEditor/DibConversion.h"
#include "ImageEditor/EngravedPage.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageReduction.h"
#include "ImageEditor/ImageRotation.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace vx {

// All pages are A4 at 300 dots per inch.

static ToolkitImage GreyPage() { return NewImageFromQImage(DrawEngravedPage()); }

static ToolkitImage BilevelPage()
{
    ToolkitImage page = GreyPage();
    ConvertToBilevel(page, FindAutoThreshold(page));
    return page;
}

/// A book of 100 pages in CCITT Group 4.
class Book : public benchmark::Fixture
{
public:
    // Runs before the measured loop, so writing the book doesn't count.
    void SetUp(benchmark::State&) override
    {
        ImageList pages(100);
        const ToolkitImage page = BilevelPage();
        for (ToolkitImage& copy : pages)
            CopyImage(copy, page);
        if (WriteImageList(path, pages, TiffGroup4) != 0)
            qFatal("The book cannot be written");
    }

protected:
    QTemporaryDir folder;
    // Built from the folder, so it must stay declared after it.
    const CString path{folder.filePath(QStringLiteral("book.tif"))};
};

/// To stay below 40 ms.
BENCHMARK_DEFINE_F(Book, ReadPage)(benchmark::State& state)
{
    ToolkitImage page;
    for (auto _ : state)
        if (OpenImageFilePage(path, int(state.range(0)), page) != 0)
            state.SkipWithError("no such page");
}
// Page numbers start at 0, so these are the first and the last of the 100 pages. Their difference
// shows what it costs to reach a page far back.
BENCHMARK_REGISTER_F(Book, ReadPage)->Arg(0)->Arg(99)->Unit(benchmark::kMillisecond);

/// To stay below 10 ms.
BENCHMARK_DEFINE_F(Book, CountPages)(benchmark::State& state)
{
    int count = 0;
    // The count must match the number of pages written in SetUp.
    for (auto _ : state)
        if (GetImageFilePageCount(path, count) != 0 || count != 100)
            state.SkipWithError("wrong count");
}
BENCHMARK_REGISTER_F(Book, CountPages)->Unit(benchmark::kMillisecond);

/// To stay below 40 ms.
static void ThresholdPage(benchmark::State& state)
{
    const ToolkitImage grey = GreyPage();
    ToolkitImage bilevel;
    // Finding the threshold is part of the time. The grey page stays unchanged, so each round has
    // the same work.
    for (auto _ : state)
        ThresholdImage(bilevel, grey, FindAutoThreshold(grey));
}
BENCHMARK(ThresholdPage)->Unit(benchmark::kMillisecond);

/// A quarter turn, to stay below 30 ms.
static void TurnPage(benchmark::State& state, ToolkitImage (*makePage)())
{
    // The maker is called here and not at registration, so a page is drawn only for a benchmark
    // that runs.
    ToolkitImage page = makePage();
    // Each round turns the result of the last, so upright and lying pages take turns.
    for (auto _ : state)
        RotateImageInPlace(page, 90);
}
BENCHMARK_CAPTURE(TurnPage, Bilevel, BilevelPage)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(TurnPage, Grey, GreyPage)->Unit(benchmark::kMillisecond);

static void StraightenPage(benchmark::State& state, ToolkitImage (*makePage)())
{
    ToolkitImage page = makePage();
    double degrees = 1.3;
    // The sign changes before each call: -1.3, then 1.3, and so on. With one fixed sign the slant
    // would add up, to 13 degrees after ten rounds.
    for (auto _ : state)
        ShearRotate(page, degrees = -degrees);
}
BENCHMARK_CAPTURE(StraightenPage, Bilevel, BilevelPage)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(StraightenPage, Grey, GreyPage)->Unit(benchmark::kMillisecond);

/// Half its size, to stay below 15 ms; and as small as a preview.
static void ReducePage(benchmark::State& state)
{
    const ToolkitImage page = BilevelPage();
    const int divisor = int(state.range(0));
    ToolkitImage reduced;
    // The divisions drop the remainder. A page 2480 wide becomes 1240 with divisor 2 and 496 with
    // 5.
    for (auto _ : state)
        ReduceToGrey(reduced, page, ImageWidth(page) / divisor, ImageHeight(page) / divisor);
}
BENCHMARK(ReducePage)->Arg(2)->Arg(5)->Unit(benchmark::kMillisecond);

} // namespace vx

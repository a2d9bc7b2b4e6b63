/*
 * Times the steps of page recognition one by one, then whole pages. The benchmarks of staves and
 * barlines share FullPage, which loads a bitmap and encodes its runs before the timing starts.
 * Passes that cannot be called alone are measured inside a complete RunPage, by adding up the
 * processor time between its callbacks and reporting that as manual time.
 */
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/notes/CandidateSelection.h"
#include "Recognition/staves/StaffDetector.h"
#include "Recognition/staves/StaffGrouping.h"
#include "Recognition/staves/classic/ClassicStaffFinder.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <set>

namespace vx {
namespace {

/// An A4 page of 300 dpi with 24 staves.
struct FullPage
{
    FullPage() { image.Rebuild(PageBitmapInfo::OfDib(bitmap.Header())); }

    StaffTable FindStaves() const
    {
        const StaffMetrics metrics = StaffMetrics::Of(image);
        // Nothing here uses the skew; it is measured so that its cost is part of the time.
        benchmark::DoNotOptimize(MeasureSkewOfLines(image, metrics));
        CStaffDetector detector(image, metrics);
        StaffTable table;
        // The order matters: the detector must have run before it can fill the table, and grouping
        // works on the filled table.
        detector.Detect();
        detector.FillStaffTable(table);
        GroupStaves(image, table);
        return table;
    }

    // Declared before the run-length image, which the constructor builds from it.
    const ToolkitImage bitmap = TestPage("orchestra");
    CRunLengthImage image;
};

void BothRunEncodings(benchmark::State& state)
{
    FullPage page;
    for (auto _ : state)
        page.image.Rebuild(PageBitmapInfo::OfDib(page.bitmap.Header()));
}
BENCHMARK(BothRunEncodings)->Unit(benchmark::kMillisecond);

void Staves(benchmark::State& state)
{
    const FullPage page;
    for (auto _ : state)
        benchmark::DoNotOptimize(page.FindStaves());
}
BENCHMARK(Staves)->Unit(benchmark::kMillisecond);

void ClassicStaves(benchmark::State& state)
{
    const FullPage page;
    for (auto _ : state) {
        StaffTable table;
        benchmark::DoNotOptimize(ClassicFindStaves(page.image, StaffMetrics::Of(page.image), table));
    }
}
BENCHMARK(ClassicStaves)->Unit(benchmark::kMillisecond);

void Barlines(benchmark::State& state)
{
    const FullPage page;
    const StaffTable staves = page.FindStaves();
    for (auto _ : state) {
        // Both calls below get a table that they may change, so each round starts from a copy of
        // the staves as found. The copy is timed too.
        StaffTable table = staves;
        PageBarlines barlines = FindBarlines(page.image, table);
        benchmark::DoNotOptimize(TypeSystemBarlines(table, page.image.Scale(), barlines.onStaves));
    }
}
BENCHMARK(Barlines)->Unit(benchmark::kMillisecond);

void SelectAmongHundredCandidates(benchmark::State& state)
{
    std::vector<ScoredCandidate> candidates;
    // As 37 and 300 have no common factor, the hundred scores all differ, between 600 and 899; i =
    // 9 gives 600 + 333 % 300 = 633. Neighbours in a column are 2 apart and 20 high, so they
    // overlap heavily.
    for (int i = 0; i < 100; ++i) // two columns of heads along a stem
        candidates.push_back({600 + i * 37 % 300, {CPoint(i % 2 * 24, i), CSize(24, 20)}});
    for (auto _ : state)
        benchmark::DoNotOptimize(SelectCandidates(candidates));
}
BENCHMARK(SelectAmongHundredCandidates)->Unit(benchmark::kMillisecond);

/// The processor time of some passes of a page.
void Passes(benchmark::State& state, const char* name, const std::set<std::string>& passes)
{
    for (auto _ : state) {
        // The first callback of a page measures from zero, not from the start of the page, so the
        // first pass must not be among those asked for.
        std::clock_t last = 0, spent = 0;
        RunPage(TestPage(name), [&](const char* pass, const CPageRecognizer&, const ToolkitImage&) {
            // A set counts a name as 0 or 1, so the span of a pass that was not asked for is
            // multiplied by 0.
            spent += passes.count(pass) * (std::clock() - last);
            last = std::clock();
        });
        // Takes effect through UseManualTime() where the benchmark is registered; without it the
        // time of the whole page would be reported.
        state.SetIterationTime(double(spent) / CLOCKS_PER_SEC);
    }
}

/// The scans and sweeps for key and time signatures on a page of twelve staves.
void Signatures(benchmark::State& state) { Passes(state, "piano", {"times", "signatures", "keys", "misplaced times"}); }
BENCHMARK(Signatures)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

/// On a page with 170 of them.
void LongSymbols(benchmark::State& state) { Passes(state, "spanners/piano", {"long symbols"}); }
BENCHMARK(LongSymbols)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

void WholePage(benchmark::State& state, const char* name)
{
    const ToolkitImage bitmap = TestPage(name);
    for (auto _ : state) {
        // RunPage takes the image over, so each round needs its own. Copying is timed, reading the
        // file is not.
        ToolkitImage copy;
        CopyImage(copy, bitmap);
        RunPage(std::move(copy), [](const char*, const CPageRecognizer&, const ToolkitImage&) {});
    }
}
BENCHMARK_CAPTURE(WholePage, piano, "piano")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WholePage, orchestra, "orchestra")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WholePage, askew, "orchestra.turn-blur")->Unit(benchmark::kMillisecond);

} // namespace
} // namespace vx

/*
 * Times recognition as a job, pass by pass, and in its last step, the building of the score. The
 * whole job goes through the manager with its workers and also reports the memory used. The passes
 * are timed through the callback that RunPage calls after each of them. The last benchmark needs
 * no recognition: it hands made-up staves and notes straight to the score builder.
 */
#include "Framework/Dialogs/MultithreadProgressDlg.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/job/RecogManager.h"
#include "Recognition/notes/LocStem.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <sys/resource.h>

namespace vx {
namespace {

/// From the files to the finished score. The processor time is that of all workers together.
void WholeJob(benchmark::State& state, const char* name, size_t pages, int workers)
{
    const CRecogItem page{PROJECT_ROOT "/tests/data/pages/" + std::string(name) + ".tif"};
    const CRecogList list{{{name, std::vector(pages, page)}}};
    for (auto _ : state) {
        CScoreDocument document;
        CMultithreadProgressDlg progress(workers, list.CountItems(), nullptr);
        if (!CRecogManager(document.GetScore(), list).Run(progress))
            state.SkipWithError("not recognised");
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives this in kilobytes. It is the peak of the process since its start, so a benchmark
    // that runs later never shows less than an earlier one.
    state.counters["peak MB"] = double(usage.ru_maxrss) / 1024;
}
BENCHMARK_CAPTURE(WholeJob, piano, "piano", 1, 1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(WholeJob, twentyOfOrchestra, "orchestra", 20, 8)->Unit(benchmark::kSecond)->MeasureProcessCPUTime();

/// Cancel is heeded between two passes at the latest.
void LongestPass(benchmark::State& state)
{
    std::clock_t longest = 0;
    for (auto _ : state) {
        std::clock_t last = std::clock();
        RunPage(TestPage("orchestra"), [&](const char* pass, const CPageRecognizer&, const ToolkitImage&) {
            // The longest pass is kept over all iterations, and the label names it. The first span
            // of a page also includes loading the image, as the clock is read before that.
            if (const std::clock_t taken = std::clock() - last; taken > longest) {
                longest = taken;
                state.SetLabel(pass);
            }
            // Read again at the end, so the work of this callback is not charged to the next pass.
            last = std::clock();
        });
    }
    state.counters["ms"] = 1000.0 * double(longest) / CLOCKS_PER_SEC;
}
BENCHMARK(LongestPass)->Unit(benchmark::kMillisecond);

/// Twelve staves of six bars with sixteen notes in each.
void NotesIntoScore(benchmark::State& state)
{
    DrawnPage page(2400, 3400);
    StaffTable table;
    for (int staff = 0; staff < 12; ++staff)
        table.staves.push_back(page.Staff(100, 2300, 200 + 250 * staff));
    for (auto _ : state) {
        CScoreDocument document;
        CScoreBuilder builder(document.GetScore());
        builder.BeginPart();
        builder.BeginPage({}, {}, 300);
        builder.BuildSystems(table);
        // Ends when the builder has no further staff to go to.
        for (int staff = 0; builder.SetCursorToStaff(0, staff); ++staff) {
            // Cuts from right to left, at 1830, 1464, 1098, 732 and 366: five cuts make six bars.
            for (int bar = 5; bar > 0; --bar)
                builder.SplitBarAt(0, 366 * bar);
            // Also from right to left: 96 stems, 22 apart, from 2290 down to 200. Sixteen of them
            // take 352, a little less than a bar of 366.
            for (int x = 2290; x > 2290 - 96 * 22; x -= 22) {
                builder.AddStem(0, x, duration::Sixteenth, 0, true, nullptr);
                builder.AddNoteToStem(MiddlePosition, AccidentalCode::None, 0, {x, 0, x + 20, 20});
            }
        }
        builder.EndPage();
    }
    state.SetItemsProcessed(state.iterations() * 12 * 96);
}
BENCHMARK(NotesIntoScore)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace vx

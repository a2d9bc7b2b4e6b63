/*
 * Times the text engine on whole pages and on a single number. The staves it needs for a page come
 * from a run of the page recogniser before the timed loop. Both engine pointers are null, and a
 * new engine is made in each round, so its construction counts too.
 */
#include "Framework/Dialogs/ProgressInterface.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/ocr/VXOcr.h"

#include <benchmark/benchmark.h>

namespace vx {
namespace {

/// Without the character network.
void OwnEngineReadsPage(benchmark::State& state, const char* name)
{
    StaffTable staves;
    // Called after each pass and overwritten each time, so the staves of the last pass remain.
    RunPage(TestPage(name),
            [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) { staves = recognizer.Staves(); });
    const ToolkitImage page = TestPage(name);
    for (auto _ : state) {
        CProgressInterface progress;
        CVXOcr(nullptr, nullptr).RecognizePage({&page.Header()}, staves, progress);
    }
}
BENCHMARK_CAPTURE(OwnEngineReadsPage, words, "words")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OwnEngineReadsPage, hymn, "hymn")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OwnEngineReadsPage, choir, "choir")->Unit(benchmark::kMillisecond);

void OwnEngineForOneNumber(benchmark::State& state)
{
    const ToolkitImage page = TestPage("words");
    // Checking the answer keeps a quick failure from passing as a good time.
    for (auto _ : state)
        if (CVXOcr(nullptr, nullptr).RecognizeNumber({&page.Header()}, {1498, 1490, 1522, 1524}) != 4)
            state.SkipWithError("the number was not read");
}
BENCHMARK(OwnEngineForOneNumber)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace vx

// How long large scores take to load and save.

#include "ComposedFile.h"
#include "Framework/IO/EnfOutStream.h"

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

// The arguments are staves and bars, so the two cases are 20 staves of 160 bars and a single staff
// of 3,000. The file is set up once, ahead of the loop, and only read inside it.
void LoadBars(benchmark::State& state)
{
    const ComposedFile file(
        {QStringLiteral("--staves=%1").arg(state.range(0)), QStringLiteral("--bars=%1").arg(state.range(1))});
    for (auto _ : state) {
        auto document = std::make_unique<CScoreDocument>();
        file.Load(*document);
        // Without this pause and the explicit reset, the pointer would destroy the document at the
        // end of the pass, with the clock running.
        state.PauseTiming();
        document.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(LoadBars)->ArgNames({"staves", "bars"})->Args({20, 160})->Args({1, 3000})->Unit(benchmark::kMillisecond);

void SaveOrchestra(benchmark::State& state)
{
    const ComposedFile file({});
    CScoreDocument document;
    file.Load(document);
    for (auto _ : state) {
        // The score is loaded once, but each pass needs a stream of its own.
        CEnfOutStream stream(file.GetPath().toUtf8().constData());
        document.GetScore().Write(stream);
        if (!stream.SaveFile())
            state.SkipWithError("not saved");
    }
}
BENCHMARK(SaveOrchestra)->Unit(benchmark::kMillisecond);

} // namespace

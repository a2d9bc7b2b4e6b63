#include "Resources/Commands.h"
#include "Resources/ResourceData.h"

#include <QElapsedTimer>

#include <benchmark/benchmark.h>

using namespace vx;

/// All tables when the program starts; the aim is 10 ms. There is no second first time: it is measured once.
static void FirstUse(benchmark::State& state)
{
    static const double seconds = [] {
        QElapsedTimer timer;
        timer.start();
        benchmark::DoNotOptimize(ResourceText(commands::Save));
        benchmark::DoNotOptimize(LoadMenuBar(129));
        benchmark::DoNotOptimize(FindResourcePath(ResourcePathTable::Images, GetCommandImageId(commands::Save, 0)));
        return double(timer.nsecsElapsed()) / 1e9;
    }();
    for (auto _ : state)
        state.SetIterationTime(seconds);
}
BENCHMARK(FirstUse)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);

/// A text by its id, without a translation; the aim is 100 ns.
static void TextById(benchmark::State& state)
{
    size_t n = 0;
    for (auto _ : state) {
        n = (n + 997) % resources::textCount;
        benchmark::DoNotOptimize(ResourceText(resources::texts[n].id));
    }
}
BENCHMARK(TextById);

static void MenuBarOfScores(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(LoadMenuBar(129));
}
BENCHMARK(MenuBarOfScores);

static void PictureOfCommand(benchmark::State& state)
{
    size_t n = 0;
    for (auto _ : state) {
        n = (n + 97) % resources::commandPictureCount;
        benchmark::DoNotOptimize(
            FindResourcePath(ResourcePathTable::Images, GetCommandImageId(resources::commandPictures[n].id, 3)));
    }
}
BENCHMARK(PictureOfCommand);

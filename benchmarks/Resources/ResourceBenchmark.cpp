#include "Resources/Commands.h"
#include "Resources/ResourceData.h"

#include <benchmark/benchmark.h>

using namespace vx;

/// What the tables cost when the program starts, without the fonts; the aim is 10 ms. It can be measured once in a run.
static void FirstUse(benchmark::State& state)
{
    for (auto _ : state) {
        benchmark::DoNotOptimize(ResourceText(commands::Save));
        benchmark::DoNotOptimize(LoadMenuBar(129));
        benchmark::DoNotOptimize(FindResourcePath(ResourcePathTable::Images, GetCommandImageId(commands::Save, 0)));
    }
}
BENCHMARK(FirstUse)->Iterations(1)->Unit(benchmark::kMillisecond);

static void RegisterFilesAndFonts(benchmark::State& state)
{
    for (auto _ : state)
        InitResources();
}
BENCHMARK(RegisterFilesAndFonts)->Iterations(1)->Unit(benchmark::kMillisecond);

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

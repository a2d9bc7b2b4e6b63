#include "Recognition/neural/Trevakin.h"

#include <benchmark/benchmark.h>

using namespace vx::trevakin;

namespace {

/// Once for each page; at most 5 ms.
void LoadNets(benchmark::State& state)
{
    for (auto _ : state) {
        Trevakin engine;
        engine.LoadNets();
        benchmark::DoNotOptimize(engine);
    }
}
BENCHMARK(LoadNets)->Unit(benchmark::kMicrosecond);

/// Thousands of times for each page; at most 0.15 ms.
void Classify(benchmark::State& state)
{
    auto page = std::make_shared<Image>(Image{2480, 3508, 1, std::vector<std::uint8_t>(2480 * 3508, 255)});
    for (std::size_t i = 0; i < page->pixels.size(); i += 7)
        page->pixels[i] = 0;
    Trevakin engine;
    engine.SetPageImage(page);
    engine.LoadNets();
    int x = 0;
    for (auto _ : state) {
        x = (x + 61) % 2400;
        benchmark::DoNotOptimize(engine.RecognizeNotehead({x, 500, 60, 60}));
    }
}
BENCHMARK(Classify)->Unit(benchmark::kMicrosecond);

} // namespace

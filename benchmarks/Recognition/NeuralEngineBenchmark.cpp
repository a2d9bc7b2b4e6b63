#include "Recognition/neural/Trevakin.h"

#include <benchmark/benchmark.h>

#include <QImage>

#include <random>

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

void ReadPage(benchmark::State& state, const std::shared_ptr<Image>& page)
{
    Trevakin engine;
    engine.SetPageImage(page);
    engine.LoadNets();
    std::size_t count = 0;
    for (auto _ : state) {
        std::vector<std::shared_ptr<ComplexSymbolData>> symbols;
        engine.RecognizeTextSymbols({}, symbols, 4);
        count = symbols.size();
    }
    state.counters["symbols"] = double(count);
}

/// 20 lines with 1,000 characters; at most 1 s.
void ReadText(benchmark::State& state)
{
    const QImage line(QStringLiteral(PROJECT_ROOT "/tests/data/recognition/textLine.png"));
    auto page = std::make_shared<Image>(Image{line.width(), 20 * line.height(), 1, {}});
    for (int y = 0; y < page->height; ++y) {
        const uchar* row = line.constScanLine(y % line.height());
        page->pixels.insert(page->pixels.end(), row, row + page->width);
    }
    ReadPage(state, page);
}
BENCHMARK(ReadText)->Unit(benchmark::kMillisecond);

/// A page of random dots, so many in a hundred pixels: half a million specks of all shapes at worst; at most 10 s.
void ReadDots(benchmark::State& state)
{
    auto page = std::make_shared<Image>(Image{2480, 3508, 1, std::vector<std::uint8_t>(2480 * 3508, 255)});
    std::mt19937 random(1);
    for (std::uint8_t& pixel : page->pixels)
        if (random() % 100 < std::uint32_t(state.range(0)))
            pixel = 0;
    ReadPage(state, page);
}
BENCHMARK(ReadDots)->Arg(5)->Arg(25)->Arg(50)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace

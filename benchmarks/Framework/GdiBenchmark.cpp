#include "Framework/GDI/Bitmap.h"
#include "Framework/GDI/DC.h"
#include "Framework/GDI/Font.h"

#include <QPainter>

#include <benchmark/benchmark.h>

#include <vector>

namespace vx {

/// A text as a score draws it: in a font that stays selected. To stay below 5 us.
static void DrawTextWithUnchangedFont(benchmark::State& state, uint32_t alignment, int characterSet)
{
    QImage sheet(1000, 1000, QImage::Format_RGB32);
    sheet.fill(Qt::white);
    CDC dc(nullptr, std::make_unique<QPainter>(&sheet));
    CFont font;
    font.CreateFromAttributes(16, 0, 0, 0, 400, 0, 0, 0, characterSet, 0, 0, 0, 0, "Liberation Sans");
    dc.SelectFont(&font);
    dc.SetTextAlignment(alignment);
    int x = 0;
    for (auto _ : state)
        dc.DrawTextAt(x = (x + 37) % 900 + 50, 500, "mf", 2);
}
BENCHMARK_CAPTURE(DrawTextWithUnchangedFont, Plain, AlignBaseline, 0);
BENCHMARK_CAPTURE(DrawTextWithUnchangedFont, Centred, AlignBaseline | AlignCenter, 0);

static void MeasureText(benchmark::State& state)
{
    const std::unique_ptr<CDC> dc = CDC::CreateForMeasuring();
    const CString text("Allegro");
    for (auto _ : state)
        benchmark::DoNotOptimize(dc->MeasureString(text));
}
BENCHMARK(MeasureText);

/// A scanned A4 page of 300 dots per inch, as large as it is divided by the argument. To stay below 40 ms.
static void ShowPage(benchmark::State& state)
{
    constexpr int Width = 2480;
    constexpr int Height = 3508;
    const std::vector<uint8_t> bits(size_t((Width + 31) / 32 * 4) * Height, 0x5A);
    CBitmap bitmap;
    const int divisor = int(state.range(0));
    for (auto _ : state)
        bitmap.CreateFromBits1(Width / divisor, Height / divisor, Width, Height, bits.data(), bits.size(), false,
                               false);
}
BENCHMARK(ShowPage)->Arg(1)->Arg(2)->Arg(8)->Unit(benchmark::kMillisecond);

} // namespace vx

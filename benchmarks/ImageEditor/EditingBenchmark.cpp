// What the image editor's window does between a movement of the mouse and the new picture, on A4 at 300 dots per inch.
// The first argument is 1 for a grey page.

#include "ImageEditor/DibConversion.h"
#include "ImageEditor/Editor/ImageDoc.h"
#include "ImageEditor/Editor/PagePixels.h"
#include "ImageEditor/Editor/ZoomedPicture.h"
#include "ImageEditor/EngravedPage.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageReduction.h"
#include "ImageEditor/ImageRotation.h"
#include "ImageEditor/PreviewWnd.h"
#include "ImageEditor/Scanning/StaffMeasurement.h"

#include <QFrame>

#include <benchmark/benchmark.h>

#include <cmath>

namespace vx {
namespace {

struct Editor
{
    explicit Editor(const benchmark::State& state)
    {
        ToolkitImage page = NewImageFromQImage(DrawEngravedPage());
        if (state.range(0) == 0)
            ConvertToBilevel(page, FindAutoThreshold(page));
        document.AppendPage(std::move(page));
    }

    void Update(int zoom) { picture.Update(*document.GetPage(0), zoom); }
    void Paint()
    {
        QPainter painter(&window);
        picture.Draw(painter, *document.GetPage(0), {}, CRect::FromQRect(window.rect()));
    }

    CImageDoc document;
    ZoomedPicture picture;
    QImage window{1920, 1000, QImage::Format_RGB32};
};

/// At most 50 ms. The second argument is the number of points: a line from corner to corner, or a long scribble.
void EndOfStroke(benchmark::State& state)
{
    Editor editor(state);
    Stroke stroke = {{}, 20, BlackInk};
    const int last = int(state.range(1)) - 1;
    for (int i = 0; i <= last; ++i)
        stroke.points.push_back({2400 * i / last, 3400 * i / last + int(80 * std::sin(i / 5.))});
    for (auto _ : state) {
        editor.document.DrawStroke(stroke);
        editor.Update(33);
        editor.Paint();
    }
}
BENCHMARK(EndOfStroke)->ArgsProduct({{0, 1}, {2, 500}})->Unit(benchmark::kMillisecond);

/// At most 50 ms.
void ZoomStep(benchmark::State& state)
{
    Editor editor(state);
    for (auto _ : state) {
        editor.Update(int(state.range(1)));
        editor.Paint();
    }
}
BENCHMARK(ZoomStep)->ArgsProduct({{0, 1}, {8, 33, 50, 400}})->Unit(benchmark::kMillisecond);

/// At most 16 ms.
void Repaint(benchmark::State& state)
{
    Editor editor(state);
    editor.Update(int(state.range(1)));
    for (auto _ : state)
        editor.Paint();
}
BENCHMARK(Repaint)->ArgsProduct({{0, 1}, {50, 100, 400}})->Unit(benchmark::kMillisecond);

/// At most 100 ms: the steps of the scan dialog from a preview of 100 dots per inch to its picture.
void MeasuredScanPreview(benchmark::State& state)
{
    ToolkitImage scanned, bilevel;
    ReduceToGrey(scanned, NewImageFromQImage(DrawEngravedPage()), 827, 1169);
    QFrame frame;
    frame.resize(300, 370);
    CPreviewWnd preview;
    preview.AttachWidget(&frame);
    for (auto _ : state) {
        ThresholdImage(bilevel, scanned, FindAutoThreshold(scanned));
        InvertImage(bilevel);
        int spacing = 0;
        ShearRotate(bilevel, MeasureStaffLines(bilevel, spacing) + 1);
        preview.ShowToolkitImage(&bilevel, true);
        CRect content;
        preview.DetectContentRect(content);
    }
}
BENCHMARK(MeasuredScanPreview)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace vx

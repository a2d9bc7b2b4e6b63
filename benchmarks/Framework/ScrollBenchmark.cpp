/*
 * Times a wheel notch on a scroll view, from the sent event to the next drawing. The view only
 * notes that it was asked to draw. Each round clears this flag, sends the event to the viewport
 * and processes events until the flag is set again.
 */
#include "Framework/Document/ScrView.h"
#include "Framework/GDI/DC.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QWheelEvent>

#include <benchmark/benchmark.h>

namespace vx {

class BlankView : public CScrView
{
public:
    void OnDraw(CDC&) override { drawn = true; }

    bool drawn = false;
};

/// From a notch of the wheel to the picture on a full screen, without the view's own drawing. To stay below 16 ms.
static void TurnWheel(benchmark::State& state)
{
    QWidget window;
    window.resize(1920, 1080);
    CWnd frame;
    frame.AttachWidget(&window);
    BlankView view;
    view.Create("", style::Visible, CRect(0, 0, 1920, 1080), &frame, 1);
    view.SetScrollExtents({100000, 100000}, {40, 40});
    window.show();
    QApplication::processEvents();

    QWidget* const canvas = static_cast<QAbstractScrollArea*>(view.GetWidget())->viewport();
    int delta = -120;
    for (auto _ : state) {
        // Turns around at both ends: at 0 the wheel goes down with -120, at the limit up with 120.
        // Without this the view would stop moving, and the loop below could wait forever for a
        // drawing.
        if (view.GetDeviceScrollPosition().y == view.GetScrollLimit(1) || view.GetDeviceScrollPosition().y == 0)
            delta = view.GetDeviceScrollPosition().y == 0 ? -120 : 120;
        view.drawn = false;
        QWheelEvent event(QPointF(9, 9), QPointF(9, 9), QPoint(), QPoint(0, delta), Qt::NoButton, {}, Qt::NoScrollPhase,
                          false);
        QApplication::sendEvent(canvas, &event);
        while (!view.drawn)
            QApplication::processEvents();
    }
}
BENCHMARK(TurnWheel)->Unit(benchmark::kMillisecond);

} // namespace vx

// The windows of a MIDI file with 300 bars, 24 tracks and 60,000 notes, in the program that EditorBenchmark.cpp starts.

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Document/FrameWnd.h"
#include "MIDI/MidiComposer.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "UI/MidiViews/MidiViewBase.h"

#include <QAbstractScrollArea>
#include <QFile>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

/// One maximised view of the file, for as long as it lives.
struct LargeMidiFile
{
    // Builds 24 tracks of 2,500 notes behind a first track without any, and opens them from a
    // file. The notes lie 57.6 ticks apart, rounded down: 0, 57, 115 and so on. Multiplying before
    // dividing keeps that spacing even, and the largest product, 359,856,000, still fits an int.
    explicit LargeMidiFile(MidiViewKind kind)
    {
        MidiComposer composer;
        composer.Track();
        for (int track = 0; track < 24; ++track) {
            composer.Track();
            for (int note = 0; note < 2500; ++note)
                composer.Note(note * 300 * 480 / 2500, 50, 48 + note * 7 % 36, track % 16);
        }
        const MidiBytes bytes = composer.Finish();
        QFile file(folder.filePath(QStringLiteral("large.mid")));
        file.open(QIODevice::WriteOnly);
        file.write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size()));
        file.close();

        document = static_cast<CVexmora4Doc*>(TheApp().OpenDocumentPath(file.fileName()));
        view = dynamic_cast<CMidiViewBase*>(TheApp().OpenMidiView(*document, kind));
        // Comes before the events are processed, so the view is laid out at its final size. The
        // plot area read later depends on it.
        view->FindParentFrame()->ShowAndActivate(show::Maximized);
        QCoreApplication::processEvents();
        QCoreApplication::processEvents();
    }
    // The document is closed first. The folder and the file in it go afterwards, with the members.
    ~LargeMidiFile() { document->OnCloseDocument(); }

    QTemporaryDir folder;
    CVexmora4Doc* document;
    CMidiViewBase* view;
};

/// At most 10 ms. It is zoomed out until some 2,000 notes are in view.
void PaintMidiView(benchmark::State& state, MidiViewKind kind)
{
    const LargeMidiFile file(kind);
    const bool isOverview = kind == MidiViewKind::Overview;
    const CRect plot = file.view->GetPlotArea();
    // The piano roll is reckoned with one track and the overview with all 24. For 2,000 notes that
    // gives 115,200 ticks, or 240 bars, in the roll, but only 4,800 ticks, or 10 bars, in the
    // overview.
    const double ticksInView = 2000 / (isOverview ? 24.0 : 1.0) * 300 * 480 / 2500;
    // Horizontal scale is pixels per tick: a plot 1,152 pixels wide gives 0.01 in the roll and
    // 0.24 in the overview. The overview also fits its 24 tracks into the height, while the roll
    // keeps its vertical scale.
    file.view->SetScales(
        {plot.Width() / ticksInView, isOverview ? plot.Height() / (24.0 * 256) : file.view->GetScales().y});
    // A repaint is carried out at once and not queued, so the loop needs no event processing and
    // times the painting alone.
    for (auto _ : state)
        static_cast<QAbstractScrollArea*>(file.view->GetWidget())->viewport()->repaint();
}
BENCHMARK_CAPTURE(PaintMidiView, PianoRoll, MidiViewKind::PianoRoll)->Iterations(50)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PaintMidiView, Overview, MidiViewKind::Overview)->Iterations(50)->Unit(benchmark::kMillisecond);

/// At most 15 ms for the piano roll, and 80 ms for the overview.
void RebuildMidiView(benchmark::State& state, MidiViewKind kind)
{
    const LargeMidiFile file(kind);
    // Fetched once and used in every pass, so the notification must leave the events themselves in
    // place.
    const CMidiTrackEvent& any = *file.view->GetPart()->GetTrack(1)->GetNextEvent(nullptr);
    for (auto _ : state) {
        // No events are processed in this loop, so queued painting stays out of the figure.
        file.document->NotifyAllViews(nullptr);
        // Asking where an event lies makes the view need its positions again after the
        // notification. The wrapper keeps the compiler from dropping the unused answer.
        benchmark::DoNotOptimize(file.view->FindRect(any));
    }
}
BENCHMARK_CAPTURE(RebuildMidiView, PianoRoll, MidiViewKind::PianoRoll)->Iterations(20)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RebuildMidiView, Overview, MidiViewKind::Overview)->Iterations(20)->Unit(benchmark::kMillisecond);

} // namespace

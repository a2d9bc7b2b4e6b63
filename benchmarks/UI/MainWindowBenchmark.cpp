// The main window around the score that EditorBenchmark.cpp has opened.

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "App/VexmoraMultiDocTemplate.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiComposer.h"
#include "MIDI/MidiHint.h"
#include "Resources/Commands.h"
#include "Score/Score.h"

#include <QEventLoop>
#include <QFile>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QTimer>

#include <benchmark/benchmark.h>

#include <ctime>

using namespace vx;

namespace {

// Follows the frame that is current now, so its window must belong to a score document when this
// is called.
CVexmora4Doc& ActiveDocument()
{
    return static_cast<CVexmora4Doc&>(*TheApp().GetFrame()->GetCurrentFrame()->GetActiveDocument());
}

/// At most 2 ms.
void RefreshAllCommandStates(benchmark::State& state)
{
    for (auto _ : state)
        GetAcceleratorManager().UpdateCommandStates();
}
BENCHMARK(RefreshAllCommandStates)->Unit(benchmark::kMillisecond);

/// At most 100 ms for 20 pages. The disk keeps only another thread waiting.
void Autosave(benchmark::State& state)
{
    // A null result means that nothing was composed, so the run stops with an error and gives no
    // figure for idle work.
    for (auto _ : state)
        if (ActiveDocument().ComposeAutosave() == nullptr)
            return state.SkipWithError("there is nothing to save");
    // Lets the limit be scaled: 100 ms for 20 pages is 5 ms a page, so 40 pages may take 200 ms.
    state.counters["pages"] = double(ActiveDocument().GetScore().GetPages().size());
}
BENCHMARK(Autosave)->Unit(benchmark::kMillisecond);

/// At most 50 ms.
void SwitchBetweenTwoWindows(benchmark::State& state)
{
    auto& scores = static_cast<CVexmoraMultiDocTemplate&>(*TheApp().GetTemplateByMask(window_kind::Score));
    // Gives the loop a second window to switch to. With just these two open, the 40 switches end
    // on the window they began with.
    CDocument* copy = scores.OpenCopyOfDocument(ActiveDocument(), nullptr);
    QCoreApplication::processEvents();
    for (auto _ : state) {
        TheApp().GetFrame()->GetMdiArea()->activateNextSubWindow();
        QCoreApplication::processEvents();
        QCoreApplication::processEvents();
    }
    // Removes the copy, so that later benchmarks find the original score as their document.
    copy->OnCloseDocument();
    TheApp().GetFrame()->GetMdiArea()->ApplyStoredArrangement();
}
BENCHMARK(SwitchBetweenTwoWindows)->Iterations(40)->Unit(benchmark::kMillisecond);

/// A document of 40 tracks that play eighths and change their volume in each bar, and its console, for as long as it
/// lives.
struct FortyStrips
{
    // Composes a first track without notes and then the 40 that play, each with 80 eighths of 60
    // ticks, which makes 10 bars.
    FortyStrips()
    {
        MidiComposer composer;
        composer.Track();
        for (int track = 0; track < 40; ++track) {
            composer.Track();
            for (int eighth = 0; eighth < 80; ++eighth) {
                // At the start of each bar a control change sets controller 7, the channel volume.
                // The low four bits hold the channel, so track 17 sends 0xB1. The values rise by 4
                // a bar, from 60 to 96.
                if (eighth % 8 == 0)
                    composer.At(eighth * 60, {0xB0 | track % 16, 7, 60 + eighth / 2});
                // Only 16 channels exist, so tracks 0, 16 and 32 share one. Each note ends 10
                // ticks before the next.
                composer.Note(eighth * 60, 50, 50 + eighth % 12, track % 16);
            }
        }
        const MidiBytes bytes = composer.Finish();
        QFile file(folder.filePath(QStringLiteral("forty.mid")));
        file.open(QIODevice::WriteOnly);
        file.write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size()));
        file.close();
        document = static_cast<CVexmora4Doc*>(TheApp().OpenDocumentPath(file.fileName()));
        QCoreApplication::processEvents();
        QCoreApplication::processEvents();
    }
    // The toggle closes the console only if it is open, so each benchmark has to leave it as it
    // found it. Members are destroyed after this body, so the silent mode still holds here, and
    // the file is still there.
    ~FortyStrips()
    {
        ToggleMixer();
        document->OnCloseDocument();
    }

    static void ToggleMixer() { GetAcceleratorManager().FindAction(int(commands::PlaybackConsole))->trigger(); }

    /// Closing the console would otherwise offer a conversion.
    const QScopedValueRollback<uint32_t> silence{TheApp().modeFlags, TheApp().modeFlags | mode::Silent};
    QTemporaryDir folder;
    CVexmora4Doc* document;
};

/// At most 300 ms.
void OpenMixer(benchmark::State& state)
{
    const FortyStrips strips;
    for (auto _ : state) {
        // An even number of toggles leaves the console open for the next pass and for the
        // destructor.
        for (int closeThenOpen = 0; closeThenOpen < 2; ++closeThenOpen)
            FortyStrips::ToggleMixer();
        // Processing events from here does not carry out deferred deletions, so they are sent by
        // hand. Otherwise closed consoles could pile up from pass to pass.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(OpenMixer)->Iterations(5)->Unit(benchmark::kMillisecond);

/// At most 20 ms.
void MixerFollowsHint(benchmark::State& state)
{
    const FortyStrips strips;
    for (auto _ : state) {
        strips.document->UpdateMidiViews({MidiHint::VolumeChanged});
        QCoreApplication::processEvents();
    }
}
BENCHMARK(MixerFollowsHint)->Iterations(100)->Unit(benchmark::kMillisecond);

/// Returns what the whole program takes of a core while the music plays, in percent.
double MeasurePlaying(CMidi& midi)
{
    constexpr int Seconds = 8;
    // Both measurements have to start from the same place in the music to be comparable.
    midi.ResetPlayback();
    midi.Play();
    // A running event loop keeps timers and painting alive during the music. Merely sleeping would
    // leave out the very work that is measured.
    QEventLoop loop;
    QTimer::singleShot(Seconds * 1000, &loop, &QEventLoop::quit);
    // Counts the processor time of the process and not the time that passes. With 0.4 s used in 8
    // s, the result is 5 %. Several busy threads can bring it above 100.
    const std::clock_t start = std::clock();
    loop.exec();
    const std::clock_t taken = std::clock() - start;
    midi.StopPlayback();
    return 100.0 * double(taken) / CLOCKS_PER_SEC / Seconds;
}

/// The mixer's share of a core is at most 2 %.
void MixerWhilePlaying(benchmark::State& state)
{
    const FortyStrips strips;
    for (auto _ : state) {
        const double with = MeasurePlaying(strips.document->GetMidi());
        // Closes the console for the second measurement. The toggle after it opens the console
        // again, as the destructor expects.
        FortyStrips::ToggleMixer();
        const double without = MeasurePlaying(strips.document->GetMidi());
        FortyStrips::ToggleMixer();
        state.counters["percent"] = with - without;
        state.counters["percent without it"] = without;
    }
}
// The time reported is just the length of the two playings. The results are in the counters.
BENCHMARK(MixerWhilePlaying)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

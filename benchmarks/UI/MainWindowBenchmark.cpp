// The main window around the score that EditorBenchmark.cpp has opened.

#include "App/AutosaveCounter.h"
#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "App/VexmoraMultiDocTemplate.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "MIDI/MidiHint.h"
#include "Resources/Commands.h"
#include "Score/Score.h"

#include <QFile>
#include <QScopedValueRollback>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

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

/// At most 100 ms for 20 pages.
void Autosave(benchmark::State& state)
{
    for (auto _ : state)
        if (!ActiveDocument().GetAutosave().Save())
            return state.SkipWithError("nothing was saved");
    state.counters["pages"] = double(ActiveDocument().GetScore().GetPages().size());
}
BENCHMARK(Autosave)->Unit(benchmark::kMillisecond);

/// At most 50 ms.
void SwitchBetweenTwoWindows(benchmark::State& state)
{
    auto& scores = static_cast<CVexmoraMultiDocTemplate&>(*TheApp().GetTemplateByMask(window_kind::Score));
    CDocument* copy = scores.OpenCopyOfDocument(ActiveDocument(), nullptr);
    QCoreApplication::processEvents();
    for (auto _ : state) {
        TheApp().GetFrame()->GetMdiArea()->activateNextSubWindow();
        QCoreApplication::processEvents();
        QCoreApplication::processEvents();
    }
    copy->OnCloseDocument();
    TheApp().GetFrame()->GetMdiArea()->ApplyStoredArrangement();
}
BENCHMARK(SwitchBetweenTwoWindows)->Iterations(40)->Unit(benchmark::kMillisecond);

/// A document of 40 tracks with a note each, and its console, for as long as it lives.
struct FortyStrips
{
    FortyStrips()
    {
        QFile file(folder.filePath(QStringLiteral("forty.mid")));
        file.open(QIODevice::WriteOnly);
        file.write(QByteArray::fromHex("4d546864 00000006 0001 0029 0078 4d54726b 00000004 00ff2f00"));
        for (int track = 0; track < 40; ++track)
            file.write(QByteArray::fromHex("4d54726b 0000000b 00") + char(0x90 | track % 16) +
                       QByteArray::fromHex("3c40 78 3c00 00ff2f00"));
        file.close();
        document = static_cast<CVexmora4Doc*>(TheApp().OpenDocumentPath(file.fileName()));
        QCoreApplication::processEvents();
        QCoreApplication::processEvents();
    }
    ~FortyStrips()
    {
        GetAcceleratorManager().FindAction(int(commands::PlaybackConsole))->trigger();
        document->OnCloseDocument();
    }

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
        for (int closeThenOpen = 0; closeThenOpen < 2; ++closeThenOpen)
            GetAcceleratorManager().FindAction(int(commands::PlaybackConsole))->trigger();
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

} // namespace

// The event list on a track of 100,000 events, in the program that EditorBenchmark.cpp has started.

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiComposer.h"
#include "MIDI/MidiPart.h"
#include "MIDI/Playback/PlayHints.h"
#include "Score/ProgramSettings.h"
#include "UI/MidiViews/MidiEventList.h"

#include <QCheckBox>
#include <QFile>
#include <QListWidget>
#include <QScrollBar>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

constexpr int ListedNotes = 100000;
// Also the length of each note, so they follow one another without a gap. The last starts at tick
// 2,999,970.
constexpr int TicksOfListedNote = 30;

struct LongEventList
{
    // Writes a real MIDI file and opens it through the application, as a user would. The notes go
    // into the second track, which is why the view is opened on track 1, and their pitches cycle
    // from 40 to 79.
    LongEventList()
    {
        MidiComposer composer;
        composer.Track().Track();
        for (int note = 0; note < ListedNotes; ++note)
            composer.Note(note * TicksOfListedNote, TicksOfListedNote, 40 + note % 40);
        const MidiBytes bytes = composer.Finish();
        QFile file(folder.filePath(QStringLiteral("long.mid")));
        file.open(QIODevice::WriteOnly);
        file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<qint64>(bytes.size()));
        // Closing writes out what is still buffered, so it has to come before the application
        // reads the file.
        file.close();

        TheApp().SetBool(app_setting::ExplainMidiToScore, false);
        document = static_cast<CVexmora4Doc*>(TheApp().OpenDocumentPath(file.fileName()));
        view = dynamic_cast<CMidiEventList*>(TheApp().OpenMidiView(*document, MidiViewKind::EventList, nullptr,
                                                                   document->GetMidi().GetPart(0)->GetTrack(1)));
        // Lets the new window lay itself out and paint before a benchmark starts its clock.
        QCoreApplication::processEvents();
    }
    // Closes the document while its file still exists, as the folder is deleted only after this
    // body has run.
    ~LongEventList() { document->OnCloseDocument(); }

    CMidiEventListBox& List() const { return view->GetListBox(); }

    const QTemporaryDir folder;
    CVexmora4Doc* document;
    CMidiEventList* view;
};

/// At most 500 ms, from no rows to all.
void EventListRefill(benchmark::State& state)
{
    const LongEventList shown;
    for (auto _ : state) {
        // Each pass has to begin without rows, or the refill would not start from nothing.
        // Dropping them is part of the time.
        shown.List().DropRows();
        shown.List().Refill();
        QCoreApplication::processEvents();
    }
}
BENCHMARK(EventListRefill)->Iterations(5)->Unit(benchmark::kMillisecond);

/// At most 16 ms.
void EventListScrollStep(benchmark::State& state)
{
    const LongEventList shown;
    for (auto _ : state) {
        // Moves on by one page and never goes back. The 200 passes do not reach the end of the
        // 100,000 rows as long as a page shows fewer than 500.
        shown.List().GetListWidget()->verticalScrollBar()->triggerAction(QAbstractSlider::SliderPageStepAdd);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(EventListScrollStep)->Iterations(200)->Unit(benchmark::kMillisecond);

/// At most 300 ms.
void EventListSelectAll(benchmark::State& state)
{
    const LongEventList shown;
    for (auto _ : state) {
        // Clears what the last pass selected, so that all rows change again. This is timed too.
        shown.List().GetListWidget()->clearSelection();
        shown.List().SelectAllRows();
        QCoreApplication::processEvents();
    }
}
BENCHMARK(EventListSelectAll)->Iterations(5)->Unit(benchmark::kMillisecond);

/// At most 16 ms for each new position.
void EventListFollowsPlayback(benchmark::State& state)
{
    const LongEventList shown;
    // The click toggles the box once, before the loop, so all passes run with the same setting.
    shown.view->GetWidget()->findChild<QCheckBox*>(QStringLiteral("checkBoxScroll"))->click();
    CPlayTimeHint hint(shown.document->GetMidi());
    // Starts halfway, at tick 1,500,000. Every pass adds one note before it updates, so the 200
    // passes go from 1,500,030 to 1,506,000 and each has a new row to show.
    hint.partPositions = {ListedNotes / 2 * TicksOfListedNote};
    for (auto _ : state) {
        hint.partPositions[0] += TicksOfListedNote;
        shown.view->Update(nullptr, MidiHint::PlayTime, &hint);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(EventListFollowsPlayback)->Iterations(200)->Unit(benchmark::kMillisecond);

} // namespace

// A score of 24 staves and 300 bars: how quickly its model is built and changed, and how promptly it is played.

#include "../Score/ComposedFile.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/LogDevices.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"

#include <QEventLoop>
#include <QThread>
#include <QTimer>

#include <benchmark/benchmark.h>

#include <algorithm>

using namespace vx;

namespace {

// Each benchmark makes a Symphony of its own, so the notes and settings it changes do not reach
// the next one.
struct Symphony
{
    Symphony()
    {
        // Being static, the file is composed by the first Symphony in the process; later ones just
        // load it again.
        static const ComposedFile file({QStringLiteral("--staves=24"), QStringLiteral("--bars=300")});
        file.Load(document);
        midi.AttachScore(&document.GetScore());
    }

    // Sums the notes of each instrument use of each track, so a track that changes its instrument
    // adds several numbers. The sum is a double because benchmark counters are.
    double CountNotes() const
    {
        double count = 0;
        for (const CMidiTrack* track : midi.CollectTracks()) {
            for (const CMidiTrack::InstrumentUse& use : track->GetInstrumentUses())
                count += use.notes;
        }
        return count;
    }

    CScoreDocument document;
    // Refers into the document above, which must therefore be declared first: members are
    // initialised in the order of their declaration.
    CMidi& midi = document.GetMidi();
};

void BuildModel(benchmark::State& state)
{
    Symphony symphony;
    for (auto _ : state) {
        // Detaching first makes the next call start without a score. Both calls are timed.
        symphony.midi.AttachScore(nullptr);
        symphony.midi.AttachScore(&symphony.document.GetScore());
    }
    state.counters["notes"] = symphony.CountNotes();
}
BENCHMARK(BuildModel)->Unit(benchmark::kMillisecond);

void ChangeOneNote(benchmark::State& state)
{
    Symphony symphony;
    // The reference is taken once and used in all rounds, so the edits must leave this chunk in
    // place. The bar must hold a note, as front() needs one.
    CNoteBaseChunk& note =
        *symphony.midi.GetPart(0)->GetTrack(5)->GetMeasure(150)->CollectNotes().front()->GetNoteChunk();
    int round = 0;
    CEditTransaction& transaction = symphony.document.GetTransaction();
    for (auto _ : state) {
        const EditLevel level(transaction, undo::Properties);
        // Goes back and forth between 62 (round 1: 1 % 2 * 2 = 2) and 60 (round 2), so two rounds
        // in a row never set the same key.
        note.SetMidiKeyWithUndo(transaction, 60 + ++round % 2 * 2);
    }
}
BENCHMARK(ChangeOneNote)->Unit(benchmark::kMillisecond);

void SwitchSwingOn(benchmark::State& state)
{
    Symphony symphony;
    // Set before the loop, so the time is that of rendering with swing and not of changing the
    // setting.
    symphony.document.SetPageBool(setting::Swing, true);
    for (auto _ : state)
        symphony.midi.RerenderAll();
}
BENCHMARK(SwitchSwingOn)->Unit(benchmark::kMillisecond);

/// The clock takes all that the buffer holds; then the GUI thread hears of each event and fills it again.
void Refill(benchmark::State& state)
{
    Symphony symphony;
    ManualTimer timer;
    LogDevices log(&timer);
    // The clock runs through 100 rounds of 100 seconds each; looping keeps the playback from
    // reaching its end meanwhile.
    symphony.midi.playRange.loop = true;
    symphony.midi.Play();
    for (auto _ : state) {
        state.PauseTiming();
        log.Clear();
        timer.milliseconds += 100000;
        SequencerTick();
        state.counters["messages"] = static_cast<double>(log.Get().size());
        state.ResumeTiming();
        // The one step that is timed: it delivers what the tick has queued for this thread.
        QCoreApplication::processEvents();
    }
}
BENCHMARK(Refill)->Unit(benchmark::kMillisecond)->Iterations(100);

/// By the real clock, from the bar that is given.
void PlayToFirstSound(benchmark::State& state)
{
    Symphony symphony;
    LogDevices log;
    for (auto _ : state) {
        symphony.midi.StopPlayback();
        symphony.midi.GetPlaybackSession().Seek(
            symphony.midi.MeasureBeatTickToTime({static_cast<int32_t>(state.range(0))}));
        // Cleared after stopping and seeking, as a note left from the round before would end the
        // wait below at once.
        log.Clear();
        symphony.midi.Play();
        // This thread handles no Qt events while it waits, so the first note must come without its
        // help. Looking once a millisecond makes the result coarser by about that much.
        while (log.Get({status::NoteOn}).empty())
            QThread::msleep(1);
    }
}
// The wait is mostly sleep, which hardly counts as processor time; hence the real time.
BENCHMARK(PlayToFirstSound)->Arg(0)->Arg(299)->Unit(benchmark::kMillisecond)->UseRealTime();

/// Ten seconds by the real clock, beside the same by a perfect one: how many milliseconds notes come off their time.
void Punctuality(benchmark::State& state)
{
    Symphony symphony;
    std::vector<LogDevices::Entry> due;
    {
        ManualTimer timer;
        const LogDevices log(&timer);
        symphony.midi.Play();
        // One second longer than the real run, to leave an expected entry for each one sent even
        // if the event loop quits a little late.
        for (; timer.milliseconds < 11000; ++timer.milliseconds) {
            SequencerTick();
            QCoreApplication::processEvents();
        }
        due = log.Get({status::NoteOn, status::NoteOff});
    }
    const LogDevices log;
    for (auto _ : state) {
        // The run by the manual clock was not stopped. Both runs must begin at the same place,
        // since their entries are compared by index.
        symphony.midi.ResetPlayback();
        symphony.midi.Play();
        QEventLoop loop;
        QTimer::singleShot(10000, &loop, &QEventLoop::quit);
        loop.exec();
    }
    const std::vector<LogDevices::Entry> sent = log.Get({status::NoteOn, status::NoteOff});
    std::vector<double> errors;
    // Sent times count from the first message sent, expected ones are taken as they are. With the
    // first sent at 5000, one at 5503 that is due at 500 is 3 ms off.
    for (size_t index = 0; index < sent.size(); ++index)
        errors.push_back(std::abs(sent[index].time - sent.front().time - due[index].time));
    std::sort(errors.begin(), errors.end());
    // With an even count this is the upper of the two middle values: the sixth of ten.
    state.counters["median"] = errors[errors.size() / 2];
    state.counters["worst"] = errors.back();
}
// A second iteration would add its notes to the same log, beyond those that are expected.
BENCHMARK(Punctuality)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace

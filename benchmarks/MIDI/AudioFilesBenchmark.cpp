// How many seconds of sound are rendered and encoded in a second.

#include "Framework/Dialogs/ProgressInterface.h"
#include "MIDI/AudioFiles/FluidSynthFileWriter.h"
#include "MIDI/AudioFiles/MP3Encoder.h"
#include "MIDI/Files/MidiFileReader.h"
#include "MIDI/MidiComposer.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreDocument.h"

#include <QFileInfo>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

/// A minute in which eighteen voices never rest.
struct Rendering
{
    // Composes the music and reads it into the document as a MIDI file would be. Two voices share
    // each of nine channels: voices 0 and 9 select program 40 on channel 0, voices 8 and 17
    // program 72 on channel 8.
    Rendering()
    {
        MidiComposer music;
        for (int voice = 0; voice < 18; ++voice) {
            music.Track().At(0, {0xC0 + voice % 9, 40 + voice % 9 * 4});
            // Each note lasts the 120 ticks until the next one starts, and the pitch alternates by
            // a semitone.
            for (int beat = 0; beat < 120; ++beat)
                music.Note(beat * 120, 120, 45 + voice * 2 + beat % 2, voice % 9);
        }
        CMidiFileReader().ReadBytes(document.GetMidi(), music.Finish());
        ProgramSettings().SetString(FluidSynthProperties[0].soundfonts, "/usr/share/sounds/sf2/TimGM6mb.sf2");
    }

    // Writes the samples to the same path each time; false if the writer can't start or doesn't
    // finish.
    bool Run()
    {
        CFluidSynthFileWriter writer(FluidSynthProperties[0], path);
        return writer.Start(document.GetMidi()) && writer.Run(progress);
    }

    // Derives the length from the size of the samples file, at four bytes for each sampling
    // moment. With a rate of 44,100, for example, 10,584,000 bytes are 60 seconds. The flag
    // multiplies this by the iterations and divides it by the time.
    benchmark::Counter CountSeconds() const
    {
        return {double(QFileInfo(path).size()) / (AudioSampleRate * 4), benchmark::Counter::kIsIterationInvariantRate};
    }

    CScoreDocument document;
    CProgressInterface progress;
    QTemporaryDir folder;
    QString path = folder.filePath(QStringLiteral("samples"));
};

void RenderSound(benchmark::State& state)
{
    Rendering rendering;
    for (auto _ : state) {
        if (!rendering.Run())
            state.SkipWithError("nothing was rendered");
    }
    state.counters["seconds"] = rendering.CountSeconds();
}
BENCHMARK(RenderSound)->Unit(benchmark::kMillisecond);

void EncodeMp3(benchmark::State& state)
{
    Rendering rendering;
    // Rendered once outside the loop, since each round encodes the same samples.
    rendering.Run();
    for (auto _ : state) {
        MP3Encoder encoder(true);
        if (!ConfigureMP3Encoder(encoder) ||
            !encoder.Encode(rendering.progress, rendering.path, rendering.folder.filePath(QStringLiteral("mp3")), 0))
            state.SkipWithError("nothing was encoded");
    }
    // Still counts the samples file, not the MP3 file.
    state.counters["seconds"] = rendering.CountSeconds();
}
BENCHMARK(EncodeMp3)->Unit(benchmark::kMillisecond);

} // namespace

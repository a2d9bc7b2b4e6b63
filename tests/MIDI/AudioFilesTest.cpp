// Scores as MP3 files, which are decoded again, and the headers of other sound files.

#include "App/FullDisk.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "MIDI/AudioFiles/AudioFileInfo.h"
#include "MIDI/AudioFiles/FluidSynthFileWriter.h"
#include "MIDI/AudioFiles/MP3Encoder.h"
#include "MIDI/AudioFiles/Mp3Export.h"
#include "MIDI/Listening.h"
#include "MIDI/LogDevices.h"
#include "MIDI/MidiFixture.h"
#include "Score/ProgramSettings.h"

#include <QDir>
#include <QTemporaryDir>

namespace vx {

namespace {

// Sounds are judged by measuring them: a score or a MidiComposer piece is rendered to samples or
// MP3, loaded as a Sound, and asked for its peaks, keys and length. MidiComposer counts 120 ticks
// to a quarter, so at the usual MIDI tempo 480 ticks last 2 seconds.
class AudioFilesTest : protected EventLoop, public MidiFixture
{
protected:
    // With TMPDIR set to the test's own folder, temporary files left behind by an export show up
    // in ListFolder. Reverb and chorus are off, so that one note does not ring into the next; a
    // test that sets this string again replaces these switches too.
    AudioFilesTest()
    {
        CProgressInterface::runJobsWithoutDialog = true;
        qputenv("TMPDIR", folder.path().toUtf8());
        ProgramSettings().SetString(FluidSynthProperties[0].soundfonts, SmallSoundfont);
        ProgramSettings().SetString(FluidSynthProperties[0].settings, "synth.reverb.active:0;synth.chorus.active:0");
    }

    QString PathOf(const char* name) const { return folder.filePath(QLatin1String(name)); }
    QString ListFolder() const
    {
        return QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot).join(u' ');
    }

    QString MakeFile(const char* name, const QByteArray& bytes) const
    {
        QFile file(PathOf(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        return PathOf(name);
    }

    // The music goes into a document of its own, so the fixture's score stays as it is. The
    // samples are read while the writer still exists, so Run must have written them out. The file
    // "raw" stays in the folder, and the next call writes over it.
    Sound Render(const MidiComposer& music)
    {
        CScoreDocument other;
        EXPECT_TRUE(CMidiFileReader().ReadBytes(other.GetMidi(), music.Finish()));
        CFluidSynthFileWriter writer(FluidSynthProperties[0], PathOf("raw"));
        EXPECT_TRUE(writer.Start(other.GetMidi()) && writer.Run(progress));
        return Sound::OfFile(PathOf("raw"));
    }

    QTemporaryDir folder;
    CProgressInterface progress;
};

// A MIDI file has channels for only fifteen of them. For comparison one channel plays all the programs in turn.
TEST_F(AudioFilesTest, EachOfManyInstrumentsKeepsItsSoundTimeAndPitch)
{
    const std::vector<int> programs = {0,  4,  6,  7,  11, 12, 19, 21, 22, 24, 25, 27, 40,
                                       42, 46, 56, 57, 60, 65, 68, 70, 71, 73, 75, 79};
    // Four quarters of 600000 microseconds each. The score is given no tempo here, so its own must
    // be the same for the bars to match.
    constexpr double BarSeconds = 2.4;
    const int count = static_cast<int>(programs.size());
    // Steps of 5 modulo 12 go through all twelve keys before one comes again: 60, 65, 70, 63 and
    // so on. Neighbouring bars thus never share a key, and a note heard in the wrong bar is
    // noticed.
    const auto keyOf = [](int index) { return 60 + index * 5 % 12; };
    MakeScore(count, count);
    MidiComposer alone;
    alone.Track().Tempo(0, 600000);
    for (int index = 0; index < count; ++index) {
        Manager().GetStaff(index)->GetVoiceInstrument(0).SetProgramWithUndo(edit, programs[index]);
        Write(index, index, duration::Quarter, {keyOf(index)});
        alone.At(index * 480, {0xC0, programs[index]}).Note(index * 480, 120, keyOf(index), 0, 85);
    }
    ProgramSettings().SetPageInt(app_setting::Mp3Quality, 0);
    ASSERT_TRUE(ExportMp3(midi, PathOf("all.mp3")));
    // This has to come before Render, which leaves a file of its own in the folder.
    EXPECT_EQ(ListFolder(), QLatin1String("all.mp3"));

    const Sound sound = Sound::OfMp3(PathOf("all.mp3"));
    const Sound wanted = Render(alone);
    EXPECT_NEAR(sound.GetLength(), count * BarSeconds, 0.1);
    for (int index = 0; index < count; ++index) {
        SCOPED_TRACE(programs[index]);
        const double start = index * BarSeconds;
        // Compares the first 0.05 seconds of the bar with a stretch that ends 0.03 seconds before
        // it. A note that comes late, or one that rings on from the bar before, fails here.
        EXPECT_GT(sound.GetPeak(start, 0.05), 4 * sound.GetPeak(start - 0.08, 0.05));
        EXPECT_EQ(sound.FindKey(start + 0.1, 0.2), keyOf(index));
        EXPECT_GT(sound.Resemblance(wanted, start, 0.4), 0.98);
    }
}

TEST_F(AudioFilesTest, TheLastSoundDiesAway)
{
    ProgramSettings().SetString(FluidSynthProperties[0].settings, "synth.gain:1");
    constexpr int Strings = 49;
    const Sound sound = Render(MidiComposer().Track().At(0, {0xC0, Strings}).Note(0, 480, 60));
    // The note ends at 2 seconds and must still be heard after that. The end of the file has to be
    // almost silent, yet the last tenth of a second not quite: neither cut off nor followed by a
    // long silence.
    EXPECT_GT(sound.GetPeak(2.1, 0.1), 100);
    EXPECT_LT(sound.GetPeak(sound.GetLength() - 0.02, 0.02), 20);
    EXPECT_GT(sound.GetPeak(sound.GetLength() - 0.1, 0.1), 5);
}

TEST_F(AudioFilesTest, APianoIsLoudAndAFullOrchestraIsNotClipped)
{
    ProgramSettings().SetString(FluidSynthProperties[0].settings, "synth.gain:1");
    const Sound piano = Render(MidiComposer().Track().Note(0, 480, 60, 0, 85).Note(0, 480, 64, 0, 85));
    EXPECT_GT(piano.GetPeak(0, 0.5), 3000);

    MidiComposer tutti;
    tutti.Track();
    for (int channel = 0; channel < 8; ++channel) {
        tutti.At(0, {0xC0 + channel, 56 + channel}); // brass
        for (int key = 48; key < 84; key += 4)
            tutti.Note(0, 480, key, channel, 127);
    }
    // Eight channels with nine keys each make 72 notes at full velocity. The peak must stay
    // between 0.9 and 0.96 of the sample range.
    const double peak = Render(tutti).GetPeak(0, 0.5);
    EXPECT_GT(peak, 0.9 * INT16_MAX) << "it is loud enough to need the limiter";
    EXPECT_LT(peak, 0.96 * INT16_MAX);
}

TEST_F(AudioFilesTest, ADrumHitDoesNotTurnTheBandDown)
{
    constexpr int Organ = 16, FirstDrum = 35, DrumCount = 12;
    MidiComposer band;
    band.Track().At(0, {0xC0, Organ}).Note(0, 960, 60);
    for (int drum = FirstDrum; drum < FirstDrum + DrumCount; ++drum)
        band.Note(480, 10, drum, DrumChannel, 127);
    const Sound sound = Render(band);
    ASSERT_GT(sound.GetPeak(2, 0.1), 0.9 * INT16_MAX) << "the drums are loud enough to need the limiter";
    const int before = sound.GetPeak(1.5, 0.4);
    // The drums strike at 2 seconds, in the middle of the organ note. By 2.4 seconds the organ
    // must be back within a sixth of its level before them, so the limiter has to let go quickly.
    EXPECT_NEAR(sound.GetPeak(2.4, 0.4), before, before / 6.);
}

TEST_F(AudioFilesTest, AFailureLeavesTheOldFileAndNoOther)
{
    MakeScore(1, 1);
    Write(0, 0, duration::Whole, {60});
    const QString target = MakeFile("old.mp3", "old");
    const QString samples = MakeFile("samples", QByteArray(400000, 1));
    const auto encode = [&] {
        MP3Encoder encoder(true);
        return ConfigureMP3Encoder(encoder) && encoder.Encode(progress, samples, target, 0);
    };

    EXPECT_FALSE(ExportMp3(midi, PathOf("no/such.mp3")));
    {
        const FullDisk full;
        EXPECT_FALSE(ExportMp3(midi, target));
        EXPECT_FALSE(encode());
    }
    // The encoder and the writer below both get this cancelled progress. It must come after the
    // block with the full disk, or encode would fail there for the wrong reason.
    progress.CancelProgress();
    EXPECT_FALSE(encode());
    CFluidSynthFileWriter writer(FluidSynthProperties[0], samples);
    EXPECT_FALSE(writer.Start(midi) && writer.Run(progress));
    ProgramSettings().SetString(FluidSynthProperties[0].soundfonts, "/nowhere.sf2");
    EXPECT_FALSE(ExportMp3(midi, target));

    EXPECT_EQ(ListFolder(), QLatin1String("old.mp3 samples"));
    // Three bytes are the word "old": no failed export has replaced or shortened the file.
    EXPECT_EQ(QFileInfo(target).size(), 3);
}

TEST_F(AudioFilesTest, BigEndianSamplesAreEncodedFromTheirOffset)
{
    QByteArray bytes("odd");
    for (int frame = 0; frame < 25000; ++frame) {
        const int sample = int(9000 * std::sin(2 * M_PI * 440 * frame / Sound::Rate));
        // The high byte goes first: -300 becomes 0xFE, 0xD4. The second channel is silent, so a
        // frame takes 4 bytes.
        bytes.append(char(sample >> 8)).append(char(sample)).append(2, '\0');
    }
    MP3Encoder encoder(false);
    ASSERT_TRUE(ConfigureMP3Encoder(encoder));
    // The samples start at the odd offset 3, behind "odd". The "x" at the end is no whole frame
    // and must not count.
    ASSERT_TRUE(encoder.Encode(progress, MakeFile("in", bytes + "x"), PathOf("out.mp3"), 3));
    const Sound sound = Sound::OfMp3(PathOf("out.mp3"));
    // The length must be exact, although MP3 frames hold 1152 samples and 25000 is no multiple of
    // that: what the encoder adds at either end may not be heard. Key 69 is the A of 440 Hz.
    EXPECT_EQ(sound.GetLength(), 25000.0 / Sound::Rate);
    EXPECT_EQ(sound.FindKey(0.1, 0.2), 69);
    EXPECT_NEAR(sound.GetPeak(0.1, 0.2), 9000, 500);
}

TEST_F(AudioFilesTest, HeadersAreReadOrRefused)
{
    const auto hex = [](const char* digits) { return QByteArray::fromHex(digits); };
    // Without a chunk before it, the data starts at 12 + 24 + 8 = 44, and the file ends 20 bytes
    // later, at 64. A data size that reaches past the end is cut to 64. A "note" chunk of one byte
    // takes 10 with its header and fill byte, which gives 54. One of size 0xFFFFFFF8 would, with
    // its 8 bytes of header, wrap to 0 in 32 bits and never advance.
    const auto wave = [&](const char* format, const char* dataSize, const QByteArray& before = {}) {
        return "RIFF....WAVE" + before + "fmt " + hex("10000000") + hex(format) + "data" + hex(dataSize) +
               QByteArray(20, 0);
    };
    // The numbers are big-endian. The sample area begins at 64, behind the 8 bytes of offset and
    // block size, and an offset of 4 moves the start to 68. Two frames of two 16-bit channels are
    // 8 bytes, so the end is 76.
    const auto aiff = [&](const char* rate, const char* offset) {
        return "FORM....AIFFNAME" + hex("00000002") + "abCOMM" + hex("00000012 0002 00000002 0010") + hex(rate) +
               "......SSND" + hex("00000014") + hex(offset) + QByteArray(24, 0);
    };
    const char* const usual = "0100 0200 44ac0000 10b10200 0400 1000";
    const struct
    {
        QByteArray bytes;
        AudioFileInfo::Kind kind;
        int64_t start = 0;
        int64_t end = 0;
    } cases[] = {
        {wave(usual, "10000000"), AudioFileInfo::Wave, 44, 60},
        {wave(usual, "f0ffffff"), AudioFileInfo::Wave, 44, 64},
        {wave(usual, "10000000", "note" + hex("01000000 4100")), AudioFileInfo::Wave, 54, 70},
        {wave(usual, "10000000", "note" + hex("f8ffffff")), AudioFileInfo::Unknown},
        {wave("0100 0200 22560000 10b10200 0400 1000", "10000000"), AudioFileInfo::Unknown},
        {wave("0300 0200 44ac0000 10b10200 0400 1000", "10000000"), AudioFileInfo::Unknown},
        {wave("0100 0500 44ac0000 10b10200 0400 1000", "10000000"), AudioFileInfo::Unknown},
        {wave(usual, "10000000").left(23), AudioFileInfo::Unknown},
        {aiff("400eac44", "00000004"), AudioFileInfo::Aiff, 68, 76},
        {aiff("400eac44", "7fffffff"), AudioFileInfo::Unknown},
        {aiff("400ebb80", "00000004"), AudioFileInfo::Unknown},
    };
    for (const auto& [bytes, kind, start, end] : cases) {
        SCOPED_TRACE(bytes.toHex().toStdString());
        AudioFileInfo info;
        EXPECT_EQ(ReadAudioFileInfo(info, MakeFile("sound", bytes)), kind != AudioFileInfo::Unknown);
        // A refused file must also leave both positions at zero, the default of the cases that
        // name none.
        EXPECT_EQ(std::tie(info.kind, info.dataStart, info.dataEnd), std::tie(kind, start, end));
    }
}

} // namespace

} // namespace vx

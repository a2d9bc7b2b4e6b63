// The soundfont players, with their sound going to a file.

#include "Framework/Platform/Log.h"
#include "MIDI/LogDevices.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/NativeSounds/FluidSynthStores.h"
#include "MIDI/NativeSounds/NativeSoundsPlayer.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Score/ProgramSettings.h"

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <QThread>

#include <gmock/gmock.h>

#include <unistd.h>

#include <algorithm>
#include <complex>

namespace vx {

namespace {

// Plays scores through the soundfont players and checks what can be seen from outside: a wave
// file, a log, the environment and stored settings. StartWith writes the settings before it starts
// the sound system, which reads them as it opens the devices, and WaitForDevices has to come
// before the manual timer moves on. The sound is made on its own time, so the first test ties the
// timer to the growth of the file. The last two tests need no device and look at the stored texts
// and at the messages alone.
constexpr int SampleRate = 44100;
constexpr int FrameSize = 4; // two sides of sixteen bits

class SynthesiserTest : protected EventLoop, public MidiFixture
{
protected:
    // Runs before the members go, so the players have stopped when the folder with their file is
    // removed.
    ~SynthesiserTest() override { StopSoundSystem(); }

    void StartWith(const std::string& settings)
    {
        ProgramSettings().SetString(FluidSynthProperties[0].settings, settings.c_str());
        // The first soundfont does not exist, so the sound depends on the second being loaded all
        // the same.
        ProgramSettings().SetString(FluidSynthProperties[0].soundfonts,
                                    "/nowhere.sf2;/usr/share/sounds/sf2/TimGM6mb.sf2");
        ProgramSettings().SetString(FluidSynthProperties[1].settings, "audio.driver:alsa;audio.alsa.device:none:1");
        StartSoundSystem();
        OpenSoundDevicesAhead();
    }

    /// Until they are open ticks are left out, and here no others come.
    static void WaitForDevices()
    {
        while (AreSoundDevicesOpening())
            QThread::msleep(5);
    }

    static QByteArray Contents(const QString& path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    /// Of the keys of one octave, the one that is loudest in a tenth of a second.
    static int FindKey(const QByteArray& wave, qint64 end)
    {
        // Rounded down to a whole frame, so that samples[-2 * back] stays on one side. The tenth
        // of a second before end has to lie inside the wave.
        const auto* samples = reinterpret_cast<const int16_t*>(wave.constData() + end / FrameSize * FrameSize);
        std::pair<double, int> best;
        for (int key = 60; key < 72; ++key) {
            // Key 69 is 440 Hz. The sum below measures how strongly this one frequency is present;
            // over a tenth of a second it parts tones some 10 Hz from each other, and keys 60 and
            // 61 are 15 Hz apart.
            const double step = 2 * M_PI * 440 * std::pow(2, (key - 69) / 12.0) / SampleRate;
            std::complex<double> sum;
            for (int back = 1; back <= SampleRate / 10; ++back)
                sum += std::polar(1.0, step * back) * double(samples[-2 * back]);
            best = std::max(best, {std::abs(sum), key});
        }
        return best.first > 0 ? best.second : -1;
    }

    QTemporaryDir folder;
    ManualTimer timer;
};

// The clock waits for the file, so a busy machine only makes the notes longer.
TEST_F(SynthesiserTest, AScoreIsHeardInAWaveFile)
{
    const QString path = folder.filePath(QStringLiteral("played.wav"));
    StartWith("synth.reverb.active:0;audio.driver:file;audio.file.name:" + path.toStdString());
    const std::vector<int> keys = {60, 67, 63, 70};
    MakeScore(1, 1);
    Manager().GetStaff(0)->GetVoiceInstrument(0).SetProgramWithUndo(edit, 79); // an ocarina, with few overtones
    Write(0, 0, duration::Quarter, keys);

    std::vector<qint64> ends;
    midi.Play();
    ASSERT_NE(GetNativeDevice(0), nullptr);
    WaitForDevices();
    for (size_t note = 0; note < keys.size(); ++note) {
        timer.Pass(300);
        // The note is held until 0.3 seconds, 52920 bytes, have been added. FindKey listens to the
        // last third of them, well behind the change of notes. A new QFileInfo is made for each
        // look because one that is kept remembers its size.
        ends.push_back(QFileInfo(path).size() + SampleRate * FrameSize * 3 / 10);
        while (QFileInfo(path).size() < ends.back())
            QThread::msleep(5);
        timer.Pass(300);
    }
    StopSoundSystem();

    const QByteArray wave = Contents(path);
    ASSERT_TRUE(wave.startsWith("RIFF"));
    for (size_t note = 0; note < keys.size(); ++note)
        EXPECT_EQ(FindKey(wave, ends[note]), keys[note]);
}

TEST_F(SynthesiserTest, WithoutSoundItPlaysToTheEndAndSaysWhy)
{
    const QString path = folder.filePath(QStringLiteral("log"));
    SetLogFile(path.toStdString());
    StartWith("audio.driver:alsa;audio.alsa.device:none:0");
    MakeScore(1, 1);
    Write(0, 0, duration::Whole, {60});
    midi.Play();
    WaitForDevices();
    // A quarter lasts 600 ms, so a tick takes 5 ms and 2390 ms lead to 478, two ticks before the
    // end of the bar.
    timer.Pass(2390);
    EXPECT_EQ(midi.GetPlaybackSession().GetPosition(), 478);
    timer.Pass(50);
    EXPECT_FALSE(midi.IsPlaying());

    SetLogFile({});
    for (const char* line : {"FluidSynth Device initialization failed", "FluidSynth Device 2 initialization failed"})
        EXPECT_TRUE(Contents(path).contains(line)) << line;
}

// Threads that read it while it grows would crash.
TEST_F(SynthesiserTest, OpeningASoundCardAddsNothingToTheEnvironment)
{
    // environ ends with a null pointer, whose index is the number of variables.
    const auto countVariables = [] { return std::find(environ, environ + 10000, nullptr) - environ; };
    StartWith("audio.driver:pulseaudio;audio.pulseaudio.server:/nowhere");
    MakeScore(1, 1);
    Write(0, 0, duration::Whole, {60});
    const auto before = countVariables();
    midi.Play();
    WaitForDevices();
    EXPECT_EQ(countVariables(), before);
}

TEST_F(SynthesiserTest, SettingsAndSoundfontsAreKeptAsTexts)
{
    CFluidSynthSettingsManager settings(FluidSynthProperties[3].settings);
    settings.Load();
    EXPECT_EQ(settings.GetValue("synth.chorus.speed"), "0.300000");
    // Entries that are empty or lack a colon are dropped, the later of two gains wins, and the
    // split is at the first colon, so hw:1 stays whole. The result is sorted by name.
    settings.Parse("synth.gain:0.5;;nothing;synth.gain:0.7;audio.alsa.device:hw:1;");
    settings.SetInt("b", -12);
    EXPECT_EQ(settings.Serialize(), "audio.alsa.device:hw:1;b:-12;synth.gain:0.7");

    CFluidSynthSoundfontsManager soundfonts(SoundfontLibraryProperty);
    soundfonts.Parse("a.sf2;;b.sf2");
    soundfonts.Add("/x/GeneralUser_GS_v1.442.sf2");
    soundfonts.Add("/x/fluidr3_gm.sf2");
    soundfonts.Save();
    soundfonts.Load();
    // The empty entry keeps its place, which makes the first added file number 3. It is stored by
    // its name alone, and GetPath finds it again; the other one keeps its folder.
    EXPECT_EQ(soundfonts.Serialize(), "a.sf2;;b.sf2;GeneralUser_GS_v1.442.sf2;/x/fluidr3_gm.sf2");
    EXPECT_TRUE(QFileInfo::exists(QString::fromStdString(soundfonts.GetPath(3))));
}

TEST(NativeSoundsDevice, SendsEachVelocityAsExpressionFirst)
{
    // Replaces the end that talks to a device with a list, so the messages can be read in the
    // order in which they were sent.
    struct Device : CNativeSoundsDevice
    {
        using CNativeSoundsDevice::CNativeSoundsDevice;
        bool Open() override { return true; }
        bool Close() override { return true; }
        bool Reset() override { return true; }
        std::optional<uint32_t> GetVolume() const override { return {}; }
        bool SetVolume(uint32_t) override { return false; }
        bool SendEvent(uint32_t message) override { return sent.push_back(message), true; }
        std::vector<uint32_t> sent;
    } device(VstDevice);
    for (const uint32_t message : {0x5A3C93, 0x5B3C93, 0x5A3C83})
        device.SendShortMessage(message);
    // Velocity 90 goes out as controller 11 before its note, which is then sent with 70, while 91
    // stays as it is. A release passes alone and unchanged.
    EXPECT_THAT(device.sent, testing::ElementsAre(0x5A0BB3, 0x463C93, 0x5B0BB3, 0x5B3C93, 0x5A3C83));
    EXPECT_FALSE(device.ShowEditor(0));
}

} // namespace

} // namespace vx

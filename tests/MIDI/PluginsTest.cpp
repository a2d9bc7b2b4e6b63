// Instrument plug-ins behind the fifth device. Their engine runs by the real clock, the sequencer by the test's: a busy
// machine makes notes and rests longer, but never shorter.

#include "Framework/Dialogs/ProgressInterface.h"
#include "MIDI/AudioFiles/AudioFileInfo.h"
#include "MIDI/AudioFiles/WaveFileWriter.h"
#include "MIDI/Listening.h"
#include "MIDI/LogDevices.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/NativeSounds/NativeSoundsPlayer.h"
#include "MIDI/NativeSounds/Vst/VstDevice.h"
#include "MIDI/NativeSounds/VstPluginsModel.h"
#include "Score/ProgramSettings.h"

#include <QDir>
#include <QTemporaryDir>
#include <QThread>
#include <QtEndian>

#include <gmock/gmock.h>

#include <future>

namespace vx {

namespace {

using testing::ElementsAre;

// Records short pieces through the VST device into a wave file and reads back what was heard.
// ChoosePlugin comes first, as it stores the choice and selects the device's port. In Record the
// manual timer then moves the sequencer on, while the file writer runs in a thread of its own.
class PluginsTest : protected EventLoop, public MidiFixture
{
protected:
    PluginsTest()
    {
        LeaveSoundCardAlone();
        StartSoundSystem();
    }
    ~PluginsTest() override { StopSoundSystem(); }

    static bool ChoosePlugin(const std::string& path = {})
    {
        ProgramSettings().SetString(SelectedPluginsProperty, path.empty() ? "" : ("Name|" + path + "|3").c_str());
        return GetMidiOutputManager().ApplyPortSelection(EnumerateMidiOutPorts(), CMidiOutPort(VstDevice).MaskBit());
    }

    /// Plays until the music ends. The function is called after each tenth of a second.
    bool Record(
        const QString& path, const std::function<void()>& meanwhile = [] {})
    {
        CNativeSoundsDevice& device = *GetNativeDevice(VstDevice);
        device.BeginFileRendering(path);
        CAudioFileWriter& writer = *device.GetFileWriter();
        EXPECT_TRUE(writer.Start(midi));
        // The async policy is needed. A deferred job would not begin before get(), so wait_for
        // would report it as deferred each time and the loop below would not end.
        std::future<bool> job = std::async(std::launch::async, [&] { return writer.Run(progress); });
        // A turn takes at least 100 ms of real time before the test clock gains its 100 ms, so the
        // sequencer cannot run ahead of the engine.
        while (job.wait_for(std::chrono::milliseconds(100)) != std::future_status::ready) {
            timer.Pass(100);
            meanwhile();
        }
        writer.Stop(midi);
        // The job is ready by now, so its thread no longer uses the writer when the rendering
        // ends.
        device.EndFileRendering();
        return job.get();
    }

    QTemporaryDir folder;
    // Initialised from the folder, which therefore has to be declared before it.
    const QString path = folder.filePath(QStringLiteral("played.wav"));
    CProgressInterface progress;
    ManualTimer timer;
};

TEST_F(PluginsTest, TheSampleInstrumentIsRecordedWithItsRests)
{
    // The rests lie at 240 to 360 and at 600 to 720, and each is listed as -1 below. Key 67 ends
    // at 480, where 63 starts, so nothing stands between them. The silence before the first note
    // is not listed, the one after the last is.
    Open(MidiComposer().Track().Note(120, 120, 60).Note(360, 120, 67).Note(480, 120, 63).Note(720, 120, 70).Finish());
    // A looped range would play for ever, so the recording has to end in spite of it and leave the
    // setting as it was.
    midi.playRange.loop = true;
    ASSERT_TRUE(ChoosePlugin());
    ASSERT_TRUE(Record(path));
    EXPECT_TRUE(midi.playRange.loop);

    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // In a wave file with a header of 44 bytes, the size at offset 4 leaves out the first 8 bytes,
    // and the one at offset 40 counts the samples alone.
    const QByteArray header = file.read(44);
    EXPECT_EQ(qFromLittleEndian<uint32_t>(header.data() + 4), file.size() - 8);
    EXPECT_EQ(qFromLittleEndian<uint32_t>(header.data() + 40), file.size() - 44);
    AudioFileInfo info;
    ASSERT_TRUE(ReadAudioFileInfo(info, path));
    EXPECT_THAT(Sound::OfFile(path, info.dataStart).ListKeys(), ElementsAre(60, -1, 67, 63, -1, 70, -1));
}

TEST_F(PluginsTest, ARecordingThatIsCutShortLeavesNoFile)
{
    // The note is so long that the music still plays when the functions below first run, after a
    // tenth of a second.
    Open(MidiComposer().Track().Note(0, 48000, 60).Finish());
    ASSERT_TRUE(ChoosePlugin(TestPluginPath("TONE")));
    EXPECT_FALSE(Record(folder.filePath(QStringLiteral("no/such.wav"))));
    EXPECT_FALSE(Record(path, [&] { midi.StopPlayback(); }));
    EXPECT_FALSE(Record(path, [&] { progress.CancelProgress(); }));
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
    EXPECT_FALSE(midi.IsPlaying());

    GetNativeDevice(VstDevice)->BeginFileRendering(path); // and its job never runs
    GetNativeDevice(VstDevice)->EndFileRendering();
}

TEST_F(PluginsTest, OnlyInstrumentsAreAccepted)
{
    const std::string text = PROJECT_ROOT "/README.md";
    for (const std::string& file :
         {text, TestPluginPath("WITHOUT_ENTRY"), TestPluginPath("WRONG_MAGIC"), TestPluginPath("EFFECT")})
        EXPECT_FALSE(ProbePluginFile(file)) << file;
    EXPECT_EQ(ProbePluginFile(TestPluginPath("TONE")).value().name, "One Tone ");

    // The result is that of the port selection and does not tell whether an instrument plays: the
    // text file gives true, yet no instrument is found afterwards.
    EXPECT_FALSE(ChoosePlugin(TestPluginPath("WRONG_MAGIC")));
    EXPECT_TRUE(ChoosePlugin(text));
    EXPECT_EQ(FindPlayingInstrument(), nullptr);
}

TEST_F(PluginsTest, TheHostAnswersAndBypasses)
{
    CVstHost host;
    CVstPluginImpl plugin;
    ASSERT_TRUE(plugin.LoadLibrary(TestPluginPath("TONE")) && plugin.Instantiate(VstHostCallback));
    std::string answers;
    // The character at index i answers opcode i + 2: the first, '0', belongs to opcode 2, and the
    // last, '1', to opcode 50.
    for (int opcode = 2; opcode <= 50; ++opcode)
        answers += VstHostCallback(nullptr, opcode, 0, 0, nullptr, 0) != 0 ? '1' : '0';
    EXPECT_EQ(answers, "0111111100001011000000011100100010101010111001101");
    for (std::string word : {"sendVstEvents", "receiveVstEvents"})
        EXPECT_EQ(VstHostCallback(nullptr, VxHostCanDo, 0, 0, word.data(), 0), word[0] == 's');

    VxMidiEvent note = {VxEventMidi, sizeof note, 0, 0, 0, 0, {0x90, 60, 100}, 0, 0, {}};
    VxEventList events = {1, 0, {&note}};
    CVstEffect& effect = *plugin.GetEffect();
    // Sends the same note with each call and returns one sample of channel 1. The effect keeps its
    // parameters from call to call, so parameter 2 is still 1 in the two later checks.
    const auto rightSideAfter = [&](int parameter, float value) {
        effect.Automate(parameter, value);
        return effect.Process(events, 100)[1][22];
    };
    EXPECT_NEAR(rightSideAfter(2, 1), 0.5, 0.01);
    // Parameter 3 silences the output at 1 but not at 0.5, so the switch lies somewhere above 0.5.
    EXPECT_EQ(rightSideAfter(3, 1), 0);
    EXPECT_NEAR(rightSideAfter(3, 0.5), 0.5, 0.01);
}

TEST_F(PluginsTest, TheActiveOneHeadsTheList)
{
    // "Bad" has no fields and "x" no number, so both are dropped. Of the two entries with 3 the
    // later one stays and goes first. The second "a" is a duplicate. 258 is 256 + 2, of which 2 is
    // kept. The rest are sorted with capitals before small letters.
    ProgramSettings().SetString(PluginLibraryProperty,
                                "b|/b|2;Bad;old|/o|3;a|/a|2;Z|/z|258;x|/x|many;new|/n|3;a|/again|2");
    CVstPluginsModel model(PluginLibraryProperty);
    model.Load();
    EXPECT_EQ(SerializePluginList(model.GetPlugins()), "new|/n|3;Z|/z|2;a|/a|2;b|/b|2");
}

} // namespace

} // namespace vx

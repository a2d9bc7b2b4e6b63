// Playback Setup, plug-ins, the metronome's settings and the jukebox, as the user works them.

#include "Framework/Platform/MidiPortManager.h"
#include "IO/MusicXmlComposer.h"
#include "MIDI/Listening.h"
#include "MIDI/LogDevices.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiComposer.h"
#include "MIDI/NativeSounds/FluidSynthStores.h"
#include "MIDI/NativeSounds/Vst/VstDevice.h"
#include "MIDI/NativeSounds/VstPluginsModel.h"
#include "ProgramTest.h"
#include "UI/Jukebox/Jukebox.h"

#include <QCheckBox>
#include <QComboBox>
#include <QListWidget>
#include <QSlider>
#include <QSpinBox>

namespace vx {

namespace {

using testing::ElementsAre;

// Drives the real dialogs through `replies`, a queue of functions that take their turns as windows
// wait for an answer. It has to be filled before Run, since the command opens its dialog from
// inside that call.
class SoundTest : public ProgramTest
{
protected:
    // Counted from zero in the list "listOutput", so this is its fifth entry.
    static constexpr int PluginRow = 4;

    // Both preparations come before Start, so the program already finds them when it comes up.
    void SetUp() override
    {
        LeaveSoundCardAlone();
        qunsetenv("DISPLAY"); // the windows of these tests are on none, so no plug-in can draw into them
        Start();
    }

    static QListWidget& Ports(QWidget& dialog) { return Find<QListWidget>(dialog, "listOutput"); }

    // The check marks say which ports play, while the current row says whose settings the rest of
    // the dialog shows. Both are set, so that what a test does next in the dialog concerns the
    // ticked port.
    static void TickOnly(QWidget& dialog, int row)
    {
        for (int other = 0; other < Ports(dialog).count(); ++other)
            Ports(dialog).item(other)->setCheckState(other == row ? Qt::Checked : Qt::Unchecked);
        Ports(dialog).setCurrentRow(row);
    }

    // Apply puts the choice into force and leaves the dialog open; Cancel then merely closes it
    // and must not take the choice back.
    static void Apply(QWidget& dialog)
    {
        Press(QDialogButtonBox::Apply)(dialog);
        Press(QDialogButtonBox::Cancel)(dialog);
    }

    void ChooseRow(int row)
    {
        // Captures by value, because the function runs later, when the dialog is up.
        replies = {[=](QWidget& dialog) {
            TickOnly(dialog, row);
            Apply(dialog);
        }};
        Run(commands::PlaybackSetup);
    }

    // The piece is a single 2/4 measure filled by a half note on E4, which is MIDI key 64. An
    // instrument that plays what is written is therefore heard as 64.
    CVexmora4Doc* OpenOneNote()
    {
        return Open(
            MakeFile("note.xml", R"(<score-partwise><part-list><score-part id="P"/></part-list><part id="P"><measure>
            <attributes><divisions>1</divisions><time><beats>2</beats><beat-type>4</beat-type></time></attributes>
            <note><pitch><step>E</step><octave>4</octave></pitch><duration>2</duration><type>half</type></note>
            </measure></part></score-partwise>)"));
    }

    // Assigns `replies` anew, so whatever an earlier step left in the queue is dropped. The path
    // is returned whether or not the export succeeded.
    CString SaveMp3(const char* name)
    {
        replies = {ChooseFile(PathOf(name))};
        Run(commands::SaveAsMp3);
        return PathOf(name);
    }

    // Judges the exported sound itself and not the settings, so a choice that is stored but does
    // not reach the player is noticed.
    int HearFirstKey(const char* name) { return Sound::OfMp3(SaveMp3(name).ToQString()).FindKey(0.03, 0.15); }

    QWidget* FindWindow(const char* name) const { return app->GetFrame()->findChild<QWidget*>(QLatin1String(name)); }
};

// Changes the chorus and the soundfont of row 1 only, then checks three things: row 0 is
// untouched, the sound of row 1 differs, and a second run renders the very same bytes.
TEST_F(SoundTest, EachSoundfontPlayerKeepsWhatIsChosenForIt)
{
    OpenOneNote();
    ChooseRow(1);
    const QByteArray usual = Contents(SaveMp3("usual.mp3"));

    // The replies follow the windows as they stack up: Playback Setup, the soundfont library, its
    // file dialog, OK in the library, and then Playback Setup once more.
    replies = {[](QWidget& dialog) {
                   Ports(dialog).setCurrentRow(1);
                   Find<QCheckBox>(dialog, "checkChorusEnable").click();
                   Click("btnSoundfontLibrary")(dialog);
               },
               Click("btnAddSoundfont"), ChooseFile(SmallSoundfont), Press(QDialogButtonBox::Ok),
               [](QWidget& dialog) {
                   // The soundfont just added stands last in the list and is chosen while row 1 is
                   // still current. Going to row 0 must then bring back soundfont 0 and a ticked
                   // chorus.
                   auto& soundfonts = Find<QListWidget>(dialog, "listWidgetSoundfonts");
                   soundfonts.setCurrentRow(soundfonts.count() - 1);
                   Ports(dialog).setCurrentRow(0);
                   EXPECT_TRUE(Find<QCheckBox>(dialog, "checkChorusEnable").isChecked());
                   EXPECT_EQ(soundfonts.currentRow(), 0);
                   Apply(dialog);
               }};
    Run(commands::PlaybackSetup);
    const QByteArray chosen = Contents(SaveMp3("chosen.mp3"));
    EXPECT_FALSE(chosen == usual);

    // The stored names end in a line break each. Handing the same text to `outputPorts` lets the
    // next Start find the port that was saved.
    const CString ports = app->ReadProfileString("Midi Devs", "OutDevNames");
    EXPECT_EQ(ports, "Soundfont B\n");
    outputPorts = ports;
    Start();
    OpenOneNote();
    // Comparing whole files works only because the same notes with the same settings render to
    // identical bytes.
    EXPECT_TRUE(Contents(SaveMp3("again.mp3")) == chosen);
    EXPECT_THAT(app->GetString(FluidSynthProperties[1].settings).ToStdString(), testing::HasSubstr("chorus.active:0"));
    EXPECT_TRUE(messages.isEmpty());
}

// The written note is key 64 and the TONE plug-in answers with 71, so the exported sound tells
// which of the two instruments played.
TEST_F(SoundTest, ThePluginThatIsChosenInEitherDialogPlays)
{
    OpenOneNote();
    EXPECT_FALSE(ActionOf(commands::InstrumentEditor).isEnabled());
    replies = {[](QWidget& dialog) {
                   TickOnly(dialog, PluginRow);
                   Click("btnAdd")(dialog);
               },
               ChooseFile(TestPluginPath("TONE").c_str()),
               [](QWidget& dialog) {
                   // TONE has just been added to the library, but the entry at index 1 is the one
                   // selected, and it plays the written 64.
                   auto& library = Find<QListView>(dialog, "listViewLibrary");
                   library.setCurrentIndex(library.model()->index(1, 0));
                   Apply(dialog);
               }};
    Run(commands::PlaybackSetup);
    EXPECT_EQ(HearFirstKey("sample.mp3"), 64);

    // Here the other dialog puts TONE in place of the first entry, and the same note now comes out
    // as 71.
    replies = {[](QWidget& dialog) {
                   Find<QListWidget>(dialog, "listWidget").setCurrentRow(0);
                   Click("btnChange")(dialog);
               },
               ChooseFile(TestPluginPath("TONE").c_str()), Press(QDialogButtonBox::Ok)};
    Run(commands::VstPlaybackSetup);
    EXPECT_EQ(HearFirstKey("tone.mp3"), 71);

    // The command acts as a switch: its action stays checked as long as the editor window is open,
    // and closing the window by hand must clear it too.
    Run(commands::InstrumentEditor);
    EXPECT_TRUE(ActionOf(commands::InstrumentEditor).isChecked());
    QWidget& editor = *app->GetFrame()->findChildren<QWidget*>(QStringLiteral("CVstEditorWnd")).back();
    EXPECT_EQ(editor.size(), QSize(210, 130));
    editor.close();
    EXPECT_FALSE(ActionOf(commands::InstrumentEditor).isChecked());

    // Reset undoes the change to TONE, so the written key is heard again.
    replies = {[](QWidget& dialog) {
        Find<QAbstractButton>(dialog, "btnReset").click();
        Apply(dialog);
    }};
    Run(commands::PlaybackSetup);
    EXPECT_EQ(HearFirstKey("again.mp3"), 64);
    EXPECT_TRUE(messages.isEmpty());
}

// Refusing a file must leave the instrument that is already playing in place, down to the same
// object.
TEST_F(SoundTest, WhatIsNoInstrumentIsRefused)
{
    ChooseRow(PluginRow);
    const CVstDevice* playing = FindPlayingInstrument();
    ASSERT_NE(playing, nullptr);
    // Every file takes three replies: Add, the file dialog and OK for the message. With the final
    // Cancel that makes ten for a single run of the dialog.
    for (const std::string& path :
         {MakeFile("text.so", "text").ToStdString(), TestPluginPath("WITHOUT_ENTRY"), TestPluginPath("EFFECT")})
        replies.insert(replies.end(), {Click("btnAdd"), ChooseFile(path.c_str()), Press(QDialogButtonBox::Ok)});
    replies.push_back(Press(QDialogButtonBox::Cancel));
    Run(commands::PlaybackSetup);
    EXPECT_EQ(messages.filter(QStringLiteral("Only valid VST instrument")).size(), 3);
    EXPECT_EQ(FindPlayingInstrument(), playing);

    // A stored choice can name a plug-in file that has since disappeared; this one fails only when
    // it is applied.
    app->SetString(SelectedPluginsProperty, "Gone|/gone.so|3");
    // The click is queued, so this function returns before Apply starts to work. The message that
    // Apply brings up can then be answered by the next reply.
    replies = {[](QWidget& dialog) {
                   QMetaObject::invokeMethod(dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Apply),
                                             "click", Qt::QueuedConnection);
               },
               Press(QDialogButtonBox::Ok), Press(QDialogButtonBox::Cancel)};
    Run(commands::PlaybackSetup);
    EXPECT_EQ(messages.filter(QStringLiteral("try another plug-in")).size(), 1);
}

/// A computer whose MIDI ports are only names.
struct NamedPorts : IMidiSystem
{
    // Opening and sending do nothing, as the port lookup needs only the names.
    struct Client : IMidiOutClient
    {
        std::vector<std::string> GetPortNames() override { return names; }
        void Open(size_t) override {}
        void Send(const uint8_t*, size_t) override {}

        std::vector<std::string> names;
    };

    explicit NamedPorts(std::vector<std::string> names) { client.names = std::move(names); }
    // Each client is a copy with its own list of names, so it does not depend on this object's
    // lifetime.
    std::unique_ptr<IMidiOutClient> MakeOutClient() override { return std::make_unique<Client>(client); }
    std::unique_ptr<IMidiInClient> MakeInClient() override { return nullptr; }

    Client client;
};

// Two ports share a name, so the name alone cannot identify the chosen one. The second "Piano" is
// saved at place 1 and must be found at place 2 once "Organ" stands before it, not at the first
// "Piano".
TEST_F(SoundTest, AChosenPortIsFoundAgainInAnotherPlace)
{
    // Each call plays one state of the computer. The manager is a local that lives until `work`
    // has returned, and a failed ASSERT leaves only this lambda, not the test.
    const auto withPorts = [](std::vector<std::string> names, const auto& work) {
        MidiPortManager system(std::make_unique<NamedPorts>(std::move(names)));
        ASSERT_TRUE(system.SetupClients());
        work(EnumerateMidiOutPorts());
    };
    withPorts({"Piano", "Piano"}, [](const auto& ports) { SaveOutputDeviceMask(ports, ports.back().MaskBit()); });
    withPorts({"Organ", "Piano", "Piano", "Drums"},
              [](const auto& ports) { EXPECT_EQ(LoadOutputDeviceMask(ports), ports.rbegin()[1].MaskBit()); });
}

TEST_F(SoundTest, TheMetronomeKeepsWhatIsNotTouched)
{
    using namespace app_setting;
    OpenOneNote();
    app->SetBool(SynchroStart, true);
    app->SetInt(MetronomePort, 3);
    replies = {[](QWidget& dialog) {
        auto& keys = Find<QComboBox>(dialog, "comboBoxPrimaryPitch");
        EXPECT_EQ(keys.currentText(), QLatin1String("Closed Hi Hat"));
        // The list runs downwards from key 127, so index 127 - 60 = 67 is key 60.
        keys.setCurrentIndex(127 - 60);
        // The key names depend on the channel: drum names before, note names on channel 0. The
        // chosen index stays, so key 60 now reads as a C.
        Find<QComboBox>(dialog, "comboBoxMIDIChannel").setCurrentIndex(0);
        EXPECT_TRUE(keys.currentText().startsWith(u'C'));
        Find<QCheckBox>(dialog, "checkBoxStep").click();
        Press(QDialogButtonBox::Ok)(dialog);
    }};
    Run(commands::MetronomeSettings);
    // Only the primary key (60) and the channel (0) were changed. The secondary key 42, port 3 and
    // the two lead-in bars must come through the dialog as they were.
    EXPECT_THAT((std::vector{app->GetInt(PrimaryBeatKey), app->GetInt(SecondaryBeatKey), app->GetInt(MetronomeChannel),
                             app->GetInt(MetronomePort), app->GetInt(LeadInBars)}),
                ElementsAre(60, 42, 0, 3, 2));
    EXPECT_FALSE(app->GetBool(MetronomeOn));

    // With row 1 as the only ticked port, the metronome's port 3 does not last: after the next OK
    // it is 2. SynchroStart, set at the top, must be off by then as well.
    ChooseRow(1);
    replies = {[](QWidget& dialog) {
        Find<QSpinBox>(dialog, "spinBoxLeadInMeas").setValue(3);
        Press(QDialogButtonBox::Ok)(dialog);
    }};
    Run(commands::MetronomeSettings);
    EXPECT_EQ(app->GetInt(LeadInBars), 3);
    EXPECT_FALSE(app->GetBool(SynchroStart));
    EXPECT_EQ(app->GetInt(MetronomePort), 2);
}

// Replaces the base SetUp without calling it. Sent messages are logged and time moves only through
// `timer.Pass`, so the tests neither wait nor depend on the speed of the machine.
class JukeboxTest : public SoundTest
{
protected:
    void SetUp() override
    {
        outputPorts = "Soundfont A\n";
        Start();
        devices.emplace(&timer);
    }
    // The program goes first, while the devices and the timer it may still use exist.
    void TearDown() override { app.reset(); }

    /// Two notes of half a second each.
    CString MakePiece(const char* name, int key)
    {
        // The second note starts at tick 120, where the first ends. The length is passed along
        // because MIDI data contains zero bytes, which would otherwise end the array early.
        const MidiBytes bytes = MidiComposer().Track().Note(0, 120, key).Note(120, 120, key + 1).Finish();
        return MakeFile(name, QByteArray(reinterpret_cast<const char*>(bytes.data()), int(bytes.size())));
    }

    // The log is never emptied, so expected lists grow through a test and include all keys heard
    // before.
    std::vector<int> Heard() const
    {
        std::vector<int> keys;
        for (const LogDevices::Entry& entry : devices->Get({status::NoteOn}))
            keys.push_back(FirstData(entry.message));
        return keys;
    }

    // May be called only while such a window exists, since back() on an empty list is undefined.
    QWidget& Floating() const
    {
        return *app->GetFrame()->findChildren<QWidget*>(QStringLiteral("CJukeboxFloating")).back();
    }
    QString Shown() const
    {
        return Find<QLineEdit>(Floating(), "current").text() + QLatin1Char(' ') +
               Find<QLineEdit>(Floating(), "next").text();
    }

    // Appends its reply, unlike the helpers above, so replies queued beforehand can first edit the
    // list in the same dialog.
    void PlayList(int pauseSeconds)
    {
        replies.push_back([=](QWidget& dialog) {
            Find<QSlider>(dialog, "pauseSlider").setValue(pauseSeconds);
            Press(QDialogButtonBox::Ok)(dialog);
        });
        Run(commands::Jukebox);
    }

    // Declared before `devices`, which holds a pointer to it, and so destroyed after it.
    ManualTimer timer;
    std::optional<LogDevices> devices;
};

TEST_F(JukeboxTest, PlaysWhatIsListedAndSkipsWhatIsBroken)
{
    const CString twice = MakePiece("a.mid", 60);
    for (const CString& path : {twice, MakeFile("broken.enf", "?"), MakePiece("b.mid", 70), twice})
        replies.insert(replies.end(), {Click("add"), ChooseFile(path)});
    // Row 3, the second a.mid, is removed. Then b.mid at row 2 cannot go further down, moves up to
    // 1 and 0, and down to 1 and 2. The order is a, broken, b again, provided that the selection
    // travels with the entry and the ends are respected.
    replies.push_back([](QWidget& dialog) {
        auto& list = Find<QListWidget>(dialog, "listWidget");
        list.setCurrentRow(3);
        Find<QAbstractButton>(dialog, "remove").click();
        list.setCurrentRow(2);
        for (const char* button : {"movedown", "moveup", "moveup", "movedown", "movedown"})
            Find<QAbstractButton>(dialog, button).click();
    });
    // With a score open, PlayPause can be grey only because the jukebox is playing; it is enabled
    // again at the end.
    OpenOneNote();
    PlayList(0);
    timer.Pass(200);
    EXPECT_EQ(Shown(), QLatin1String("a.mid b.mid"));
    EXPECT_FALSE(ActionOf(commands::PlayPause).isEnabled());

    auto& close = *Floating().findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Close);
    // Space must pause the jukebox even while the Close button has the focus, where it would
    // normally press that button.
    QTest::keyClick(&close, Qt::Key_Space);
    timer.Pass(2000);
    EXPECT_THAT(Heard(), ElementsAre(60));
    EXPECT_EQ(Find<QAbstractButton>(Floating(), "pause").text(), QLatin1String("Resume"));
    QTest::keyClick(&close, Qt::Key_Space);
    // 200 ms of the one-second a.mid had passed before the pause, so 800 ms remain and b.mid is
    // playing after 1200.
    timer.Pass(1200);
    EXPECT_EQ(Shown(), QLatin1String("b.mid ----"));
    timer.Pass(3000);
    EXPECT_THAT(Heard(), ElementsAre(60, 61, 70, 71));
    EXPECT_EQ(Shown(), QLatin1String("---- ----"));
    EXPECT_TRUE(ActionOf(commands::PlayPause).isEnabled());
    EXPECT_TRUE(messages.isEmpty());
}

TEST_F(JukeboxTest, CanBePausedAndClosedBetweenTwoPieces)
{
    GetJukebox().playlist = {MakePiece("a.mid", 60), MakeFile("song.xml", QByteArray::fromStdString(compose::Song())),
                             MakeScore("duet.enf")};
    // Stops in the gap after a piece: 50 ms get the piece going, then small steps run until
    // nothing plays, well before the gap of five seconds is over.
    const auto playFirst = [&] {
        timer.Pass(50);
        while (IsJukeboxPlaying())
            timer.Pass(10);
        Settle();
    };
    PlayList(5);
    playFirst();
    EXPECT_THAT(Heard(), ElementsAre(60, 61));

    // Closing the floating window brings up a dialog, and OK there starts the list from the
    // beginning. That is why 60 and 61 are heard a second time.
    replies = {Press(QDialogButtonBox::Ok)};
    Floating().close();
    Settle();
    playFirst();
    // Pausing and resuming inside the gap cuts it short: song.xml sounds within 100 ms, with 65 as
    // its first key.
    for (int click = 0; click < 2; ++click)
        Find<QAbstractButton>(Floating(), "pause").click();
    timer.Pass(100);
    EXPECT_THAT(Heard(), ElementsAre(60, 61, 60, 61, 65));
    EXPECT_EQ(Shown(), QLatin1String("song.xml duet.enf"));

    // The program ends in the middle of a note, and every note that was switched on must be
    // switched off.
    app.reset();
    EXPECT_TRUE(devices->GetSounding().empty());
}

} // namespace

} // namespace vx

/*
 * Drives the playback controls of the running program (the mini console, the mixer with its
 * strips, the range dialog) and checks what music comes out. A test opens a small tune, works the
 * widgets, lets musical time pass through the manual timer and then reads the logged MIDI
 * messages, the widgets or the undo history. The log and the clock are shared state within a test:
 * the log collects until it is cleared, and each passing of time moves playback further. Expected
 * keys therefore depend on how much time earlier lines of the same test have used up. Answers to
 * dialogs have to be queued before the command that opens them.
 */
#include "App/PlaybackWindows.h"
#include "App/ProgramTest.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Document/View.h"
#include "MIDI/LogDevices.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiClipboard.h"
#include "MIDI/MidiComposer.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "MIDI/Transcription/MidiWriteBack.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "UI/Controls/VXToolBoxSlider.h"
#include "UI/MidiViews/MidiView.h"
#include "UI/Ribbon/BlueTabBar.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QCheckBox>
#include <QComboBox>
#include <QMdiSubWindow>
#include <QScreen>
#include <QSlider>
#include <QSpinBox>

#include <algorithm>
#include <functional>
#include <random>
#include <set>

namespace vx {

class Consoles : public ProgramTest
{
protected:
    // Holds for a tune of four quarters a bar at 120 quarters a minute, the tempo that MIDI
    // assumes when a file sets none: 4 * 500 ms.
    static constexpr int Bar = 2000; ///< in milliseconds

    Consoles()
    {
        // The log is handed the address of the timer, so the timer has to exist first.
        Start();
        timer.emplace();
        devices.emplace(&*timer);
        // The mask has bits 1 and 2 set; the tests below meet these as ports 1 and 2. Entry 0 of a
        // strip's port box stands for port 1 and entry 1 for port 2.
        GetMidiOutputManager().ApplyPortSelection(EnumerateMidiOutPorts(), 0b110);
    }

    /// A track on each of the channels, with a whole note in each of eight bars: key 60 in the first, 61 in the next
    /// ...
    CVexmora4Doc* OpenTune(const char* name, const std::vector<int>& channels)
    {
        // The header counts one track more than there are channels, because an empty track comes
        // first. The division is 0x78 = 120 ticks a quarter, so a bar has 480 ticks.
        QByteArray file = QByteArray::fromHex("4d546864 00000006 0001 00") + char(channels.size() + 1) +
                          QByteArray::fromHex("0078 4d54726b 00000004 00ff2f00");
        for (const int channel : channels) {
            QByteArray events;
            // Each note takes nine bytes. Its length 83 60 is a variable-length number: 3 * 128 +
            // 96 = 480 ticks, one bar. The next note follows with delta 0, so the bars join
            // without a rest.
            for (char key = 60; key < 68; ++key)
                events += QByteArray(1, 0) + char(0x90 | channel) + key + QByteArray::fromHex("40 8360") +
                          char(0x80 | channel) + key + char(0);
            events += QByteArray::fromHex("00ff2f00");
            // Only the last byte of the four-byte length is filled in. That suffices for 8 * 9 + 4
            // = 76 bytes; a track of 128 bytes or more would need another look at the sign of
            // char, and one above 255 would not fit.
            file += QByteArray::fromHex("4d54726b 000000") + char(events.size()) + events;
        }
        return Open(MakeFile(name, file));
    }

    /// The same tune as a score with the mixer open. Each staff has its own sound and its own lowest key.
    void OpenOrchestra(int staves)
    {
        MidiComposer file;
        file.Track();
        for (int staff = 0; staff < staves; ++staff) {
            // Channels run from 0 to 8 and then repeat, which keeps the staves off channel 9, the
            // drum channel of General MIDI. Staff 9 thus shares channel 0 with staff 0 in the
            // file, though its program differs.
            file.Track().At(0, {0xC0 + staff % 9, staff});
            for (int bar = 0; bar < 8; ++bar)
                file.Note(bar * 480, 480, 40 + staff + bar, staff % 9);
        }
        const MidiBytes bytes = file.Finish();
        // The answers are used in the order of the dialogs: first the file, then the import
        // options.
        replies = {ChooseFile(MakeFile("many.mid", {reinterpret_cast<const char*>(bytes.data()), int(bytes.size())})),
                   Press(QDialogButtonBox::Ok)};
        Run(commands::ImportMidiFile);
        Settle();
        // A failed assertion leaves just this helper. A test that can't go on without the score
        // wraps the call in ASSERT_NO_FATAL_FAILURE.
        ASSERT_TRUE(ActiveDocument()->IsScoreDocument());
        ASSERT_EQ(Strips().size(), staves);
    }

    CMidi& Midi() const { return ActiveDocument()->GetMidi(); }
    size_t CountSteps() const { return ActiveDocument()->GetHistory().UndoCount(); }
    QWidget& Window(const char* name) const { return Find<QWidget>(*app->GetFrame(), name); }
    QWidget& Panel() const
    {
        return *app->GetFrame()->GetBlueTabBar()->GetPage(ribbon_page::Playback)->findChild<CVXMiniConsoleWidget*>();
    }
    QSpinBox& BarField() const { return *Panel().findChild<QSpinBox*>(); }

    // Lets pending events run before it looks, so strips that are rebuilt late are up to date.
    // Hidden strips are passed over, which makes an index count the visible ones.
    QList<CTrPlayCtrls*> Strips() const
    {
        Settle();
        QList<CTrPlayCtrls*> shown;
        for (CTrPlayCtrls* strip : Window("CMidiConsole").findChildren<CTrPlayCtrls*>())
            if (strip->isVisible())
                shown.append(strip);
        return shown;
    }
    // Looks the strip up anew at each call, and by way of Strips() also handles pending events. A
    // test that must avoid this keeps the reference from an earlier call.
    template <class Widget>
    Widget& Control(int strip, const char* name) const
    {
        return Find<Widget>(*Strips().at(strip), name);
    }
    void Choose(int strip, const char* name, int index) const
    {
        // Setting the index from code doesn't emit activated(), which Qt reserves for a choice by
        // the user, so the signal is emitted by hand.
        auto& box = Control<QComboBox>(strip, name);
        box.setCurrentIndex(index);
        emit box.activated(index);
    }

    /// As pairs of the channel and the first data byte.
    std::vector<std::pair<int, int>> Sent(int32_t kind) const
    {
        std::vector<std::pair<int, int>> found;
        for (const auto& entry : devices->Get({kind}))
            found.emplace_back(MessageChannel(entry.message), FirstData(entry.message));
        return found;
    }
    // Gives the value sent last since the log was cleared, or -1 when there was none, which no
    // controller value can equal.
    int LastController(int channel, int number) const
    {
        int value = -1;
        for (const auto& entry : devices->Get({status::ControlChange}))
            if (MessageChannel(entry.message) == channel && FirstData(entry.message) == number)
                value = SecondData(entry.message);
        return value;
    }
    // Clears the log first, so messages sent before the call are lost. Those of the interval stay
    // in the log afterwards, and several tests read more from them, such as ports or velocities.
    std::vector<std::pair<int, int>> NotesWithin(int milliseconds)
    {
        devices->Clear();
        timer->Pass(milliseconds);
        return Sent(status::NoteOn);
    }
    // Stops in the middle of the first bar, a second away from either bar line. A following
    // NotesWithin(Bar) covers 1000 to 3000 ms and so catches just the note at 2000 ms, key 61 in
    // the tune. The command toggles, so this expects that nothing plays yet.
    void Play()
    {
        Run(commands::MiniConsolePlayPause);
        timer->Pass(Bar / 2);
    }

    // Declared before the log that points to it: members are destroyed in reverse order, so the
    // timer outlives its user.
    std::optional<ManualTimer> timer;
    std::optional<LogDevices> devices;
};

using testing::Contains;
using testing::ElementsAre;
using testing::Pair;
using testing::UnorderedElementsAre;

// The start comes from the bar field. Bar 3 has key 62, whereas the cursor at 5 * 480 ticks stands
// in bar 6, whose key 65 must not be heard.
TEST_F(Consoles, TheMiniConsoleStartsAtItsBarAndShowsTheOneThatSounds)
{
    EXPECT_FALSE(Panel().isEnabled());
    OpenTune("a.mid", {0});
    EXPECT_EQ(BarField().maximum(), 8);
    Midi().SetCursorTime(5 * 480); // An earlier click into the view does not count any more.
    app->GetFrame()->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(app->GetFrame()));
    QTest::mouseClick(BarField().findChild<QLineEdit*>(), Qt::LeftButton);
    Settle();
    QTest::keyClicks(&BarField(), QStringLiteral("3\r"));
    EXPECT_EQ(BarField().value(), 3) << "what is typed replaces the number";
    Play();
    EXPECT_THAT(Sent(status::NoteOn), ElementsAre(Pair(0, 62)));
    EXPECT_TRUE(ActionOf(commands::MiniConsolePlayPause).isChecked());
    // Half a bar was played already, so one more bar ends in the middle of bar 4.
    timer->Pass(Bar);
    EXPECT_EQ(BarField().value(), 4);

    Run(commands::MiniConsoleStop);
    EXPECT_EQ(BarField().value(), 1);
    auto& position = Find<CVXToolBoxSlider>(Panel(), "sliderMeasure");
    // The far end of the slider is the last bar, the eighth, hence key 60 + 7 = 67. The log is
    // cleared because it still holds the 62 from above.
    position.SetValue(position.maximum);
    devices->Clear();
    Play();
    EXPECT_THAT(Sent(status::NoteOn), ElementsAre(Pair(0, 67)));
}

// The console floats over the upper right of the document area, where the new view might put
// buttons. Both rectangles are compared in screen coordinates, since button and console belong to
// different windows.
TEST_F(Consoles, TheMiniConsoleLeavesTheButtonsOfANewViewFree)
{
    CVexmora4Doc& document = *OpenTune("a.mid", {0});
    CVXMiniConsole& console = PlaybackWindows::Find()->GetMiniConsole();
    const QWidget& area = *app->GetFrame()->GetMdiArea();
    console.ShowFloating(area.mapToGlobal(QPoint(area.width() * 3 / 4, 40)));
    app->OpenMidiView(document, MidiViewKind::EventList);
    Settle();
    const QList<QAbstractButton*> buttons = app->GetActiveView()->GetWidget()->findChildren<QAbstractButton*>();
    // Without a button the loop would check nothing and the test would pass for no reason.
    ASSERT_FALSE(buttons.isEmpty());
    for (const QAbstractButton* button : buttons)
        EXPECT_FALSE(
            QRect(button->mapToGlobal(QPoint()), button->size()).intersects(console.GetWidget()->frameGeometry()))
            << button->text().toStdString();
}

TEST_F(Consoles, TheMiniConsoleStandsBesideTheSymbolsOfADrumScore)
{
    Start();
    // The reply works on the dialog before it confirms it: Press() yields a function that is
    // called with the same window.
    replies = {[](QWidget& window) {
        Find<QComboBox>(window, "systemTypeComboBox").setCurrentText(QStringLiteral("Drum"));
        Press(QDialogButtonBox::Ok)(window);
    }};
    Run(commands::New);
    Run(commands::SymbolSelection);
    ASSERT_TRUE(Window("CVXMiniConsole").isVisible());
    ASSERT_TRUE(Window("CPaletteSelectorDlg").isVisible());
    EXPECT_FALSE(Window("CVXMiniConsole").frameGeometry().intersects(Window("CPaletteSelectorDlg").frameGeometry()));
}

// Pulling the slider changes the pace for as long as it is held. SetValue() leaves it held, so
// three notes fall into the time of one bar; the simulated release brings back one note a bar.
TEST_F(Consoles, TheTempoSliderHurriesUntilItIsLetGo)
{
    OpenTune("a.mid", {0});
    Play();
    auto& tempo = Find<CVXToolBoxSlider>(Panel(), "sliderTempo");
    tempo.SetValue(tempo.maximum);
    EXPECT_EQ(NotesWithin(Bar).size(), 3u);
    tempo.OnLeftButtonUp(0, {});
    EXPECT_EQ(NotesWithin(Bar).size(), 1u);
}

// Counts notes before and after the change while playback goes on. Two notes in two bars show the
// old pace; the new tempo must bring more in the same time without a stop in between.
TEST_F(Consoles, ANewDefaultTempoIsHeardAtOnce)
{
    OpenOrchestra(1);
    Play();
    EXPECT_EQ(NotesWithin(2 * Bar).size(), 2u);
    replies = {[](QWidget& window) {
        Find<QSpinBox>(window, "spinBox").setValue(240);
        window.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
    }};
    Run(commands::DefaultTempo);
    EXPECT_GT(NotesWithin(2 * Bar).size(), 2u);
}

// The range dialog is one window that shows the range of whichever document is active. The same
// reference is therefore read again after each change of document, and it must show that
// document's own values.
TEST_F(Consoles, ARangeLoopsAndBelongsToItsDocument)
{
    CVexmora4Doc* first = OpenTune("a.mid", {0});
    Run(commands::PlaybackRange);
    QWidget& range = Window("CMidiPlayRangeDialog");
    // A range that ends before it begins is refused with one message and leaves the document
    // playing the whole piece.
    Find<QSpinBox>(range, "spinFrom").setValue(6);
    Find<QSpinBox>(range, "spinTo").setValue(5);
    Find<QPushButton>(range, "buttonPlay").click();
    EXPECT_EQ(messages.size(), 1);
    EXPECT_TRUE(Midi().playRange.wholePiece);

    Find<QSpinBox>(range, "spinTo").setValue(7);
    Find<QCheckBox>(range, "checkLoop").click();
    Find<QPushButton>(range, "buttonPlay").click();
    // Leads to the middle of bar 6, whose key 65 has sounded already. The next three bar lines
    // then bring bar 7, bar 6 again and bar 7: 66, 65, 66.
    timer->Pass(Bar / 2);
    EXPECT_THAT(NotesWithin(3 * Bar), ElementsAre(Pair(0, 66), Pair(0, 65), Pair(0, 66)));
    EXPECT_EQ(BarField().minimum(), 6);
    EXPECT_EQ(BarField().maximum(), 7);

    // The new document begins with the full range and has two strips. Going back to the first one
    // must restore its single strip and its loop.
    OpenTune("b.mid", {0, 1});
    EXPECT_EQ(Find<QSpinBox>(range, "spinFrom").value(), 1);
    EXPECT_EQ(BarField().maximum(), 8);
    EXPECT_EQ(Strips().size(), 2);
    first->GetViews().front()->FindParentFrame()->ShowAndActivate(show::AsAppropriate);
    EXPECT_EQ(Strips().size(), 1);
    EXPECT_TRUE(Find<QCheckBox>(range, "checkLoop").isChecked());

    // After the first close another document is left to play, so the panel stays enabled. With the
    // last one the dialog and the mixer go, and the panel is disabled.
    Run(commands::Close);
    EXPECT_TRUE(Panel().isEnabled());
    Run(commands::Close);
    EXPECT_FALSE(range.isVisible());
    EXPECT_FALSE(Window("CMidiConsole").isVisible());
    EXPECT_FALSE(Panel().isEnabled());
}

// The master volume acts on the velocity of the notes: the tune has 0x40 = 64, and 50 percent of
// it is 32. The transposition lowers the key of bar 2 from 61 to 37.
TEST_F(Consoles, MasterVolumeAndTranspositionAreHeard)
{
    OpenTune("a.mid", {0});
    Play();
    QWidget& console = Window("CMidiConsole");
    auto& volume = Find<QSlider>(console, "sliderVol");
    volume.setValue(50);
    auto& transposition = Find<QComboBox>(console, "comboBoxTransposition");
    // The entry is found by its data, the number of semitones, and the signal alone is emitted,
    // which is enough to apply it.
    emit transposition.activated(transposition.findData(-24));
    EXPECT_THAT(NotesWithin(Bar), ElementsAre(Pair(0, 61 - 24)));
    EXPECT_EQ(SecondData(devices->Get({status::NoteOn}).at(0).message), 32);
    EXPECT_EQ(volume.value(), 50);

    // The default values have to reach the strip, its fader and the device, and playback must
    // survive them.
    Control<QSlider>(0, "sliderVolume").setValue(10);
    Find<QAbstractButton>(console, "btnRestoreDefault").click();
    EXPECT_EQ(Control<QSlider>(0, "sliderVolume").value(), 100);
    EXPECT_EQ(LastController(0, controller::Volume), 100);
    EXPECT_TRUE(Midi().IsPlaying());
}

// The mixer and the floating mini console take turns: showing one hides the other, and the checks
// of both commands follow. The panel in the ribbon is hidden while the mini console floats.
TEST_F(Consoles, OnlyOneOfThemIsShownAtATime)
{
    Open(MakeScore("a.enf"));
    Run(commands::MiniConsole);
    // isHidden() tells whether the panel itself was hidden. isVisible() would also be false when
    // just its ribbon page is not in front.
    EXPECT_TRUE(Panel().isHidden());
    Run(commands::PlaybackConsole);
    EXPECT_FALSE(Panel().isHidden());
    EXPECT_FALSE(ActionOf(commands::MiniConsole).isChecked());
    EXPECT_TRUE(ActionOf(commands::PlaybackConsole).isChecked());
    Run(commands::MiniConsole);
    EXPECT_FALSE(Window("CMidiConsole").isVisible());
    EXPECT_TRUE(app->GetBool(app_setting::MiniConsoleVisible));
    Window("CVXMiniConsole").close();
    EXPECT_FALSE(Panel().isHidden());
    // The setting is read right after the window closes, without an orderly end of the program, so
    // it has to be stored at that moment.
    EXPECT_FALSE(app->GetBool(app_setting::MiniConsoleVisible)) << "also when the program is killed now";
}

// Follows one playback through a chain of changes, each building on the one before. Every
// NotesWithin(Bar) moves on by one bar, so the expected key rises from 61 to 64 before
// transposition. Faders, mutes and solos leave no undo step here, while the choices in the boxes
// do, as the end shows.
TEST_F(Consoles, WhilePlayingEachControlIsHeardAtOnce)
{
    OpenTune("a.mid", {0, 1, 2});
    Play();
    Control<QSlider>(1, "sliderVolume").setValue(40);
    Control<QSlider>(1, "sliderVolume").setValue(30);
    Control<QSlider>(2, "sliderPan").setValue(5);
    EXPECT_EQ(LastController(1, controller::Volume), 30);
    EXPECT_EQ(LastController(2, controller::Pan), 5);
    EXPECT_EQ(CountSteps(), 0u);

    devices->Clear();
    Control<QCheckBox>(0, "checkBoxMute").click();
    // The note of bar 1 still sounds when its strip is muted, so the channel has to be silenced at
    // once rather than at the end of the note.
    EXPECT_THAT(Sent(status::ControlChange), Contains(Pair(0, controller::AllNotesOff)));
    EXPECT_THAT(NotesWithin(Bar), UnorderedElementsAre(Pair(1, 61), Pair(2, 61)));
    // A solo on the muted strip takes its mute away and mutes the others.
    Control<QCheckBox>(0, "checkBoxSolo").click();
    EXPECT_EQ(CountSteps(), 0u) << "what is silent is no part of the music";
    EXPECT_TRUE(Control<QCheckBox>(2, "checkBoxMute").isChecked());
    EXPECT_THAT(NotesWithin(Bar), ElementsAre(Pair(0, 62)));
    Control<QCheckBox>(2, "checkBoxMute").click(); // the solo becomes a mute of the middle one
    EXPECT_THAT(NotesWithin(Bar), UnorderedElementsAre(Pair(0, 63), Pair(2, 63)));

    Choose(0, "cbInstrument", 73);
    EXPECT_THAT(Sent(status::ProgramChange), Contains(Pair(0, 73)));
    // Entry 5 is channel 5, counted from 0. Strip 2 plays the same key 64 an octave higher, 64 +
    // 12 = 76.
    Choose(0, "cbChan", 5);
    Choose(2, "cbTransp", 12); // an octave up
    EXPECT_THAT(NotesWithin(Bar), UnorderedElementsAre(Pair(5, 64), Pair(2, 76)));
    Choose(0, "cbPort", 1);
    // Called for the log it leaves behind; the ports are read from it below. Strip 0 has moved to
    // port 2 and strip 2 has stayed on port 1.
    NotesWithin(Bar);
    std::set<int> ports;
    for (const auto& entry : devices->Get({status::NoteOn}))
        ports.insert(MessagePort(entry.message));
    EXPECT_THAT(ports, ElementsAre(1, 2));
    Run(commands::Stop);
    EXPECT_THAT(devices->GetSounding(), testing::IsEmpty());
    // The first undo takes back the port, so the transposition is still 12. The second takes back
    // the transposition itself.
    for (const int transposition : {12, 0}) { // first the port
        Run(commands::Undo);
        EXPECT_EQ(Strips().at(2)->GetChannel().instrument->GetTranspose(), transposition);
    }
}

// The keys go to the open list as a user would type them. The list must collect them and not
// settle on an early match: -12 arrives as a minus, a 1 and a 2.
TEST_F(Consoles, ATypedNumberIsTheTranspositionItself)
{
    OpenTune("a.mid", {0, 1});
    for (const auto& [strip, semitones] : {std::pair(0, 2), {1, -12}}) {
        auto& list = Control<QComboBox>(strip, "cbTransp");
        list.showPopup();
        QTest::keyClicks(list.view(), QString::number(semitones));
        QTest::keyClick(list.view(), Qt::Key_Return);
        EXPECT_EQ(Strips().at(size_t(strip))->GetChannel().instrument->GetTranspose(), semitones);
    }
}

// During playback the fader and the program show what the music has reached; after a stop they
// return to the beginning. A file without a volume at its start falls back to 100, one that sets
// 120 returns to 120.
TEST_F(Consoles, AfterAFadeOutTheFadersStandWhereTheMusicBegins)
{
    for (const int start : {0, 120}) {
        MidiComposer file;
        file.Track().Track();
        if (start != 0)
            file.At(0, {0xB0, controller::Volume, uint8_t(start)});
        file.Note(0, 1920, 60).At(480, {0xB0, controller::Volume, 6}).At(480, {0xC0, 19});
        const MidiBytes bytes = file.Finish();
        // Each round needs its own name, since the first file is still open and opening the same
        // path again would give no second document.
        const CString name = start == 0 ? "quiet.mid" : "loud.mid";
        Open(MakeFile(name, {reinterpret_cast<const char*>(bytes.data()), int(bytes.size())}));
        Play();
        // Playback now stands at 3000 ms, past tick 480 at 2000 ms, where the file sets volume 6
        // and program 19.
        timer->Pass(Bar);
        EXPECT_EQ(Control<QSlider>(0, "sliderVolume").value(), 6);
        EXPECT_EQ(Strips().at(0)->GetChannel().instrument->GetCurrentProgram(), 19);
        Run(commands::Stop);
        EXPECT_EQ(Control<QSlider>(0, "sliderVolume").value(), start == 0 ? 100 : start);
        EXPECT_EQ(Strips().at(0)->GetChannel().instrument->GetCurrentProgram(), 0);
    }
}

// With 28 instruments the 16 channels of one port don't suffice, so a target is a pair of port and
// channel. Each change at a strip must reach its own pair and no other.
TEST_F(Consoles, EachOfTwentyEightInstrumentsAnswersOnItsOwnChannel)
{
    constexpr int Staves = 28;
    ASSERT_NO_FATAL_FAILURE(OpenOrchestra(Staves));
    using Place = std::pair<int, int>;
    const auto placeOf = [&](int strip) {
        const CMidiInstrument& instrument = *Strips().at(strip)->GetChannel().instrument;
        return Place(instrument.GetPortIndex(), instrument.GetChannel());
    };
    // Collects the targets that got a kind of message. A negative argument leaves that data byte
    // open, and the set makes several messages to one target count once.
    const auto placesThatGot = [&](int32_t kind, int first = -1, int second = -1) {
        std::set<Place> places;
        for (const auto& [time, message] : devices->Get({kind}))
            if ((first < 0 || FirstData(message) == first) && (second < 0 || SecondData(message) == second))
                places.emplace(MessagePort(message), MessageChannel(message));
        return places;
    };
    Play();
    // Every staff has sounded on a target of its own; two staves on one channel would make the set
    // smaller than 28.
    ASSERT_EQ(placesThatGot(status::NoteOn).size(), size_t(Staves));
    for (int strip = 0; strip < Staves; ++strip) {
        SCOPED_TRACE(strip);
        devices->Clear();
        // Each strip gets values that differ from those of the others: volumes 20 to 47, pans 0 to
        // 27, programs 60 to 87. No time passes in this loop, so the music stays in the first bar.
        Control<QSlider>(strip, "sliderVolume").setValue(20 + strip);
        Control<QSlider>(strip, "sliderPan").setValue(strip);
        Choose(strip, "cbInstrument", 60 + strip);
        EXPECT_THAT(placesThatGot(status::ControlChange, controller::Volume, 20 + strip), ElementsAre(placeOf(strip)));
        EXPECT_THAT(placesThatGot(status::ControlChange, controller::Pan, strip), ElementsAre(placeOf(strip)));
        EXPECT_THAT(placesThatGot(status::ProgramChange, 60 + strip), ElementsAre(placeOf(strip)));
    }

    Control<QCheckBox>(20, "checkBoxMute").click();
    // Each staff starts one note a bar, so without the muted one 27 are left.
    EXPECT_EQ(NotesWithin(Bar).size(), size_t(Staves - 1));
    EXPECT_THAT(placesThatGot(status::NoteOn), testing::Not(Contains(placeOf(20))));
    Control<QCheckBox>(3, "checkBoxSolo").click();
    NotesWithin(Bar);
    EXPECT_THAT(placesThatGot(status::NoteOn), ElementsAre(placeOf(3)));
    Choose(3, "cbPort", 1);
    Choose(3, "cbChan", 15);
    NotesWithin(Bar);
    // The second port entry is port 2. The solo has to follow the instrument to its new target.
    EXPECT_THAT(placesThatGot(status::NoteOn), ElementsAre(Place(2, 15)));
    Run(commands::Stop);
    EXPECT_THAT(devices->GetSounding(), testing::IsEmpty());
}

// Bars 5 to 8 repeat, so the keys run 64, 65, 66, 67 and begin again. Twelve and a half bars
// contain the onsets at bars 0 to 12, thirteen in all.
TEST_F(Consoles, ALoopBeginsAgainWithoutAGap)
{
    OpenTune("a.mid", {0});
    Run(commands::PlaybackRange);
    QWidget& range = Window("CMidiPlayRangeDialog");
    Find<QSpinBox>(range, "spinFrom").setValue(5);
    Find<QCheckBox>(range, "checkLoop").click();
    Find<QPushButton>(range, "buttonPlay").click();
    timer->Pass(12 * Bar + Bar / 2);
    const std::vector<LogDevices::Entry> notes = devices->Get({status::NoteOn});
    ASSERT_EQ(notes.size(), 13u);
    for (int bar = 0; bar < int(notes.size()); ++bar) {
        EXPECT_EQ(FirstData(notes[bar].message), 64 + bar % 4);
        // Times count from the first note, so a delay before it doesn't matter. A gap at each
        // repeat would add up: the last note, after three repeats, must still lie within one timer
        // period of 24000 ms.
        EXPECT_NEAR(notes[bar].time - notes[0].time, bar * Bar, ManualTimer::Period) << bar;
    }
}

// Closing the mixer leads to a question for a MIDI file and to none for a score. The emptied list
// of replies proves that the question really came.
TEST_F(Consoles, ClosingTheMixerOfAMidiFileOffersTheConversion)
{
    OpenTune("a.mid", {0});
    replies = {Press(QDialogButtonBox::Cancel)};
    QTest::keyClick(&Window("CMidiConsole"), Qt::Key_Escape);
    Settle();
    EXPECT_TRUE(replies.empty());
    EXPECT_FALSE(ActionOf(commands::PlaybackConsole).isChecked());

    // Set before the score is opened, so that the mixer comes up with it, at the lower edge of the
    // screen.
    app->SetPageBool(app_setting::KeepConsoleOpen, true);
    Open(MakeScore("a.enf", "rhythms.txt"));
    QWidget& console = Window("CMidiConsole");
    EXPECT_NEAR(console.geometry().bottom(), console.screen()->availableGeometry().bottom(), 10);
    console.close(); // Nobody expects a dialog.
    Settle();
    EXPECT_FALSE(ActionOf(commands::PlaybackConsole).isChecked());
}

// The space bar belongs to the control that was reached with Tab, but to playback after a click.
// Keys and clicks are sent to the native window, not to a widget, so that focus and event routing
// take part in the test.
TEST_F(Consoles, TabLeadsThroughTheMixerAndAClickGivesTheSpaceBarBackToPlaying)
{
    OpenTune("a.mid", {0});
    QWidget& console = Window("CMidiConsole");
    console.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&console));
    const auto& mute = Control<QAbstractButton>(0, "checkBoxMute");
    QStringList visited;
    // The limit ends the loop in case Tab never reaches the mute button.
    while (!mute.hasFocus() && visited.size() < 50) {
        QTest::keyClick(console.windowHandle(), Qt::Key_Tab);
        visited += QApplication::focusWidget()->objectName();
    }
    for (const char* name : {"btnRestoreDefault", "sliderVol", "btnPlay", "cbPartName", "cbInstrument", "checkBoxMute"})
        EXPECT_TRUE(visited.contains(QLatin1String(name))) << name;
    QTest::keyClick(console.windowHandle(), Qt::Key_Space);
    EXPECT_TRUE(mute.isChecked());
    EXPECT_FALSE(Midi().IsPlaying());

    const auto& solo = Control<QAbstractButton>(0, "checkBoxSolo");
    // The window expects its own coordinates, so the middle of the button is mapped from the
    // button to the console.
    QTest::mouseClick(console.windowHandle(), Qt::LeftButton, {}, solo.mapTo(&console, solo.rect().center()));
    EXPECT_TRUE(solo.isChecked());
    QTest::keyClick(console.windowHandle(), Qt::Key_Space);
    EXPECT_TRUE(solo.isChecked() && !mute.isChecked()) << "to hear it alone has ended its silence";
    EXPECT_TRUE(Midi().IsPlaying());
}

// A wheel event that a control doesn't accept passes on to its parent in Qt, which lets the list
// scroll. The values must stay as they were, or scrolling would change the sound.
TEST_F(Consoles, TheWheelIsLeftToTheListOfStrips)
{
    OpenTune("a.mid", {0});
    for (QWidget* control : std::initializer_list<QWidget*>{&Control<QComboBox>(0, "cbInstrument"),
                                                            &Control<QSlider>(0, "sliderVolume")}) {
        // An angle of -120 is one notch of a usual wheel, turned towards the user.
        QWheelEvent wheel({}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(control, &wheel);
        EXPECT_FALSE(wheel.isAccepted());
    }
    EXPECT_EQ(Control<QComboBox>(0, "cbInstrument").currentIndex(), 0);
    EXPECT_EQ(Control<QSlider>(0, "sliderVolume").value(), 100);
}

// All values between pressing and releasing the slider merge into one undo step. Events are
// handled after each value, so the intermediate levels really arrive and aren't merely skipped.
TEST_F(Consoles, ADragWhileStoppedIsOneStepAndIsSaved)
{
    OpenTune("a.mid", {3, 3, 4});
    auto& volume = Control<QSlider>(0, "sliderVolume");
    volume.setSliderDown(true);
    for (const int level : {90, 70, 55}) {
        volume.setValue(level);
        Settle();
    }
    volume.setSliderDown(false);
    EXPECT_EQ(CountSteps(), 1u);
    // The first two tracks share channel 3, and a channel has one volume, so the second fader
    // follows the first.
    EXPECT_EQ(Control<QSlider>(1, "sliderVolume").value(), 55);
    Control<QSlider>(2, "sliderPan").setValue(20);
    ASSERT_TRUE(ActiveDocument()->SaveInFormat(PathOf("b.mid"), SaveFormat::MidiFormat1, true));

    // Takes back the pan and then the whole drag. The file was written before and keeps the new
    // levels, as reopening it shows.
    ActiveDocument()->GetHistory().Undo();
    ActiveDocument()->GetHistory().Undo();
    EXPECT_EQ(Control<QSlider>(0, "sliderVolume").value(), 100);

    Open(PathOf("b.mid"));
    EXPECT_EQ(Control<QSlider>(0, "sliderVolume").value(), 55);
    EXPECT_EQ(Control<QSlider>(2, "sliderVolume").value(), 100);
    EXPECT_EQ(Control<QSlider>(2, "sliderPan").value(), 20);
}

// A fader changes the later levels of the track along with the first. Volumes keep their ratio,
// pans their distance. What is heard, what is saved and what an undo restores must agree at each
// bar.
TEST_F(Consoles, AFaderMovesAllThatTheMusicSetsAndIsHeardAsItIsSaved)
{
    // The usual levels come before the file's own ones, as many programs write them.
    const auto levels = [](MidiComposer& file, int time, int volume, int pan) {
        file.At(time, {0xB0, controller::Volume, volume}).At(time, {0xB0, controller::Pan, pan});
    };
    MidiComposer file;
    file.Track().Track();
    levels(file, 0, 100, 64);
    // The last value at the same time counts. From 120 to 80 the ratio is 2/3, so 60 becomes 40;
    // measured from 100 it would be 48. The pan goes from 40 to 20, so 50 becomes 30 and 127
    // becomes 107.
    levels(file, 0, 120, 40);
    levels(file, 480, 60, 50);
    levels(file, 960, 0, 127);
    for (int bar = 0; bar < 4; ++bar)
        file.Note(bar * 480, 480, 60);
    const MidiBytes bytes = file.Finish();
    Open(MakeFile("a.mid", {reinterpret_cast<const char*>(bytes.data()), int(bytes.size())}));

    Control<QSlider>(0, "sliderVolume").setValue(80);
    Control<QSlider>(0, "sliderPan").setValue(20);
    EXPECT_EQ(CountSteps(), 2u);
    // Takes one pair of volume and pan for each bar. The faders are compared with the first pair
    // before playing starts, then the sent values in the middle of each bar.
    const auto expectLevels = [&](const std::vector<std::pair<int, int>>& wanted) {
        EXPECT_EQ(Control<QSlider>(0, "sliderVolume").value(), wanted.front().first);
        EXPECT_EQ(Control<QSlider>(0, "sliderPan").value(), wanted.front().second);
        Play();
        for (const auto& [volume, pan] : wanted) {
            EXPECT_EQ(LastController(0, controller::Volume), volume);
            EXPECT_EQ(LastController(0, controller::Pan), pan);
            timer->Pass(Bar);
        }
        Run(commands::Stop);
    };
    expectLevels({{80, 20}, {40, 30}, {0, 107}});
    ASSERT_TRUE(ActiveDocument()->SaveInFormat(PathOf("b.mid"), SaveFormat::MidiFormat1, true));
    Open(PathOf("b.mid"));
    expectLevels({{80, 20}, {40, 30}, {0, 107}});

    // At 0 every level is silent and the ratios are gone. Raising the fader from there gives all
    // bars the same 70, even the one that was silent before.
    Control<QSlider>(0, "sliderVolume").setValue(0);
    expectLevels({{0, 20}, {0, 30}, {0, 107}});
    Control<QSlider>(0, "sliderVolume").setValue(70);
    expectLevels({{70, 20}, {70, 30}, {70, 107}});
    // Two steps lead back past the 0, so the undo must restore the stored levels 80, 40 and 0;
    // computing them back from 70 would not be possible.
    ActiveDocument()->GetHistory().Undo();
    ActiveDocument()->GetHistory().Undo();
    expectLevels({{80, 20}, {40, 30}, {0, 107}});
}

// Touching the fader during playback overrides the volume events of the file until the stop. At
// 3000 ms the 6 from tick 480 is due, yet 90 holds; the next playback reaches 6 again.
TEST_F(Consoles, AFaderThatWasMovedWhileItPlayedLeavesTheNextFadeOutAlone)
{
    MidiComposer file;
    file.Track().Track().Note(0, 1920, 60).At(480, {0xB0, controller::Volume, 6});
    const MidiBytes bytes = file.Finish();
    Open(MakeFile("a.mid", {reinterpret_cast<const char*>(bytes.data()), int(bytes.size())}));
    Play();
    Control<QSlider>(0, "sliderVolume").setValue(90);
    timer->Pass(Bar);
    EXPECT_EQ(LastController(0, controller::Volume), 90);
    Run(commands::Stop);
    Play();
    timer->Pass(Bar);
    EXPECT_EQ(LastController(0, controller::Volume), 6);
}

// The strips are kept when the document changes: the reference to the slider is used before and
// after the switch. A drag that began for one document must not write into the next.
TEST_F(Consoles, AnotherDocumentEndsADrag)
{
    OpenTune("a.mid", {0});
    Control<QSlider>(0, "sliderVolume").setValue(30);
    ASSERT_TRUE(ActiveDocument()->SaveInFormat(PathOf("b.mid"), SaveFormat::MidiFormat1, true));
    OpenTune("c.mid", {0});
    auto& volume = Control<QSlider>(0, "sliderVolume");
    // The style computes the handle from range and position, which initFrom() doesn't fill in. The
    // press has to hit the handle, as one beside it would not begin a drag.
    QStyleOptionSlider option;
    option.initFrom(&volume);
    option.minimum = volume.minimum();
    option.maximum = volume.maximum();
    option.sliderPosition = volume.value();
    const QPoint knob =
        volume.style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, &volume).center();
    QTest::mousePress(&volume, Qt::LeftButton, {}, knob);
    ASSERT_TRUE(volume.isSliderDown());

    Open(PathOf("b.mid"));
    EXPECT_EQ(Control<QSlider>(0, "sliderVolume").value(), 30);
    QTest::mouseMove(&volume, knob + QPoint(20, 0));
    EXPECT_EQ(Control<QSlider>(0, "sliderVolume").value(), 30) << "the mouse holds the fader of another document";
}

// The volume 77 is set directly at the instrument, past the history, so that it counts as a level
// the score came with. The undo has to return to it and not to the usual 100.
TEST_F(Consoles, AScoreKeepsTheLevelsThatItCameWithAndThoseThatAreSet)
{
    Open(MakeScore("a.enf", "rhythms.txt"));
    mixer::ListChannels(Midi()).at(0).instrument->SetVolume(77);
    Run(commands::PlaybackConsole);
    Control<QSlider>(0, "sliderPan").setValue(10);
    Control<QSlider>(0, "sliderVolume").setValue(40);
    ActiveDocument()->GetHistory().Undo();
    EXPECT_EQ(Control<QSlider>(0, "sliderVolume").value(), 77);

    ASSERT_TRUE(ActiveDocument()->SaveInFormat(PathOf("b.enf"), SaveFormat::Enf, true));
    Open(PathOf("b.enf"));
    EXPECT_EQ(Control<QSlider>(0, "sliderPan").value(), 10);
    // Showing the stored levels in the strips must not count as a change to the document.
    EXPECT_FALSE(ActiveDocument()->IsModified());
    Control<QCheckBox>(0, "checkBoxMute").click();
    EXPECT_TRUE(ActiveDocument()->IsModified()) << "the file keeps a mute, too";
    Control<QCheckBox>(0, "checkBoxMute").click();
    // Removes what was sent earlier, so the pan that is found comes from the start of this
    // playback.
    devices->Clear();
    Play();
    EXPECT_EQ(LastController(Strips().at(0)->GetChannel().instrument->GetChannel(), controller::Pan), 10);
}

// The drum track is made from a pattern and is no staff of its own, yet it gets the last strip.
// Its fader reaches the drum channel and can be undone like the others.
TEST_F(Consoles, TheAutomaticDrumTrackHasAStripToo)
{
    Open(MakeScore("a.enf", "rhythms.txt"));
    Run(commands::PlaybackConsole);
    CScore& score = ActiveDocument()->GetScore();
    DrumTrackPlan plan;
    plan.AddPattern("Bossa Nova", 0);
    score.SetDrumTrackWithUndo(Midi().GetEditTransaction(), plan, score.GetParts().front().get());
    const CMidiTrack* drums = Midi().GetPart(0)->GetDrumTrack();
    const int row = Strips().size() - 1;
    // Makes sure that the strip belongs to the drum track before its fader is used.
    ASSERT_EQ(Strips().at(row)->GetChannel().track, drums);
    const int before = Control<QSlider>(row, "sliderVolume").value();
    Control<QSlider>(row, "sliderVolume").setValue(33);
    Play();
    EXPECT_EQ(LastController(DrumChannel, controller::Volume), 33);
    Run(commands::Stop);
    ActiveDocument()->GetHistory().Undo();
    EXPECT_EQ(Control<QSlider>(row, "sliderVolume").value(), before);
}

// The track is removed beneath the mixer, and the button is clicked before pending events can
// rebuild the strips. That is why the reference is taken beforehand: Control() would handle those
// events.
TEST_F(Consoles, AStripWhoseTrackHasGoneDoesNothing)
{
    OpenTune("a.mid", {0, 1});
    auto& mute = Control<QCheckBox>(1, "checkBoxMute");
    Midi().GetPart(0)->RemoveTrack(*Midi().CollectTracks().back());
    mute.click();
    EXPECT_EQ(CountSteps(), 0u);
    EXPECT_EQ(Strips().size(), 1);
}

// RANDOM_STEPS=1300 is the long run.
TEST_F(Consoles, TheStripsFollowRandomWork)
{
    // Two tracks share channel 2 and one is on the drum channel, the two cases in which strips
    // depend on more than their own track.
    const std::vector<int> channels = {0, 1, 2, 2, 9};
    MidiClipboard clipboard;
    CMidiPart& source = *OpenTune("b.mid", {5, 6})->GetMidi().GetPart(0);
    source.SetSavedSelectionAll(true, true);
    ASSERT_TRUE(clipboard.CopyPart(source));
    // The copied music must outlast its document, as the clipboard is used for pastes long after
    // this.
    Run(commands::Close);
    ASSERT_NO_FATAL_FAILURE(OpenOrchestra(3)); // The MIDI file stays open beside the score.

    // A fixed seed makes a failure repeatable. The modulo serves the same end: the sequence of
    // mt19937 is laid down by the standard, that of the library's distributions is not.
    std::mt19937 random(7);
    // The count must be above 0. For strips this is ensured by the loop below, which undoes
    // instead of choosing an action when there are none.
    const auto below = [&](int count) { return int(random() % uint32_t(count)); };
    const auto undo = [&] { ActiveDocument()->GetHistory().Undo(); };
    const auto anyPart = [&]() -> CMidiPart& { return *Midi().GetPart(below(Midi().GetPartCount())); };
    const auto anyStrip = [&] { return below(Strips().size()); };
    // Undo stands here twice and so has 2 of the 12 chances. Each action checks its own conditions
    // and may do nothing.
    const std::function<void()> actions[] = {
        undo,
        undo,
        [&] { ActiveDocument()->GetHistory().Redo(); },
        [&] {
            CMidiTrack& track = *Strips().at(anyStrip())->GetChannel().track;
            if (track.GetPart().CanDeleteTrack(track))
                track.DeleteWithUndo(Midi().GetEditTransaction());
        },
        [&] {
            // The limit of eight tracks keeps the random growth small.
            if (CMidiPart& part = anyPart(); part.GetTrackCount() < 8)
                InsertMidiTrackOp(Midi().GetEditTransaction(), part, part.GetTrackCount(), "New");
        },
        [&] {
            CMidiPart& part = anyPart();
            if (part.GetTrackCount() <= 1 || part.GetTrackCount() >= 8)
                return;
            // Lives until the end of the action, so that the paste and the conversion into the
            // score form one step.
            const EditLevel step(Midi().GetEditTransaction(), undo::Paste);
            clipboard.Paste(part, {0, 1, 1, MidiClipboard::PasteMode::Replace, false, below(2) == 0});
            if (Midi().GetScore() != nullptr)
                ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(Midi()), Midi().GetEditTransaction());
        },
        [&] {
            // Adds a part when there is one and deletes one when there are two, so a score isn't
            // left without parts by this action.
            if (CScore* score = Midi().GetScore(); score != nullptr && Midi().GetPartCount() < 2)
                score->InsertPartWithUndo(Midi().GetEditTransaction(), size_t(below(2)));
            else if (score != nullptr)
                score->DeletePartWithUndo(*anyPart().GetScorePart(), Midi().GetEditTransaction());
        },
        [&] { Control<QCheckBox>(anyStrip(), below(2) == 0 ? "checkBoxMute" : "checkBoxSolo").click(); },
        [&] { Control<QSlider>(anyStrip(), "sliderVolume").setValue(below(128)); },
        [&] { Choose(anyStrip(), below(2) == 0 ? "cbChan" : "cbInstrument", below(16)); },
        [&] {
            const QList<QMdiSubWindow*> windows = app->GetFrame()->GetMdiArea()->subWindowList();
            app->GetFrame()->GetMdiArea()->setActiveSubWindow(windows.at(below(windows.size())));
        },
        [&] {
            // The MIDI file and the score make two windows, and the third is this tune. It is
            // closed again when it happens to be active; with another document in front nothing
            // happens.
            if (CountWindows() < 3) {
                OpenTune("a.mid", channels);
            }
            else if (ActiveDocument()->GetPathName() == PathOf("a.mid")) {
                // Keeps the close from asking about changes, as no reply is queued.
                ActiveDocument()->SetModified(false);
                Run(commands::Close);
            }
        },
    };
    // At least 150 steps are made. An unset variable counts as 0, and a smaller number has no
    // effect.
    for (int step = 0; step < std::max(qEnvironmentVariableIntValue("RANDOM_STEPS"), 150); ++step) {
        // Starts a stopped playback in three of four cases, so that the actions meet both states.
        if (!Midi().IsPlaying() && below(4) != 0)
            Run(commands::PlayPause);
        timer->Pass(50);
        Strips().isEmpty() ? undo() : actions[below(int(std::size(actions)))]();

        std::vector<mixer::Channel> shown;
        for (const CTrPlayCtrls* strip : Strips())
            shown.push_back(strip->GetChannel());
        // The visible strips must match the channels of the active document in number, order and
        // content after every single step.
        ASSERT_TRUE(shown == mixer::ListChannels(Midi())) << "step " << step;
        ASSERT_EQ(ActiveDocument()->GetHistory().GetFailureCount(), 0u) << "step " << step;
    }
}

// Typing the name of an instrument into the name box sets both the name and the sound, in one undo
// step.
TEST_F(Consoles, AStaffNamedLikeAnInstrumentTakesItsSound)
{
    Open(MakeScore("a.enf", "rhythms.txt"));
    Run(commands::PlaybackConsole);
    const mixer::Channel channel = Strips().at(0)->GetChannel();
    const std::vector<InstrumentEntry>& entries = channel.track->GetStaff()->GetInstrumentTable().entries;
    // Looks for an entry whose program differs from the present one; otherwise the test couldn't
    // tell whether the sound was changed.
    const InstrumentEntry wanted = *std::find_if(entries.begin(), entries.end(), [&](const InstrumentEntry& entry) {
        return entry.program != channel.instrument->GetProgram();
    });

    QLineEdit& name = *Control<QComboBox>(0, "cbPartName").lineEdit();
    name.clear();
    // In capitals, to show that case doesn't matter. The track still gets the spelling of the
    // table.
    name.insert(wanted.name.ToQString().toUpper());
    QTest::keyClick(&name, Qt::Key_Return);
    EXPECT_EQ(CountSteps(), 1u);
    EXPECT_EQ(channel.track->GetName(), wanted.name);
    EXPECT_EQ(Control<QComboBox>(0, "cbInstrument").currentIndex(), wanted.program);
}

} // namespace vx

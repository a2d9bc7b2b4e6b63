// The dialogs of MIDI views for bars, files, tracks and selections.

#include "EventListTest.h"
#include "UI/Dialogs/Midi/MidiTrackDialog.h"
#include "UI/MidiViews/MidiOverView.h"

#include <QRadioButton>
#include <QScrollBar>
#include <QSpinBox>

namespace vx {

namespace {

using testing::IsSupersetOf;

// The dialogs are modal, so a test puts its answers into replies before it runs a command, and the
// dialogs take them in order. Results are mostly read from printed lines of the form "track, tick,
// event, values". There the tracks count from 1, with 0 for the header, while Track(n) counts from
// 0: Track(1) prints as "2". A quarter is 120 ticks here, a bar of four quarters 480.
class MidiDialogs : public EventListTest
{
protected:
    /// Twenty bars. No tempo is a whole number of beats.
    static MidiComposer Piece()
    {
        // Bar n begins at tick (n - 1) * 480, so the four tempos stand at the starts of bars 1, 5,
        // 10 and 15. They are microseconds per quarter: 60000000 / 700001 is 85.7, and a dialog
        // that wrote back its rounded 86 would change the file.
        MidiComposer file;
        file.Track().Metre(0, 4, 2).Tempo(0, 500001).Tempo(4 * 480, 600007).Tempo(9 * 480, 700001);
        file.Tempo(14 * 480, 800003).Track().Note(0, 20 * 480, 60);
        return file;
    }

    Lines Tempos() const
    {
        Lines tempos = Printed();
        const auto isOther = [](const std::string& line) { return line.find("Tempo") == std::string::npos; };
        // The remaining lines keep their order, so tests can compare them by position or take the
        // first.
        tempos.erase(std::remove_if(tempos.begin(), tempos.end(), isOther), tempos.end());
        return tempos;
    }

    // Bars count from 1 here, systems from 0. The reply must be in place before the view is
    // called, because the dialog is filled in and closed within that call. Replies left from
    // before are discarded.
    void EditBar(int number, const Reply& fill)
    {
        replies = {Accept(fill)};
        view->EditBar(*Track(0).GetPart().GetSystem(number - 1), nullptr);
    }

    // The reply types but presses no button, so the dialog stays open for a further reply unless
    // this one is wrapped in Accept(). It keeps the two pointers and not the text, which is why
    // they must outlive it, as string literals do.
    static Reply Typing(const char* field, const char* text)
    {
        return [=](QWidget& dialog) { Type(Find<QLineEdit>(dialog, field), text); };
    }

    /// Returns what the field shows when the user has left it.
    static std::string TypeAndLeave(QWidget& dialog, const char* name, const char* text)
    {
        auto& field = Find<QLineEdit>(dialog, name);
        // Without the focus there would be no focus-out event on Tab, and it is on leaving that a
        // field completes or rejects what was typed.
        field.setFocus();
        Type(field, text);
        QTest::keyClick(&field, Qt::Key_Tab);
        return field.text().toStdString();
    }

    // The keys come track by track, each followed by a space, so an expected string ends in a
    // space too. Selected events that are not notes are left out.
    std::string SelectedKeys() const
    {
        std::string keys;
        for (const CMidiTrack* track : document->GetMidi().CollectTracks()) {
            for (CMidiTrackEvent* event : track->CollectEvents())
                keys += AsNote(event) && event->IsSelected() ? std::to_string(AsNote(event)->GetPitch()) + " " : "";
        }
        return keys;
    }
};

// An untouched field must not be written back, and a changed one must touch nothing but its own
// event.
TEST_F(MidiDialogs, ABarTakesOnlyWhatWasChanged)
{
    OpenMidi(Piece());
    const MidiBytes first = Saved();
    // The field shows 700001 rounded to 86 beats. Accepting that unchanged must leave the file
    // equal byte for byte and add no undo step.
    EditBar(10, [](QWidget& dialog) { EXPECT_EQ(Find<QLineEdit>(dialog, "lineEdit").text().toStdString(), "86"); });
    EXPECT_EQ(Saved(), first);
    EXPECT_EQ(CountSteps(), 0u);

    // Bar 10 has a tempo at tick 4320, which is replaced: 60000000 / 90 gives 666666, the fraction
    // cut off. Bar 7 has none, so one is inserted at 6 * 480 = 2880 with 60000000 / 400 = 150000.
    // It holds until the tempo at 4320.
    EditBar(10, Typing("lineEdit", "90"));
    EditBar(7, Typing("lineEdit", "400"));
    EXPECT_EQ(Tempos(), Lines({"1, 0, Tempo, 500001", "1, 1920, Tempo, 600007", "1, 2880, Tempo, 150000",
                               "1, 4320, Tempo, 666666", "1, 6720, Tempo, 800003"}));
    // Bar 17 begins at 16 * 480 = 7680. Metre and key are changed in one dialog and make one step
    // together, the third after the two tempos.
    EditBar(17, [](QWidget& dialog) {
        Find<QComboBox>(dialog, "comboBoxTimeSignNum").setCurrentText(QStringLiteral("3"));
        Find<QComboBox>(dialog, "comboBoxKeySign").setCurrentText(QStringLiteral("2 flats"));
        Find<QRadioButton>(dialog, "radioButtonMinor").click();
    });
    EXPECT_THAT(Printed(),
                IsSupersetOf({"1, 7680, Time_signature, 3, 2, 24, 8", "2, 7680, Key_signature, -2, \"minor\""}));
    ASSERT_EQ(CountSteps(), 3u);
    while (CountSteps() > 0)
        Run(commands::Undo);
    EXPECT_EQ(Saved(), first);
}

// The first edit puts a tempo of 1000000 at tick 480, and the second must replace it with 60000000
// / 75 = 800000 instead of adding another. The tempo at the start stays as it was.
TEST_F(MidiDialogs, ABarOfAScoreGetsATempoOfItsOwn)
{
    OpenAsScore(Tune());
    EditBar(2, Typing("lineEdit", "60"));
    EditBar(2, Typing("lineEdit", "75"));
    EXPECT_THAT(Tempos(), testing::ElementsAre("1, 0, Tempo, 500000", "1, 480, Tempo, 800000"));
}

TEST_F(MidiDialogs, NumbersAreCheckedAndFollowTheirSliders)
{
    OpenMidi(Piece());
    EditBar(1, [](QWidget& dialog) {
        auto& slider = Find<QScrollBar>(dialog, "scrollBar");
        // The letters are dropped and the digits 0400 remain, which the field shows as 400 when it
        // is left. That is also the slider's maximum.
        EXPECT_EQ(TypeAndLeave(dialog, "lineEdit", "0x4a00"), "400");
        EXPECT_EQ(std::pair(slider.value(), slider.maximum()), std::pair(400, 400));
        // A page step takes 10 off, from 400 to 390, and the field follows.
        slider.triggerAction(QAbstractSlider::SliderPageStepSub);
        auto& field = Find<QLineEdit>(dialog, "lineEdit");
        field.setFocus();
        // One Backspace empties the field, so its whole text is selected when it gets the focus.
        // Left empty, it returns to the last valid number, 390, and the bar gets 60000000 / 390 =
        // 153846.
        QTest::keyClick(&field, Qt::Key_Backspace);
        EXPECT_EQ(field.text().toStdString(), "");
        QTest::keyClick(&field, Qt::Key_Tab);
        EXPECT_EQ(field.text().toStdString(), "390");
    });
    EXPECT_EQ(Tempos().front(), "1, 0, Tempo, 153846");
}

// A metre of 35/4 has to survive the dialog although nobody touches it. The file has no tempo
// event: the dialog shows 120, the MIDI default, and must not write it down as an event.
TEST_F(MidiDialogs, FileSettingsKeepAnOddMetreAndRefuseABadTimeBase)
{
    OpenMidi(MidiComposer().Track().Metre(0, 35, 2).Track().Note(0, 100, 60));
    const auto timeBase = [](const char* text) {
        return [=](QWidget& dialog) {
            EXPECT_EQ(Find<QLineEdit>(dialog, "lineEdit").text().toStdString(), "120");
            Type(*Find<QComboBox>(dialog, "comboBoxTimeBase").lineEdit(), text);
            // OK is pressed from the event loop, after this reply has returned. Pressed directly,
            // it would open the message box while the reply was still running.
            QTimer::singleShot(0, &dialog, [&dialog] { Press(QDialogButtonBox::Ok)(dialog); });
        };
    };
    // 32768 is one above the limit, so the second reply answers the message. The third finds the
    // settings again and enters 19, which ends up in the header. The refused attempt leaves no
    // undo step.
    replies = {timeBase("32768"), Press(QDialogButtonBox::Ok), timeBase("19")};
    Run(commands::MidiFileSettings);
    EXPECT_EQ(messages, QStringList(QStringLiteral("Please enter an integer between 1 and 32767.")));
    EXPECT_THAT(Printed(), IsSupersetOf({"0, 0, Header, 1, 2, 19", "1, 0, Time_signature, 35, 2, 24, 8"}));
    EXPECT_EQ(Tempos(), Lines());
    EXPECT_EQ(CountSteps(), 1u);
}

TEST_F(MidiDialogs, TimesAreTypedKeyByKeyAndStepped)
{
    OpenMidi(Piece());
    ClickRow(RowOfKey(60));
    // Something has to be copied before Paste Special can be used further down.
    Run(commands::Copy);
    const auto check = [](std::vector<std::pair<const char*, const char*>> fields) {
        return [=](QWidget& dialog) {
            // Qt gives the keyboard focus to widgets of the active window, and TypeAndLeave()
            // depends on focus changes.
            QApplication::setActiveWindow(&dialog);
            for (const auto& [field, arrows] : fields) {
                // Times are bar, beat and tick. A missing beat becomes 1 and a missing tick 0, so
                // "12" turns into 12:1:0000. There is no bar 0, so "0" brings back the time
                // before.
                EXPECT_EQ(TypeAndLeave(dialog, field, "12:3:0060"), "12:3:0060");
                EXPECT_EQ(TypeAndLeave(dialog, field, "12"), "12:1:0000");
                EXPECT_EQ(TypeAndLeave(dialog, field, "0"), "12:1:0000");
                // The "Sub" action moves to a later time. Three steps from 12:1:0000 make 180
                // ticks, a beat of 120 and 60 more, which is 12:2:0060.
                for (int step = 0; step < 3; ++step)
                    Find<QScrollBar>(dialog, arrows).triggerAction(QAbstractSlider::SliderSingleStepSub);
                EXPECT_EQ(Find<QLineEdit>(dialog, field).text().toStdString(), "12:2:0060");
            }
            dialog.close();
        };
    };
    // The order must be that of the two commands below, since the field names differ between their
    // dialogs.
    replies = {check({{"lineEditStartTime", "scrollBarStartTime"}}),
               check({{"lineEditTimeFrom", "scrollBarTimeFrom"}, {"lineEditTimeTo", "scrollBarTimeTo"}})};
    Run(commands::PasteSpecial);
    Run(commands::SelectRange);
    EXPECT_TRUE(replies.empty());
}

TEST_F(MidiDialogs, EventsAreSelectedByTrackChannelAndTime)
{
    // The third track has key 40 on channel 1 at tick 240 and key 41 on channel 2 at tick 300,
    // next to the scale on channel 0 with a note every 120 ticks.
    OpenMidi(Tune().Track().Note(240, 50, 40, 1).Note(300, 50, 41, 2));
    replies = {Accept([](QWidget& dialog) {
        // 1:3 is tick 240 and 1:4 is tick 360. Key 65 begins exactly at 360 and is still selected.
        // The range covers both tracks with notes, but the list shows one of them and counts two
        // of the four.
        TypeAndLeave(dialog, "lineEditTimeFrom", "1:3");
        Type(Find<QLineEdit>(dialog, "lineEditTimeTo"), "1:4");
    })};
    Run(commands::SelectRange);
    EXPECT_EQ(SelectedKeys(), "64 65 40 41 ");
    EXPECT_EQ(List().SelectedCount(), 2);

    replies = {Accept([](QWidget& dialog) {
        // Rows count from 0, so row 2 is the third track and, among the voices, channel 2. The
        // time range of the previous dialog is not kept: the full time is set again.
        Find<QListWidget>(dialog, "listWidgetTracks").setCurrentRow(2, QItemSelectionModel::ClearAndSelect);
        EXPECT_TRUE(Find<QCheckBox>(dialog, "checkBoxFullTime").isChecked());
        Find<QCheckBox>(dialog, "checkBoxVoicesAll").click();
        Find<QListWidget>(dialog, "listWidgetVoices").setCurrentRow(2, QItemSelectionModel::ClearAndSelect);
    })};
    Run(commands::SelectRange);
    EXPECT_EQ(SelectedKeys(), "41 ");

    // This button needs no OK after it.
    replies = {Click("btnAll")};
    Run(commands::SelectRange);
    EXPECT_EQ(SelectedKeys(), "60 62 64 65 67 69 71 72 40 41 ");

    // A start behind the end leaves no time for a moment, and the tracks stay chosen through it.
    replies = {Accept([](QWidget& dialog) {
        Find<QListWidget>(dialog, "listWidgetTracks").setCurrentRow(1, QItemSelectionModel::ClearAndSelect);
        TypeAndLeave(dialog, "lineEditTimeTo", "1:2");
        TypeAndLeave(dialog, "lineEditTimeFrom", "1:3");
        Type(Find<QLineEdit>(dialog, "lineEditTimeTo"), "1:4");
    })};
    Run(commands::SelectRange);
    EXPECT_EQ(SelectedKeys(), "64 65 ");
}

TEST_F(MidiDialogs, PasteSpecialRepeatsInAllModesAndShowsInTheNotation)
{
    OpenAsScore(Tune());
    const std::string before = Notation();
    // The notation alone could look right while the MIDI events behind it differ, so undo is
    // checked against a listing of both.
    const std::string model = ListModel(document->GetMidi());
    ClickRow(RowOfKey(60));
    Run(commands::Copy);
    const struct
    {
        const char* mode;
        int staff;
        const char* notation;
    } cases[] = {
        {"radioButtonNew", 1, " | 4:60 4:60 4:60 4:r"},
        {"radioButtonAdd", 0, "4:60 4:62 4:64 4:65 | 4:60+67 4:60+69 4:60+71 4:72"},
        {"radioButtonReplace", 0, "4:60 4:62 4:64 4:65 | 4:60 4:60 4:60 4:72"},
        {"radioButtonMove", 0, "4:60 4:62 4:64 4:65 | 4:60 4:60 4:60 4:67 | 4:69 4:71 4:72 4:r"},
    };
    for (const auto& one : cases) {
        replies = {Accept([&](QWidget& dialog) {
            Find<QRadioButton>(dialog, one.mode).click();
            Type(Find<QLineEdit>(dialog, "lineEditRepetitions"), "3");
            Type(Find<QLineEdit>(dialog, "lineEditStartTime"), "2");
        })};
        Run(commands::PasteSpecial);
        EXPECT_EQ(Notation(one.staff), one.notation);
        EXPECT_EQ(CountSteps(), 1u);
        // Undo restores the tune for the next mode, while the copied note stays available for
        // pasting.
        Run(commands::Undo);
        EXPECT_EQ(Notation(), before);
        EXPECT_TRUE(SameListing(ListModel(document->GetMidi()), model)) << one.mode;
    }
}

TEST_F(MidiDialogs, SelectedNotesAreScaled)
{
    for (const bool asScore : {false, true}) {
        Start();
        asScore ? OpenAsScore(Tune()) : OpenMidi(Tune());
        ClickRow(RowOfKey(62));
        ClickRow(RowOfKey(72), Qt::ControlModifier);
        // The first reply accepts the dialog as it opens and must add no step. The second halves
        // both values: velocity 90 becomes 45, and 120 ticks become 60. Key 60 is not selected and
        // keeps its 90.
        replies = {Press(QDialogButtonBox::Ok), Accept([](QWidget& dialog) {
                       Type(Find<QLineEdit>(dialog, "editVelocity"), "50");
                       Type(Find<QLineEdit>(dialog, "editDuration"), "50");
                   })};
        Run(commands::VelocityAndDuration);
        Run(commands::VelocityAndDuration);
        EXPECT_EQ(CountSteps(), 1u);
        EXPECT_THAT(Printed(), IsSupersetOf({"2, 0, Note_on_c, 0, 60, 90", "2, 120, Note_on_c, 0, 62, 45",
                                             "2, 840, Note_on_c, 0, 72, 45"}));
        EXPECT_EQ(AsNote(List().GetEvent(RowOfKey(62)))->GetTiedDuration(ValueMode::Original), 60);
    }
    // This relies on the last round of the loop having opened the tune as a score. The halved
    // notes are eighths, each followed by a rest.
    EXPECT_EQ(Notation(), "4:60 8:62 8:r 4:64 4:65 | 4:67 4:69 4:71 8:72 8:r");
}

TEST_F(MidiDialogs, ATrackIsRenamedTransposedAddedAndDeleted)
{
    OpenMidi(Tune());
    // Thirteen semitones down take key 60 to 47. Name and transposition are two undo steps
    // although one dialog makes them.
    replies = {Accept([](QWidget& dialog) {
        Type(Find<QLineEdit>(dialog, "lineEditName"), "Flute");
        Find<QSpinBox>(dialog, "spinBoxTranspose").setValue(-13);
    })};
    CMidiTrackDialog(Track(1)).RunModal();
    EXPECT_EQ(CountSteps(), 2u);
    EXPECT_THAT(Printed(), IsSupersetOf({"2, 0, Title_t, \"Flute\"", "2, 0, Note_on_c, 0, 47, 90"}));

    // Both replies go to the same dialog, because typing does not close it. The new name goes to
    // the new track, and the old one remains "Flute".
    replies = {Typing("lineEditName", "Oboe"), Click("btnNew")};
    CMidiTrackDialog(Track(1)).RunModal();
    EXPECT_THAT(Printed(), IsSupersetOf({"2, 0, Title_t, \"Flute\"", "3, 0, Title_t, \"Oboe\""}));

    replies = {Click("btnNew")};
    CMidiTrackDialog(Track(1)).RunModal();
    EXPECT_EQ(Track(3).GetName(), "") << "the name in the dialog is that of the flute";
    Run(commands::Undo);

    // Deleting the flute moves the view on to the next track, the oboe. The second reply is for
    // the dialog of Track(0) below and opens another window.
    replies = {Click("btnDelete"), Click("btnEventList")};
    CMidiTrackDialog(Track(1)).RunModal();
    EXPECT_EQ(view->GetTrack()->GetName(), "Oboe");
    const int windows = CountWindows();
    CMidiTrackDialog(Track(0)).RunModal();
    EXPECT_EQ(CountWindows(), windows + 1);
}

TEST_F(MidiDialogs, ANewProgramChangeLeavesTheOneBeforeAlone)
{
    for (const bool asScore : {false, true}) {
        Start();
        asScore ? OpenAsScore(Tune()) : OpenMidi(Tune());
        app->OpenMidiView(*document, MidiViewKind::PianoRoll, nullptr, &Track(1));
        document->GetMidi().SetCursorTime(600);
        const MidiBytes first = Saved();
        // Cancelling, deleting and closing must each leave the bytes as they were and no
        // transaction step open. None of them may count as a step either, since the count after
        // the next edit is 1.
        for (const Reply& wayOut : {Press(QDialogButtonBox::Cancel), Click("deleteBtn"), Reply(&QWidget::close)}) {
            replies = {wayOut};
            Run(commands::ProgramChange);
            EXPECT_FALSE(document->GetTransaction().IsStepOpen());
            EXPECT_EQ(Saved(), first);
        }
        replies = {Accept([](QWidget& dialog) {
            Find<QWidget>(dialog, "frameP2").findChild<QComboBox*>()->setCurrentText(QStringLiteral("Violin"));
        })};
        Run(commands::ProgramChange);
        EXPECT_THAT(Printed(), IsSupersetOf({"2, 0, Program_c, 0, 5", "2, 600, Program_c, 0, 40"}));
        EXPECT_EQ(CountSteps(), 1u);
        // The dialog now finds the change at tick 600 and deletes it. That is a second step of its
        // own, and the program at tick 0 stays.
        replies = {Click("deleteBtn")};
        Run(commands::ProgramChange);
        EXPECT_EQ(Saved(), first);
        EXPECT_EQ(CountSteps(), 2u);
    }
}

TEST_F(MidiDialogs, ANewProgramReachesANoteThatBeginsATickBeforeIt)
{
    MidiComposer file;
    // The second note starts at 479, one tick before the cursor. A program change at 480 would
    // come too late for it, so the new one is expected at 479.
    file.Track().Track().At(0, {0xC0, 5}).Note(0, 470, 60).Note(479, 480, 62);
    OpenMidi(file);
    app->OpenMidiView(*document, MidiViewKind::PianoRoll, nullptr, &Track(1));
    document->GetMidi().SetCursorTime(480);
    for (const char* name : {"Violin", "Viola"}) { // The second time it is the same event.
        replies = {Accept([=](QWidget& dialog) {
            Find<QWidget>(dialog, "frameP2").findChild<QComboBox*>()->setCurrentText(QLatin1String(name));
        })};
        Run(commands::ProgramChange);
    }
    const Lines lines = Printed();
    EXPECT_THAT(lines, IsSupersetOf({"2, 0, Program_c, 0, 5", "2, 479, Program_c, 0, 41"}));
    // The event name starts at index 8 in "2, 479, Program_c", so a limit of 9 admits it but not
    // the word in a later text. A line without it yields npos, which is far larger. Two are
    // expected: the one at 0 and the one that was edited twice.
    EXPECT_EQ(std::count_if(lines.begin(), lines.end(), [](const auto& line) { return line.find("Program") < 9; }), 2);
}

TEST_F(MidiDialogs, ClicksIntoTheOverviewOpenThem)
{
    document = Open(MakeMidiFile(Tune()));
    auto& overview = dynamic_cast<CMidiOverView&>(*document->GetViews().front());
    QWidget* canvas = static_cast<QAbstractScrollArea*>(overview.GetWidget())->viewport();
    // Key 67 sounds from tick 480 to 600, so 540 is its middle and the click cannot miss it at an
    // edge.
    const int x = overview.TimeToDevice({540, 0}).x;
    const int y = overview.KeyToDeviceY(67, 1);
    QStringList titles;
    replies.assign(4, [&](QWidget& dialog) {
        titles << dialog.windowTitle();
        dialog.close();
    });
    // The corner, the strip above bar 2 and the note itself are double-clicked in turn, and then
    // the track is right-clicked near its left end. The titles are collected in that order.
    for (const QPoint point : {QPoint(5, 5), QPoint(x, 5), QPoint(x, y)})
        QTest::mouseDClick(canvas, Qt::LeftButton, {}, point);
    QTest::mouseClick(canvas, Qt::RightButton, {}, {10, y});
    EXPECT_EQ(titles.join(u'|').toStdString(), "File Settings|Measure Properties|Note On|Track Properties");
}

} // namespace

} // namespace vx

// The event list, and the dialog of one event.

#include "EventListTest.h"

#include "Framework/FormCheck.h"
#include "MIDI/Playback/PlayHints.h"
#include "UI/MidiViews/MidiPianoRoll.h"

#include <QClipboard>
#include <QScrollBar>

namespace vx {

namespace {

using testing::Contains;
using testing::Not;

// The tests drive the real window through the inherited helpers. These two methods add what is
// needed for "New", whose dialog is answered by a function put into `replies` before the click.
class EventList : public EventListTest
{
protected:
    // typeIndex counts the kinds offered for the open track, so one kind can have several numbers:
    // a program change is 4 in a MIDI track and 2 in a score.
    void Insert(int typeIndex, const char* subType = "")
    {
        // The answer has to be waiting before the click, because the dialog opens and is dealt
        // with while ClickButton is still running.
        replies = {Accept([=](QWidget& dialog) {
            Find<QComboBox>(dialog, "comboBoxEventType").setCurrentIndex(typeIndex);
            auto& subTypes = Find<QComboBox>(dialog, "comboBoxEventSubtype");
            subTypes.setCurrentText(QLatin1String(subType));
            // setCurrentText on a box that is not editable keeps the old choice when no item has
            // that text. The comparison turns a missing sub-type into a failure instead of an
            // insertion of the wrong event.
            EXPECT_EQ(subTypes.currentText(), QLatin1String(subType));
        })};
        ClickButton("btnNew");
    }

    /// Returns the kinds that "New" offers, and then the sub-types of the last of them.
    std::pair<int, int> CountOffers()
    {
        // Stays at 0 and 0 if the dialog never opens, which no caller expects.
        std::pair<int, int> counts;
        replies = {[&](QWidget& dialog) {
            auto& types = Find<QComboBox>(dialog, "comboBoxEventType");
            // The list of sub-types depends on the chosen kind, so the kind is chosen before the
            // sub-types are counted.
            types.setCurrentIndex(types.count() - 1);
            counts = {types.count(), Find<QComboBox>(dialog, "comboBoxEventSubtype").count()};
            // Closing without accepting inserts nothing, so counting leaves the file and its undo
            // steps as they were.
            dialog.close();
        }};
        ClickButton("btnNew");
        return counts;
    }
};

// Each case inserts an event at the note 62, fills in its columns one by one, compares the printed
// file, moves the event and undoes everything. The next case relies on starting from the untouched
// file.
TEST_F(EventList, EveryKindOfEventIsInsertedAndChangedByKeys)
{
    // The order is that of the box in the dialog, since the values are passed to Insert as
    // indices.
    enum Type
    {
        Note,
        Control,
        SysEx,
        Common,
        Program,
        KeyPressure,
        ChannelPressure,
        Bend,
        Meta
    };
    const struct
    {
        Type type;
        const char* subType;
        // Column and text, typed in this order, each making one undo step. Times are bar:beat:tick
        // with 120 ticks to a beat and bars and beats from 1, so "3:2:0010" is 960 + 120 + 10 =
        // 1090. Durations count from 0: "1:0:0005" is 485 ticks, which puts the end of that note
        // at 1575.
        std::vector<std::pair<int, const char*>> entries;
        // The first line must be the inserted event itself, because its fields are rewritten below
        // for the move. Others are further effects, such as the end of a note, or events that must
        // survive. Channels are printed from 0, and a bend is printed with 8192 added, so -8000
        // becomes 192.
        Lines printed;
    } cases[] = {
        {Note,
         "",
         {{param::Pitch, "D#-5"},
          {param::Channel, "3"},
          {param::Time, "3:2:0010"},
          {param::Duration, "1:0:0005"},
          {param::Data1, "33"}},
         {"2, 1090, Note_on_c, 2, 63, 33", "2, 1575, Note_off_c, 2, 63, 85"}},
        {Control,
         "@ Pan",
         {{param::Channel, "2"}, {param::Time, "2"}, {param::Data1, "7"}, {param::Data2, "9"}},
         {"2, 480, Control_c, 1, 10, 7", "2, 480, Control_c, 1, 42, 9"}},
        {Control, "@ Sostenuto", {{param::Data1, "127"}}, {"2, 120, Control_c, 0, 66, 127"}},
        {SysEx, "", {{param::Time, "1:3"}, {param::Data1, "7E 01 F7"}}, {"2, 240, System_exclusive, 3, 126, 1, 247"}},
        {Common, "", {{param::Data1, "01"}}, {"2, 120, System_exclusive_packet, 2, 247, 1"}},
        {Program,
         "",
         {{param::Time, "1:4"}, {param::Data1, "Violin"}, {param::Channel, "4"}},
         {"2, 360, Program_c, 3, 40", "2, 0, Program_c, 0, 5"}},
        {KeyPressure,
         "",
         {{param::Channel, "2"}, {param::Pitch, "C#-5"}, {param::Data1, "8"}},
         {"2, 120, Poly_aftertouch_c, 1, 61, 8"}},
        {ChannelPressure, "", {{param::Time, "1:1:7"}, {param::Data1, "99"}}, {"2, 7, Channel_aftertouch_c, 0, 99"}},
        {Bend, "", {{param::Data1, "-8000"}}, {"2, 120, Pitch_bend_c, 0, 192"}},
        {Meta, "# Number", {{param::Data1, "300"}}, {"2, 120, Sequence_number, 300"}},
        {Meta, "# Text", {{param::Time, "2:2"}, {param::Data1, "a, b c"}}, {"2, 600, Text_t, \"a, b c\""}},
        {Meta, "# Copyright", {{param::Data1, "ours"}}, {"2, 120, Copyright_t, \"ours\""}},
        {Meta, "# Name", {{param::Data1, "Tune"}}, {"2, 120, Title_t, \"Tune\""}},
        {Meta, "# Instrument", {{param::Data1, "Harp"}}, {"2, 120, Instrument_name_t, \"Harp\""}},
        {Meta, "# Lyric", {{param::Data1, "la "}}, {"2, 120, Lyric_t, \"la \""}},
        {Meta, "# Marker", {{param::Data1, "A"}}, {"2, 120, Marker_t, \"A\""}},
        {Meta, "# Cue Point", {{param::Data1, "B"}}, {"2, 120, Cue_point_t, \"B\""}},
        {Meta, "# Program", {{param::Data1, "C"}}, {"2, 120, Unknown_meta_event, 8, 1, 67"}},
        {Meta, "# Device", {{param::Data1, "D"}}, {"2, 120, Unknown_meta_event, 9, 1, 68"}},
        {Meta, "# Channel Prefix", {{param::Data1, "4"}}, {"2, 120, Channel_prefix, 4"}},
        {Meta, "# Port Prefix", {{param::Data1, "2"}}, {"2, 120, MIDI_port, 2"}},
        {Meta,
         "# SMPTE Offset",
         {{param::Data1, "1"}, {param::Data2, "2"}, {param::Data3, "3"}, {param::Data4, "4"}, {param::Data5, "5"}},
         {"2, 120, SMPTE_offset, 1, 2, 3, 4, 5"}},
        {Meta,
         "# Key Signature",
         {{param::Data1, "2 b"}, {param::Data2, "minor"}},
         {"2, 120, Key_signature, -2, \"minor\""}},
        {Meta, "# Sequencer Specific", {{param::Data1, "00 FF"}}, {"2, 120, Sequencer_specific, 2, 0, 255"}},
    };
    OpenMidi(Tune());
    const MidiBytes first = Saved();
    for (const auto& one : cases) {
        SCOPED_TRACE(one.printed.front());
        // The new event takes its time from the current row. The note 62 is at tick 120, which is
        // why cases that type no time expect 120.
        ClickRow(RowOfKey(62));
        Insert(one.type, one.subType);
        // The insertion is one step, however much was chosen in the dialog.
        size_t steps = 1;
        ASSERT_EQ(CountSteps(), steps);
        for (const auto& [column, text] : one.entries) {
            ASSERT_NO_FATAL_FAILURE(Enter(column, text));
            EXPECT_EQ(CountSteps(), ++steps) << text;
        }
        // The printed file also has the lines of the tune, so only the presence of the expected
        // ones is asked for.
        EXPECT_THAT(Printed(), testing::IsSupersetOf(one.printed));

        // The columns that all kinds share.
        QStringList fields = QString::fromStdString(one.printed.front()).split(QStringLiteral(", "));
        // Bar 2, beat 4, tick 1 is 480 + 360 + 1 = 841. Splitting the line at the commas also cuts
        // the text "a, b c", but joining it with the same separator puts it together again, and
        // the fields changed here come before any text.
        ASSERT_NO_FATAL_FAILURE(Enter(param::Time, "2:4:0001"));
        fields[1] = QStringLiteral("841");
        // Only the records of channel events end in "_c", and in these the fourth field is the
        // channel. The others have data there, which must not be overwritten.
        if (fields[2].endsWith(QLatin1String("_c"))) {
            ASSERT_NO_FATAL_FAILURE(Enter(param::Channel, "7"));
            fields[3] = QStringLiteral("6");
            ++steps;
        }
        // The added 1 is the change of time; a change of channel has already been counted.
        EXPECT_EQ(CountSteps(), steps + 1);
        EXPECT_THAT(Printed(), Contains(fields.join(QStringLiteral(", ")).toStdString()));
        while (CountSteps() > 0)
            Run(commands::Undo);
        // Compares the saved bytes, so an event left behind or put back in another order is
        // noticed. It is fatal, as later cases would start from a spoilt file.
        ASSERT_EQ(Saved(), first);
    }
}

// In this track the only kind on offer is the meta event, so index 0 means something else here
// than it does for a track of notes.
TEST_F(EventList, TheFirstTrackTakesTemposAndMetres)
{
    OpenMidi(Tune().Track().Note(900, 10, 40), 0);
    const MidiBytes first = Saved();
    EXPECT_EQ(CountOffers(), std::pair(1, 17));
    ClickRow(0);
    Insert(0, "# Tempo");
    Enter(param::Time, "2");
    Enter(param::Data1, "60");
    // No time is typed for the metre: it takes that of the tempo, which has just been moved to bar
    // 2, at tick 480.
    Insert(0, "# Time Signature");
    for (const auto& [column, text] :
         {std::pair(param::Data1, "6"), {param::Data2, "8"}, {param::Data3, "36"}, {param::Data4, "4"}})
        Enter(column, text);
    // A tempo is stored as microseconds per beat, so 60 becomes 1000000. The lower figure of a
    // metre is stored as a power of two, so 8 becomes 3.
    EXPECT_THAT(Printed(), testing::IsSupersetOf({"1, 0, Tempo, 500000", "1, 480, Tempo, 1000000",
                                                  "1, 480, Time_signature, 6, 3, 36, 4"}));
    // Two insertions, two values of the tempo and four of the metre.
    ASSERT_EQ(CountSteps(), 8u);
    while (CountSteps() > 0)
        Run(commands::Undo);
    EXPECT_EQ(Saved(), first);
}

// Unedited, the first six bars have 3, 3, 2, 2, 5 and 5 beats. Without the 2/4 at tick 720, bars
// of 360 ticks follow each other from 0, the fourth starts at 1080, and the 5/4 set at 1200 shows
// from the fifth bar on: "333355".
TEST_F(EventList, TheBarsFollowAMovedOrDeletedTimeSignatureAsInTheSavedFile)
{
    const struct
    {
        int bar;            ///< of the time signature, from 0
        const char* target; ///< null deletes it
        const char* beats;  ///< of the first six bars
    } cases[] = {
        {2, nullptr, "333355"}, {0, nullptr, "442255"}, {2, "4", "333255"},
        {2, "2:2", "322255"},   {2, "6", "333352"},     {4, "1", "552222"},
    };
    // Writes one digit for each bar, so it suits only numerators below 10, and the file must have
    // at least six bars.
    const auto listBeats = [](const CMidi& midi) {
        std::string beats;
        for (int bar = 0; bar < 6; ++bar)
            beats += std::to_string(midi.GetPart(0)->GetSystem(bar)->GetMetre().numerator);
        return beats;
    };
    MidiComposer file;
    file.Track().Metre(0, 3, 2).Metre(720, 2, 2).Metre(1200, 5, 2).Tempo(1000, 400000).Track();
    // The late note keeps the file long enough for listBeats: even if all bars were 5/4, the sixth
    // would begin at tick 3000, before this note.
    OpenMidi(file.Note(700, 600, 60).Note(3500, 100, 62), 0);
    const MidiBytes first = Saved();
    for (const auto& one : cases) {
        SCOPED_TRACE(one.beats);
        // The row is looked up through the bar that holds the signature, as other events, such as
        // the tempo, have rows in the same list.
        ClickRow(List().FindEventRow(document->GetMidi().GetPart(0)->GetSystem(one.bar)->GetTimeSignatureEvent()));
        one.target != nullptr ? Enter(param::Time, one.target) : ClickButton("btnDelete");
        EXPECT_EQ(listBeats(document->GetMidi()), one.beats);
        ASSERT_NO_FATAL_FAILURE(CheckInvariants(document->GetMidi()));
        // Only the bars may change. Tempo and notes keep their ticks, whichever bar these now fall
        // into.
        EXPECT_THAT(Printed(), testing::IsSupersetOf({"1, 1000, Tempo, 400000", "2, 700, Note_on_c, 0, 60, 90"}));

        ASSERT_TRUE(document->SaveInFormat(PathOf("other.mid"), SaveFormat::MidiFormat1, true));
        // Bars built afresh from the saved file must match those adjusted during the edit. The
        // reopened file is not assigned to `document`, which still means the edited one.
        EXPECT_EQ(listBeats(Open(PathOf("other.mid"))->GetMidi()), one.beats);
        // Closes the reopened file, after which the commands have to reach the edited one again.
        Run(commands::Close);
        ComeBack();
        // The event and the bars that follow from it are changed in a single step, and saving has
        // not cleared the history.
        ASSERT_EQ(CountSteps(), 1u);
        Run(commands::Undo);
        ASSERT_EQ(Saved(), first);
    }
}

TEST_F(EventList, CuttingAndPastingEverythingKeepsTheMetres)
{
    OpenMidi(MidiComposer().Track().Metre(0, 3, 2).Tempo(0, 400000).Metre(720, 2, 2).Track().Note(0, 900, 60), 0);
    Run(commands::SelectAll);
    Run(commands::Cut);
    // Looked at before the paste, so that the tempo found afterwards can only have come from the
    // clipboard.
    EXPECT_THAT(Printed(), Not(Contains("1, 0, Tempo, 400000")));
    ClickRow(0);
    Run(commands::Paste);
    EXPECT_THAT(Printed(), testing::IsSupersetOf({"1, 0, Tempo, 400000", "1, 0, Time_signature, 3, 2, 24, 8",
                                                  "1, 720, Time_signature, 2, 2, 24, 8"}));
}

// The offer differs between a track of a score, the track before it, and a file whose only track
// holds notes and meta events alike. That last one gets all nine kinds although it is track 0.
TEST_F(EventList, WhatIsOfferedDependsOnTheTrack)
{
    OpenAsScore(Tune());
    EXPECT_EQ(CountOffers(), std::pair(7, 17));
    Run(commands::PreviousPage);
    EXPECT_EQ(CountOffers(), std::pair(1, 2));

    document = Open(MakeFile("single.mid", [] {
        const MidiBytes bytes = MidiComposer(0).Track().Note(0, 100, 60).Finish();
        // QByteArray copies the data here, so the result stays valid when `bytes` goes at the end
        // of the function.
        return QByteArray(reinterpret_cast<const char*>(bytes.data()), int(bytes.size()));
    }()));
    OpenList(0);
    EXPECT_EQ(CountOffers(), std::pair(9, 17));
}

TEST_F(EventList, WhatIsTypedGoesIntoTheValueThatWasClicked)
{
    OpenAsScore(MidiComposer().Track().Track().Note(0, 120, 60).Note(480, 480, 72));
    ClickRow(RowOfKey(60));
    // The editors exist only for the current row, so the column's position is taken from the
    // editor of one note and used with the height of the row of another.
    const int x = EditorOf(param::Data1)->geometry().left() + 5;
    QTest::mouseClick(List().GetListWidget()->viewport(), Qt::LeftButton, {}, {x, PlaceOf(RowOfKey(72)).y()});
    // Lets pending events run, so that the editors have moved to the clicked row before the focus
    // is examined.
    Settle();
    ASSERT_EQ(QApplication::focusWidget(), EditorOf(param::Data1));
    // Qt sends a ShortcutOverride before it looks for a shortcut, and a widget that accepts it
    // gets the key as plain input. The list must leave Alt+F alone, or the menu could not be
    // opened while a value is edited.
    QKeyEvent opensMenu(QEvent::ShortcutOverride, Qt::Key_F, Qt::AltModifier, QStringLiteral("f"));
    // A new event counts as accepted, so it is reset here; otherwise the check below would fail
    // without any handler having touched it.
    opensMenu.ignore();
    QCoreApplication::sendEvent(List().GetListWidget(), &opensMenu);
    EXPECT_FALSE(opensMenu.isAccepted());
    QTest::keyClicks(QApplication::focusWidget(), QStringLiteral("50"));
    Key(Qt::Key_Return);
    EXPECT_THAT(Printed(), Contains("2, 480, Note_on_c, 0, 72, 50"));
}

TEST_F(EventList, AKeyIsChosenByItsNameOrInSteps)
{
    OpenAsScore(MidiComposer().Track().Track().Note(0, 120, 67).Note(120, 120, 68).Note(240, 120, 67));
    // Types a name into the pitch box, presses the given keys, confirms with Return and gives back
    // the resulting notation.
    const auto pass = [&](const char* name, std::initializer_list<Qt::Key> steps) {
        EditorOf(param::Pitch)->setFocus();
        QTest::keyClicks(EditorOf(param::Pitch), QLatin1String(name));
        for (const Qt::Key step : steps)
            Key(step);
        Key(Qt::Key_Return);
        return Notation();
    };
    ClickRow(RowOfKey(68));
    EXPECT_EQ(pass("G-5", {}), "4:67 4:67 4:67 4:r");
    const CMeasure& bar = *document->GetScore().GetParts().front()->GetSystemManager().GetSystem(0)->GetMeasure(0);
    // The changed note was the only one off the scale of G, 68 between two 67s. Once it is 67 too,
    // no note of the bar may keep an accidental, neither the changed one nor the one after it.
    for (const CVerticalEventChunk* event : bar.CollectVerticalEvents())
        for (const CNoteBaseChunk* note : event->CollectNotes())
            EXPECT_EQ(note->GetParam(CNoteBaseChunk::AccidentalParam), 0) << "nothing is left to take back";
    EXPECT_EQ(CountSteps(), 1u);
    // Three steps up and three down end on the pitch they began with, so Return has nothing to
    // record and the count stays at 1.
    pass("", {Qt::Key_Up, Qt::Key_Up, Qt::Key_Up, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down});
    EXPECT_EQ(CountSteps(), 1u);
}

TEST_F(EventList, ItsButtonsArePressedByKeys)
{
    OpenMidi(Tune());
    EXPECT_TRUE(List().GetListWidget()->hasFocus());
    auto& notes = Find<QCheckBox>(*view->GetWidget(), "checkBoxNotesOn");
    ClickButton("checkBoxNotesOn");
    EXPECT_FALSE(notes.hasFocus()) << "the space bar still plays";
    // Focus that comes from the Tab key is kept by the box, unlike that from a click. From then on
    // Space and Return belong to the box and must not start playback.
    notes.setFocus(Qt::TabFocusReason);
    for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Return, Qt::Key_Space}) {
        const bool before = notes.isChecked();
        Key(key);
        EXPECT_NE(notes.isChecked(), before);
        EXPECT_FALSE(document->GetMidi().IsPlaying());
    }
}

// The same change is made in the list, in the dialog and with the mouse. The listing after the
// first way is the yardstick for the other two, and undoing in between brings back the starting
// point.
TEST_F(EventList, ANoteOfAScoreChangesAlikeInListDialogAndPianoRoll)
{
    OpenAsScore(MidiComposer().Track().Track().Note(0, 120, 60).Note(480, 480, 72));
    const std::string before = Notation();
    const std::string modelBefore = ListModel(document->GetMidi());
    ClickRow(RowOfKey(60));
    Enter(param::Pitch, "E-5");
    Enter(param::Data1, "50");
    Enter(param::Time, "1:3");
    Enter(param::Duration, "0:2");
    EXPECT_EQ(Notation(), "2:r 2:64 | 1:72");
    EXPECT_THAT(Printed(), Contains("2, 240, Note_on_c, 0, 64, 50"));
    const std::string modelAfter = ListModel(document->GetMidi());
    // One step for each value typed in the list; the dialog below makes the same four changes in
    // one.
    ASSERT_EQ(CountSteps(), 4u);
    while (CountSteps() > 0)
        Run(commands::Undo);
    ASSERT_EQ(Notation(), before);

    replies = {Accept([](QWidget& dialog) {
        EXPECT_EQ(dialog.windowTitle().toStdString(), "Note On");
        EXPECT_FALSE(Find<QWidget>(dialog, "deleteBtn").isVisible());
        Find<QWidget>(dialog, "framePitch").findChild<QComboBox*>()->setCurrentText(QStringLiteral("E-5"));
        for (const auto& [frame, text] : {std::pair("frameP2", "50"), {"frameTime", "1:3"}, {"frameDuration", "0:2"}})
            Type(*Find<QWidget>(dialog, frame).findChild<QLineEdit*>(), text);
    })};
    DoubleClickRow(RowOfKey(60));
    EXPECT_EQ(Notation(), "2:r 2:64 | 1:72");
    EXPECT_TRUE(SameListing(ListModel(document->GetMidi()), modelAfter));
    ASSERT_EQ(CountSteps(), 1u);
    Run(commands::Undo);
    EXPECT_EQ(Notation(), before);
    EXPECT_TRUE(SameListing(ListModel(document->GetMidi()), modelBefore));

    auto& roll =
        dynamic_cast<CMidiPianoRoll&>(*app->OpenMidiView(*document, MidiViewKind::PianoRoll, nullptr, &Track(1)));
    ComeBack();
    // The drags below aim at points of the viewport, so it is made large enough to hold them.
    roll.FindParentFrame()->GetWidget()->showMaximized();
    Settle();
    roll.SetScales({0.5, 0.125});
    // Brings the upper edge of key 65 to 40 pixels below the top, which puts the keys 64 and 60 in
    // sight beneath it.
    roll.ScrollToPosition({0, roll.GetDeviceScrollPosition().y + roll.TimeToDevice({0, 62 * 256}).y - 40});
    // Keys run downwards from 127, each 256 units high, and the added 128 hits the middle of one.
    const auto on = [&](int tick, int key) { return roll.TimeToDevice({tick, (127 - key) * 256 + 128}).ToQPoint(); };
    const auto drag = [&](QPoint from, QPoint to) {
        QWidget* canvas = static_cast<QAbstractScrollArea*>(roll.GetWidget())->viewport();
        QTest::mousePress(canvas, Qt::LeftButton, {}, from);
        // The move is built by hand so that it carries the pressed left button, by which a drag is
        // told from mere hovering.
        QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(canvas, &move);
        QTest::mouseRelease(canvas, Qt::LeftButton, {}, to);
    };
    // At this scale a key is 0.125 * 256 = 32 pixels high. A velocity of 90 fills about 23 of
    // them, so the edge is 11 above the middle. Pulling it down by 5 shrinks the note by 10 on
    // both sides together, about 40 of 127, which gives the wanted 50.
    const QPoint topEdge = on(60, 60) - QPoint(0, 11); // a note is as high as it is loud
    drag(topEdge, topEdge + QPoint(0, 5));
    // Moves the note by 240 ticks and four keys up, to beat 3 and E.
    drag(on(60, 60), on(300, 64));
    // The note now lasts from 240 to 360, so its end is gripped at 358 and pulled by 120 ticks to
    // double the length. The three drags depend on this order, each aiming at where the last one
    // left the note.
    drag(on(358, 64), on(478, 64));
    EXPECT_EQ(Notation(), "2:r 2:64 | 1:72");
    EXPECT_TRUE(SameListing(ListModel(document->GetMidi()), modelAfter));
}

TEST_F(EventList, WhatIsInsertedIntoAScoreIsSavedWithIt)
{
    OpenAsScore(Tune());
    ClickRow(RowOfKey(64));
    // The note joins the one at the clicked row as a chord, which shows as 64+67 in the notation.
    Insert(0);
    Enter(param::Pitch, "G-5");
    Insert(1, "@ Pan");
    Enter(param::Data1, "11");
    Insert(2);
    Enter(param::Data1, "Violin");
    EXPECT_EQ(Notation(), "4:60 4:62 4:64+67 4:65 | 4:67 4:69 4:71 4:72");
    ASSERT_TRUE(document->SaveInFormat(PathOf("kept.enf"), SaveFormat::Enf, true));
    // Printed() is to describe the file read back from disk, so `document` is replaced first.
    document = Open(PathOf("kept.enf"));
    EXPECT_THAT(Printed(), testing::IsSupersetOf({"2, 240, Control_c, 0, 10, 11", "2, 240, Program_c, 0, 40"}));
}

TEST_F(EventList, ANoteAndItsEndAreSelectedTogetherAndStillEdited)
{
    MidiComposer file;
    file.Track().Track();
    // Each note lasts 150 ticks but the next starts after 100, so a note's end is not in the row
    // below its start.
    for (int note = 0; note < 60; ++note)
        file.Note(note * 100, 150, 30 + note);
    OpenMidi(file);
    ClickButton("checkBoxNotesOff");
    for (int round = 0; round < 10; ++round) {
        // 47 and 120 have no common factor, so the ten rows differ and lie far apart (0, 47, 94,
        // 21 and so on), which makes the list scroll between clicks.
        const int row = round * 47 % 120;
        ClickRow(row);
        ASSERT_EQ(List().SelectedCount(), 2) << row;
        ASSERT_NE(EditorOf(param::Time), nullptr) << row;
        EXPECT_NEAR(EditorOf(param::Time)->y(), List().GetItemRect(row).top, 2) << row;
        const CMidiTrackEvent* event = List().GetCurrentEvent();
        ASSERT_EQ(event, List().GetEvent(row));
        if (event->GetKind() == status::NoteOn) {
            Enter(param::Time, "7:2");
            // The move to bar 7, beat 2 (6 * 480 + 120 = 3000) sorts the event into another row.
            // The current event must still be the same object, selected with its partner.
            EXPECT_EQ(List().GetCurrentEvent(), event);
            EXPECT_EQ(event->GetAbsoluteTime(), 3000);
            EXPECT_EQ(List().SelectedCount(), 2);
        }
    }
    ClickRow(RowOfKey(31));
    ClickRow(RowOfKey(32), Qt::ControlModifier);
    EXPECT_EQ(List().SelectedCount(), 4);
    // With two notes selected there is no single event to edit, so the editors are gone.
    EXPECT_EQ(EditorOf(param::Time), nullptr);
    ClickRow(RowOfKey(31), Qt::ControlModifier);
    EXPECT_EQ(List().SelectedCount(), 2);
}

TEST_F(EventList, TypedValuesCountUnlessTheyAreCancelled)
{
    OpenMidi(Tune());
    // Leaves the text unconfirmed, so that each caller decides what ends the entry.
    const auto typeVelocity = [&](const char* text) {
        ClickRow(RowOfKey(60));
        EditorOf(param::Data1)->setFocus();
        Type(*EditorOf(param::Data1), text);
    };
    const auto velocity = [&] { return AsNote(List().GetEvent(RowOfKey(60)))->GetVelocity(); };
    typeVelocity("11");
    ClickButton("btnCancel");
    typeVelocity("12");
    Key(Qt::Key_Escape);
    EXPECT_EQ(velocity(), 90);
    EXPECT_EQ(EditorOf(param::Data1), nullptr);

    typeVelocity("13");
    ClickButton("btnApply");
    EXPECT_EQ(velocity(), 13);
    // Clicking another row confirms the text for the old event and still makes the clicked one
    // current.
    typeVelocity("14");
    ClickRow(RowOfKey(64));
    EXPECT_EQ(velocity(), 14);
    EXPECT_EQ(List().GetCurrentEvent(), List().GetEvent(RowOfKey(64)));
    typeVelocity("15");
    Key(Qt::Key_Tab);
    EXPECT_EQ(velocity(), 15);
    Run(commands::Undo);
    EXPECT_EQ(velocity(), 14);
    // Only 13 and 14 remain: the cancelled texts made no steps, and 15 has been undone.
    EXPECT_EQ(CountSteps(), 2u);
}

TEST_F(EventList, TwoListsShareSelectionEditsAndTheLossOfTheirTrack)
{
    OpenMidi(Tune().Track().Note(0, 50, 40, 1));
    // A reference keeps naming the first list, while `view` and List() mean the second one once it
    // is opened.
    CMidiEventList& other = *view;
    OpenList(1);
    ClickRow(RowOfKey(64));
    ClickRow(RowOfKey(65), Qt::ShiftModifier);
    EXPECT_EQ(other.GetListBox().GetSelectedIndices(), std::vector({RowOfKey(64), RowOfKey(65)}));

    Run(commands::Copy);
    EXPECT_EQ(QApplication::clipboard()->text().toStdString(), "Type\tVoice\tTime\tDuration\tPitch\tVelocity\n"
                                                               "Note On\t1\t1:3:0000\t0:1:0000\tE-5\t90\t\t\t\t\n"
                                                               "Note On\t1\t1:4:0000\t0:1:0000\tF-5\t90\t\t\t\t\n");
    const int rows = List().ItemCount();
    ClickButton("btnDelete");
    EXPECT_EQ(other.GetListBox().ItemCount(), rows - 2);
    ClickRow(RowOfKey(72));
    Run(commands::Paste);
    // Pasting keeps the distances: the notes from 240 and 360 are put at 840, the time of the
    // clicked row, and at 960.
    EXPECT_THAT(Printed(), Contains("2, 960, Note_on_c, 0, 65, 90"));
    ClickButton("checkBoxNotesOn");
    EXPECT_EQ(List().ItemCount(), 2);
    // The filter belongs to one list, so the other still shows its rows: two deleted and two
    // pasted.
    EXPECT_EQ(other.GetListBox().ItemCount(), rows);

    const int windows = CountWindows();
    Run(commands::DeleteTrack);
    EXPECT_EQ(CountWindows(), windows - 1);
    // The window that was open on the deleted track's last command goes, while the other list
    // moves to the track that now has index 1.
    EXPECT_EQ(other.GetTrack(), &Track(1));
    EXPECT_EQ(other.GetListBox().ItemCount(), 2);
}

TEST_F(EventList, ItFollowsPlaybackOnlyWhenAskedTo)
{
    MidiComposer file;
    file.Track().Track();
    for (int note = 0; note < 200; ++note)
        file.Note(note * 100, 50, 60);
    OpenMidi(file);
    CPlayTimeHint hint(document->GetMidi());
    // Tick 15000 is where note 150 starts, as the notes are 100 ticks apart. The same hint is sent
    // twice, so only the check box can account for the scrolling.
    hint.partPositions = {15000};
    document->UpdateMidiViews({MidiHint::PlayTime, nullptr, nullptr, &hint});
    EXPECT_EQ(List().GetTopRow(), 0);
    ClickButton("checkBoxScroll");
    document->UpdateMidiViews({MidiHint::PlayTime, nullptr, nullptr, &hint});
    EXPECT_TRUE(List().GetListWidget()->viewport()->rect().contains(20, List().GetItemRect(150).top));
}

TEST_F(EventList, NoCaptionIsCut)
{
    for (const auto& [language, caption] : {std::pair(UiLanguage::English, "New"), {UiLanguage::German, "Neu"}}) {
        LanguageManager::SetUiLanguage(language);
        // The language is set before the program starts anew, so that the widgets are made with
        // the captions being measured.
        Start();
        app->GetFrame()->GetWidget()->resize(1100, 700);
        OpenMidi(Tune());
        EXPECT_EQ(Find<QAbstractButton>(*view->GetWidget(), "btnNew").text().toStdString(), caption);
        for (const QWidget* widget : view->GetWidget()->findChildren<QWidget*>())
            EXPECT_FALSE(IsCut(*widget)) << widget->objectName().toStdString();
    }
}

TEST_F(EventList, PlayedValuesCannotBeEdited)
{
    OpenAsScore(Tune());
    ClickRow(RowOfKey(62));
    ASSERT_NE(EditorOf(param::Time), nullptr);
    Run(commands::ShowActualPlayback);
    EXPECT_EQ(EditorOf(param::Time), nullptr);
    // No reply is waiting for a dialog here: neither the double click nor the buttons may change
    // anything while played values are shown.
    DoubleClickRow(RowOfKey(64));
    ClickButton("btnDelete");
    ClickButton("btnNew");
    EXPECT_EQ(CountSteps(), 0u);
}

TEST_F(EventList, TheDialogDeletesAProgramChangeAndKeepsBadTextsOut)
{
    OpenMidi(Tune());
    // One double click uses up both replies: "0:" is no valid time, so accepting does not end the
    // dialog, and the second reply then deletes the event. The single undo step shows that the bad
    // text changed nothing.
    replies = {Accept([](QWidget& dialog) { Type(*Find<QWidget>(dialog, "frameTime").findChild<QLineEdit*>(), "0:"); }),
               Click("deleteBtn")};
    DoubleClickRow(0);
    EXPECT_TRUE(replies.empty());
    EXPECT_EQ(CountSteps(), 1u);
    EXPECT_THAT(Printed(), Not(Contains("2, 0, Program_c, 0, 5")));
}

TEST_F(EventList, ItMovesOnWhenItsPartGoes)
{
    OpenAsScore(Tune());
    CScore& score = document->GetScore();
    score.InsertPartWithUndo(document->GetTransaction(), 1);
    view->SetTrack(document->GetMidi().GetPart(1)->GetTrack(1));
    // Takes away the part whose track the list is showing, so the list has to move to a track that
    // still exists.
    Run(commands::Undo);
    EXPECT_EQ(view->GetTrack(), &Track(1));
    EXPECT_GT(RowOfKey(72), RowOfKey(60));
}

// RANDOM_RUNS=50 is the long run.
TEST_F(EventList, WhatARandomUserDoesCanBeUndone)
{
    // An unset variable reads as 0, which gives two runs: an even one on a MIDI file and an odd
    // one on a score.
    for (int run = 0; run < std::max(qEnvironmentVariableIntValue("RANDOM_RUNS"), 2); ++run) {
        SCOPED_TRACE(run);
        Start();
        // The added note lasts from tick 400 to 1100, across the bar lines at 480 and 960 and over
        // other notes.
        const MidiComposer file = Tune().Note(400, 700, 50).At(130, {0xB0, 7, 90}).Text(0, meta::Lyric, "la ");
        run % 2 == 0 ? OpenMidi(file) : OpenAsScore(file);
        OpenList(1);
        const std::string first = ListModel(document->GetMidi());
        // The run's number is the seed, so a failing run can be repeated exactly.
        std::mt19937 random(run);
        // A count of 0 is raised to 1, which avoids a division by zero when a list or box is
        // empty; the result is then 0.
        const auto below = [&](int count) { return int(random() % uint32_t(std::max(count, 1))); };
        const auto chooseAny = [&](QComboBox& box) { box.setCurrentIndex(below(box.count())); };
        const std::function<void()> actions[] = {
            [&] { ClickRow(below(List().ItemCount())); },
            [&] { ClickRow(below(List().ItemCount()), below(2) == 0 ? Qt::ShiftModifier : Qt::ControlModifier); },
            [&] {
                ClickButton(std::array{"checkBoxNotesOff", "btnDelete", "btnApply", "btnLeft", "btnRight"}[below(5)]);
            },
            [&] {
                using namespace commands;
                const CommandId any[] = {Undo, Redo, Copy, Cut, Paste, SnapEighth};
                Run(any[below(int(std::size(any)))]);
            },
            [&] {
                replies = {Accept([&](QWidget& dialog) {
                    for (QComboBox* box : dialog.findChildren<QComboBox*>())
                        chooseAny(*box);
                })};
                ClickButton("btnNew");
            },
        };
        for (int step = 0; step < 40; ++step) {
            actions[below(int(std::size(actions)))]();
            // After each action about a third of the open editors get a random value. Texts are
            // left unconfirmed, so the next action meets an entry in progress, often one such as
            // "0:0:0" that is no valid time.
            for (int column = 0; column < MidiEventEditors::Count; ++column) {
                if (auto* box = qobject_cast<QComboBox*>(EditorOf(column)); box != nullptr && below(3) == 0)
                    chooseAny(*box);
                else if (auto* edit = qobject_cast<QLineEdit*>(EditorOf(column)); edit != nullptr && below(3) == 0)
                    edit->setText(QStringLiteral("%1:%2:%3").arg(below(4)).arg(below(5)).arg(below(4) * 30));
            }
            ASSERT_FALSE(document->GetTransaction().IsStepOpen());
            ASSERT_NO_FATAL_FAILURE(CheckInvariants(document->GetMidi())) << step;
        }
        // Drops a text still being typed, which could otherwise become a new step while the others
        // are being undone.
        ClickButton("btnCancel");
        while (CountSteps() > 0)
            Run(commands::Undo);
        EXPECT_EQ(document->GetHistory().GetFailureCount(), 0u);
        ASSERT_TRUE(SameListing(ListModel(document->GetMidi()), first));
    }
}

} // namespace

} // namespace vx

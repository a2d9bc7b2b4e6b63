/*
 * Plays mouse gestures on the piano roll, its lane and the overview, and checks what each leaves
 * in the MIDI data, the notation and the undo history. Tests list gestures in tables;
 * MakeAsOneStep performs one and demands a single named undo step. For a plain MIDI file the
 * effect is read by comparing listings of the saved file before and after, for a score from the
 * notation and from a copy saved and reopened. In the first test the gestures build on one
 * another, while in the score test each is undone before the next.
 */
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Layout/Fingerings.h"
#include "UI/MidiViewsTest.h"

namespace vx {

class MidiGestures : public MidiViewsTest
{
protected:
    // A row of a test table. What result means depends on the test: a Difference of two file
    // listings in one, the notation of the whole score in another. MakeAsOneStep itself reads just
    // make and step.
    struct Gesture
    {
        const char* name;
        std::function<void()> make;
        TextId step;
        const char* result;
    };

    // These are places in the lane's list of items, not controller numbers: strokes in VolumeLane
    // end up in the file as controller 7. Item 0 holds the velocities.
    static constexpr int TempoLane = 1;
    static constexpr int VolumeLane = 8;

    // Ticks and values are turned into points only after the lane has been chosen. With more moves
    // the same straight line is drawn in smaller pieces.
    void Stroke(int item, int fromTick, int fromValue, int toTick, int toValue, int moves)
    {
        ChooseLane(item);
        DragMouse(InLane(fromTick, fromValue), InLane(toTick, toValue), Qt::LeftButton, moves);
    }

    // Counts the undo steps around the gesture, so a gesture that leaves two steps fails just like
    // one that leaves none. The ASSERT ends only this helper; a caller that must not go on after
    // it has to wrap the call in ASSERT_NO_FATAL_FAILURE.
    void MakeAsOneStep(const Gesture& gesture)
    {
        const size_t steps = History().UndoCount();
        gesture.make();
        EXPECT_FALSE(Edit().IsStepOpen());
        ASSERT_EQ(History().UndoCount(), steps + 1);
        EXPECT_EQ(History().GetNames(false).front(), gesture.step);
        CheckInvariants(Midi());
    }

    /// The lines that have gone, with "-", and those that have come, with "+".
    static std::string Difference(QStringList before, const QStringList& after)
    {
        QStringList added;
        // One equal line is struck out for each line of the new listing, so duplicates count. From
        // A, A, B to A, C the result is "-A; -B; +C". The old list is taken by value because it is
        // used up here.
        for (const QString& line : after)
            if (!before.removeOne(line))
                added.append(QString(line).prepend(u'+'));
        for (QString& line : before)
            line.prepend(u'-');
        return (before + added).join(QLatin1String("; ")).toStdString();
    }

    // Counts stems rather than notes, and looks at the first measure of each bar only.
    int CountStaccatos() const
    {
        int count = 0;
        for (const auto& bar : Bars().GetSystems())
            for (const CVerticalEventChunk* event : bar->GetMeasure(0)->CollectVerticalEvents())
                for (const CStemChunk* stem : event->CollectStems())
                    count += stem->GetArticulations().staccato != 0;
        return count;
    }

    // Shows whether an edit survives saving. The listing has to be taken before the second
    // document closes, and the roll's window has to come to the front again, or the gestures that
    // follow would meet another active window.
    std::string ListReopenedScore()
    {
        CVexmora4Doc* edited = ActiveDocument();
        EXPECT_TRUE(edited->SaveInFormat(PathOf("again.enf"), SaveFormat::Enf, true));
        CVexmora4Doc* again = Open(PathOf("again.enf"));
        const std::string listing = ListModel(again->GetMidi());
        again->OnCloseDocument();
        roll->FindParentFrame()->ShowAndActivate(show::Maximized);
        Settle();
        return listing;
    }
};

// Each gesture starts from what the ones before it have left, so rows can't be reordered freely:
// the velocity stroke expects its first note at 180, where the first row has put it.
TEST_F(MidiGestures, EachChangesJustItsEventsInTheSavedFile)
{
    OpenMidi(Tune());
    OpenRoll();
    // Times land on a grid of 60 ticks: 242 dragged to 170 brings the start from 240 to 180. The
    // velocity stroke rises from 20 at tick 160 to 44 at 400, a tenth per tick, which gives 22 at
    // 180 and 40 at 360. Velocity 0 becomes 1, since a Note On with 0 means Note Off in MIDI. A
    // tempo stroke takes its value from where it begins and its time from its left end; 200000
    // microseconds per quarter are 300 beats a minute.
    const Gesture gestures[] = {
        {"start", [&] { DragMouse(OnKey(242, 64), OnKey(170, 64)); }, undo::ChangeNoteStartTime,
         "-2 240 Note_on_c 2 64 90; +2 180 Note_on_c 2 64 90"},
        {"end", [&] { DragMouse(OnKey(598, 67), OnKey(670, 67)); }, undo::ChangeNoteDuration,
         "-2 600 Note_off_c 2 67 40; +2 660 Note_off_c 2 67 40"},
        {"body", [&] { DragMouse(OnKey(780, 62), OnKey(960, 64)); }, undo::MoveNote,
         "-2 720 Note_on_c 2 62 90; -2 840 Note_off_c 2 62 40; +2 900 Note_on_c 2 64 90; +2 1020 Note_off_c 2 64 40"},
        {"top edge", [&] { DragMouse(OnKey(60, 60) - QPoint(0, 6), OnKey(60, 60) - QPoint(0, 8), Qt::LeftButton, 1); },
         undo::ChangeNoteVelocity, "-2 0 Note_on_c 2 60 90; +2 0 Note_on_c 2 60 115"},
        {"program mark",
         [&] {
             DragMouse({OnKey(1200, 60).x(), 13}, {OnKey(1090, 60).x(), 13});
         },
         undo::ChangeNoteStartTime, "-2 1200 Program_c 2 7; +2 1080 Program_c 2 7"},
        {"new note", [&] { DragMouse(OnKey(550, 70), OnKey(410, 69), Qt::RightButton); }, undo::AddNoteInMidiView,
         "+2 420 Note_on_c 2 69 85; +2 540 Note_off_c 2 69 85"},
        {"velocities", [&] { Stroke(0, 160, 20, 400, 44, 1); }, undo::ChangeNoteVelocity,
         "-2 180 Note_on_c 2 64 90; -2 360 Note_on_c 2 67 90; +2 180 Note_on_c 2 64 22; +2 360 Note_on_c 2 67 40"},
        {"a silenced note stays a note", [&] { Stroke(0, 700, 0, 920, 0, 1); }, undo::ChangeNoteVelocity,
         "-2 900 Note_on_c 2 64 90; +2 900 Note_on_c 2 64 1"},
        {"tempo to the right", [&] { Stroke(TempoLane, 700, 127, 900, 10, 3); }, undo::EditTempo,
         "-1 840 Tempo 600000; +1 700 Tempo 200000"},
        {"tempo to the left", [&] { Stroke(TempoLane, 800, 0, 600, 90, 2); }, undo::EditTempo,
         "-1 700 Tempo 200000; +1 600 Tempo 3000000"},
        {"controller", [&] { Stroke(VolumeLane, 300, 100, 500, 60, 1); }, undo::ChangeControllerValue,
         "-2 360 Control_c 2 7 50; +2 300 Control_c 2 7 100; +2 500 Control_c 2 7 60"},
    };
    const QByteArray first = SavedMidi();
    for (const Gesture& gesture : gestures) {
        SCOPED_TRACE(gesture.name);
        const QStringList before = ListSavedMidi();
        MakeAsOneStep(gesture);
        EXPECT_EQ(Difference(before, ListSavedMidi()), gesture.result);
    }
    const QByteArray last = SavedMidi();
    // Going all the way back and forward again must give the same bytes, not just an equal
    // listing.
    while (ActionOf(commands::Undo).isEnabled())
        Run(commands::Undo);
    EXPECT_TRUE(SavedMidi() == first);
    while (ActionOf(commands::Redo).isEnabled())
        Run(commands::Redo);
    EXPECT_TRUE(SavedMidi() == last);
}

// Keys are made only six pixels high here, so that the zones for moving a note and for changing
// its velocity nearly meet.
TEST_F(MidiGestures, ALowNoteIsMovedWhereverItIsTakenAndGetsLouderFromBesideIt)
{
    OpenMidi(Tune());
    OpenRoll();
    constexpr int Height = 6;
    roll->SetScales({0.5, Height / 256.});
    roll->ScrollToPosition({0, (127 - 74) * Height});
    // A note reaches three pixels to either side of its middle, so all three points lie within it.
    // At half a pixel per tick, 90 pixels are 180 ticks: 720 becomes 900.
    for (const int fromMiddle : {-2, 0, 2}) {
        SCOPED_TRACE(fromMiddle);
        const QStringList before = ListSavedMidi();
        const QPoint note = OnKey(780, 62) + QPoint(0, fromMiddle);
        DragMouse(note, note + QPoint(90, 0));
        EXPECT_EQ(Difference(before, ListSavedMidi()), "-2 720 Note_on_c 2 62 90; -2 840 Note_off_c 2 62 40; +2 900 "
                                                       "Note_on_c 2 62 90; +2 1020 Note_off_c 2 62 40");
        Run(commands::Undo);
    }
    const QStringList before = ListSavedMidi();
    // Four pixels from the middle is one pixel outside the note. At this height a single pixel
    // outwards is enough to take the velocity from 90 to its maximum of 127.
    for (const int outwards : {-1, 1}) {
        SCOPED_TRACE(outwards);
        const QPoint edge = OnKey(780, 62) + QPoint(0, 4 * outwards);
        DragMouse(edge, edge + QPoint(0, outwards), Qt::LeftButton, 1);
        EXPECT_EQ(Difference(before, ListSavedMidi()), "-2 720 Note_on_c 2 62 90; +2 720 Note_on_c 2 62 127")
            << "its edge can be taken from outside";
        Run(commands::Undo);
    }
    // The same spot above the note, but with the right button, which draws a note instead of
    // taking hold of the edge.
    DragMouse(OnKey(730, 62) - QPoint(0, 4), OnKey(830, 63), Qt::RightButton);
    EXPECT_THAT(Difference(before, ListSavedMidi()), testing::HasSubstr("+2 720 Note_on_c 2 63 85"))
        << "and a new note can begin there";
}

TEST_F(MidiGestures, AClickOnABarlineOfTheRulerIsItsTime)
{
    OpenMidi(Tune());
    OpenRoll();
    // The pixel just before the barline has to give the same time as the one on it.
    for (const int besides : {-1, 0}) {
        ClickAt({OnKey(480, 60).x() + besides, 5});
        EXPECT_EQ(Midi().GetCursorTime(), 480);
        // Takes the cursor away from 480, so that the next round can't pass on the old position.
        ClickAt({OnKey(30, 60).x(), 5});
    }
}

TEST_F(MidiGestures, AFingeringGoesWithItsNote)
{
    WriteScore();
    const CVerticalEventChunk& event = *Stem(0, 1, 1).GetVerticalEvent();
    CTextChunk& finger = *CTextChunk::Insert(Edit(), Measure(0, 1), event.GetPosition());
    finger.SetTextDataWithUndo(Edit(), TextData("3", 0));
    // A function, because the letters and the edge of the notes are both measured afresh after the
    // move.
    const auto findGap = [&] { return ExtentOfLetters(finger).bottom - FindEdge(event, false); };
    // Leaves exactly one step of room: with a gap of five steps the fingering goes down by four.
    finger.SetPitchWithUndo(Edit(), finger.GetPitch() - findGap() + HeightOfStep);
    ShowScore();
    OpenRoll();
    const int32_t height = finger.GetPitch();
    MakeAsOneStep({"", [&] { DragMouse(OnKey(660, 69), OnKey(660, 73)); }, undo::MoveNote, ""});
    EXPECT_EQ(findGap(), HeightOfStep);
    EXPECT_GT(finger.GetPitch(), height);
    Run(commands::Undo);
    EXPECT_EQ(finger.GetPitch(), height);
}

// Every gesture is tried on the same score, as each round ends with an undo. Only the clipboard
// outlives it: "paste" puts in what "cut" has taken one row earlier, so these two must stay in
// this order.
TEST_F(MidiGestures, InAScoreTheNotationFollows)
{
    WriteScore();
    OpenRoll();
    // Brings the far end into reach: tick 1980 lies 594 pixels from the start at this scale, but
    // 1485 at a scale of 0.75.
    roll->SetScales({0.3, roll->GetScales().y});
    {
        // The block closes this step before the first gesture, which would otherwise fall into it.
        const EditLevel level(Edit(), undo::InsertMidiEvent);
        ASSERT_NE(FindOrCreateProgramChange(Edit(), Track(), 0, 600), nullptr);
    }
    // Notes that already stand on quarters give the eighths nothing to move, so one step is
    // expected from the three commands.
    const auto snapAll = [&] { Run(commands::SelectAll), Run(commands::SnapQuarter), Run(commands::SnapEighth); };
    // Each entry is a note value and a key; r is a rest, a dot lengthens the value, + joins a
    // chord, ~ is a tie and | ends a bar. 4, 8, 8 and 2 fill the first bar.
    const char* const unchanged = "4:60 8:62 8:64 2:67~ | 4:67 4:69 2:72 | 2:65 2:r |  |  | ";
    // The tied note starts at 240, so an end at 420 leaves 180 ticks, a dotted quarter, and frees
    // the first beat of the next bar. Moving the note at 600 by 1320 ticks puts it at 1920, the
    // start of the fifth bar; the long rest is split around it and the listing grows from five
    // bars to seven.
    const Gesture gestures[] = {
        {"start", [&] { DragMouse(OnKey(604, 69), OnKey(660, 69)); }, undo::ChangeNoteStartTime,
         "4:60 8:62 8:64 2:67~ | 4:67 8:r 8:69 2:72 | 2:65 2:r |  |  | "},
        {"end of a tie", [&] { DragMouse(OnKey(597, 67), OnKey(420, 67)); }, undo::ChangeNoteDuration,
         "4:60 8:62 8:64 4.:67 8:r | 4:r 4:69 2:72 | 2:65 2:r |  |  | "},
        {"key of a tie", [&] { DragMouse(OnKey(540, 67), OnKey(540, 70)); }, undo::MoveNote,
         "4:60 8:62 8:64 2:70~ | 4:70 4:69 2:72 | 2:65 2:r |  |  | "},
        {"swung eighth", [&] { DragMouse(OnKey(210, 64), OnKey(1350, 66)); }, undo::MoveNote,
         "4:60 8:62 8:r 2:67~ | 4:67 4:69 2:72 | 2:65 4:r 8:66 8:r |  |  | "},
        {"staccato over two bar lines", [&] { DragMouse(OnKey(60, 60), OnKey(1260, 62)); }, undo::MoveNote,
         "4:r 8:62 8:64 2:67~ | 4:67 4:69 2:72 | 2:65 4:62 4:r |  |  | "},
        {"into the long rest", [&] { DragMouse(OnKey(660, 69), OnKey(1980, 69)); }, undo::MoveNote,
         "4:60 8:62 8:64 2:67~ | 4:67 4:r 2:72 | 2:65 2:r |  | 4:69 2.:r |  |  | "},
        {"top edge", [&] { DragMouse(OnKey(840, 72) - QPoint(0, 5), OnKey(840, 72) - QPoint(0, 7)); },
         undo::ChangeNoteVelocity, unchanged},
        {"program mark",
         [&] {
             DragMouse({OnKey(600, 60).x(), 13}, {OnKey(960, 60).x(), 13});
         },
         undo::ChangeNoteStartTime, unchanged},
        {"new note", [&] { DragMouse(OnKey(1200, 70), OnKey(1320, 70), Qt::RightButton); }, undo::AddNoteInMidiView,
         "4:60 8:62 8:64 2:67~ | 4:67 4:69 2:72 | 2:65 4:70 4:r |  |  | "},
        {"cut", [&] { DragMouse(OnKey(130, 65), OnKey(230, 61)), Run(commands::Cut); }, undo::Cut,
         "4:60 4:r 2:67~ | 4:67 4:69 2:72 | 2:65 2:r |  |  | "},
        {"paste", [&] { ClickAt(OnKey(1200, 70)), Run(commands::Paste); }, undo::Paste,
         "4:60 8:62 8:64 2:67~ | 4:67 4:69 2:72 | 2:65 8:62 8:64 4:r |  |  | "},
        {"snap", snapAll, undo::SnapNotes, "4:60 4:62+64 2:67~ | 4:67 4:69 2:72 | 2:65 2:r |  |  | "},
        {"velocities", [&] { Stroke(0, 100, 20, 700, 44, 4); }, undo::ChangeNoteVelocity, unchanged},
        {"tempo", [&] { Stroke(TempoLane, 900, 60, 500, 10, 3); }, undo::EditTempo, unchanged},
        {"controller", [&] { Stroke(VolumeLane, 300, 100, 700, 60, 4); }, undo::ChangeControllerValue, unchanged},
    };
    const std::vector<uint8_t> stored = Stored();
    const std::string played = ListModel(Midi());
    for (const Gesture& gesture : gestures) {
        SCOPED_TRACE(gesture.name);
        ASSERT_NO_FATAL_FAILURE(MakeAsOneStep(gesture));
        const std::string edited = ListModel(Midi());
        EXPECT_EQ(ListShortScore(Bars(), 0), gesture.result);
        EXPECT_EQ(CountStaccatos(), 2);
        // Guards against gestures that do nothing, above all where the notation is expected to
        // stay unchanged.
        EXPECT_NE(edited, played);
        EXPECT_TRUE(SameListing(edited, ListReopenedScore()));

        // Redo must rebuild the same edit, and the second undo must restore the stored bytes as
        // well as the listing.
        Run(commands::Undo);
        Run(commands::Redo);
        EXPECT_TRUE(SameListing(ListModel(Midi()), edited));
        Run(commands::Undo);
        EXPECT_TRUE(Stored() == stored);
        EXPECT_TRUE(SameListing(ListModel(Midi()), played));
    }
    EXPECT_EQ(History().GetFailureCount(), 0u);
}

TEST_F(MidiGestures, ThoseThatChangeNothingLeaveNoStep)
{
    // The note lies off the grid, from 250 to 380. A nudge by two ticks gives 248, which is nearer
    // to 250 than to the grid line at 240, so the note stays.
    OpenMidi(MidiComposer().Track().Track().Note(250, 130, 64).Note(960, 480, 70).Finish());
    OpenRoll();
    const std::pair<const char*, std::function<void()>> gestures[] = {
        {"a nudge nearer to the start than to the grid", [&] { DragMouse(OnKey(300, 64), OnKey(298, 64)); }},
        {"the start past the end", [&] { DragMouse(OnKey(252, 64), OnKey(500, 64), Qt::LeftButton, 1); }},
        {"the end before the start", [&] { DragMouse(OnKey(378, 64), OnKey(100, 64), Qt::LeftButton, 1); }},
        {"to another key and back",
         [&] {
             PressMouse(OnKey(300, 64)), MoveMouse(OnKey(300, 66)), MoveMouse(OnKey(300, 64)),
                 ReleaseMouse(OnKey(300, 64));
         }},
        {"a new note without length", [&] { ClickAt(OnKey(600, 64), Qt::RightButton); }},
        {"a click on the lane's scale",
         [&] {
             ChooseLane(VolumeLane), ClickAt({20, InLane(0, 50).y()});
         }},
        {"zooming in the lane", [&] { Run(commands::ZoomTool), ClickAt(InLane(100, 50)), Run(commands::ZoomTool); }},
    };
    for (const auto& [name, make] : gestures) {
        // All gestures share one document and none is undone, so a step left by an earlier one
        // would make the later ones fail too.
        make();
        EXPECT_EQ(History().UndoCount(), 0u) << name;
    }
    // The click with the zoom tool fell into the lane and must not have changed the roll's scale
    // either.
    EXPECT_DOUBLE_EQ(roll->GetScales().x, 0.75);
}

TEST_F(MidiGestures, PlayedValuesAreShownButNotEdited)
{
    WriteScore();
    OpenRoll();
    const CMidiNote& staccato = *Track().GetMeasure(0)->CollectNotes().front();
    // The notated length is a full quarter of 120 ticks; the staccato is played for half of it.
    EXPECT_EQ(roll->FindRect(staccato)->Width(), 120);
    Run(commands::ShowActualPlayback);
    EXPECT_EQ(roll->FindRect(staccato)->Width(), 60);
    EXPECT_FALSE(lane->IsNotatedMode());

    // The count is compared with itself, not with zero, because writing the score may have left
    // steps.
    const size_t steps = History().UndoCount();
    DragMouse(OnKey(30, 60), OnKey(30, 65));
    Stroke(0, 100, 20, 400, 44, 1);
    EXPECT_EQ(History().UndoCount(), steps);
}

TEST_F(MidiGestures, TheOverviewMovesNotesAndWorksOnWholeTracks)
{
    CMidiOverView& overview = OpenMidi(Tune());
    const auto at = [&](int tick, int key, int row) {
        return QPoint(overview.TimeToDevice({tick, 0}).x, overview.KeyToDeviceY(key, row));
    };
    const QStringList before = ListSavedMidi();
    // 480 ticks to the right and two keys up. The note was the last event of its track, so the
    // track's end moves along from 480 to 960.
    DragMouse(at(360, 48, 2) + QPoint(0, 3), at(840, 50, 2) + QPoint(0, 3));
    EXPECT_EQ(Difference(before, ListSavedMidi()),
              "-3 240 Note_on_c 3 48 90; -3 480 Note_off_c 3 48 40; -3 480 End_track; "
              "+3 720 Note_on_c 3 50 90; +3 960 Note_off_c 3 50 40; +3 960 End_track");

    // A copy goes back into the track that it came from.
    DragMouse(at(600, 55, 2), at(1000, 48, 2));
    Run(commands::Copy);
    // Tick 1460 snaps to 1440, the start of the fourth bar of 480 ticks, which is where the pasted
    // note is looked for.
    ClickAt({overview.TimeToDevice({1460, 0}).x, 5});
    Run(commands::Paste);
    EXPECT_NE(Track(2).GetMeasure(3)->FindNote(0, 50), nullptr);

    EXPECT_FALSE(ActionOf(commands::DeleteTrack).isEnabled());
    EXPECT_FALSE(ActionOf(commands::NextPage).isEnabled());
    // The command needs a chosen track, and a click on the track's header chooses it. Once that
    // track is gone, the next one moves up to index 1.
    ClickAt({20, at(0, 66, 1).y()});
    Run(commands::DeleteTrack);
    EXPECT_EQ(Track(1).GetInstrument()->GetChannel(), 3);
    // Move, paste and deletion; selecting and copying add no steps.
    EXPECT_EQ(History().UndoCount(), 3u);

    QTest::mouseDClick(&Canvas(), Qt::LeftButton, {}, {20, at(0, 50, 1).y()});
    EXPECT_EQ(dynamic_cast<CMidiPianoRoll&>(*app->GetActiveView()).GetTrack(), &Track(1));
}

} // namespace vx

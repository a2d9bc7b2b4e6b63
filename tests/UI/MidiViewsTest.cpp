/*
 * Checks how the overview, the piano roll and its lane draw the music, stay in step with each
 * other, follow playback and deal with tracks, parts and windows that go away. Many tests render a
 * view and read single pixels, so scales and scroll positions matter. The mouse helpers work on
 * the view in viewUnderMouse, and replies holds the answers to dialogs, which must be queued
 * before the command that opens them. At the end a seeded random user works on a plain file and on
 * a score, and everything it did must be undone and redone without a trace.
 */
#include "UI/MidiViewsTest.h"

#include "MIDI/Events/MidiParam.h"
#include "MIDI/Events/MidiParamControls.h"
#include "MIDI/LogDevices.h"
#include "MIDI/MidiSettings.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "UI/Dialogs/Midi/ValueFields.h"

#include <QCheckBox>
#include <QListWidget>
#include <QScrollBar>

#include <random>

namespace vx {

namespace {

constexpr QRgb LitNote = qRgb(0, 255, 0);

// The cast is unchecked: the view's widget has to be a QAbstractScrollArea.
QScrollBar& BarBelow(const CView& view)
{
    return *static_cast<QAbstractScrollArea*>(view.GetWidget())->horizontalScrollBar();
}

} // namespace

// Takes the notes from the saved file, not from the model, and looks for the colour of their
// channel where the overview and the roll should draw them.
TEST_F(MidiViewsTest, NotesStandAtTheirTicksAndKeys)
{
    CMidiOverView& overview = OpenMidi(MidiComposer::Band(16, 40));
    struct Listed
    {
        int track, tick, channel, key;
    };
    std::vector<Listed> notes;
    // The notes that have begun but not ended, by track and key. An entry is overwritten by the
    // next start on the same key, so it need not be removed at the end.
    std::map<std::pair<int, int>, Listed> sounding;
    for (const QString& line : ListSavedMidi()) {
        const QStringList word = line.split(u' ');
        // Unlike the index operator, value gives an empty string for a line with fewer words.
        if (!word.value(2).startsWith(QLatin1String("Note_")))
            continue;
        // The words are track, tick, kind, channel and key; the file's tracks count from 1, those
        // of the model from 0.
        const Listed event = {word[0].toInt() - 1, word[1].toInt(), word[3].toInt(), word[4].toInt()};
        Listed& start = sounding[{event.track, event.key}];
        if (word[2] == QLatin1String("Note_on_c"))
            start = event;
        else if (event.tick - start.tick > 40) // the middle of a shorter one is all outline
            notes.push_back({event.track, (start.tick + event.tick) / 2, event.channel, event.key});
    }
    // A fixed seed, so that a failure comes back on the next run.
    std::shuffle(notes.begin(), notes.end(), std::mt19937(1));
    // Relies on the band having at least twenty notes that are long enough; resize would fill up a
    // shorter list with zeroed entries.
    notes.resize(20);

    // The height is passed as a function because scrolling changes it: it is asked for once to
    // bring the note to the centre and again to read the pixel there.
    const auto check = [&](CMidiViewBase& view, const Listed& note, const std::function<int()>& findY) {
        viewUnderMouse = &view;
        view.ScrollByOffset(CPoint(view.TimeToDevice({note.tick, 0}).x, findY()) - view.GetPlotArea().Center(), true);
        EXPECT_EQ(Shown().pixel(view.TimeToDevice({note.tick, 0}).x, findY()),
                  QColorFromColorRef(GetChannelColour(note.channel)).rgb())
            << "key " << note.key << " at " << note.tick << " of track " << note.track;
    };
    for (const Listed& note : notes)
        check(overview, note, [&] { return overview.KeyToDeviceY(note.key, note.track); });
    OpenRoll();
    for (const Listed& note : notes) {
        roll->SetTrack(&Track(note.track));
        check(*roll, note, [&] { return OnKey(0, note.key).y(); });
    }
}

// One note for each of the sixteen channels, one after the other on the same key, so that every
// channel's colour is tried.
TEST_F(MidiViewsTest, LitAndSelectedNotesStandOutInTheColourOfAnyChannel)
{
    MidiComposer file;
    file.Track().Track();
    for (int channel = 0; channel < 16; ++channel)
        file.Note(channel * 60, 60, 70, channel);
    OpenMidi(file.Finish());
    OpenRoll();
    for (CMidiTrackEvent* event : Track().CollectEvents()) {
        if (AsNote(event) == nullptr)
            continue;
        const CRect bar = roll->LogicalRectToDevice(roll->FindRect(*event)->GetUnionRect());
        // The usual colour has to be read before the note is selected and the pointer comes over
        // it.
        const QRgb usual = Shown().pixel(bar.Center().ToQPoint());
        event->Select();
        MoveMouse(bar.Center().ToQPoint());
        EXPECT_NE(Shown().pixel(bar.Center().ToQPoint()), usual);
        // The outline at the top must change as well, not just the filling.
        EXPECT_NE(Shown().pixel(bar.Center().x, bar.top), usual);
    }
}

TEST_F(MidiViewsTest, TheSignOfARepeatedMeasureIsInSightAtAnyKey)
{
    WriteScore();
    Bars().GetSystem(1)->GetMeasure(0)->MakeRepeatLastWithUndo(Edit());
    ShowScore();
    OpenRoll();
    // At 20 pixels per key this scrolls to the top, the middle and the bottom of the keyboard; key
    // 74, for example, stands at 1060.
    for (const int topKey : {120, 74, 30}) {
        roll->ScrollToPosition({0, (127 - topKey) * 20});
        const QImage shown = Shown();
        int black = 0;
        // Goes down one column just past the middle of the second bar, which lies at tick 720, and
        // leaves out the ruler. One black pixel is enough.
        for (int y = roll->GetRulerHeight() + 2; y < roll->GetPlotArea().bottom; ++y)
            black += shown.pixel(OnKey(724, 0).x(), y) == qRgb(0, 0, 0);
        EXPECT_GT(black, 0) << topKey;
    }
}

// The only track of this file is the leading one. The chooser must still list it, and the roll
// must open on it.
TEST_F(MidiViewsTest, NotesInALeadingTrackAreOfferedAndShown)
{
    OpenMidi(MidiComposer().Track().Note(0, 120, 60).Finish());
    ASSERT_TRUE(HasLeadingTracks(Midi()));
    replies = {[](QWidget& chooser) {
        EXPECT_EQ(Find<QListWidget>(chooser, "listWidget").count(), 1);
        Press(QDialogButtonBox::Ok)(chooser);
    }};
    Run(commands::PianoRollView);
    EXPECT_EQ(dynamic_cast<CMidiPianoRoll&>(*app->GetActiveView()).GetTrack(), &Track(0));
    EXPECT_EQ(FindFirstMusicTrack(Midi().GetPart(0)), &Track(0));
}

TEST_F(MidiViewsTest, TimesSnapToTheGridUnlessTheirOriginIsNearer)
{
    const CMidiOverView& view = OpenMidi(Tune());
    // Time, origin and expected result. The grid is 60, and 90, halfway between two lines, goes
    // down. From 88 the time 89 is one tick away but 29 from the grid, so the origin wins; 120 is
    // just as far from 90 as 60 is, and the grid wins.
    const std::array<int, 3> cases[] = {{89, 0, 60}, {90, 0, 60}, {91, 0, 120}, {89, 88, 88}, {90, 120, 60}};
    for (const auto& [time, reference, snapped] : cases)
        EXPECT_EQ(SnapTime(view, time, reference), snapped) << time << " from " << reference;
    Run(commands::SnapNothing);
    EXPECT_EQ(SnapTime(view, 89, 88), 89);
}

// Roll and lane must show the same track, scale, header width and position, whichever of them is
// changed.
TEST_F(MidiViewsTest, RollAndLaneStayInStep)
{
    OpenMidi(MidiComposer::Band(4, 40));
    OpenRoll();
    const auto dragAcross = [&](CWnd* view, QPoint from, int distance) {
        viewUnderMouse = view;
        DragMouse(from, from + QPoint(distance, 0));
    };
    // The changes add up, and some need those before them: deleting track 3 alters the roll
    // because the lane has just been set to it, and a wider window is tried while the roll stands
    // at its very end.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"border of a bar",
         [&] {
             dragAcross(lane, {InLane(Track().GetMeasure(0)->GetDuration(), 0).x(), 5}, 30);
         }},
        {"width of the keyboard",
         [&] {
             dragAcross(roll, {100, 5}, 25);
         }},
        {"a page on", [&] { BarBelow(*lane).triggerAction(QAbstractSlider::SliderPageStepAdd); }},
        {"zoom in the roll", [&] { roll->OnMouseWheel(held::Control, 120, {}); }},
        {"sideways wheel", [&] { roll->OnMouseWheel(held::HorizontalWheel, -120, {}); }},
        {"zoom in the lane", [&] { lane->OnMouseWheel(held::Control, -120, {}); }},
        {"next track", [&] { Run(commands::NextPage); }},
        {"track of the lane", [&] { lane->SetTrack(&Track(3)); }},
        {"to the very end", [&] { roll->ScrollAcrossTo(1000000); }},
        {"wider window", [&] { app->GetFrame()->resize(1300, 700); }},
        {"track deleted", [&] { Track(3).DeleteWithUndo(Edit()); }},
    };
    const auto describe = [](auto& pane) {
        return std::tuple(pane.GetTrack(), pane.GetScales().x, pane.GetHeaderWidth(), pane.GetDeviceScrollPosition().x);
    };
    for (const auto& [name, change] : changes) {
        const auto before = describe(*roll);
        change();
        Settle();
        // A change without effect would prove nothing, so the roll must differ from before as well
        // as agree with the lane.
        EXPECT_NE(describe(*roll), before) << name;
        EXPECT_EQ(describe(*roll), describe(*lane)) << name;
    }
    // Scrolling to 1000000 goes far past the music; the position is held back so that the end
    // remains in the window.
    EXPECT_LE(roll->TimeToDevice({Midi().GetEndTime(), 0}).x, roll->GetClientArea().right);
    Run(commands::Undo);
    EXPECT_EQ(describe(*roll), describe(*lane));
}

// The words stand in the leading track and the notes in the two after it. A box that reaches into
// the last track takes the words within its time along; one that ends in the track above it does
// not.
TEST_F(MidiViewsTest, ABoxAroundAllTracksTakesTheWordsAlongThatHaveATrackOfTheirOwn)
{
    MidiComposer file;
    file.Track().Metre(0, 4, 2);
    for (int beat = 0; beat < 8; ++beat)
        file.Text(beat * 120, 5, "la ");
    for (int track = 0; track < 2; ++track) {
        file.Track();
        for (int beat = 0; beat < 8; ++beat)
            file.Note(beat * 120, 100, 60 + beat, track);
    }
    CMidiOverView& overview = OpenMidi(file.Finish());
    const auto countWords = [&] {
        int count = 0;
        for (const CMidiTrackEvent* event : Track(0).CollectEvents())
            count += event->IsMeta(meta::Lyric) && event->IsSelected();
        return count;
    };
    const CRect plot = overview.GetPlotArea();
    viewUnderMouse = &overview;
    // The box begins just below the top of the plot. From 110 to 370 it covers the beats at 120,
    // 240 and 360, hence three words.
    const auto select = [&](int32_t from, int32_t to, int bottom) {
        DragMouse({overview.TimeToDevice({from, 0}).x, plot.top + 2}, {overview.TimeToDevice({to, 0}).x, bottom});
    };
    select(110, 370, overview.KeyToDeviceY(60, 2));
    EXPECT_EQ(countWords(), 3);
    select(110, 370, overview.KeyToDeviceY(64, 1));
    EXPECT_EQ(countWords(), 0) << "they belong to nobody in particular";

    EXPECT_GT(Midi().GetCursorTime(), 0);
    const QPoint firstBarline(overview.GetHeaderWidth(), overview.KeyToDeviceY(60, 1));
    // Press and release at one point make a click. The first barline lies right at the edge of the
    // header and must still count as time 0.
    DragMouse(firstBarline, firstBarline);
    EXPECT_EQ(Midi().GetCursorTime(), 0);
}

TEST_F(MidiViewsTest, BarsThatAreBroughtIntoAScoreHaveTheRoomOfTheirMusic)
{
    // Twelve sixteenths and a quarter fill the first bar, a single whole note the second, so their
    // widths should differ clearly.
    WriteShortScore(Edit(), Bars(), 0,
                    "16:60 16:62 16:64 16:65 16:60 16:62 16:64 16:65 16:60 16:62 16:64 16:65 4:60 | 1:60");
    ShowScore();
    auto& overview = dynamic_cast<CMidiOverView&>(*app->OpenMidiView(*ActiveDocument(), MidiViewKind::Overview));
    CMidiPart& part = *Midi().GetPart(0);
    const int32_t barLength = part.GetSystem(0)->GetDuration();
    const int barCount = Bars().GetSystemCount();
    part.SelectRange(0, barLength, CMidi::AllChannels);
    ASSERT_TRUE(overview.CopyPart());
    // Puts three copies in at the start of the second bar and moves the old one along, from index
    // 1 to index 4, where it serves as the measure for the new ones.
    ASSERT_TRUE(overview.PasteWithOptions({barLength, 1, 3, MidiClipboard::PasteMode::MakeRoom}));
    ASSERT_EQ(Bars().GetSystemCount(), barCount + 3);
    for (int bar = 1; bar <= 3; ++bar)
        EXPECT_GT(Bars().GetSystem(bar)->GetWidth(), Bars().GetSystem(4)->GetWidth()) << "than one with a single note";
}

TEST_F(MidiViewsTest, SynchronizedWindowsShowTheSameTime)
{
    CMidiOverView& overview = OpenMidi(MidiComposer::Band(4, 40));
    OpenRoll();
    const auto leftTime = [](CMidiViewBase& view) { return view.DeviceToTime(view.GetPlotArea().TopLeft()).x; };
    BarBelow(*lane).triggerAction(QAbstractSlider::SliderPageStepAdd);
    // Roll and lane are coupled in any case, but the overview stays where it is until the windows
    // are synchronized.
    EXPECT_EQ(leftTime(overview), 0);

    Run(commands::SynchronizeViews);
    // Tried from both sides. The overview has a scale of its own, so its left edge may be some
    // ticks off; roll and lane must agree exactly.
    for (CView* scrolled : std::initializer_list<CView*>{lane, &overview}) {
        BarBelow(*scrolled).triggerAction(QAbstractSlider::SliderPageStepAdd);
        EXPECT_NEAR(leftTime(overview), leftTime(*roll), 4);
        EXPECT_EQ(leftTime(*lane), leftTime(*roll));
    }
}

TEST_F(MidiViewsTest, SoundingNotesAreLitAndTheCursorStaysInSight)
{
    OpenMidi(Tune());
    // Time passes only when the test says so, which makes the notes that sound at each check
    // predictable. The timer is declared first because the devices hold a pointer to it.
    ManualTimer timer;
    LogDevices devices(&timer);
    GetMidiOutputManager().ApplyPortSelection(EnumerateMidiOutPorts(), 0b10);
    OpenRoll();
    roll->SetScales({1.5, roll->GetScales().y});
    // Searches the row of each key for the colour of a lit note. Each key is listed once and in
    // rising order, so that the result can be compared directly with the sounding keys.
    const auto listLitKeys = [&] {
        const QImage shown = Shown();
        std::vector<int> keys;
        for (int key = 60; key <= 72; ++key)
            for (int x = 0; x < shown.width(); ++x)
                if (shown.pixel(x, OnKey(0, key).y()) == LitNote && (keys.empty() || keys.back() != key))
                    keys.push_back(key);
        return keys;
    };
    // Gives the channel a colour without any green, which can't be mistaken for LitNote.
    app->SetPageDword(app_setting::FirstChannelColour + 2, 0xFF0000);
    ShowMidiEdit(Midi());

    Run(commands::PlayPause);
    std::set<int> seen;
    for (int moment = 0; moment < 28; ++moment) {
        // The shorter first wait shifts all the later checks, which fall at 120, 370, 620 and so
        // on.
        timer.Pass(moment == 0 ? 120 : 250);
        Settle();
        std::vector<int> sounding = devices.GetSounding();
        sounding.erase(std::remove(sounding.begin(), sounding.end(), 48), sounding.end()); // of the other track
        EXPECT_EQ(listLitKeys(), sounding) << moment;
        seen.insert(sounding.begin(), sounding.end());
        // At this scale the music is wider than the window, so the roll has to scroll along with
        // the cursor.
        EXPECT_TRUE(roll->GetPlotArea().Contains({OnKey(roll->GetPlayCursor(), 60).x(), 50})) << moment;
    }
    // If nothing had sounded, the empty lists would have matched as well.
    EXPECT_EQ(seen.size(), 5u);
    Run(commands::Stop);
    EXPECT_THAT(listLitKeys(), testing::IsEmpty());
    EXPECT_EQ(roll->GetPlayCursor(), -1);

    // It plays from where the user has clicked, and the shuttle plays what the pointer passes.
    roll->ScrollAcrossTo(0);
    // The note on key 64 starts at 240, so it is the one to be heard shortly after this point.
    ClickAt({OnKey(242, 60).x(), 5});
    Run(commands::PlayPause);
    timer.Pass(100);
    EXPECT_THAT(devices.GetSounding(), testing::Contains(64));
    Run(commands::Rewind);
    EXPECT_EQ(Midi().GetCursorTime(), -1);

    Run(commands::Shuttle);
    // From 200 to 400 the pointer passes the start of the note on key 67, and playback stays at
    // the tick where the pointer was let go.
    PressMouse(OnKey(200, 70));
    MoveMouse(OnKey(400, 70));
    timer.Pass(50);
    EXPECT_THAT(devices.GetSounding(), testing::Contains(67));
    ReleaseMouse(OnKey(400, 70));
    Run(commands::Shuttle);
    EXPECT_FALSE(Midi().IsPlaying());
    EXPECT_EQ(Midi().GetPlaybackSession().GetPosition(), 400);

    // The keyboard sounds a key for as long as it is held; beside a black key lie two white ones.
    PressMouse({30, OnKey(0, 66).y()});
    EXPECT_THAT(devices.GetSounding(), testing::ElementsAre(66));
    // At 90 the pointer is beyond the end of the black key, and five pixels above its middle
    // belong to key 67. Sliding there must silence 66.
    MoveMouse({90, OnKey(0, 66).y() - 5});
    EXPECT_THAT(devices.GetSounding(), testing::ElementsAre(67));
    ReleaseMouse({90, 100});
    EXPECT_THAT(devices.GetSounding(), testing::IsEmpty());
}

// With another part left the windows go over to it; with none left they close.
TEST_F(MidiViewsTest, ViewsLeaveAPartThatGoes)
{
    Score().InsertPartWithUndo(Edit(), 1);
    ShowScore();
    OpenRoll();
    Score().DeletePartWithUndo(*Score().GetParts().front(), Edit());
    EXPECT_EQ(roll->GetPart(), Midi().GetPart(0));
    EXPECT_EQ(lane->GetTrack(), &Track());

    const int windows = CountWindows();
    Midi().AttachScore(nullptr);
    Midi().RemoveAllParts();
    // The window may not close during the removal itself, but only once the pending events are
    // handled.
    EXPECT_EQ(CountWindows(), windows);
    Settle();
    EXPECT_EQ(CountWindows(), windows - 1);
}

TEST_F(MidiViewsTest, DeletingATrackInTheLastWindowAsksBeforeItCloses)
{
    CFrameWnd* first = OpenMidi(Tune()).FindParentFrame();
    OpenRoll();
    // Closes the overview, so that the roll is in the last window of the document.
    first->OnClose();
    const int windows = CountWindows();
    replies = {Press(QDialogButtonBox::Cancel)};
    Run(commands::DeleteTrack);
    EXPECT_TRUE(replies.empty());
    ASSERT_EQ(CountWindows(), windows);
    // The deletion goes through and only the closing is called off: the roll has to show the
    // remaining track, that of channel 3.
    EXPECT_EQ(roll->GetTrack()->GetInstrument()->GetChannel(), 3);
}

TEST_F(MidiViewsTest, TheChooserOpensTheChosenTrackAndTheOfferComesOnce)
{
    // The offer is made for the first file. For the second no reply is queued, as none should be
    // needed.
    app->SetBool(app_setting::ExplainMidiToScore, true);
    replies = {[](QWidget& offer) {
        EXPECT_TRUE(offer.findChild<QCheckBox*>()->isChecked());
        QTest::keyClick(&offer, Qt::Key_Return);
    }};
    OpenMidi(Tune());
    EXPECT_TRUE(replies.empty());
    OpenMidi(Tune(), "second.mid");

    replies = {[](QWidget& chooser) {
        auto& tracks = Find<QListWidget>(chooser, "listWidget");
        // Kind 0 has to come last: it leaves two rows in the list, and the second of them, chosen
        // below, is track 2.
        for (const auto& [kind, rows] : {std::pair(1, 3), {2, 1}, {0, 2}}) {
            Find<QComboBox>(chooser, "comboBox").setCurrentIndex(kind);
            EXPECT_EQ(tracks.count(), rows);
        }
        tracks.setCurrentRow(1);
        Press(QDialogButtonBox::Ok)(chooser);
    }};
    Run(commands::PianoRollView);
    EXPECT_EQ(dynamic_cast<CMidiPianoRoll&>(*app->GetActiveView()).GetTrack(), &Track(2));
}

TEST_F(MidiViewsTest, AValueIsCheckedAsItIsTypedAndReportedWhenTaken)
{
    // Stands in for the window that owns the control and counts how often a value is reported as
    // taken.
    struct Owner : CWnd
    {
        intptr_t HandleMessage(uint32_t message, uintptr_t, intptr_t) override
        {
            return reports += message == MidiParamTaken;
        }
        int reports = 0;
    };
    OpenMidi(Tune());
    QWidget panel;
    Owner owner;
    owner.AttachWidget(&panel);
    const auto velocity = Track().GetMeasure(0)->CollectNotes().front()->CreateParam(param::Data1);
    const auto edit = velocity->CreateEditControl({0, 0, 50, 20}, owner, 1);

    // What is typed, the value after Return and the reports so far. The x is dropped, so 5x5 gives
    // 55. A lone plus sign is no number: the value stays at 55 and nothing is reported. From 8.4
    // only the 8 is taken.
    const std::tuple<const char*, const char*, int> cases[] = {
        {"5x5", "55", 1}, {"+", "55", 1}, {"7", "7", 2}, {"8.4", "8", 3}};
    for (const auto& [typed, taken, reports] : cases) {
        edit->SetText("");
        QTest::keyClicks(edit->GetWidget(), QLatin1String(typed));
        QTest::keyClick(edit->GetWidget(), Qt::Key_Return);
        Settle();
        EXPECT_EQ(velocity->GetValueText().ToStdString(), taken);
        EXPECT_EQ(owner.reports, reports);
    }
}

TEST_F(MidiViewsTest, ANumberThatIsTypedWithDecimalsLosesThem)
{
    QWidget panel;
    QLineEdit edit(&panel);
    QScrollBar slider(Qt::Horizontal, &panel);
    NumberField tempo(edit, slider, 20, 300);
    tempo.SetValue(100);
    edit.selectAll();
    QTest::keyClicks(&edit, QLatin1String("123.87"));
    Settle();
    EXPECT_EQ(edit.text(), QLatin1String("123"));
    // Editing must go on normally after the decimals were dropped: 123 becomes 12 and then 126.
    // The 12 in between is below the minimum of 20 and still has to be let through.
    QTest::keyClick(&edit, Qt::Key_Backspace);
    QTest::keyClicks(&edit, QLatin1String("6"));
    EXPECT_EQ(edit.text(), QLatin1String("126"));
}

/// RANDOM_RUNS asks for a longer test, RANDOM_SEED for the run that it begins with. Each run has a hundred actions.
class RandomMidiUser : public MidiViewsTest, public testing::WithParamInterface<bool>
{
protected:
    // Gives 0 to count - 1, and 0 for an empty range. It takes the remainder itself because the
    // standard fixes the numbers of mt19937 but not those of its distributions. Each call uses up
    // one number, so an added or removed call changes everything after it for a given seed.
    int Below(int count) { return int(random() % unsigned(std::max(count, 1))); }

    // Mostly takes a view that is already there. One time in twelve, or when there is none, it
    // opens another, which is an overview in one case out of four. From six views on no more are
    // opened.
    CMidiViewBase& AnyView()
    {
        std::vector<CMidiViewBase*> views;
        for (CView* view : document->GetViews())
            if (auto* plot = dynamic_cast<CMidiViewBase*>(view))
                views.push_back(plot);
        if (!views.empty() && (views.size() > 5 || Below(12) != 0))
            return *views[Below(int(views.size()))];
        const MidiViewKind kind = Below(4) == 0 ? MidiViewKind::Overview : MidiViewKind::PianoRoll;
        return dynamic_cast<CMidiViewBase&>(*app->OpenMidiView(*document, kind));
    }

    /// Mostly on a note, and often on its edge.
    QPoint AnyPoint(CMidiViewBase& view)
    {
        const CMidiTrack& track = *view.GetPart()->GetTrack(Below(view.GetPart()->GetTrackCount()));
        const auto* pane = dynamic_cast<CMidiPerTrackView*>(&view);
        const auto events =
            (pane != nullptr && pane->GetTrack() != nullptr ? *pane->GetTrack() : track).CollectEvents();
        // In a third of the cases, or without events, there are no attempts and any point of the
        // window is taken. Otherwise nine are made, since not every event has a rectangle in the
        // view.
        for (int attempt = Below(3) == 0 || events.empty() ? 0 : 9; attempt > 0; --attempt) {
            if (const CMidiRect* rect = view.FindRect(*events[Below(int(events.size()))])) {
                view.ScrollByOffset(
                    view.LogicalRectToDevice(rect->GetUnionRect()).Center() - view.GetPlotArea().Center(), true);
                // Asked for again because the scrolling has just moved it.
                const CRect area = view.LogicalRectToDevice(rect->GetUnionRect());
                // Across, the numbers 0 to 3 give the left edge, the middle and twice the right
                // edge; down, the top edge or the middle. A note 40 pixels wide is thus taken at
                // 0, 20, 40 and 40.
                return {area.left + area.Width() * std::min(Below(4), 2) / 2, area.top + area.Height() * Below(2) / 2};
            }
        }
        return {Below(view.GetClientArea().right), Below(view.GetClientArea().bottom)};
    }

    // Does something that a user or the system might do in the middle of a drag. Eight times out
    // of fourteen it is a command from the list, where Undo stands twice to come up more often.
    void Disturb(CMidiViewBase& view)
    {
        constexpr CommandId Commands[] = {commands::Undo,          commands::Undo,
                                          commands::Redo,          commands::Cut,
                                          commands::Copy,          commands::Paste,
                                          commands::Delete,        commands::SelectAll,
                                          commands::SnapSixteenth, commands::SnapEighthTriplet,
                                          commands::NextPage,      commands::PreviousPage,
                                          commands::SnapNothing,   commands::SnapQuarter};
        QFocusEvent lost(QEvent::FocusOut);
        switch (Below(14)) {
        case 0:
            return void(QCoreApplication::sendEvent(view.GetWidget(), &lost));
        case 1:
            return other->GetViews().front()->FindParentFrame()->ShowAndActivate(show::AsAppropriate);
        case 2:
            // The first window is spared, so that the document keeps at least one.
            return view.FindParentFrame() != firstFrame ? view.FindParentFrame()->OnClose() : void();
        case 3:
            return Below(3) == 0 ? Run(commands::DeleteTrack) : void();
        case 4:
            return view.OnHistoryCommand(commands::Undo);
        case 5:
            if (auto* chooser = view.GetWidget()->findChild<QComboBox*>())
                chooser->setCurrentIndex(Below(3));
            return;
        default:
            return Run(Commands[Below(int(std::size(Commands)))]);
        }
    }

    void Act()
    {
        CMidiViewBase& view = AnyView();
        view.FindParentFrame()->ShowAndActivate(show::Maximized);
        Settle();
        viewUnderMouse = &view;
        const Qt::MouseButton button = Below(5) == 0 ? Qt::RightButton : Qt::LeftButton;
        QPoint point = AnyPoint(view);
        if (point.x() < view.GetHeaderWidth() && button == Qt::RightButton)
            point.setX(view.GetHeaderWidth() + 5); // a dialog would open there
        PressMouse(point, button);
        // The view may be closed by a disturbance, so viewUnderMouse is tested before every
        // further use. The pointer moves by -50 to 69 across and so drifts slowly to the right.
        for (int moves = Below(4); moves > 0 && viewUnderMouse; --moves) {
            MoveMouse(point += QPoint(Below(120) - 50, Below(30) - 15));
            if (Below(8) == 0)
                Disturb(view);
        }
        if (viewUnderMouse)
            ReleaseMouse({std::max(point.x(), view.GetHeaderWidth()), point.y()}, button);
        // The release is left out when the view has gone, and the button would then seem held in
        // the next action.
        heldButtons = {};
        if (viewUnderMouse && Below(3) == 0)
            Disturb(view);
        // Lets windows close that have only been told to, before the invariants are checked.
        Settle();
    }

    std::mt19937 random;
    CVexmora4Doc* document = nullptr;
    CVexmora4Doc* other = nullptr;
    // Disturb never closes this one.
    CFrameWnd* firstFrame = nullptr;
};

TEST_P(RandomMidiUser, LeavesNoStepOpenAndAllIsUndone)
{
    WriteScore();
    CVexmora4Doc* score = ActiveDocument();
    OpenMidi(MidiComposer::Band(5, 8));
    // Both documents are open in either case; the parameter decides which one is worked on and
    // which one only takes the focus away.
    document = GetParam() ? score : ActiveDocument();
    other = GetParam() ? ActiveDocument() : score;
    firstFrame = document->GetViews().front()->FindParentFrame();
    CUndoHistory& history = document->GetHistory();
    // Without this, undoing everything would go back beyond the state that is listed next.
    history.Forget();
    const std::string original = ListModel(document->GetMidi());

    size_t mostSteps = 0;
    // An unset variable gives 0, so by default there is a single run with seed 0.
    const int first = qEnvironmentVariableIntValue("RANDOM_SEED");
    for (int seed = first; seed < first + std::max(qEnvironmentVariableIntValue("RANDOM_RUNS"), 1); ++seed) {
        random.seed(seed);
        for (int action = 0; action < 100; ++action) {
            SCOPED_TRACE(testing::Message() << "seed " << seed << ", action " << action);
            Act();
            ASSERT_FALSE(document->GetTransaction().IsStepOpen());
            ASSERT_NO_FATAL_FAILURE(CheckInvariants(document->GetMidi()));
            // A note that the score does not know would not be saved.
            for (const CMidiTrack* track :
                 GetParam() ? document->GetMidi().CollectTracks() : std::vector<CMidiTrack*>())
                for (CMidiTrackEvent* event : track->CollectEvents())
                    ASSERT_TRUE(AsNote(event) == nullptr || event->IsDerived() ||
                                event->GetGeneratingGroup() != nullptr)
                        << history.GetNames(false).front();
        }
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        const std::string edited = ListModel(document->GetMidi());
        const size_t steps = history.UndoCount();
        mostSteps = std::max(mostSteps, steps);
        // Undo returns false when nothing is left.
        while (history.Undo()) {
        }
        ASSERT_TRUE(SameListing(ListModel(document->GetMidi()), original));
        // Redoes just as many steps as there were, which must lead to the same music again.
        while (history.UndoCount() < steps)
            history.Redo();
        ASSERT_TRUE(SameListing(ListModel(document->GetMidi()), edited));
        // The next seed begins with the original music; the windows, however, stay as they are.
        while (history.Undo()) {
        }
        ASSERT_EQ(history.GetFailureCount(), 0u);
        ShowMidiEdit(document->GetMidi());
    }
    // Makes sure that the random user really edited something, as a history without steps would
    // pass all the checks above.
    EXPECT_GT(mostSteps, 5u);
}

// False works on the plain MIDI file, true on the score.
INSTANTIATE_TEST_SUITE_P(InFileAndScore, RandomMidiUser, testing::Bool());

} // namespace vx

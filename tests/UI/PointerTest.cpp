// What the mouse does in a score window, apart from putting symbols in and taking them out.

#include "Framework/Controls/StatusBarMac.h"
#include "MIDI/LogDevices.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Operations/MultiOperation.h"
#include "Score/StaffBracketing.h"
#include "UI/Dialogs/Document/DialogDocumentPageSetup.h"
#include "UI/EditorTest.h"
#include "UI/ScoreView/ControllerCurves.h"
#include "UI/ScoreView/Editing/ScoreJobs.h"

#include <QClipboard>
#include <QToolButton>
#include <QWidget>

namespace vx {

namespace {

// Each test starts with notes in bars 0 and 1 of the upper staff and nothing in the bars behind
// them, which serve as empty ground for clicks. The helpers turn places in the music into window
// points, so that the tests can use the mouse without fixed coordinates.
class Pointer : public EditorTest
{
protected:
    /// Four rising notes in the first bar and in the second.
    void SetUp() override
    {
        // The base class comes first, because the notes need the score that it opens; ShowScore
        // follows them so that points can be asked for.
        EditorTest::SetUp();
        for (int index = 0; index < 8; ++index)
            AddNote({0, index / 4, double(index % 4), index});
        ShowScore();
    }

    // One character for each of the first four chords, so "-xx-" means that the second and third
    // are selected. The bar must hold at least four.
    std::string SelectedStems(int bar) const
    {
        std::string marks;
        for (size_t index = 0; index < 4; ++index)
            marks += Stem(0, bar, index).IsSelected() ? 'x' : '-';
        return marks;
    }

    // Takes the last spanner of the upper staff, so the slur must have been added last. The cast
    // to a reference throws if it is another kind.
    CSlurChunkData& Slur() const { return dynamic_cast<CSlurChunkData&>(*Bars().GetStaff(0)->GetSpanners().back()); }

    // The slur runs from one unit before the first chord to one unit behind the fourth, so both
    // lie within it. The result is the window point of the handle of the given kind, or a null
    // point if the line has none.
    QPoint AddSlurAndFindHandle(int kind)
    {
        CreateSlur(Edit(), {&Measure(0, 0), PositionOf({0, 0, 0}) - 1}, {&Measure(0, 0), PositionOf({0, 0, 3}) + 1})
            .PlaceSlur(Edit(), false);
        ShowScore();
        Run(commands::NudgeTool);
        StaffLine& line = LineOf(0, 0);
        // FindHandle searches what BuildHandles has made, so the order matters.
        line.BuildHandles();
        const PaintItem* handle = line.FindHandle({Slur().GetId(), PaintItem::Freely, kind});
        return handle != nullptr ? PointOf(*handle) : QPoint();
    }

    // Looks for the handle whose chunk is the very note object, by address. Without a match the
    // result is a null point, and a drag from there would start in the corner of the window.
    QPoint PointOfHead(int bar, size_t index) const
    {
        StaffLine& line = LineOf(0, bar);
        line.BuildHandles();
        const auto& handles = line.GetHandles();
        const auto head = std::find_if(handles.begin(), handles.end(), [&](const PaintItem* handle) {
            return &handle->GetChunk() == Stem(0, bar, index).GetNote(0);
        });
        return head != handles.end() ? PointOf(**head) : QPoint();
    }

    // Works along the ruler first: x is the marker's place and y the half of the ruler it sits in.
    // For a vertical ruler the two are swapped, so an outer marker at 120 gives (120, 5) and then
    // (5, 120). An unknown id gives a null point.
    QPoint PointOfMarker(bool vertical, int id) const
    {
        // The window is drawn before the markers are read, so they belong to the current state.
        Shown();
        const ScoreRuler& ruler = View().GetRuler(vertical);
        for (const RulerMarker& marker : ruler.GetMarkers()) {
            const QPoint point(ruler.ToWindow(marker.position), marker.edge == RulerMarker::Edge::Outer ? 5 : 15);
            if (marker.id == id)
                return vertical ? point.transposed() : point;
        }
        return {};
    }
};

} // namespace

TEST_F(Pointer, TheNearestStaffBecomesCurrentAndWhatTheToolWouldTakeLightsUp)
{
    Run(commands::SelectTool);
    MoveMouse(PointOf({1, 4, 1, -3}));
    EXPECT_EQ(Context().GetCurrentStaffLine(), &LineOf(1, 4));
    // An empty bar gives the picture without any highlight, against which the later ones are
    // compared.
    MoveMouse(PointOf({0, 2, 1}));
    const QImage plain = Shown();
    EXPECT_EQ(Context().GetHotItem(), nullptr);

    const CNoteChunk& note = *Stem(0, 0, 2).GetNote(0);
    MoveMouse(PointOf(note));
    ASSERT_NE(Context().GetHotItem(), nullptr);
    EXPECT_NE(Shown(), plain);
    EXPECT_FALSE(note.IsHighlighted()) << "other windows would show it";
    MoveMouse(PointOf({0, 2, 1}));
    EXPECT_EQ(Shown(), plain);

    MoveMouse(PointOf(note));
    Stem(0, 0, 2).GetVerticalEvent()->DeleteWithUndo(Edit());
    // The pointer still rests where the note was, but the deleted chunk must not remain the hot
    // item.
    EXPECT_EQ(Context().GetHotItem(), nullptr);
}

TEST_F(Pointer, AGreyHeadShowsWhereANoteWouldGo)
{
    const QImage plain = Shown();
    Run(commands::PaletteNoteQuarter);
    // The stem turns between steps 3 and 4: a head at 3 gets it upwards, at 4 downwards, and at
    // -4, below the staff, upwards again.
    for (const auto& [step, stemDown] : {std::pair(3, false), {4, true}, {-4, false}}) {
        MoveMouse(PointOf({0, 2, 1, step}));
        ASSERT_TRUE(Context().GetNoteCursor().IsVisible());
        EXPECT_EQ(Context().GetNoteCursor().GetPosition(), NotePositionAt(step));
        EXPECT_EQ(Palette().HasMode(editmode::StemDown), stemDown);
        EXPECT_NE(Shown(), plain);
    }
    Run(commands::PaletteRestQuarter);
    MoveMouse(PointOf({0, 2, 1}));
    // A rest shows no grey head, so the score looks as it did before a symbol was chosen.
    EXPECT_EQ(Shown(), plain);
}

TEST_F(Pointer, TheLeftButtonSelectsSymbolsAndTheRightOneABlockOfMeasures)
{
    Run(commands::SelectTool);
    // The frame is pulled from right to left and covers beats 0.6 to 2.5, so it holds the chords
    // on beats 1 and 2.
    DragMouse(PointOf({0, 0, 2.5, 12}), PointOf({0, 0, 0.6, -2}));
    EXPECT_EQ(SelectedStems(0), "-xx-");
    QTest::keyClick(View().GetWidget(), Qt::Key_Up, Qt::ControlModifier);
    // The second note went from step 1 to 2. The fourth was not selected and keeps its step 3.
    EXPECT_EQ(Stem(0, 0, 1).GetNote(0)->GetPosition(), NotePositionAt(2));
    EXPECT_EQ(Stem(0, 0, 3).GetNote(0)->GetPosition(), NotePositionAt(3));
    EXPECT_EQ(SelectedStems(0), "-xx-");

    // What stands above them makes way.
    CTextChunk& text = *CTextChunk::Insert(Edit(), Measure(0, 0), Stem(0, 0, 1).GetPosition(), tags::Text);
    text.SetTextDataWithUndo(Edit(), TextData("dolce", 0));
    text.SetPitchWithUndo(Edit(), HeightAt(12));
    for (int step = 0; step < 12; ++step)
        QTest::keyClick(View().GetWidget(), Qt::Key_Up, Qt::ControlModifier);
    // The two selected notes were at steps 2 and 3 and rise twelve more, to 14 and 15. The text
    // began at 12, so it must have been pushed above the higher one.
    EXPECT_GT(text.GetPitch(), HeightAt(15));

    // From the end of one line to the left in the next, and the same way back
    for (const bool backwards : {false, true}) {
        // Bar 2 ends the first line and bar 4 is in the next, further left. Indexing with the bool
        // and its negation swaps start and end.
        const QPoint ends[] = {PointOf({1, 2, 1}), PointOf({0, 4, 1})};
        DragMouse(ends[backwards], ends[!backwards], Qt::RightButton);
        // Choosing a block of measures takes the selection from the single chords.
        EXPECT_EQ(SelectedStems(0), "----");
        const ScoreSelection block = Context().GetSelection();
        EXPECT_EQ(block.FirstBarIndex(), 2);
        EXPECT_EQ(block.LastBarIndex(), 4);
        // Bars 2, 3 and 4 on two staves make six measures. The drag began on the lower staff and
        // ended on the upper one, yet both staves are taken throughout.
        EXPECT_EQ(block.measures.size(), 6U);
    }

    Run(commands::SelectAll);
    EXPECT_EQ(SelectedStems(1), "xxxx");
    ClickAt(PointOf({1, 2, 1, -6}));
    EXPECT_TRUE(Context().GetSelection().IsEmpty());
}

TEST_F(Pointer, ASharpThatPassesAnotherNoteLeavesItNoNatural)
{
    CNoteChunk& moved = *Stem(0, 0, 0).GetNote(0);
    CNoteChunk& passed = *Stem(0, 0, 1).GetNote(0);
    CNoteChunk& reminder = *Stem(0, 0, 2).GetNote(0);
    // The sharp starts at step 4, one above the note it is to pass at step 3. The third note
    // stands apart at step 6 with a natural written by hand, which must survive.
    moved.SetPositionWithUndo(Edit(), NotePositionAt(4), true);
    moved.SetAccidentalWithUndo(Edit(), CNoteChunk::Sharp);
    passed.SetPositionWithUndo(Edit(), NotePositionAt(3), true);
    reminder.SetPositionWithUndo(Edit(), NotePositionAt(6), true);
    reminder.SetAccidentalWithUndo(Edit(), CNoteChunk::Natural);
    ShowScore();
    Run(commands::SelectTool);
    // With just this chord selected, the keys move the sharp and leave the other notes in place.
    Stem(0, 0, 0).Select();
    const auto press = [&](Qt::Key key) { QTest::keyClick(View().GetWidget(), key, Qt::ControlModifier); };
    // The sharp goes 4, 3, 2 and back 3, 4. At step 3 it shares the line with the next note, which
    // needs a natural to keep its sound; at 2 and 4 that natural has to go again.
    press(Qt::Key_Down);
    EXPECT_EQ(passed.GetAccidental(), CNoteChunk::Natural) << "It sounds as before.";
    press(Qt::Key_Down);
    EXPECT_EQ(passed.GetAccidental(), CNoteChunk::NoAccidental);
    press(Qt::Key_Up);
    EXPECT_EQ(passed.GetAccidental(), CNoteChunk::Natural);
    press(Qt::Key_Up);
    EXPECT_EQ(passed.GetAccidental(), CNoteChunk::NoAccidental);
    EXPECT_EQ(moved.GetAccidental(), CNoteChunk::Sharp);
    EXPECT_EQ(reminder.GetAccidental(), CNoteChunk::Natural);
}

TEST_F(Pointer, AFrameOverPagesSideBySideHoldsTheMusicBetweenItsCorners)
{
    AddBars(12);
    // The page breaks behind bar 5, so bars 6 and on stand on the second page.
    Bars().GetSystem(5)->GetEndBarline()->SetParamWithUndo(Edit(), CBarlineChunk::LayoutBreakParam,
                                                           CBarlineChunk::BreakPage);
    ShowScore();
    Run(commands::ViewHorizontal);
    Run(commands::Zoom50);
    Run(commands::SelectTool);
    // The case depends on this: bar 7 comes later in the music but is drawn higher in the window,
    // so comparing heights alone would order the two corners wrongly.
    ASSERT_LT(PointOf({0, 7, 1}).y(), PointOf({0, 4, 1}).y());
    const int lineAbove = PointOf({1, 2, 0, 0}).y(), staff = PointOf({0, 4, 0, 8}).y();
    // Starts within the line, two pixels above its top staff, and two pixels below the line before
    // it. In the whole gap between lines the frame must begin with bar 4.
    for (const int y : {PointOf({0, 4, 1}).y(), staff - 2, lineAbove + 2}) {
        DragMouse({PointOf({0, 4, 1}).x(), y}, PointOf({0, 7, 1}), Qt::RightButton);
        EXPECT_EQ(Context().GetSelection().FirstBarIndex(), 4) << y << " of " << lineAbove << " to " << staff;
        EXPECT_EQ(Context().GetSelection().LastBarIndex(), 7);
    }
}

TEST_F(Pointer, AFrameAroundOneStaffLeavesTheChordsWhoseStemsReachIntoIt)
{
    CStemChunk& upper = AddNote({0, 1, 0, 0});
    CStemChunk& lower = AddNote({1, 1, 0, 4});
    // The negative height makes the stem hang down by fourteen steps, towards the lower staff.
    upper.ChangeStemHeight(Edit(), HeightAt(-14) - HeightAt(0));
    ShowScore();
    Run(commands::SelectTool);
    const QPoint behind(PointOf({1, 1, 1}).x(), PointOf({1, 1, 0, -4}).y());
    // Step -12 lies above the end of the stem at -14, so the frame takes in the stem's tip but not
    // the head of the upper chord.
    const QPoint tip(PointOf(upper).x() - 20, PointOf({0, 1, 0, -12}).y());
    DragMouse(tip, behind);
    EXPECT_TRUE(lower.IsSelected());
    EXPECT_FALSE(upper.IsSelected());
    // A frame three pixels high holds a piece of the stem and no head. A stem is taken then,
    // though it yields to a chord whose head is inside.
    DragMouse(tip, {behind.x(), tip.y() + 3}); // Nothing else is there.
    EXPECT_TRUE(upper.IsSelected());
}

TEST_F(Pointer, WhatIsDrawnIsHitOnWhicheverStaffItStands)
{
    // Joins the barlines of both staves, so that they are drawn through the gap between them as
    // well.
    Bars().GetStaff(0)->SetBracketing(bracketing::Barlines.starts);
    Bars().GetStaff(1)->SetBracketing(bracketing::Barlines.ends);
    CDynaSymbolChunk& low = InsertDynamic(Edit(), Measure(0, 1), CDynaSymbolChunk::Ff, PositionOf({0, 1, 1}));
    low.SetPitch(HeightAt(-12));
    ShowScore();
    Run(commands::PropertiesTool);

    const int x = PointOf(*Bars().GetSystem(0)->GetEndBarline()).x();
    const int upper = PointOf({0, 0, 0, 0}).y(), lower = PointOf({1, 0, 0, 8}).y();
    // Two of the heights lie 8 pixels inside the upper and the lower staff, the other two at a
    // quarter and three quarters of the gap. Each must hit the same kind of element.
    for (const int y : {upper - 8, upper + (lower - upper) / 4, lower - (lower - upper) / 4, lower + 8}) {
        MoveMouse({x, y});
        ASSERT_NE(Context().GetHotItem(), nullptr) << y - upper;
        EXPECT_EQ(Context().GetHotItem()->GetChunk().tag, tags::Barline) << y - upper;
    }
    MoveMouse({x, PointOf({0, 0, 0, 14}).y()});
    EXPECT_EQ(Context().GetHotItem(), nullptr) << "above the first staff there is none";

    MoveMouse(PointOf(low));
    ASSERT_NE(Context().GetHotItem(), nullptr);
    EXPECT_EQ(&Context().GetHotItem()->GetChunk(), &low) << "it lies nearer to the other staff";
}

TEST_F(Pointer, AStemIsHitWhereItsLineIsDrawn)
{
    const CStemChunk& up = Stem(0, 0, 1);
    CStemChunk& down = Stem(0, 1, 3);
    down.FlipStem(Edit());
    ShowScore();
    Run(commands::SelectTool);
    // as_const gives both pointers the same type, without which the braced list could not be
    // deduced.
    for (const CStemChunk* stem : {&up, &std::as_const(down)}) {
        PointOf(*stem); // makes its item
        const HitItem& item = *stem->GetFirstHandleItem();
        // Halfway between top and bottom of the stem, well away from the head.
        const QPoint line = PointOn(item.GetStaffLine(), item.anchor, (stem->GetTop() + stem->GetBottom()) / 2);
        // One pixel to either side still has to count as a hit.
        for (const int beside : {-1, 0, 1}) {
            MoveMouse(line + QPoint(beside, 0));
            ASSERT_NE(Context().GetHotItem(), nullptr) << beside;
            EXPECT_EQ(&Context().GetHotItem()->GetChunk(), stem) << beside;
        }
    }
}

TEST_F(Pointer, WhatAClickLacksIsSaidUntilTheNextCommand)
{
    const auto isAskedForSymbol = [&] {
        QString text;
        // The message may be in any pane of the status bar, so their texts are joined before the
        // search.
        for (const QToolButton* pane : View().FindParentFrame()->GetStatusBar()->findChildren<QToolButton*>())
            text += pane->text();
        return text.contains(QStringLiteral("Choose a symbol"));
    };
    // The Insert tool with nothing chosen is the state in which a click lacks a symbol.
    PaletteManager::Instance().SetTool(editmode::Insert);
    PaletteManager::Instance().ClearSelection(true);
    ClickAt(PointOf({0, 2, 1}));
    EXPECT_TRUE(isAskedForSymbol());
    Run(commands::SelectTool);
    EXPECT_FALSE(isAskedForSymbol());
}

TEST_F(Pointer, DeletingAFramedLineSparesTheClefThatItRepeats)
{
    Run(commands::SelectTool);
    const StaffLine& line = LineOf(0, 3);
    // The frame reaches 400 units beyond both ends of the line and from step 12 down to -4, so it
    // also encloses the clef repeated at the start of the line. That clef belongs to bar 0, which
    // is outside the frame.
    DragMouse(PointOn(line, -400, HeightAt(12)), PointOn(line, line.GetWidth() + 400, HeightAt(-4)));
    Run(commands::Delete);
    EXPECT_NE(Measure(0, 0).GetStartClef(), nullptr);
    // Deleting empties the measures but leaves the bars themselves, still six.
    EXPECT_EQ(Bars().GetSystemCount(), 6);
}

TEST_F(Pointer, EscapePutsTheToolAwayAndThenTheSelection)
{
    Run(commands::SelectAll);
    Run(commands::InsertTool);
    QTest::keyClick(View().GetWidget(), Qt::Key_Escape);
    // The first Esc puts the Insert tool away and must not touch the selection; the second one
    // clears it.
    EXPECT_EQ(SelectedStems(0), "xxxx");
    QTest::keyClick(View().GetWidget(), Qt::Key_Escape);
    EXPECT_EQ(SelectedStems(0), "----");
}

TEST_F(Pointer, ARubberBandBeyondTheWindowScrollsIt)
{
    Run(commands::SelectTool);
    PressMouse(PointOf({0, 0, 0}));
    // The pointer stays 60 pixels below the window and no further move is sent, so the scrolling
    // has to go on by itself while the test waits.
    MoveMouse({600, Canvas().height() + 60});
    EXPECT_TRUE(QTest::qWaitFor([&] { return View().GetDeviceScrollPosition().y >= 90; }, 20000));
    QTest::keyClick(View().GetWidget(), Qt::Key_Escape);
    EXPECT_FALSE(Context().IsDragging());
    EXPECT_TRUE(Palette().HasMode(editmode::Properties));
}

TEST_F(Pointer, TwoHundredMovesOfASlursHandleAreOneOperation)
{
    const QPoint handle = AddSlurAndFindHandle(CSlurChunkData::FirstControl);
    const auto before = Stored();
    const size_t steps = History().UndoCount();
    const int bend = Slur().GetPoints()[CSlurChunkData::FirstControl].y;
    ClickAt(handle);
    // Pressing and releasing without a move changes nothing and must leave no empty step to undo.
    EXPECT_EQ(History().UndoCount(), steps);

    DragMouse(handle, handle + QPoint(25, -20), Qt::LeftButton, 200);
    // The window counts y downwards and the score upwards, so dragging by -20 makes the control
    // point's y larger.
    EXPECT_GT(Slur().GetPoints()[CSlurChunkData::FirstControl].y, bend + 4 * HeightOfStep);
    ASSERT_EQ(History().UndoCount(), steps + 1);
    // The step holds a single operation, so the 200 moves were merged and not piled up inside it.
    EXPECT_EQ(History().GetCurrent()->GetCount(), 1U);
    Run(commands::Undo);
    EXPECT_EQ(Stored(), before);

    PressMouse(handle);
    MoveMouse(handle + QPoint(25, -20));
    EXPECT_NE(Stored(), before);
    QTest::keyClick(View().GetWidget(), Qt::Key_Escape);
    // The release arrives after Esc has ended the drag; it must not bring the change back or
    // record a step.
    ReleaseMouse(handle + QPoint(25, -20));
    EXPECT_EQ(Stored(), before) << "Esc takes it back";
    EXPECT_EQ(History().UndoCount(), steps);
}

TEST_F(Pointer, ANoteIsHeardAtEachStepToWhichItIsDragged)
{
    LogDevices devices;
    GetMidiOutputManager().ApplyPortSelection(EnumerateMidiOutPorts(), 0b10);
    Run(commands::NudgeTool);
    const QPoint from = PointOfHead(0, 1);
    PressMouse(from);
    // The note starts at step 1. Step 2 is passed twice but sounds once, as 67, then step 3 sounds
    // as 69. Neither the press nor the release at step 3 adds a tone, so there are just two keys.
    for (const int step : {2, 2, 3})
        MoveMouse({from.x(), PointOf({0, 0, 1, step}).y()});
    ReleaseMouse(PointOf({0, 0, 1, 3}));
    std::vector<int> keys;
    for (const LogDevices::Entry& entry : devices.Get({status::NoteOn}))
        keys.push_back(FirstData(entry.message));
    EXPECT_EQ(keys, (std::vector{67, 69}));
}

TEST_F(Pointer, ShiftDragsTheNotesOfAnyStaff)
{
    AddNote({1, 0, 1, 4});
    ShowScore();
    Run(commands::InsertTool);
    // Leaves the pointer on the upper staff, so the first drag, on the lower one, starts on a
    // staff that is not current.
    MoveMouse(PointOf({0, 0, 2, 3}));
    QTest::keyPress(View().GetWidget(), Qt::Key_Shift, Qt::ShiftModifier);
    // The fixture's mouse events carry these modifiers, so the key press alone would not be
    // enough.
    heldKeys = Qt::ShiftModifier;
    for (const int staff : {1, 0}) {
        const QPoint head = PointOf(*Stem(staff, 0, 0).GetNote(0));
        DragMouse(head, {head.x(), PointOf({staff, 0, 0, 7}).y()});
        EXPECT_EQ(Stem(staff, 0, 0).GetNote(0)->GetPosition(), NotePositionAt(7)) << staff;
    }
    QTest::keyRelease(View().GetWidget(), Qt::Key_Shift);

    // Right after a file was opened, another window still has the keys.
    QWidget other;
    // The score window never receives this key press. The mouse events still carry Shift, and the
    // drag has to go by them.
    QTest::keyPress(&other, Qt::Key_Shift, Qt::ShiftModifier);
    const QPoint head = PointOf(*Stem(0, 0, 0).GetNote(0));
    DragMouse(head, {head.x(), PointOf({0, 0, 0, 2}).y()});
    EXPECT_EQ(Stem(0, 0, 0).GetNote(0)->GetPosition(), NotePositionAt(2));
    // Now the release comes without its press; the Insert tool must be back all the same.
    QTest::keyRelease(View().GetWidget(), Qt::Key_Shift);
    EXPECT_TRUE(Palette().HasMode(editmode::Insert));
    heldKeys = {};
}

TEST_F(Pointer, ADynamicGivesWayToANoteThatIsDragged)
{
    CDynaSymbolChunk& mark = InsertDynamic(Edit(), Measure(0, 1), CDynaSymbolChunk::Ff, PositionOf({0, 1, 0}));
    // The mark stands at step 13, in the way of the note that goes from step 4 to 14.
    mark.SetPitch(HeightAt(13));
    ShowScore();
    Run(commands::NudgeTool);
    const std::vector<uint8_t> before = Stored();
    const QPoint from = PointOfHead(1, 0);
    DragMouse(from, {from.x(), PointOf({0, 1, 0, 14}).y()});
    EXPECT_GT(mark.GetPitch(), Stem(0, 1, 0).GetTopNotePosition() * HeightOfStep);
    // One undo puts both the note and the mark back, so the mark's giving way belongs to the same
    // step.
    History().Undo();
    EXPECT_EQ(Stored(), before);
}

TEST_F(Pointer, EveryHandleOfEveryKindOfElementCanBeDraggedAndPutBack)
{
    Open(MakeScore("elements.enf", "elements.txt"));
    Run(commands::ZoomPageWidth);
    // The bytes of the untouched score are compared after each handle, so one that is not fully
    // undone is found at once.
    const auto before = Stored();
    int changes = 0;
    QTest::keyPress(View().GetWidget(), Qt::Key_Shift, Qt::ShiftModifier); // keeps the staff current
    // Builds the handles of all lines and returns pointers into them. The loop calls it again for
    // each index and keeps no pointer from an earlier pass, as editing and the new layout may
    // replace the items.
    const auto collectHandles = [&] {
        std::vector<const PaintItem*> handles;
        for (const SystemLine* line : Bars().GetPart().CollectLines()) {
            for (const auto& staffLine : line->GetStaffLines()) {
                staffLine->BuildHandles();
                handles.insert(handles.end(), staffLine->GetHandles().begin(), staffLine->GetHandles().end());
            }
        }
        return handles;
    };
    for (size_t index = 0; index < collectHandles().size(); ++index) {
        const PaintItem& handle = *collectHandles()[index];
        StaffLine& line = handle.GetStaffLine();
        const CPoint from = View().ToCanvas(CPoint::FromQPoint(PointOf(handle)));
        ScoreContext& editing = Context();
        // The events go straight to the context and not through the window, so the staff and the
        // canvas coordinates have to be supplied here.
        editing.SetCurrentStaffLine(line);
        // Handles 0, 5, 10 and so on are dragged with Control held as well, to cover that way of
        // dragging too.
        editing.OnLeftButtonDown(from, held::Shift | (index % 5 == 0 ? held::Control : 0));
        ASSERT_TRUE(editing.IsDragging()) << index;
        // Distances count from the start and do not add up: a short move, one far to the right and
        // down, one far to the left and up, then a moderate one where the drag ends.
        for (const CSize distance : {CSize(6, -9), CSize(400, 130), CSize(-2000, -300), CSize(14, 11)})
            editing.OnMouseMove(from + distance, held::LeftButton);
        editing.OnLeftButtonUp(from);
        ASSERT_LE(History().UndoCount(), 1U) << index;
        // Undo tells whether there was a step, which adds 1 or 0. A handle that does not change
        // anything is allowed.
        changes += History().Undo();
        Score().RelayoutParts();
        ASSERT_TRUE(Stored() == before) << index;
    }
    QTest::keyRelease(View().GetWidget(), Qt::Key_Shift);
    // More than half of the handles must have changed the score; otherwise the comparisons above
    // would pass with drags that do nothing.
    EXPECT_GT(changes, int(collectHandles().size()) / 2);
}

TEST_F(Pointer, ADragWhoseReleaseNeverComesStillEndsAsAStep)
{
    const QPoint handle = AddSlurAndFindHandle(CSlurChunkData::End);
    const size_t steps = History().UndoCount();
    PressMouse(handle);
    MoveMouse(PointOf({0, 1, 2.2, 14}));
    // Undo is refused while the drag still has its step open.
    EXPECT_FALSE(History().Undo());
    // The next move comes without a pressed button, which is how the drag learns that the release
    // was missed.
    heldButtons = {};
    MoveMouse(PointOf({0, 2, 0}));
    EXPECT_FALSE(Edit().IsStepOpen());
    EXPECT_EQ(History().UndoCount(), steps + 1);
    // The end was dropped behind beat 2 of bar 1: four chords in bar 0 and three in bar 1. The
    // later move to bar 2 only ends the drag, or the eighth chord would be covered too.
    EXPECT_EQ(Slur().CountCoveredChords(), 7);
    EXPECT_FALSE(Stem(0, 0, 1).IsHighlighted());

    Run(commands::Undo);
    PressMouse(handle);
    MoveMouse(handle + QPoint(0, -9));
    // Closes in the middle of another drag, with the document marked as unmodified just before.
    ActiveDocument()->SetModified(false);
    Run(commands::Close);
    EXPECT_EQ(CountWindows(), 0);
}

TEST_F(Pointer, TheMarkersOfTheRulersEndWhereTheyAreDropped)
{
    struct Row
    {
        const char* name;
        bool vertical;
        int id;
        int distance;
    };
    const Row rows[] = {{"left indent", false, 0x100, 60},    {"right indent", false, 0x200, -40},
                        {"names", false, 0x300, -20},         {"top of the line", true, 0x400, 12},
                        {"first staff", true, 0x500, 15},     {"second staff", true, 0x501, -20},
                        {"size of a staff", true, 0x600, 12}, {"end of the line", true, 0x701, 30}};
    Run(commands::PartNumbers);
    const auto before = Stored();
    MoveMouse(PointOf({0, 0, 0}));
    // The marker of the second staff stands at its top line, step 8, give or take rounding.
    EXPECT_NEAR(PointOfMarker(true, 0x501).y(), PointOf({1, 0, 0, 8}).y(), 2);
    for (const Row& row : rows) {
        const QPoint from = PointOfMarker(row.vertical, row.id);
        const QPoint to = from + (row.vertical ? QPoint(0, row.distance) : QPoint(row.distance, 0));
        DragMouse(from, to);
        // The marker is looked up again after the drag; one pixel is left for rounding between
        // window and score.
        EXPECT_LE((PointOfMarker(row.vertical, row.id) - to).manhattanLength(), 1) << row.name;
        // The distances are small enough that the line keeps its three bars, so the same marker
        // can be found again.
        EXPECT_EQ(LineOf(0, 0).GetMeasures().size(), 3U) << row.name;
        // Puts the score back, so that each row starts from the same layout.
        Run(commands::Undo);
        ASSERT_EQ(Stored(), before) << row.name;
    }
}

TEST_F(Pointer, InThePreviewTheMarginsEndWhereTheyAreDropped)
{
    DocumentPageSetup setup = Bars().GetPart().pageSetup;
    setup.AddRecognizedPage(setup.GetPageFormat(0)); // only scanned pages have margins of their own
    CDialogDocumentPageSetup::ConvertToCenterOnPage(setup);
    ASSERT_TRUE(ApplyPageSetup(Context(), setup, &Bars().GetPart()));
    // Taken after the page setup was applied, so the undos at the end stop there and do not remove
    // the setup itself.
    const auto before = Stored();
    Run(commands::PrintPreview);
    for (const auto& [id, way] :
         {std::pair{0x800, QPoint(0, 20)}, {0x900, {0, -20}}, {0xC00, {15, 0}}, {0xD00, {-15, 0}}}) {
        // The direction tells the ruler: a way without an x part moves a marker on the vertical
        // one.
        const bool vertical = way.x() == 0;
        const QPoint from = PointOfMarker(vertical, id);
        DragMouse(from, from + way);
        EXPECT_LE((PointOfMarker(vertical, id) - from - way).manhattanLength(), 1) << id;
    }
    Run(commands::MainView);
    // One undo for each of the four drags, done after leaving the preview.
    for (int margin = 0; margin < 4; ++margin)
        Run(commands::Undo);
    EXPECT_TRUE(Stored() == before);
}

TEST_F(Pointer, StrokesRedrawVelocitiesAndTempo)
{
    const auto before = Stored();
    const auto velocityOf = [&](size_t index) { return Stem(0, 0, index).GetVerticalEvent()->AveragePlayedVelocity(); };
    Run(commands::PaletteNote8th);
    Run(commands::ShowVelocityControllers);
    // The eighth note was chosen, but while the curves are shown there is no current tool, so
    // strokes do not insert notes. Esc at the end hides the curves and gives the eighth note back.
    EXPECT_EQ(Palette().GetCurrentTool(), 0U);
    // The stroke rises from step -3 to 12 across the four chords, so the first gets a low velocity
    // and the last a high one.
    DragMouse(PointOf({0, 0, -0.35, -3}), PointOf({0, 0, 3.5, 12}));
    EXPECT_LT(velocityOf(0), 40);
    EXPECT_GT(velocityOf(3), 90);
    Run(commands::Undo);
    EXPECT_EQ(Stored(), before);

    Run(commands::ShowTempoControllers);
    for (const int step : {12, -2}) { // the second one takes the place of the first
        DragMouse(PointOf({0, 1, -0.2, step}), PointOf({0, 1, 3.5, step}));
        const auto* last = static_cast<CTempoRubatoChunk*>(Measure(0, 1).FindLastChunkByTag(tags::TempoRubato));
        ASSERT_NE(last, nullptr);
        // Step 4 means no deviation. Step 12 gives 8 * 300 / 22 = 109 and step -2 gives -6 * 300 /
        // 22 = -81, in whole numbers.
        EXPECT_NEAR(last->GetRubato(), (step - 4) * 300 / 22, 8);
        // Four chords and at most six tempo marks. If the second stroke were added to the first,
        // there would be more.
        EXPECT_LE(Measure(0, 1).GetChunks().size(), 4U + 6U);
    }
    Run(commands::ResetTempo);
    EXPECT_EQ(Measure(0, 1).FindChunkByTag(tags::TempoRubato), nullptr);

    QTest::keyClick(View().GetWidget(), Qt::Key_Escape);
    EXPECT_FALSE(Context().GetCurves().AreShown());
    EXPECT_EQ(Palette().GetCurrentTool(), commands::PaletteNote8th);
}

TEST_F(Pointer, TheHandMovesThePageAndTheGlassZooms)
{
    Run(commands::HandTool);
    DragMouse({500, 400}, {500, 250});
    // The page follows the hand: pulling it up by 150 pixels scrolls down by 150.
    EXPECT_EQ(View().GetDeviceScrollPosition().y, 150);

    Run(commands::ZoomTool);
    DragMouse({200, 200}, QPoint(200, 200) + QPoint(Canvas().width() / 3, 60));
    // A frame a third as wide as the window is enlarged to fill it, which makes 300 percent.
    EXPECT_NEAR(View().GetZoomPercent(), 300, 15);
    ClickAt({300, 300}, Qt::RightButton);
    // A right click zooms out by the square root of two: 300 / 1.414 is about 212.
    EXPECT_NEAR(View().GetZoomPercent(), 212, 12);
    Run(commands::ZoomTool);
    // Choosing the glass a second time puts it away and returns to the hand that was used before.
    EXPECT_TRUE(Palette().HasMode(editmode::Hand));
}

TEST_F(Pointer, WhatIsScrolledIntoViewLooksAsIfAllWasDrawnAnew)
{
    Run(commands::Zoom400);
    for (const CPoint position : {CPoint(300, 100), CPoint(437, 291), CPoint(401, 13), CPoint(120, 400)}) {
        View().ScrollToPosition(position);
        const QImage scrolled = Shown();
        // Forces a complete redraw at the same position, to compare with the picture that
        // scrolling left.
        View().InvalidateView();
        const QImage anew = Shown();
        int differing = 0;
        for (int y = 0; y < anew.height(); ++y)
            for (int x = 0; x < anew.width(); ++x)
                differing += scrolled.pixel(x, y) != anew.pixel(x, y);
        EXPECT_LT(differing, 10) << position.x; // a curve that is cut may be smoothed a little differently
    }
}

TEST_F(Pointer, ASecondWindowFollowsEveryEdit)
{
    // Kept from the start, because Canvas() means the new window once it has been opened.
    QWidget& firstCanvas = Canvas();
    Run(commands::NewWindow);
    Run(commands::TileWindows);
    ASSERT_NE(&Canvas(), &firstCanvas);
    const QImage before = firstCanvas.grab().toImage();
    Run(commands::SelectAll);
    QTest::keyClick(View().GetWidget(), Qt::Key_Down, Qt::ControlModifier);
    // The selection goes so that its highlight plays no part in the comparison, and the views are
    // then told to catch up.
    Context().ClearSelection(true);
    Context().NotifyViews();
    EXPECT_NE(firstCanvas.grab().toImage(), before);
    Run(commands::Undo);
    EXPECT_EQ(firstCanvas.grab().toImage(), before);
}

TEST_F(Pointer, GoingLineByLineCrossesPagesAndParts)
{
    using Stride = ScoreContext::Stride;
    AddBars(30);
    Score().InsertPartWithUndo(Edit(), 1);
    ShowScore();
    const auto& pages = Score().GetPages();
    ASSERT_GT(pages.size(), 2U);
    EXPECT_FALSE(Context().CanGo(Stride::Line, false));
    // The inserted part lies on the last page, and its first line is also the last of the score,
    // so there is no line further on.
    Context().Go(Stride::Part, true);
    EXPECT_EQ(&Context().GetCurrentPage(), pages.back());
    EXPECT_FALSE(Context().CanGo(Stride::Line, true));
    Context().Go(Stride::Line, false);
    // One line back from the start of the second part is the end of the first, whose thirty bars
    // end with index 29.
    EXPECT_EQ(Context().GetCurrentSystemLine().LastBar().GetIndex(), 29);
    EXPECT_TRUE(Canvas().rect().contains(PointOf({0, 29, 0})));

    Context().Go(Stride::Part, true);
    Run(commands::Undo); // the page that was current has gone
    // Undoing the insertion removes the current page, so the context must move to a page that
    // still exists.
    EXPECT_EQ(&Context().GetCurrentPage(), pages.back());
}

TEST_F(Pointer, SoundingNotesLightUpAndTheWindowFollowsThem)
{
    AddBars(30);
    // Bar 28 is far below the part of the score that is shown first, so the note can come into
    // view only if the window scrolls.
    const CNoteChunk& late = *AddNote({1, 28, 0}).GetNote(0);
    ShowScore();
    Context().ShowSoundingNote(late, true);
    EXPECT_TRUE(Canvas().rect().contains(PointOf(late)));
    const QImage lit = Shown();
    Context().ShowSoundingNote(late, false);
    // Switching the note off must change the picture again, with the window still at the same
    // place.
    EXPECT_NE(Shown(), lit);
}

TEST_F(Pointer, APictureForTheClipboardIsBlackAndWhiteAndOfBoundedSize)
{
    Run(commands::SelectAll);
    Context().CopyRegionAsPicture(Context().GetSelection().bounds);
    const QImage page = QGuiApplication::clipboard()->image();
    EXPECT_EQ(page.size(), Context().GetPageRect().GetSize().ToQSize());
    EXPECT_TRUE(page.allGray());
    // Scaling the picture down to a single pixel averages it; a value below 255 proves that
    // something was drawn on the white.
    EXPECT_LT(qGray(page.scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).pixel(0, 0)), 255);

    // A region far larger than a page must not lead to a picture of the same size: the height is
    // kept below 7000 pixels.
    Context().CopyRegionAsPicture({0, 0, 40000, 90000});
    EXPECT_LT(QGuiApplication::clipboard()->image().height(), 7000);
}

} // namespace vx

/*
 * Sets up a known score in the running program and lets a test act on it as a user would. The
 * setup goes through the document's transaction, and the score, transaction and history are looked
 * up in the active document at each call. A place given as staff, bar, beat and step becomes a
 * position in the layout, then a point in the canvas, and mouse events go there with the buttons
 * and keys held at that moment. After direct edits, ShowScore brings the window up to date.
 */
#pragma once

#include "App/ProgramTest.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/PointsInScore.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QAbstractScrollArea>

namespace vx {

/// The program with a score in its window, and a user with mouse and keys. The score has a treble and a bass staff of
/// six empty bars in 4/4, three to a line.
class EditorTest : public ProgramTest
{
protected:
    /// A place in the score. A bar has four beats; steps count from the bottom line of the staff.
    struct At
    {
        // Counts from 0, as the bar does: staff 0 has the treble clef, staff 1 the bass clef.
        int staff;
        int bar;
        // From 0, and fractions or negative values are fine: -0.3 lies a little before the first
        // beat.
        double beat;
        // Even steps are lines and odd ones spaces, so 4 is the middle line.
        int step = 4;
    };

    void SetUp() override
    {
        Start({MakeScore("edited.enf")});
        PaletteManager::Instance().SetModeBits(editmode::AutoSpacing, 0); // notes stay where a test puts them
        app->GetFrame()->showNormal();
        app->GetFrame()->resize(1100, 800);
        app->SetPageBool(app_setting::NoAutomaticSymbolSelector, true);
        Score().InsertPartWithUndo(Edit(), 0);
        // Deletes from the back, so the part just inserted at index 0 is the one that stays.
        while (Score().GetParts().size() > 1)
            Score().DeletePartWithUndo(*Score().GetParts().back(), Edit());
        // Comes before AddBars, whose loop over the measures must reach both staves.
        Bars().InsertStaffWithUndo(Edit(), CStaff::Normal, 1);
        AddBars(6);
        Bars().GetSystem(0)->SetTimeSignatureWithUndo(Edit(), 4, 4);
        CClefChunk::Insert(Edit(), Measure(0, 0), 0, CClefChunk::Treble);
        CClefChunk::Insert(Edit(), Measure(1, 0), 0, CClefChunk::Bass);
        ShowScore();
    }

    CVexmora4View& View() const { return static_cast<CVexmora4View&>(*app->GetActiveView()); }
    ScoreContext& Context() const { return *View().GetContext(); }
    QWidget& Canvas() const
    {
        // Qt scroll areas get their mouse events through the viewport, so a window put into
        // viewUnderMouse must have a scroll area as its widget.
        const CWnd* window = viewUnderMouse ? viewUnderMouse.Get() : app->GetActiveView();
        return *static_cast<QAbstractScrollArea*>(window->GetWidget())->viewport();
    }
    QImage Shown() const { return Canvas().grab().toImage(); }

    // The score

    CScore& Score() const { return ActiveDocument()->GetScore(); }
    CEditTransaction& Edit() const { return ActiveDocument()->GetTransaction(); }
    CUndoHistory& History() const { return ActiveDocument()->GetHistory(); }
    CSystemManager& Bars() const { return Score().GetParts().front()->GetSystemManager(); }
    CMeasure& Measure(int staff, int bar) const { return *Bars().GetSystem(bar)->GetMeasure(staff); }

    std::vector<uint8_t> Stored() const
    {
        CEnfOutStream stream;
        Score().Write(stream);
        return stream.GetBytes();
    }

    // The total is the count to reach, not the number to add. Bars that were there already get the
    // same width and spacing as the new ones.
    void AddBars(int total) const
    {
        while (Bars().GetSystemCount() < total)
            Bars().InsertSystemWithUndo(Edit(), Bars().GetSystemCount(), false);
        for (const auto& bar : Bars().GetSystems()) {
            bar->ResizeWithUndo(Edit(), 19000);
            for (const auto& measure : bar->GetMeasures()) {
                measure->SetVisibleWithUndo(Edit(), true);
                measure->SetSpacingWithUndo(Edit(), 4000, 4500, 609);
            }
        }
    }

    // Beat 0 gives 3000 and beat 2 gives 17800. Only the beat counts here, so notes on the same
    // beat line up in both staves.
    static int32_t PositionOf(At at) { return int32_t(3000 + at.beat * 7400); }

    /// Writes a quarter note. Call ShowScore when all are there.
    CStemChunk& AddNote(At at) const
    {
        CVerticalEventChunk& event = InsertVerticalEvent(Edit(), Measure(at.staff, at.bar), PositionOf(at));
        CStemChunk& stem = *GetOrInsertStem(Edit(), event, -1, duration::Quarter);
        InsertNote(Edit(), stem, NotePositionAt(at.step));
        return stem;
    }

    // The index counts the vertical events of the measure, not its stems. Of that event the first
    // stem is taken.
    CStemChunk& Stem(int staff, int bar, size_t index) const
    {
        return *Measure(staff, bar).CollectVerticalEvents().at(index)->CollectStems().at(0);
    }

    void ShowScore() const
    {
        View().ShowEditedScore();
        Settle();
    }

    // Points in the window

    StaffLine& LineOf(int staff, int bar) const
    {
        Context(); // lays out what has changed
        const CMeasure& measure = Measure(staff, bar);
        StaffLine& line = *Bars().GetPart().FindSystemLineOfBar(measure.GetSystem())->FindStaffLine(measure.GetStaff());
        line.EnsureDisplayItems();
        return line;
    }

    QPoint PointOn(const StaffLine& line, int x, int height) const
    {
        return PointOnLine(View(), Score(), line, x, height);
    }

    QPoint PointOf(At at) const
    {
        // Must come before GetDrawnX is read, because LineOf brings the layout up to date.
        const StaffLine& line = LineOf(at.staff, at.bar);
        const CMeasure& measure = Measure(at.staff, at.bar);
        return PointOn(line, measure.GetDrawnX() + measure.XOfPosition(PositionOf(at)), HeightAt(at.step));
    }

    QPoint PointOf(const CChunk& chunk) const
    {
        Context();
        // The chunk is not asked for its line, so the items of all lines are made before its first
        // handle is fetched.
        for (SystemLine* line : Bars().GetPart().CollectLines())
            for (const auto& staffLine : line->GetStaffLines())
                staffLine->EnsureDisplayItems();
        return PointOnItem(View(), Score(), *chunk.GetFirstHandleItem());
    }

    QPoint PointOf(const PaintItem& handle) const
    {
        return PointOnLine(View(), Score(), handle.GetStaffLine(), handle.x, handle.y,
                           HasPrintedHeight(handle.GetChunk()));
    }

    // The mouse

    void MoveMouse(QPoint point) { SendMouse(QEvent::MouseMove, point, Qt::NoButton); }

    void PressMouse(QPoint point, Qt::MouseButton button = Qt::LeftButton)
    {
        MoveMouse(point);
        // Qt counts a button as held in its own press event but no longer in its release event, so
        // both methods change heldButtons before sending.
        heldButtons |= button;
        SendMouse(QEvent::MouseButtonPress, point, button);
    }

    void ReleaseMouse(QPoint point, Qt::MouseButton button = Qt::LeftButton)
    {
        heldButtons &= ~button;
        SendMouse(QEvent::MouseButtonRelease, point, button);
    }

    void ClickAt(QPoint point, Qt::MouseButton button = Qt::LeftButton) { DragMouse(point, point, button, 0); }

    void DragMouse(QPoint from, QPoint to, Qt::MouseButton button = Qt::LeftButton, int moves = 4)
    {
        PressMouse(from, button);
        // With 4 moves over 40 pixels the mouse stops at 10, 20, 30 and 40, so the last move ends
        // on the target. With 0 moves, as in ClickAt, the loop and its division are skipped.
        for (int move = 1; move <= moves; ++move)
            MoveMouse(from + (to - from) * move / moves);
        ReleaseMouse(to, button);
    }

    WndPointer viewUnderMouse; ///< Null for the active one.
    Qt::MouseButtons heldButtons;
    // Set by the test. They go with each mouse event until the test clears them.
    Qt::KeyboardModifiers heldKeys;

private:
    void SendMouse(QEvent::Type type, QPoint point, Qt::MouseButton button)
    {
        QMouseEvent event(type, point, button, heldButtons, heldKeys);
        QCoreApplication::sendEvent(&Canvas(), &event);
        Settle();
    }
};

} // namespace vx

// Mouse and keys. The view keeps what concerns the rulers and moving about, and hands the rest to its context.

#include "App/Vexmora4Doc.h"
#include "Framework/Commands/Menu.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Windows/Cursor.h"
#include "Framework/Windows/SystemCursors.h"
#include "Framework/Windows/VirtualKeys.h"
#include "ImageEditor/ZoomWnd.h"
#include "MIDI/Midi.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Resources/Commands.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/Palettes/PaletteWindows.h"
#include "UI/ScoreView/ControllerCurves.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/RulerMarkers.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QGuiApplication>
#include <QKeyEvent>

#include <algorithm>

namespace vx {

namespace {

constexpr MenuId ScoreMenu = 22502;
constexpr TextId ScoreMenuTitle = 24764;
// About 33 scrolling steps a second.
constexpr int AutoScrollInterval = 30; // milliseconds
// Masks the buttons out of the flags in OnMouseMove, which treats them differently from Shift and
// Control.
constexpr uint32_t MouseButtons = held::LeftButton | held::RightButton;

/// The tools that have no use for the right button leave it to the menu.
bool RightButtonOpensMenu()
{
    // In Properties mode the menu opens whatever the tool is; in the Insert and Delete modes it
    // does so only while the current tool is 0.
    return Palette().HasMode(editmode::Properties) ||
           (Palette().HasMode(editmode::Insert | editmode::Delete) && Palette().GetCurrentTool() == 0);
}

/// How far a coordinate lies before or behind a stretch; 0 within it.
int DistanceOutside(int coordinate, int from, int to)
{
    // At most one of the two terms differs from 0. For a stretch from 20 to 600, 5 gives -15, 300
    // gives 0 and 630 gives 30, so the sign tells the direction.
    return std::min(coordinate - from, 0) + std::max(coordinate - to, 0);
}

} // namespace

// The mouse

ScoreContext* CVexmora4View::GetContextForMouse()
{
    // The handlers that act at the mouse ask here and not GetContext, which keeps editing tools
    // from working on the scanned pages. Null can also mean that the view has no context at the
    // moment.
    return !isImagePane || Palette().HasMode(editmode::ViewingTools) ? GetContext() : nullptr;
}

ScoreRuler* CVexmora4View::FindDraggedRuler()
{
    return horizontalRuler.IsDragging() ? &horizontalRuler : verticalRuler.IsDragging() ? &verticalRuler : nullptr;
}

void CVexmora4View::OnLeftButtonDown(uint32_t flags, CPoint point)
{
    ScoreContext* editing = GetContextForMouse();
    // A score pane without a context gets here too. It is its own score pane, so the inner test
    // then fails as well and the click is dropped without a message.
    if (editing == nullptr) {
        if (ScoreContext* score = GetScorePane().GetContext(); score != nullptr && !score->GetTyping().IsActive())
            score->GetTyping().RefuseClick(QObject::tr("This is the scanned page: click into the score"));
        return;
    }
    if (IsOnCanvas(point)) {
        if ((flags & held::Shift) != 0) // Before this click, another window may have had the keys.
            BeginNudging();
        // Set for presses on the canvas, not on a ruler. OnMouseMove relies on this to tell which
        // button counts as held.
        heldKeys = flags;
        lastPress = mousePosition = point;
        editing->OnLeftButtonDown(ToCanvas(point), flags);
    }
    else if (!editing->GetTyping().IsEditingText()) {
        // The ruler is brought up to date first, so that the drag takes hold of a marker where it
        // is now. In the corner where both rulers meet, the horizontal one gets the press.
        UpdateRulers(*editing);
        (point.y < reserved.cy ? horizontalRuler : verticalRuler).BeginDrag(point);
    }
    RefreshToolCursor();
}

void CVexmora4View::OnLeftButtonUp(uint32_t flags, CPoint point)
{
    heldKeys = flags;
    // Not GetContextForMouse: a release has to arrive even if the tool has changed since the
    // press, or a drag could stay open.
    ScoreContext* editing = GetContext();
    if (ScoreRuler* ruler = FindDraggedRuler()) {
        // EndDrag runs before the tests, so the ruler is let go even when there is no marker to
        // apply or no context to apply it to.
        if (const std::optional<RulerMarker> marker = ruler->EndDrag(); marker && editing != nullptr)
            ApplyRulerDrag(*editing, marker->id, marker->position);
    }
    else if (editing != nullptr) {
        editing->OnLeftButtonUp(ToCanvas(point));
    }
    // Moves were handled as part of the drag until now. This has the context look afresh at what
    // lies under the mouse.
    ShowChosenTool();
}

void CVexmora4View::OnRightButtonDown(uint32_t flags, CPoint point)
{
    ScoreContext* editing = GetContextForMouse();
    if (editing == nullptr || !IsOnCanvas(point))
        return;
    lastPress = mousePosition = point;
    // A text being edited or a drag under way keeps the right button for the context, even with a
    // tool that would open the menu.
    if (RightButtonOpensMenu() && !editing->GetTyping().IsEditingText() && !editing->IsDragging()) {
        // The context must know the place under the mouse before the menu opens. The return leaves
        // heldKeys untouched, so this press does not count as a held button.
        editing->TrackMouse(editing->PositionAt(ToCanvas(point)));
        return ShowScoreMenu(point);
    }
    heldKeys = flags;
    editing->OnRightButtonDown(ToCanvas(point), flags);
}

void CVexmora4View::OnRightButtonUp(uint32_t flags, CPoint point)
{
    heldKeys = flags;
    if (ScoreContext* editing = GetContext())
        editing->OnRightButtonUp(ToCanvas(point));
}

void CVexmora4View::ShowScoreMenu(CPoint windowPoint)
{
    // Stored here as well, because ScoreProperties opens the menu without a press, and
    // GetLastPress tells the commands where to act.
    lastPress = windowPoint;
    CMenu menu;
    LoadMenuById(menu, ScoreMenu);
    AddContextMenuTitle(menu, ResourceText(ScoreMenuTitle));
    // Done just before the menu appears, so that its entries are enabled according to the present
    // state of the score.
    GetAcceleratorManager().UpdateCommandStates();
    menu.TrackPopup(MapPointToScreen(windowPoint));
}

void CVexmora4View::OnMouseMove(uint32_t flags, CPoint point)
{
    CScrollZoomView::OnMouseMove(flags, point);
    // Worked out before the next line changes heldKeys. The left button must have gone down on the
    // canvas and still be down.
    const bool grabs = Palette().HasMode(editmode::Hand) && (heldKeys & flags & held::LeftButton) != 0;
    // Shift and Control are taken as they are now, but a button stays only if heldKeys already had
    // it. With heldKeys 0, a move with the left button and Shift leaves just Shift.
    heldKeys = flags & (heldKeys | ~MouseButtons); // a press on a ruler does not count
    ScoreContext* editing = GetContextForMouse();
    // A drag whose button is no longer down is ended here and its marker dropped; only
    // OnLeftButtonUp applies one.
    if (ScoreRuler* ruler = FindDraggedRuler()) {
        (flags & held::LeftButton) != 0 ? ruler->Drag(point) : void(ruler->EndDrag());
        Invalidate();
    }
    else if (grabs) {
        // The page follows the hand: a mouse 10 further to the right gives an offset of -10. Then
        // lastPress moves along, so that the next event scrolls by the new distance alone.
        ScrollByOffset(lastPress - point, true);
        lastPress = point;
    }
    else if (editing != nullptr && (IsOnCanvas(point) || editing->IsDragging())) {
        // A drag goes on over the rulers and beyond the window, where IsOnCanvas alone would have
        // stopped it.
        editing->OnMouseMove(ToCanvas(point), flags);
        FollowMouseInScanView(ToCanvas(point));
        // The flag keeps further moves from starting the timer again. It takes the result of
        // StartTimer, so after a failure the next move tries once more.
        if (editing->HasRubberBand() && !GetVisibleCanvas().Contains(ToCanvas(point)) && !scrollsByItself)
            scrollsByItself = StartTimer(AutoScrollTimer, AutoScrollInterval);
    }
    else if (editing != nullptr) {
        // Over a ruler the context is treated as if the mouse had left the window.
        editing->OnMouseLeave();
    }
}

/// While a rubber band is drawn beyond the window: the farther away the mouse is, the faster.
void CVexmora4View::ScrollTowardMouse()
{
    ScoreContext* editing = GetContext();
    const CRect window = GetClientArea();
    // The stretch begins behind the rulers, so a mouse over a ruler scrolls back as one beyond the
    // window's edge does.
    const CSize distance(DistanceOutside(mousePosition.x, reserved.cx, window.right),
                         DistanceOutside(mousePosition.y, reserved.cy, window.bottom));
    // The timer ends with the rubber band, with the context, or as soon as the mouse is back over
    // the canvas. OnMouseMove starts it again if needed.
    if (editing == nullptr || !editing->HasRubberBand() || distance == CSize()) {
        StopTimer(AutoScrollTimer);
        scrollsByItself = false;
    }
    else if (ScrollByOffset({distance.cx / 2, distance.cy / 2}, true)) {
        // The mouse may stand still while the canvas moves under it, so the band is drawn on to
        // the new point. Each tick scrolls by half the distance: 40 beyond the right edge gives
        // 20.
        editing->OnMouseMove(ToCanvas(mousePosition), heldKeys);
    }
}

void CVexmora4View::OnMouseLeave()
{
    if (ScoreContext* editing = GetContext())
        editing->OnMouseLeave();
}

bool CVexmora4View::OnMouseWheel(uint32_t flags, int delta, CPoint screenPoint)
{
    // The base class scrolls or zooms first, since ToCanvas depends on the new position. The move
    // that follows leaves out Control, which belonged to the turn of the wheel.
    const bool handled = CScrollZoomView::OnMouseWheel(flags, delta, screenPoint);
    // Other music is under the mouse now.
    if (ScoreContext* editing = GetContextForMouse(); editing && IsOnCanvas(mousePosition))
        editing->OnMouseMove(ToCanvas(mousePosition), flags & ~held::Control);
    return handled;
}

// Its cursor

bool CVexmora4View::OnCursorRequest(CWnd*, int, uint32_t)
{
    RefreshToolCursor();
    return true;
}

void CVexmora4View::RefreshToolCursor()
{
    const ScoreContext* editing = GetContextForMouse();
    // A drag under way keeps the tool's cursor beyond the canvas, while a ruler being dragged
    // shows the arrow everywhere.
    if (editing == nullptr || FindDraggedRuler() != nullptr || !(IsOnCanvas(mousePosition) || editing->IsDragging()))
        ApplyCursor(LoadThemeCursor(system_cursor::Arrow));
    else
        ApplyCursor(Palette().GetCursor(editing->GetCurves().AreShown(), (heldKeys & held::LeftButton) != 0));
}

// Keys

bool CVexmora4View::IsTyping()
{
    // The order matters: the stored context is tested before it is used, and GetContext, which
    // brings it in step with the layout, is asked last and only if there is typing.
    return context && !GetScoreDocument().IsBusy() && context->GetTyping().IsActive() && GetContext() != nullptr;
}

bool CVexmora4View::HoldsLetters()
{
    // Asked of the score pane, so that the answer is the same when the image pane has the keys.
    const ScoreContext* editing = GetScorePane().GetContext();
    return editing != nullptr && (editing->GetTyping().IsActive() || editing->GetTyping().IgnoresLetters());
}

void CVexmora4View::EndTyping()
{
    if (IsTyping())
        context->GetTyping().End();
}

void CVexmora4View::InterruptTyping()
{
    if (IsTyping())
        context->GetTyping().Interrupt();
}

/// Other windows neither show nor print a text while it is edited here. Whoever has clicked the bar of another one may
/// type on, and means no commands there either.
void CVexmora4View::LeaveTypingFor(CView& next)
{
    // Must be read before EndTyping, after which IsTyping would be false. A button that is still
    // down shows that a click has brought the change of window.
    const bool byClick = IsTyping() && QGuiApplication::mouseButtons() != Qt::NoButton;
    EndTyping();
    // Null after a change by keyboard, or when the next view is no score view; then no letters are
    // ignored.
    auto* other = byClick ? DynamicDowncast<CVexmora4View>(&next) : nullptr;
    if (ScoreContext* editing = other != nullptr ? other->GetScorePane().GetContext() : nullptr)
        editing->GetTyping().IgnoreLetters();
}

/// Those that finish what is being typed: after saving the user thinks that it is safe.
static bool SavesOrCloses(const QKeyEvent& event)
{
    if (event.matches(QKeySequence::Save) || event.matches(QKeySequence::Close))
        return true;
    const QKeySequence pressed(event.key() | int(event.modifiers()));
    // Exit is looked up by the shortcuts its action has now, so a key that has been assigned anew
    // is recognised too.
    return GetAcceleratorManager().FindOrAddAction(commands::Exit).shortcuts().contains(pressed);
}

/// As Alt and the letter of a menu do. Together with Ctrl, Alt reaches the third sign of a key instead.
static bool OpensMenu(const QKeyEvent& event)
{
    return (event.modifiers() & (Qt::AltModifier | Qt::ControlModifier)) == Qt::AltModifier;
}

/// While the user types, letters are text and no commands. The clipboard's keys stay commands, and so do those for
/// saving and closing, and for the menus.
bool CVexmora4View::TakesKeyFromShortcuts(const QKeyEvent& event)
{
    const ScoreContext* editing = GetScorePane().GetContext();
    if (editing == nullptr)
        return false;
    // Without typing, only keys that would give plain text are held back: B and Shift+B are, but
    // Ctrl+B stays a command. Escape is named because its event carries a text as well.
    if (!editing->GetTyping().IsActive())
        return editing->GetTyping().IgnoresLetters() && event.key() != Qt::Key_Escape && !event.text().isEmpty() &&
               (event.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier)) == 0;
    // Everything not listed here goes to the text, even Ctrl+Z, which therefore undoes nothing in
    // the score while the user types.
    return !event.matches(QKeySequence::Copy) && !event.matches(QKeySequence::Cut) &&
           !event.matches(QKeySequence::Paste) && !event.matches(QKeySequence::SelectAll) && !SavesOrCloses(event) &&
           !OpensMenu(event);
}

/// As long as Shift is held, the mouse moves things, whatever the tool is.
void CVexmora4View::BeginNudging()
{
    CVexmora4View& pane = GetScorePane();
    const ScoreContext* editing = pane.GetContext();
    // The test for Temporary also covers the repeats of a held Shift key, so that the nudge is
    // begun once.
    if (editing == nullptr || editing->IsPrintPreview() || editing->GetCurves().AreShown() ||
        editing->GetTyping().IsEditingText() || Palette().HasMode(editmode::Temporary))
        return;
    // OnKeyUp takes back both this and the temporary tool when Shift is released.
    pane.SwitchScanViewMode(CZoomWnd::ShowScore);
    Palette().BeginTemporaryNudge();
}

void CVexmora4View::OnKeyDown(uint32_t virtualKey, uint32_t repeats, uint32_t flags)
{
    // Keys work on the score pane's context whichever pane has them. Scrolling is left to this
    // pane.
    CVexmora4View& pane = GetScorePane();
    ScoreContext* editing = pane.GetContext();
    if (editing == nullptr)
        return;
    // Typing is asked before anything else, so arrows or Escape reach the score only if the text
    // has no use for them.
    if (editing->GetTyping().OnKey(virtualKey, QGuiApplication::keyboardModifiers().testFlag(Qt::ShiftModifier)))
        return;
    // Any key but Control gives up the rubber band with its selection, and then still does its own
    // work below.
    if (editing->HasRubberBand() && virtualKey != VirtualKeyControl) {
        editing->ClearSelection(true);
        NotifyAllViews();
    }

    const bool withControl = QGuiApplication::keyboardModifiers().testFlag(Qt::ControlModifier);
    switch (virtualKey) {
    case VirtualKeyEscape:
        // Escape undoes one thing at a time: first a drag, then the controller curves, and only
        // then does it leave the preview or turn to the properties tool.
        if (editing->CancelDrag())
            return;
        if (editing->GetCurves().AreShown())
            return editing->GetCurves().SetLook(ControllerCurves::Look::Invisible);
        return GetAcceleratorManager()
            .FindOrAddAction(editing->IsPrintPreview() ? commands::MainView : commands::ChoosePropertiesTool)
            .Execute();
    case VirtualKeyShift:
        BeginNudging();
        return pane.ShowChosenTool();
    case VirtualKeyCapsLock:
        return pane.Invalidate();
    case VirtualKeyPageUp:
    case VirtualKeyPageDown:
        // A drag ends on the page where it began, before another page becomes the current one.
        editing->EndDrag();
        return GoToPage(editing->GetPageIndex() + (virtualKey == VirtualKeyPageUp ? -1 : 1));
    case VirtualKeyHome:
        return OnVerticalScrollCode(scroll::Top, 0);
    case VirtualKeyEnd:
        return OnVerticalScrollCode(scroll::Bottom, 0);
    case VirtualKeyLeft:
    case VirtualKeyRight:
        // During playback the arrows move the music by a measure and do not scroll.
        if (editing->IsPlaying())
            return GetScoreDocument().GetMidi().GetPlaybackSession().SkipMeasures(virtualKey == VirtualKeyLeft ? -1
                                                                                                               : 1);
        return OnHorizontalScrollCode(virtualKey == VirtualKeyLeft ? scroll::LineUp : scroll::LineDown, 0);
    case VirtualKeyUp:
    case VirtualKeyDown:
        // With Control the selected notes go up or down by 1; without it the same keys scroll.
        if (withControl)
            return editing->ShiftSelectedNotes(virtualKey == VirtualKeyUp ? 1 : -1);
        return OnVerticalScrollCode(virtualKey == VirtualKeyUp ? scroll::LineUp : scroll::LineDown, 0);
    default:
        return CScrollZoomView::OnKeyDown(virtualKey, repeats, flags);
    }
}

void CVexmora4View::OnChar(uint32_t character, uint32_t repeats, uint32_t flags)
{
    ScoreContext* editing = GetScorePane().GetContext();
    if (editing == nullptr || !editing->GetTyping().OnChar(character))
        CScrollZoomView::OnChar(character, repeats, flags);
}

void CVexmora4View::OnKeyUp(uint32_t virtualKey, uint32_t repeats, uint32_t flags)
{
    // Runs without asking whether BeginNudging had taken effect, so that no release of Shift can
    // leave the temporary tool behind.
    if (virtualKey == VirtualKeyShift) {
        GetScorePane().SwitchScanViewMode(CZoomWnd::ShowImage);
        Palette().EndTemporaryNudge();
    }
    // Comes after the end of the nudge, so that the cursor and the mark under the mouse are those
    // of the tool that is back.
    if (virtualKey == VirtualKeyShift || virtualKey == VirtualKeyCapsLock)
        GetScorePane().ShowChosenTool();
    CScrollZoomView::OnKeyUp(virtualKey, repeats, flags);
}

/// The new tool may work on something else under the mouse than the old one did.
void CVexmora4View::ShowChosenTool()
{
    // Left out during a drag or while a text is edited: the move below carries no buttons and
    // would disturb either.
    if (ScoreContext* editing = GetContextForMouse();
        editing && !editing->IsDragging() && !editing->GetTyping().IsEditingText()) {
        // Both tests are needed, because mousePosition keeps the last known place even after the
        // mouse has gone elsewhere.
        if (GetCanvas()->underMouse() && IsOnCanvas(mousePosition))
            editing->OnMouseMove(ToCanvas(mousePosition), 0);
        else
            editing->OnMouseLeave();
    }
    // A nudge lasts only while Shift is held, so it does not bring up the tool's dialogs.
    if (!Palette().HasMode(editmode::Temporary | editmode::UpdatingPalette))
        PaletteWindows::Instance().ShowCustomDialogs();
    RefreshToolCursor();
    Invalidate();
}

} // namespace vx

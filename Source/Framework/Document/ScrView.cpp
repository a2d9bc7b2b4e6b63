/*
 * Scrolls a view inside a Qt scroll area. The two bars hold the scroll position, and the view
 * keeps no copy of it. A scroll action goes to the splitter when the parent is one, otherwise to
 * the view; its code becomes a target position, and ScrollByOffset limits that, moves the bars and
 * asks for a repaint. PrepareContext then turns the position into the origin for drawing.
 * SetScrollExtents must run again when the contents, the line size or the room change, since page
 * and range depend on them.
 */
#include "Framework/Document/ScrView.h"

#include "Framework/Controls/VXQtScrollArea.h"
#include "Framework/GDI/DC.h"
#include "Framework/WinApi/ControlID.h"
#include "Framework/Windows/Qt2MfcEventFilter.h"
#include "Framework/Windows/SplitterWnd.h"

#include <QLayout>
#include <QMdiSubWindow>
#include <QScrollBar>

#include <algorithm>
#include <limits>

namespace vx {

namespace {

constexpr uint32_t Unchanged = 0xFF; ///< instead of a scroll code, for the other direction

/// Adds a turn of the wheel to what is left of those before, and answers the whole steps in it. Touchpads and fine
/// wheels turn by less than a notch at a time.
int TakeSteps(int& rest, int turn)
{
    constexpr int Notch = 120;
    rest += turn;
    // The division rounds towards zero, so both directions behave alike. Turns of 50 and 80 give
    // no step and then one, with 10 left over; a turn of -50 gives none and leaves -50.
    const int steps = rest / Notch;
    rest -= steps * Notch;
    return steps;
}

// The result may lie outside the range, as Bottom does on purpose; ScrollByOffset brings it back.
// Unchanged falls to the default and keeps the current position.
int TargetOf(uint32_t code, int current, int position, int line, int page)
{
    switch (code) {
    case scroll::LineUp:
        return current - line;
    case scroll::LineDown:
        return current + line;
    case scroll::PageUp:
        return current - page;
    case scroll::PageDown:
        return current + page;
    case scroll::ThumbTrack:
        return position;
    case scroll::Top:
        return 0;
    case scroll::Bottom:
        return std::numeric_limits<int>::max();
    default:
        return current;
    }
}

} // namespace

CScrView::CScrView() { typeTag = tag::View; }

// Null before the widget is made and after it has gone, so callers have to check.
VXQtScrollArea* CScrView::GetScrollArea() const { return qobject_cast<VXQtScrollArea*>(widget); }

QWidget* CScrView::GetCanvas() const
{
    const VXQtScrollArea* area = GetScrollArea();
    return area ? area->viewport() : nullptr;
}

bool CScrView::CreateQtWidget(QWidget* container, CreateRecord&)
{
    auto* area = new VXQtScrollArea(container, *this);
    controlWidget = area;
    // In a document window the area goes into the layout of the content widget, which then keeps
    // it at full size.
    if (auto* subWindow = qobject_cast<QMdiSubWindow*>(container))
        subWindow->widget()->layout()->addWidget(area);

    // In a Qt scroll area the mouse acts on the viewport, while the keyboard focus is with the
    // area itself. The events are therefore taken from two widgets.
    RouteQtEvents({QEvent::MouseButtonPress, QEvent::MouseButtonRelease, QEvent::MouseButtonDblClick, QEvent::MouseMove,
                   QEvent::Leave, QEvent::Resize, QEvent::Wheel, VXQtSetCursorEvent::EventType},
                  area->viewport());
    RouteQtEvents(
        {QEvent::KeyPress, QEvent::KeyRelease, QEvent::InputMethod, QEvent::FocusIn, VXQtCharEvent::EventType}, area);

    // Index 0 is horizontal and 1 vertical throughout this class.
    scrollBars[0].AttachWidget(area->horizontalScrollBar());
    scrollBars[1].AttachWidget(area->verticalScrollBar());
    for (CScrollBar& bar : scrollBars)
        bar.MarkSubclassed();
    // The bars are members of this view, so the connections end with them and the captured pointer
    // is not used for longer than the view exists.
    QObject::connect(&scrollBars[0], &CScrollBar::scrollActionTriggered,
                     [this](uint32_t code, int position, CScrollBar* bar) {
                         GetScrollReceiver().OnHorizontalScroll(code, position, bar);
                     });
    QObject::connect(&scrollBars[1], &CScrollBar::scrollActionTriggered,
                     [this](uint32_t code, int position, CScrollBar* bar) {
                         GetScrollReceiver().OnVerticalScroll(code, position, bar);
                     });
    return true;
}

CWnd& CScrView::GetScrollReceiver()
{
    // Looked up at each scroll, so it follows the present parent.
    CWnd* splitter = DynamicDowncast<CSplitterWnd>(GetParentWnd());
    return splitter ? *splitter : *this;
}

// The contents and their bars

void CScrView::SetScrollExtents(CSize contents, CSize line)
{
    // Stored even while there is no area, so that a later resize can apply them.
    contentSize = contents;
    lineSize = line;
    const VXQtScrollArea* area = GetScrollArea();
    if (!area)
        return;
    // The reserved part takes up room but does not scroll. It is added to ask how much room the
    // whole gets and then taken off again; what is left may be negative and is raised to 0.
    const QSize room = area->GetRoomFor(contents.ToQSize() + reserved.ToQSize()) - reserved.ToQSize();
    pageSize = CSize::FromQSize(room.expandedTo(QSize(0, 0)));

    const CPoint position = GetBarPositions();
    const auto fit = [](CScrollBar& bar, int whole, int page, int step) {
        ScrollInfo info;
        info.mask = ScrollInfo::Range | ScrollInfo::Page | ScrollInfo::LineStep;
        // The maximum is at least a page: contents of 300 in a page of 500 give 500, so there is
        // nothing to scroll.
        info.maximum = std::max(whole, page);
        info.page = page;
        // A line size of 0 would leave the arrow buttons without effect, so a step is at least 1.
        info.lineStep = std::max(step, 1);
        bar.ApplyScrollInfo(info);
    };
    fit(scrollBars[0], contents.cx, pageSize.cx, line.cx);
    fit(scrollBars[1], contents.cy, pageSize.cy, line.cy);
    // A smaller range can push the bars back, and then what is on the screen no longer fits their
    // position.
    if (GetBarPositions() != position)
        Invalidate();
}

void CScrView::OnSize(uint32_t, int, int)
{
    DefaultHandler();
    // The sizes stay the same, but the page has changed with the window.
    SetScrollExtents(contentSize, lineSize);
}

void CScrView::ShowScrollBar(int bar, bool shown)
{
    VXQtScrollArea* area = GetScrollArea();
    if (!area)
        return;
    if (bar == BothScrollBars) {
        CView::ShowScrollBar(bar, shown); // one after the other
        return;
    }
    // A shown bar still appears only when the contents need it.
    const Qt::ScrollBarPolicy policy = shown ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff;
    bar == 0 ? area->setHorizontalScrollBarPolicy(policy) : area->setVerticalScrollBarPolicy(policy);
    // A bar that comes or goes changes the room for the contents.
    SetScrollExtents(contentSize, lineSize);
}

// Scrolling

CPoint CScrView::GetBarPositions() const { return {scrollBars[0].GetPosition(), scrollBars[1].GetPosition()}; }

CPoint CScrView::GetDeviceScrollPosition() { return GetBarPositions(); }

void CScrView::ScrollToPosition(CPoint position) { ScrollByOffset(position - GetBarPositions(), true); }

void CScrView::OnHorizontalScrollCode(uint32_t code, int position)
{
    // The low byte carries the horizontal code and the next one the vertical; Unchanged fills the
    // byte of the direction that stays.
    OnScrollRequest(code | Unchanged << 8, position, true);
}

void CScrView::OnVerticalScrollCode(uint32_t code, int position)
{
    OnScrollRequest(Unchanged | code << 8, position, true);
}

bool CScrView::OnScrollRequest(uint32_t codes, int position, bool doScroll)
{
    const CPoint current = GetBarPositions();
    const CSize page = GetPageStep();
    const CPoint target(TargetOf(codes & 0xFF, current.x, position, lineSize.cx, page.cx),
                        TargetOf(codes >> 8 & 0xFF, current.y, position, lineSize.cy, page.cy));
    // For Bottom at position 40 the offset is the highest int less 40. Adding 40 again in
    // ScrollByOffset just reaches the highest int, without overflow, and the limit cuts it down.
    return ScrollByOffset(target - current, doScroll);
}

bool CScrView::ScrollByOffset(CSize offset, bool doScroll)
{
    const CPoint current = GetBarPositions();
    const CPoint target(std::clamp(current.x + offset.cx, 0, GetScrollLimit(0)),
                        std::clamp(current.y + offset.cy, 0, GetScrollLimit(1)));
    // False means that nothing would move, for instance at the end of the range. With doScroll
    // off, the call only asks whether it could.
    if (target == current)
        return false;
    if (doScroll) {
        scrollBars[0].SetPosition(target.x);
        scrollBars[1].SetPosition(target.y);
        Invalidate();
    }
    return true;
}

// The view's own bar has already moved to the position. Another one, as of a second view that this one goes along with,
// only tells how.

void CScrView::OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar)
{
    // With the original code, a line step of the view's own bar would be added to a position that
    // already includes it.
    OnHorizontalScrollCode(scrollBar == &scrollBars[0] ? scroll::ThumbTrack : code, position);
}

void CScrView::OnVerticalScroll(uint32_t code, int position, CWnd* scrollBar)
{
    OnVerticalScrollCode(scrollBar == &scrollBars[1] ? scroll::ThumbTrack : code, position);
}

// Mouse

void CScrView::OnMouseMove(uint32_t, CPoint point)
{
    mousePosition = point;
    DefaultHandler();
}

bool CScrView::OnMouseWheel(uint32_t flags, int delta, CPoint)
{
    // Qt is not asked as well: it would scroll a second time
    if ((flags & held::Control) == 0) {
        // The result is true even at the end of the range, so the event counts as handled.
        ScrollByWheel(flags, delta, 1);
        return true;
    }
    if ((flags & held::HorizontalWheel) != 0)
        return true;
    // Zooming keeps its own rest, so half a notch of scrolling does not count towards it.
    const int notches = TakeSteps(zoomRest, delta);
    for (int notch = 0; notch < std::abs(notches); ++notch)
        notches > 0 ? OnControlWheelUp() : OnControlWheelDown();
    return true;
}

void CScrView::ScrollByWheel(uint32_t flags, int delta, int linesPerNotch)
{
    CSize offset;
    // The turn is multiplied before it is divided, so small turns move by pixels. With lines of 16
    // and one line per notch, a delta of 30 gives -480 / 120, which is 4 pixels back; a full notch
    // gives 16.
    if ((flags & held::HorizontalWheel) != 0)
        offset.cx = TakeSteps(scrollRest.cx, -delta * linesPerNotch * lineSize.cx);
    else
        offset.cy = TakeSteps(scrollRest.cy, -delta * linesPerNotch * lineSize.cy);
    CWnd& receiver = GetScrollReceiver();
    // The splitter hears nothing when the view did not move, be it at the end of the range or for
    // a turn too small for one pixel.
    if (!ScrollByOffset(offset, true) || &receiver == this)
        return;
    // This view has already scrolled, so the splitter gets the position reached and not a step to
    // carry out.
    if (offset.cx != 0)
        receiver.OnHorizontalScroll(scroll::ThumbTrack, scrollBars[0].GetPosition(), &scrollBars[0]);
    else
        receiver.OnVerticalScroll(scroll::ThumbTrack, scrollBars[1].GetPosition(), &scrollBars[1]);
}

// Drawing

void CScrView::PrepareContext(CDC& context, PrintJobInfo* job)
{
    // Scrolling moves the origin the opposite way: with 20 reserved and a position of 100 it is
    // -80. A printed page does not depend on the bars or the reserved part, so it starts at 0.
    context.SetOriginPoint(context.IsPrinting() ? CPoint() : CPoint() + reserved - GetDeviceScrollPosition());
    CView::PrepareContext(context, job);
}

} // namespace vx

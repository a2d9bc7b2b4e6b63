/*
 * Translates Qt events of one watched object into calls of CWnd handlers and tells Qt whether to
 * go on with them. eventFilter takes only the types that were added, puts a Delivery on the stack
 * and runs its Deliver under a guard. The verdict travels through Delivery::handled, to which the
 * window's eventHandled points while the delivery lives. Key presses and mouse moves lead to a
 * second event for the same object, which comes back through this filter and so needs its own type
 * among those added. Characters are sent at once, so deliveries nest.
 */
#include "Framework/Windows/Qt2MfcEventFilter.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/GDI/DC.h"
#include "Framework/Threads/Guard.h"
#include "Framework/Windows/VirtualKeys.h"

#include <QCoreApplication>
#include <QInputMethodEvent>
#include <QPointer>

namespace vx {

namespace {

using MouseHandler = void (CWnd::*)(uint32_t, CPoint);

struct ButtonHandlers
{
    Qt::MouseButton button;
    MouseHandler down, up, doubleClick;
};

// A button without a row here calls no handler and leaves the verdict as it was.
constexpr ButtonHandlers HandlersOfButtons[] = {
    {Qt::LeftButton, &CWnd::OnLeftButtonDown, &CWnd::OnLeftButtonUp, &CWnd::OnLeftButtonDoubleClick},
    {Qt::RightButton, &CWnd::OnRightButtonDown, &CWnd::OnRightButtonUp, &CWnd::OnRightButtonDoubleClick},
    {Qt::MiddleButton, &CWnd::OnMiddleButtonDown, &CWnd::OnMiddleButtonUp, &CWnd::OnMiddleButtonDoubleClick},
};

// Alt has no flag here. Qt leaves the released button out of buttons(), so letting go of the left
// button with Shift held yields held::Shift alone.
uint32_t HeldFlags(Qt::KeyboardModifiers keys, Qt::MouseButtons buttons)
{
    uint32_t flags = 0;
    const auto add = [&](bool on, uint32_t flag) { flags |= on ? flag : 0; };
    add(keys.testFlag(Qt::ShiftModifier), held::Shift);
    add(keys.testFlag(Qt::ControlModifier), held::Control);
    add(keys.testFlag(Qt::MetaModifier), held::Meta);
    add(buttons.testFlag(Qt::LeftButton), held::LeftButton);
    add(buttons.testFlag(Qt::RightButton), held::RightButton);
    add(buttons.testFlag(Qt::MiddleButton), held::MiddleButton);
    return flags;
}

/// Whether the event may have changed which commands can be used.
bool MayChangeCommands(QEvent::Type type)
{
    // The cursor event must be listed along with MouseMove: each delivered move posts one, which
    // would otherwise schedule the update after all.
    return type != QEvent::MouseMove && type != QEvent::Leave && type != QEvent::Move && type != QEvent::Resize &&
           type != QEvent::Paint && type != VXQtSetCursorEvent::EventType;
}

} // namespace

/// One event on its way to the window's handlers. Any of them may end the window, the watched object and, when it runs
/// an event loop of its own, even the filter.
class Qt2MfcEventFilter::Delivery
{
public:
    // Saves the pointer of a delivery that is already running for this window, as when a key press
    // sends its characters, before the body redirects it.
    Delivery(CWnd& target, QObject* watched) : window(&target), watched(watched), outerVerdict(target.eventHandled)
    {
        target.eventHandled = &handled;
    }
    ~Delivery()
    {
        // Without this the window would keep a pointer into a stack frame that is gone. A window
        // that has ended needs no restoring.
        if (window)
            window->eventHandled = outerVerdict;
    }
    // The window holds the address of this object's verdict, so the object must stay where it is.
    Delivery(const Delivery&) = delete;
    Delivery& operator=(const Delivery&) = delete;

    void Deliver(QEvent& event);

    WndPointer window;
    const QPointer<QObject> watched;
    bool handled = true;

private:
    /// Each handler decides anew whether the event is dealt with: it is, unless DefaultHandler is called.
    template <class Handlers, class Answer, class... Parameters, class... Arguments>
    void Call(Answer (Handlers::*handler)(Parameters...), Arguments... arguments)
    {
        // Deliver may call several handlers in a row, and an earlier one may have ended the
        // window.
        if (!window)
            return;
        // Because of this reset, the last handler called decides for the whole event.
        handled = true;
        (window.Get()->*handler)(arguments...);
    }

    void CallForButton(MouseHandler ButtonHandlers::*action, const QMouseEvent& event)
    {
        // button() is the one button that changed, so at most one row matches; buttons() holds
        // those that are down.
        for (const ButtonHandlers& handlers : HandlersOfButtons)
            if (handlers.button == event.button())
                Call(handlers.*action, HeldFlags(event.modifiers(), event.buttons()), CPoint::FromQPoint(event.pos()));
    }

    void PostToWatched(QEvent* event)
    {
        // postEvent takes ownership of the event. When the object is gone nobody else would free
        // it.
        if (watched)
            QCoreApplication::postEvent(watched, event);
        else
            delete event;
    }

    /// At once, not posted: the next key may be waiting already, and must not overtake these characters.
    void SendCharacters(const QString& text)
    {
        VXQtCharEvent characters(text);
        if (watched && !text.isEmpty())
            QCoreApplication::sendEvent(watched, &characters);
    }

    void Paint()
    {
        {
            // The inner block destroys this context before OnPaint runs, so it never overlaps with
            // one that OnPaint creates.
            CPaintDC context(window.Get());
            window->OnEraseBackground(&context);
        }
        Call(&CWnd::OnPaint);
    }

    bool* outerVerdict;
};

/// Alt opens a menu, and Ctrl is for shortcuts. Only together they reach the third sign of a key.
static bool IsCommand(const QKeyEvent& key)
{
    const bool hasAlt = key.modifiers().testFlag(Qt::AltModifier),
               hasCtrl = key.modifiers().testFlag(Qt::ControlModifier);
    // Alt+F with the text "f" is a command and sends no character. Ctrl+Alt passes as text, and so
    // does a control character such as a carriage return, even with Ctrl. The test for empty text
    // must precede front().
    return hasAlt != hasCtrl && !key.text().isEmpty() && key.text().front().isPrint();
}

// As a child of the watched object the filter is deleted with it. It delivers nothing until
// AddEventTypes has been called.
Qt2MfcEventFilter::Qt2MfcEventFilter(CWnd& window, QObject& watched) : QObject(&watched), window(&window)
{
    watched.installEventFilter(this);
}

void Qt2MfcEventFilter::Release()
{
    // From here on eventFilter passes everything to Qt. A delivery still running has its own
    // pointer to the window.
    window = nullptr;
    parent()->removeEventFilter(this);
    deleteLater();
}

bool Qt2MfcEventFilter::eventFilter(QObject* watched, QEvent* event)
{
    if (window == nullptr || types.count(event->type()) == 0)
        return false;
    // After the delivery only locals are used, no members, since a handler may have caused the
    // filter to be deleted.
    Delivery delivery(*window, watched);
    const auto deliver = [&] { delivery.Deliver(*event); };
    // A close event starts out accepted, so one whose delivery failed must be ignored explicitly
    // or the widget would close.
    if (event->type() == QEvent::Paint)
        RunGuardedPainting(deliver);
    else if (!RunGuarded(deliver) && event->type() == QEvent::Close)
        event->ignore(); // the window may hold unsaved work
    if (MayChangeCommands(event->type()) && GetMainWindow() != nullptr)
        GetAcceleratorManager().ScheduleUpdate();
    return delivery.handled || !delivery.watched; // Qt must not go on with an object that has been deleted
}

void Qt2MfcEventFilter::Delivery::Deliver(QEvent& event)
{
    switch (static_cast<int>(event.type())) {
    case QEvent::MouseButtonPress:
        // Activation comes before the button handler. Its answer is dropped, and for a listed
        // button its verdict is replaced by that of the button handler.
        Call(&CWnd::OnMouseActivate, window->FindParentFrame(), hit::Nowhere, 0);
        CallForButton(&ButtonHandlers::down, static_cast<QMouseEvent&>(event));
        event.setAccepted(handled);
        break;
    case QEvent::MouseButtonRelease:
        CallForButton(&ButtonHandlers::up, static_cast<QMouseEvent&>(event));
        event.setAccepted(handled);
        break;
    // Qt sends this in place of the second press, so a double click calls down, up, doubleClick,
    // up.
    case QEvent::MouseButtonDblClick:
        CallForButton(&ButtonHandlers::doubleClick, static_cast<QMouseEvent&>(event));
        break;
    case QEvent::MouseMove: {
        const auto& move = static_cast<QMouseEvent&>(event);
        Call(&CWnd::OnMouseMove, HeldFlags(move.modifiers(), move.buttons()), CPoint::FromQPoint(move.pos()));
        // Posted, so the cursor request runs after the move has been dealt with.
        PostToWatched(new VXQtSetCursorEvent);
        break;
    }
    case QEvent::Leave:
        Call(&CWnd::OnMouseLeave);
        break;
    case QEvent::Wheel: {
        const auto& wheel = static_cast<QWheelEvent&>(event);
        const uint32_t flags = HeldFlags(wheel.modifiers(), wheel.buttons());
        const CPoint position = CPoint::FromQPoint(wheel.globalPosition().toPoint());
        // Each axis that moved gets its own call, with the position in screen coordinates. A delta
        // of (0, -120), one notch towards the user, makes only the vertical call; if both moved,
        // the vertical verdict counts.
        if (const int across = wheel.angleDelta().x())
            Call(&CWnd::OnMouseWheel, flags | held::HorizontalWheel, across, position);
        if (const int down = wheel.angleDelta().y())
            Call(&CWnd::OnMouseWheel, flags, down, position);
        break;
    }
    case QEvent::ContextMenu:
        Call(&CWnd::OnContextMenu, window.Get(),
             CPoint::FromQPoint(static_cast<QContextMenuEvent&>(event).globalPos()));
        break;
    case QEvent::KeyPress: {
        const auto& key = static_cast<QKeyEvent&>(event);
        Call(&CWnd::OnKeyDown, QtKeyToVirtualKey(key.key()), key.count(), 0);
        // Set before the characters go out. These have a delivery and verdict of their own, and
        // are sent whether or not OnKeyDown dealt with the key.
        event.setAccepted(handled);
        if (!IsCommand(key))
            SendCharacters(key.text());
        break;
    }
    case QEvent::KeyRelease: {
        const auto& key = static_cast<QKeyEvent&>(event);
        Call(&CWnd::OnKeyUp, QtKeyToVirtualKey(key.key()), key.count(), 0);
        event.setAccepted(handled);
        break;
    }
    case QEvent::InputMethod:
        // Only finished text counts. While the user is still composing, commitString is empty and
        // nothing is sent.
        SendCharacters(static_cast<QInputMethodEvent&>(event).commitString());
        break;
    case VXQtCharEvent::EventType:
        // Goes by code points, not UTF-16 units: a sign stored as a surrogate pair makes one
        // OnChar call.
        for (const uint32_t character : static_cast<VXQtCharEvent&>(event).text.toUcs4())
            Call(&CWnd::OnChar, character, 0, 0);
        break;
    case VXQtSetCursorEvent::EventType:
        Call(&CWnd::OnCursorRequest, window.Get(), hit::Client, 0);
        break;
    case QEvent::Move: {
        const QPoint position = static_cast<QMoveEvent&>(event).pos();
        Call(&CWnd::OnMove, position.x(), position.y());
        break;
    }
    case QEvent::Resize: {
        const QSize size = static_cast<QResizeEvent&>(event).size();
        Call(&CWnd::OnSize, 0, size.width(), size.height());
        break;
    }
    case QEvent::Show:
    case QEvent::Hide:
        Call(&CWnd::OnShowWindow, event.type() == QEvent::Show, 0);
        break;
    case QEvent::Close:
        Call(&CWnd::OnClose);
        // The reverse of the other events: a handled close is ignored, so Qt leaves the widget
        // open and the window decides its own end. Unhandled, it is accepted and Qt closes the
        // widget.
        event.setAccepted(!handled);
        break;

    // Qt always goes on with these
    case QEvent::FocusIn:
        Call(&CWnd::OnSetFocus, nullptr);
        handled = false;
        break;
    case QEvent::WindowActivate:
    case QEvent::WindowDeactivate:
        Call(&CWnd::OnActivate, event.type() == QEvent::WindowActivate, nullptr, false);
        handled = false;
        break;
    case QEvent::Paint:
        Paint();
        handled = false;
        break;
    default:
        // The verdict starts as true, so without this a type that was added but has no case would
        // be kept from Qt.
        handled = false;
    }
}

} // namespace vx

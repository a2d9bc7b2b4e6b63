// How messages, commands and notifications find their handlers.

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/Cursor.h"
#include "Framework/Windows/Wnd.h"

#include <vector>

namespace vx {

namespace {

// Carries a message from its arrival at a window to the handler that answers it. HandleMessage
// tries DispatchMessage first and falls back on DefaultProcessing. DispatchMessage sends commands
// to OnCommand and notifications to OnNotify, and looks up the rest in the message map. Commands
// and notifications are offered in reflected form before they are routed by control id. Handlers
// may destroy the window they run in, so code that goes on using a window afterwards checks a
// WndPointer first.
constexpr int VerticalSizingCursor = 32645;

int32_t NotificationCode(uint32_t message, uint32_t code)
{
    // Packs both into one code with the message in the upper half: message 2 and code 5 give
    // 0x20005. The mask keeps a negative code such as -1 from overwriting the message bits.
    return static_cast<int32_t>(message << 16 | (code & 0xFFFF));
}

} // namespace

const MessageMap& CWnd::GetClassMessageMap() const
{
    static constexpr MessageMapEntry Entries[] = {
        on::Message<msg::SetFocus, &CWnd::OnSetFocus>,
        on::Message<msg::DrawItem, &CWnd::OnDrawItem>,
        on::Message<msg::MeasureItem, &CWnd::OnMeasureItem>,
        on::Message<msg::HorizontalScroll, &CWnd::OnHorizontalScroll>,
        on::Message<msg::VerticalScroll, &CWnd::OnVerticalScroll>,
        on::Message<msg::NcDestroy, &CWnd::OnWindowGone>,
    };
    // The map refers to the entries and to the base class's map, and is built once, on the first
    // call.
    static const MessageMap map(CCmdTarget::GetClassMessageMap(), Entries);
    return map;
}

intptr_t CWnd::HandleMessage(uint32_t message, uintptr_t w, intptr_t l)
{
    const WndPointer alive(this);
    intptr_t result = 0;
    // If the handler destroyed this window, DefaultProcessing must not be called on it, even when
    // the message went unhandled.
    if (DispatchMessage(message, w, l, &result) || !alive)
        return result;
    return DefaultProcessing(message, w, l);
}

bool CWnd::DispatchMessage(uint32_t message, uintptr_t w, intptr_t l, intptr_t* result)
{
    if (message == msg::Notify) {
        auto* header = detail::Pointer<NotifyHeader>(l);
        // A notification without a source is refused here, since OnNotify reads the control id
        // from it.
        return header->source != nullptr && OnNotify(w, header, result);
    }
    MessageCall call;
    call.w = w;
    call.l = l;
    if (message == msg::Command) {
        if (!OnCommand(w, detail::Pointer<QObject>(l)))
            return false;
        // A handled command answers 1, whatever its handler did.
        call.result = 1;
    }
    else {
        const MessageMapEntry* entry = FindMessageHandlerCached(GetClassMessageMap(), message);
        if (entry == nullptr)
            return false;
        // The handlers of these answer nothing; that there is one is the answer
        if (message == msg::DrawItem || message == msg::MeasureItem || message == msg::DeleteItem)
            call.result = 1;
        entry->handler(*this, call);
        // A wheel handler that returned false counts as no handler, so the caller goes on to the
        // default processing.
        if (message == msg::MouseWheel && call.result == 0)
            return false;
    }
    if (result != nullptr)
        *result = call.result;
    return true;
}

void CWnd::PostMessage(uint32_t message, uintptr_t w, intptr_t l)
{
    // A posted command goes to the accelerator manager with its id alone; it is not bound to this
    // window, and l is dropped.
    if (message == msg::Command)
        GetAcceleratorManager().PostCommand(static_cast<int>(w));
    else
        PostTask([window = WndPointer(this), message, w, l] {
            // The window may die before the task runs; the message is then dropped. Whatever w and
            // l point to must live until that moment.
            if (window)
                window->HandleMessage(message, w, l);
        });
}

void CWnd::SendMessageToDescendants(uint32_t message, uintptr_t w, intptr_t l, bool deep)
{
    std::vector<WndPointer> receivers; // handlers may add and remove children
    for (const auto& [id, child] : children)
        receivers.push_back(child.window);
    for (const WndPointer& child : receivers) {
        if (child)
            child->HandleMessage(message, w, l);
        // Tested again because the child's own handler may have destroyed it. Each child gets the
        // message before its descendants do.
        if (child && deep)
            child->SendMessageToDescendants(message, w, l, deep);
    }
}

bool CWnd::WalkPreTranslateTree(const MessageRecord& message)
{
    for (const QWidget* widget = message.widget; widget != nullptr; widget = widget->parentWidget()) {
        CWnd* window = FromWidget(widget);
        if (window != nullptr && window->PreTranslateEvent(message))
            return true;
        // The enclosing top-level window still gets its look at the key, but its parent does not.
        if (widget->isWindow())
            break;
    }
    return false;
}

// Commands and notifications

bool CWnd::OnCommand(uintptr_t w, QObject* sender)
{
    const uint32_t id = detail::Low(w);
    const uint32_t code = detail::High(w);
    if (sender != nullptr) {
        CWnd* control = FromWidget(sender);
        const WndPointer alive(this);
        // The control itself gets the first chance to answer, and its handler may destroy this
        // window, hence the check before routing by id.
        if (control != nullptr &&
            control->ReflectChildNotification(msg::Command, w, reinterpret_cast<intptr_t>(sender), nullptr))
            return true;
        return alive && id != 0 && RouteCommand(id, static_cast<int32_t>(code), {}, nullptr);
    }
    if (id == 0)
        return false;
    // Without a sender the update handler is asked first. A disabled command counts as handled but
    // is not run.
    CTestCmdUI state(id);
    RouteCommand(id, UpdateCommand, &state, nullptr);
    return !state.enabled || RouteCommand(id, RunCommand, {}, nullptr);
}

bool CWnd::OnNotify(uintptr_t w, NotifyHeader* header, intptr_t* result)
{
    const WndPointer alive(this);
    // The id is read before the reflection, because a handler there may destroy the source widget.
    const auto control = ReadControlId(header->source);
    if (ReflectChildNotification(msg::Notify, w, reinterpret_cast<intptr_t>(header), result))
        return true;
    return alive && RouteCommand(control ? control->id : 0, NotificationCode(msg::Notify, header->code),
                                 {header, result}, nullptr);
}

bool CWnd::ReflectChildNotification(uint32_t message, uintptr_t w, intptr_t l, intptr_t* result)
{
    if (message == msg::Command) {
        // Reflected commands and notifications are routed with id 0, so the handler is found by
        // the packed code alone.
        if (!RouteCommand(0, NotificationCode(msg::Reflect + msg::Command, detail::High(w)), {}, nullptr))
            return false;
        if (result != nullptr)
            *result = 1;
        return true;
    }
    if (message == msg::Notify) {
        auto* header = detail::Pointer<NotifyHeader>(l);
        return RouteCommand(0, NotificationCode(msg::Reflect + msg::Notify, header->code), {header, result}, nullptr);
    }
    switch (message) {
    case msg::DrawItem:
    case msg::MeasureItem:
    case msg::DeleteItem:
    case msg::KeyToItem:
    case msg::CharToItem:
    case msg::CompareItem:
    case msg::HorizontalScroll:
    case msg::VerticalScroll:
    case msg::ParentNotify:
        // These have no id to route by; the message number is shifted by msg::Reflect and looked
        // up in this window's own message map.
        return DispatchMessage(message + msg::Reflect, w, l, result);
    default:
        return false;
    }
}

// Handlers with a meaning of their own

void CWnd::MarkSubclassed() {}

void CWnd::OnClose() { DestroyWindow(); }

bool CWnd::OnCursorRequest(CWnd* window, int hitTest, uint32_t message)
{
    // Ancestors are asked first, the outermost before all others; this window sets a cursor only
    // if they all decline.
    if (parent && parent->OnCursorRequest(window, hitTest, message))
        return true;
    return hitTest == hit::BottomBorder && ApplyCursor(LoadCursorById(VerticalSizingCursor));
}

bool CWnd::ApplyCursor(CCursor* cursor) { return cursor != nullptr && widget && cursor->Apply(GetCanvas()); }

} // namespace vx

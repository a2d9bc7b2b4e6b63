#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Windows/Messages.h"

#include <cstddef>
#include <cstdint>
#include <tuple>
#include <type_traits>
#include <utility>

class QWidget;

namespace vx {

class CCmdTarget;
class CCmdUI;
class CDC;
class CMenu;
class CWnd;
struct CompareItemRecord;
struct CreateRecord;
struct DeleteItemRecord;
struct DrawItemRecord;
struct MeasureItemRecord;

/// A notification that says more than a command's code can: the record begins with this head.
struct NotifyHeader
{
    QWidget* source;
    uint32_t id;
    int32_t code;
};

/// One message or command on its way into a handler, and what the handler answered.
struct MessageCall
{
    // Window messages: the two parameters
    uintptr_t w = 0;
    intptr_t l = 0;

    // Commands and notifications
    uint32_t id = 0;
    CCmdUI* ui = nullptr;
    NotifyHeader* header = nullptr;
    intptr_t* notifyResult = nullptr;

    intptr_t result = 0; ///< the handler's answer; handlers that answer nothing leave it alone
};

/// Calls one handler on the object. Made by the templates below from a member function.
using MessageHandler = void (*)(CCmdTarget& target, MessageCall& call);

enum class HandlerKind : uint8_t
{
    Message,
    Command,
    CommandState,
    Notification
};

struct MessageMapEntry
{
    uint32_t message;
    uint32_t code;    ///< 0 for plain commands and window messages
    uint32_t firstId; ///< the ids handled, both included
    uint32_t lastId;
    HandlerKind kind;
    bool answers; ///< the handler's answer says whether it took the command
    MessageHandler handler;
    const uint32_t* registered = nullptr; ///< for messages whose number is given out while the program runs
};

/// What the objects of one class answer. The entries are searched in their order, then those of the base class; the
/// first that fits is called. A class with messages of its own overrides CCmdTarget::GetClassMessageMap:
///
///     const MessageMap& CRotateDlg::GetClassMessageMap() const
///     {
///         static constexpr MessageMapEntry entries[] = {
///             on::Command<IdPreview, &CRotateDlg::OnPreview>,
///             on::Control<IdAngle, report::TextChanged, &CRotateDlg::OnAngleChanged>,
///             on::Message<msg::HorizontalScroll, &CRotateDlg::OnSliderMoved>,
///         };
///         static const MessageMap map(CDialog::GetClassMessageMap(), entries);
///         return map;
///     }
struct MessageMap
{
    constexpr MessageMap() = default;
    template <size_t count>
    constexpr MessageMap(const MessageMap& base, const MessageMapEntry (&entries)[count])
        : base(&base), first(entries), last(entries + count)
    {}

    const MessageMapEntry* begin() const { return first; }
    const MessageMapEntry* end() const { return last; }

    const MessageMap* base = nullptr;

private:
    const MessageMapEntry* first = nullptr;
    const MessageMapEntry* last = nullptr;
};

/// The first entry of this one map for the message, code and id; null when there is none.
const MessageMapEntry* FindMessageMapEntry(const MessageMap& map, uint32_t message, uint32_t code, uint32_t id);

/// The first entry for a window message in the map or the maps of the base classes; null when no class handles it.
const MessageMapEntry* FindMessageHandler(const MessageMap& map, uint32_t message);

/// The same, remembering what was found (and that nothing was): fast for messages that come often. GUI thread only.
const MessageMapEntry* FindMessageHandlerCached(const MessageMap& map, uint32_t message);

namespace detail {

constexpr uint32_t Low(uint64_t value) { return value & 0xFFFF; }
constexpr uint32_t High(uint64_t value) { return value >> 16 & 0xFFFF; }
constexpr int SignedLow(uint64_t value) { return static_cast<int16_t>(value & 0xFFFF); }
constexpr int SignedHigh(uint64_t value) { return static_cast<int16_t>(value >> 16 & 0xFFFF); }
constexpr CPoint Point(uint64_t value) { return {SignedLow(value), SignedHigh(value)}; }

template <class Record>
Record* Pointer(uint64_t value)
{
    return reinterpret_cast<Record*>(static_cast<uintptr_t>(value));
}

CWnd* Window(uint64_t widget); ///< the wrapper of the widget that a parameter points to, or null
bool IsWindowOf(uint64_t widget, const CCmdTarget& target);

/// What a message's two parameters mean: the arguments of its handlers. A message that is not listed, as every message
/// of a class's own, passes both as they are. Handlers that need none of it take no arguments.
template <uint32_t message>
auto HandlerArguments([[maybe_unused]] const CCmdTarget& target, uintptr_t w, intptr_t l)
{
    using std::tuple;
    [[maybe_unused]] const auto value = static_cast<uint32_t>(w);

    if constexpr (message == msg::Create || message == msg::NcCreate)
        return tuple<CreateRecord&>(*Pointer<CreateRecord>(l));
    else if constexpr (message == msg::Size) // kind, width, height
        return tuple(value, SignedLow(l), SignedHigh(l));
    else if constexpr (message == msg::Activate) // state, the other window, minimised
        return tuple(Low(w), Window(l), High(w) != 0);
    else if constexpr (message == msg::MdiActivate) // activated?, the activated and the deactivated window
        return tuple(IsWindowOf(l, target), Window(l), Window(w));
    else if constexpr (message == msg::SetFocus || message == msg::KillFocus) // the other window
        return tuple(Window(w));
    else if constexpr (message == msg::EraseBackground)
        return tuple(Pointer<CDC>(w));
    else if constexpr (message == msg::ShowWindow) // shown?, why
        return tuple(value != 0, static_cast<uint32_t>(l));
    else if constexpr (message == msg::SetCursor || message == msg::MouseActivate) // window, hit test, mouse message
        return tuple(Window(w), SignedLow(l), High(l));
    else if constexpr (message == msg::DrawItem)
        return tuple(value, Pointer<DrawItemRecord>(l));
    else if constexpr (message == msg::MeasureItem)
        return tuple(value, Pointer<MeasureItemRecord>(l));
    else if constexpr (message == msg::DeleteItem)
        return tuple(value, Pointer<DeleteItemRecord>(l));
    else if constexpr (message == msg::CompareItem)
        return tuple(value, Pointer<CompareItemRecord>(l));
    else if constexpr (message == msg::KeyToItem || message == msg::CharToItem) // key, list box, its current item
        return tuple(Low(w), Window(l), High(w));
    else if constexpr (message == msg::Enable || message == msg::NcActivate)
        return tuple(value != 0);
    else if constexpr (message == msg::KeyDown || message == msg::Char) // key, repeats, flags
        return tuple(value, Low(l), High(l));
    else if constexpr (message == msg::Timer || message == msg::DropFiles)
        return tuple(value);
    else if constexpr (message == msg::HorizontalScroll || message == msg::VerticalScroll) // code, position, scroll bar
        return tuple(Low(w), SignedHigh(w), Window(l));
    else if constexpr (message == msg::InitMenu)
        return tuple(static_cast<CMenu*>(nullptr));
    else if constexpr (message == msg::EnterIdle) // why, who waits
        return tuple(value, Window(l));
    else if constexpr (message >= msg::MouseMove && message < msg::MouseWheel) // keys and buttons held, position
        return tuple(value, Point(l));
    else if constexpr (message == msg::MouseWheel) // keys and buttons held, distance, position on the screen
        return tuple(Low(w), SignedHigh(w), Point(l));
    else
        return tuple(w, l);
}

template <class Class, class Answer, class... Arguments>
Class HandlerClass(Answer (Class::*)(Arguments...));
template <class Class, class Answer, class... Arguments>
Class HandlerClass(Answer (Class::*)(Arguments...) const);
template <auto handler>
using ClassOf = decltype(HandlerClass(handler));

/// Calls the handler with the arguments, or with none when it takes none, and keeps what it answers.
template <auto handler, class... Arguments>
void Invoke(CCmdTarget& target, MessageCall& call, Arguments&&... arguments)
{
    auto& object = static_cast<ClassOf<handler>&>(target);
    const auto run = [&] {
        if constexpr (std::is_invocable_v<decltype(handler), ClassOf<handler>&>)
            return (object.*handler)();
        else
            return (object.*handler)(std::forward<Arguments>(arguments)...);
    };
    if constexpr (std::is_void_v<decltype(run())>)
        run();
    else
        call.result = static_cast<intptr_t>(run());
}

template <uint32_t message, auto handler>
void CallForMessage(CCmdTarget& target, MessageCall& call)
{
    std::apply([&](auto&&... arguments) { Invoke<handler>(target, call, arguments...); },
               HandlerArguments<message>(target, call.w, call.l));
}

template <auto handler>
void CallForCommand(CCmdTarget& target, MessageCall& call)
{
    Invoke<handler>(target, call, call.id);
}

template <auto handler>
void CallForCommandState(CCmdTarget& target, MessageCall& call)
{
    if constexpr (std::is_invocable_v<decltype(handler), ClassOf<handler>&, CCmdUI*, uint32_t>)
        Invoke<handler>(target, call, call.ui, call.id);
    else
        Invoke<handler>(target, call, call.ui);
}

template <auto handler>
void CallForNotification(CCmdTarget& target, MessageCall& call)
{
    using Class = ClassOf<handler>;
    if constexpr (std::is_invocable_v<decltype(handler), Class&, uint32_t, NotifyHeader*, intptr_t*>)
        Invoke<handler>(target, call, call.id, call.header, call.notifyResult);
    else
        Invoke<handler>(target, call, call.header, call.notifyResult);
}

template <class Class, class Answer, class... Arguments>
constexpr bool Answers(Answer (Class::*)(Arguments...))
{
    return !std::is_void_v<Answer>;
}

} // namespace detail

/// The lines of a message map. Handlers of commands take nothing or the id; handlers of notifications take the head and
/// the place for a result, with the id before them if they want it. When such a handler answers a bool, that says
/// whether it took the command; otherwise the search goes no further.
namespace on {

template <uint32_t message, auto handler>
constexpr MessageMapEntry Message{
    message, 0, 0, 0, HandlerKind::Message, true, &detail::CallForMessage<message, handler>};

/// A message whose number is given out while the program runs and kept in a variable; takes both parameters.
template <const uint32_t* number, auto handler>
constexpr MessageMapEntry RegisteredMessage{
    msg::Registered, 0, 0, 0, HandlerKind::Message, true, &detail::CallForMessage<msg::Registered, handler>, number};

/// A command of a menu, a key or a button. The range includes both ids.
template <uint32_t firstId, uint32_t lastId, auto handler>
constexpr MessageMapEntry Commands{
    msg::Command, 0, firstId, lastId, HandlerKind::Command, detail::Answers(handler), &detail::CallForCommand<handler>};
template <uint32_t id, auto handler>
constexpr MessageMapEntry Command = Commands<id, id, handler>;

/// What the user did to a control that has an id, by a code of report::. Changes that code makes are not reported.
template <uint32_t firstId, uint32_t lastId, uint16_t code, auto handler>
constexpr MessageMapEntry Controls{msg::Command,
                                   code,
                                   firstId,
                                   lastId,
                                   HandlerKind::Command,
                                   detail::Answers(handler),
                                   &detail::CallForCommand<handler>};
template <uint32_t id, uint16_t code, auto handler>
constexpr MessageMapEntry Control = Controls<id, id, code, handler>;

/// A control's own report, which it may answer itself before its parent does.
template <uint16_t code, auto handler>
constexpr MessageMapEntry ReflectedControl{
    msg::Reflect + msg::Command,     code, 0, 0, HandlerKind::Command, detail::Answers(handler),
    &detail::CallForCommand<handler>};

/// Sets how a command is shown; the handler takes the CCmdUI.
template <uint32_t id, auto handler>
constexpr MessageMapEntry CommandState{
    msg::Command, 0xFFFFFFFF, id, id, HandlerKind::CommandState, false, &detail::CallForCommandState<handler>};

/// A notification with a record.
template <uint32_t firstId, uint32_t lastId, uint16_t code, auto handler>
constexpr MessageMapEntry Notifications{msg::Notify,
                                        code,
                                        firstId,
                                        lastId,
                                        HandlerKind::Notification,
                                        detail::Answers(handler),
                                        &detail::CallForNotification<handler>};
template <uint32_t id, uint16_t code, auto handler>
constexpr MessageMapEntry Notification = Notifications<id, id, code, handler>;

} // namespace on
} // namespace vx

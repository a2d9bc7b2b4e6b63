/*
 * Takes a command from its id and code to a handler in the message maps and turns the handler's
 * outcome into handled or not. RouteCommand splits the code, then searches the object's own map
 * before those of its base classes. DispatchMessageMapEntry either reports the entry it was given
 * or calls its handler as the kind demands.
 */
#include "Framework/Windows/CmdTarget.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Windows/Wnd.h"

namespace vx {

namespace {

/// The active document is being closed (57602).
bool LeavesCursorAlone(uint32_t commandId) { return commandId == 57602 || commandId == 20991; }

bool RunStateHandler(CCmdTarget& target, const MessageMapEntry& entry, MessageCall& call)
{
    // Without an element to update, finding the handler is already the answer.
    if (call.ui == nullptr)
        return true;
    entry.handler(target, call);
    // The handler can ask for the search to go on; the flag is cleared so that it does not affect
    // the next target.
    return !std::exchange(call.ui->continueRouting, false);
}

} // namespace

const MessageMap& CCmdTarget::GetClassMessageMap() const
{
    static constexpr MessageMap map;
    return map;
}

bool CCmdTarget::RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info)
{
    uint32_t message = msg::Command;
    uint32_t notification = static_cast<uint32_t>(code);
    // UpdateCommand is -1 and must stay 0xFFFFFFFF, the code of state entries. Other codes are
    // split: 0x00120003 becomes message 0x12 with code 3.
    if (code != UpdateCommand) {
        if (notification >> 16 != 0)
            message = notification >> 16;
        notification &= 0xFFFF;
    }
    for (const MessageMap* map = &GetClassMessageMap(); map != nullptr; map = map->base)
        if (const MessageMapEntry* entry = FindMessageMapEntry(*map, message, notification, id))
            return DispatchMessageMapEntry(*this, id, *entry, extra, info);
    return false;
}

bool DispatchMessageMapEntry(CCmdTarget& target, uint32_t id, const MessageMapEntry& entry, CommandExtra extra,
                             HandlerInfo* info)
{
    if (info != nullptr) {
        *info = {&target, entry.handler};
        return true;
    }
    MessageCall call;
    call.id = id;
    call.ui = extra.ui;
    call.header = extra.header;
    call.notifyResult = extra.result;

    switch (entry.kind) {
    case HandlerKind::CommandState:
        return RunStateHandler(target, entry, call);
    case HandlerKind::Notification:
        entry.handler(target, call);
        return !entry.answers || call.result != 0;
    case HandlerKind::Command: {
        // The target is cast before the call, since the handler may delete it.
        const WndPointer window(DynamicDowncast<CWnd>(&target));
        entry.handler(target, call);
        if (window && GetMouseCapture() == nullptr && !LeavesCursorAlone(id))
            window->OnCursorRequest(window.Get(), hit::Client, 0); // the pointer may now mean something else
        return !entry.answers || call.result != 0;
    }
    case HandlerKind::Message:
        break;
    }
    return false;
}

} // namespace vx

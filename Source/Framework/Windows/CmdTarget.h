#pragma once

#include "Framework/Core/Object.h"
#include "Framework/Windows/MessageMap.h"

namespace vx {

/// What travels with a command besides its id and code: nothing, the element that shows the command when its state is
/// asked for, or a notification and the place for its result.
struct CommandExtra
{
    CommandExtra() = default;
    CommandExtra(std::nullptr_t) {}
    CommandExtra(CCmdUI* ui) : ui(ui) {}
    CommandExtra(NotifyHeader* header, intptr_t* result) : header(header), result(result) {}

    CCmdUI* ui = nullptr;
    NotifyHeader* header = nullptr;
    intptr_t* result = nullptr;
};

/// Filled instead of running a command: who would handle it, and how.
struct HandlerInfo
{
    CCmdTarget* target = nullptr;
    MessageHandler handler = nullptr;
};

/// Whatever answers commands and notifications: windows, documents, templates, the application. GUI thread only.
class CCmdTarget : public CObject
{
    VX_CLASS(CCmdTarget, CObject)

public:
    static constexpr int32_t RunCommand = 0;
    static constexpr int32_t UpdateCommand = -1;

    /// Finds the handler in the maps of the object's class and its base classes, and calls it; views and frames pass
    /// what they have no handler for on to others. The code is RunCommand, UpdateCommand, or a control's notification
    /// code with the message (msg::Command when 0) in its high 16 bits. True: handled, nobody else is asked.
    /// With a handler information nothing is called: it only tells who would handle the command.
    virtual bool RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info);

    virtual const MessageMap& GetClassMessageMap() const;

    virtual void OnWidgetAttached() {} ///< a window has got its widget
    virtual void OnBeforeDestroy() {}  ///< a window is about to lose its widget

    /// Tells the event that is being delivered whether it has been dealt with, or is left to Qt.
    virtual void SetEventHandled(bool) {}

    /// Whether keys belong to a text that is being edited.
    virtual bool IsEditingText() const { return false; }
};

/// Calls the entry's handler as its kind asks for; see CCmdTarget::RouteCommand.
bool DispatchMessageMapEntry(CCmdTarget& target, uint32_t id, const MessageMapEntry& entry, CommandExtra extra,
                             HandlerInfo* info);

} // namespace vx

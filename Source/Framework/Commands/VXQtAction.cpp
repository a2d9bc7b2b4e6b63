/*
 * Joins a Qt action to the handlers registered for its command. A trigger leads to Execute, which
 * collects the current targets, refreshes the state with them and runs the first handler whose
 * target resolves. UpdateState walks the same sorted handlers in the same way, so the entry that
 * decides the state is also the one that runs.
 */
#include "Framework/Commands/VXQtAction.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Document/View.h"
#include "Framework/ShellServices.h"
#include "Framework/Threads/Guard.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/Windows/WidgetHelpers.h"

#include <QMenu>
#include <QMenuBar>

#include <algorithm>

namespace vx {

CommandTargets CommandTargets::Current()
{
    CommandTargets targets;
    targets[CommandTarget::Application] = GetApplication();
    CFrameWnd* mainWindow = GetMainFrame();
    targets[CommandTarget::MainWindow] = mainWindow;
    // Without a current frame the view, document and frame stay null, and only main window and
    // application can answer.
    if (CFrameWnd* frame = mainWindow ? mainWindow->GetCurrentFrame() : nullptr) {
        targets[CommandTarget::Frame] = frame;
        targets[CommandTarget::View] = frame->GetCurrentView();
        targets[CommandTarget::Document] = frame->GetActiveDocument();
    }
    return targets;
}

CObject* ResolveHandlerTarget(const CommandTargets& targets, const CommandHandlerEntry& entry)
{
    CObject* object = targets[entry.kind];
    return object && object->IsOfClass(entry.targetClass) ? object : nullptr;
}

VXQtAction::VXQtAction(QObject* parent, int command) : QAction(parent), command(command)
{
    connect(this, &QAction::triggered, this, &VXQtAction::Execute);
    connect(this, &QAction::hovered, this, [command] { Shell().ShowCommandPrompt(command); });
    setToolTip(SplitCommandString(command).tip.ToQString());
}

void VXQtAction::AddHandler(CommandHandlerEntry entry)
{
    // Stops at the first entry of the same or a later kind: with View, Frame, Application, a new
    // Frame handler goes to index 1, ahead of the old one.
    const auto place = std::find_if(handlers.begin(), handlers.end(),
                                    [&](const CommandHandlerEntry& other) { return other.kind >= entry.kind; });
    handlers.insert(place, std::move(entry));
}

void VXQtAction::Execute()
{
    if (!GetAcceleratorManager().IsEnabled())
        return;
    const CommandTargets targets = CommandTargets::Current();
    // The state shown may date from before the last change of window.
    UpdateState(targets);
    if (!isEnabled()) // Qt's trigger does not ask
        return;
    for (const CommandHandlerEntry& entry : handlers)
        if (CObject* target = ResolveHandlerTarget(targets, entry)) {
            const auto run = entry.command; // a copy: the command may register others
            RunGuarded([&] { run(target); });
            // Collects the targets anew, since the command may have changed them.
            UpdateState();
            return;
        }
}

void VXQtAction::UpdateState(const CommandTargets& targets)
{
    CCmdUI ui(command, this);
    for (const CommandHandlerEntry& entry : handlers)
        if (CObject* target = ResolveHandlerTarget(targets, entry)) {
            if (entry.update)
                entry.update(target, &ui);
            // Only now, so that a disabled command does not flicker with each refresh.
            if (!ui.enableChanged)
                ui.SetEnabled(true);
            // Ends the search even when the update has disabled the command; later entries are not
            // asked.
            return;
        }
    ui.SetEnabled(false);
    if (isChecked()) // that was true of a window that is no longer the active one
        ui.SetChecked(false);
}

ActionPlace FindActionMenu(const QAction& action)
{
    for (QWidget* widget : action.associatedWidgets()) {
        if (auto* bar = qobject_cast<QMenuBar*>(widget))
            return {nullptr, bar};
        // Climbs through the menu's own action, so a sub-menu leads up to the bar while the
        // innermost menu is answered. Where that reaches no bar, the next widget is tried.
        if (auto* menu = qobject_cast<QMenu*>(widget))
            if (const ActionPlace above = FindActionMenu(*menu->menuAction()); above.bar)
                return {menu, above.bar};
    }
    return {};
}

} // namespace vx

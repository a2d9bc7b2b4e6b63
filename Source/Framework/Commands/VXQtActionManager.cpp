#include "Framework/Commands/VXQtActionManager.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/MDIFrameWnd.h"
#include "Framework/ShellServices.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "Resources/CommandKeys.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QWindow>

namespace vx {

namespace {

QKeySequence KeysOf(const char* text) { return QKeySequence(QObject::tr(text), QKeySequence::NativeText); }

bool IsCharacter(const QKeyEvent& key)
{
    return (key.modifiers() & ~Qt::ShiftModifier) == 0 && !key.text().isEmpty() && key.text().at(0).isPrint();
}

/// Qt keeps typed keys from the shortcuts only for text fields. Menus and lists that have dropped down need them all,
/// to find their entries; a list in a dialog needs at least the two that are the keys for playing elsewhere, and a
/// button there the one that presses it.
bool IsMeantForReceiver(const QObject& receiver, const QKeyEvent& key)
{
    if (receiver.inherits("QMenu") || receiver.inherits("QMenuBar"))
        return true;
    if (receiver.inherits("QAbstractButton") || receiver.inherits("QComboBox"))
        return key.key() == Qt::Key_Space && static_cast<const QWidget&>(receiver).window()->inherits("QDialog");
    const auto* list = qobject_cast<const QAbstractItemView*>(&receiver);
    if (list == nullptr)
        return false;
    if (list->window()->windowType() == Qt::Popup)
        return true;
    return list->window()->inherits("QDialog") && (key.key() == Qt::Key_Space || key.key() == Qt::Key_Comma);
}

/// When one dialog closes and another opens for a moment, Qt can miss that the window below them is active again, and
/// would find no shortcut. A key that comes to the window tells it as well.
void ActivateWindowOfKey(const QObject& receiver)
{
    const QWidget* dialog = QApplication::activeModalWidget();
    if (QApplication::activeWindow() != nullptr || (dialog != nullptr && dialog->windowHandle() != &receiver))
        return;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->windowHandle() == &receiver)
            return QApplication::setActiveWindow(window);
}

} // namespace

std::vector<std::pair<int, QKeySequence>> ListCommandKeys()
{
    std::vector<std::pair<int, QKeySequence>> all;
    for (const MenuKeys& line : GetKeysOfMenus())
        for (const char* keys : line.keys)
            if (keys)
                all.emplace_back(line.command, KeysOf(keys));
    for (const ProgramKey& line : GetProgramKeys())
        all.emplace_back(line.command, KeysOf(line.keys));
    return all;
}

VXQtActionManager& GetAcceleratorManager()
{
    static QPointer<VXQtActionManager> registry;
    if (!registry) {
        registry = new VXQtActionManager;
        // Only after the pointer is set: the registrations ask for the registry.
        registry->RegisterAll();
        registry->BuildAcceleratorTable();
    }
    return *registry;
}

VXQtActionManager::VXQtActionManager() : QObject(QCoreApplication::instance()) { parent()->installEventFilter(this); }

void VXQtActionManager::RegisterAll()
{
    for (const auto registerCommands : Shell().CommandRegistrations)
        registerCommands();
}

void VXQtActionManager::BuildAcceleratorTable()
{
    for (const MenuKeys& line : GetKeysOfMenus())
        if (VXQtAction* action = FindAction(line.command)) {
            QList<QKeySequence> shortcuts;
            for (const char* keys : line.keys)
                if (keys)
                    shortcuts.append(KeysOf(keys));
            action->setShortcuts(shortcuts);
        }
    for (const ProgramKey& line : GetProgramKeys())
        AddShortcut(line.command, KeysOf(line.keys));
}

VXQtAction* VXQtActionManager::FindAction(int command) const
{
    const auto found = actionsById.find(command);
    return found == actionsById.end() ? nullptr : found->second;
}

VXQtAction& VXQtActionManager::FindOrAddAction(int command)
{
    VXQtAction*& action = actionsById[command];
    if (!action) {
        action = new VXQtAction(this, command);
        connect(action, &QAction::triggered, this, &VXQtActionManager::ScheduleUpdate);
        actions.push_back(action);
    }
    return *action;
}

void VXQtActionManager::PostCommand(int command)
{
    if (VXQtAction* action = FindAction(command))
        PostTask([this, action] {
            if (enabled)
                action->trigger();
            else
                heldCommands.push_back(action->GetCommandId());
        });
}

void VXQtActionManager::UpdateCommandStates()
{
    updateDue = false;
    const CommandTargets targets = CommandTargets::Current();
    for (VXQtAction* action : actions)
        action->UpdateState(targets);
}

void VXQtActionManager::ScheduleUpdate()
{
    if (updateDue)
        return;
    updateDue = true;
    QCoreApplication::postEvent(this, new QEvent(QEvent::UpdateRequest), Qt::LowEventPriority);
}

bool VXQtActionManager::event(QEvent* event)
{
    if (event->type() != QEvent::UpdateRequest)
        return QObject::event(event);
    if (updateDue)
        UpdateCommandStates();
    return true;
}

bool VXQtActionManager::eventFilter(QObject* watched, QEvent* event)
{
    // Comes before Qt looks the key up among the shortcuts. Keys typed fast wait in one turn of the event loop, and the
    // second may need what the first has made possible.
    if (event->type() != QEvent::ShortcutOverride)
        return false;
    ActivateWindowOfKey(*watched);
    if (updateDue)
        UpdateCommandStates();
    const auto& key = static_cast<QKeyEvent&>(*event);
    const bool isTyped = key.key() != Qt::Key_Space && Shell().IsTyping(); // a space also presses buttons elsewhere
    if (!IsCharacter(key) || !(isTyped || IsMeantForReceiver(*watched, key)))
        return false;
    event->accept();
    return true;
}

bool VXQtActionManager::SetEnabled(bool on)
{
    if (on)
        for (const int command : std::exchange(heldCommands, {}))
            PostCommand(command);
    return std::exchange(enabled, on);
}

void VXQtActionManager::SetActionShortcut(int command, const QKeySequence& keys)
{
    if (VXQtAction* action = FindAction(command))
        action->setShortcut(keys);
}

void VXQtActionManager::AddShortcut(int command, const QKeySequence& keys)
{
    VXQtAction* action = FindAction(command);
    CWnd* mainWindow = GetMainWindow();
    if (!action || !mainWindow || !mainWindow->GetWidget())
        return;
    CreateShortcut(
        keys, mainWindow->GetWidget(), [action] { action->trigger(); }, Qt::ApplicationShortcut);
}

void VXQtActionManager::AddShortcuts(int command, const QList<QKeySequence>& keys)
{
    for (const QKeySequence& sequence : keys)
        AddShortcut(command, sequence);
}

} // namespace vx

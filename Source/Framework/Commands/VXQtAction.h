#pragma once

#include <QAction>

#include <array>
#include <functional>
#include <vector>

class QMenu;
class QMenuBar;

namespace vx {

class CCmdUI;
class CObject;
struct RuntimeClassRecord;

/// Whose command it is. The kinds are asked in this order.
enum class CommandTarget
{
    View,
    Document,
    Frame,
    MainWindow,
    Application
};

/// The objects that commands act on at this moment; null where there is none.
class CommandTargets
{
public:
    static CommandTargets Current();

    CObject*& operator[](CommandTarget kind) { return objects[static_cast<size_t>(kind)]; }
    CObject* operator[](CommandTarget kind) const { return objects[static_cast<size_t>(kind)]; }

private:
    std::array<CObject*, 5> objects{};
};

/// How one class answers one command.
struct CommandHandlerEntry
{
    CommandTarget kind;
    const RuntimeClassRecord* targetClass; ///< answers only for objects of this class and its subclasses
    std::function<void(CObject*)> command;
    std::function<void(CObject*, CCmdUI*)> update; ///< empty: enabled whenever the target is there
};

/// One command, shared by all menus, buttons and keys that run it. Its handlers are asked in the order of their kinds;
/// within one kind the one added last comes first. The first whose target is there runs, and alone sets the state.
/// Belongs to its Qt parent.
class VXQtAction : public QAction
{
    Q_OBJECT

public:
    VXQtAction(QObject* parent, int command);

    int GetCommandId() const { return command; }
    void AddHandler(CommandHandlerEntry entry);
    const std::vector<CommandHandlerEntry>& GetHandlers() const { return handlers; }

    /// Runs the command, as a click on it does. Nothing happens while it is disabled or commands are switched off.
    void Execute();

    void UpdateState() { UpdateState(CommandTargets::Current()); }
    void UpdateState(const CommandTargets& targets);

private:
    std::vector<CommandHandlerEntry> handlers;
    int command;
};

/// The object that the entry would act on, or null.
CObject* ResolveHandlerTarget(const CommandTargets& targets, const CommandHandlerEntry& entry);

/// The menu that holds the action and the menu bar above it. Both null when nothing leads to a menu bar; no menu when
/// the action stands in the bar itself.
struct ActionPlace
{
    QMenu* menu = nullptr;
    QMenuBar* bar = nullptr;
};
ActionPlace FindActionMenu(const QAction& action);

} // namespace vx

#pragma once

#include "Framework/Commands/VXQtAction.h"
#include "Framework/Core/Object.h"

#include <QKeySequence>

#include <initializer_list>
#include <type_traits>
#include <unordered_map>
#include <vector>

namespace vx {

/// The command registry: every command that some class answers, by its id, with its keys and its state.
/// Owns the actions; it goes with the application object.
class VXQtActionManager : public QObject
{
public:
    VXQtAction* FindAction(int command) const; ///< null when no class answers the command
    VXQtAction& FindOrAddAction(int command);
    const std::vector<VXQtAction*>& GetActions() const { return actions; }

    /// Runs the command later, from the event loop.
    void PostCommand(int command);

    /// Refreshes enabled, checked and text of every command at once.
    void UpdateCommandStates();

    /// Asks for one such refresh before the event loop rests again, and before the next key is looked up. Cheap: call
    /// it whenever something may have changed.
    void ScheduleUpdate();

    /// While this is off no command and no shortcut runs; posted commands wait until it is on again. Long jobs
    /// switch it off. Returns what it was.
    bool SetEnabled(bool on);
    bool IsEnabled() const { return enabled; }

    // Keys. A command without an action is skipped.
    void SetActionShortcut(int command, const QKeySequence& keys); ///< shown in menus, works while its menu is there
    void AddShortcut(int command, const QKeySequence& keys);       ///< works anywhere in the program
    void AddShortcuts(int command, const QList<QKeySequence>& keys);

    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    friend VXQtActionManager& GetAcceleratorManager();
    VXQtActionManager();

    void RegisterAll();
    void BuildAcceleratorTable();

    std::vector<VXQtAction*> actions; // in the order of their making
    std::unordered_map<int, VXQtAction*> actionsById;
    std::vector<int> heldCommands; // posted while commands were switched off
    bool enabled = true;
    bool updateDue = false;
};

/// The program's registry. The first call lets every class register its commands and binds the keys; the main window
/// makes that call as soon as it is the main window and has its widget, since the keys belong to that.
VXQtActionManager& GetAcceleratorManager();

/// All keys that the registry binds, with their commands: for the manuals.
std::vector<std::pair<int, QKeySequence>> ListCommandKeys();

/// The ids that one registration covers.
struct CommandIds
{
    CommandIds(int id) : first(id), last(id) {}
    CommandIds(int first, int last) : first(first), last(last) {}
    int first, last;
};

/// One line of a class's table of commands: the ids, what they do, and how their state is found. The command is a
/// member function or a callable that takes the object, optionally followed by the command id.
template <class Target>
struct CommandDefinition
{
    template <class Command>
    CommandDefinition(CommandIds ids, Command command, std::function<void(Target*, CCmdUI*)> update = {})
        : ids(ids), update(std::move(update))
    {
        if constexpr (std::is_invocable_v<Command, Target*, int>)
            run = command;
        else
            run = [command](Target* target, int) { std::invoke(command, target); };
    }

    CommandIds ids;
    std::function<void(Target*, int)> run;
    std::function<void(Target*, CCmdUI*)> update;
};

/// Registers the commands that objects of this class and its subclasses answer. A class registered later is asked
/// first, so subclasses register after their base classes.
template <class Target>
void RegisterCommandTable(CommandTarget kind, std::initializer_list<CommandDefinition<Target>> table)
{
    for (const CommandDefinition<Target>& line : table)
        for (int id = line.ids.first; id <= line.ids.last; ++id) {
            CommandHandlerEntry entry;
            entry.kind = kind;
            entry.targetClass = Target::ClassRecord();
            entry.command = [run = line.run, id](CObject* object) { run(static_cast<Target*>(object), id); };
            if (line.update)
                entry.update = [update = line.update](CObject* object, CCmdUI* ui) {
                    update(static_cast<Target*>(object), ui);
                };
            GetAcceleratorManager().FindOrAddAction(id).AddHandler(std::move(entry));
        }
}

} // namespace vx

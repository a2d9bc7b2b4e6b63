/*
 * Joins the command table, the key table, the menus and the ribbon into one index that answers
 * what a command is called and how a user reaches it. The constructor does all the reading, and
 * the queries afterwards only look things up. The maps and the key list depend on the order of
 * that reading, because the first menu path found for a command stays and menus add keys only for
 * commands that have none yet. Whether a command is answered is asked of the action manager at
 * each call, so that result can change while the index stays the same.
 */
#include "CommandIndex.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "UI/Ribbon/RibbonPages.h"

#include <QFile>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <stdexcept>

using namespace vx;

namespace {

constexpr MenuBarId ScoreMenus = 129;
constexpr MenuBarId OtherMenuBars[] = {128, 20753, 130, 271};
constexpr MenuId ContextMenus[] = {22502, 380};

QString WithoutMenuMarks(const QString& text)
{
    // The key after the tab is cut off first, so "&Open...\tCtrl+O" becomes "Open".
    return text.section(u'\t', 0, 0).remove(u'&').remove(QStringLiteral("..."));
}

} // namespace

CommandIndex::CommandIndex(const QString& commandTablePath)
{
    QFile table(commandTablePath);
    if (!table.open(QIODevice::ReadOnly))
        throw std::runtime_error("cannot read " + commandTablePath.toStdString());
    const QStringList lines = QString::fromUtf8(table.readAll()).split(u'\n', Qt::SkipEmptyParts);
    // The first line holds the column headings. If two commands share a name, the later line wins
    // in the search by name.
    for (const QString& line : lines.mid(1)) {
        const CommandId command = line.section(u'\t', 0, 0).toUInt();
        const QString name = line.section(u'\t', 1, 1);
        names[command] = name;
        commandsByName[name] = command;
    }

    // The key table must be filled before any menu is read, or ReadMenu would add keys that the
    // table already has.
    for (const auto& [command, sequence] : ListCommandKeys())
        keys.emplace_back(command, sequence.toString(QKeySequence::NativeText));
    // These menus come first so that their path wins over one in the other bars or the context
    // menus.
    for (const MenuItemDefinition& menu : LoadMenuBar(ScoreMenus))
        ReadMenu(menu, {});
    for (const MenuBarId bar : OtherMenuBars)
        for (const MenuItemDefinition& menu : LoadMenuBar(bar))
            ReadMenu(menu, {});
    for (const MenuId menu : ContextMenus) {
        MenuItemDefinition shared;
        FindMenuDefinition(shared, menu);
        ReadMenu(shared, {});
    }
}

QStringList CommandIndex::ListWaysTo(CommandId command) const
{
    QStringList ways{GetMenuPath(command), GetKeys(command)};
    for (const RibbonPage& page : ListRibbonPages())
        for (const std::vector<CommandId>& group : page.groups)
            if (std::find(group.begin(), group.end(), command) != group.end())
                ways << page.title;
    // A command without a menu entry or a key has left an empty string here.
    ways.removeAll({});
    return ways;
}

void CommandIndex::ReadMenu(const MenuItemDefinition& menu, const QStringList& above)
{
    MenuItemDefinition item = menu;
    if (menu.sharedMenu != 0)
        FindMenuDefinition(item, menu.sharedMenu);
    const QStringList path = above + QStringList(WithoutMenuMarks(item.text));
    for (const MenuItemDefinition& below : item.items)
        ReadMenu(below, path);
    // A second entry for the same command ends here, so neither its path nor its key is taken.
    if (item.kind != MenuItemKind::Command || !menuPaths.emplace(item.command, path).second)
        return;

    // Some keys are not in the program's table, because a view reads them itself. Their menu entry names them.
    const std::pair<CommandId, QString> shown(item.command, item.text.section(u'\t', 1));
    if (!shown.second.isEmpty() &&
        std::none_of(keys.begin(), keys.end(), [&](const auto& key) { return key.first == shown.first; }))
        keys.push_back(shown);
}

bool CommandIndex::IsAnswered(CommandId command) { return GetAcceleratorManager().FindAction(int(command)) != nullptr; }

CommandId CommandIndex::Find(const QString& name) const
{
    // An unknown name gives 0, which then goes through the same test as a real number.
    const CommandId command = commandsByName.value(name);
    if (!IsAnswered(command))
        throw std::runtime_error("the program has no command " + name.toStdString());
    return command;
}

QString CommandIndex::GetName(CommandId command) const
{
    // Only a bracket at the very end goes, so "Save (Ctrl+S)" becomes "Save".
    static const QRegularExpression keyInBrackets(QStringLiteral(R"( \([^)]*\)$)"));
    const QString tip = SplitCommandString(command).tip.ToQString().remove(keyInBrackets).trimmed();
    const auto path = menuPaths.find(command);
    if (tip.isEmpty() && path == menuPaths.end())
        throw std::runtime_error("command " + std::to_string(command) + " has no name in texts.tsv or in a menu");
    return tip.isEmpty() ? path->second.back() : tip;
}

QString CommandIndex::GetMenuPath(CommandId command) const
{
    const auto path = menuPaths.find(command);
    return path == menuPaths.end() ? QString() : path->second.join(QStringLiteral(" › "));
}

QString CommandIndex::GetKeys(CommandId command) const
{
    QStringList own;
    for (const auto& [owner, text] : keys)
        if (owner == command)
            own << text;
    return own.join(QStringLiteral(", "));
}

std::vector<CommandId> CommandIndex::ListCommandsWithKeys() const
{
    std::vector<CommandId> commands;
    QSet<QString> takenKeys; // a tool's menu entry may name the key of a command that chooses the tool
    for (const auto& [command, text] : keys) {
        const bool isListed = std::find(commands.begin(), commands.end(), command) != commands.end();
        const bool isHidden = SplitCommandString(command).tip.ToQString().isEmpty() && menuPaths.count(command) == 0;
        if (IsAnswered(command) && !isHidden && !isListed && !takenKeys.contains(text))
            commands.push_back(command);
        // The key counts as taken even if its command was left out. A command whose first key is
        // taken can still be listed through a second one.
        takenKeys.insert(text);
    }
    return commands;
}

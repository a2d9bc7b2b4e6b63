#pragma once

#include "Resources/ResourceTables.h"

#include <QHash>
#include <QStringList>

#include <map>
#include <vector>

/// What the program itself says about its commands, in the language that is loaded.
class CommandIndex
{
public:
    explicit CommandIndex(const QString& commandTablePath);

    const std::map<vx::CommandId, QString>& ListAll() const { return names; } ///< With their names in the table.
    /// The menu, the keys and the pages of the ribbon that have it. Other buttons are not known here.
    QStringList ListWaysTo(vx::CommandId command) const;

    vx::CommandId Find(const QString& name) const; ///< By its name in the table. Throws when no class answers it.
    static bool IsAnswered(vx::CommandId command);

    QString GetName(vx::CommandId command) const;     ///< Short, without its key.
    QString GetMenuPath(vx::CommandId command) const; ///< "File › Open"; empty when it is in no menu.
    QString GetKeys(vx::CommandId command) const;     ///< "Ctrl+Z, Alt+Backspace"; empty when it has none.
    std::vector<vx::CommandId> ListCommandsWithKeys() const;

private:
    void ReadMenu(const vx::MenuItemDefinition& menu, const QStringList& above);

    std::map<vx::CommandId, QString> names;
    QHash<QString, vx::CommandId> commandsByName;
    std::map<vx::CommandId, QStringList> menuPaths;
    std::vector<std::pair<vx::CommandId, QString>> keys;
};

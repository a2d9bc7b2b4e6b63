#pragma once

#include "Resources/ResourceTables.h"

#include <QStandardItemModel>

#include <set>

namespace vx {

/// What the search field finds: a row for each phrase of a palette tool, and then one for each other command of the
/// menus. A row has the name and the picture of its command, and is enabled while that is. The main window owns the one
/// model that all search fields share.
class CToolSearchModel : public QStandardItemModel
{
    Q_OBJECT

public:
    static constexpr int PhraseRole = Qt::UserRole; ///< The words that are searched, in the user's language.
    static constexpr int CommandRole = Qt::UserRole + 1;
    static constexpr int MenuRole = Qt::UserRole + 2; ///< Whether it is there only because it stands in a menu.

    explicit CToolSearchModel(QObject* parent = nullptr);

private:
    QStandardItem& AddRow(CommandId command, const QString& name, const QStringList& words,
                          bool needsShortNote = false);
    void AddMenu(const MenuItemDefinition& menu, const QStringList& titles, std::set<CommandId>& known);
};

} // namespace vx

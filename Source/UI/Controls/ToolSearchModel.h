#pragma once

#include <QStandardItemModel>

namespace vx {

/// The palette tools that the search field finds: a row for each phrase, with the name and the picture of its command.
/// A row is enabled while its command is. The main window owns the one model that all search fields share.
class CToolSearchModel : public QStandardItemModel
{
    Q_OBJECT

public:
    static constexpr int PhraseRole = Qt::UserRole; ///< The words that are searched, in the user's language.
    static constexpr int CommandRole = Qt::UserRole + 1;

    explicit CToolSearchModel(QObject* parent = nullptr);
};

} // namespace vx

#pragma once

#include <QLineEdit>

class QAbstractItemModel;
class QCompleter;

namespace vx {

/// The field of the status bar in which the user types a few letters to find a palette tool, and picks it from a list.
class CToolSearchWidget : public QLineEdit
{
    Q_OBJECT

public:
    CToolSearchWidget(QAbstractItemModel& tools, QWidget* parent); ///< A CToolSearchModel, which it does not own.

signals:
    void Activated(); ///< A tool was chosen, and its command has run.

protected:
    void focusInEvent(QFocusEvent* event) override;

private:
    void ListMatches();
    void RunTool(const QModelIndex& row);

    QCompleter* matches;
};

} // namespace vx

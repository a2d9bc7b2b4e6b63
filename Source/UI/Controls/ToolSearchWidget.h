#pragma once

#include <QLineEdit>

class QAbstractItemModel;
class QCompleter;

namespace vx {

class FoundTools;

/// The field of the status bar in which the user types a few letters to find a palette tool, and picks it from a list.
class CToolSearchWidget : public QLineEdit
{
    Q_OBJECT

public:
    CToolSearchWidget(QAbstractItemModel& tools, QWidget* parent); ///< A CToolSearchModel, which it does not own.

signals:
    void Left(); ///< The user has chosen a tool, or pressed Esc or Tab. The keys are for others again.

protected:
    void focusInEvent(QFocusEvent* event) override;
    bool event(QEvent* event) override;
    bool eventFilter(QObject* list, QEvent* event) override;

private:
    void ListMatches();
    void RunTool(const QModelIndex& row);
    void Leave();

    FoundTools* found;
    QCompleter* matches;
};

} // namespace vx

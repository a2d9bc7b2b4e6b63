#include "UI/Controls/ToolSearchWidget.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "UI/Controls/ToolSearchModel.h"
#include "UI/Theme/Theme.h"

#include <QCompleter>
#include <QCoreApplication>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QListView>
#include <QStyledItemDelegate>

namespace vx {

namespace {

constexpr QSize FoundToolSize(40, 40);

class VXQtActionItemDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        return {QStyledItemDelegate::sizeHint(option, index).width(), FoundToolSize.height()};
    }
};

} // namespace

CToolSearchWidget::CToolSearchWidget(QAbstractItemModel& tools, QWidget* parent)
    : QLineEdit(parent), matches(new QCompleter(&tools, this))
{
    setObjectName(QStringLiteral("CToolSearchWidget"));
    setPlaceholderText(QCoreApplication::translate("CToolSearchWidget", "Tool Search"));
    setAccessibleName(placeholderText());
    QPalette colors = palette();
    colors.setColor(QPalette::PlaceholderText, GetCurrentTheme().GetColor(ThemeColorRole::DisabledText));
    setPalette(colors); // or its name would look like something typed
    setClearButtonEnabled(true);
    setFocusPolicy(Qt::ClickFocus); // its list must not open merely because another widget has given up the focus

    matches->setFilterMode(Qt::MatchContains);
    matches->setCaseSensitivity(Qt::CaseInsensitive);
    matches->setCompletionRole(CToolSearchModel::PhraseRole);
    matches->setWidget(this);
    auto* list = static_cast<QListView*>(matches->popup());
    list->setIconSize(FoundToolSize);
    list->setUniformItemSizes(true);
    list->setItemDelegate(new VXQtActionItemDelegate(list));

    list->installEventFilter(this);

    connect(this, &QLineEdit::textChanged, this, &CToolSearchWidget::ListMatches);
    connect(matches, qOverload<const QModelIndex&>(&QCompleter::activated), this, &CToolSearchWidget::RunTool);
}

void CToolSearchWidget::focusInEvent(QFocusEvent* event)
{
    QLineEdit::focusInEvent(event);
    // The focus also comes back when the list has been closed, or a dialog.
    if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason)
        ListMatches();
}

void CToolSearchWidget::ListMatches()
{
    matches->setCompletionPrefix(text());
    if (!isVisible())
        return;
    matches->complete();
    // Whoever types "coda" wants that, and not the first of the jumps to it.
    const QAbstractItemModel& found = *matches->completionModel();
    const QModelIndex first = found.index(0, 0);
    const QModelIndexList exact = found.match(first, Qt::DisplayRole, text(), 1, Qt::MatchFixedString);
    matches->popup()->setCurrentIndex(exact.isEmpty() ? first : exact.front());
}

void CToolSearchWidget::RunTool(const QModelIndex& row)
{
    const QVariant command = row.data(CToolSearchModel::CommandRole);
    if (!command.isValid())
        return;
    clearFocus();
    emit Left(); // first, since the tool may open a window that wants the next keys
    // A second choice would put away the tool that the user already holds.
    VXQtAction* action = GetAcceleratorManager().FindAction(command.toInt());
    if (action != nullptr && !action->isChecked())
        action->trigger();
}

void CToolSearchWidget::Leave()
{
    matches->popup()->hide();
    clearFocus();
    emit Left();
}

void CToolSearchWidget::keyPressEvent(QKeyEvent* event)
{
    event->key() == Qt::Key_Escape ? Leave() : QLineEdit::keyPressEvent(event);
}

/// The open list gets the keys first, and would only close itself.
bool CToolSearchWidget::eventFilter(QObject* list, QEvent* event)
{
    const bool leaves = event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
    if (leaves)
        Leave();
    return leaves || QLineEdit::eventFilter(list, event);
}

} // namespace vx

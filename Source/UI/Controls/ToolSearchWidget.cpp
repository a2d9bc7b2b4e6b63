#include "UI/Controls/ToolSearchWidget.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Resources/Commands.h"
#include "UI/Controls/ToolSearchModel.h"
#include "UI/Palettes/PaletteCommands.h"
#include "UI/Theme/Theme.h"

#include <QCompleter>
#include <QCoreApplication>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QListView>
#include <QSortFilterProxyModel>
#include <QStyledItemDelegate>
#include <QTimer>

#include <algorithm>
#include <tuple>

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

/// How well a tool fits what was typed. The last of its search words tells it from its neighbours, but that of a
/// command of a menu is the end of the menu's title, which all commands there share.
enum class Fit
{
    Name,
    LastWord,
    StartOfName,
    AnyWord,
    Part
};

Fit FitOfWhole(const QModelIndex& tool, const QString& typed)
{
    const QString name = tool.data().toString();
    const QString words = QStringLiteral(" %1 ").arg(tool.data(CToolSearchModel::PhraseRole).toString());
    const QString word = QStringLiteral(" %1 ").arg(typed);
    if (name.compare(typed, Qt::CaseInsensitive) == 0)
        return Fit::Name;
    const bool hasOwnWords = !tool.data(CToolSearchModel::MenuRole).toBool();
    if (hasOwnWords && words.chopped(name.size() + 1).endsWith(word, Qt::CaseInsensitive))
        return Fit::LastWord;
    if (name.startsWith(typed, Qt::CaseInsensitive))
        return Fit::StartOfName;
    return words.contains(word, Qt::CaseInsensitive) ? Fit::AnyWord : Fit::Part;
}

/// Several words may stand apart in the phrase. Then the one that fits least counts.
Fit FitOf(const QModelIndex& tool, const QString& typed)
{
    Fit fit = FitOfWhole(tool, typed);
    const QStringList words = typed.split(u' ', Qt::SkipEmptyParts);
    if (fit == Fit::Part && words.size() > 1) {
        fit = Fit::Name;
        for (const QString& word : words)
            fit = std::max(fit, FitOfWhole(tool, word));
    }
    return fit;
}

bool IsTool(CommandId command)
{
    constexpr CommandId EditingTools[] = {commands::InsertTool, commands::SelectTool,     commands::DeleteTool,
                                          commands::NudgeTool,  commands::PropertiesTool, commands::HandTool,
                                          commands::ZoomTool};
    return symbols::All.Contains(command) ||
           std::find(std::begin(EditingTools), std::end(EditingTools), command) != std::end(EditingTools);
}

/// Tab would lead into the ribbon, from where it does not find the document again.
bool IsKeyThatLeaves(const QEvent& event)
{
    if (event.type() != QEvent::KeyPress)
        return false;
    const int key = static_cast<const QKeyEvent&>(event).key();
    return key == Qt::Key_Escape || key == Qt::Key_Tab || key == Qt::Key_Backtab;
}

} // namespace

/// The tools whose phrases contain all words that were typed: first those that can be used now, and among them those
/// that fit best, symbols before other commands. Otherwise the order of the table holds.
class FoundTools : public QSortFilterProxyModel
{
public:
    FoundTools(QAbstractItemModel& tools, QObject* parent) : QSortFilterProxyModel(parent)
    {
        setSourceModel(&tools);
        sort(0);
    }

    void Find(const QString& words)
    {
        typed = words.trimmed();
        invalidate();
    }

protected:
    bool filterAcceptsRow(int row, const QModelIndex& parent) const override
    {
        const QVariant command = sourceModel()->index(row, 0, parent).data(CToolSearchModel::CommandRole);
        for (int before = 0; before < row; ++before) {
            if (sourceModel()->index(before, 0, parent).data(CToolSearchModel::CommandRole) == command &&
                HasTypedWords(before))
                return false;
        }
        return HasTypedWords(row);
    }
    bool lessThan(const QModelIndex& left, const QModelIndex& right) const override
    {
        const auto rankOf = [&](const QModelIndex& tool) {
            const Fit fit = FitOf(tool, typed);
            const bool isOnlyInMenu = fit != Fit::Name && tool.data(CToolSearchModel::MenuRole).toBool();
            return std::make_tuple(!tool.flags().testFlag(Qt::ItemIsEnabled), isOnlyInMenu, fit, tool.row());
        };
        return rankOf(left) < rankOf(right);
    }

private:
    bool HasTypedWords(int row) const
    {
        const QString phrase = sourceModel()->index(row, 0).data(CToolSearchModel::PhraseRole).toString();
        const QStringList words = typed.split(u' ', Qt::SkipEmptyParts);
        return std::all_of(words.begin(), words.end(),
                           [&](const QString& word) { return phrase.contains(word, Qt::CaseInsensitive); });
    }

    QString typed;
};

CToolSearchWidget::CToolSearchWidget(QAbstractItemModel& tools, QWidget* parent)
    : QLineEdit(parent), found(new FoundTools(tools, this)), matches(new QCompleter(found, this))
{
    setObjectName(QStringLiteral("CToolSearchWidget"));
    setPlaceholderText(QCoreApplication::translate("CToolSearchWidget", "Tool Search"));
    setAccessibleName(placeholderText());
    QPalette colors = palette();
    colors.setColor(QPalette::PlaceholderText, GetCurrentTheme().GetColor(ThemeColorRole::DisabledText));
    setPalette(colors); // or its name would look like something typed
    setClearButtonEnabled(true);
    setFocusPolicy(Qt::ClickFocus); // its list must not open merely because another widget has given up the focus

    matches->setCompletionMode(QCompleter::UnfilteredPopupCompletion);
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
    if (event->reason() == Qt::MouseFocusReason)
        QTimer::singleShot(0, this, &QLineEdit::selectAll); // after the click has set the caret
}

void CToolSearchWidget::ListMatches()
{
    found->Find(text());
    if (!isVisible())
        return;
    // Names of commands in sub-menus are longer than the field is wide.
    constexpr int LongestName = 50;
    matches->complete(
        {0, 0, std::max(width(), FoundToolSize.width() + LongestName * fontMetrics().averageCharWidth()), height()});
    matches->popup()->setCurrentIndex(matches->completionModel()->index(0, 0));
}

void CToolSearchWidget::RunTool(const QModelIndex& row)
{
    const QVariant command = row.data(CToolSearchModel::CommandRole);
    if (!command.isValid())
        return;
    clearFocus();
    emit Left(); // first, since the tool may open a window that wants the next keys
    // A second choice would put away the tool that the user already holds. Other commands are switched on and off.
    VXQtAction* action = GetAcceleratorManager().FindAction(command.toInt());
    if (action != nullptr && !(action->isChecked() && IsTool(command.toUInt())))
        GetAcceleratorManager().PostCommand(command.toInt()); // It may close the window, and with it this very field.
}

void CToolSearchWidget::Leave()
{
    matches->popup()->hide();
    clearFocus();
    emit Left();
}

bool CToolSearchWidget::event(QEvent* event)
{
    const bool leaves = IsKeyThatLeaves(*event);
    if (leaves)
        Leave();
    return leaves || QLineEdit::event(event);
}

/// The open list gets the keys first, and would only close itself. Who holds Shift may want to drag something in the
/// score, but the first click beside an open list is lost. A capital letter opens it again.
bool CToolSearchWidget::eventFilter(QObject* list, QEvent* event)
{
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Shift)
        matches->popup()->hide();
    const bool leaves = IsKeyThatLeaves(*event);
    if (leaves)
        Leave();
    return leaves || QLineEdit::eventFilter(list, event);
}

} // namespace vx

/*
 * Builds callbacks, shortcuts and texts for widgets. The callbacks made here hold a QPointer and
 * do nothing once their widget has gone.
 */
#include "Framework/Windows/WidgetHelpers.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Windows/LambdaEventFilter.h"

#include <QListWidget>
#include <QPointer>
#include <QResizeEvent>
#include <QShortcut>

namespace vx {

namespace {

std::function<void()> MakeMoveRowAction(QListWidget* list, int distance)
{
    return [list = QPointer<QListWidget>(list), distance] {
        const int row = list ? list->currentRow() : -1;
        const int target = row + distance;
        // Also stops at the ends: in a list of 3, row 2 moved down would get target 3.
        if (row < 0 || target < 0 || target >= list->count())
            return;
        // takeItem runs before the insertion, so target counts in the shortened list: B moved down
        // in A, B, C leaves A, C and goes in at 2.
        list->insertItem(target, list->takeItem(row));
        list->setCurrentRow(target);
    };
}

} // namespace

QShortcut* CreateShortcut(const QKeySequence& keys, QWidget* parent, std::function<void()> function,
                          Qt::ShortcutContext context)
{
    auto* shortcut = new QShortcut(keys, parent);
    shortcut->setContext(context);
    QObject::connect(shortcut, &QShortcut::activated, parent, std::move(function));
    return shortcut;
}

void FitWidgetOnResize(QWidget* container, QWidget* widget)
{
    auto* filter = new LambdaEventFilter(container);
    filter->SetHandler(QEvent::Resize, [widget = QPointer<QWidget>(widget)](QObject*, QEvent* event) {
        if (widget)
            widget->setGeometry(QRect(QPoint(0, 0), static_cast<QResizeEvent*>(event)->size()));
        return false;
    });
    container->installEventFilter(filter);
}

std::function<void()> MakeMoveRowUpAction(QListWidget* list) { return MakeMoveRowAction(list, -1); }
std::function<void()> MakeMoveRowDownAction(QListWidget* list) { return MakeMoveRowAction(list, 1); }

std::function<void()> MakeDeleteRowAction(QListWidget* list)
{
    return [list = QPointer<QListWidget>(list)] {
        // takeItem gives up ownership, hence the delete; without a current row it returns null.
        if (list)
            delete list->takeItem(list->currentRow());
    };
}

CommandTexts SplitCommandString(uint32_t commandId)
{
    const CString text = StringTableText(commandId);
    const int lineEnd = text.FindChar('\n');
    // "Open a file\nOpen" breaks at 11: the prompt is what stands before, the tip starts at 12.
    // Without a break both are the whole text.
    CommandTexts texts{text.Left(lineEnd < 0 ? text.GetLength() : lineEnd), text.MidFrom(lineEnd + 1)};
    if (texts.prompt.IsEmpty())
        texts.prompt = texts.tip;
    if (texts.tip.IsEmpty())
        texts.tip = texts.prompt;
    return texts;
}

} // namespace vx
